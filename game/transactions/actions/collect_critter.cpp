#include "game/transactions/actions/collect_critter.h"

#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/agents.h"
#include "game/data/records/tile_coordinates.h"
#include "game/transactions/actions/turn.h"

namespace game {

Outcome CollectCritter::Process(Turn& turn) {
  const auto city = turn.city(CityId);
  if (!city) return TransactionResultType::UnknownCity;
  const auto* critter = turn.db.GetDataByTypeAndId<ProtoCritter>(CritterId);
  if (!critter) return TransactionResultType::UnknownCritter;
  const int32_t index = TileCoordinates::Index(X, Z);
  const auto standing = tileAt(*city, index);
  const bool late = turn.isLate(standing ? standing->Id.value_or("") : "");  // the park may be elsewhere by now
  turn.checkpoint();
  const bool found = !late && changeTile(*city, index, [&](TileData& park) {
    park.Xp += critter->Xp;
    if (UpdateVisuals) park.CritterId = CritterId;
  });
  if (found || late) turn.blob.DiscoveredIds.Add(CritterId);
  DailyTaskHelper::CollectCritters(turn.db, turn.blob, 1, CritterId);
  return turn.done();
}

}  // namespace game

CITY_TABLE(CollectCritter, field<&T::CityId>("CityId").wire(3), field<&T::X>("X").wire(4), field<&T::Z>("Z").wire(5),
           field<&T::CritterId>("CritterId").wire(6), field<&T::UpdateVisuals>("UpdateVisuals").wire(7));
