/*
 * Keeps at most one tooltip open, through a reference shared by the static calls of `Tooltip`.
 * `Show` closes the old bubble, spawns a new one from its template and hands target and texts to
 * its view model. From then on the view model follows the target in each late update, while the
 * positioner turns tip and bubble towards the middle of the screen. `Hide` destroys the bubble and
 * tells the listeners of `OnTooltipHidden`.
 */
#include "game/ui/widgets/tooltip.h"

#include "base/data/per_run.h"
#include "engine/draw/camera.h"
#include "engine/scene/world.h"
#include "game/input/input_system.h"
#include "game/shell/sound.h"
#include "game/ui/binding/function_binders.h"
#include "game/ui/context/dialog_data.h"
#include "game/ui/context/ui_context.h"

namespace game {

using engine::SceneObject;

namespace {
engine::Ref<SceneObject>& currentTooltip() {
  static engine::Ref<SceneObject> currentTooltip;
  return currentTooltip;
}
}  // namespace

SceneObject* Tooltip::Shown() { return currentTooltip().get(); }

base::Event<>& Tooltip::OnTooltipHidden() {
  static base::PerRun<base::Event<>> hidden;
  return *hidden;
}

void Tooltip::Show(SceneObject& target, const glm::vec3& offset, const std::string& prefabId,
                   const std::string& headerKey, const std::string& bodyKey) {
  InputSystem::Instance().ForgetClick();
  // An empty body is a request to close; `TooltipButton` uses this for its second tap.
  if (bodyKey.empty()) return Hide();
  const auto* shownModel = Shown() ? Shown()->get<TooltipViewModel>() : nullptr;
  // Must be asked before `Hide`, which destroys the model it looks at.
  const bool isSameTooltip = shownModel && shownModel->Compare(target, headerKey, bodyKey);
  Hide();
  if (isSameTooltip || Shown()) return;  // a listener of `OnTooltipHidden` may have opened its own
  SceneObject* instance =
      SpawnFromRecord(prefabId.empty() ? kPrefabId : prefabId, UIContext::Instance().TooltipRoot.get());
  if (!instance) return;
  currentTooltip() = instance;
  if (auto* model = instance->get<TooltipViewModel>()) {
    model->Initialize(target, offset, headerKey, bodyKey);
  } else {
    Hide();
  }
}

void Tooltip::Hide() {
  if (!currentTooltip()) return;
  engine::destroy(currentTooltip());
  // Cleared before the event is raised, so that a listener can open a new tooltip without having
  // its reference wiped.
  currentTooltip() = nullptr;
  OnTooltipHidden().raise();
}

// Starts one frame late, so that the tap that opened it doesn't close it.
void Tooltip::onStarted() {
  InputSystem& input = InputSystem::Instance();
  const auto hide = [this](const auto&) {
    // A tooltip that has been replaced must not close its successor.
    if (Shown() == &object()) Hide();
  };
  listen(input.AnyClick, hide);
  listen(input.AnyTiltPeek, hide);
  listen(input.AnyTwistPinch, hide);
  listen(input.AnyDrag, [hide](const engine::PointerEvent& event) {
    // Compares squared lengths: a move of (0.6, 0.6) gives 0.72 and is ignored, (1, 1) gives 2 and
    // closes.
    if (glm::dot(event.delta, event.delta) > 1) hide(event);
  });
}

// ---- its words -----------------------------------------------------------------------------------------------------

void TooltipViewModel::Initialize(SceneObject& target, const glm::vec3& offset, std::string headerKey,
                                  std::string bodyKey) {
  headerKey_ = std::move(headerKey);
  bodyKey_ = std::move(bodyKey);
  follower_ = object().get<ViewportFollower>();
  if (follower_) {
    follower_->target = target;
    follower_->myOffset = offset;
  }
  // Places it at once instead of leaving it at the template's position until the next late update.
  onLateUpdate();
  ViewModelBase::Initialize();
  NotifyAllPropertiesChanged();
}

SceneObject* TooltipViewModel::Target() const { return follower_ ? follower_->target.get() : nullptr; }

bool TooltipViewModel::Compare(const SceneObject& target, std::string_view headerKey, std::string_view bodyKey) const {
  return Target() == &target && headerKey == headerKey_ && bodyKey == bodyKey_;
}

void TooltipViewModel::onLateUpdate() {
  if (!follower_) return;
  if (!follower_->UpdatePosition()) return object().setActive(false);  // its target is gone
  const SceneObject* bubble = object().find("Bubble");
  const auto* paper = bubble ? bubble->get<engine::Rect>() : nullptr;
  if (!paper) return;
  const auto corners = paper->corners();
  overlayPlace_.Take(OverlayKind::Opened,
                     {glm::vec2(corners[0]), glm::vec2(corners[2])});  // no bubble may show from under it
}

// ---- its place -----------------------------------------------------------------------------------------------------

TooltipPositioner::Aim TooltipPositioner::AimFor(float tipAngle, float anchorAngleDelta) {
  const float biased = tipAngle + anchorAngleDelta, turn = -glm::radians(biased);
  // The 5 keeps the argument of `fmod` positive for angles down to -180. x is 0 at multiples of 90
  // degrees and -1 at the diagonals between, so 0 gives blend 0, 45 gives 1 and 22.5 only 0.5^4 =
  // 0.0625: the change gathers near the diagonals.
  const float x = std::fmod(biased / 45 + 5, 2.0f) - 1, s = std::sin(turn), c = std::cos(turn);
  constexpr float kEdgePerSine = 0.70710678f;  // 0.5 / sin(45°)
  const float blend = std::clamp(x * x * x * x, 0.0f, 1.0f);
  // The bubble hangs by the side that faces away from the middle. Angle 0 gives pivot (0, 0.5),
  // -90 gives (0.5, 1), and at 45 the sine of -0.707 brings the pivot to the corner (0, 0).
  if (c >= 0 && c >= std::abs(s)) return {blend, {0, s * kEdgePerSine + 0.5f}};
  if (s >= 0 && s >= std::abs(c)) return {blend, {0.5f - c * kEdgePerSine, 1}};
  if (c <= 0 && std::abs(s) <= -c) return {blend, {1, s * kEdgePerSine + 0.5f}};
  return {blend, {0.5f - c * kEdgePerSine, 0}};
}

void TooltipPositioner::onLateUpdate() {
  const engine::Camera* camera = UIContext::Instance().UICamera.get();
  if (!camera || !anchor90 || !anchor45) return;
  const glm::vec3 viewportPoint = camera->worldToViewport(transform().position());
  // The direction from here to the middle: without a bias, viewport (0.25, 0.5) gives 0 and (0.5,
  // 0.9) gives -90. It is measured in parts of the screen, not in pixels.
  const float angle = -glm::degrees(std::atan2(viewportPoint.y - 0.5f + ybias, 0.5f - viewportPoint.x));
  const Aim to = AimFor(angle, anchorAngleDelta);
  for (const auto& piece : tip) {
    if (!piece) continue;
    piece->transform().setEuler({0, 0, angle});
    piece->transform().setLocalScale(
        glm::mix(anchor90->transform().localScale(), anchor45->transform().localScale(), to.blend));
  }
  for (const auto& part : bubble) {
    if (!part) continue;
    part->setPivot(to.pivot);
    part->transform().setPosition(
        glm::mix(anchor90->transform().position(), anchor45->transform().position(), to.blend));
  }
}

void TooltipButton::onCreated() {
  if (!touchTrackingBinder) touchTrackingBinder = engine::Ref<UITrackingBinder>(object().get<UITouchTrackingBinder>());
}

void TooltipButton::OnPointerPressed(engine::PointerEvent&) {
  const auto* model = Tooltip::Shown() ? Tooltip::Shown()->get<TooltipViewModel>() : nullptr;
  // Recorded now, since the same touch can close the tooltip before the click arrives.
  wasOpen_ = model && model->Compare(object(), headerKey, locKey);
}

void TooltipButton::OnPointerClicked(engine::PointerEvent&) {
  RaiseAudio("ButtonClick");
  if (touchTrackingBinder) touchTrackingBinder->OnGesture();
  // Another button on the same object may have been told first; then this tap has closed the tooltip already.
  Tooltip::Show(object(), {offset, 0}, prefabId, headerKey, std::exchange(wasOpen_, false) ? "" : locKey);
  OnClicked.raise();
}

}  // namespace game
