/*
 * Finds the cap by item: the purse limit for coins, otherwise the points on the current page of a
 * matching schedule.
 */
#include "game/ui/pickups/item_cap.h"

#include <algorithm>

#include "game/data/progress/buff_helper.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/records/project.h"
#include "game/data/save/player_blob.h"

namespace game {

int32_t GetEnhancementItemCap(const IProtoDatabase& db, const PlayerBlob& blob, const std::string& item) {
  if (item == kCoin) return BuffHelper::GetMaxGold(db, blob);
  if (!blob.DiscoveredIds.Contains(item)) return 0;
  for (const ProtoProjectSchedule& book : db.GetDataByType<ProtoProjectSchedule>()) {
    if (book.ItemId != item) continue;
    // A book without progress is on its first page.
    const auto page = static_cast<size_t>(std::max(0, blob.ProjectScheduleProgress.Items().valueOr(book.id, 0)));
    // Pages count from 0: of 3 choices, progress 2 reads the last, while 3 is past the end and the
    // search goes on.
    if (page < book.ProjectChoices.size()) return book.ProjectChoices[page].Points;
  }
  return 0;
}

}  // namespace game
