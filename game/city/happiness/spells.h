// The two kinds of spells: a park's wave over the roads, and a factory's square of gloom.
#pragma once

#include "game/city/happiness/happiness_system.h"

namespace game {

class ParkSpell final : public HappinessSpell {
 public:
  using HappinessSpell::HappinessSpell;
  bool Update() override;
  int32_t GetEffectiveness() const override;
  base::OrderedMap<int32_t, int32_t> GetCoords() const override;
  bool Stands() const override;
  int32_t Reach() const override { return range_ + 3; }  // also of roads whose junctions it looks at
  TileCoordinates Park() const { return park_; }         // where the building begins, or began

 private:
  // Strength by tile. A negative one belongs to the wave that takes the happiness back after the park is gone.
  using Wave = base::OrderedMap<int32_t, int32_t>;
  void spread(int32_t tile, int32_t strength, int32_t own, TileCoordinates origin, bool growing, Wave& next);
  int32_t passedOn(int32_t strength, ZoneType from, TileCoordinates tile, TileCoordinates to, ZoneType into) const;
  bool report(const Wave& before) const;

  Wave wave_;
  int32_t range_ = 0;  // the last one the building had
  TileCoordinates park_ = source;
};

class FactorySpell final : public HappinessSpell {
 public:
  using HappinessSpell::HappinessSpell;
  bool Update() override;
  bool Stands() const override;
  int32_t Reach() const override { return 0; }  // only its own tile matters

 private:
  int32_t range_ = 0;
};

}  // namespace game
