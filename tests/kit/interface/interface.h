// A screen with an empty interface, for templates written in the test itself. Nothing is drawn until a picture is asked
// for.
#pragma once

#include "base/io/files.h"
#include "engine/draw/camera.h"
#include "engine/draw/draw_types.h"
#include "engine/draw/gl/device.h"
#include "engine/scene/layers.h"
#include "engine/ui/canvas.h"
#include "engine/ui/theme.h"
#include "engine/ui/widgets/interface_steps.h"
#include "tests/kit/scene/stage.h"

namespace kit {

class Interface : public Stage {
 public:
  explicit Interface(glm::ivec2 pixels = {1080, 1920}) {
    engine::registerDrawTypes();
    app->assets().addFolder("content/templates");
    engine::Theme::use("ui/theme");
    engine::setScreenSize(pixels);

    engine::SceneObject& cameraObject = engine::makeObject("UICamera");
    cameraObject.transform().setPosition({0, 0, -1000});
    auto& camera = cameraObject.add<engine::Camera>();
    camera.parallel = true;
    camera.nearest = 1;
    camera.farthest = 2000;
    camera.depth = 10;
    camera.setLayers({engine::Layer::Interface});
    camera.background = {0.74f, 0.73f, 0.91f, 1};
    engine::SceneObject& object = engine::makeObject("Canvas");
    object.setLayer(engine::Layer::Interface);
    canvas = &object.add<engine::Canvas>();
  }

  // Writes a file of the content; call before the first template is shown.
  void write(const std::string& file, const std::string& bytes) {
    base::makeFolder(folder_.file(std::string(base::folderOf(file))));
    base::writeFile(folder_.file(file), bytes);
  }
  // Puts a template, written as JSON, under the canvas.
  engine::SceneObject& show(const std::string& json) {
    const std::string name = "test" + std::to_string(++fileCount_);
    base::writeFile(folder_.file(name + ".json"), json);
    app->assets().addFolder(folder_.path());
    const engine::SceneObject& original = *engine::load<engine::SceneObject>(name);
    engine::SceneObject& object = engine::copy(original, &canvas->object());
    object.rename(original.name());
    return object;
  }
  engine::SceneObject& find(std::string_view name) {
    engine::SceneObject* found = canvas->object().find(name);
    if (!found) throw base::NotFound(std::string(name));
    return *found;
  }

  // A touch, in units from the middle of the screen. Each call is one frame.
  void touch(engine::InputEvent::Kind kind, const glm::vec2& position, int finger = 0) {
    engine::input().post({.kind = kind, .number = finger, .position = canvas->camera()->worldToScreen({position, 0})});
    frame();
  }
  void tap(const glm::vec2& position) {
    touch(engine::InputEvent::Kind::TouchDown, position);
    touch(engine::InputEvent::Kind::TouchUp, position);
  }
  void tap(const engine::SceneObject& object) {
    const auto corners = object.get<engine::Rect>()->corners();
    tap(glm::vec2(corners[0] + corners[2]) * 0.5f);
  }

  engine::Image picture() {
    if (!device_) {
      context_.emplace();
      device_.emplace();
    }
    device_->useProgramPerShape(programPerShape);
    engine::collectVisible(drawn);
    cost = device_->draw(drawn, engine::screenSize().x, engine::screenSize().y);
    return device_->picture();
  }

  engine::InterfaceSteps steps{*app};
  engine::Canvas* canvas = nullptr;
  engine::Frame drawn;
  engine::DrawCost cost;
  bool programPerShape = false;  // as on machines that draw without a graphics card

 private:
  base::TempFolder folder_;
  int fileCount_ = 0;
  std::optional<engine::gl::Offscreen> context_;
  std::optional<engine::gl::Device> device_;
};

}  // namespace kit
