// Applies the player's buffs to an amount. A quest or project grants its buffs while it counts as done; additions come
// before multiplications. Switches are amounts, too: pass 0, and a result above 0 means on.
//
//   const int32_t cap = BuffHelper::Apply(db, blob, BuffType::ZONE_CAP, 0, ZoneType::HOME);
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "game/data/records/buff.h"
#include "game/data/records/zones.h"

namespace game {

class IProtoDatabase;
class PlayerBlob;

struct BuffHelper {
  using Zone = std::optional<ZoneType>;

  // In the order in which they were earned; a buff that two quests grant is there twice, and counts twice. A
  // project book that the player has begun and the content no longer has grants none, with a warning.
  static std::vector<std::string> GetBuffIds(const IProtoDatabase& db, const PlayerBlob& blob);

  // Cached while nothing changes, as views call this every frame.
  static int32_t Apply(const IProtoDatabase& db, const PlayerBlob& blob, BuffType type, int32_t amount,
                       Zone tileType = {});

  // The limit of coins, not of the gold that is sold for money.
  static constexpr int32_t kMaxGold = 2500;  // before buffs
  static int32_t GetMaxGold(const IProtoDatabase& db, const PlayerBlob& blob);
};

}  // namespace game
