// A building that the player is holding: where it can be placed, what it would merge with, and what putting it down
// there would do. It comes from the board, or is new; a new one can neither merge nor swap places. The city changes
// only when it is put down.
//
//   HeldBuilding held(db, board, plan, land, tile);
//   held.MoveTo(other);                               // at each move of the finger
//   if (held.PutDownOutcome() == HeldBuilding::Outcome::Merge) glow(held.MergeTargets());
//   held.PutDown(done);
#pragma once

#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/records/building.h"

namespace game {

class HeldBuilding {
 public:
  enum class Outcome : uint8_t { Nothing, Move, Swap, Merge };  // nothing: it does not fit, or the player cannot pay

  HeldBuilding(const IProtoDatabase& db, GameboardModel& board, BuildModeModel& plan, const LandSubdivisionSystem& land,
               TileCoordinates tile);
  // For a building from the store, or a gift.
  HeldBuilding(const IProtoDatabase& db, GameboardModel& board, BuildModeModel& plan, const LandSubdivisionSystem& land,
               TilePtr newBuilding, TileCoordinates origin);
  ~HeldBuilding();  // if not put down, it stays at its old place
  HeldBuilding(const HeldBuilding&) = delete;

  const TileData& Data() const { return *heldTile_; }
  bool IsNew() const { return isNew_; }
  TileCoordinates Origin() const { return origin_; }
  TileCoordinates Target() const { return targetTile_; }
  int32_t Width() const { return isTurned(rotation_) ? constructionData().X : constructionData().Z; }  // tiles along x
  int32_t Depth() const { return isTurned(rotation_) ? constructionData().Z : constructionData().X; }
  int32_t Rotation() const { return rotation_; }

  void MoveTo(TileCoordinates target);
  void Rotate();
  void Refresh();  // call when the player's coins change

  bool CanMerge() const { return MatchesAt(targetTile_); }
  bool MatchesAt(TileCoordinates tile) const;  // true if it could merge with the building there
  bool CanSwap() const;
  std::shared_ptr<TileData> SwappedBuilding() const;  // the building to swap with, as it would be placed at the origin
  bool IsFree(TileCoordinates tile) const;            // true if this part of the land may be covered
  bool Fits() const;                                  // true if all of it may be covered
  Outcome PutDownOutcome() const;
  std::vector<TilePtr> Replaced() const;  // each building that a new one would replace
  Refusal FindRefusal() const;

  // The first is the building under the held one, the last the held one itself. `UnaffordableMatches` lists matching
  // buildings that would join if the player had more coins.
  const std::vector<int32_t>& MergeTargets() const { return mergeTargets_; }
  const TileSet& UnaffordableMatches() const { return unaffordableMatches_; }
  int32_t MergeCost() const;
  int32_t PlacingCost() const;  // for a new building, minus the value of what it replaces
  bool NeedsRefresh(int32_t coins) const { return coins < coinsLowerLimit_ || coins >= coinsUpperLimit_; }

  // False if that does nothing here; it is then still held.
  bool PutDown(BuildModeModel::Done onDone);
  // The same without applying the plan, which the caller must do. Not for merges.
  void AddToPlan();

 private:
  static constexpr bool isTurned(int32_t rotation) { return rotation % 2 != 0; }
  const ProtoBuildingConstruction& constructionData() const;
  int32_t coins() const;
  int32_t costOfMerging(int32_t count) const;
  int32_t affordableCount();
  bool coversSameGround(const TileData& other) const;
  void findMergeTargets();

  const IProtoDatabase& db_;
  GameboardModel& board_;
  BuildModeModel& plan_;
  const LandSubdivisionSystem& land_;
  const bool isNew_ = false;
  const TileCoordinates origin_;
  const TilePtr heldTile_;
  TileCoordinates targetTile_;
  int32_t rotation_;
  std::vector<int32_t> mergeTargets_;
  TileSet unaffordableMatches_;
  int32_t coinsLowerLimit_ = 0, coinsUpperLimit_ = 0;
  bool isPutDown_ = false;
};

}  // namespace game
