// A small city drawn with letters, with all its systems and a player who can act in it:
//
//   District city({"H#S",
//                  ".#."});     // the first letter stands at (0, 0), the next one at (1, 0)
//
// '.' open land, '#' road, 'H' home, 'S' shop, 'P' park, 'F' factory, 'B' a building of two by two (its first corner).
#pragma once

#include "game/city/happiness/happiness_system.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/routing/routing_system.h"
#include "tests/game/data/definitions/content.h"
#include "tests/kit/device/device.h"
#include "tests/kit/scene/stage.h"

namespace kit {

class District : public game::BoardNeighbours, game::IEndpointCaller {
 public:
  using Map = std::vector<std::string>;
  explicit District(const Map& map, const std::function<void(game::ContentMaker&)>& more = {});

  static int32_t at(int32_t x, int32_t y) { return game::TileCoordinates::Index(x, y); }
  // Through an action, as in the game.
  void build(int32_t x, int32_t y, char letter);
  void Show() { board.Start(); }

  // ---- what the board finds around it ----
  game::ClientTransactionProcessor* TransactionProcessor() override { return &device.Processor(); }
  game::PlayerBlob* LocalBlob() override { return &device.Blob(); }
  engine::RoutineRef StartRoutine(engine::Routine routine) override { return host.start(std::move(routine)); }
  void OnLandInitialized() override { land.OnGameboardInitialized(); }
  void OnSubdivisionUnlocked(const std::string& id) override { land.OnSubdivisionUnlocked(id); }
  bool IsUnlocked(int32_t tile) override { return land.IsUnlocked(tile); }
  void ResetHappiness() override { happiness.Reset(); }
  void FloodHappiness(bool slice) override { happiness.FloodHappiness(slice); }
  void RecalculateTotalHappiness() override { happiness.RecalculateTotalHappiness(); }
  void ClearRoutes() override { routing.ClearRoutes(), ++RouteClears; }
  void RecalculateRates() override { ++RateRuns; }
  void OnEmptyTileFilled(game::TileCoordinates) override { ++FilledPlots; }
  void RaiseAudio(const char* sound) override { Sounds.emplace_back(sound); }
  void TrackCount(const game::GameCount& count) override { Counts.push_back(count); }
  void ShowDiscovery(const std::string& id) override { Discoveries.push_back(id); }

  int RouteClears = 0, RateRuns = 0, FilledPlots = 0;
  std::vector<std::string> Sounds, Discoveries;
  std::vector<game::GameCount> Counts;

  Stage stage;
  engine::SceneObject& host = engine::makeObject("session");
  game::ProtoDatabase db;
  Device device{*this, db, sdk::Pid(20000000001)};
  game::GameboardModel board{db, *this};
  game::RoutingSystem routing{db, board, *this};
  game::HappinessSystem happiness{db, board, *this};
  game::LandSubdivisionSystem land{db, board, *this};
  game::BuildModeModel plan{db, board, *this};

 private:
  base::Task<game::InitEndpointResponse> CallInitEndpointAsync(base::OptText) override;
  base::Task<game::BatchEndpointResponse> CallBatchEndpointAsync(game::BatchEndpointArgs) override;
  static std::string buildingOf(char letter);
};

}  // namespace kit
