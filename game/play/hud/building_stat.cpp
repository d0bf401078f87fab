/*
 * Files one statistics entry per call, under the building's zone name and id, together with the
 * action and the city score computed from the save at that moment.
 */
#include "game/play/hud/building_stat.h"

#include "game/city/board/city_session.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/building.h"
#include "game/shell/statistics.h"

namespace game {

void TrackBuildingUse(const CitySession& session, const std::string& buildingId, const char* action,
                      const base::OptText& family, int64_t value) {
  const int32_t score = DailyTaskHelper::CalculateCityScore(session.ProtoDB, session.LocalBlob);
  // An empty id skips the lookup and is filed under "other"; any other id should belong to a known
  // building.
  TrackCount(
      {.counter = "game_action",
       .kingdom = buildingId.empty() ? "other" : ProtoBuilding::Find(session.ProtoDB, buildingId).GetZoneTrackingName(),
       .phylum = buildingId,
       .class_ = action,
       .family = family,
       .genus = std::to_string(score),
       .value = value});
}

}  // namespace game
