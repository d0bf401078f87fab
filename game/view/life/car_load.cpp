/*
 * Fades the coins along with their car and sets the spark rate to match.
 */
#include "game/view/life/car_load.h"

#include "engine/draw/models_below.h"
#include "game/view/colors/material_mapper.h"

namespace game {

void CarLoad::Show(bool isTaken, float opacityOfCar) {
  isTaken_ = isTaken;
  const float before = fadeAmount_;
  // At full opacity, taken coins have a fade of 0.75; at half opacity 0.875, or 0.5 if not taken.
  fadeAmount_ = isTaken ? 1 - opacityOfCar * (1 - kFadeOnceTaken) : 1 - opacityOfCar;
  // Must follow both assignments above, which the rate depends on.
  if (sparkle) sparkle->rate = GetSparkleEmissionRate();
  if (!coins || fadeAmount_ == before) return;
  MaterialMapper& mapper = MaterialMapper::Instance();
  if (fadeAmount_ <= 0) return mapper.RestoreMaterials(*coins, MaterialMapType::FADE);
  // Swaps materials only when the fade leaves zero.
  if (before <= 0) mapper.RemapMaterials(*coins, MaterialMapType::FADE);
  engine::setValue(*coins, "_Fade", 1 - fadeAmount_);
}

}  // namespace game
