/*
 * Carries a car from its request to its return. `Send` picks the record, builds the car and queues
 * it with the traffic system; from there it is spawned to drive visibly, culled to earn at once,
 * or abandoned. Its whole course is planned before it moves: `scheduleEvents` walks through the
 * stops and puts earnings, display states and job texts on the timeline, which then carries them
 * out. Two debts have to be settled on the way: the guest places reserved on construction,
 * returned by `visit` or `Abandon`, and the count of cars out, returned by an event at the end.
 */
#include "game/city/agents/car.h"

#include "base/data/random.h"
#include "game/city/agents/agent_context.h"
#include "game/city/traffic/crossings.h"
#include "game/city/traffic/traffic_settings.h"
#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "game/data/records/currencies.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {
constexpr float kLaneOffsetTiles = 0.1f;
constexpr float kCarRadius = 0.075f, kLongCarRadius = 0.087f;  // kept free around it
constexpr float kLongCarLength = 0.45f;  // two of them do not fit into a bend side by side, so that one has to wait
// In radians per second: a quarter turn is 1.571 / 2.25 = 0.698 seconds.
constexpr float kTurningRate = 2.25f;    // a corner takes 0.7 seconds
constexpr float kOutingWaitSeconds = 3, kDeliveryWaitSeconds = 10, kHurriedWaitSeconds = 0.3f;  // for a free street
// While more cars than this are out, one that has waited too long for a free street earns its money without driving.
// This is no limit of the cars.
constexpr int32_t kSkipTripsAboveCars = 45;
constexpr const char *kSmallTruck = "CarMovingTruckCompact", *kTruck = "CarMovingTruck",
                     *kLargeTruck = "CarMovingTruckOversized";

// Most trucks are normal ones, a third are small, and a few are large.
const char* anyTruck() {
  // The upper bound is excluded, so there are 61 draws: 1 for the large truck, 20 for small ones
  // and 40 for normal ones.
  const int32_t draw = base::random().between(0, 61);
  return draw == 0 ? kLargeTruck : draw <= 20 ? kSmallTruck : kTruck;
}
}  // namespace

// State while the trip's events are computed in advance.
struct Car::Tour {
  Payload departLoot, returnLoot;
  float previousArrival = 0, lastArrival = 0;  // times, at the last two places
  int32_t from = 0;                            // the previous building
};

void Car::Send(AgentContext& context, Purpose purpose, game::Route route, bool hurries) {
  const int32_t home = route.data.front().index;
  const int32_t variation = context.Board.GetRNG(home).Next();
  const TilePtr tileData = context.Board.Get(home);
  const std::string id = purpose == Purpose::TAXI
                             ? anyTruck()
                             : (tileData ? tileData->Building(context.Session.ProtoDB).CarType : std::string());
  const ProtoCar* data = id.empty() ? ProtoCar::GetRandomCar(context.Session.ProtoDB, CarType::HOME, variation)
                                    : context.Session.ProtoDB.GetDataByTypeAndId<ProtoCar>(id);
  if (!data || data->Acceleration <= 0 || data->MaxSpeed <= 0) {
    sdk::Log<Car>::Error("The car {0} of the tile {1} has no record, speed or acceleration.", id,
                         TileCoordinates(home));
    // No car exists yet that could be abandoned, so the truck is reported here.
    if (purpose == Purpose::TAXI) context.TaxiGaveUp();
    return;
  }
  // Both steps work on the route before it is moved into the car, which plans its movement in the
  // constructor.
  Straighten(context.Board, route);
  StopBeforeCrossings(context.Board, route);
  const std::shared_ptr<Car> car(new Car(context, purpose, std::move(route), *data));
  const bool delivers = purpose == Purpose::SPECIAL_DELIVERY;
  constexpr size_t kQuietCityAgents = 8;  // with more agents, a hurried car would only block others
  car->hurries_ = hurries && context.Agents().size() < kQuietCityAgents;
  const float waitSeconds = car->hurries_ ? kHurriedWaitSeconds : delivers ? kDeliveryWaitSeconds : kOutingWaitSeconds;
  context.Traffic.Add(delivers ? TrafficPriority::NORMAL : TrafficPriority::LOW, waitSeconds, car, data->Length,
                      data->Length < kLongCarLength ? kCarRadius : kLongCarRadius);
  context.Earnings.Earn({home}, "CarSent", 1);
}

Car::Car(AgentContext& context, Purpose purpose, game::Route route, const ProtoCar& data)
    : Agent(context, std::move(route), data.Length),
      purpose_(purpose),
      data_(data),
      home_(context.OriginOf(HomeCoord())) {
  const TilePtr tileData = context.Board.Get(HomeCoord());
  building_ = tileData ? &tileData->Building(context.Session.ProtoDB) : nullptr;
  plan(data.RouteCurvesPath, {.acceleration = data.Acceleration,
                              .maxSpeed = data.MaxSpeed,
                              .offset = kLaneOffsetTiles,
                              .maxTurnRate = kTurningRate});
  if (purpose != Purpose::GO_ON_OUTING) return;
  // Places are taken while the car still waits for the street, so that buildings choosing a
  // destination meanwhile already count them in `Guests`. They stay in route order, since `visit`
  // frees the front one.
  for (const Route::Waypoint& waypoint : Route().waypoints) {
    reserved_.push_back(context.OriginOf(waypoint.buildingIndex));
    context.UseWaypoint(reserved_.back());
  }
}

const std::string& Car::TemplatePath() const { return data_.Prefab; }
const std::string& Car::TapSound() const { return data_.TapSound; }

bool Car::ShouldDelaySpawn() const {
  // With 2 cars, a third waits until `countAsReturned` brings the count below 2. A car whose
  // `building_` is null stays delayed.
  return !isTruck() && (!building_ || context_.ActiveCars(home_) >= building_->NumCars);
}
// At 45 cars it still drives, from 46 on it is skipped; moving trucks are neither counted in this
// total nor culled.
bool Car::ShouldCull() const { return !isTruck() && context_.TotalCars() > kSkipTripsAboveCars; }

void Car::countAsSent() {
  if (isTruck())
    context_.UseTaxi();
  else
    context_.UseCar(home_);
}

void Car::countAsReturned() {
  if (isTruck())
    context_.ReturnTaxi();
  else
    context_.ReturnCar(home_);
}

void Car::Spawn() {
  const auto isOpen = [this](const Route::Waypoint& stop) {
    return context_.Board.outingTargets.contains(stop.buildingIndex);
  };
  // While it waited for a free street, the player may have moved the place it was going to.
  if (purpose_ == Purpose::GO_ON_OUTING && !std::ranges::all_of(Route().waypoints, isOpen)) {
    context_.Traffic.Remove(*this);
    return Abandon();
  }
  countAsSent();
  schedule();
  context_.AddAgent(shared_from_this());
}

// Runs the trip at once, with all its earnings, but without a visible car.
void Car::Cull() {
  if (!context_.Board.AreCarsEnabled()) return Abandon();
  countAsSent();
  // Set before scheduling, because `passages` and the choice of the trip's end depend on it.
  isInvisible_ = true;
  scheduleEvents();
  // This also runs `countAsReturned`, so the count rises and falls within this call.
  Timeline.RunToEnd();
}

void Car::Abandon() {
  // The list is emptied first, so a second call or a late visit event cannot return a place twice.
  for (const int32_t waypoint : std::exchange(reserved_, {})) context_.ReturnWaypoint(waypoint);
  if (isTruck()) context_.TaxiGaveUp();
}

// Nobody sees when an invisible car arrives, so its trip is not computed.
std::vector<Trip::Passage> Car::passages() const {
  if (!isInvisible_) return PlannedTrip().Passages();
  // Two stops get the times 10 and 20, and the return home 30. The events keep their order, which
  // is what matters when they run at once.
  constexpr float kBetweenVisitsSeconds = 10;
  std::vector<Trip::Passage> visits;
  const size_t count = Route().waypoints.size();
  // After the last visit, it is home.
  for (size_t i = 0; i <= count; ++i)
    visits.push_back({kBetweenVisitsSeconds * static_cast<float>(i + 1), static_cast<int32_t>(i), i < count});
  return visits;
}

void Car::scheduleEvents() {
  interactions_.clear();
  earnings_.clear();
  Tour tour;
  tour.from = HomeCoord();
  const std::vector<Trip::Passage> passed = passages();
  for (const Trip::Passage& passage : passed) {
    if (passage.isWaypoint) arrive(tour, passage);
  }
  if (purpose_ == Purpose::SPECIAL_DELIVERY) {
    // Read before `returnLoot` is moved away below. The state MONEY is what lets a tap collect
    // coins, here on the way back; an outing shows it on the way out.
    setAt(tour.lastArrival, tour.returnLoot.valueOr(kCoin, 0) > 0 ? State::MONEY : State::EMPTY_BACK);
    if (building_ && building_->RoutingData)
      setAt(tour.lastArrival, {building_->RoutingData->LocKeyBack, tour.from, HomeCoord()});
  } else if (purpose_ == Purpose::GO_ON_OUTING) {
    state_ = State::MONEY;
    setAt(tour.lastArrival, State::EMPTY_BACK);
  } else {
    setAt(0, {"MovingTruck_out", HomeCoord(), HomeCoord()});
  }
  const float end = isInvisible_ ? passed.back().time : PlannedTrip().Seconds();
  earnAt(0, {HomeCoord(), HomeCoord(), std::move(tour.departLoot)});
  earnAt(end, {HomeCoord(), HomeCoord(), std::move(tour.returnLoot)});
  Timeline.Insert(end, [this] { countAsReturned(); });
}

void Car::arrive(Tour& tour, const Trip::Passage& passage) {
  // For arrivals at 12 and 30, the second call leaves 12 as the previous and 30 as the last; at
  // the first stop, the previous one is 0, the departure.
  tour.previousArrival = std::exchange(tour.lastArrival, passage.time);
  const int32_t buildingIndex = Route().waypoints[static_cast<size_t>(passage.number)].buildingIndex;
  Payload atBuilding, overCar;  // where they are shown
  float time = passage.time;
  if (purpose_ == Purpose::SPECIAL_DELIVERY && building_ && building_->RoutingData) {
    deliver(tour, time, buildingIndex, atBuilding, overCar);
    earnAt(time, {HomeCoord(), std::nullopt, std::move(overCar)});
    earnAt(time, {HomeCoord(), buildingIndex, std::move(atBuilding)});
  } else if (purpose_ == Purpose::GO_ON_OUTING) {
    // An outing's earnings and its final state are brought forward by the lead; `visit` adds it
    // again for the text of the way back.
    tour.lastArrival = time -= TrafficSettings::BlipLead();
    visit(tour, time, buildingIndex, atBuilding);
    earnAt(time, {buildingIndex, buildingIndex, std::move(atBuilding)});
  }
  tour.from = buildingIndex;
}

void Car::deliver(Tour& tour, float time, int32_t buildingIndex, Payload& atBuilding, Payload& overCar) {
  const ProtoBuildingRouting& routing = *building_->RoutingData;
  // Depart and return loot pile up over the stops, while the arrival loot belongs to this stop
  // alone.
  context_.Earnings.AddLoot(tour.departLoot, routing.LootDepart);
  context_.Earnings.AddLoot(atBuilding, routing.LootArrive);
  context_.Earnings.AddLoot(tour.returnLoot, routing.LootReturn);
  context_.Earnings.AddLoot(overCar, routing.LootArriveCar);
  setAt(tour.previousArrival, {routing.LocKeyOut, tour.from, buildingIndex});
  if (!routing.InteractionPrefab.empty())
    interactions_.push_back({routing.InteractionPrefab, TileCoordinates(buildingIndex), time});
}

void Car::visit(Tour& tour, float time, int32_t buildingIndex, Payload& atBuilding) {
  // If the building is gone, there is neither loot nor text, but the place is still returned
  // below.
  if (const TilePtr tileData = context_.Board.Get(buildingIndex)) {
    const ProtoBuildingOuting& outing = tileData->Building(context_.Session.ProtoDB).OutingData;
    context_.Earnings.AddLoot(atBuilding, outing.LootDrops);
    setAt(tour.previousArrival, {outing.LocKeyOut, tour.from, buildingIndex});
    setAt(time + TrafficSettings::BlipLead(), {outing.LocKeyBack, buildingIndex, HomeCoord()});
  }
  Timeline.Insert(time, [this] {
    if (reserved_.empty()) return;
    context_.ReturnWaypoint(reserved_.front());
    reserved_.erase(reserved_.begin());
  });
}

void Car::earnAt(float time, Earning earning) {
  if (earning.payload.empty()) return;
  // Shared by the list and the event: coins that `TakeCoins` removes from it are missing when the
  // event pays out, so they are not earned twice.
  const auto pending = std::make_shared<Earning>(std::move(earning));
  earnings_.push_back(pending);
  Timeline.Insert(time, "GrantPayload", [this, pending] {
    std::erase(earnings_, pending);
    // Shown at a building if one is given, otherwise at the car, and nowhere for an invisible
    // trip.
    const Earner earner{pending->earner, isInvisible_ ? std::nullopt : pending->shownAt,
                        isInvisible_ || pending->shownAt ? nullptr : this};
    for (const auto& [item, amount] : pending->payload)
      context_.Earnings.Earn(earner, item, static_cast<float>(amount));
  });
}

void Car::setAt(float time, State state) {
  Timeline.Insert(time, "CarSetState", [this, state] {
    state_ = state;
    Changed.raise();
  });
}

void Car::setAt(float time, Job job) {
  const auto next = std::make_shared<const Job>(std::move(job));
  const auto begin = [this, next] {
    // Looked up when the leg begins, not when it is planned, as a building may be replaced in
    // between.
    const auto idOn = [this](int32_t index) {
      const TilePtr tileData = context_.Board.GetWithOffsets(TileCoordinates(index));
      return tileData ? tileData->Id.value_or(TileData::kEmptyPlotId) : TileData::kEmptyPlotId;
    };
    job_ = *next;
    job_.fromId = idOn(job_.from), job_.toId = idOn(job_.to);
    Changed.raise();
  };
  Timeline.Insert(time, begin, [next] {
    return base::format("CarSetJobKeys {0} {1} --> {2}", next->key, TileCoordinates(next->from),
                        TileCoordinates(next->to));
  });
}

// Ends the trip; views may keep the truck on its timeline for a while. The rest of its way becomes free for other
// agents.
int32_t Car::LetPeopleOut() {
  if (!isTruck() || std::exchange(hasLetPeopleOut_, true)) return 0;
  context_.Traffic.Remove(*this);
  // Pending events run now, among them `countAsReturned`, which reports the truck as arrived.
  Timeline.RunToEnd();
  const std::string& id = data_.id;
  const auto [least, most] = id == kSmallTruck   ? std::pair(1, 3)
                             : id == kLargeTruck ? std::pair(8, 15)
                                                 : std::pair(4, 6);
  // The upper bound is excluded, hence the 1: a small truck brings 1 to 3 people.
  return base::random().between(least, most + 1);
}

int32_t Car::TakeCoins() {
  // Only the next pending payment loses its coins; its other items are still granted in time, and
  // later payments stay whole.
  const auto next = earnings_.begin();
  if (next == earnings_.end()) return 0;
  const int32_t coins = (*next)->payload.valueOr(kCoin, 0);
  (*next)->payload.remove(kCoin);
  if (coins > 0) {
    state_ = State::TAPPED;
    Changed.raise();
  }
  return coins;
}

}  // namespace game
