// The bubble over a building with something to collect: an icon for each currency, with its amount. When they are
// collected the icons leave one after the other.
#pragma once

#include "engine/motion/curve.h"
#include "engine/scene/object.h"
#include "game/city/board/board_wallet.h"
#include "game/ui/binding/view_model.h"

namespace game {

class BuildingCollectIconViewModel final : public ViewModelBase {
 public:
  engine::Curve ScaleInCurve;        // plays when the amount changes; x is in seconds
  engine::Curve YOut, IconAlphaOut;  // for icons that fade instead of flying
  engine::Ref<engine::SceneObject> LabelParent;

  void Initialize(ViewModelBase* parent, std::span<const base::Any> models) override;
  const std::string& Item() const { return itemId_; }
  void SetAmount(int32_t amount);
  // Replaces the icon by its flight. An item found for the first time fades in place, as it is presented separately.
  void Collect(bool isFirst);
  bool IsLeaving() const { return fadeRoutine_.running(); }

  std::string GetIcon() const;
  int32_t GetAmount() const { return amount_; }
  float GetYHeight() const { return yHeight_; }
  float GetIconAlpha() const { return iconAlpha_; }
  void onUpdate() override;

 private:
  engine::Routine fade();
  std::string itemId_;
  int32_t amount_ = 0;
  float popUpSeconds_ = 0;  // seconds since it began to pop up
  float yHeight_ = 0, iconAlpha_ = 1;
  engine::RoutineRef fadeRoutine_;
};

class BuildingCollectViewModel final : public ViewModelBase {
 public:
  float secondsBetweenFlyoffs = 0.2f;

  using ViewModelBase::Initialize;
  void Initialize(const BoardWallet::WaitingItems& waitingItems);
  void Collect(const std::function<bool(const std::string& item)>& isFirst);  // then removes the bubble

  std::vector<std::string> GetItems() const;          // coins first
  int32_t AmountOf(std::string_view currency) const;  // coins may have another item id
  bool IsOneIcon() const { return GetItems().size() < 2; }
  float GetWidth() const;
  void onDestroyed() override;

 private:
  using Icons = std::vector<engine::Ref<BuildingCollectIconViewModel>>;
  static engine::Routine collectIcons(engine::Ref<BuildingCollectViewModel> self, Icons icons,
                                      std::vector<bool> areDiscoveries);
  void onWaitingModified();
  const BoardWallet::WaitingItems* waitingItems_ = nullptr;
  base::Subscription waitingSubscription_;
};

}  // namespace game

BINDABLE(BuildingCollectIconViewModel, ViewModelBase, ScaleInCurve, YOut, IconAlphaOut, LabelParent, GetIcon, GetAmount,
         GetYHeight, GetIconAlpha);
BINDABLE(BuildingCollectViewModel, ViewModelBase, secondsBetweenFlyoffs, GetItems, IsOneIcon, GetWidth);
