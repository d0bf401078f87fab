/*
 * Flies a balloon across the city, pays gold for taps and lets its glider escape after the last
 * one. BalloonAction carries it along a straight path, which KeepInView bends around the
 * interface. The tap that pops it sets EarlyOut, so that action ends and queues the escape; an
 * unpopped balloon climbs away instead. Taps are gated by canTap_ and hasPopped_, which the
 * reaction routines set when they finish. Those routines run over many frames and look at their
 * reference again after each wait, since the balloon may be gone.
 */
#include "game/play/critters/balloon.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <numbers>

#include "base/data/random.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/draw/models_below.h"
#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/city/agents/city_sim.h"
#include "game/city/city_systems.h"
#include "game/city/critters/critter_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/records/agents.h"
#include "game/data/records/currencies.h"
#include "game/shell/city_covered.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/shell/statistics.h"
#include "game/ui/context/free_room.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/context/viewport_follower.h"
#include "game/ui/pickups/purse.h"
#include "game/view/animation/reactions.h"

namespace game {

using engine::SceneObject;

namespace {

constexpr float kGliderShare = 0.2f, kSpinDegrees = 1080, kRiseAcceleration = 0.4f, kGoneHeight = 20, kGoneTiles = 60,
                kEscapeSpeed = 0.025f;
constexpr float kFlightHeight = 3, kClimbRate = 4;

// Leaving: tells the view, then idles until the balloon is removed.
class ExitAction : public ICritterAction {
 public:
  bool CanPerform(const CritterState&) const override { return true; }
  void OnComplete(CritterState& state, engine::Transform& transform) const override {
    ICritterView* view = state.View();
    auto* critter = transform.object().get<Critter>();
    if (view && critter) view->OnBalloonExit(*critter);
    state.Elapsed = 0;
    constexpr float kUntilRemovedSeconds = 999;  // the view removes it in the next frame
    // Far longer than needed, so that the queued idle cannot run out first.
    state.Duration = kUntilRemovedSeconds;
    state.ActionQueue.push_back(&DoNothingAction::Default);
  }

 protected:
  // From here on, Target is a direction.
  static void leave(CritterState& state, engine::Transform& transform) {
    // Read before Start is overwritten: the direction is that of the whole planned flight, not of
    // what remains of it. If both ends coincide it leaves along x.
    const glm::vec3 toTarget = state.Target - state.Start;
    const float length = glm::length(toTarget);
    state.Target = length > 0 ? toTarget / length : glm::vec3(1, 0, 0);
    state.Start = transform.position();
    state.Elapsed = 0;
    // Both exits replace IsComplete with a test of their own, so this length does not end them.
    state.Duration = 60;
  }
};

class BalloonExitAscendAction final : public ExitAction {
 public:
  static const BalloonExitAscendAction Default;
  bool IsComplete(const CritterState& state) const override { return state.StateFloat > kGoneHeight; }
  void OnInit(CritterState& state, engine::Transform& transform) const override { leave(state, transform); }
  void OnUpdate(CritterState& state, engine::Transform& transform, float seconds) const override {
    state.Elapsed += seconds;
    // Target has length 1 here, so it drifts one unit a second while it climbs.
    glm::vec3 to = transform.position() + state.Target * seconds;
    // The height is computed from the start rather than added up, and is kept in StateFloat for
    // IsComplete. From a height of 3 it passes 20 after about 6.5 seconds.
    to.y = state.StateFloat = state.Start.y + kRiseAcceleration * state.Elapsed * state.Elapsed;
    transform.setPosition(to);
  }
};
// The action queue holds plain pointers, so these instances have to outlive every balloon. They
// carry no state and can be shared.
const BalloonExitAscendAction BalloonExitAscendAction::Default;

class BalloonExitEscapeAction final : public ExitAction {
 public:
  static const BalloonExitEscapeAction Default;
  bool IsComplete(const CritterState& state) const override { return state.EarlyOut; }
  void OnInit(CritterState& state, engine::Transform& transform) const override {
    // Has to come before leave, which turns Target from a place into a direction.
    const glm::vec3 toTarget = state.Target - transform.position();
    if (glm::length(toTarget) > 0) transform.setRotation(engine::lookRotation(toTarget));
    leave(state, transform);
    // The tap that popped the balloon set this to end the flight before; left on, it would end the
    // escape at once too.
    state.EarlyOut = false;
  }
  // It accelerates; speeds are tuned for 60 frames per second.
  void OnUpdate(CritterState& state, engine::Transform& transform, float seconds) const override {
    state.Elapsed += seconds;
    // Works out at 1.5 units a second gained each second: 3 units a second after two seconds.
    glm::vec3 to = transform.position() + state.Target * (kEscapeSpeed * state.Elapsed * seconds * 60);
    // It may have made way for the interface, down to the houses, and would fly through them.
    to.y = glm::mix(to.y, std::max(to.y, kFlightHeight), 1 - std::exp(-kClimbRate * seconds));
    transform.setPosition(to);
    // Measured from the middle of the world along either axis, so a start near the border leaves
    // sooner.
    if (std::max(std::abs(to.x), std::abs(to.z)) > kGoneTiles) state.EarlyOut = true;
  }
};
const BalloonExitEscapeAction BalloonExitEscapeAction::Default;

}  // namespace

void HotAirBalloon::Init(const ProtoCritter& protoData, CritterSystem* system) {
  Critter::Init(protoData, system);
  State().IsGrounded = false;
  if (!protoData.Rewards.empty()) {
    const ProtoCritterReward& reward = protoData.Rewards[0];
    // The last tap pays three pieces and each earlier one a single piece, so all of them make
    // NumTaps + 2. For a draw of 500 and 3 taps a piece is 100, paid as 100, 100 and 300.
    const float piece =
        base::random().between(reward.RewardParam1, reward.RewardParam2) / static_cast<float>(protoData.NumTaps + 2);
    coinsPerTap_ = 10 * std::nearbyint(piece / 10);
  }
  PickColors();
  if (!protoData.SpawnSfx.empty()) RaiseAudio(protoData.SpawnSfx);
  // Also tells onStarted that this balloon flies, so Init has to run before it.
  canTap_ = true;
  start(shrinkIfInTheWay(engine::Ref<HotAirBalloon>(this)));
}

// Shrinks it while a dialog covers the city or the player builds: it is large and bright, and covers many plots.
engine::Routine HotAirBalloon::shrinkIfInTheWay(engine::Ref<HotAirBalloon> self) {
  constexpr float kSeconds = 0.25f, kFoldedSize = 0.001f;
  // Starts folded, so a new balloon grows into view.
  for (float size = kFoldedSize; self;) {
    const float step = engine::frameSeconds() / kSeconds;
    // Without Root only the cover counts.
    const bool isInTheWay = CityCoverHolds().held() || (self->Root && self->Root->BuildModeModel->IsBuildPanel.Value());
    const float next = std::clamp(isInTheWay ? size - step : size + step, kFoldedSize, 1.0f);
    // Once it is at full size the scale is left alone, because the tap reactions and the unfolding
    // of the glider write the same scale.
    for (const auto& part : {self->Balloon, self->Glider}) {
      if (part && (size < 1 || next < 1)) part->transform().setLocalScale(glm::vec3(next));
    }
    size = next;
    co_yield engine::NextFrame{};
  }
}

// Its outline in interface units, relative to its position there.
static engine::Box outline(const SceneObject& balloon, const engine::Transform& hangs) {
  // Measuring relative to this point lets KeepInView add the box to a position that has not been
  // applied yet.
  const glm::vec2 from(PositionOnInterface(hangs.object()));
  engine::Box box;
  balloon.each<engine::MeshFilter>(
      [&](const engine::MeshFilter& part) {
        if (!part.mesh()) return;
        const engine::Bounds& bounds = part.mesh()->bounds();
        for (int corner = 0; corner < 8; ++corner) {
          // The three bits of the number choose low or high on x, y and z: corner 5 is high, low,
          // high. All eight are needed, as any of them may be outermost once the part is turned
          // and projected.
          const glm::vec3 cornerPosition =
              glm::mix(bounds.low, bounds.high, glm::vec3(corner & 1, corner >> 1 & 1, corner >> 2));
          const glm::vec3 away = part.transform().toWorld(cornerPosition) - hangs.position();
          const glm::vec2 point = glm::vec2(PositionOnInterface(hangs.object(), away)) - from;
          box = {glm::min(box.low, point), glm::max(box.high, point)};
        }
      },
      engine::Search::Active);
  return box;
}

static const HotAirBalloon* activeBalloon(const CitySystems& systems) {
  // Null when there is no view, no balloon aloft, or an object without this component.
  const ICritterView* view = systems.CritterSystem->View();
  const Critter* critter = view ? view->ActiveBalloon() : nullptr;
  return critter ? critter->object().get<HotAirBalloon>() : nullptr;
}

bool HotAirBalloon::IsShowingReward(const CitySystems& systems) {
  constexpr double kPaymentSeconds = 4;  // until the coins have risen and flown
  const HotAirBalloon* balloon = activeBalloon(systems);
  // poppedAt_ is set by the tap that pops it, before the spin has begun.
  return balloon && engine::frameTime().now < balloon->poppedAt_ + kPaymentSeconds;
}

bool HotAirBalloon::IsWaitingForTap(const CitySystems& systems, const UIContext& context) {
  const HotAirBalloon* balloon = activeBalloon(systems);
  const auto& camera = context.CityCamera;
  if (!balloon || balloon->HasLeft || !camera) return false;
  // A point behind the camera can still project inside the square, so its depth is tested as well.
  const glm::vec3 point = camera->worldToViewport(balloon->transform().position());
  return point.z > 0 && point.x > 0 && point.x < 1 && point.y > 0 && point.y < 1;
}

// Takes the position on the undisturbed path, goes through the screen to interface units, shifts
// it there and returns at the same depth. Feeding it an already shifted position would add the
// shift up from frame to frame.
glm::vec3 HotAirBalloon::KeepInView(const glm::vec3& position, float seconds) {
  constexpr float kAsideRate = 3;  // share of the way per second
  const UIContext& context = *Root->UIContext;
  if (!context.CityCamera || !context.UICamera || !Balloon) return position;
  const engine::Camera& camera = *context.CityCamera;
  const glm::vec3 point = camera.worldToScreen(position), part = camera.worldToViewport(position);
  const bool isOnScreen = part.z > 0 && part.x > 0 && part.x < 1 && part.y > 0 && part.y < 1;
  const glm::vec2 interfacePosition(context.UICamera->screenToWorld({glm::vec2(point), 0}));
  const engine::Box box = outline(*Balloon, transform());
  const glm::vec2 middle = interfacePosition + box.centre();
  // Off screen the wish is no shift at all, so the balloon drifts in and out along its own path.
  const glm::vec2 wished = isOnScreen ? FreeRoom::NearestCentre(middle, box.size() * 0.5f) - middle : glm::vec2(0);
  // Kept from frame to frame, which makes the balloon glide aside instead of jumping; about 5% of
  // the rest is covered per frame at 60 frames per second.
  offset_ = glm::mix(offset_, wished, 1 - std::exp(-kAsideRate * seconds));
  const glm::vec3 moved = context.UICamera->worldToScreen({interfacePosition + offset_, 0});
  return camera.screenToWorld({glm::vec2(moved), point.z});
}

void HotAirBalloon::onStarted() {
  if (canTap_) return;  // a flying one, not a picture on a card
  // Has to be set before the colors are picked, which then draws nothing at random.
  UsePresetColors = true;
  PickColors();
}

void HotAirBalloon::PickColors() {
  glm::vec4 pattern(8, 16, 1, 0), colors(8, 0, 0, 0);
  const auto draw = [](int32_t from, int32_t to) { return static_cast<float>(base::random().between(from, to)); };
  // Decides between the branches below. A preset gets 0 and, like a draw under 10, keeps the
  // initial pattern and colors.
  const float kind = UsePresetColors ? 0 : draw(0, 100);
  if (!UsePresetColors) {
    const float rows = draw(2, 9), first = draw(0, 8);
    if (kind >= 10) colors = {rows, first, 0, 0};
  }
  // Tested from the top down, so a branch needs only its lower limit: 62 fails the first test and
  // takes the second.
  if (kind >= 80) {
    const float x = draw(0, 9), y = draw(1, 17);
    pattern = {x, y, draw(0, 2), 0};
  } else if (kind >= 55) {
    pattern = {0, draw(1, 17), 0, 0};
  } else if (kind >= 30) {
    pattern = {draw(1, 9), 1, 0, 0};
  } else if (kind >= 10) {
    const float stripes = draw(2, 9);
    // The second number is tied to the first: 4 gives 4 and 8.
    pattern = {stripes, 2 * stripes, 1, 0};
  }
  // Both parts get the same values, so the glider still matches after the balloon has come apart.
  for (SceneObject* part : {Balloon.get(), Glider.get()}) {
    if (!part) continue;
    setValue(*part, "_BalloonProperties", pattern);
    setValue(*part, "_ColorProperties", colors);
  }
}

// Expects the count with the current tap included. While the balloon is whole, the last tap pays
// triple.
int32_t HotAirBalloon::GetGoldForTap(int32_t tap) const {
  const int32_t taps = ProtoData().NumTaps;
  if (!hasPopped_) return static_cast<int32_t>(tap < taps ? coinsPerTap_ : 3 * coinsPerTap_);
  // Grows by a tenth with each tap on the glider, up to the tenth. With 3 taps and pieces of 100,
  // tap 4 pays 10, and tap 13 and later ones pay 100.
  const float share = std::clamp(static_cast<float>(tap - taps) * 0.1f, 0.0f, 1.0f);
  return static_cast<int32_t>(coinsPerTap_ * static_cast<float>(taps + 2) * kGliderShare * share);
}

void HotAirBalloon::OnPointerClicked() {
  const ProtoCritter& kind = ProtoData();
  // The second test covers the time between the last tap and the end of the pop, when hasPopped_
  // is still false.
  if (!canTap_ || (!hasPopped_ && tapCount_ >= kind.NumTaps)) return;
  const auto soundIndex = static_cast<size_t>(tapCount_);
  if (!hasPopped_) {
    if (soundIndex < kind.TapSfx.size() && !kind.TapSfx[soundIndex].empty()) RaiseAudio(kind.TapSfx[soundIndex]);
  } else if (!gliderTapSfx.empty()) {
    // Counts from 0 at the first tap on the glider, whatever the balloon took.
    RaiseAudio({.id = gliderTapSfx, .pitch = ShiftAudioPitch(tapCount_ - kind.NumTaps)});
  }
  ++tapCount_;
  // Evaluated before popBalloon can set hasPopped_, so it holds for one tap only.
  const bool pops = !hasPopped_ && tapCount_ >= kind.NumTaps;
  const int32_t gold = GetGoldForTap(tapCount_);
  const EarningsText text = gold > 0 ? pay(gold) : EarningsText();
  // The money is paid at once in either case, but the tap that pops it shows its text only after
  // the pop, from popBalloon.
  if (gold > 0 && !pops) ShowEarnings(object(), text);
  canTap_ = false;
  const engine::Ref<HotAirBalloon> self(this);
  if (hasPopped_) {
    start(reactGlider(self));
    return show(tapEffect);
  }
  // Two routines at once would both write the scale and the lean.
  reactionRoutine_.stop();  // one swing at a time
  reactionRoutine_ = start(pops ? popBalloon(self, text) : reactBalloon(self));
  show(pops ? finalTapEffect : tapEffect);
  if (!pops) return;
  // Ends BalloonAction, whose OnComplete reads the same flag to choose the escape over the climb.
  State().EarlyOut = true;
  poppedAt_ = engine::frameTime().now;
}

EarningsText HotAirBalloon::pay(int32_t gold) {
  TrackCount({.counter = "game_action",
              .kingdom = hasPopped_ ? "glider" : "balloon",
              .phylum = ProtoData().id,
              .class_ = "click",
              .genus = std::to_string(Root->GameboardModel->CityScore.Value()),
              .value = gold});
  EarningsText text = Root->Purse->TextForGift(gold);  // before paying fills the purse
  if (Root->Purse->Room() > 0) RaiseAudio({.id = "LastLands", .delaySeconds = 0.3f});
  Root->CitySim->Earnings.Grant(CityEarnings::CollectReason::BALLOON_TAP, kCoin, gold);
  Root->CitySim->Earnings.CollectAccumulatedGold();
  return text;
}

void HotAirBalloon::show(const std::string& effect) {
  if (!effect.empty()) engine::spawn(effect, &object());
}

// It flashes, grows a little and swings twice.
engine::Routine HotAirBalloon::reactBalloon(engine::Ref<HotAirBalloon> self) {
  constexpr float kLargestSize = 1.12f, kFlashOpacity = 0.6f, kSwingDegrees = 6;
  const float flash = self->tapReactFlashDuration, swings = self->tapReactSpinDuration;
  // Only z is written, so the heading stays as the flight set it. Capturing self by reference
  // works because the routine's frame holds it as long as this lambda.
  const auto lean = [&](float degrees) {
    glm::vec3 turn = self->transform().localEuler();
    turn.z = degrees;
    self->transform().setLocalEuler(turn);
  };
  self->start(FlashReact(self->Balloon, flash, kFlashOpacity));
  for (float elapsed = 0; elapsed < flash + swings;) {
    const float flashShare = flash > 0 ? std::min(elapsed / flash, 1.0f) : 1;
    const float swung = swings > 0 ? std::max(elapsed - flash, 0.0f) / swings : 1;
    self->transform().setLocalScale(glm::vec3(kLargestSize + (1 - kLargestSize) * flashShare));
    // Two full swings, since the sine runs through 4 pi, and the reach fades from 6 degrees to 3.
    lean(kSwingDegrees * std::sin(swung * 4 * std::numbers::pi_v<float>) * (1 - swung / 2));
    // Taps count again as soon as the flash is over, while it is still swinging.
    if (flashShare >= 1) self->canTap_ = true;
    co_yield engine::NextFrame{};
    if (!self) co_return;
    elapsed += engine::frameSeconds();
  }
  // The loop stops before its last step is drawn, so the resting pose is written out here.
  self->transform().setLocalScale(glm::vec3(1));
  lean(0);
  self->canTap_ = true;
}

static engine::Routine unfold(engine::Ref<SceneObject> glider) {
  constexpr float kSeconds = 0.22f, kWidestSpan = 1.1f;
  constexpr float kOpeningShare = 0.6f;  // share of the time until it is widest
  glider->setActive(true);
  for (float elapsed = 0; glider;) {
    const float share = std::min(elapsed / kSeconds, 1.0f), opens = std::min(share / kOpeningShare, 1.0f),
                rests = std::max(0.0f, share - kOpeningShare) / (1 - kOpeningShare);
    // Opens fast and then slows, overshoots to 1.1 and settles. At share 0.3 it is half way
    // through opening and already 0.825 wide; at 0.8 it is back to 1.05.
    const float span = opens < 1 ? kWidestSpan * opens * (2 - opens) : glm::mix(kWidestSpan, 1.0f, rests);
    glider->transform().setLocalScale({std::max(span, 0.01f), 1, std::min(0.5f + 0.5f * opens, 1.0f)});
    if (share >= 1) co_return;
    co_yield engine::NextFrame{};
    elapsed += engine::frameSeconds();
  }
}

// The last tap: it spins and falls apart, and its glider flies on. No dialog opens meanwhile.
engine::Routine HotAirBalloon::popBalloon(engine::Ref<HotAirBalloon> self, EarningsText text) {
  const float duration = (self->tapReactSpinDuration + self->tapReactFlashDuration) * 0.5f;
  // The flight stored its heading in StateFloat, so the spin ends facing that way. Both are read
  // here because the escape begins to turn the balloon while this runs.
  const float from = self->transform().localEuler().y, to = self->State().StateFloat;
  self->start(FlashReact(self->Balloon, self->tapReactFlashDuration));
  for (float elapsed = 0; elapsed < duration;) {
    co_yield engine::NextFrame{};
    if (!self) co_return;
    elapsed += engine::frameSeconds();
    const float share = std::min(elapsed / duration, 1.0f), left = share - 1;
    if (self->Balloon) setValue(*self->Balloon, "_DissolveAmount", share);
    // Jumps to one and a half times its size and shrinks back to 1 by the end.
    self->transform().setLocalScale(glm::vec3(1.5f - 0.5f * share));
    glm::vec3 turn = self->transform().localEuler();
    // Three full turns plus the way to the heading, slowing towards the end: at half the time
    // seven eighths are done.
    turn.y = from + (to + kSpinDegrees - from) * (left * left * left + 1);
    self->transform().setLocalEuler(turn);
  }
  self->canTap_ = true;
  if (self->Balloon) self->Balloon->setActive(false);
  if (self->Glider) self->start(unfold(self->Glider));
  // Set only now: until here taps are refused, and from here on they count, sound and pay as taps
  // on the glider.
  self->hasPopped_ = true;
  if (text.amount > 0) ShowEarnings(self->object(), text);
}

engine::Routine HotAirBalloon::reactGlider(engine::Ref<HotAirBalloon> self) {
  // Taps stay blocked until this is over, unlike the balloon's, which open up during the swing.
  co_yield ScaleAndFlashReact(self->Glider, self->tapReactGliderDuration, 1.5f);
  if (!self) co_return;
  if (self->Glider) self->Glider->transform().setLocalScale(glm::vec3(1));  // it may have been shrunk when this began
  self->canTap_ = true;
}

// Finds the spot on the ground that lies behind the position when it is seen in the middle of the
// screen. For a height of 3 and a view direction of (0, -0.6, 0.8) that spot is 4 further along z.
glm::vec2 FocusPointFor(const glm::vec3& position) {
  const auto& camera = UIContext::Instance().CityCamera;
  const glm::vec3 direction =
      camera ? camera->ray(glm::vec2(engine::screenSize()) * 0.5f).direction : glm::vec3(0, -1, 0);
  // The limit of -0.1 keeps a nearly level view from dividing by 0 or sending the spot far away.
  const glm::vec3 ground = position - direction * (position.y / std::min(direction.y, -0.1f));
  return {ground.x, ground.z};
}

void BalloonAction::OnInit(CritterState& state, engine::Transform& transform) const {
  CritterAction::OnInit(state, transform);
  // Without a system the flight has no length and ends where it is.
  state.Target = state.Start;
  state.Duration = 0;
  if (!state.System) return;
  const CityDimensions& border = state.System->Border();
  const auto edge = [](int32_t value, float margin) { return static_cast<float>(value) + margin; };
  const glm::vec3& start = state.Start;
  // Beyond the border by more than a tenth, it flies to the mirrored side: from x = -12 to x = 12
  // with z unchanged. x is tested first, so a start outside both borders crosses along x.
  if (start.x < edge(border.MinX, -0.1f) || start.x > edge(border.MaxX, 0.1f)) {
    state.Target.x = -start.x;
  } else if (start.z < edge(border.MinZ, -0.1f) || start.z > edge(border.MaxZ, 0.1f)) {
    state.Target.z = -start.z;
  } else {
    state.Target.x = edge(border.MaxX, 5);
  }
  const bool startsOutside = state.Target.x != edge(border.MaxX, 5);
  state.Duration = startsOutside ? glm::length(state.Target - start) / speed : 0;
  transform.setRotation(engine::lookRotation(state.Target - start));
  // Kept for popBalloon, which ends its spin on this heading.
  state.StateFloat = transform.localEuler().y;
}

void BalloonAction::OnUpdate(CritterState& state, engine::Transform& transform, float seconds) const {
  // Elapsed stands still as well, so the flight resumes where it was held instead of jumping
  // ahead.
  if (const ICritterView* view = state.View(); view && view->HoldsBalloon()) return;
  state.Elapsed += seconds;
  glm::vec3 to = glm::mix(state.Start, state.Target, std::clamp(state.NormalizedTime(), 0.0f, 1.0f));
  // Bobs about the height of the start; the height of the target plays no part.
  to.y = state.Start.y + yBobAmount * std::sin(yFrequencyMultiplier * state.Elapsed);
  auto* balloon = transform.object().get<HotAirBalloon>();
  transform.setPosition(balloon ? balloon->KeepInView(to, seconds) : to);
}

void BalloonAction::OnComplete(CritterState& state, engine::Transform& transform) const {
  // From here on IsWaitingForTap no longer reports it, even while it is still on screen.
  if (auto* balloon = transform.object().get<HotAirBalloon>()) balloon->HasLeft = true;
  const ICritterAction& escape = BalloonExitEscapeAction::Default;
  state.ActionQueue.push_back(state.EarlyOut ? &escape : &BalloonExitAscendAction::Default);
}

}  // namespace game
