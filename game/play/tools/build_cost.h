// What a plan costs. The number rolls to its new value, and a larger refund is highlighted.
//
//   {"name": "Cost", "BuildCostViewModel": {}, "BuildCostBinder": {"bindProperty": "GetCost"}, "children": [
//     {"Label": {}, "UILabelBinder": {"bindProperties": "GetCost"}}]}
#pragma once

#include "game/ui/binding/binder.h"

namespace game {

class BuildCostViewModel final : public ViewModelBase {
 public:
  enum class CostState : int32_t { CANNOT_AFFORD, CAN_AFFORD, REFUND, FREE, ZERO };

  float highlightSize = 1;
  float maxDuration = 1;  // longest animation, in seconds
  float minRate = 10;     // slowest animation, in coins per second
  float highlightDuration = 2;

  void SetCost(float cost, int32_t level);

  int32_t GetCost() const { return static_cast<int32_t>(std::abs(shownCost_)); }
  std::string GetSign() const { return shownCost_ < 0 ? "+" : ""; }  // a refund
  CostState GetCostState() const;
  float GetLevel() const { return static_cast<float>(level_); }
  float GetHighlightTime() const {
    return highlightDuration > 0 ? std::min(highlightedSeconds_ / highlightDuration, 1.0f) : 1;
  }
  float GetHighlightSize() const { return highlightSize; }

  void onStarted() override;
  void onUpdate() override;
  void onEnabled() override;
  void onDisabled() override;
  void onDestroyed() override;

 private:
  float shownCost_ = 0, startCost_ = 0, targetCost_ = 0;
  float rolledSeconds_ = 0, rollSeconds_ = 0;
  float highlightedSeconds_ = 1e9f;
  int32_t level_ = 1;
  base::Subscription coinsSubscription_;
};

// Passes it the cost from the view model above.
class BuildCostBinder final : public UIBinderBase {
 public:
  BuildCostBinder() { bindEvents = BindEvents::Start; }
  engine::Ref<BuildCostViewModel> target;
  BoundProperty bindProperty, levelProperty;

 protected:
  void OnBind() override;
};

}  // namespace game

template <>
struct base::Names<game::BuildCostViewModel::CostState> {
  using S = game::BuildCostViewModel::CostState;
  static constexpr EnumName list[] = {{"CANNOT_AFFORD", S::CANNOT_AFFORD},
                                      {"CAN_AFFORD", S::CAN_AFFORD},
                                      {"REFUND", S::REFUND},
                                      {"FREE", S::FREE},
                                      {"ZERO", S::ZERO}};
};
BINDABLE(BuildCostViewModel, ViewModelBase, highlightSize, maxDuration, minRate, highlightDuration, GetCost, GetSign,
         GetCostState, GetLevel, GetHighlightTime, GetHighlightSize);
BINDABLE(BuildCostBinder, UIBinderBase, target, bindProperty, levelProperty);
