// The two kinds of influences: a park's effect spreads along the roads, a factory blights the square around it.
#pragma once

#include "game/city/happiness/happiness_system.h"

namespace game {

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
  void spread(int32_t tile, int32_t strength, int32_t atSource, TileCoordinates origin, bool growing, Wave& next);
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
