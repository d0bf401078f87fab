/*
 * Builds the object tree that shows a city, with one child object for each view component, and
 * connects the components to the systems and to each other. All of them are created before any is
 * initialized, so that they can be handed to one another. `ShowBoard` also gives the build mode
 * model two functions for palettes, which replace those of an earlier board.
 */
#include "game/view/board/shown_board.h"

#include "base/error/error.h"
#include "engine/scene/assets.h"
#include "engine/scene/world.h"
#include "game/view/board/inspected_land.h"
#include "game/view/colors/mesh_painter.h"

namespace game {

void ShownBoard::ShowEffect(std::string_view path, const glm::vec3& position, const glm::vec3& size) const {
  // The effect is placed relative to the root of the board and ends with it.
  engine::SceneObject* effect = engine::spawn(path, &root);
  if (!effect) return;
  effect->transform().setLocalPosition(position);
  effect->transform().setLocalScale(size);
}

ShownBoard ShowBoard(const CitySystems& systems, engine::SceneObject* parent) {
  const auto look = engine::load<BoardLook>("board/look");
  // Thrown before any object is made, so a failure leaves nothing behind in the scene.
  if (!look) throw base::NotFound("The content has no \"board/look\".");
  engine::SceneObject& root = engine::makeObject("Board", parent);
  ShownBoard shown{root,
                   engine::makeObject("Land", &root).add<GameboardViewEmpty>(),
                   engine::makeObject("City", &root).add<GameboardViewCity>(),
                   engine::makeObject("Plan", &root).add<GameboardViewBuild>(),
                   engine::makeObject("Merge", &root).add<GameboardViewMerge>(),
                   engine::makeObject("OfferedHouses", &root).add<ShownOffers>(),
                   engine::makeObject("Glow", &root).add<RoadGlow>(),
                   engine::makeObject("Sights", &root).add<StreetSights>()};
  systems.BuildModeModel->RandomPalette = [&db = systems.Session.ProtoDB](ZoneType zone, int32_t subType) {
    return GetRandomPaletteByType(db, zone, subType);
  };
  // The model keeps this function, perhaps for longer than the view exists. It therefore holds a
  // reference that it can test, and answers false without a building or a painter.
  systems.BuildModeModel->IsDefaultPalette = [&db = systems.Session.ProtoDB,
                                              buildings = engine::Ref<GameboardViewCity>(&shown.buildings)](
                                                 TileCoordinates tile, const std::string& palette) {
    const engine::SceneObject* object = buildings ? buildings->GetBuilding(tile) : nullptr;
    const auto* painter = object ? object->get<MeshPainter>() : nullptr;
    // The first test keeps two null palettes from counting as equal.
    return painter && painter->DefaultPalette() && painter->DefaultPalette() == GetPaletteByProtoId(db, palette);
  };
  shown.land.Initialize(systems, look);
  shown.buildings.Initialize(systems, look);
  shown.plan.Initialize(systems, look);
  shown.merge.Initialize(systems, shown.buildings);
  shown.offers.Initialize(systems, look);
  shown.glow.Initialize(systems, look);
  shown.sights.Initialize(systems, look);
  shown.buildings.ShowSights(shown.sights);
  shown.plan.ShowSights(shown.sights);
  // Not a member of `ShownBoard`, but it still ends with the root.
  engine::makeObject("InspectedLand", &root).add<InspectedLand>().Initialize(*systems.LandSubdivisionSystem, look);
  return shown;
}

}  // namespace game
