// Touches that tests move by hand; the game handles them like real ones. Positions are pixels from the bottom-left.
#pragma once

#include "engine/device/facts.h"
#include "engine/device/input.h"
#include "tests/kit/scene/stage.h"

namespace kit {

class Fingers {
 public:
  explicit Fingers(Stage& stage) : stage_(stage) { engine::deviceFacts().touchScreen = true; }
  ~Fingers() { engine::deviceFacts().touchScreen = hadTouchScreen_; }
  Fingers(const Fingers&) = delete;

  void down(glm::vec2 position, int finger = 0) { post(engine::InputEvent::Kind::TouchDown, position, finger); }
  void move(glm::vec2 to, int finger = 0) { post(engine::InputEvent::Kind::TouchMove, to, finger); }
  void up(glm::vec2 position, int finger = 0) { post(engine::InputEvent::Kind::TouchUp, position, finger); }

  // Each step has a frame of its own.
  void tap(glm::vec2 position) {
    down(position);
    stage_.frame();
    up(position);
    stage_.frame();
  }
  void drag(glm::vec2 from, glm::vec2 to, int steps = 4) {
    down(from);
    stage_.frame();
    for (int i = 1; i <= steps; ++i) {
      move(from + (to - from) * (static_cast<float>(i) / static_cast<float>(steps)));
      stage_.frame();
    }
    up(to);
    stage_.frame();
  }

 private:
  void post(engine::InputEvent::Kind kind, glm::vec2 position, int finger) {
    engine::input().post({.kind = kind, .number = finger, .position = position});
  }
  Stage& stage_;
  const bool hadTouchScreen_ = engine::deviceFacts().touchScreen;
};

}  // namespace kit
