#include "game/city/agents/car_tap_reminder.h"

namespace game {

static constexpr const char* kHasTappedCarFlag = "has_tapped_car";  // a flag of the player's

CarTapReminder::CarTapReminder(CitySim& sim) : sim_(sim) {
  following_ += sim.OnAgentCreated.on([this](Agent& agent) {
    if (agent.Kind() == AgentKind::Car) watch(static_cast<Car&>(agent));
  });
  following_ += sim.OnAgentGone.on([this](Agent& agent) {
    cars_.erase(&agent);
    if (tagged_ == &agent) tag(nullptr);
  });
  // Another city, or changed flags: check again.
  following_ += sim.Board.TilesReset.on([this] { consumed_ = false; });
  following_ += sim.Session.LocalBlob.Flags.CollectionModified.on([this](const auto& change) {
    if (change.Key.empty() || change.Key == kHasTappedCarFlag) consumed_ = false;
  });
}

void CarTapReminder::watch(Car& car) {
  cars_[&car] = car.Changed.on([this, &car] { updateTag(car); });
  updateTag(car);
}

void CarTapReminder::updateTag(const Car& car) {
  const bool hasMoney = car.VisualState() == Car::State::MONEY;
  if (tagged_ == &car && !hasMoney) return tag(nullptr);
  if (tagged_ || !hasMoney || consumed_ || sim_.Board.IsVisiting() || !sim_.Board.AreCarTapsEnabled()) return;
  if (sim_.Session.LocalBlob.Flags.Items().valueOr(kHasTappedCarFlag, 0) < 1) tag(&car);
}

void CarTapReminder::tag(const Car* car) {
  tagged_ = car;
  Changed.raise();
}

void CarTapReminder::ConsumeCarTapReminder() {
  consumed_ = true;
  if (tagged_) tag(nullptr);
}

}  // namespace game
