#include "game/ui/pickups/item_cap.h"

#include "game/data/progress/buff_helper.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/records/project.h"
#include "game/data/save/player_blob.h"

namespace game {

int32_t GetEnhancementItemCap(const IProtoDatabase& db, const PlayerBlob& player, const std::string& item) {
  if (item == PlayerBlob::Inventory_Gold_ID) return BuffHelper::GetMaxGold(db, player);
  if (!player.DiscoveredIds.Contains(item)) return 0;
  for (const auto& [id, progress] : player.ProjectScheduleProgress.Items()) {
    const auto* schedule = db.GetDataByTypeAndId<ProtoProjectSchedule>(id);
    if (!schedule || schedule->ItemId != item || progress < 0) continue;
    const auto step = static_cast<size_t>(progress);
    if (step < schedule->ProjectChoices.size()) return schedule->ProjectChoices[step].Points;
  }
  return 0;
}

}  // namespace game
