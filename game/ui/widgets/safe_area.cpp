/*
 * Places rectangles in relation to the margins of the screen. A ScreenFitter fits at its start and
 * when resized; a change of the screen turns on late updates, which fit again and stop once the
 * canvases have followed. Subclasses supply fit, and remainingMargins asks the nearest fitter
 * above how much is still to be avoided. ResolutionToHUD also fits again whenever the UISafeArea
 * it covers raises Fitted.
 */
#include "game/ui/widgets/safe_area.h"

#include "engine/device/input.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/scene/object.h"
#include "engine/scene/world.h"
#include "engine/ui/canvas.h"
#include "game/shell/model_root.h"
#include "game/ui/context/ui_context.h"

namespace game {

glm::vec4 UnsafeMargins(const engine::SceneObject& object) {
  const auto* canvas = object.above<engine::Canvas>();
  const glm::vec2 size = engine::screen().size();
  if (!canvas || size.x < 1 || size.y < 1) return glm::vec4(0);
  const glm::vec4 safe = engine::screen().safeArea();
  // The safe area is a corner and a size in pixels. On 1000 by 2000 pixels, an area of 1000 by
  // 1850 from (0, 50) at 0.5 units per pixel gives 25 at the bottom and 50 at the top.
  return canvas->unitsPerPixel() * glm::vec4(safe.x, safe.y, size.x - safe.x - safe.z, size.y - safe.y - safe.w);
}

void ScreenFitter::onStarted() {
  listen(engine::screen().changed(), [this] { setUpdates(Updates::LateUpdate); });
  refit();
}

void ScreenFitter::onLateUpdate() {
  // If the screen has changed in the middle of this frame, canvases follow in the next one.
  if (engine::screenSize() == engine::screen().size()) setUpdates(Updates::None);
  // Comes after switching updates off, because fit may turn them on again: ResolutionToHUD does so
  // while it waits for the HUD root.
  refit();
}

void ScreenFitter::onResized() {
  if (started()) refit();
}

void ScreenFitter::refit() {
  auto* rect = object().get<engine::Rect>();
  // A fit changes this very rectangle, which can call onResized and so refit again; the flag ends
  // that loop.
  if (!rect || std::exchange(isFitting_, true)) return;
  fit(*rect);
  isFitting_ = false;
}

glm::vec4 ScreenFitter::remainingMargins() const {
  const engine::SceneObject* parent = object().parent();
  // Starts at the parent, so this object's own fitter is not the one asked. Inside a UISafeArea
  // with a share of 0.75, a quarter of the margins is left.
  const auto* outer = parent ? parent->above<ScreenFitter>() : nullptr;
  return UnsafeMargins(object()) * (outer ? outer->RemainingMarginShare() : 1);
}

// ---- within the margins --------------------------------------------------------------------------------------------

void UISafeArea::fit(engine::Rect& rect) {
  const glm::vec4 margins = remainingMargins() * share;
  rect.setAnchorMin({0, 0});
  rect.setAnchorMax({1, 1});
  rect.setOffsets({margins.x, margins.y}, {-margins.z, -margins.w});
  // Raised last, because ResolutionToHUD reads the new size in response.
  Fitted.raise();
}

UISafeArea::Place UISafeArea::GetSafeArea(Mode mode) const {
  const auto& rect = object().need<engine::Rect>();
  const auto height = [](const engine::Ref<engine::Rect>& bar) { return bar ? bar->size().y : 0; };
  const float upper = mode == Mode::HideTop ? 0 : height(UpperArea);
  const float lower = mode == Mode::HideBottom ? 0 : height(LowerArea);
  const glm::vec4 margins = remainingMargins() * RemainingMarginShare();
  // An upper bar of 100 and a lower one of 40 take 140 off the height and move the middle down by
  // 30.
  return {rect.size() - glm::vec2(margins.x + margins.z, upper + lower),
          glm::vec2(rect.anchored()) + glm::vec2(0, (lower - upper) / 2)};
}

void ResolutionToHUD::findHudArea() {
  const ModelRoot* root = ModelRoot::Current();
  const UIContext* context = root ? root->UIContext : nullptr;
  if (context && !context->HUDRoot) return setUpdates(Updates::LateUpdate);  // looks again in the next frame
  area_ = context ? context->HUDRoot->below<UISafeArea>(engine::Search::All) : nullptr;
  // With no area to follow, the component removes itself and the rectangle stays as it is.
  if (!area_) return engine::destroy(engine::Ref<engine::Component>(*this));
  listen(area_->Fitted, [this] { refit(); });
}

void ResolutionToHUD::fit(engine::Rect& rect) {
  if (!area_) findHudArea();
  if (!area_) return;
  const UISafeArea::Place safeArea = area_->GetSafeArea(Mode);
  rect.setAnchorMin(glm::vec2(0.5f));
  rect.setAnchorMax(glm::vec2(0.5f));
  rect.setSizeDelta(safeArea.size);
  rect.setAnchored(safeArea.middle);
}

// ---- over them -----------------------------------------------------------------------------------------------------

void ResolutionToRect::fit(engine::Rect& rect) {
  const auto* canvas = object().above<engine::Canvas>();
  const engine::Rect* parent = rect.above();
  if (!canvas || !parent) return;
  glm::vec2 size = canvas->object().need<engine::Rect>().size(), middle(0);
  if (SizeMode == Mode::MatchResolutionExactly) size = engine::screen().size();
  if (SizeMode == Mode::MatchMinSizeSafeArea) {
    const glm::vec4 margins = UnsafeMargins(object()) / 2.0f;
    size -= glm::vec2(margins.x + margins.z, margins.y + margins.w);
    // Margins of 20 below and 60 above are halved to 10 and 30: the height shrinks by 40 and the
    // middle sinks by 10.
    middle.y = (margins.y - margins.w) / 2;
  }
  rect.setAnchorMin(glm::vec2(0.5f));
  rect.setAnchorMax(glm::vec2(0.5f));
  rect.setSizeDelta(size);
  const engine::Box box = parent->box();
  const glm::vec3 position = canvas->transform().toWorld(glm::vec3(middle, 0));
  // With these anchors, the place counts from the centre of the parent's box, not from its local
  // origin.
  rect.setAnchored(glm::vec2(parent->transform().toLocal(position)) - (box.low + box.high) * 0.5f);
}

void SafeAreaToHudBackgroundRect::fit(engine::Rect& rect) {
  const glm::vec4 margins = UnsafeMargins(object());
  rect.setSizeDelta({margins.x + margins.z, height + (whichZone == WhichZone::TOP ? margins.w : margins.y)});
}

void IPhoneXOverlayController::onLateUpdate() {
  const engine::Input& keys = engine::input();
  if (keys.isDown(engine::Key::Shift)) {
    // The turns for portrait and landscape are remembered apart, so an arrow for the other
    // orientation has no visible effect until the screen turns.
    if (keys.wentDown(engine::Key::Up) || keys.wentDown(engine::Key::Down)) isUpsideDown_ = !isUpsideDown_;
    if (keys.wentDown(engine::Key::Left) || keys.wentDown(engine::Key::Right)) isRight_ = !isRight_;
  }
  const glm::ivec2 size = engine::screen().size();
  const bool isPortrait = size.x < size.y;
  const auto show = [](const engine::Ref<engine::SceneObject>& picture, bool isShown) {
    if (picture && picture->activeSelf() != isShown) picture->setActive(isShown);
  };
  show(Portrait, isPortrait && !isUpsideDown_);
  show(PortraitUpsideDown, isPortrait && isUpsideDown_);
  show(LandscapeLeft, !isPortrait && !isRight_);
  show(LandscapeRight, !isPortrait && isRight_);
}

}  // namespace game
