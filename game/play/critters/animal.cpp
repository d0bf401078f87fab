/*
 * Counts the taps on a wild animal and sends it to a park once it has had enough. Each counted tap
 * blocks further ones until its flash is over; the last one makes the animal greet the player and
 * queues the flight. If no park can be found it stays bound for one, and later taps try again. The
 * animal itself is moved by actions, while leaps and smooth turning touch only its model, so the
 * two do not disturb each other.
 */
#include "game/play/critters/animal.h"

#include <cmath>

#include "engine/draw/camera.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/critters/critter_system.h"
#include "game/data/records/agents.h"
#include "game/play/critters/inspect_actions.h"
#include "game/play/critters/park_offset.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/shell/statistics.h"
#include "game/view/animation/reactions.h"
#include "game/view/tween/tween.h"

namespace game {

namespace {

constexpr float kTapSize = 2.5f, kHopHeight = 0.2f, kHighHopHeight = 0.35f;

}  // namespace

void Animal::Init(const ProtoCritter& protoData, CritterSystem* system) {
  Critter::Init(protoData, system);
  State().IsGrounded = true;
  canTap_ = true;
}

void Animal::OnPointerClicked() {
  const ProtoCritter& kind = ProtoData();
  if (State().IsInPark || !canTap_) return;
  if (IsBoundForPark()) {
    if (!isFlyingToPark_ && flyToPark()) return;  // it was won before a park was free
    RaiseAudio("TapAnimal");
    return Leap(kHopHeight);
  }
  const ModelRoot* root = ModelRoot::Current();
  TrackCount({.counter = "game_action",
              .kingdom = "critter",
              .phylum = kind.id,
              .class_ = "click",
              .genus = root ? std::to_string(root->GameboardModel->CityScore.Value()) : "0"});
  // Taken before the count goes up, so the first tap plays entry 0; a tap beyond the list is
  // silent.
  const auto tapIndex = static_cast<size_t>(tapCount_);
  if (tapIndex < kind.TapSfx.size() && !kind.TapSfx[tapIndex].empty()) RaiseAudio(kind.TapSfx[tapIndex]);
  ++tapCount_;
  canTap_ = false;
  start(react(engine::Ref<Animal>(this)));
  // With NumTaps 3, the first two taps end here and the third goes on to the flight.
  if (tapCount_ < kind.NumTaps) return Leap(kHighHopHeight);  // it has noticed the player and needs another tap
  flyToPark();
}

bool Animal::flyToPark() {
  const CritterSystem* system = State().System;
  const auto park = system ? system->FindPark(transform().position(), true) : std::nullopt;
  if (!park || !Brain || !Brain->Zoop) return false;
  // Greeting begins an idle action, so the target and the queue are written after it. assign drops
  // whatever else was queued, and the flight comes next.
  greet();
  State().Target = *park;
  State().ActionQueue.assign(1, &*Brain->Zoop);
  return isFlyingToPark_ = true;
}

// Stops and hops towards the player, who would otherwise only see it fly off.
void Animal::greet() {
  constexpr float kSeconds = 0.8f, kLandingSeconds = 0.1f;
  State().Elapsed = 0;
  // Longer than the leap's half second, so the model is back down before the flight begins.
  State().Duration = kSeconds;
  begin(DoNothingAction::Default);
  // It may be in the air, in the middle of a hop.
  QTween::Instance().MoveToY(object(), {0, State().Start.y, 0}, kLandingSeconds, Ease::EaseInQuad);
  const engine::Camera* camera = engine::Camera::main();
  const glm::vec3 toCamera = camera ? camera->transform().position() - transform().position() : glm::vec3(0);
  // Height is left out to keep the animal upright. Without a camera the vector is 0 and the
  // rotation stays.
  LookAlong(transform(), {toCamera.x, 0, toCamera.z});
  Leap(kHighHopHeight);
}

bool Animal::IsBoundForPark() const { return tapCount_ >= ProtoData().NumTaps; }

void Animal::OnParkRemoved() {
  isFlyingToPark_ = false;
  flyToPark();
}

engine::Routine Animal::react(engine::Ref<Animal> self) {
  co_yield ScaleAndFlashReact(self->object(), self->tapReactFlashDuration, kTapSize);
  // The animal may have been removed during the flash.
  if (self) self->canTap_ = true;
}

// Actions change the direction from one frame to the next, but an animal has to turn.
void Animal::onLateUpdate() {
  constexpr float kTurnRate = 12;  // share of the rest per second
  engine::SceneObject* model = object().find("Model");
  if (!model) return;
  const glm::quat targetRotation = transform().rotation();
  // Makes the turn independent of the frame rate: 18% of the rest at 60 frames per second, 33% at
  // 30, which is the same after two short frames as after one long one.
  const float share = 1 - std::exp(-kTurnRate * engine::frameSeconds());
  modelRotation_ = glm::slerp(modelRotation_.value_or(targetRotation), targetRotation, share);
  model->transform().setRotation(*modelRotation_);
}

void Animal::SetParkDetails(int32_t rotation, const ParkOffset* offset) {
  CritterState& state = State();
  state.IsInPark = true;
  state.ParkRotation = rotation;
  state.ParkOffsets = offset;
  if (!offset) return;
  transform().setLocalPosition(transform().localPosition() + offset->GetInspectOffset(state.CanFly(), rotation));
  // Actions work from Start in world space, so it is read again after the local shift.
  state.Start = transform().position();
  if (state.Start.y > 0) state.IsGrounded = false;
}

// Only lifts the model; the current action continues.
void Animal::Leap(float height) {
  constexpr float kSeconds = 0.5f;
  const engine::Ref<engine::SceneObject> model(object().find("Model"));
  // A second leap in mid-air would take the raised position for the rest position and leave the
  // model hanging there.
  if (!model || std::exchange(isLeaping_, true)) return;
  const glm::vec3 restPosition = model->transform().localPosition();
  QTween::Instance().Number(
      model, 0, 1, kSeconds, Ease::Linear,
      [model, restPosition, height](float share) {
        // A parabola that is 0 at both ends and reaches the full height at share 0.5; at 0.25 it
        // is at three quarters.
        if (model)
          model->transform().setLocalPosition(restPosition + glm::vec3(0, height * 4 * share * (1 - share), 0));
      },
      0,
      [self = engine::Ref<Animal>(this)] {
        if (self) self->isLeaping_ = false;
      });
}

void Animal::StartInspect() {
  for (const ICritterAction* action :
       std::initializer_list<const ICritterAction*>{&PreInspectAction::Default, &InspectAction::Default})
    State().ActionQueue.push_back(action);
}

// An animal still on its way arrives first, then resumes its own actions.
void Animal::StopInspect() {
  // Ends an inspection under way; clearing the queue also drops one that has not begun.
  if (&current() == &InspectAction::Default) State().EarlyOut = true;
  State().ActionQueue.clear();
}

}  // namespace game
