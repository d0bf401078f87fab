/*
 * Runs one endless loop per building on the timeline of the trip planner: sleep until a car is
 * due, try to send it, sleep again. The target or the customers are drawn from the routes known at
 * that moment, the planner builds the trip, and its callback hands the finished route to
 * `Car::Send`. Nothing is queued when an attempt fails; the next wake-up simply tries afresh. The
 * loop lives on one timeline entry at a time, so each path through `sleepUntilNextCar` has to
 * sleep exactly once.
 */
#include "game/city/agents/building_action.h"

#include <numeric>

#include "game/city/agents/car.h"
#include "game/city/agents/city_sim.h"
#include "game/city/board/footprint.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {
constexpr float kAskAgainSeconds = 1;
}  // namespace

BuildingAction::BuildingAction(CitySim& sim, int32_t tileIndex, bool sendsAtOnce)
    : sim_(sim),
      tileIndex_(tileIndex),
      building_(sim.Board.Get(tileIndex)->Building(sim.Session.ProtoDB)),
      sendsAtOnce_(sendsAtOnce) {}

std::shared_ptr<BuildingAction> BuildingAction::Start(CitySim& sim, int32_t tileIndex, bool sendsAtOnce) {
  // The object must belong to a shared pointer before it first sleeps, because `sleep` takes a
  // weak pointer from it. A building without cars never sleeps and stays idle.
  const std::shared_ptr<BuildingAction> action(new BuildingAction(sim, tileIndex, sendsAtOnce));
  if (action->building_.NumCars > 0) action->sleepUntilNextCar();
  return action;
}

void BuildingAction::sleep(float seconds) {
  sim_.Trips.Timeline.Insert(
      seconds,
      [self = weak_from_this()] {
        // The entry does not keep the action alive: once its owner lets go, the wake-up does
        // nothing and the loop ends.
        if (const auto action = self.lock()) action->sendDueCar();
      },
      [self = weak_from_this(), tile = TileCoordinates(tileIndex_)] {
        const auto action = self.lock();
        return tile.ToString() + " BuildingAction " + (action ? action->building_.id : "killed");
      });
}

void BuildingAction::reportIsolated() {
  // A town's only shop lives on its guests.
  const auto isHere = [this](int32_t target) { return sim_.OriginOf(target) == sim_.OriginOf(tileIndex_); };
  if (building_.OutingData.OutingTarget && std::ranges::all_of(sim_.Board.OutingTargets(), isHere)) return;
  if (!std::exchange(hasReportedIsolated_, true))
    sdk::Log<CitySim>::Info("The people of {0} at {1} can reach no destination.", building_.id,
                            TileCoordinates(tileIndex_));
  sim_.OnIsolated.raise(tileIndex_);
}

const CitySimFast::JobData* BuildingAction::findRates() const {
  const CitySimFast::JobData* rates = sim_.Rates.GetJobData(tileIndex_);
  return rates && rates->rawCarsSent >= CitySimFast::kMinCarsPerHour ? rates : nullptr;
}

void BuildingAction::sleepUntilNextCar() {
  const CitySimFast::JobData* rates = findRates();
  if (!rates) {
    // Only an entry below the minimum with `Progress` at 0 counts as an answer; before that, the
    // building just asks again.
    const bool areRatesKnown = sim_.Rates.GetJobData(tileIndex_) && sim_.Rates.Progress.Value() == 0;
    if (areRatesKnown && !building_.RoutingData) reportIsolated();
    return sleep(kAskAgainSeconds);
  }
  // Reached once the rates exist, so the flag survives the earlier waits. This first car skips
  // both the random delay and the check for enabled cars.
  if (std::exchange(sendsAtOnce_, false)) {
    needsRandomDelay_ = false;
    hurriesNextCar_ = true;
    return sleep(building_.RoutingData ? building_.RoutingData->AutoSpawnSeconds : 0);
  }
  if (!sim_.Board.AreCarsEnabled()) {
    // The wake-up after this wait then sends nothing, and buildings that were held back together
    // are spread out anew.
    needsRandomDelay_ = true;
    return sleep(kAskAgainSeconds);
  }
  // At 120 cars per hour this is 30 seconds; a draw of 250 shortens the first delay to 7.5.
  float secondsPerCar = 3600 / rates->rawCarsSent;
  // Random first delay, so that buildings started together do not send cars in step.
  if (std::exchange(needsRandomDelay_, false)) secondsPerCar *= static_cast<float>(sim_.Random(1000)) / 1000;
  sleep(sim_.GetDelay(secondsPerCar));
}

// If the rates are being recomputed, a due car waits for them; otherwise one would leave every second.
void BuildingAction::sendDueCar() {
  if (const CitySimFast::JobData* rates = findRates(); rates && !needsRandomDelay_ && maySendCar()) {
    if (building_.RoutingData)
      goOnDelivery();
    else
      goOnOuting(*rates);
  }
  sleepUntilNextCar();
}

// If all cars are out and one trip is already waiting for them, another would only queue behind it, without end.
bool BuildingAction::maySendCar() const { return sim_.BuildingHasCar(tileIndex_) || !sim_.AnyWaiting(tileIndex_); }

// Draws a target, and another one if that is crowded: in a large city, checking all of them would take long.
void BuildingAction::goOnOuting(const CitySimFast::JobData& rates) {
  const RouteMapPtr routes = sim_.Trips.Routing.FindAllRoutes(tileIndex_);
  if (!routes) return;  // the search is still running
  std::vector<int32_t> weights = rates.outingWeights;
  int32_t total = std::accumulate(weights.begin(), weights.end(), 0);
  bool isAnyReachable = false;
  const auto isOpen = [&](int32_t, int32_t target, const TileData& tileData) {
    // Being asked at all means that a route exists, which later tells a crowded city from an
    // isolated building.
    isAnyReachable = true;
    const ProtoBuilding& building = tileData.Building(sim_.Session.ProtoDB);
    // The limit applies to each tile of the building, as it does in the rates.
    const int32_t maxGuests = building.OutingData.MaxCrowd * Footprint(building, tileData.Rotation).size();
    return sim_.Guests(sim_.OriginOf(target)) < maxGuests;
  };
  const RoutingCoord* target = nullptr;
  while (!target && total > 0) {
    // With weights 5, 0, 3 a draw of 6 passes the first, leaving 1, passes the second, whose
    // weight 0 can never be picked, and stops at the third. The total then falls to 5, so the loop
    // ends after each target has been tried once at most.
    int32_t left = sim_.Random(RoutingSystem::kRandomRange) % total;
    size_t pickedIndex = 0;
    while (left >= weights[pickedIndex]) left -= weights[pickedIndex++];
    total -= std::exchange(weights[pickedIndex], 0);
    const RoutingCoord* candidate = routes->find(rates.outingTargets[pickedIndex]);
    if (candidate && !sim_.Trips.Routing.FindValidTargets(tileIndex_, {candidate->coord}, isOpen).empty())
      target = candidate;
  }
  if (!target) return isAnyReachable ? sim_.OnCrowded.raise(tileIndex_) : reportIsolated();
  // The hurry is used up only when a trip is really requested; a failed attempt keeps it for the
  // next one.
  sim_.Trips.BuildTrip({tileIndex_, {target->coord}, RoutingType::ENTER, 0}, weak_from_this(),
                       [&sim = sim_, hurries = std::exchange(hurriesNextCar_, false)](Route route) {
                         Car::Send(sim, Car::Purpose::GO_ON_OUTING, std::move(route), hurries);
                       });
}

void BuildingAction::goOnDelivery() {
  const ProtoBuildingRouting& routing = *building_.RoutingData;
  const int32_t stops = routing.MinTargets + sim_.Random(routing.MaxTargets - routing.MinTargets);
  const TileSet customers = sim_.Board.GetDeliveryTargets(routing.TargetTag);
  sim_.Trips.TryFromEachTile(tileIndex_, [&](int32_t tileIndex) {
    const RouteMapPtr routes = sim_.Trips.Routing.FindAllRoutes(tileIndex);
    if (!routes) return false;
    // The routes from each customer onwards must be known, too.
    std::vector<int32_t> reachable = sim_.Trips.Routing.FindValidTargets(
        tileIndex, customers.items(), [&](int32_t, int32_t customer, const TileData&) {
          return routes->contains(customer) && sim_.Trips.Routing.FindAllRoutes(customer) != nullptr;
        });
    std::vector<int32_t> chosen;
    // Chosen customers leave the list, so none is visited twice; if only 2 are reachable, a tour
    // meant for 4 stops has 2.
    while (static_cast<int32_t>(chosen.size()) < stops) {
      const RoutingCoord* target =
          RoutingSystem::SelectTarget(*routes, reachable, sim_.Random(RoutingSystem::kRandomRange));
      if (!target) break;
      chosen.push_back(target->coord);
      std::erase(reachable, target->coord);
    }
    if (chosen.empty()) return false;
    sim_.Trips.BuildTrip(
        {tileIndex, std::move(chosen), routing.Type, routing.PauseSeconds}, weak_from_this(),
        [&sim = sim_](Route route) { Car::Send(sim, Car::Purpose::SPECIAL_DELIVERY, std::move(route)); });
    return true;
  });
}

}  // namespace game
