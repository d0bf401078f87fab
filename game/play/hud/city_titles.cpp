#include "game/play/hud/city_titles.h"

#include <algorithm>

#include "game/data/definitions/proto_database.h"
#include "game/data/records/city.h"
#include "game/data/save/player_blob.h"

namespace game {

CityTitles CityTitlesOf(const IProtoDatabase& db, const PlayerBlob& blob) {
  const auto* record = db.GetDataByTypeAndId<ProtoPopulationMilestones>("city1_population");
  if (!record) return {};
  const auto index = static_cast<size_t>(std::max(blob.PopulationMilestoneIndex.Value(), 0));
  const auto title = [&](size_t i) { return i < record->Milestones.size() ? &record->Milestones[i] : nullptr; };
  return {title(index), title(index + 1)};
}

}  // namespace game
