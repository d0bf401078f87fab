// Where a city's cars go per hour, and what they bring. All numbers are expected values; nothing is random.
#include <cmath>
#include <numbers>

#include "game/city/rates/run.h"
#include "game/data/records/agents.h"
#include "game/data/records/building.h"

namespace game {

namespace {
constexpr float kShareDespiteCrowd = 0.867f;                          // share of cars that still come to a full place
// The mean distance between two random points on a circle around home is 4/pi times its radius:
// targets 10 tiles away lie about 12.7 tiles apart.
constexpr float kBetweenStopsFactor = 4 / std::numbers::pi_v<float>;  // average, relative to the distance from home
constexpr const char* kUsualCar = "CarSedan";

int32_t tileOfPart(int32_t source, const CitySimFast::JobData& job, int32_t number) {
  return (TileCoordinates(source) + job.ground.OffsetAt(number)).index;
}
}  // namespace

// The car accelerates, drives at full speed and brakes; on short trips it never reaches full speed.
float CitySimFast::CalculateCommuteSeconds(float acceleration, float maxSpeed, float distance) {
  const float rampSeconds = maxSpeed / acceleration;                 // until full speed, and again to brake
  // Speeding up covers half of this and braking the other half. With acceleration 2 and top speed
  // 4 a ramp takes 2 seconds and both cover 8 tiles, so 20 tiles take 2 * 2 + 12 / 4 = 7 seconds,
  // while 2 tiles take 2 * sqrt(2 / 2) = 2.
  const float rampTiles = acceleration * rampSeconds * rampSeconds;  // for both
  return rampTiles < distance ? 2 * rampSeconds + (distance - rampTiles) / maxSpeed
                              : 2 * std::sqrt(distance / acceleration);
}

// Each car takes a share of the demand that the previous ones have left.
float CitySimFast::CalculateCarsSentPerHour(int32_t cars, float requested, float seconds) {
  float sum = 0;
  for (; cars > 0 && requested > CitySimFast::kMinCarsPerHour; --cars) {
    // A car's cycle is the trip plus the average wait for the next request, in hours. With 10
    // requests an hour and trips of 360 seconds the first car serves 1 / (0.1 + 0.1) = 5, and the
    // second 1 / (0.1 + 0.2) = 3.33 of the 5 left.
    const float served = 1 / (seconds / 3600 + 1 / requested);
    sum += served;
    requested -= served;
  }
  return sum;
}

float CitySimFast::commuteSecondsFor(const ProtoBuilding& building, float distance) const {
  const auto* car = db_.GetDataByTypeAndId<ProtoCar>(building.CarType.empty() ? kUsualCar : building.CarType);
  if (!car || car->Acceleration <= 0 || car->MaxSpeed <= 0) return 0;
  return CalculateCommuteSeconds(car->Acceleration, car->MaxSpeed, distance);
}

engine::Routine CitySimFast::computeOutingJob(int32_t source) {
  if (jobs_.contains(source)) co_return;
  const auto [building, ground] = assumedBoard_.Get(source);
  JobData job;
  job.ground = ground;
  if (!building || building->RoutingData) {
    // addOutings uses the stored job without a null check, so one is stored even for a building
    // that sends nobody.
    jobs_.set(source, job);
    co_return;
  }
  RouteMapPtr routes;
  while (!(routes = routesFrom(source))) co_yield steps_.Next();
  const int32_t farthest = db_.SettingAsInt("maxOutingDistance") + 1;
  job.outingTargets = routing_.FindValidTargets(source, assumedBoard_.OutingTargets(),
                                                RoutingSystem::Reachable(routes, farthest), true);
  // The weights run parallel to the targets, index by index. Each target needs an entry in routes,
  // as the result of find is used unchecked.
  for (const int32_t target : job.outingTargets)
    job.outingWeights.push_back(RoutingSystem::RouteWeight(routes->find(target)->distance));
  job.idealCarsSent = building->CarsPerHour;
  TileSet demolished;
  // Only removed buildings change the happiness here; assumed new ones leave it as it is.
  for (const auto& [tileIndex, id] : assumedBoard_.Assumed()) {
    if (id.empty()) demolished.add(tileIndex);
  }
  const auto happiness = static_cast<float>(happiness_.GetHappinessWithout(demolished, source));
  const float boost = 1 + building->HappinessBoost * (happiness * 0.01f);
  const float requestedPerHour = job.outingTargets.empty() ? 0 : building->CarsPerHour;
  if (requestedPerHour * boost > CitySimFast::kMinCarsPerHour) {
    // There and back, each as if it were half as long: prices and rewards are balanced for these rates.
    RoutingSystem::ForEachTarget(
        *routes, job.outingTargets, [&, sender = building](int32_t, const RoutingCoord& route, float share) {
          job.averageCommuteSeconds +=
              2 * commuteSecondsFor(*sender, static_cast<float>(route.distance) * 0.5f) * share;
        });
    job.baseCarsSent = CalculateCarsSentPerHour(building->NumCars, requestedPerHour, job.averageCommuteSeconds);
    // The boost raises the demand, not the number of cars, so the gain is smaller: with 2 cars and
    // trips of 360 seconds, 10 requests give 8.33 cars and 12 give 9.41.
    job.carsSent = CalculateCarsSentPerHour(building->NumCars, requestedPerHour * boost, job.averageCommuteSeconds);
  }
  jobs_.set(source, std::move(job));
}

engine::Routine CitySimFast::computeDeliveryJob(int32_t source) {
  if (jobs_.contains(source)) co_return;
  const auto [building, ground] = assumedBoard_.Get(source);
  JobData job;
  job.ground = ground;
  if (building && building->RoutingData) {
    const ProtoBuildingRouting& routing = *building->RoutingData;
    const std::vector<int32_t> targets =
        routing_.FindValidTargets(source, assumedBoard_.GetDeliveryTargets(routing.TargetTag), {}, true);
    // The middle of the range: 3 to 6 targets count as 4.5 stops.
    const float stops =
        static_cast<float>(routing.MinTargets) + static_cast<float>(routing.MaxTargets - routing.MinTargets) * 0.5f;
    float seconds = 0;  // sum over all tiles where a tour can start
    for (int32_t number = job.ground.size() - 1; number >= 0; --number) {
      RouteMapPtr routes;
      while (!(routes = routesFrom(tileOfPart(source, job, number)))) co_yield steps_.Next();
      float distances = 0, betweenSeconds = 0, homeSeconds = 0, targetCount = 0;
      RoutingSystem::ForEachTarget(
          *routes, targets, [&, sender = building](int32_t, const RoutingCoord& route, float share) {
            // The condition counts as 1, so the way is a tile shorter for a car that pauses and
            // whose type is not ENTER.
            const float distance =
                static_cast<float>(route.distance - (routing.Type != RoutingType::ENTER && routing.PauseSeconds >= 0));
            distances += distance * share;
            betweenSeconds += commuteSecondsFor(*sender, distance * kBetweenStopsFactor) * share;
            homeSeconds += commuteSecondsFor(*sender, distance) * share;
            ++targetCount;
          });
      // A tile without targets starts no tours and must stay out of the average.
      if (targetCount < 1) continue;
      ++job.numTiles;
      const float legs = std::max(0.0f, std::min(targetCount, stops) - 2);
      // Without pauses the car drives the whole tour without stopping.
      seconds += routing.PauseSeconds < 0
                     ? commuteSecondsFor(*building, distances * legs * kBetweenStopsFactor + distances * 2)
                     : legs * betweenSeconds + 2 * homeSeconds;
    }
    if (job.numTiles > 0) {
      job.averageNumWaypoints = stops;
      job.carsSent = CalculateCarsSentPerHour(building->NumCars, building->CarsPerHour,
                                              seconds / static_cast<float>(job.numTiles));
      // Neither happiness nor crowds change deliveries here, so all these rates are the same.
      job.baseCarsSent = job.rawCarsSent = job.idealCarsSent = job.carsSent;
    }
  }
  jobs_.set(source, std::move(job));
}

void CitySimFast::addCarsSent(int32_t source, const JobData& job) {
  addYield(source, "IdealCarSent", job.idealCarsSent, CountFor::CityAndTile);
  addYield(source, "BaseCarSent", job.baseCarsSent, CountFor::CityAndTile);
  addYield(source, "CarSent", job.carsSent, CountFor::CityAndTile);
}

// The stages keep this pointer between frames, so the caller's Run has to live until they end.
engine::Routine CitySimFast::simulate(Run* run) {
  co_yield addOutings(run);
  co_yield addDeliveries(run);
}

engine::Wait CitySimFast::countStep(Run& run) {
  showProgress(run);
  ++run.steps;
  return steps_.Next();
}

// Goes over the sources twice, because the crowd at a place is known only after all of them have
// added their trips. The crowd is taken from the numbers before the losses and is not computed
// again afterwards.
engine::Routine CitySimFast::addOutings(Run* run) {
  RouteMapPtr routes;
  // The number of cars at each place...
  for (const int32_t source : run->outingSources) {
    co_yield computeOutingJob(source);
    co_yield countStep(*run);
    while (!(routes = routesFrom(source))) co_yield steps_.Next();
    const JobData& job = *jobs_.find(source);
    RoutingSystem::ForEachTarget(*routes, job.outingTargets, [&](int32_t tileIndex, const RoutingCoord&, float share) {
      run->tripSeconds[tileIndex] += job.carsSent * share * job.averageCommuteSeconds;
    });
    co_yield countStep(*run);
  }
  // ...reduces how many others come.
  for (const int32_t tileIndex : assumedBoard_.OutingTargets()) {
    const ProtoBuilding* building = assumedBoard_.Get(tileIndex).building;
    const float maxGuests = building ? static_cast<float>(building->OutingData.MaxCrowd) : 0;
    // Seconds per hour divided by 3600 are the cars there at one time. 36000 trip seconds make 10
    // cars; with a MaxCrowd of 5 the share is 0.867 squared, about 0.75. A MaxCrowd of 0 lets
    // nobody come.
    run->comingShare[tileIndex] =
        maxGuests > 0 ? std::pow(kShareDespiteCrowd, run->tripSeconds[tileIndex] / 3600 / maxGuests) : 0;
  }
  for (const int32_t source : run->outingSources) {
    co_yield countStep(*run);
    while (!(routes = routesFrom(source))) co_yield steps_.Next();
    JobData& job = *jobs_.find(source);
    float averageComingShare = 0;
    RoutingSystem::ForEachTarget(*routes, job.outingTargets, [&](int32_t tileIndex, const RoutingCoord&, float share) {
      averageComingShare += run->comingShare[tileIndex] * share;
    });
    // Kept before the losses are multiplied in. The job changes in place, so a second pass over it
    // would apply them twice.
    job.rawCarsSent = job.carsSent;
    job.baseCarsSent *= averageComingShare;
    job.carsSent *= averageComingShare;
    RoutingSystem::ForEachTarget(*routes, job.outingTargets, [&](int32_t tileIndex, const RoutingCoord&, float share) {
      // The loss is averaged per source, not per target: if two targets with equal shares have
      // coming shares of 1 and 0.5, 8 cars become 6 and each target gets 3.
      run->arrivingCars[tileIndex] += job.carsSent * share;
    });
    addCarsSent(source, job);
    co_yield countStep(*run);
  }
  for (const int32_t tileIndex : assumedBoard_.OutingTargets()) {
    const ProtoBuilding* building = assumedBoard_.Get(tileIndex).building;
    if (const auto guests = run->arrivingCars.find(tileIndex); guests != run->arrivingCars.end()) {
      // Counts for the city only; the tile gets the yield of one car below, even without guests.
      if (building) addLoot(tileIndex, "", building->OutingData.LootDrops, guests->second, CountFor::City);
      addYield(tileIndex, "CarArrive", guests->second, CountFor::CityAndTile);
    }
    if (building) addLoot(tileIndex, "PerCar", building->OutingData.LootDrops, 1, CountFor::CityAndTile);
  }
}

engine::Routine CitySimFast::addDeliveries(Run* run) {
  RouteMapPtr routes;
  for (const int32_t source : run->deliverySources) {
    co_yield computeDeliveryJob(source);
    co_yield countStep(*run);
    // A copy, because the loop below waits between steps, and ComputeJobsAtOnce can replace jobs_
    // meanwhile.
    const JobData job = *jobs_.find(source);
    addCarsSent(source, job);
    const ProtoBuilding* building = assumedBoard_.Get(source).building;
    if (!building || !building->RoutingData) continue;
    const ProtoBuildingRouting& routing = *building->RoutingData;
    for (int32_t number = job.ground.size() - 1; number >= 0; --number) {
      const int32_t start = tileOfPart(source, job, number);
      co_yield countStep(*run);
      while (!(routes = routesFrom(start))) co_yield steps_.Next();
      const std::vector<int32_t> targets =
          routing_.FindValidTargets(start, assumedBoard_.GetDeliveryTargets(routing.TargetTag), {}, true);
      float targetCount = 0;
      RoutingSystem::ForEachTarget(*routes, targets, [&](int32_t, const RoutingCoord&, float) { ++targetCount; });
      if (targetCount < 1 || job.numTiles < 1) continue;
      // The cars are spread evenly over the tiles that can start a tour. With 12 cars an hour, 3
      // such tiles, 4.5 planned stops and 3 targets, this tile makes 3 * 12 / 3 = 12 stops an
      // hour.
      const float stops =
          std::min(targetCount, job.averageNumWaypoints) * job.carsSent / static_cast<float>(job.numTiles);
      // All four lists pay once per stop, to the building that sends the cars.
      for (const auto* drops : {&routing.LootDepart, &routing.LootArrive, &routing.LootReturn, &routing.LootArriveCar})
        addLoot(source, "", *drops, stops, CountFor::CityAndTile);
    }
    co_yield countStep(*run);
  }
}

}  // namespace game
