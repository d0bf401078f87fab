// An arrow at the edge of the screen that points to a balloon outside it.
#pragma once

#include "game/play/critters/balloon.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/context/overlay_place.h"

namespace game {

struct CityRoot;

class BalloonCompassViewModel final : public ViewModelBase {
 public:
  float distanceFromEdgeOfScreen = 96;
  engine::Ref<engine::SceneObject> arrowPivot, content;

  using ViewModelBase::Initialize;
  void Initialize(const CityRoot& root) {
    root_ = &root;
    Initialize();
  }
  void OnBalloonSpawned(Critter& balloon) {
    target_ = engine::Ref<HotAirBalloon>(dynamic_cast<HotAirBalloon*>(&balloon));
  }
  bool ShouldShowCompass() const { return isShown_; }
  void OnClick();  // explains the arrow, and moves the camera to the balloon
  void onLateUpdate() override;

 private:
  void show(bool isShown);
  const CityRoot* root_ = nullptr;
  engine::Ref<HotAirBalloon> target_;
  bool isShown_ = false;
  OverlayPlace overlayPlace_;
};

}  // namespace game

BINDABLE(BalloonCompassViewModel, ViewModelBase, distanceFromEdgeOfScreen, arrowPivot, content, ShouldShowCompass,
         OnClick);
