// A look at something in the city. The counters step aside, the rest of the city pales, and a panel tells about it. The
// next touch of the ground ends the look: `Close` asks for that, and once the light has faded all is as it was.
//
//   class HouseScreen final : public InspectScreen {
//     void Open() override;            // what it shows beside the panel
//     void Leave() override;           // and takes away again
//     void Cleanup() override;         // nobody is looked at any more, also when a lesson kept it from the screen
//     Light Lit() const override;      // the ground that keeps its colour
//   };
#pragma once

#include "engine/draw/camera.h"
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

  void Close() { up_ = false; }
  bool IsClosing() const { return !up_; }

 protected:
  // `alsoAside`: pieces of the interface that leave together with the buttons. `panel`: replaces the city's panel.
  InspectScreen(ModelRoot& root, std::string name, std::vector<std::string> alsoAside = {},
                std::string panel = "InspectPanel");

  struct Light {
    glm::vec2 middle{0}, sides{0};
  };
  virtual void Open() = 0;
  virtual void Leave() = 0;
  virtual Light Lit() = 0;
  virtual bool DragCloses() const { return true; }

  InspectPanelViewModel* Panel() const;  // none: this screen has no panel, or the interface lacks it

  // The eye goes to that place, and keeps it in the free part of the screen for as long as the look lasts. Then it goes
  // back, unless somebody has led it elsewhere.
  static constexpr float kWay = 0.5f;  // seconds
  void LookAt(const glm::vec3& anchor);
  // A wide window shows more of the city on both sides of what he looks at: that comes nearer, and has as much of the
  // picture as on a phone.
  float ExtraZoomFor(float zoom) const;
  // How far the picture has to move, when `eye` stands where it will arrive.
  virtual glm::vec2 Offset(const engine::Camera& eye, const glm::vec3& anchor) const;

  ModelRoot& root_;
  InputLimits::Roots enabledUI_;

 private:
  static engine::Routine shine(std::shared_ptr<InspectScreen> self);
  void keepInView();
  void goBack();

  const std::string name_;
  const std::vector<std::string> alsoAside_;
  const std::string panel_;
  bool up_ = true, measuring_ = false;
  std::optional<glm::vec3> anchor_;
  glm::vec2 cameFrom_{0};
  float zoomThen_ = 0;
  double arrives_ = 0;
  base::Subscriptions following_;
};

}  // namespace game
