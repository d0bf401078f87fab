/*
 * Builds the scene objects through which the board is seen, and tells the engine which asset and
 * component types the views use. The board is one root with a child for each view; all children
 * are made first and then connected to the same models. BoardLook, which showBoard loads, is among
 * the types registered here.
 */
#include "game/view/shown_board.h"

#include "base/error/error.h"
#include "engine/scene/assets.h"
#include "engine/scene/world.h"
#include "game/view/animation/types.h"
#include "game/view/color_palette.h"
#include "game/view/construction_state.h"
#include "game/view/faces_eye.h"

namespace game {

ShownBoard showBoard(const BoardModels& models, engine::SceneObject* parent) {
  const auto look = engine::load<BoardLook>("board/look");
  // Checked before the first object is made, so a failure leaves no half-built board in the scene.
  if (!look) throw base::NotFound("The content has no \"board/look\".");
  engine::SceneObject& root = engine::makeObject("Board", parent);
  ShownBoard shown{root,
                   engine::makeObject("Land", &root).add<GameboardViewEmpty>(),
                   engine::makeObject("City", &root).add<GameboardViewCity>(),
                   engine::makeObject("Plan", &root).add<GameboardViewBuild>(),
                   engine::makeObject("Merge", &root).add<GameboardViewMerge>(),
                   engine::makeObject("Ghosts", &root).add<GhostHouses>(),
                   engine::makeObject("Glow", &root).add<RoadGlow>()};
  // The plan keeps this function and with it a reference to the database, which must therefore
  // outlive the plan's use of it.
  models.plan.RandomPalette = [&db = models.db](ZoneType zone, int32_t subType) {
    return GetRandomPaletteByType(db, zone, subType);
  };
  shown.land.follow(models, look);
  shown.city.follow(models, look);
  shown.plan.follow(models, look);
  // This view follows the city's view instead of the look, so the city is connected before it.
  shown.merge.follow(models, shown.city);
  shown.ghosts.follow(models, look);
  shown.glow.follow(models, look);
  return shown;
}

void registerViewTypes() {
  registerAnimationTypes();
  engine::registerAsset<BuildingAsset>();
  engine::registerAsset<ConstructionAsset>();
  engine::registerAsset<BoardLook>();
  engine::registerAsset<BuildingColorPalette>();
  engine::registerComponent<FacesEye>();
  engine::registerComponent<ConstructionState>();
}

}  // namespace game
