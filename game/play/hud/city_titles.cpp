/*
 * Finds the city's present title and the one after it by the milestone index in the player's save.
 */
#include "game/play/hud/city_titles.h"

#include <algorithm>

#include "game/data/definitions/proto_database.h"
#include "game/data/records/city.h"
#include "game/data/save/player_blob.h"

namespace game {

CityTitles CityTitlesOf(const IProtoDatabase& db, const PlayerBlob& blob) {
  const auto* record = db.GetDataByTypeAndId<ProtoPopulationMilestones>("city1_population");
  if (!record) return {};
  // A negative index counts as the first milestone; one past the end gives no titles.
  const int32_t index = std::max(blob.PopulationMilestoneIndex.Value(), 0);
  if (index >= std::ssize(record->Milestones)) return {};
  return {&record->Milestones[static_cast<size_t>(index)], record->After(index)};
}

}  // namespace game
