// The balloon flies somewhere else: a plate at the edge of the screen points to it. It stands still; its arrow turns.
#pragma once

#include "game/play/critters/balloon.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/context/place_over_city.h"

namespace game {

class BalloonCompassViewModel final : public ViewModelBase {
 public:
  float distanceFromEdgeOfScreen = 56;  // to its middle
  engine::Ref<engine::SceneObject> arrowPivot, content;

  void OnBalloonSpawned(HotAirBalloon& balloon) { target_ = engine::Ref<HotAirBalloon>(&balloon); }
  bool ShouldShowCompass() const { return shown_; }
  void OnClick();  // says what that is
  void onLateUpdate() override;

 private:
  void show(bool shown);
  glm::vec2 place() const;
  engine::Ref<HotAirBalloon> target_;
  bool shown_ = false;
  PlaceOverCity over_;
};

}  // namespace game

BINDABLE(BalloonCompassViewModel, ViewModelBase, distanceFromEdgeOfScreen, arrowPivot, content, ShouldShowCompass,
         OnClick);
