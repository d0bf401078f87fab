#include "game/city/agents/taxis.h"

#include "game/city/agents/car.h"
#include "game/city/agents/city_sim.h"

namespace game {

namespace {
constexpr int32_t kAllTargetTags = (1 << 24) - 1, kTaxiStops = 6;
constexpr float kTaxiPauseSeconds = 1;
}  // namespace

void Taxis::Reset() {
  drivingCount_ = queuedCount_ = 0;
  checksSoon_ = false;
}

void Taxis::Update() {
  if (!std::exchange(checksSoon_, false) || !sim_.Board.AreCarTaxisEnabled()) return;
  for (int32_t missing = WantedFor(sim_.TotalCars()) - Count(); missing > 0; --missing) spawn();
}

void Taxis::spawn() {
  std::vector<int32_t> places = sim_.Board.GetDeliveryTargets(kAllTargetTags).items();
  if (places.empty()) return;
  const auto it = places.begin() + sim_.Random(static_cast<int32_t>(places.size()));
  const int32_t home = *it;
  places.erase(it);
  sim_.TryFromEachTile(home, [&](int32_t start) {
    const RouteMapPtr routes = sim_.Routing.FindAllRoutes(start);
    if (!routes) return false;
    const std::vector<int32_t> open =
        sim_.Routing.FindValidTargets(start, places, [&](int32_t, int32_t target, const TileData&) {
          return routes->contains(target) && sim_.Routing.FindAllRoutes(target) != nullptr;
        });
    std::vector<int32_t> stops;  // may repeat
    for (int32_t i = 0; i < kTaxiStops; ++i) {
      if (const RoutingCoord* target =
              RoutingSystem::SelectTarget(*routes, open, sim_.Random(RoutingSystem::kRandomRange)))
        stops.push_back(target->coord);
    }
    if (stops.empty()) return false;
    ++queuedCount_;
    sim_.BuildTrip(
        {start, std::move(stops), RoutingType::ADJACENT, kTaxiPauseSeconds}, sim_.CityToken(),
        [&sim = sim_](Route route) { Car::Send(sim, Car::Purpose::TAXI, std::move(route)); }, [this] { OnGaveUp(); });
    return true;
  });
}

}  // namespace game
