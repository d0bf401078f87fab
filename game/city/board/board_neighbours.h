// What surrounds the board: the systems that follow it, and the parts of the shell that it tells. The board works with
// none of them; the session puts its systems in place of the defaults.
#pragma once

#include <functional>
#include <string>

#include "engine/scene/routine.h"
#include "game/data/records/tile_coordinates.h"
#include "game/transactions/processor/client_transaction_processor.h"

namespace game {

// One count for the statistics, with what it belongs to.
struct GameCount {
  std::string Counter, Kingdom, Phylum, Class, Family, Genus;
  int32_t Value = 0;
};

class BoardNeighbours {
 public:
  virtual ~BoardNeighbours() = default;

  // ---- the player ----
  virtual ClientTransactionProcessor* TransactionProcessor() { return nullptr; }
  virtual sdk::IStorageService* Storage() { return nullptr; }
  virtual PlayerBlob* LocalBlob() { return nullptr; }
  virtual sdk::Pid LocalPlayer() { return {}; }
  // Runs over the coming frames, for as long as the session lives.
  virtual engine::RoutineRef StartRoutine(engine::Routine routine) = 0;

  // ---- critters ----
  virtual void ClearAllCritters() {}  // with what is known of the parks
  virtual void OnEmptyTileFilled(TileCoordinates) {}
  virtual void UpdateFilledParks(TileCoordinates, bool /*isPark*/, bool /*isFilled*/) {}
  virtual void OnCrittersReturn(const base::OffsetDate& /*lastBankTime*/) {}

  // ---- land, happiness, roads ----
  virtual void OnLandInitialized() {}
  virtual void OnSubdivisionUnlocked(const std::string& /*subdivisionId*/) {}
  virtual bool IsUnlocked(int32_t /*tile*/) { return true; }
  virtual void ResetHappiness() {}
  virtual void FloodHappiness(bool /*slice*/) {}
  virtual void RecalculateTotalHappiness() {}
  virtual int32_t GetHappiness(TileCoordinates) { return 0; }
  virtual int32_t GetParkEffectiveness(TileCoordinates) { return 0; }
  virtual void ClearRoutes() {}

  // ---- the city that earns ----
  virtual void RecalculateRates() {}
  virtual void ResetSimulation() {}
  virtual void StartBuilding(TileCoordinates) {}  // as if it had been tapped
  virtual int32_t ActiveCars(int32_t /*tile*/) { return 0; }
  virtual void CollectAccumulatedGold() {}

  // ---- the shell ----
  virtual void TrackCount(const GameCount&) {}
  virtual void RaiseAudio(const char* /*soundEvent*/) {}
  virtual void LookAt(float /*x*/, float /*z*/) {}
  virtual void ShowVisit(sdk::Pid /*host*/, const std::string& /*cityId*/, const std::string& /*minigame*/) {}
  virtual void ShowContestResults() {}
  virtual void ShowOfflineEarnings(const std::string& /*cityId*/) {}
  virtual void ShowDiscovery(const std::string& /*buildingId*/) {}
  virtual void ShowDiscoveryFlyoff(TileCoordinates, const std::string& /*buildingId*/) {}
  virtual void ShowUpgrade(TileCoordinates) {}
  virtual base::Task<> TellScoreChange() { return base::finished(); }  // to the player's friends
};

}  // namespace game
