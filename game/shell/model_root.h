// One session of play: the player's save with its files, the city on show with the systems that follow it, and the
// regular talk with the game server. It stands in the scene for as long as it lives:
//
//   ModelRoot root(definitions, packages, object, folder);
//   const auto checking = root.PerformStartupBlobCheckAsync();   // then the board shows the player's city
//
// synchronisation.cpp holds the start of the save and the regular talk with the server.
#pragma once

#include "base/tasks/clock.h"
#include "engine/scene/object.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/traffic/city_sim.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/schedule/scheduler.h"
#include "game/shell/client_packages.h"
#include "game/transactions/remote/service_client_endpoint_caller.h"
#include "game/transactions/saving/flushed_copy.h"

namespace game {

class ModelRoot final : BoardNeighbours {
 public:
  // The folder holds the player's files. `host` runs the routines of the systems and outlives this.
  ModelRoot(ProtoDatabase& protoDB, ClientPackages& packages, engine::SceneObject& host, const std::string& folder);
  ~ModelRoot() override;

  ProtoDatabase& ProtoDB;
  PlayerBlob Blob;
  bool IsFirstLoad = false;  // this start has made a new player

 private:
  // Before everything that uses them.
  ClientPackages& packages_;
  engine::SceneObject& host_;
  const std::shared_ptr<const IPatcher> patcher_;
  ProtoExpressionBaseEvalContext expressions_;
  TransactionContext context_;
  const std::shared_ptr<FlushedCopy> flushed_;
  PlayerSave save_;
  ServiceClientEndpointCaller server_;

 public:
  ClientTransactionProcessor Processor;
  StopwatchScheduler RealtimeScheduler{true};
  game::GameboardModel GameboardModel;
  game::BuildModeModel BuildModeModel;
  game::RoutingSystem RoutingSystem;
  game::HappinessSystem HappinessSystem;
  game::LandSubdivisionSystem LandSubdivisionSystem;
  game::CitySimFast CitySimFast;
  game::CitySim CitySim;

  // Loads the save, mends it or begins a new one, and shows its city. While a damaged save can be read neither here nor
  // from the server, it asks again every few seconds: nothing is thrown away.
  base::Task<> PerformStartupBlobCheckAsync();
  base::Event<> SaveUnreadable;  // each time it has failed
  void Update(float seconds);    // each frame
  // The game leaves the front, and may never come back; or it does, and the city has earned meanwhile.
  void OnPaused(bool paused);

  BoardNeighbours& Surroundings() { return *this; }  // for tools that work on the board

  base::Event<const char*> AudioRaised;   // a sound event of the game
  base::Event<float, float> LookAtAsked;  // a place of the board that the player should see

 private:
  // ---- what the board finds around it ----
  ClientTransactionProcessor* TransactionProcessor() override { return &Processor; }
  sdk::IStorageService* Storage() override { return &packages_.Storage(); }
  PlayerBlob* LocalBlob() override { return &Blob; }
  sdk::Pid LocalPlayer() override { return packages_.Pid.Value(); }
  engine::RoutineRef StartRoutine(engine::Routine routine) override { return host_.start(std::move(routine)); }
  void OnLandInitialized() override { LandSubdivisionSystem.OnGameboardInitialized(); }
  void OnSubdivisionUnlocked(const std::string& id) override { LandSubdivisionSystem.OnSubdivisionUnlocked(id); }
  bool IsUnlocked(int32_t tile) override { return LandSubdivisionSystem.IsUnlocked(tile); }
  void ResetHappiness() override { HappinessSystem.Reset(); }
  void FloodHappiness(bool slice) override { HappinessSystem.FloodHappiness(slice); }
  void RecalculateTotalHappiness() override { HappinessSystem.RecalculateTotalHappiness(); }
  int32_t GetHappiness(TileCoordinates tile) override { return HappinessSystem.GetHappiness(tile.index); }
  int32_t GetParkEffectiveness(TileCoordinates tile) override { return HappinessSystem.GetParkEffectiveness(tile); }
  void ResetSimulation() override { CitySim.Reset(); }
  int32_t ActiveCars(int32_t tile) override { return CitySim.ActiveCars(tile); }
  void CollectAccumulatedGold() override { CitySim.CollectAccumulatedGold(); }
  void RecalculateRates() override { CitySimFast.Recalculate(); }
  void ClearRoutes() override { RoutingSystem.ClearRoutes(); }
  void RaiseAudio(const char* sound) override { AudioRaised.raise(sound); }
  // No screen presents them yet, so they go straight to the bank.
  void ShowOfflineEarnings(const std::string& cityId) override {
    GameboardModel.CollectBankAction(cityId, base::OffsetDate::utc(base::utcNow()));
  }
  void LookAt(float x, float z) override { LookAtAsked.raise(x, z); }

  void applyVariants();
  base::Task<> newPlayer(bool freshBlobsOnly);
  base::Task<> onLoggedIn();
  base::Task<> scheduledSync();
  base::Task<> scheduledPull();
  void schedulePull(const PullResult* last);
  void checkForMissingBlobsDeadlock(const SyncResult& result);

  base::Subscription variants_, loggedIn_;
  base::Life life_;
};

}  // namespace game
