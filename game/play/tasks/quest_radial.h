// Progress of one kind of points for a delivery.
#pragma once

#include "game/data/records/daily_task.h"
#include "game/ui/binding/view_model.h"

namespace game {

class QuestRadialViewModel final : public ViewModelBase {
 public:
  std::string itemId;
  float warmUpDuration = 1;  // seconds to fill when it appears

  void Expand(const ProtoDynamicQuestGoal& goal);
  int32_t GetTargetProgress() const;
  int32_t GetCurrentProgress() const;
  float SliderProgress() const;
  bool IsComplete() const { return SliderProgress() >= 1; }
  void onStarted() override;

 private:
  engine::Routine fill();
  void notifyProgress();
  float warmUpShare_ = 0;
};

}  // namespace game

BINDABLE(QuestRadialViewModel, ViewModelBase, itemId, warmUpDuration, GetTargetProgress, GetCurrentProgress,
         SliderProgress, IsComplete);
