/*
 * Shows a press by fading the button's graphic and swapping its sprite, raises extra sounds on a
 * click, and passes taps to a tracking binder on another object. Press and release are a pair: the
 * press remembers the sprite that the release puts back. The disabler works apart from this, on
 * touches and indicators.
 */
#include "game/ui/widgets/basic_button.h"

#include "engine/ui/picture.h"
#include "game/shell/sound.h"
#include "game/ui/binding/show_animation.h"

namespace game {

void BasicButton::onCreated() {
  if (!touchTrackingBinder || &touchTrackingBinder->object() == &object()) return;
  // The button's own binder is marked as replaced because the other one gets the tap.
  if (auto* binder = object().get<UITouchTrackingBinder>()) binder->isReplaced = true;
  listen(clicked, [this] {
    if (touchTrackingBinder) touchTrackingBinder->OnGesture();
  });
}

void BasicButton::Fade(const engine::Color& color) {
  if (normalColor == pressedColor) return;
  if (auto* graphic = object().get<engine::Graphic>()) graphic->fade(color, fadeDuration);
}

void BasicButton::SwapGraphic(const std::string& sprite) {
  auto* picture = object().get<engine::Picture>();
  if (picture && !sprite.empty()) picture->setSprite(sprite);
}

void BasicButton::OnPointerPressed(engine::PointerEvent&) {
  Fade(pressedColor);
  const auto* picture = object().get<engine::Picture>();
  // Must come before the swap, or the pressed sprite would be remembered as the normal one.
  if (picture && normalImage.empty()) normalImage = picture->sprite;
  SwapGraphic(pressedImage);
}

void BasicButton::OnPointerReleased(engine::PointerEvent&) {
  Fade(normalColor);
  // Without a pressed sprite nothing was swapped, so a sprite set by other code since the press
  // stays.
  if (!pressedImage.empty()) SwapGraphic(normalImage);
}

void BasicButton::OnPointerClicked(engine::PointerEvent& event) {
  for (const std::string& sound : soundIds) RaiseAudio(sound);
  Button::OnPointerClicked(event);
}

void ButtonDisabler::SetEnabled(bool enabled) {
  if (!target) target = object().get<engine::Graphic>();
  if (target) target->touchTarget = enabled;
  if (enabledIndicator) ShowAnimated(*enabledIndicator, enabled);
  if (disabledIndicator) ShowAnimated(*disabledIndicator, !enabled);
}

}  // namespace game
