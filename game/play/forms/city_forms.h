// The promised API of the running city: begin/end pairs, routes by their two ends, and trips built stop by stop.
#pragma once

#include <cmath>
#include <glm/vec3.hpp>
#include <memory>
#include <string>
#include <vector>

#include "base/data/hold.h"
#include "game/city/agents/car.h"
#include "game/city/agents/city_sim.h"
#include "game/city/complaints/complaint_system.h"
#include "game/city/critters/critter.h"
#include "game/city/critters/critter_system.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/projects/project_monitoring_system.h"
#include "game/city/routing/road_mask.h"
#include "game/play/critters/park_offset.h"
#include "game/play/forms/shown_city.h"
#include "game/transactions/actions/unlock_land_subdivision.h"
#include "game/transactions/processor/detached.h"
#include "sdk/tasks/task.h"

namespace game::forms {

// Each call of `begin` needs a call of `end`; extra calls of `end` do nothing.
class Counted {
 public:
  void begin(base::Hold hold) { holds_.push_back(std::move(hold)); }
  void end() {
    if (!holds_.empty()) holds_.pop_back();
  }

 private:
  std::vector<base::Hold> holds_;
};

class GameboardModel : public ShownCity {
 public:
  explicit GameboardModel(game::GameboardModel& board) : board_(board) {}
  void PauseGoldAccumulation() { pauses_.begin(board_.PauseGoldAccumulation()); }
  void UnpauseGoldAccumulation() { pauses_.end(); }
  void FreezeInventory() { freezes_.begin(board_.FreezeInventory()); }
  void ThawInventory() { freezes_.end(); }

  void RestartBuilding(TileCoordinates tile) { board_.RestartBuilding(tile); }
  void ForceRecalculatePopulation() { board_.RecalculatePopulation(); }
  bool IsValidEmptyTile(TileCoordinates tile, const game::LandSubdivisionSystem& land) const {
    return board_.empty.contains(tile.index) && land.IsUnlocked(tile.index);
  }
  // The offset from a tile beside a road, entered from `from`, to the corner of a free area of this size.
  std::optional<TileCoordinates> IsValidEmptyArea(TileCoordinates tile, const game::LandSubdivisionSystem& land,
                                                  TileCoordinates from, int32_t sizeX, int32_t sizeZ) const;
  TileCoordinates focusPoint;
  int32_t CompareToFocusPoint(TileCoordinates a, TileCoordinates b) const;  // nearer tiles first
  base::OptText GetGhostTile(int32_t tile) const;                           // the building that is offered there
  bool HasGhostCupcakes() const { return board_.GhostTileList && !board_.GhostTileList().empty(); }

 private:
  game::GameboardModel& board_;
  Counted pauses_, freezes_;
};

struct LandSubdivisionSystem {
  // For one tile of locked land; the border shows where its area ends.
  static void ToggleInspectVisual(engine::SceneObject* land, bool turnOn);
  // `border`: four rows of four fields, set where the area ends. In build mode, land with a sign shows its border.
  static void SetupVisual(engine::SceneObject& land, const glm::mat4& border, const engine::Color& color,
                          bool isBuildMode, std::string_view subdivisionId);
  static void UpdateSigns(game::LandSubdivisionSystem& land) { land.OnGameboardInitialized(); }
  // The cheaper land first.
  static int32_t CompareSubdivisionsByUnlockCost(const ProtoSubdivision& x, const ProtoSubdivision& y) {
    return (x.UnlockAmount > y.UnlockAmount) - (x.UnlockAmount < y.UnlockAmount);
  }
  // `unlocked` runs even if the action is refused.
  static void UnlockSubdivision(ClientTransactionProcessor& processor, std::shared_ptr<UnlockLandSubdivision> action,
                                std::function<void()> unlocked = {}) {
    CommitDetached(&processor, std::move(action), std::move(unlocked));
  }
};

struct ProjectMonitoringSystem {
  game::ProjectMonitoringSystem& projects;
  void UpdateProjectState(const ProtoProjectSchedule& schedule, bool initialLoad) const {
    projects.UpdateProjectState(schedule.id, initialLoad);
  }
  void OnProjectFocused(const std::string& scheduleId) const {
    sdk::LogExceptions(projects.MarkProjectAsViewed(scheduleId));
  }
};

struct BuildModeModel : ShownPlan {
  explicit BuildModeModel(game::BuildModeModel& plan) : plan(plan), TargetBuilding{plan} {}
  game::BuildModeModel& plan;
  // The building that the player picks up next.
  struct BuildingFocusData {
    game::BuildModeModel& plan;
    bool HasData() const { return plan.TargetBuilding.has_value(); }
    void Set(TileCoordinates coord, TilePtr data, std::string effect = {}) const {
      plan.TargetBuilding = game::BuildModeModel::Focus{coord, std::move(data), std::move(effect)};
    }
    void Reset() const { plan.TargetBuilding.reset(); }
  } TargetBuilding;
  void ShowUpgradeVFX(TileCoordinates park) const { plan.Upgraded.raise(park); }
  TilePtr GetWithoutOffsets(int32_t index) const { return plan.GetInternal(index); }
  TilePtr Get(int32_t x, int32_t z) const { return plan.Get(TileCoordinates(x, z).index); }
  bool SnapMatchingBuildingCanAfford() const { return plan.DragSnappingRules().MatchingBuildingCanAfford; }
  bool SnapMatchingBuildingCannotAfford() const { return plan.DragSnappingRules().MatchingBuildingCannotAfford; }
  bool SnapNonMatchingBuilding() const { return plan.DragSnappingRules().NonMatchingBuilding; }
  bool SnapEmptyPlot() const { return plan.DragSnappingRules().EmptyPlot; }
};

struct RoutingSystem {
  game::RoutingSystem& ways;
  const BoardTiles& board;
  // Null if there is no route, or while its search is queued. Valid until a road changes.
  const RoutingCoord* FindRoute(int32_t start, int32_t stop) const;
  int32_t GetOriginTile(int32_t tile) const { return GetOriginTile(TileCoordinates(tile)).index; }
  TileCoordinates GetOriginTile(TileCoordinates tile) const { return board.GetOriginTile(tile); }
  int32_t GetRoadIndex(int32_t tile) const { return RoadMask(board, tile); }
};

// The roads along which a park's happiness spreads.
struct ParkSpell {
  const BoardTiles& board;
  int32_t GetRoadIndex(TileCoordinates tile) const { return RoadMask(board, tile.index); }
  bool CheckRoadRoad(TileCoordinates from, TileCoordinates to) const;  // false: two junctions are back to back
};

struct HappinessSystem {
  const game::HappinessSystem& happiness;
  void RecalculateTotalHappiness(const TileSet& homes) const { happiness.RecalculateTotalHappiness(homes); }
};

struct ComplaintSystemHappiness {
  game::ComplaintSystemHappiness& complaints;
  const IProtoDatabase& db;
  bool IsHappinessTarget(const TileData* tile) const;
  void HandleTileChanged(int32_t index, const TilePtr& /*tileData*/) const { complaints.HandleTileChanged(index); }
};

struct CritterSystem {
  game::CritterSystem& critters;
  TileCoordinates focusPoint = {};
  int32_t ZoopSort(TileCoordinates a, TileCoordinates b) const;  // empty parks first, then by distance
  void ClearAllParks() const { critters.ClearAllParks(); }
};

struct CitySimFast {
  const game::CitySimFast& rates;
  using JobData = game::CitySimFast::JobData;
  bool TryGetJobData(int32_t workerSource, JobData& jobData) const;  // false and an empty record if not known yet
  bool TryGetDeliveryData(int32_t workerSource, JobData& jobData) const { return TryGetJobData(workerSource, jobData); }
};

class CitySim {
 public:
  explicit CitySim(game::CitySim& sim) : sim_(sim) {}
  void Pause() { pauses_.begin(sim_.Pause()); }
  void Unpause() { pauses_.end(); }
  void SuspendTransactions() { suspended_.begin(sim_.Earnings.SuspendTransactions()); }
  void ResumeTransactions() { suspended_.end(); }

  void GrantCurrency(int32_t index, const std::string& currencyId, int32_t delta) {
    sim_.Earnings.Earn({index}, currencyId, static_cast<float>(delta));
  }
  void GrantCurrency(CollectCityCurrency::CollectReason reason, const std::string& currencyId, int32_t delta,
                     const CityEarnings::Each& callback = {}) {
    sim_.Earnings.Grant(reason, currencyId, delta, callback);
  }
  void GrantCurrencyInternal(CollectCityCurrency::CollectReason reason, const std::string& currencyId, int32_t delta) {
    sim_.Earnings.Grant(reason, currencyId, delta);
  }
  void ExpandLoot(CityEarnings::Payload& dict, const std::string& currencyId, float amount);
  void BankCurrencyInternal(int32_t index, const std::string& currencyId, int32_t delta) {
    sim_.Earnings.LeaveAtBuilding(TileCoordinates(index), currencyId, delta);
  }
  void CollectAccumulatedGold() { sim_.Earnings.CollectAccumulatedGold(); }
  static base::Task<> CollectCityCurrencyTask(TransactionPtr transaction, std::function<void()> callback = {});
  void SpawnPopulation(int32_t num, const glm::vec3& position) { sim_.Walkers.Spawn(num, position.x, position.z); }
  void ReturnPopulation(TileCoordinates coord, const CitizenData* citizen) {
    if (citizen) sim_.Walkers.OnArrived(coord, citizen->Level);
  }

 private:
  game::CitySim& sim_;
  Counted pauses_, suspended_;
};

// Collects the stops of a trip and sends a car or citizen there. Can be reused while an earlier trip is still being
// planned.
class RouteBuilder {
 public:
  void Initialize(game::CitySim& sim, int32_t coord);
  void AddWaypoint(int32_t index) { waypoints_.push_back(index); }
  bool HasWaypoints() const { return !waypoints_.empty(); }
  void FinalizeCar(Car::Purpose state, RoutingType type, float pauseSeconds);
  void FinalizeCitizen(std::shared_ptr<const CitizenData> citizen, RoutingType type, float pauseSeconds,
                       int32_t indexHint);
  void Kill() { life_ = std::make_shared<int>(); }  // cancels trips that have not started

 private:
  game::CitySim* sim_ = nullptr;
  int32_t home_ = 0;
  std::vector<int32_t> waypoints_;
  std::shared_ptr<const void> life_ = std::make_shared<int>();
};

inline void AddDrop(CityEarnings::Payload& payload, const std::string& itemId, int32_t amount) {
  payload.set(itemId, payload.valueOr(itemId, 0) + amount);
}

// ---- parks and balloons ----
struct ParkCollider : game::ParkCollider {
  static glm::vec3 GetRotatedValue(const glm::vec3& value, int32_t rotation) {
    return ParkOffset::RotatePoint(value, rotation);
  }
  glm::vec3 RotatedPosition(int32_t rotation) const { return GetRotatedValue(Position, rotation); }
  glm::vec3 RotatedDimensions(int32_t rotation) const { return GetRotatedValue(Dimensions, rotation); }
};
inline glm::vec3 GetInspectOffset(const ParkOffset& park, const CritterState& state) {
  return park.GetInspectOffset(state.CanFly(), state.ParkRotation);
}
inline float CubicEaseOut(float t, float b, float c, float d) { return c * (std::pow(t / d - 1, 3.0f) + 1) + b; }

}  // namespace game::forms
