/*
 * Moves newcomers from a truck into homes and shows some of them walking there. `Spawn` commits
 * the whole move first and then queues at most ten walkers, so the population does not wait for
 * them. Each walker carries its family's share of the people as its `Level`. On its return, that
 * number and the last tile of its route go through `OnArrived` to `MovedIn`, which only announces
 * them.
 */
#include "game/city/agents/walkers.h"

#include <cmath>

#include "game/city/agents/agent_context.h"
#include "game/city/agents/citizen.h"
#include "game/transactions/actions/emit_population.h"

namespace game {

namespace {
constexpr int32_t kMaxWalkers = 10;
constexpr float kBetweenWalkersSeconds = 0.333f;
// `RoutingSystem::RouteWeight` turns these into the weights 5, 4, 3, 2 and 1 for the five nearest homes, and 0 for all
// others.
constexpr int32_t kDistances[] = {2000, 2500, 3333, 5000, 10000}, kTooFar = 10001;
}  // namespace

void Walkers::Spawn(int32_t people, float x, float z) {
  const auto* record = context_.Session.ProtoDB.GetDataByTypeAndId<ProtoCitizen>("CitizenMeeple");
  if (people < 1 || !record) return;
  const int32_t tileIndex = TileCoordinates::At(x, z).index;
  const RouteMapPtr routes = context_.Trips.Routing.Route(tileIndex);
  std::vector<int32_t> homes = context_.Trips.Routing.FindValidTargets(
      tileIndex, context_.Board.GetDeliveryTargets(record->TargetTag).items(),
      [&](int32_t, int32_t home, const TileData&) { return home != tileIndex && routes->contains(home); });
  // Nearest first, as the position decides the scaled distance: the third home gets 3333, the
  // sixth and later ones 10001. Homes at equal distances keep their order.
  std::ranges::stable_sort(homes, {}, [&](int32_t home) { return routes->find(home)->distance; });
  ScaledDistances scaled;
  for (size_t i = 0; i < homes.size(); ++i) scaled[homes[i]] = i < std::size(kDistances) ? kDistances[i] : kTooFar;

  base::OrderedMap<int32_t, std::vector<size_t>> chosen;  // families by home
  std::vector<int32_t> familyHomes;
  for (int32_t i = 0; i < std::min(kMaxWalkers, people); ++i) {
    const RoutingCoord* home =
        RoutingSystem::SelectTarget(*routes, homes, context_.Random(RoutingSystem::kRandomRange), &scaled);
    if (!home) break;
    // Keeps the family's index in `familyHomes`, because the action is later asked by that index
    // how many people the family has.
    chosen[home->coord].push_back(familyHomes.size());
    familyHomes.push_back(context_.OriginOf(home->coord));
  }
  if (familyHomes.empty())
    familyHomes.push_back(tileIndex);  // no home can be reached from here, so they move in anywhere
  const auto moveIn = std::make_shared<EmitPopulation>(context_.Board.CityId.Value(), people, std::move(familyHomes));
  context_.Commit(moveIn);
  if (routes->size() == 0) return;
  LeftTruck.raise(x, z);

  for (const auto& [home, families] : chosen) {
    // Copy the route now, as roads may change before the last one sets out.
    const Route route{routes->find(home)->Walk(), {}, {}};
    for (size_t i = 0; i < families.size(); ++i) {
      const auto family = std::make_shared<CitizenData>();
      family->Number = -1;
      family->Id = record->id;
      family->Name = "Population";
      family->Level = moveIn->People(families[i]);
      // The delay counts within one home: its walkers start after 0, 0.333 and 0.666 seconds,
      // while the first walkers to different homes start together.
      context_.Trips.Timeline.Insert(kBetweenWalkersSeconds * static_cast<float>(i),
                                     [this, family, route] { Citizen::Make(context_, *this, family, route, 0); });
    }
  }
}

void Walkers::OnArrived(TileCoordinates home, int32_t people) {
  const auto* record = context_.Session.ProtoDB.GetDataByTypeAndId<ProtoCitizen>("CitizenMeeple");
  // The home may have been replaced during the walk; then nothing is announced, though the people
  // were already moved in by `Spawn`.
  if (record && context_.Board.GetDeliveryTargets(record->TargetTag).contains(home.index)) MovedIn.raise(home, people);
}

}  // namespace game
