// A button with its own sounds and colours; the click that all buttons make comes from `Button::anyClicked`.
#pragma once

#include "engine/ui/graphic.h"
#include "engine/ui/widgets/button.h"
#include "game/shell/bindable.h"
#include "game/ui/binding/function_binders.h"

namespace game {

class BasicButton : public engine::Button, public engine::IReleaseHandler {
 public:
  std::vector<std::string> soundIds;  // in addition to that click
  engine::Color normalColor, pressedColor{0.5f, 0.5f, 0.5f, 1};
  float fadeDuration = 0.15f;             // seconds between the two colours
  std::string normalImage, pressedImage;  // sprites; if the first is empty, the picture's own
  // Counts the taps. Only needed if it is on another object; one on the button's own object is found by itself.
  engine::Ref<UITrackingBinder> touchTrackingBinder;

  void Fade(const engine::Color& color);
  void SwapGraphic(const std::string& sprite);

  void onCreated() override;
  void OnPointerPressed(engine::PointerEvent& event) override;
  void OnPointerReleased(engine::PointerEvent& event) override;
  void OnPointerClicked(engine::PointerEvent& event) override;
};

// A list can still be dragged by a touch that began on this button.
class BasicDraggableButton final : public BasicButton, public engine::IAllowsDragInput {};

// Whether a button can be pressed, and the objects that show it.
class ButtonDisabler : public engine::Component {
 public:
  engine::Ref<engine::Graphic> target;  // takes the touches; null: the graphic of its own object
  engine::Ref<engine::SceneObject> enabledIndicator, disabledIndicator;
  void SetEnabled(bool enabled);
};
class ButtonDisablerAlways final : public ButtonDisabler {
 public:
  void onStarted() override { SetEnabled(false); }
};

}  // namespace game

template <>
struct base::Fields<game::BasicButton> {
  using Base = engine::Button;
  using T = game::BasicButton;
  static constexpr Entry list[] = {field<&T::soundIds>("soundIds"),
                                   field<&T::normalColor>("normalColor"),
                                   field<&T::pressedColor>("pressedColor"),
                                   field<&T::fadeDuration>("fadeDuration"),
                                   field<&T::normalImage>("normalImage"),
                                   field<&T::pressedImage>("pressedImage"),
                                   field<&T::touchTrackingBinder>("touchTrackingBinder")};
};
BINDABLE(BasicDraggableButton, BasicButton);
AUTHORED(ButtonDisabler, target, enabledIndicator, disabledIndicator, SetEnabled);
BINDABLE(ButtonDisablerAlways, ButtonDisabler);
