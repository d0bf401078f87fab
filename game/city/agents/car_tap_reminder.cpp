/*
 * Listens to the cars of a context and keeps at most one tagged, raising `Changed` when the tag is
 * set or cleared. A car is judged when it appears and whenever it reports a change. After the tag
 * is cleared, no other car is looked for: the next one to report a change while carrying money
 * gets it.
 */
#include "game/city/agents/car_tap_reminder.h"

#include "game/city/agents/agent_context.h"
#include "game/data/save/player_blob.h"

namespace game {

static constexpr const char* kHasTappedCarFlag = "has_tapped_car";  // a flag of the player's

CarTapReminder::CarTapReminder(AgentContext& context) : context_(context) {
  subscriptions_ += context.OnAgentCreated.on([this](Agent& agent) {
    if (agent.Kind() == AgentKind::Car) watch(static_cast<Car&>(agent));
  });
  subscriptions_ += context.OnAgentGone.on([this](Agent& agent) {
    // Ends the car's callback and clears a tag on it, so that no pointer to a destroyed car
    // remains.
    carSubscriptions_.erase(&agent);
    if (taggedCar_ == &agent) setTaggedCar(nullptr);
  });
  // Another city, or changed flags: check again.
  subscriptions_ += context.Board.TilesReset.on([this] { isConsumed_ = false; });
  subscriptions_ += context.Session.LocalBlob.Flags.CollectionModified.on([this](const auto& change) {
    if (change.Key.empty() || change.Key == kHasTappedCarFlag) isConsumed_ = false;
  });
}

void CarTapReminder::watch(Car& car) {
  carSubscriptions_[&car] = car.Changed.on([this, &car] { updateTag(car); });
  updateTag(car);
}

void CarTapReminder::updateTag(const Car& car) {
  const bool hasMoney = car.VisualState() == Car::State::MONEY;
  if (taggedCar_ == &car && !hasMoney) return setTaggedCar(nullptr);
  if (taggedCar_ || !hasMoney || isConsumed_ || context_.Board.IsVisiting() || !context_.Board.AreCarTapsEnabled())
    return;
  if (context_.Session.LocalBlob.GetFlag(kHasTappedCarFlag) < 1) setTaggedCar(&car);
}

void CarTapReminder::setTaggedCar(const Car* car) {
  taggedCar_ = car;
  Changed.raise();
}

void CarTapReminder::ConsumeCarTapReminder() {
  // Stops new tags at once, without waiting for the player's flag to change.
  isConsumed_ = true;
  if (taggedCar_) setTaggedCar(nullptr);
}

}  // namespace game
