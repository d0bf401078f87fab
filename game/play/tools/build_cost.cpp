/*
 * Animates a plan's cost between the number on screen and the one last set. BuildCostBinder hands
 * the bound cost to SetCost, which only prepares the roll; onUpdate then moves shownCost_ frame by
 * frame, and the number, its sign and its state are all read from that moving value. Disabling the
 * widget ends both animations at once.
 */
#include "game/play/tools/build_cost.h"

#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/records/currencies.h"
#include "game/shell/model_root.h"
#include "game/ui/binding/text_binders.h"

namespace game {

// Rolls on from the number on screen, so a new cost in mid-roll causes no jump. With the default
// values, 0 to 5 takes 5 / 10 = 0.5 seconds, while 0 to 200 would take 20 and is cut to 1.
void BuildCostViewModel::SetCost(float cost, int32_t level) {
  SetProperty(level_, level, "GetLevel");
  if (cost < 0 && cost < targetCost_) highlightedSeconds_ = 0;
  targetCost_ = cost;
  startCost_ = shownCost_;
  const float difference = std::abs(cost - startCost_);
  rollSeconds_ = std::min(maxDuration, minRate > 0 ? difference / minRate : maxDuration);
  rolledSeconds_ = 0;
}

void BuildCostViewModel::onUpdate() {
  // A refund both rolls and is highlighted: then both run at double speed.
  const bool isRefundRolling = shownCost_ != targetCost_ && highlightedSeconds_ < highlightDuration;
  // From 0 to -50 with the defaults, the roll of 1 second ends after 0.5. By then the highlight
  // has used 1 of its 2 seconds and runs the other at normal speed.
  const auto seconds = engine::frameSeconds() * (isRefundRolling ? 2.0f : 1.0f);
  if (shownCost_ != targetCost_) {
    rolledSeconds_ += seconds;
    // The end assigns the exact target, so the comparison above turns false and the roll stops. A
    // roll of 0 seconds lands here too, without dividing.
    shownCost_ = rolledSeconds_ < rollSeconds_
                     ? startCost_ + (targetCost_ - startCost_) * (rolledSeconds_ / rollSeconds_)
                     : targetCost_;
    NotifyPropertiesChanged({"GetCost", "GetSign", "GetCostState"});
  }
  if (highlightedSeconds_ < highlightDuration) {
    highlightedSeconds_ = std::min(highlightedSeconds_ + seconds, highlightDuration);
    NotifyPropertiesChanged({"GetHighlightTime", "GetHighlightSize"});
  }
}

// Judges the rolling number, not the target: on the way to 150 with 100 coins, the state stays
// CAN_AFFORD until the roll passes 100.
BuildCostViewModel::CostState BuildCostViewModel::GetCostState() const {
  const ModelRoot* root = ModelRoot::Current();
  if (shownCost_ < 0) return CostState::REFUND;
  if (!root || !root->GameboardModel) return CostState::ZERO;
  if (shownCost_ == 0)
    return root->BuildModeModel->BuildMode.Value() == BuildModeType::ROAD ? CostState::FREE : CostState::ZERO;
  const int32_t coins = root->GameboardModel->GetInventoryObservable(kCoin).Value();
  return shownCost_ <= static_cast<float>(coins) ? CostState::CAN_AFFORD : CostState::CANNOT_AFFORD;
}

void BuildCostViewModel::onStarted() {
  Initialize();
  if (const ModelRoot* root = ModelRoot::Current(); root && root->GameboardModel)
    coinsSubscription_ = root->GameboardModel->GetInventoryObservable(kCoin).Changed.on(
        engine::safely([this] { NotifyPropertyChanged("GetCostState"); }));
  NotifyAllPropertiesChanged();
}

void BuildCostViewModel::onEnabled() {
  ViewModelBase::onEnabled();
  NotifyAllPropertiesChanged();
}

// Jumps to the final values without notifying; onEnabled announces them when the widget returns.
void BuildCostViewModel::onDisabled() {
  shownCost_ = targetCost_;
  highlightedSeconds_ = highlightDuration;
  ViewModelBase::onDisabled();
}

void BuildCostViewModel::onDestroyed() {
  coinsSubscription_ = {};
  ViewModelBase::onDestroyed();
}

void BuildCostBinder::OnBind() {
  BuildCostViewModel* viewModel = widget(target);
  const base::Any cost = value(bindProperty);
  // An empty value keeps the earlier cost, but one that is not a number counts as 0.
  if (!viewModel || !cost) return;
  const auto level = NumberIn(value(levelProperty));
  viewModel->SetCost(static_cast<float>(NumberIn(cost).value_or(0)), level ? static_cast<int32_t>(*level) : 1);
}

}  // namespace game
