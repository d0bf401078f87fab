/*
 * Draws land without buildings, either open with plants or locked as paper with sketches, borders
 * and signs, and flips it from one to the other when it is unlocked. Events from the land, the
 * plan, the roads and the offered houses lead to redraws, and Set decides what a tile shows. An
 * unlocked area is entered in flips_ first, which keeps it looking locked; StartFlips then gives
 * each tile its waiting time, and RealizeChanges moves the flips on every frame. Halfway through,
 * advanceFlip calls Set itself to swap paper for lawn. Signs are kept in signs_, apart from the
 * land, so they survive a redraw.
 */
#include "game/view/board/gameboard_view_empty.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>

#include "engine/draw/mesh_renderer.h"
#include "engine/draw/models_below.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "game/city/planning/offered_houses.h"
#include "game/data/records/city.h"
#include "game/shell/sound.h"
#include "game/view/board/gameboard_view_city.h"
#include "game/view/board/land_plants.h"
#include "game/view/board/land_sign.h"
#include "game/view/buildings/combined_scale.h"
#include "game/view/buildings/i_building_action.h"
#include "game/view/colors/material_mapper.h"
#include "game/view/colors/mesh_painter.h"
#include "game/view/tween/grow.h"

namespace game {

using engine::Ref;
using engine::SceneObject;

namespace {
constexpr float kSignFoldsSeconds = 0.32f;

// Scale of a sign while it disappears.
float foldingScale(float share) {
  // Shrinks a little, swells, then vanishes. The pieces meet without a jump: 1 falls to 0.84 at
  // share 0.3, rises to 1.14 at 0.6 and falls to 0 at 1. At 0.8, for example, it is 1.14 × 0.5 =
  // 0.57.
  if (share < 0.3f) return 1 - 0.16f * share / 0.3f;
  if (share < 0.6f) return 0.84f + 0.3f * (share - 0.3f) / 0.3f;
  return 1.14f * (1 - (share - 0.6f) / 0.4f);
}

void showBorder(engine::MeshRenderer& ground, bool isShown) {
  MaterialMapper& mapper = MaterialMapper::Instance();
  // A copy of the list is changed and set as a whole.
  auto materials = ground.materials();
  for (auto& material : materials)
    material = isShown ? mapper.RemapMaterial(material, MaterialMapType::SUBDIVISION_BORDER)
                       : mapper.RestoreMaterial(material, MaterialMapType::SUBDIVISION_BORDER);
  ground.setMaterials(std::move(materials));
}

// Visits the ground's mesh, without the plants.
template <class F>
void eachGround(const SceneObject& land, F&& visit) {
  const auto* ground = land.get<Ground>();
  if (ground && ground->GroundRenderer) visit(*ground->GroundRenderer);
}
}  // namespace

void GameboardViewEmpty::onInitialized() {
  landSubscriptions_.end();
  landSubscriptions_ += systems().LandSubdivisionSystem->SubdivisionUnlock.on(
      engine::safely([this](const std::string& id) { unlock(id); }));
  landSubscriptions_ +=
      systems().LandSubdivisionSystem->SubdivisionVisualRefresh.on(engine::safely([this](TileCoordinates tile) {
        // The old sign is forgotten first; otherwise spawnLocked would move it to the new land
        // instead of making a fresh one.
        signs_.erase(tile.index);
        redraw(tile);
      }));
  landSubscriptions_ += systems().LandSubdivisionSystem->SubdivisionVisualChange.on(
      engine::safely([this](const std::vector<ProtoTileCoordinate>& tiles, SubdivisionVisualUpdate update) {
        if (update != SubdivisionVisualUpdate::AddBorder) {
          for (const ProtoTileCoordinate& tile : tiles) enlargeSign(tile.ToTileCoordinates());
        } else if (isPlanning_) {
          showBorders(tiles, true);
        }
      }));
  landSubscriptions_ += systems().LandSubdivisionSystem->OnSubdivisionInspect.on(
      engine::safely([this](const std::vector<ProtoTileCoordinate>& tiles, bool isEntered) {
        // When an inspection ends, the border stays if the player is planning, but it is no longer
        // lit.
        showBorders(tiles, isEntered || isPlanning_, isEntered);
      }));
  landSubscriptions_ += systems().GameboardModel->OnGameboardInitialized.on(
      engine::safely([this] { finishFlips(Flips::All); }));  // for another city
  // Only noted here, because one street can raise this many times; RealizeChanges does the work.
  landSubscriptions_ += systems().GameboardModel->RoadsChanged.on(engine::safely([this] { haveRoadsChanged_ = true; }));
  landSubscriptions_ +=
      systems().OfferedHouses->Changed.on(engine::safely([this](TileCoordinates tile) { redraw(tile); }));
  landSubscriptions_ += systems().BuildModeModel->OnChanged.on(
      engine::safely([this](TileCoordinates tile, int32_t distance) { onPlanned(tile, distance); }));
  landSubscriptions_ +=
      systems().BuildModeModel->BuildMode.Changed.on(engine::safely([this] { onBuildModeChanged(); }));
  landSubscriptions_ += systems().BuildModeModel->IsBuildPanel.Changed.on(engine::safely([this] {
    if (systems().BuildModeModel->IsBuildPanel.Value()) FinishUnlocks();  // the player needs to see where to build
  }));
}

void GameboardViewEmpty::Set(TileCoordinates tile, const TilePtr& data, Data& tileView, bool initialChange) {
  // The former land outlives the whole method: its plants are still needed for the change, and its
  // sign may have to move to the new land. The hold below destroys it on each way out.
  const Ref<SceneObject> before = std::exchange(tileView.object, {});
  const base::Hold replaced([&before] { engine::destroy(before); });
  tileView.data = data;
  if (data->ZoneType(systems().Session.ProtoDB) != ZoneType::EMPTY) {
    if (before && !initialChange) ClearPlants(PlantsOn(*before), object());
    return;
  }
  GameboardRandom random = systems().GameboardModel->GetRNG(*data);
  // Newly unlocked land stays locked paper until its tile flips.
  const auto flipping = flips_.find(tile.index);
  // A flip that still waits has a negative time, so it counts as flipping here. From the swap on,
  // the tile is treated as open although its flip goes on.
  const bool isFlipping = flipping != flips_.end() && flipping->second.elapsedSeconds < look().TileUnlockTileSwapDelay;
  const bool isOpen = systems().LandSubdivisionSystem->IsUnlocked(tile.index) && !isFlipping;
  if (initialChange) signs_.erase(tile.index);  // it may belong to another city
  // Read before the land is spawned, so that a sign that was merely moved can be told from a new
  // one and is not started again.
  const SceneObject* formerSign = SignAt(tile);
  const bool isOffered = isOpen && systems().OfferedHouses->IsOffered(tile);  // no plants under the house
  tileView.object = !isOpen     ? spawnLocked(tile, random)
                    : isOffered ? tileModels().AddLawn(tile)
                                : tileModels().AddOpenLand(tile, random);
  if (!isOpen) {
    for (const SceneObject* locked : {tileView.object.get(), SignAt(tile)}) {
      if (auto* action = locked && locked != formerSign ? locked->get<IBuildingAction>() : nullptr)
        action->StartForGameboard();
    }
  }
  // The stored distance is 0 for locked land, so a former value above 0 tells that the tile was
  // open before.
  const int32_t distance = tileModels().DistanceFromBuildings(tile),
                formerDistance = std::exchange(shownDistances_[tile.index], isOpen ? distance : 0);
  // Old plants are matched only if the land was open before and still is, or locked before and
  // still is. On land that has just changed sides, all plants count as new. Flipping tiles are
  // left out because advanceFlip grows their plants itself.
  if (tileView.object && !initialChange && flipping == flips_.end())
    Replant((formerDistance > 0) == isOpen ? before.get() : nullptr, *tileView.object, object());
  passDistance(tileView, distance);
  if (tileView.object) tileView.object->setActive(isFree(tile));
}

// ---- unlocking land ----

static TileCoordinates signOf(const ProtoSubdivision& area) {
  // Without a coordinate for the sign the first tile is used, so the area must then have at least
  // one.
  return (area.SignCoordinate ? *area.SignCoordinate : area.Tiles.front()).ToTileCoordinates();
}

void GameboardViewEmpty::unlock(const std::string& subdivisionId) {
  const ProtoSubdivision* area = systems().LandSubdivisionSystem->GetSubdivision(std::string_view(subdivisionId));
  if (!area || area->Tiles.empty()) return;
  const TileCoordinates sign = signOf(*area);
  // A wait of a million seconds, about eleven days, so in practice the flip starts only when
  // StartFlips sets its real time.
  constexpr float kNotYet = -1e6f;
  for (const ProtoTileCoordinate& coordinate : area->Tiles) {
    const TileCoordinates tile = coordinate.ToTileCoordinates();
    const glm::vec2 away(tile.x - sign.x, tile.y - sign.y);
    const float distance = glm::length(away);
    // Direction from the sign, of length 1: a tile 3 and 4 steps away gets (0.6, 0.8). The sign's
    // own tile has no direction, and dividing by its distance of 0 must be avoided, so it gets a
    // fixed one.
    flips_[tile.index] = {kNotYet, distance > 0 ? away / distance : glm::vec2(0, 1), {}};
  }
  if (!waitsForAnnouncement(subdivisionId)) StartFlips(*area);
}

void GameboardViewEmpty::StartFlips(const ProtoSubdivision& area) {
  const TileCoordinates sign = signOf(area);
  // The pointers lead into flips_, so nothing may be added to or removed from it until the waiting
  // times are set.
  std::vector<std::pair<float, Flip*>> order;
  for (const ProtoTileCoordinate& coordinate : area.Tiles) {
    const TileCoordinates tile = coordinate.ToTileCoordinates();
    const auto found = flips_.find(tile.index);
    if (found == flips_.end()) continue;  // the player has built there meanwhile
    order.emplace_back(std::hypot(static_cast<float>(tile.x - sign.x), static_cast<float>(tile.y - sign.y)),
                       &found->second);
  }
  if (order.empty()) return;
  // Nearest to the sign first. Tiles at the same distance keep the order they have in the area.
  std::ranges::stable_sort(order, {}, &std::pair<float, Flip*>::first);
  float wait = look().TileUnlockTileFlipInitialDelay;
  for (const auto& [distance, flip] : order) {
    // Time starts below zero and the flip begins when it passes zero. With an initial delay of 0.5
    // and 0.1 between tiles, the first three start at -0.5, -0.6 and -0.7.
    flip->elapsedSeconds = -wait;
    wait += look().TileUnlockDelayBetweenTiles;
  }
  RaiseAudio({.id = "SubdivisionUnlock", .delaySeconds = 0.07f});
  RaiseAudio("Fireworks01");
  foldSign(sign);
}

SceneObject* GameboardViewEmpty::SignAt(TileCoordinates tile) const {
  const auto found = signs_.find(tile.index);
  // Null if no sign was noted here, or if it has since been destroyed together with its land.
  return found == signs_.end() ? nullptr : found->second.get();
}

void GameboardViewEmpty::enlargeSign(TileCoordinates tile) const {
  constexpr float kSeconds = 0.25f;
  const Ref<SceneObject> sign(SignAt(tile));
  if (!sign) return;
  // Ends at the scale that spawnLocked gives at once to a new sign of the closest area, so both
  // ways lead to the same size.
  QTween::Instance().Number(sign, 1, kNextSignScale, kSeconds, Ease::EaseOutBack, [sign](float now) {
    CombinedScale::Set(*sign, CombinedScale::Cause::Importance, glm::vec3(now));
  });
}

void GameboardViewEmpty::foldSign(TileCoordinates tile) {
  SceneObject* sign = SignAt(tile);
  if (!sign) return;
  if (look().DemolishEffect) {
    SceneObject& puffs = engine::copy(*look().DemolishEffect, &object());
    puffs.transform().setPosition(sign->transform().position());
  }
  sign->setParent(&object(), engine::Keep::World);  // its tile may flip before it has folded
  engine::destroyLater(sign, kSignFoldsSeconds);
  const Ref<SceneObject> folded(sign);
  QTween::Instance().Custom(folded, kSignFoldsSeconds, {}, [folded](float share) {  // a touch may still move it
    // Kept just above zero: at the end the curve gives 0, and the sign gets 0.001.
    CombinedScale::Set(*folded, CombinedScale::Cause::Growing, glm::vec3(std::max(0.001f, foldingScale(share))));
  });
}

void GameboardViewEmpty::finishFlips(Flips which) {
  // The map is emptied before the redraws, so Set no longer finds a flip for these tiles and shows
  // them as open right away.
  for (const auto& [tileIndex, flip] : std::exchange(flips_, {})) {
    if (which == Flips::Announced &&
        waitsForAnnouncement(systems().LandSubdivisionSystem->GetSubdivisionId(tileIndex).value_or(std::string()))) {
      // Still waits for its announcement, so it goes back with its time and direction unchanged.
      flips_.emplace(tileIndex, flip);
      continue;
    }
    endFlip(flip);
    redraw(TileCoordinates(tileIndex));
    // Locked neighbours draw a rim towards unlocked land, so they have to be drawn again as well.
    for (const TileCoordinates step : TileCoordinates::CardinalNeighbors) redraw(TileCoordinates(tileIndex) + step);
  }
}

void GameboardViewEmpty::RealizeChanges(bool) {
  if (std::exchange(haveRoadsChanged_, false)) redrawDrafts();  // once for a whole street
  const auto seconds = engine::frameSeconds();
  for (auto it = flips_.begin(); it != flips_.end();) {
    // The time before this frame lets advanceFlip notice which moments have just been passed.
    const float formerSeconds = it->second.elapsedSeconds;
    it->second.elapsedSeconds += seconds;
    const TileCoordinates tile(it->first);
    // A tile whose time has not come is kept without being touched.
    const bool goesOn = it->second.elapsedSeconds <= 0 || advanceFlip(tile, it->second, formerSeconds);
    if (!goesOn) endFlip(it->second);
    // The flip leaves the map before the neighbours are redrawn, and erase supplies the next valid
    // position.
    it = goesOn ? std::next(it) : flips_.erase(it);
    if (goesOn) continue;
    for (const TileCoordinates step : TileCoordinates::CardinalNeighbors) {  // the city now ends at these neighbours
      if (systems().GameboardModel->Get(tile + step) &&
          !systems().LandSubdivisionSystem->IsUnlocked((tile + step).index))
        redraw(tile + step);
    }
  }
}

void GameboardViewEmpty::beginFlip(TileCoordinates tile, const SceneObject& paper, Flip& flip) {
  RaiseAudio("TileFlip");
  FlipStarted.raise(tile);
  // The plug fills the hole that the lifted tile leaves, and the lawn is the underside seen while
  // it turns. Both stay in the flip until endFlip or the swap removes them.
  flip.plug = Ref<SceneObject>(tileModels().Add(look().HolePlugPrefab, TileCentre(tile), 0));
  flip.back = Ref<SceneObject>(tileModels().AddLawn(tile));
  // Sketched houses and trees fold flat before the lawn replaces them.
  for (SceneObject* plant : PlantsOn(paper)) {
    // The height shrinks to a hundredth by the moment of the swap, so nothing tall vanishes
    // suddenly.
    QTween::Instance().ScaleTo(Ref<SceneObject>(plant), plant->transform().localScale() * glm::vec3(1, 0.01f, 1),
                               look().TileUnlockTileSwapDelay, Ease::EaseInOutSine);
  }
}

// Flips a tile of cardboard, which has paper on one side and lawn on the other. The side that ends at the top is drawn
// as the back of the first one until half of the flip has passed. False when it has landed, or something was built on
// it.
bool GameboardViewEmpty::advanceFlip(TileCoordinates tile, Flip& flip, float formerSeconds) {
  const float swapSeconds = look().TileUnlockTileSwapDelay, landSeconds = look().TileUnlockTileFlipDuration;
  Data* tileView = tileViewAt(tile);
  // Something may have been built here since the flip began; the caller then cleans up and drops
  // the flip.
  if (!tileView || !tileView->object || !tileView->data ||
      tileView->data->ZoneType(systems().Session.ProtoDB) != ZoneType::EMPTY)
    return false;
  const glm::vec3 middle = TileCentre(tile);
  // True in one frame only, the first in which the time is above zero, since the caller holds back
  // earlier ones.
  if (formerSeconds <= 0) beginFlip(tile, *tileView->object, flip);
  // True only in the frame that passes the swap: with a swap at 0.2, going from 0.19 to 0.21 does
  // it. A long frame can begin and swap in one call, in this order.
  if (formerSeconds < swapSeconds && flip.elapsedSeconds >= swapSeconds) {
    // The paper moves from the tile to the back, and the lawn that was the back is destroyed. This
    // also leaves the tile empty, so Set cannot destroy the paper, which is still turning.
    engine::destroy(std::exchange(flip.back, std::exchange(tileView->object, {})));
    Set(tile, tileView->data, *tileView, false);
    // The plants get the rest of the flip to grow, so they are done when the tile lands.
    if (tileView->object) GrowPlants(*tileView->object, landSeconds - swapSeconds);
  }
  if (!tileView->object) return false;
  // The lower limit avoids dividing by zero if no duration is set.
  const float share = std::min(1.0f, flip.elapsedSeconds / std::max(landSeconds, 0.01f));
  // At a right angle to the direction, flat on the ground: away (0, 1) gives the x axis, and a
  // positive angle then tips the top towards +z.
  const glm::vec3 hinge(flip.away.y, 0, -flip.away.x);  // it tips away from the sign
  const glm::vec3 now = middle + glm::vec3(0, share < 1 ? look().TileUnlockYOffsetCurve.at(share) : 0, 0);
  const auto lean = [&](SceneObject& side, float angle) {
    side.transform().setLocalPosition(now);
    // At the end, height and rotation are set to exact rest values, whatever the curves end with.
    side.transform().setLocalRotation(share < 1 ? glm::angleAxis(glm::radians(angle), hinge) : glm::quat(1, 0, 0, 0));
  };
  const float angle = look().TileUnlockXRotationCurve.at(share);
  const bool hasSwapped = flip.elapsedSeconds >= swapSeconds;
  // The two sides are always half a turn apart. At an angle of 90 the paper is at 90 and the lawn
  // at -90, before the swap as well as after it, so changing their roles causes no jump.
  lean(*tileView->object, angle - (hasSwapped ? 180.0f : 0.0f));
  if (flip.back) lean(*flip.back, angle - (hasSwapped ? 0.0f : 180.0f));
  if (share >= 1) tileModels().Add(look().TileUnlockLandVfx, middle, 0);
  return share < 1;
}

// Leaves the tile's own object alone. After the swap, the back removed here is the old paper.
void GameboardViewEmpty::endFlip(const Flip& flip) {
  engine::destroy(flip.plug);
  engine::destroy(flip.back);
}

// ---- borders of the next land ----

// Divides the tile into 4 × 4 fields and marks those at the area's border. The first row is at +z, the first column at
// +x.
void GameboardViewEmpty::markBorder(SceneObject& land, TileCoordinates tile) const {
  // A neighbour counts as outside if it is not in this tile's own area, even if it is locked too.
  const base::OptText area = systems().LandSubdivisionSystem->GetSubdivisionId(tile.index);
  const auto ends = [&](int32_t x, int32_t y) {
    return !systems().LandSubdivisionSystem->IsCoordInSubdivision((tile + TileCoordinates(x, y)).index, area);
  };
  glm::mat4 fields(0);  // [column][row]
  // Each side that ends the area marks a whole row or column: if only the neighbour at +x is
  // outside, these are the four fields of column 0.
  for (int i = 0; i < 4; ++i) {
    if (ends(0, 1)) fields[i][0] = 1;
    if (ends(0, -1)) fields[i][3] = 1;
    if (ends(1, 0)) fields[0][i] = 1;
    if (ends(-1, 0)) fields[3][i] = 1;
  }
  // Corners are marked on their own as well, for a diagonal neighbour that is outside while both
  // sides next to it belong to the area.
  if (ends(1, 1)) fields[0][0] = 1;
  if (ends(1, -1)) fields[0][3] = 1;
  if (ends(-1, 1)) fields[3][0] = 1;
  if (ends(-1, -1)) fields[3][3] = 1;
  eachGround(land, [&](engine::MeshRenderer& ground) {
    engine::ValueBlock values;
    // Read first and then written back, so that the other values of the renderer, such as the
    // fade, are kept.
    ground.read(values);
    values.set(engine::propertyId("_Rows"), fields);
    ground.write(values);
    if (look().SubdivisionColor) SetMeshColor(ground, look().SubdivisionColor->GetFirstColor());
  });
}

// A border fades together with the grid of the tools, or as its area lights up.
void GameboardViewEmpty::showBorders(const std::vector<ProtoTileCoordinate>& tiles, bool areShown, bool lightsUp) {
  constexpr float kSeconds = 0.25f;
  static const engine::PropertyId kLit = engine::propertyId("_GridFade");
  for (const ProtoTileCoordinate& tile : tiles) {
    const Data* tileView = Find(tile.ToTileCoordinates());
    if (!tileView || !tileView->object || systems().LandSubdivisionSystem->IsUnlocked(tile.GetIndex())) continue;
    // One sequence per tile: a new fade replaces the one still running there, so quick changes do
    // not work against each other.
    Sequence& change = borderSequences_[tile.GetIndex()];
    change.Reset();
    eachGround(*tileView->object, [&](engine::MeshRenderer& ground) {
      // The border material must be in place before a fade begins, and when hiding it is taken off
      // only after the fade has ended.
      if (areShown) showBorder(ground, true);
      engine::ValueBlock values;
      ground.read(values);
      // Starts from the present value, so a fade that was interrupted at 0.6 goes on from 0.6.
      const float from = values.getFloat(kLit), to = lightsUp ? 1.0f : 0.0f;
      // When hiding, the tween runs even without a difference, because its end is what takes the
      // border material off.
      if (areShown && from == to) return;
      change.Number(
          Ref<SceneObject>(ground.object()), from, to, kSeconds, Ease::Linear,
          [&ground](float now) {
            engine::ValueBlock lit;
            ground.read(lit);
            lit.set(kLit, now);
            ground.write(lit);
          },
          0,
          [&ground, areShown] {
            if (!areShown) showBorder(ground, false);
          });
    });
  }
}

void GameboardViewEmpty::onBuildModeChanged() {
  const BuildModeType mode = systems().BuildModeModel->BuildMode.Value();
  const bool isPlanning = mode == BuildModeType::ROAD || mode == BuildModeType::ZONE || mode == BuildModeType::ERASE;
  // Going from one planning tool to another changes nothing, for example from ROAD to ZONE;
  // borders react only to entering or leaving planning.
  if (std::exchange(isPlanning_, isPlanning) == isPlanning) return;
  for (const ProtoSubdivision* area : systems().LandSubdivisionSystem->GetActiveSignSubdivisions())
    showBorders(area->Tiles, isPlanning);
}

void GameboardViewEmpty::passDistance(const Data& tileView, int32_t distance) {
  if (auto* land = tileView.object ? tileView.object->get<ICityDistanceDisplay>() : nullptr)
    land->SetCityProximityNumber(distance);
}

bool GameboardViewEmpty::isFree(TileCoordinates tile) const {
  const TilePtr planned = systems().BuildModeModel->Get(tile);
  return !planned || planned->ZoneType(systems().Session.ProtoDB) == ZoneType::EMPTY;
}

// Hides land that is planned to be built on until the plan ends. Its plants shrink away, and grow again after that.
void GameboardViewEmpty::onPlanned(TileCoordinates tile, int32_t distanceFromChange) {
  const Data* tileView = Find(tile);
  if (!tileView || !tileView->object) return;
  if (distanceFromChange != 0) {  // the number of trees depends on neighbours, including planned ones
    // The stored value is 0 for locked land, which is therefore not redrawn. Open land is redrawn
    // only if its distance has really changed, and otherwise is just told the number.
    const int32_t before = shownDistances_[tile.index], distance = tileModels().DistanceFromBuildings(tile);
    if (before > 0 && before != distance) redraw(tile);
    return passDistance(*tileView, distance);
  }
  const bool isFreeLand = isFree(tile);
  // Whether the object is active already tells if the tile counted as free, so a change from one
  // planned building to another stops here.
  if (tileView->object->activeSelf() == isFreeLand) return;
  if (isFreeLand) {
    redraw(tile);
  } else {
    // Done while the land is still active, because hiding it first would hide the plants with it.
    ClearPlants(PlantsOn(*tileView->object), object());
  }
  tileView->object->setActive(isFreeLand);
}

// ---- locked land ----

void GameboardViewEmpty::redrawDrafts() {
  // A street alters the sketches of few tiles, so each is computed again and compared with the one
  // on show. Redrawing overwrites an entry that exists already, so the loop is not disturbed.
  for (const auto& [tileIndex, draft] : drafts_) {
    if (!systems().LandSubdivisionSystem->IsUnlocked(tileIndex) &&
        draft != DraftLand(systems(), TileCoordinates(tileIndex)))
      redraw(TileCoordinates(tileIndex));
  }
}

// Shows the cardboard's thickness at the city's edge.
void GameboardViewEmpty::drawRim(SceneObject& land, TileCoordinates tile) const {
  if (!look().Rim) return;
  for (size_t side = 0; side < TileCoordinates::CardinalNeighbors.size(); ++side) {
    const TileCoordinates neighbour = tile + TileCoordinates::CardinalNeighbors[side];
    // Rims depend on neighbours being unlocked, which is why the end of a flip redraws the locked
    // tiles around it.
    if (!systems().GameboardModel->Get(neighbour) || !systems().LandSubdivisionSystem->IsUnlocked(neighbour.index))
      continue;
    SceneObject& rim = engine::copy(*look().Rim, &land, engine::Attach::Fresh);
    // The index of the side sets the angle, so side 2 is turned by 180 degrees. The order of
    // CardinalNeighbors must therefore go round in quarter turns.
    rim.transform().setLocalEuler({0, 90.0f * static_cast<float>(side), 0});
  }
}

SceneObject* GameboardViewEmpty::spawnLocked(TileCoordinates tile, GameboardRandom& random) {
  const ProtoSubdivision* area = systems().LandSubdivisionSystem->GetSubdivision(tile.index);
  // A tile without an area, or whose area names no asset, gets the general locked look.
  const std::string& assetPath =
      area && !area->BuildingAssetPath.empty() ? area->BuildingAssetPath : look().EmptyLocked;
  SceneObject* land =
      tileModels().Add(BuildingAsset::GetBuildingAsset(assetPath).Find(random).Prefab, TileCentre(tile), 0);
  if (!land) return nullptr;
  markBorder(*land, tile);
  // Outside planning the list is empty, so no border is put on.
  const auto next = isPlanning_ ? systems().LandSubdivisionSystem->GetActiveSignSubdivisions()
                                : std::vector<const ProtoSubdivision*>();
  if (area && std::ranges::find(next, area) != next.end())
    eachGround(*land, [](engine::MeshRenderer& ground) { showBorder(ground, true); });
  drawRim(*land, tile);
  // Remembered so that redrawDrafts can later tell whether the streets have changed the sketch.
  const LandDraft draft = drafts_[tile.index] = DraftLand(systems(), tile);
  DrawDraft(*land, draft, systems().GameboardModel->GetRNG(tile.index), look());
  if (!systems().LandSubdivisionSystem->IsActiveSign(tile.index)) {
    // Wild plants grow only where nothing is sketched.
    if (draft == LandDraft()) tileModels().PlantWild(*land, tile, look().WildLocked, random);
    return land;
  }
  if (SceneObject* sign = SignAt(tile)) {  // the sign stays, even if the land below it is drawn again
    // Keeps its local position, so it stands at the same spot on the new land. It must move now,
    // because Set destroys the former land, its old parent, on return.
    sign->setParent(land, engine::Keep::Local);
    sign->setLayers(land->layer());
    return land;
  }
  SceneObject* sign = AddLandSign(*land, area, look());
  if (sign && systems().LandSubdivisionSystem->IsClosestUnlock(tile.index))
    CombinedScale::Set(*sign, CombinedScale::Cause::Importance, glm::vec3(kNextSignScale));
  // May be an empty reference if no sign could be made; SignAt then returns null and the next
  // redraw tries again.
  signs_[tile.index] = Ref<SceneObject>(sign);
  return land;
}

}  // namespace game
