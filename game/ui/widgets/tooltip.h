// A bubble that explains something; only one at a time. It points at its target, opens towards the middle of the
// screen, and closes at the next touch anywhere.
//
//   Tooltip::Show(button, {0, 60, 0}, "", "Tax_title", "Tax_body");   // the same call again closes it
#pragma once

#include "engine/ui/rect.h"
#include "engine/ui/widgets/button.h"
#include "game/ui/binding/function_binders.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/context/overlay_place.h"
#include "game/ui/context/viewport_follower.h"

namespace game {

// On the root of the tooltip's template.
class TooltipViewModel : public ViewModelBase {
 public:
  using ViewModelBase::Initialize;
  void Initialize(engine::SceneObject& target, const glm::vec3& offset, std::string headerKey, std::string bodyKey);
  virtual bool Compare(const engine::SceneObject& target, std::string_view headerKey, std::string_view bodyKey) const;

  std::string GetHeaderLocKey() const { return headerKey_; }
  std::string GetBodyLocKey() const { return bodyKey_; }
  bool GetState() const { return headerKey_.empty(); }  // true: no title
  engine::SceneObject* Target() const;
  engine::Ref<engine::Component> Owner;  // what opened it

  void onLateUpdate() override;

 private:
  engine::Ref<ViewportFollower> follower_;
  std::string headerKey_, bodyKey_;
  OverlayPlace overlayPlace_;
};

// Closes it at the next gesture; on the same object as the view model.
class Tooltip final : public engine::Component {
 public:
  static constexpr const char* kPrefabId = "GenericTooltip";  // the default
  static void Show(engine::SceneObject& target, const glm::vec3& offset, const std::string& prefabId,
                   const std::string& headerKey, const std::string& bodyKey);
  static void Hide();
  static engine::SceneObject* Shown();
  static base::Event<>& OnTooltipHidden();

  void onStarted() override;
};

// Turns the tip and the bubble so that they point towards the middle of the screen.
class TooltipPositioner final : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Followers + 1;
  std::vector<engine::Ref<engine::SceneObject>> tip;
  engine::Ref<engine::SceneObject> anchor90, anchor45;  // tip size and bubble place: straight, diagonal
  std::vector<engine::Ref<engine::Rect>> bubble;
  float anchorAngleDelta = 0;
  float ybias = 0;  // aims below the middle by this part of the screen
  void onLateUpdate() override;

  struct Aim {
    float blend;  // 0: straight, 1: diagonal
    glm::vec2 pivot;
  };
  static Aim AimFor(float tipAngle, float anchorAngleDelta);
};

class TooltipButton final : public engine::Component, public engine::IPressHandler, public engine::IClickHandler {
 public:
  std::string prefabId, headerKey, locKey;
  glm::vec2 offset{0};
  engine::Ref<UITrackingBinder> touchTrackingBinder;  // null: the one on its own object
  base::Event<> OnClicked;
  void onCreated() override;
  void OnPointerPressed(engine::PointerEvent&) override;
  void OnPointerClicked(engine::PointerEvent& event) override;

 private:
  bool wasOpen_ = false;  // its own tooltip was open when the touch began
};

}  // namespace game

BINDABLE(TooltipViewModel, ViewModelBase, GetHeaderLocKey, GetBodyLocKey, GetState);
AUTHORED(Tooltip);
AUTHORED(TooltipPositioner, tip, anchor90, anchor45, bubble, anchorAngleDelta, ybias);
AUTHORED(TooltipButton, prefabId, headerKey, locKey, offset, touchTrackingBinder);
