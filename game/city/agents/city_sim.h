// The simulation of the city: buildings send cars as often as the rates say, heroes wander, trucks bring people, and
// all of them earn money. It runs in steps of a sixtieth of a second, whatever the frame rate, and shows nothing
// itself.
//
// building_action.h decides when a building sends a car, and where to; trip_planner.h finds the route; agent.h is what
// then moves. heroes.h and taxi_fleet.h send agents that belong to no building, walkers.h the people from the trucks.
#pragma once

#include "base/data/hold.h"
#include "game/city/agents/agent_context.h"
#include "game/city/agents/heroes.h"
#include "game/city/agents/walkers.h"
#include "game/city/rates/city_sim_fast.h"

namespace game {

class BuildingAction;

class CitySim : public AgentContext {
 public:
  CitySim(const CitySession& session, GameboardModel& board, RoutingSystem& routing, const CitySimFast& rates,
          std::unique_ptr<ITrafficSystem> traffic = std::make_unique<TrafficSystem>());
  ~CitySim();

  void Update(float seconds);  // call each frame
  // The simulation stands still while a hold lives.
  [[nodiscard]] base::Hold Pause() { return paused_.take(); }
  // Call after time has passed without updates, for example during a visit. It does not end a `Pause`.
  void Resume() { addsUnseenTime_ = true; }
  void Reset();  // call for another city

  // ---- buildings ----
  // Starts sending cars; after a tap the first one leaves at once.
  void Start(TileCoordinates tile, bool sendsAtOnce);
  void Clear(TileCoordinates tile);  // call when the building is removed
  // Call when the roads have changed, so that delivery routes are searched early.
  void SearchRoutesEarly() { searchesRoutesEarly_ = true; }
  // True if a trip from here is being planned or waits for a free road.
  bool AnyWaiting(int32_t tileIndex) const;
  // An agent from the building that covers the tile, or null.
  AgentPtr FindAgentByHomeCoord(int32_t tileIndex) const;
  base::Event<int32_t> OnCrowded, OnIsolated;  // no room at any target; no reachable target

  bool CarBlingEnabled = true;  // a tap takes the money out of a car
  const CitySimFast& Rates;
  game::Heroes Heroes;
  game::Walkers Walkers;

 private:
  bool comesFrom(const ITrafficEntity& entity, int32_t origin) const;  // a car of that building
  void run(float seconds);
  void step(float seconds);
  void searchDeliveryRoutes();
  void onPauseChanged(bool isPaused);

  std::vector<AgentPtr> removedAgents_;
  std::unordered_map<int32_t, std::shared_ptr<BuildingAction>> actions_;
  base::Date pausedAt_;
  base::HoldCounter paused_{[this](bool isPaused) { onPauseChanged(isPaused); }};
  bool addsUnseenTime_ = true;  // the next update first puts cars on their way
  bool searchesRoutesEarly_ = false;
};

}  // namespace game
