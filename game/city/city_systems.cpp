/*
 * Builds the systems of a city and connects them, so that a change on the board reaches routes,
 * happiness, cars and critters. The constructor creates the systems, gives the board its callbacks
 * and then subscribes to its events. From then on, binding a city resets the systems in a fixed
 * order, and replaced buildings restart their cars one by one. Update drives the simulation and
 * notes the time of the frame, which OnPaused needs to bank earnings.
 */
#include "game/city/city_systems.h"

#include "base/tasks/clock.h"
#include "game/city/agents/car_tap_reminder.h"
#include "game/city/agents/city_sim.h"
#include "game/city/complaints/complaint_system.h"
#include "game/city/contradictions.h"
#include "game/city/critters/critter_system.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/planning/offered_houses.h"
#include "game/city/planning/tool_box.h"
#include "game/city/projects/project_monitoring_system.h"
#include "sdk/tasks/logging/log.h"

namespace game {

// Members are created in the order of their declaration in the header, whatever the order here. As
// each constructor dereferences pointers made before it, a new system must be declared after those
// it receives.
CitySystems::CitySystems(const CitySession& session)
    : Session(session),
      GameboardModel(std::make_unique<game::GameboardModel>(Session)),
      BuildModeModel(std::make_unique<game::BuildModeModel>(Session, *GameboardModel)),
      RoutingSystem(std::make_unique<game::RoutingSystem>(Session, *GameboardModel)),
      HappinessSystem(std::make_unique<game::HappinessSystem>(Session, *GameboardModel)),
      LandSubdivisionSystem(std::make_unique<game::LandSubdivisionSystem>(Session, *GameboardModel)),
      OfferedHouses(std::make_unique<game::OfferedHouses>(Session, *GameboardModel, *LandSubdivisionSystem)),
      CitySimFast(std::make_unique<game::CitySimFast>(Session, *GameboardModel, *RoutingSystem, *HappinessSystem)),
      CitySim(std::make_unique<game::CitySim>(Session, *GameboardModel, *RoutingSystem, *CitySimFast)),
      CarTapReminder(std::make_unique<game::CarTapReminder>(*CitySim)),
      CritterSystem(std::make_unique<game::CritterSystem>(Session.ProtoDB, *GameboardModel)),
      ComplaintSystemHappiness(
          std::make_unique<game::ComplaintSystemHappiness>(Session, *GameboardModel, *HappinessSystem)),
      ComplaintSystemCrowded(
          std::make_unique<ComplaintSystemCars>(Session, *GameboardModel, *CitySimFast, CitySim->OnCrowded)),
      ComplaintSystemIsolated(
          std::make_unique<ComplaintSystemCars>(Session, *GameboardModel, *CitySimFast, CitySim->OnIsolated)),
      ProjectMonitoringSystem(std::make_unique<game::ProjectMonitoringSystem>(Session, *GameboardModel)),
      ToolBox(std::make_unique<game::ToolBox>(Session, *GameboardModel, *BuildModeModel)) {
  for (const std::string& fault : FindContradictions(Session.ProtoDB)) sdk::Log<CitySystems>::Warn("{0}", fault);
  // The board is created first, so it can reach later systems only through these callbacks. They
  // look up the system when called, and need this object to stay at its address.
  GameboardModel->IsUnlocked = [this](int32_t tileIndex) { return LandSubdivisionSystem->IsUnlocked(tileIndex); };
  GameboardModel->ActiveCars = [this](int32_t tileIndex) { return CitySim->ActiveCars(tileIndex); };
  GameboardModel->GhostTileList = [this] { return OfferedHouses->OfferedIds(); };
  followBoard();
}

// Defined here because the header only declares the systems' classes, and unique_ptr needs the
// complete types to delete them. The subscriptions are declared last and therefore destroyed
// first.
CitySystems::~CitySystems() = default;

// What each event of the board sets in motion, in this order.
void CitySystems::followBoard() {
  const auto on = [this](auto& event, auto handler) { subscriptions_ += event.on(std::move(handler)); };
  game::GameboardModel& board = *GameboardModel;

  on(board.TilesReset, [this] { CritterSystem->Clear(); });
  on(board.Bound, [this] { onBound(); });

  on(board.PlotFilled, [this](TileCoordinates tile) {
    RoutingSystem->Forget(tile.index);
    CritterSystem->OnEmptyTileFilled(tile);
  });
  on(board.ParkCounted, [this](TileCoordinates tile, bool isPark, bool isFilled) {
    CritterSystem->UpdateFilledParks(tile, isPark, isFilled);
  });
  on(board.BuildingReplaced, [this](TileCoordinates tile, const TileData* before, const TileData* now) {
    HappinessSystem->FloodHappiness(tile);
    replaceCars(tile, before, now);
  });
  on(board.RoadsChanged, [this] {
    // Old routes go first, or the early search could meet routes from before the change.
    RoutingSystem->ClearRoutes();
    CitySim->SearchRoutesEarly();
  });
  on(board.EconomyChanged, [this](BoardTiles::EconomyChange change) {
    if (change == BoardTiles::EconomyChange::Rates) CitySimFast->Recalculate();
  });

  // The event may name any tile of the building, but cars are kept under its first one. The flag
  // sends a car at once.
  on(board.OutingWanted, [this](TileCoordinates tile) { CitySim->Start(GameboardModel->GetOriginTile(tile), true); });
  on(board.Banking, [this] { CitySim->Earnings.CollectAccumulatedGold(); });
}

// Prepares the systems for another city before it is shown.
void CitySystems::onBound() {
  CitySim->Earnings.Reset();  // the last city's earnings must not be banked in this one
  LandSubdivisionSystem->OnGameboardInitialized();
  // Read before the offline banking, which may change it: the critters receive the time of the
  // banking before this one.
  const base::OffsetDate lastBankTime = GameboardModel->City()->LastBankTime.Value();
  GameboardModel->BankGoldOffline();
  // Happiness comes before the rates, as CitySimFast is built on the happiness system.
  HappinessSystem->Reset();
  HappinessSystem->FloodHappiness();
  CitySimFast->Recalculate();
  RoutingSystem->ClearRoutes();
  if (!GameboardModel->IsVisiting()) CitySimFast->ComputeJobsAtOnce();
  CitySim->Reset();
  // The cars were just reset, so there is no earlier building to clear. A null one also means that
  // no first car leaves at once.
  for (const auto& [tileIndex, tileData] : *GameboardModel->AllTiles())
    replaceCars(TileCoordinates(tileIndex), nullptr, &*tileData);
  CritterSystem->OnGameboardInitialized(lastBankTime);
}

// A building's first tile sends its cars. A building that was just finished sends the first car at once.
void CitySystems::replaceCars(TileCoordinates tile, const TileData* before, const TileData* now) {
  const auto sendsCars = [&](const TileData* data) {
    // The comparison relies on the order of ZoneType: FROSTING and all zones after it send cars.
    return data && data->Offset == TileReference::O && IsBuilt(*data) &&
           data->ZoneType(Session.ProtoDB) >= ZoneType::FROSTING;
  };
  if (sendsCars(before)) CitySim->Clear(tile);
  // A building site that becomes a finished building with the same Id sends a car at once. A
  // finished building put in place of another has its old cars cleared and starts without that
  // first car.
  if (sendsCars(now)) CitySim->Start(tile, before && !IsBuilt(*before) && before->Id == now->Id);
}

void CitySystems::Update(float seconds) {
  lastFrameAt_ = base::utcNow();
  CitySim->Update(seconds);
  CitySimFast->Update();
}

// A laptop reports its sleep only when it wakes up. Bank up to the last frame, as the hours since then are paid as
// offline earnings.
void CitySystems::OnPaused() {
  // Before the first frame there is no time to go by, so the current one is used.
  if (GameboardModel->City()) CitySim->Earnings.CollectAccumulatedGold(lastFrameAt_.value_or(base::utcNow()));
}

void CitySystems::OnResumed() {
  if (!GameboardModel->City()) return;
  // Offline earnings are settled first, because the check below for waiting earnings decides
  // whether the cars are resumed.
  GameboardModel->BankGoldOffline();
  if (!GameboardModel->IsVisiting()) GameboardModel->ContestResultsDue.raise();  // one may have ended meanwhile
  // Cars and people must not be where they were hours ago.
  if (GameboardModel->AreOfflineEarningsWaiting()) CitySim->Resume();
}

}  // namespace game
