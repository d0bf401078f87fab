/*
 * Shows how much of one item the current delivery has gathered, as numbers and as a ring. Values
 * are worked out on demand from the board's delivery and inventory, with the collected amount
 * scaled by warmUpShare_, which fill() raises from 0 to 1 after the start. Inventory, delivery and
 * warm-up all report through notifyProgress.
 */
#include "game/play/tasks/quest_radial.h"

#include "engine/scene/frame_time.h"
#include "engine/ui/graphic.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/shell/model_root.h"
#include "game/ui/widgets/tooltip.h"

namespace game {

static GameboardModel& board() { return *ModelRoot::Instance().GameboardModel; }

void QuestRadialViewModel::onStarted() {
  Initialize();
  listen(board().GetDynamicQuestInventoryObservable(itemId).Changed, [this] { notifyProgress(); });
  listen(board().DynamicQuestId.Changed, [this] { notifyProgress(); });
  start(fill());
}

void QuestRadialViewModel::notifyProgress() {
  if (!board().DynamicQuestId.Value()) return;  // delivered: the ring stays full during the thanks
  NotifyPropertiesChanged({"GetTargetProgress", "GetCurrentProgress", "SliderProgress", "IsComplete"});
}

engine::Routine QuestRadialViewModel::fill() {
  for (float elapsedSeconds = warmUpShare_ = 0; warmUpShare_ < 1;) {
    elapsedSeconds += engine::frameSeconds();
    // A quarter of a second into a duration of 1 gives 0.25. A duration of 0 fills the ring at
    // once and avoids the division.
    warmUpShare_ = warmUpDuration > 0 ? std::min(1.0f, elapsedSeconds / warmUpDuration) : 1;
    notifyProgress();
    co_yield engine::NextFrame{};
  }
}

void QuestRadialViewModel::Expand(const ProtoDynamicQuestGoal&) {
  auto* button = object().below<TooltipButton>(engine::Search::All);
  if (auto* graphic = button ? button->object().get<engine::Graphic>() : nullptr) graphic->touchTarget = true;
}

int32_t QuestRadialViewModel::GetTargetProgress() const {
  const base::OptText& id = board().DynamicQuestId.Value();
  const auto* quest = id ? ModelRoot::Instance().ProtoDB->GetDataByTypeAndId<ProtoDynamicQuest>(*id) : nullptr;
  int32_t total = 0;
  if (!quest) return 0;
  for (const auto* goal : {&quest->goal1, &quest->goal2}) {
    // Both goals may want the same item: 3 and 5 give 8. Negative amounts count as 0.
    if (*goal && (*goal)->item == itemId) total += std::max(0, (*goal)->amount);
  }
  return total;
}

int32_t QuestRadialViewModel::GetCurrentProgress() const {
  const int32_t collected = board().GetDynamicQuestInventoryObservable(itemId).Value();
  // With 10 collected of 8, halfway through the warm-up, this gives 4.
  return static_cast<int32_t>(static_cast<float>(std::clamp(collected, 0, GetTargetProgress())) * warmUpShare_);
}

float QuestRadialViewModel::SliderProgress() const {
  const int32_t target = GetTargetProgress();
  // Without a target the ring is full, which also avoids dividing by zero.
  return target < 1 ? 1 : std::clamp(static_cast<float>(GetCurrentProgress()) / static_cast<float>(target), 0.0f, 1.0f);
}

void RegisterQuestRadial() { engine::registerComponent<QuestRadialViewModel>(); }

}  // namespace game
