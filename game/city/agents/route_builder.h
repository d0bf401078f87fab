// Plans a trip: from home to some targets, preferring near ones, and back. Waits while the routes it needs are still
// being searched.
#pragma once

#include "game/city/routing/routing_system.h"
#include "game/city/traffic/route.h"
#include "game/data/records/building.h"

namespace game {

class RouteBuilder {
 public:
  struct Request {
    int32_t home = 0;
    std::vector<int32_t> targets;  // may contain a target more than once
    RoutingType type = RoutingType::ENTER;
    float pauseSeconds = 0;  // at each target; negative: no stop
  };
  enum class State : uint8_t { Waiting, Finished, NoWay };
  using Random = std::function<int32_t(int32_t range)>;

  explicit RouteBuilder(Request request) : request_(std::move(request)), current_(request_.home) {}

  State Build(RoutingSystem& routing, const Random& random);
  game::Route Route;

 private:
  void append(const std::vector<TileCoordinates>& leg);

  Request request_;
  int32_t current_;
};

}  // namespace game
