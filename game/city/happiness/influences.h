// The effects of parks and factories on other tiles: a park's spreads along the roads, a factory blights the square
// around it.
#pragma once

#include <functional>

#include "game/city/board/board_tiles.h"

namespace game {

// The effect of one source tile on others.
class HappinessInfluence {
 public:
  // Called for each tile that the effect has reached or left.
  using Report = std::function<void(int32_t tileIndex, bool isReached)>;
  HappinessInfluence(TileCoordinates source, const IProtoDatabase& db, const BoardTiles& board, Report report)
      : source(source), db_(db), board_(board), report_(std::move(report)) {}
  virtual ~HappinessInfluence() = default;

  virtual bool Update() = 0;                              // runs one step; false if nothing has changed
  virtual int32_t GetEffectiveness() const { return 0; }  // how many homes it reaches
  virtual base::OrderedMap<int32_t, int32_t> GetCoords() const { return {}; }  // strength by tile
  virtual bool SourceExists() const = 0;                                       // true while the source exists
  virtual int32_t Reach() const = 0;                                           // tiles to each side
  // If true, remove the influence after the next `Update` that changes nothing.
  bool IsObsolete() const { return isObsolete_; }

  const TileCoordinates source;

 protected:
  int32_t rangeOfBuilding() const;  // negative for a factory; 0 if there is no building

  const IProtoDatabase& db_;
  const BoardTiles& board_;
  const Report report_;
  bool isObsolete_ = false;
};

class ParkInfluence final : public HappinessInfluence {
 public:
  using HappinessInfluence::HappinessInfluence;
  bool Update() override;
  int32_t GetEffectiveness() const override;
  base::OrderedMap<int32_t, int32_t> GetCoords() const override;
  bool SourceExists() const override;
  int32_t Reach() const override { return range_ + 3; }  // includes the junctions that it checks
  TileCoordinates Park() const { return park_; }         // the building's first tile, even after its removal

 private:
  // Strength by tile. Negative values belong to the wave that removes the effect of a demolished park.
  using Wave = base::OrderedMap<int32_t, int32_t>;
  void spread(int32_t tileIndex, int32_t strength, int32_t atSource, TileCoordinates origin, bool isGrowing,
              Wave& next);
  int32_t strengthAfterStep(int32_t strength, ZoneType fromZone, TileCoordinates from, TileCoordinates to,
                            ZoneType toZone) const;
  bool reportChanges(const Wave& before) const;

  Wave wave_;
  int32_t range_ = 0;  // kept after the building is gone
  TileCoordinates park_ = source;
};

class FactoryInfluence final : public HappinessInfluence {
 public:
  using HappinessInfluence::HappinessInfluence;
  bool Update() override;
  bool SourceExists() const override;
  int32_t Reach() const override { return 0; }  // depends only on its own tile

 private:
  int32_t range_ = 0;
};

}  // namespace game
