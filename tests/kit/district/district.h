// A small city drawn with letters, with all its systems and a player who can act in it:
//
//   District city({"H#S",
//                  ".#."});     // the first letter is at (0, 0), the next one at (1, 0)
//
// '.' open land, '#' road, 'H' home, 'S' shop, 'P' park, 'F' factory, 'B' a building of two by two (its first corner).
#pragma once

#include "game/city/agents/city_sim.h"
#include "game/city/city_systems.h"
#include "game/city/happiness/happiness_system.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/routing/routing_system.h"
#include "game/shell/statistics.h"
#include "tests/kit/content_maker.h"
#include "tests/kit/device/device.h"
#include "tests/kit/scene/stage.h"

namespace kit {

class District : game::IEndpointCaller {
 public:
  using Map = std::vector<std::string>;
  explicit District(const Map& map, const std::function<void(game::ContentMaker&)>& addContent = {});

  static int32_t at(int32_t x, int32_t y) { return game::TileCoordinates::Index(x, y); }
  // By an action, as in the game.
  void build(int32_t x, int32_t y, char letter);
  // Makes the board read the save again, after a test has edited it.
  void reloadBoard() { board.Start().value(); }

  // ---- what it has reported ----
  int routeClears = 0, rateRuns = 0, filledPlots = 0;
  std::vector<game::CountStat> counts;

  Stage stage;
  engine::SceneObject& host = engine::makeObject("session");
  game::ProtoDatabase db;
  Device device{*this, db, sdk::Pid(20000000001)};
  game::CitySystems systems;
  game::GameboardModel& board = *systems.GameboardModel;
  game::BuildModeModel& plan = *systems.BuildModeModel;
  game::RoutingSystem& routing = *systems.RoutingSystem;
  game::HappinessSystem& happiness = *systems.HappinessSystem;
  game::LandSubdivisionSystem& land = *systems.LandSubdivisionSystem;
  game::CitySimFast& rates = *systems.CitySimFast;
  game::CitySim& sim = *systems.CitySim;

 private:
  base::Subscriptions subscriptions_;
  base::Task<game::InitEndpointResponse> CallInitEndpointAsync(base::OptText) override;
  base::Task<game::BatchEndpointResponse> CallBatchEndpointAsync(game::BatchEndpointArgs) override;
  // Creates the content and starts the device with it.
  game::CitySession begin(const std::function<void(game::ContentMaker&)>& addContent);
  static std::string buildingOf(char letter);
};

}  // namespace kit
