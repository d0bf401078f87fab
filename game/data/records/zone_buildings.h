// The building that fills land of a zone, chosen from the given buildings; `ProtoBuilding` chooses from all.
#pragma once

#include "game/data/records/building.h"
#include "game/data/records/i_proto_database.h"

namespace game {

struct ZoneBuildings {
  const IProtoDatabase& db;
  Records<ProtoBuilding> buildings;

  const ProtoBuilding* First(ZoneType type, int32_t level) const;
  const ProtoBuilding* Random(ZoneType type, int32_t level, int32_t random, bool onlyCommons) const;  // by weight
};

}  // namespace game
