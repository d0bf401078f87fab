// One line over the city says what the tool in the hand is for, or why the building there cannot merge.
#pragma once

#include "game/ui/binding/view_model.h"

namespace game {

struct ModelRoot;
struct ProtoBuilding;

// What can be said of the building that was taken up last, before it is over any other.
struct MergeOutlook {
  MergeOutlook() = default;
  explicit MergeOutlook(const ModelRoot& root);
  const ProtoBuilding* building = nullptr;
  bool canMerge = false;  // its kind does so
  bool isMaxLevel = true;
  bool noTargets = true;
  bool canAfford = true, isBeyondPurse = false;
  int32_t cost = 0;

  bool Hopeless() const { return canMerge && (noTargets || isMaxLevel || !canAfford); }
  std::string Text() const;  // why; empty when it is not
};

class BuildTipViewModel final : public ViewModelBase {
 public:
  float GlowFrequency = 1;
  static void Refresh();  // another building is in the hand

  std::string GetText() const;
  float GetGlow() const { return glow_; }  // while a merge is hopeless
  void onStarted() override;
  void onUpdate() override;

 private:
  const ModelRoot* root_ = nullptr;
  float glow_ = 0;
  bool covers() const;
  bool hopeless_ = false;
};

}  // namespace game

BINDABLE(BuildTipViewModel, ViewModelBase, GlowFrequency, GetText, GetGlow);
