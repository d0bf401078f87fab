// When agents set out, and where to: what building_action.h, heroes.h, taxi_fleet.h and walkers.h need to send them. A
// trip leads from home to some targets, preferring near ones, and back.
#pragma once

#include <list>

#include "game/city/routing/routing_system.h"
#include "game/city/traffic/route.h"
#include "game/data/records/building.h"
#include "game/data/save/subtractive_random.h"
#include "game/data/schedule/timeline.h"

namespace game {

class BoardTiles;

class TripPlanner {
 public:
  struct Request {
    int32_t home = 0;
    std::vector<int32_t> targets;  // may contain a target more than once
    RoutingType type = RoutingType::ENTER;
    float pauseSeconds = 0;  // at each target; negative: no stop
  };

  TripPlanner(const IProtoDatabase& db, const BoardTiles& board, RoutingSystem& routing)
      : Routing(routing), db_(db), board_(board) {}

  // Plans a trip, which may have to wait for a search for routes. Dropped if `owner` expires; otherwise calls `found`
  // or `gaveUp`, at once or in a later frame.
  void BuildTrip(Request request, std::weak_ptr<const void> owner, std::function<void(Route)> found,
                 std::function<void()> gaveUp = {});
  // An owner for trips that belong to no building: expires when another city is loaded.
  std::weak_ptr<const void> CityToken() const { return cityToken_; }
  // Tries the building's tiles, starting at a random one, until `serves` returns true.
  void TryFromEachTile(int32_t tileIndex, const std::function<bool(int32_t)>& serves);
  int32_t Random(int32_t range) { return range > 0 ? random_.Next() % range : 0; }
  float GetDelay(float secondsPerTask);  // random, most often close to the given value

  void BuildPendingTrips();  // call each frame
  bool IsPlanningFrom(int32_t origin) const;
  void Reset();  // for another city

  RoutingSystem& Routing;
  game::Timeline Timeline;

 private:
  struct PendingTrip {
    int32_t origin;  // of the building that asked
    Request request;
    std::weak_ptr<const void> owner;
    std::function<void(Route)> found;
    std::function<void()> gaveUp;
    int32_t current = request.home;  // where the next leg begins
    game::Route route = {};
  };
  enum class State : uint8_t { Waiting, Finished, NoWay };
  State addLegs(PendingTrip& trip);
  bool tryToBuild(PendingTrip& trip);  // false while it has to wait

  const IProtoDatabase& db_;
  const BoardTiles& board_;
  SubtractiveRandom random_{3};
  std::list<PendingTrip> pendingTrips_;
  std::shared_ptr<const void> cityToken_ = std::make_shared<int>();  // replaced by `Reset`
};

}  // namespace game
