// From time to time a balloon floats across the city. Each tap on it pays; the last one pops it, and a glider escapes
// that can still be caught.
#pragma once

#include <cmath>

#include "engine/draw/mesh_renderer.h"
#include "engine/motion/particles.h"
#include "engine/scene/routine.h"
#include "game/city/critters/critter.h"
#include "game/shell/bindable.h"

namespace game {

class CitySystems;
class UIContext;
struct CityRoot;
struct EarningsText;

class HotAirBalloon final : public Critter {
 public:
  engine::Ref<engine::SceneObject> Balloon, Glider;  // the glider is inactive until the balloon pops
  float tapReactFlashDuration = 0.5f, tapReactSpinDuration = 0.5f, tapReactGliderDuration = 0.2f;
  std::string gliderTapSfx, tapEffect, finalTapEffect;  // effects are templates that remove themselves
  bool UsePresetColors = false;
  const CityRoot* Root = nullptr;  // set it before `Init`; a balloon on a card has none

  void Init(const ProtoCritter& protoData, CritterSystem* system) override;
  void onStarted() override;  // on a card it gets its usual colours
  void OnPointerClicked() override;
  void PickColors();
  bool HasPopped() const { return hasPopped_; }
  bool HasLeft = false;  // it has crossed the city or was popped
  // Whether the player sees one and may still want to tap it.
  static bool IsWaitingForTap(const CitySystems& systems, const UIContext& context);
  // Whether one has just been popped, and the player sees what it brought.
  static bool IsShowingReward(const CitySystems& systems);
  // Moves it to a visible place nearby if it would be behind the counters or a quest's card.
  glm::vec3 KeepInView(const glm::vec3& position, float seconds);
  int32_t GetGoldForTap(int32_t tap) const;

 private:
  static engine::Routine reactBalloon(engine::Ref<HotAirBalloon> self);
  static engine::Routine popBalloon(engine::Ref<HotAirBalloon> self, EarningsText text);
  static engine::Routine reactGlider(engine::Ref<HotAirBalloon> self);
  static engine::Routine shrinkIfInTheWay(engine::Ref<HotAirBalloon> self);
  EarningsText pay(int32_t gold);
  void show(const std::string& effect);

  glm::vec2 offset_{0};  // interface units, from its flight path
  float coinsPerTap_ = 0;
  int32_t tapCount_ = 0;
  double poppedAt_ = -INFINITY;
  bool canTap_ = false, hasPopped_ = false;
  engine::RoutineRef reactionRoutine_;
};

// A camera that looks at this point of the ground has the flying object in the middle of the screen.
glm::vec2 FocusPointFor(const glm::vec3& position);

// Straight across the city, bobbing; it holds still while the player builds.
class BalloonAction final : public CritterAction {
 public:
  float speed = 1, yBobAmount = 0.125f, yFrequencyMultiplier = 1;
  bool IsComplete(const CritterState& state) const override { return state.EarlyOut || state.DurationComplete(); }
  void OnInit(CritterState& state, engine::Transform& transform) const override;
  void OnUpdate(CritterState& state, engine::Transform& transform, float seconds) const override;
  void OnComplete(CritterState& state, engine::Transform& transform) const override;
};

}  // namespace game

BINDABLE(HotAirBalloon, Critter, Balloon, Glider, tapReactFlashDuration, tapReactSpinDuration, tapReactGliderDuration,
         gliderTapSfx, tapEffect, finalTapEffect);
AUTHORED(BalloonAction, speed, yBobAmount, yFrequencyMultiplier);
