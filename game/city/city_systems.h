// The current city and all systems that depend on it. Each system knows only those before it in the list below. The
// board, the first one, only raises events: `followBoard` in city_systems.cpp defines what each event sets in motion,
// and in which order. Systems that no other one needs, such as complaints, may also subscribe to the board themselves.
//
// Each member has the name of its class, as in `CityRoot`, so the types need `game::` here.
//
//   CitySystems systems({db, blob, object, &processor});
//   co_await systems.GameboardModel->Start();
//   systems.Update(seconds);  // each frame
#pragma once

#include <memory>
#include <optional>

#include "base/data/event.h"
#include "base/text/date.h"
#include "game/city/board/city_session.h"
#include "game/data/records/tile_coordinates.h"

namespace game {

class BuildModeModel;
class CarTapReminder;
class CitySim;
class CitySimFast;
class ComplaintSystemCars;
class ComplaintSystemHappiness;
class CritterSystem;
class GameboardModel;
class HappinessSystem;
class LandSubdivisionSystem;
class OfferedHouses;
class ProjectMonitoringSystem;
class RoutingSystem;
class TileData;
class ToolBox;

class CitySystems {
 public:
  explicit CitySystems(const CitySession& session);
  ~CitySystems();

  void Update(float seconds);  // call each frame
  void OnPaused();             // banks earnings so far, as the player has seen these coins
  void OnResumed();            // call when the game returns to the foreground; pays the offline earnings

  const CitySession Session;
  const std::unique_ptr<game::GameboardModel> GameboardModel;
  const std::unique_ptr<game::BuildModeModel> BuildModeModel;
  const std::unique_ptr<game::RoutingSystem> RoutingSystem;
  const std::unique_ptr<game::HappinessSystem> HappinessSystem;
  const std::unique_ptr<game::LandSubdivisionSystem> LandSubdivisionSystem;
  const std::unique_ptr<game::OfferedHouses> OfferedHouses;
  const std::unique_ptr<game::CitySimFast> CitySimFast;
  const std::unique_ptr<game::CitySim> CitySim;
  const std::unique_ptr<game::CarTapReminder> CarTapReminder;
  const std::unique_ptr<game::CritterSystem> CritterSystem;
  const std::unique_ptr<game::ComplaintSystemHappiness> ComplaintSystemHappiness;
  const std::unique_ptr<ComplaintSystemCars> ComplaintSystemCrowded, ComplaintSystemIsolated;
  const std::unique_ptr<game::ProjectMonitoringSystem> ProjectMonitoringSystem;
  const std::unique_ptr<game::ToolBox> ToolBox;

 private:
  void followBoard();
  void onBound();
  void replaceCars(TileCoordinates tile, const TileData* before, const TileData* now);
  std::optional<base::Date> lastFrameAt_;
  base::Subscriptions subscriptions_;
};

}  // namespace game
