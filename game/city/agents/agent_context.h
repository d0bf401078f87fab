// What agents know of the simulation: who else is out in the city, how many cars each building has sent, how many
// guests each place expects, and the planner of their trips.
#pragma once

#include "game/city/agents/earnings.h"
#include "game/city/agents/gated_way.h"
#include "game/city/agents/taxi_fleet.h"
#include "game/city/agents/trip_planner.h"
#include "game/city/traffic/traffic_system.h"

namespace game {

class AgentContext {
 public:
  using AgentPtr = std::shared_ptr<Agent>;

  AgentContext(const CitySession& session, GameboardModel& board, RoutingSystem& routing,
               std::unique_ptr<ITrafficSystem> traffic)
      : Session(session),
        Board(board),
        Traffic(*traffic),
        Trips(session.ProtoDB, board, routing),
        Earnings(session, board, [this](int32_t range) { return Random(range); }),
        traffic_(std::move(traffic)) {}

  const CitySession& Session;
  GameboardModel& Board;
  ITrafficSystem& Traffic;
  TripPlanner Trips;
  CityEarnings Earnings;
  TaxiFleet Taxis;
  GateCheck HasGate;  // set by the view, which knows the walls; while empty, every building can be entered

  const std::vector<AgentPtr>& Agents() const { return agents_; }
  void AddAgent(AgentPtr agent);
  base::Event<Agent&> OnAgentCreated, OnAgentGone;

  // ---- counts; except for `BuildingHasCar`, give the building's first tile ----
  int32_t ActiveCars(int32_t tileIndex) const { return activeCars_.valueOr(tileIndex, 0); }
  int32_t TotalCars() const { return totalCars_; }
  bool BuildingHasCar(int32_t tileIndex) const;  // has a car left to send
  void UseCar(int32_t tileIndex);
  void ReturnCar(int32_t tileIndex);
  int32_t Guests(int32_t tileIndex) const { return guests_.valueOr(tileIndex, 0); }  // on their way there, or inside
  void UseWaypoint(int32_t tileIndex) { ++guests_[tileIndex]; }  // adds one to its `Guests`, who sets out for it
  void ReturnWaypoint(int32_t tileIndex);                        // takes one away again, who has left it or gave up
  void UseTaxi() { Taxis.OnSetOut(); }
  void ReturnTaxi() { Taxis.OnArrived(); }
  void TaxiGaveUp() { Taxis.OnGaveUp(); }

  int32_t Random(int32_t range) { return Trips.Random(range); }
  float GetDelay(float secondsPerTask) { return Trips.GetDelay(secondsPerTask); }
  int32_t OriginOf(int32_t tileIndex) const { return Board.GetOriginTile(TileCoordinates(tileIndex)).index; }
  void Commit(std::shared_ptr<Transaction> action) const;  // not during a visit: the city is not the player's

 protected:
  void forgetAgents();  // for another city
  void forgetCarsOf(int32_t tileIndex) { activeCars_.remove(tileIndex); }

  std::vector<AgentPtr> agents_;

 private:
  const std::unique_ptr<ITrafficSystem> traffic_;
  base::OrderedMap<int32_t, int32_t> activeCars_, guests_;
  int32_t totalCars_ = 0;
};

}  // namespace game
