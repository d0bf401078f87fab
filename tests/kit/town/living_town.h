// A town of the game's own content, as players build them: streets in every third column and sixth row, and buildings
// beside them. It runs by itself; the clock moves with it.
//
//   LivingTown town(80);
//   town.live(3600);
//   town.collected("Coin");
#pragma once

#include "game/city/agents/city_sim.h"
#include "game/city/city_systems.h"
#include "game/city/happiness/happiness_system.h"
#include "game/city/routing/routing_system.h"
#include "tests/kit/device/device.h"
#include "tests/kit/scene/stage.h"

namespace kit {

class LivingTown : game::IEndpointCaller {
 public:
  enum class Won : uint8_t { Nothing, Everything };
  // `level`: of the highest buildings. With `Won::Everything` the player has all rewards of the quests, and every
  // hero; otherwise the town's earnings wait on its roofs.
  explicit LivingTown(int buildings, int level = 1, Won won = Won::Nothing);

  void live(double seconds, double frame = 0.25);
  void runUntilRatesAreKnown();
  void put(game::TileCoordinates tile, const std::string& building);
  int64_t collected(const std::string& item);  // including what waits for a tap

  Stage stage;
  game::ProtoDatabase db;
  engine::SceneObject& host = engine::makeObject("session");
  Device device{*this, db, sdk::Pid(20000000001), 1001};
  game::CitySystems systems;
  game::GameboardModel& board = *systems.GameboardModel;
  game::CitySim& sim = *systems.CitySim;
  game::CitySimFast& rates = *systems.CitySimFast;

 private:
  game::CitySession begin();
  double secondsSinceSync_ = 0;
  base::Task<game::InitEndpointResponse> CallInitEndpointAsync(base::OptText) override;
  base::Task<game::BatchEndpointResponse> CallBatchEndpointAsync(game::BatchEndpointArgs) override;
};

}  // namespace kit
