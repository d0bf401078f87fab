#include "game/city/city_systems.h"

#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/traffic/city_sim.h"

namespace game {

CitySystems::CitySystems(const CitySession& session)
    : Session(session),
      GameboardModel(std::make_unique<game::GameboardModel>(Session)),
      BuildModeModel(std::make_unique<game::BuildModeModel>(Session, *GameboardModel)),
      RoutingSystem(std::make_unique<game::RoutingSystem>(Session, *GameboardModel)),
      HappinessSystem(std::make_unique<game::HappinessSystem>(Session, *GameboardModel)),
      LandSubdivisionSystem(std::make_unique<game::LandSubdivisionSystem>(Session, *GameboardModel)),
      CitySimFast(std::make_unique<game::CitySimFast>(Session, *GameboardModel, *RoutingSystem, *HappinessSystem)),
      CitySim(std::make_unique<game::CitySim>(Session, *GameboardModel, *RoutingSystem, *CitySimFast)) {
  game::GameboardModel& board = *GameboardModel;
  board.IsUnlocked = [this](int32_t tile) { return LandSubdivisionSystem->IsUnlocked(tile); };
  board.ActiveCars = [this](int32_t tile) { return CitySim->ActiveCars(tile); };
  following_ += board.Bound.on([this] { bound(); });
  following_ += board.RoadsChanged.on([this] { RoutingSystem->ClearRoutes(); });
  following_ += board.EconomyChanged.on([this] { economyChanged(); });
  following_ += board.TileReplaced.on([this] { HappinessSystem->FloodHappiness(true); });
  following_ += board.SubdivisionUnlocked.on(
      [this](const std::string& area) { LandSubdivisionSystem->OnSubdivisionUnlocked(area); });
  following_ += board.Banking.on([this] { CitySim->CollectAccumulatedGold(); });
  following_ += board.Replaced.on([this] { CitySim->Reset(); });
}

CitySystems::~CitySystems() = default;

// Another city is on show, which nobody has seen yet.
void CitySystems::bound() {
  LandSubdivisionSystem->OnGameboardInitialized();
  GameboardModel->BankGoldOffline();
  HappinessSystem->Reset();
  HappinessSystem->FloodHappiness(false);
  CitySimFast->Recalculate();
  GameboardModel->RecalculatePopulation();
  RoutingSystem->ClearRoutes();
}

// Something that earns, or leads to it, has changed.
void CitySystems::economyChanged() {
  CitySimFast->Recalculate();
  GameboardModel->RecalculatePopulation();
  HappinessSystem->RecalculateTotalHappiness();
}

void CitySystems::Update(float seconds) {
  CitySim->Update(seconds);
  CitySimFast->Update();
}

void CitySystems::OnResumed() {
  if (GameboardModel->City()) GameboardModel->BankGoldOffline();
}

}  // namespace game
