// Applies buffs to an amount one by one: for callers that name the buffs themselves instead of using a player's.
#pragma once

#include <span>
#include <string>

#include "game/data/progress/buff_helper.h"
#include "game/data/records/i_proto_database.h"

namespace game::forms {

// The amount passes through in sequence: each step takes the result of the one before, and an
// effect that does not match hands its input on unchanged.
struct BuffHelper : game::BuffHelper {
  using Ids = std::span<const std::string>;

  // Ignores the effect's type.
  static int32_t EvalEffect(const ProtoBuffEffectGeneral& effect, int32_t originalValue) {
    // Unsigned arithmetic wraps on overflow, where signed overflow would be undefined behaviour.
    const auto value = static_cast<uint32_t>(originalValue), amount = static_cast<uint32_t>(effect.Amount);
    if (effect.Op == BuffOperation::MUL) return static_cast<int32_t>(value * amount);
    return effect.Op == BuffOperation::ADD ? static_cast<int32_t>(value + amount) : originalValue;
  }
  static int32_t ApplyEffect(const ProtoBuffEffectGeneral& e, BuffType type, BuffOperation op, int32_t amount) {
    return e.Type == type && e.Op == op ? EvalEffect(e, amount) : amount;
  }
  static int32_t ApplyEffect(const ProtoBuffEffectGeneral& e, BuffType type, BuffOperation op, ZoneType tileType,
                             int32_t amount) {
    // An effect without a tile never matches; with one, type and operation must still match as
    // well.
    return e.Tile && e.Tile->TileType == tileType ? ApplyEffect(e, type, op, amount) : amount;
  }
  static int32_t ApplyBuff(const ProtoBuff& buff, BuffType type, BuffOperation op, Zone tileType, int32_t amount) {
    for (const auto& effect : buff.GeneralData) amount = ApplyEffect(effect, type, op, amount);
    if (tileType)
      for (const auto& effect : buff.TileData) amount = ApplyEffect(effect, type, op, *tileType, amount);
    return amount;
  }

  static int32_t ApplyBuffs(const IProtoDatabase& db, Ids sources, BuffType type, BuffOperation op, Zone tileType,
                            int32_t amount) {
    // Ids without a ProtoBuff are skipped, and an id listed twice applies twice.
    for (const std::string& id : sources)
      if (const auto* buff = db.GetDataByTypeAndId<ProtoBuff>(id))
        amount = ApplyBuff(*buff, type, op, tileType, amount);
    return amount;
  }
  static int32_t ApplyBuffs(const IProtoDatabase& db, Ids sources, BuffType type, Zone tileType, int32_t amount) {
    // The inner call runs first, so the additions precede the multiplications, whatever the order
    // of the ids: 10 with MUL 2 and ADD 5 gives (10 + 5) * 2 = 30, not 25.
    return ApplyBuffs(db, sources, type, BuffOperation::MUL, tileType,
                      ApplyBuffs(db, sources, type, BuffOperation::ADD, tileType, amount));
  }
  static int32_t ApplyBuffs(const IProtoDatabase& db, Ids sources, BuffType type, int32_t amount) {
    // An empty zone leaves out the effects in TileData.
    return ApplyBuffs(db, sources, type, Zone(), amount);
  }
};

}  // namespace game::forms
