#include "game/play/quests/notice_order.h"

#include "game/city/board/gameboard_model.h"
#include "game/play/quests/quest_story.h"
#include "game/shell/model_root.h"

namespace game {

bool IsTimeFor(Notice notice, const ModelRoot& root) {
  const QuestStory* story = root.QuestStory;
  if (story && !story->HasLookedAround()) return false;
  if (notice == Notice::OfflineEarnings) return true;
  if (root.GameboardModel->AreOfflineEarningsWaiting()) return false;
  return notice == Notice::Quest || !story || !story->IsPlaying();
}

}  // namespace game
