/*
 * Shows the open plan on top of the saved city. Each change in the build-mode model asks for its
 * tile to be redrawn, and Set then replaces the tile's object with lawn, a street or a house in
 * the plan's material. New houses drop in with dust, and houses that the plan lets go of fold
 * flat. Set compares the stored tile data with the new data before overwriting it, so the order of
 * its steps matters.
 */
#include "game/view/board/gameboard_view_build.h"

#include "engine/draw/models_below.h"
#include "engine/scene/assets.h"
#include "engine/scene/layers.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "game/view/buildings/placement_animation.h"
#include "game/view/colors/ghost_material.h"
#include "game/view/tween/tween.h"

namespace game {

// The old subscriptions end first, so that a second call does not make one change redraw its tile
// twice.
void GameboardViewBuild::onInitialized() {
  planSubscriptions_.end();
  planSubscriptions_ +=
      systems().BuildModeModel->OnChanged.on(engine::safely([this](TileCoordinates tile, int32_t) { redraw(tile); }));
  planSubscriptions_ += systems().BuildModeModel->Demolish.on(engine::safely([this](TileCoordinates tile, bool isFree) {
    // An empty reference means no coins; the loop skips it just as it skips a missing effect.
    const auto coins = isFree ? engine::Ref<engine::SceneObject>() : engine::load<engine::SceneObject>("effects/coins");
    for (const auto& effect : {look().DemolishEffect, coins}) {
      if (!effect) continue;
      engine::SceneObject& burst = engine::copy(*effect, &object());
      burst.transform().setPosition(TileCentre(transform(), tile));
      burst.setLayers(engine::Layer::Overlay);
    }
  }));
}

// The dust gets the same parent as the house, so the local position can be copied. Set calls this
// before the lowering begins, while the house is still at its final place.
static void raiseDust(const engine::SceneObject& object) {
  engine::SceneObject* dust = engine::spawn("effects/landed", object.parent());
  if (!dust) return;
  dust->transform().setLocalPosition(object.transform().localPosition());
  dust->setLayers(engine::Layer::Overlay);
}

// A building that only the plan shows: not a street or open land, nor where a real one stands.
bool GameboardViewBuild::isPlannedHouse(TileCoordinates tile, const Data& tileView) const {
  if (!tileView.object || !tileView.data) return false;
  const ZoneType zone = tileView.data->ZoneType(systems().Session.ProtoDB);
  const TilePtr saved = systems().GameboardModel->Get(tile);
  // A saved tile that is empty or still a site does not count as standing.
  const bool isStanding = saved && saved->ZoneType(systems().Session.ProtoDB) != ZoneType::EMPTY && IsBuilt(*saved);
  return zone != ZoneType::EMPTY && zone != ZoneType::ROAD && zone != ZoneType::HOLE && !isStanding;
}

// A planned house folds flat when it is paid for or taken back.
static void foldAway(const engine::Ref<engine::SceneObject>& house) {
  constexpr float kSeconds = 0.12f;
  if (auto* animation = house->get<PlacementAnimation>()) animation->setEnabled(false);
  QTween::Instance().ScaleTo(house, {1.08f, 0.01f, 1.08f}, kSeconds, Ease::EaseInQuad);
  engine::destroyLater(house, kSeconds);
}

void GameboardViewBuild::Set(TileCoordinates tile, const TilePtr& data, Data& tileView, bool initialChange) {
  const bool isDrawn = isDrawnByPlan(tile);
  if (!isDrawn && !tileView.object) return;
  // Turning a planned house keeps its Id, so it is not new and does not drop again; a different Id
  // on the tile is new.
  const bool isNew = !initialChange && !(tileView.object && tileView.data && tileView.data->Id == data->Id);
  const ZoneType zone = data->ZoneType(systems().Session.ProtoDB);
  // This needs the former data, so it comes before clear and the assignment. Taking the object out
  // of tileView keeps clear from removing the house while it folds.
  if (!isDrawn && isPlannedHouse(tile, tileView)) foldAway(std::exchange(tileView.object, {}));
  clear(tileView);
  tileView.data = data;
  // A removed building leaves open land on all of its tiles.
  if (!isDrawn || (data->Offset != TileReference::O && zone != ZoneType::HOLE)) return;
  GameboardRandom random = systems().GameboardModel->GetRNG(*data);
  if (zone == ZoneType::HOLE) {
    tileView.object = tileModels().AddLawn(tile);  // plants grow there once the building has gone
  } else if (zone == ZoneType::ROAD) {
    tileView.object = tileModels().AddRoad(*systems().BuildModeModel, tile);
    if (tileView.object && systems().BuildModeModel->AnyChanges(tile))
      setValue(*tileView.object, "_Bare", 1.0f);  // white cardboard with pencilled lines
  } else if (zone != ZoneType::EMPTY) {
    tileView.object = tileModels().AddBuilding(tile, *data, random);
    if (tileView.object) showAsPlan(*tileView.object);
    if (!tileView.object || !isNew) return;
    constexpr float kDropHeight = 0.6f;  // height from which a newly planned house is lowered
    raiseDust(*tileView.object);
    AnimateLowering(tile, *tileView.object,
                    tileView.object->transform().localPosition() + glm::vec3(0, kDropHeight, 0));
    tileView.object->need<PlacementAnimation>().StartSmall();
  } else if (const TilePtr saved = systems().GameboardModel->Get(tile);
             saved && saved->ZoneType(systems().Session.ProtoDB) != ZoneType::EMPTY) {
    // The city view hides its own object on a planned tile, so lawn has to fill the gap.
    tileView.object = tileModels().AddLawn(tile);  // other open land is drawn by another layer
  }
}

void GameboardViewBuild::showAsPlan(engine::SceneObject& object) const {
  if (!look().PlanMaterial) return;
  MakeGhost(object, UnmarkedParts::Hide,
            [this](engine::MeshRenderer& part) { part.setMaterials({look().PlanMaterial->material()}); });
}

}  // namespace game
