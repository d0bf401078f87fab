// One prize in a dialog: its picture and amount. While it flies to the edge of the screen, the number runs down.
#pragma once

#include "game/data/observable/observable.h"
#include "game/ui/binding/view_model.h"
#include "game/view/tween/tween.h"

namespace game {

class CollectScore final : public ViewModelBase {
 public:
  float minFontScale = 36, maxFontScale = 36;     // for the smallest and the largest prize
  engine::Ref<engine::SceneObject> DooberAnchor;  // where it flies from

  // `unflownShare`: the share that has not flown yet; `largest`: the largest prize shown.
  using ViewModelBase::Initialize;
  void Initialize(std::string item, int32_t amount, const Observable<int32_t>* largest,
                  const Observable<float>* unflownShare);
  void CountUp(float delaySeconds);  // from 0

  std::string GetSprite() const;
  int32_t GetAmount() const;
  float GetFontScale() const;
  int32_t GetItemCap() const;
  std::string GetState() const { return "NORMAL"; }

 private:
  std::string id_;
  int32_t amount_ = 0;
  const Observable<int32_t>* largest_ = nullptr;
  const Observable<float>* unflownShare_ = nullptr;
  float countedShare_ = 1;  // share counted so far
  Sequence counting_;
  base::Subscription shareSubscription_;
};

}  // namespace game

BINDABLE(CollectScore, ViewModelBase, minFontScale, maxFontScale, DooberAnchor, GetSprite, GetAmount, GetFontScale,
         GetItemCap, GetState);
