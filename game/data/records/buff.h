// Lasting effects on amounts of the game.
#pragma once

#include <optional>
#include <vector>

#include "game/data/records/proto_data.h"
#include "game/data/records/zones.h"

namespace game {

// Values follow from the order: ADD is 0 and MUL is 1. A new operation belongs at the end, so that
// these two keep their numbers.
enum class BuffOperation : int32_t { ADD, MUL };
// Values count up from GOLD_CAP at 0 to UNLOCK at 17, and one put in the middle would renumber
// those after it. The AUTO_COLLECT values are not in the order of kCurrencies: PINK comes before
// VIOLET here and after it there, so go from one to the other through the table, not by an offset.
enum class BuffType : int32_t {
  GOLD_CAP,
  ZONE_CAP,
  ZONE_COST,
  PAINT,
  BALLOONS,
  CAR_TAPS,
  SOCIAL,  // deliveries, and visits as daily tasks
  CAR_EP,  // tapped cars may also bring project points
  AUTO_COLLECT_COINS,
  AUTO_COLLECT_EP_YELLOW,
  AUTO_COLLECT_EP_GREEN,
  AUTO_COLLECT_EP_PINK,
  AUTO_COLLECT_EP_VIOLET,
  AUTO_COLLECT_EP_WHITE,
  CRITTERS,
  CAR_POPULATION,
  MERGE_CAP,  // how many buildings can merge at once
  UNLOCK
};

struct ProtoBuffEffectTile {
  ZoneType TileType = ZoneType::EMPTY;  // the zone the effect applies to
};

struct ProtoBuffEffectGeneral {
  // Without a value the effect names no zone at all, which differs from a tile left at its
  // default, since that names the zone EMPTY.
  std::optional<ProtoBuffEffectTile> Tile;
  BuffOperation Op = BuffOperation::ADD;
  BuffType Type = BuffType::GOLD_CAP;  // the value the effect changes
  int32_t Amount = 0;
};

struct ProtoBuff : ProtoData {
  std::vector<ProtoBuffEffectGeneral> GeneralData;  // effects that apply everywhere
  // Has the same element type as GeneralData, so an effect's type does not tell which list it came
  // from. The table marks this list with kSubtypesOnly and the Tile field with kSubtype.
  std::vector<ProtoBuffEffectGeneral> TileData;
};

}  // namespace game

CITY_FIELDS(ProtoBuffEffectTile);
CITY_FIELDS(ProtoBuffEffectGeneral);
CITY_FIELDS_DERIVED(ProtoBuff, ProtoData, 368);

template <>
struct base::Names<game::BuffOperation> {
  using enum game::BuffOperation;
  // Entries pair a name with a value, so their order here is free, but an enumerator without an
  // entry has no name.
  static constexpr EnumName list[] = {{"ADD", ADD}, {"MUL", MUL}};
};
template <>
struct base::Names<game::BuffType> {
  using enum game::BuffType;
  // Must be extended together with BuffType; the spelling of each string is what text content has
  // to match.
  static constexpr EnumName list[] = {{"GOLD_CAP", GOLD_CAP},
                                      {"ZONE_CAP", ZONE_CAP},
                                      {"ZONE_COST", ZONE_COST},
                                      {"PAINT", PAINT},
                                      {"BALLOONS", BALLOONS},
                                      {"CAR_TAPS", CAR_TAPS},
                                      {"SOCIAL", SOCIAL},
                                      {"CAR_EP", CAR_EP},
                                      {"AUTO_COLLECT_COINS", AUTO_COLLECT_COINS},
                                      {"AUTO_COLLECT_EP_YELLOW", AUTO_COLLECT_EP_YELLOW},
                                      {"AUTO_COLLECT_EP_GREEN", AUTO_COLLECT_EP_GREEN},
                                      {"AUTO_COLLECT_EP_PINK", AUTO_COLLECT_EP_PINK},
                                      {"AUTO_COLLECT_EP_VIOLET", AUTO_COLLECT_EP_VIOLET},
                                      {"AUTO_COLLECT_EP_WHITE", AUTO_COLLECT_EP_WHITE},
                                      {"CRITTERS", CRITTERS},
                                      {"CAR_POPULATION", CAR_POPULATION},
                                      {"MERGE_CAP", MERGE_CAP},
                                      {"UNLOCK", UNLOCK}};
};
