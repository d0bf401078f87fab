/*
 * Builds people on foot and takes them through a trip. `Make` queues a new citizen with the
 * traffic, `Spawn` starts the trip and announces the citizen once, and the event at the trip's end
 * tells the sender. `Reroute` plans a faster trip and queues the same citizen again.
 */
#include "game/city/agents/citizen.h"

#include "game/city/agents/agent_context.h"
#include "game/transactions/actions/wander_citizen.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {
constexpr float kPavementOffset = -0.365f, kPersonLength = 0.1f, kBodyRadius = 0.075f;
constexpr float kHeroWaitSeconds = 1, kRunnerWaitSeconds = 0.1f;  // people from a truck hardly wait
constexpr float kRunningFactor = 8;
constexpr float kHeroKeptSeconds = 60;
}  // namespace

std::shared_ptr<Citizen> Citizen::Make(AgentContext& context, CitizenSender& sender,
                                       std::shared_ptr<const CitizenData> data, game::Route route, int32_t indexHint) {
  const auto* record = context.Session.ProtoDB.GetDataByTypeAndId<ProtoCitizen>(data->Id.value_or(""));
  // Callers must expect null: a trip needs at least two route points and a positive speed and
  // acceleration.
  if (!record || record->Acceleration <= 0 || record->MaxSpeed <= 0 || route.data.size() < 2) {
    sdk::Log<Citizen>::Error("The citizen {0} has no record, or cannot walk.", data->Id.value_or(""));
    return nullptr;
  }
  const std::shared_ptr<Citizen> citizen(
      new Citizen(context, sender, std::move(data), *record, std::move(route), indexHint));
  context.Traffic.Add(TrafficPriority::HIGH, citizen->isHero() ? kHeroWaitSeconds : 0, citizen, kPersonLength,
                      kBodyRadius);
  return citizen;
}

Citizen::Citizen(AgentContext& context, CitizenSender& sender, std::shared_ptr<const CitizenData> data,
                 const ProtoCitizen& record, game::Route route, int32_t indexHint)
    : Agent(context, std::move(route), kPersonLength),
      sender_(sender),
      data_(std::move(data)),
      record_(record),
      indexHint_(indexHint) {
  planTrip();
}

void Citizen::planTrip() {
  // Running raises only the top speed: 0.5 becomes 4, while the acceleration stays the same.
  plan(record_.RouteCurvesPath,
       {record_.Acceleration, record_.MaxSpeed * (isRunning_ ? kRunningFactor : 1), kPavementOffset, true});
}

void Citizen::SetErrands(std::vector<std::string> errands) {
  errands_ = std::move(errands);
  ErrandsChanged.raise();
}

// The same hero may still be out on an earlier trip.
bool Citizen::ShouldDelaySpawn() const { return !hasSpawned_ && sender_.IsWandering(Number()); }

void Citizen::Spawn() {
  schedule();
  // A rerouted citizen needs its new trip scheduled, but must not be added or reported to the
  // sender a second time.
  if (std::exchange(hasSpawned_, true)) return;
  context_.AddAgent(shared_from_this());
  sender_.OnSetOut(std::static_pointer_cast<Citizen>(shared_from_this()));
  if (isHero()) context_.Commit(std::make_shared<WanderCitizen>(Number(), indexHint_));
}

void Citizen::scheduleEvents() {
  Timeline.Insert(PlannedTrip().Seconds(), [this] { sender_.OnReturned(*this); });
}

void Citizen::Reroute(game::Route route) {
  // A route that is too short leaves the present trip and pace untouched.
  if (route.data.size() < 2) return;
  // Must be set before `planTrip`, which reads `isRunning_` for the speed.
  isRunning_ = hurries_ = true;
  route_ = std::move(route);
  planTrip();
  // Cancel the old trip's events, and keep the hero until the new trip starts.
  Timeline.Reset();
  // `CitySim::step` removes agents whose timeline has no events, so this empty event holds the
  // place for up to 60 seconds.
  Timeline.Insert(kHeroKeptSeconds, nullptr);
  context_.Traffic.Reroute(TrafficPriority::HIGH, kRunnerWaitSeconds, shared_from_this());
}

}  // namespace game
