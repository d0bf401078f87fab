// A player's first minutes with the shipped content, played by touches.
#pragma once

#include <gtest/gtest.h>

#include "engine/draw/camera.h"
#include "engine/scene/layers.h"
#include "engine/scene/world.h"
#include "engine/ui/rect.h"
#include "game/city/board/gameboard_model.h"
#include "game/play/tools/merge_handle.h"
#include "game/view/camera/gameboard_camera_controller.h"
#include "tests/kit/scene/fingers.h"
#include "tests/kit/screens/played_city.h"

namespace game {

// Tests derive from this to act as a player with one finger: positions on the board or in the
// interface are turned into screen points, and frames run between touches so the game can react.
class Play : public testing::Test {
 protected:
  Play() {
    root = start.root;
    camera = start.stage.app->world().first<GameboardCameraController>()->object().get<engine::Camera>();
  }

  void tapButton(std::string_view path) {
    start.skipDialogs();
    stage.frames(30);  // until it no longer moves
    engine::SceneObject* button = start.stage.app->world().find(path);
    // A failed ASSERT only leaves this helper, and the calling test goes on.
    ASSERT_TRUE(button && button->active()) << path;
    const engine::Box box = button->get<engine::Rect>()->box();
    // The box is in the button's own space, so its middle has to pass through the world before the
    // interface camera can place it on the screen.
    const glm::vec3 middle = button->transform().toWorld(glm::vec3((box.low + box.high) / 2.0f, 0));
    fingers.tap(engine::Camera::forLayer(engine::Layer::Interface)->worldToScreen(middle));
  }
  glm::vec2 at(int32_t x, int32_t y) {
    // Half a tile is added to aim at its centre, on the ground at height 0.
    return camera->worldToScreen({static_cast<float>(x) + 0.5f, 0, static_cast<float>(y) + 0.5f});
  }
  void dragBuilding(TileCoordinates from, TileCoordinates to) {
    start.skipDialogs();
    const glm::vec2 start = at(from.x, from.y), end = at(to.x, to.y);
    fingers.down(start);
    // The finger has to rest before it moves; only this hold picks up the building, as the next
    // line checks.
    stage.frames(60);
    ASSERT_TRUE(MergeHandleViewModel::Active());
    for (const float share : {0.3f, 0.7f, 1.0f}) {
      fingers.move(glm::mix(start, end, share));
      stage.frame();
    }
    fingers.up(end);
    stage.frames(120);
  }
  // How far the city moves towards a touch that holds this tile at the right edge of the screen.
  float cameraShiftWhileDragging(TileCoordinates tile) {
    start.skipDialogs();
    const glm::vec2 edge = glm::vec2(engine::screenSize()) * glm::vec2(0.97f, 0.5f);
    const auto looked = [this] { return root->GameboardCameraSystem->FocusPoint.Value(); };
    const glm::vec2 before = looked();
    fingers.down(at(tile.x, tile.y));
    stage.frames(60);
    fingers.move(edge);
    stage.frames(30);
    const glm::vec2 after = looked();
    fingers.up(edge);
    stage.frames(30);
    const glm::vec3 right = camera->transform().right();  // a touch that only drags the board moves it the other way
    // Positive if the view moved towards the right edge of the screen, whichever way the camera is
    // turned.
    return glm::dot(after - before, glm::vec2(right.x, right.z));
  }
  std::string buildingAt(int32_t x, int32_t y) { return root->GameboardModel->Get({x, y})->Id.value_or(""); }

  // Must stay above stage and fingers, which are initialised from it in the order of declaration.
  kit::PlayedCity start;
  kit::Stage& stage = start.stage;
  kit::Fingers fingers{stage};
  ModelRoot* root = nullptr;
  engine::Camera* camera = nullptr;
};

}  // namespace game
