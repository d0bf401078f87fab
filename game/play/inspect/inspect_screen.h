// Base of the screens that inspect something in the city. The counters make room, the rest of the city fades, and a
// panel describes the object. The next touch of the ground calls `Close`; once the light has faded, everything is
// restored.
//
//   class BuildingScreen final : public InspectScreen {
//     void Open() override;            // shows more than the panel
//     void Leave() override;           // removes that again
//     void Cleanup() override;         // also called if a lesson kept the screen from opening
//     Light LitArea() override;        // the ground that keeps its colour
//   };
#pragma once

#include "engine/draw/camera.h"
#include "game/play/hud/pieces.h"
#include "game/shell/model_root.h"
#include "game/ui/screens/to_do_list.h"

namespace engine {
struct PointerEvent;
}

namespace game {

class InspectPanelViewModel;

class InspectScreen : public GameController {
 public:
  std::string Name() const override { return name_; }
  int32_t GetPriority() const override { return INSPECT; }
  void Enter() final;
  void Resume() override;
  void Exit() final;
  bool OnBackButton() override;
  const InputLimits::Roots* EnabledUI() const override { return &enabledUI_; }

  void Close() { isOpen_ = false; }
  bool IsClosing() const { return !isOpen_; }

 protected:
  // `alsoHidden`: pieces of the interface that leave together with the buttons. `panel`: replaces the city's panel.
  InspectScreen(CityRoot& root, std::string name, std::vector<std::string> alsoHidden = {},
                std::string panel = pieces::kInspectPanel);

  struct Light {
    glm::vec2 middle{0}, sides{0};
  };
  virtual void Open() = 0;
  virtual void Leave() = 0;
  virtual Light LitArea() = 0;
  virtual bool DragCloses() const { return true; }

  InspectPanelViewModel* Panel() const;  // null if this screen or the interface has no panel

  // Moves the camera to that place. After the inspection, it returns to where the player had it, unless they have moved
  // it meanwhile or let it follow something.
  static constexpr float kCameraMoveSeconds = 0.5f;
  void MoveCamera(const glm::vec2& place);
  // The same, and keeps the place in the free part of the screen.
  void LookAt(const glm::vec3& anchor);
  // A wide window shows more of the city beside the object, so this zooms in until the object is as large as on a
  // phone, or `enlargement` times as large.
  float ExtraZoomFor(float zoom, float enlargement = 1) const;
  // How far to shift the view, with `camera` already at its target.
  virtual glm::vec2 Offset(const engine::Camera& camera, const glm::vec3& anchor) const;

  CityRoot& root_;
  InputLimits::Roots enabledUI_;

 private:
  static engine::Routine updateLight(std::shared_ptr<InspectScreen> self);
  void keepInView();
  bool isWhereShown() const;
  void returnCamera();

  const std::string name_;
  const std::vector<std::string> alsoHidden_;
  const std::string panel_;
  bool isOpen_ = true, isMeasuring_ = false;
  std::optional<glm::vec3> anchor_;
  std::optional<glm::vec2> shownPlace_;
  glm::vec2 focusBefore_{0};
  float zoomBefore_ = 0;
  double cameraArrivesAt_ = 0;
  base::Subscriptions subscriptions_;
};

}  // namespace game
