// The simulation of the city: buildings send cars as often as the rates say, heroes wander, trucks bring people, and
// all of them earn money. It runs in steps of a sixtieth of a second, whatever the frame rate, and shows nothing
// itself.
//
// building_action.h decides when a building sends a car, and where to; route_builder.h finds the route; agent.h is what
// then moves. heroes.h and taxis.h send agents that belong to no building, walkers.h the people from the trucks.
#pragma once

#include <list>

#include "game/city/agents/agent.h"
#include "game/city/agents/earnings.h"
#include "game/city/agents/gated_way.h"
#include "game/city/agents/heroes.h"
#include "game/city/agents/route_builder.h"
#include "game/city/agents/taxis.h"
#include "game/city/agents/walkers.h"
#include "game/city/rates/city_sim_fast.h"
#include "game/data/save/subtractive_random.h"

namespace game {

class BuildingAction;

class CitySim {
 public:
  using AgentPtr = std::shared_ptr<Agent>;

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
  base::Event<int32_t> OnCrowded, OnIsolated;  // no room at any target; no reachable target

  // ---- agents ----
  const std::vector<AgentPtr>& Agents() const { return agents_; }
  // An agent from the building that covers the tile, or null.
  AgentPtr FindAgentByHomeCoord(int32_t tileIndex) const;
  static TileCoordinates TileUnder(const Agent& agent);
  base::Event<Agent&> OnAgentCreated, OnAgentGone;
  void AddAgent(AgentPtr agent);

  // ---- counts; except for `BuildingHasCar`, give the building's first tile ----
  int32_t ActiveCars(int32_t tileIndex) const;
  int32_t TotalCars() const { return totalCars_; }
  bool BuildingHasCar(int32_t tileIndex) const;  // has a car left to send
  void UseCar(int32_t tileIndex);
  void ReturnCar(int32_t tileIndex);
  int32_t Guests(int32_t tileIndex) const;  // on their way there, or inside
  void UseWaypoint(int32_t tileIndex);      // adds one to its `Guests`, who sets out for it
  void ReturnWaypoint(int32_t tileIndex);   // takes one away again, who has left it or gave up
  void UseTaxi() { Taxis.OnSetOut(); }
  void ReturnTaxi() { Taxis.OnArrived(); }
  void TaxiGaveUp() { Taxis.OnGaveUp(); }

  // ---- for agents and buildings ----
  // Plans a trip from a tile to some targets and back. Dropped if `owner` expires;
  // otherwise calls `found` or `gaveUp`, at once or in a later frame.
  void BuildTrip(RouteBuilder::Request request, std::weak_ptr<const void> owner, std::function<void(Route)> found,
                 std::function<void()> gaveUp = {});
  // An owner for trips that belong to no building: expires when another city is loaded.
  std::weak_ptr<const void> CityToken() const { return cityToken_; }
  int32_t Random(int32_t range) { return range > 0 ? random_.Next() % range : 0; }
  float GetDelay(float secondsPerTask);  // random, most often close to the given value
  int32_t OriginOf(int32_t tileIndex) const { return Board.GetOriginTile(TileCoordinates(tileIndex)).index; }
  // Tries the building's tiles, starting at a random one, until `serves` returns true.
  void TryFromEachTile(int32_t tileIndex, const std::function<bool(int32_t)>& serves);
  bool CarBlingEnabled = true;  // a tap takes the money out of a car
  game::HasGate HasGate;        // set by the view, which knows the walls; while empty, every building can be entered
  void Commit(std::shared_ptr<Transaction> action) const;  // not during a visit: the city is not the player's

 private:
  const std::unique_ptr<ITrafficSystem> traffic_;

 public:
  const CitySession& Session;
  GameboardModel& Board;
  RoutingSystem& Routing;
  const CitySimFast& Rates;
  game::Timeline Timeline;
  ITrafficSystem& Traffic = *traffic_;
  CityEarnings Earnings;
  game::Heroes Heroes;
  game::Taxis Taxis;
  game::Walkers Walkers;

 private:
  struct PendingTrip {
    int32_t origin;  // of the building that asked
    RouteBuilder builder;
    std::weak_ptr<const void> owner;
    std::function<void(Route)> found;
    std::function<void()> gaveUp;
  };
  bool tryToBuild(PendingTrip& trip);  // false while it has to wait
  void buildPendingTrips();
  bool comesFrom(const ITrafficEntity& entity, int32_t origin) const;  // a car of that building
  void step(float seconds);
  void searchDeliveryRoutes();

  SubtractiveRandom random_{3};
  std::vector<AgentPtr> agents_, removedAgents_;
  std::unordered_map<int32_t, std::shared_ptr<BuildingAction>> actions_;
  std::unordered_map<int32_t, int32_t> activeCars_, guests_;
  int32_t totalCars_ = 0;
  std::list<PendingTrip> pendingTrips_;
  base::HoldCounter paused_;
  bool addsUnseenTime_ = true;  // the next update adds time for the unseen part
  bool searchesRoutesEarly_ = false;
  std::shared_ptr<const void> cityToken_ = std::make_shared<int>();  // replaced by `Reset`
};

}  // namespace game
