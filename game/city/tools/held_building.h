// A building in the player's hand: where it may stand, what it would merge with, and what letting go there means. It
// was lifted from the board, or is new to it: then it neither merges nor changes places. The city itself changes only
// when it is put down.
//
//   HeldBuilding held(db, board, plan, land, tile);
//   held.MoveTo(other);                               // at each move of the finger
//   if (held.WhatNow() == HeldBuilding::Drop::Merge) glow(held.MergeTargets());
//   held.PutDown(done);
#pragma once

#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/records/building.h"

namespace game {

class HeldBuilding {
 public:
  enum class Drop : uint8_t { Nothing, Move, Swap, Merge };  // nothing: it does not fit, or the player cannot pay
  // Too dear; locked or no land; something stands there; its twin is not finished; a lesson wants it elsewhere.
  enum class Obstacle : uint8_t { None, Coins, Land, Ground, Unfinished, Lesson };

  HeldBuilding(const IProtoDatabase& db, GameboardModel& board, BuildModeModel& plan, const LandSubdivisionSystem& land,
               TileCoordinates tile);
  // From the store, or a gift.
  HeldBuilding(const IProtoDatabase& db, GameboardModel& board, BuildModeModel& plan, const LandSubdivisionSystem& land,
               TilePtr fresh, TileCoordinates at);
  ~HeldBuilding();  // not put down: it stands where it was
  HeldBuilding(const HeldBuilding&) = delete;

  const TileData& Data() const { return *data_; }
  bool IsNew() const { return isNew_; }
  TileCoordinates Origin() const { return origin_; }
  TileCoordinates Target() const { return target_; }
  int32_t Width() const { return turned(rotation_) ? size().X : size().Z; }  // along x
  int32_t Depth() const { return turned(rotation_) ? size().Z : size().X; }
  int32_t Rotation() const { return rotation_; }

  void MoveTo(TileCoordinates target);
  void Rotate();
  void Refresh();  // the player has other means than before

  bool CanMerge() const;
  bool CanSwap() const;
  TilePtr Other() const;  // the one with which it would change places, as it would then stand at the origin
  bool IsFree(TileCoordinates tile) const;  // may this part of the land lie under it?
  bool Fits() const;                        // may all of it?
  Drop WhatNow() const;
  std::vector<TilePtr> Replaced() const;  // by a new one: what stands there and goes, each kind once
  Obstacle WhyNot() const;

  // The first one is the building under the held one, the last one the held one itself. Others of its kind that would
  // join, did the player have more coins, are apart.
  const std::vector<int32_t>& MergeTargets() const { return targets_; }
  const TileSet& CannotAfford() const { return cannotAfford_; }
  int32_t MergeCost() const;
  int32_t PlacingCost() const;  // of a new one; what it takes the place of counts, too
  // How many better ones they make; those after the plain ones are a gift.
  struct Results {
    int32_t all = 0, plain = 0;
  };
  static constexpr Results ResultsOf(int32_t count) {
    const int32_t fives = count / 5, pairs = count % 5 / 2;
    return {3 * fives + pairs, 2 * fives + pairs};
  }
  bool NeedsRefresh(int32_t coins) const { return coins < lowerLimit_ || coins >= upperLimit_; }

  // False, and it stays in the hand, when that means nothing.
  bool PutDown(BuildModeModel::Done done);
  // The same in two steps, but for merges: whoever calls applies the plan.
  void Plan();

  // Of so many buildings, those that can merge: fives, then pairs.
  static constexpr int32_t UsableSize(int32_t count) { return count / 5 * 5 + count % 5 / 2 * 2; }

 private:
  static constexpr bool turned(int32_t rotation) { return rotation % 2 != 0; }
  const ProtoBuildingConstruction& size() const;
  int32_t upgradeCost() const;
  int32_t coins() const;
  int32_t targetLimit();
  bool sameGround(const TileData& other) const;
  void findMergeTargets();

  const IProtoDatabase& db_;
  GameboardModel& board_;
  BuildModeModel& plan_;
  const LandSubdivisionSystem& land_;
  const bool isNew_ = false;
  const TileCoordinates origin_;
  const TilePtr data_;
  TileCoordinates target_;
  int32_t rotation_;
  std::vector<int32_t> targets_;
  TileSet cannotAfford_;
  int32_t lowerLimit_ = 0, upperLimit_ = 0;
  bool putDown_ = false;
};

}  // namespace game
