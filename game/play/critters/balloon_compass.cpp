/*
 * Shows an arrow at the edge of the screen while the tracked balloon is out of sight, and on a tap
 * explains it and turns the camera there. `onLateUpdate` decides afresh on each call and passes
 * the result to `show`, which acts only on a change. `Initialize` must come before a balloon is
 * set, because `root_` is followed without a check.
 */
#include "game/play/critters/balloon_compass.h"

#include "game/shell/model_root.h"
#include "game/ui/binding/show_animation.h"
#include "game/ui/context/screen_edge.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/to_do_list.h"
#include "game/ui/widgets/tooltip.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

void BalloonCompassViewModel::show(bool isShown) {
  // Stores the new state and compares the old one, so repeated calls with the same value don't
  // restart the animation.
  if (std::exchange(isShown_, isShown) == isShown) return;
  if (content) ShowAnimated(*content, isShown);
  const auto* tooltip = Tooltip::Shown() ? Tooltip::Shown()->get<TooltipViewModel>() : nullptr;
  if (!isShown && tooltip && tooltip->Target() == &object()) Tooltip::Hide();  // its tooltip would point at nothing
  NotifyPropertyChanged("ShouldShowCompass");
}

void BalloonCompassViewModel::onLateUpdate() {
  if (!target_ || target_->HasPopped() || target_->HasLeft) return show(false);
  const UIContext& context = *root_->UIContext;
  if (!context.CityCamera || !context.UICamera) return show(false);
  const glm::vec3 point = context.CityCamera->worldToViewport(target_->transform().position());
  constexpr float kHalfBalloonShare = 0.05f;  // of the screen: part of it is still visible at the edge
  const auto within = [](float share) { return share >= -kHalfBalloonShare && share <= 1 + kHalfBalloonShare; };
  // A centre at 1.03 still counts as in sight, one at 1.06 doesn't. A point behind the camera can
  // have x and y in range, hence the test of z.
  const bool isInSight = point.z > 0 && within(point.x) && within(point.y);
  // Only while no dialog is open and no important text is on the screen.
  const bool mayPoint = !isInSight && !root_->InnerToDoList->Controller() && !Flyoff::IsAnyUnread();
  show(mayPoint &&
       PlaceAtEdge(object(), *context.UICamera, glm::vec2(point), distanceFromEdgeOfScreen, arrowPivot, overlayPlace_));
}

void BalloonCompassViewModel::OnClick() {
  constexpr float kCameraMoveSeconds = 0.6f;
  Tooltip::Show(object(), {0, 0, 0}, "", "", "HotAirBalloon_Tip");
  if (!target_) return;
  const glm::vec2 ground = FocusPointFor(target_->transform().position());
  root_->GameboardCameraSystem->LookAtMe(ground, kCameraMoveSeconds);
}

}  // namespace game
