// The living city: buildings send cars as often as the rates say, heroes wander, trucks bring people, and all of them
// earn. It runs in steps of a sixtieth of a second, whatever the frame takes, and has no view of its own.
//
// building_action.h decides when a building sends a car, and where; route_builder.h finds the way; agent.h is who then
// goes. heroes.h and taxis.h send those that belong to no building, walkers.h the people from the trucks.
#pragma once

#include <list>

#include "game/city/agents/car.h"
#include "game/city/agents/earnings.h"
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

  void Update(float seconds);  // each frame
  // While somebody holds this, nobody moves.
  [[nodiscard]] base::Hold Pause() { return paused_.take(); }
  void Resume() { first_ = true; }  // the city has lived on for a while that nobody saw
  void Reset();                     // another city

  // ---- buildings ----
  // It begins to send cars; after a tap the first one goes at once.
  void Start(TileCoordinates building, bool tapped);
  void Clear(TileCoordinates building);      // it is gone
  void AskForWays() { askForWays_ = true; }  // the roads have changed: whoever delivers will want to know them soon
  // A trip is being planned from here, or waits for a free way.
  bool AnyWaiting(int32_t building) const;
  base::Event<int32_t> OnCrowded, OnIsolated;  // its people find no room, or no place to go

  // ---- who is on the way ----
  const std::vector<AgentPtr>& Agents() const { return agents_; }
  // Of any tile of a building: somebody who comes from there.
  AgentPtr FindAgentByHomeCoord(int32_t tile) const;
  static TileCoordinates TileUnder(const Agent& agent);
  base::Event<Agent&> OnAgentCreated, OnAgentGone;
  void AddAgent(AgentPtr agent);

  // ---- how many ----
  int32_t ActiveCars(int32_t building) const;
  int32_t TotalCars() const { return totalCars_; }
  bool BuildingHasCar(int32_t building) const;  // one more that could leave
  void UseCar(int32_t building);
  void ReturnCar(int32_t building);
  int32_t Guests(int32_t building) const;  // on their way there, or inside
  void UseWaypoint(int32_t building);
  void ReturnWaypoint(int32_t building);
  void UseTaxi() { Taxis.Use(); }
  void ReturnTaxi() { Taxis.Return(); }
  void TaxiGaveUp() { Taxis.GaveUp(); }

  // ---- for those who act in it ----
  // A trip from here to some of these tiles and back. `owner`: once it is gone, so is the wish. One of the two answers
  // comes, at once or in a later frame.
  void BuildTrip(RouteBuilder::Wish wish, std::weak_ptr<const void> owner, std::function<void(Route)> found,
                 std::function<void()> gaveUp = {});
  void SendCar(Car::Purpose purpose, Route route, bool hurries = false);  // somebody wants to see it leave
  std::weak_ptr<const void> Life() const { return life_; }                // of the city on show
  int32_t Random(int32_t range) { return range > 0 ? random_.Next() % range : 0; }
  float GetDelay(float secondsPerTask);  // around that, in a bell
  int32_t OriginOf(int32_t tile) const { return Board.GetOriginTile(TileCoordinates(tile)).index; }
  // Tries the tiles of a building, from any of them on, until one serves.
  void TryFromEachTile(int32_t building, const std::function<bool(int32_t tile)>& serves);
  const IProtoDatabase& DB() const { return Session.ProtoDB; }
  bool CarBlingEnabled = true;                             // a tap takes the money out of a car
  void Commit(std::shared_ptr<Transaction> action) const;  // not while visiting: the host's city is not ours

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
  struct Build {
    RouteBuilder builder;
    std::weak_ptr<const void> owner;
    std::function<void(Route)> found;
    std::function<void()> gaveUp;
  };
  bool step(Build& build);  // false while it has to wait
  void buildTrips();
  bool comesFrom(const ITrafficEntity& entity, int32_t origin) const;  // a car of that building
  void step(float seconds);
  void askForWays();

  SubtractiveRandom random_{3};
  std::vector<AgentPtr> agents_, gone_;
  std::unordered_map<int32_t, std::shared_ptr<BuildingAction>> actions_;
  std::unordered_map<int32_t, int32_t> activeCars_, waypoints_;
  int32_t totalCars_ = 0;
  std::list<Build> builds_;
  base::HoldCounter paused_;
  bool first_ = true;  // the next update makes up for the time before
  bool askForWays_ = false;
  std::shared_ptr<const void> life_ = std::make_shared<int>();
};

}  // namespace game
