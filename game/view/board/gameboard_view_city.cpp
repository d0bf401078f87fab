/*
 * Turns saved tiles into roads, sites and finished buildings, and animates the step from one to
 * the next. Set first tries to change the object in place and otherwise replaces it; it also
 * leaves flags and counts that RealizeChanges turns into sounds and then resets. RealizeChanges
 * ends by unwrapping sites whose time is up, and a tap reaches the same unwrapSite through
 * HandlePop. That method shows the finished building before the save is updated, and has the site
 * redrawn if the save does not follow. Objects covered by the plan are hidden, not removed.
 */
#include "game/view/board/gameboard_view_city.h"

#include <algorithm>
#include <cmath>

#include "base/data/per_run.h"
#include "base/data/random.h"
#include "base/tasks/clock.h"
#include "engine/draw/camera.h"
#include "engine/draw/models_below.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "game/city/planning/sites.h"
#include "game/data/records/building.h"
#include "game/data/save/player_blob.h"
#include "game/shell/sound.h"
#include "game/transactions/actions/buildings.h"
#include "game/view/animation/accents.h"
#include "game/view/board/construction_state.h"
#include "game/view/buildings/combined_scale.h"
#include "game/view/buildings/i_building_action.h"
#include "game/view/buildings/placement_animation.h"
#include "game/view/buildings/roof_height.h"
#include "game/view/colors/mesh_painter.h"
#include "game/view/tween/tween.h"

namespace game {

using engine::SceneObject;

// Seconds.
static constexpr float kBetweenStreetsSeconds = 0.04f, kStreetPaintingSeconds = 0.35f;
static constexpr double kHousePaintingSeconds = 0.8;
// A finished site is squashed and then sinks, so it is gone after 0.1 + 0.12 = 0.22 seconds.
static constexpr float kSiteRisesSeconds = 0.3f, kSiteSquashSeconds = 0.1f, kSiteSinksSeconds = 0.12f;
static constexpr double kRetrySeconds = 30;  // after the server or save has refused a building

// Returns whatever object the tile has, so it can also be a road or a site. A building on several
// tiles has its object on the tile with offset O; the others give null.
SceneObject* GameboardViewCity::GetBuilding(TileCoordinates tile) const {
  const Data* tileView = Find(tile);
  return tileView && tileView->object ? &*tileView->object : nullptr;
}

// Updates a building whose rotation, palette or animal has changed, without replacing it.
bool GameboardViewCity::changeInPlace(TileCoordinates tile, const TilePtr& data, Data& tileView) {
  const TileData* before = tileView.data.get();
  // Anything that decides which model stands here forces a new object. The construction time is
  // among it, so a site is replaced once its building is done. Zones that come before FROSTING in
  // the enum are always replaced.
  if (!before || !tileView.object || before->Id != data->Id || before->Seed != data->Seed ||
      before->ConstructionTime != data->ConstructionTime || before->Offset != data->Offset ||
      data->ZoneType(systems().Session.ProtoDB) < ZoneType::FROSTING)
    return false;
  if (before->Rotation != data->Rotation) {
    const ProtoBuilding& building = data->Building(systems().Session.ProtoDB);
    // The centre of the footprint is computed from the rotation too, so a turn has to set the
    // position as well as the angle.
    tileView.object->transform().setLocalPosition(FootprintCentre(tile, building, data->Rotation));
    tileView.object->transform().setLocalEuler({0, YawOf(data->Rotation), 0});
  }
  if (before->PaletteId != data->PaletteId) {
    const auto palette = GetPaletteByProtoId(systems().Session.ProtoDB, data->PaletteId.value_or(""));
    // A turn may already have been applied here. That does no harm, because false makes Set build
    // the object anew from the new data.
    if (!palette) return false;
    PaintModel(*tileView.object, palette);
  }
  if (!automaticSites_.contains(tile.index)) tileModels().DecorateHome(*tileView.object, *data);
  // Compared before the assignment below, which may free the data that `before` points to.
  const bool isOtherAnimal = before->CritterId.value_or("") != data->CritterId.value_or("");
  tileView.data = data;
  if (isOtherAnimal) AnimalChanged.raise(tile, data->CritterId.value_or(""));
  return true;
}

void GameboardViewCity::onInitialized() {
  planSubscription_ = systems().BuildModeModel->OnChanged.on(
      engine::safely([this](TileCoordinates tile, int32_t) { updateVisibility(tile); }));
}

// Hiding the object keeps it ready, so it comes back as it was when the plan no longer draws this
// tile.
void GameboardViewCity::updateVisibility(TileCoordinates tile) const {
  if (const Data* tileView = Find(tile); tileView && tileView->object)
    tileView->object->setActive(!isDrawnByPlan(tile));
}

// A new street starts in pencil and then gets its colours.
static void paintStreet(engine::SceneObject& road, float delay) {
  // Holds a reference that can become empty, since the street may be removed while its painting is
  // still waiting or running.
  const auto setBareness = [street = engine::Ref<engine::SceneObject>(&road)](float value) {
    if (street) setValue(*street, "_Bare", value);
  };
  // Set at once, because the tween starts only after the delay and the street would be seen in
  // full colour until then.
  setBareness(1);
  QTween::Instance().Number(engine::Ref<engine::SceneObject>(&road), 1, 0, kStreetPaintingSeconds, Ease::Linear,
                            setBareness, delay);
}

// Animates a new building, then its details one after the other. Details that show the mood have timings of their own.
static void springUp(engine::SceneObject& object, float delay = 0) {
  constexpr float kDetailsSeconds = 1;
  PlacementAnimation::Begin(object, {.delaySeconds = delay});
  const auto* spawner = object.get<AccentSpawner>();
  if (!spawner) return;
  AccentSpawner::Pieces details;
  object.each<AccentPiece>(
      [&](AccentPiece& piece) {
        // Mood details are recognised by the name of a component type, so renaming
        // HappinessSettings would bring them into this sequence.
        const auto tellsMood = [](const auto& part) { return part->type().name == "HappinessSettings"; };
        if (!std::ranges::any_of(piece.object().components(), tellsMood)) details.push_back(&piece);
      },
      engine::Search::All);
  // Hidden until their turn, so that they do not stand in the air while the building is still
  // growing.
  for (AccentPiece* piece : details) piece->object().setActive(false);
  AccentSpawner::SpawnAccents(details, kDetailsSeconds, {.delaySeconds = spawner->InitialDelay, .isActiveAfter = true});
}

// Lets a new site rise from the ground with its workers and bricks, independently of the parts that are built later.
static void rise(engine::SceneObject& site) {
  constexpr float kFirstHeight = 0.05f;
  const auto resize = [site = engine::Ref<engine::SceneObject>(&site)](float height) {
    if (site) CombinedScale::Set(*site, CombinedScale::Cause::Growing, {1, height, 1});
  };
  // The first height is set right away, or the site would flash up in full size before the tween's
  // first step.
  resize(kFirstHeight);
  QTween::Instance().Number(engine::Ref<engine::SceneObject>(&site), kFirstHeight, 1, kSiteRisesSeconds,
                            Ease::EaseOutBack, resize);
}

// Lets a building sink into the ground while the one that replaces it grows out of it.
static void sink(const engine::Ref<engine::SceneObject>& old, float delay = 0) {
  // The caller must have taken the object out of its tile data, because it is destroyed at the end
  // of the animation.
  constexpr float kLastHeight = 0.02f;
  if (!old) return;
  // The target is relative to the present scale, so an object scaled to 1.5 keeps that width and
  // ends at a height of 0.03.
  const glm::vec3 size = old->transform().localScale();
  QTween::Instance().ScaleTo(old, size * glm::vec3(1, kLastHeight, 1), kSiteSinksSeconds, Ease::EaseInQuad, delay);
  engine::destroyLater(old, delay + kSiteSinksSeconds);
}

// Squashes a finished site before it sinks.
static void squash(const engine::Ref<engine::SceneObject>& site) {
  constexpr float kSquashedSiteHeight = 0.72f, kSquashedSiteWidth = 1.08f;
  if (!site) return;
  const glm::vec3 size = site->transform().localScale();
  QTween::Instance().ScaleTo(site, size * glm::vec3(kSquashedSiteWidth, kSquashedSiteHeight, kSquashedSiteWidth),
                             kSiteSquashSeconds, Ease::EaseOutQuad);
  // Set up in the same call as the squash, so sink still reads the size from before it: the site
  // ends at 0.02 of its full height, not of the squashed one.
  sink(site, kSiteSquashSeconds);
}

// The effect becomes a child of the building, so the height of the roof is enough to place it. A
// missing effect is allowed.
static void burstFromRoof(SceneObject& object, const engine::Ref<SceneObject>& effect) {
  if (!effect) return;
  SceneObject& burst = engine::copy(*effect, &object, engine::Attach::Fresh);
  burst.transform().setLocalPosition({0, HeightOfRoof(object), 0});
}

// Dust around the base, and an effect on the roof.
static void celebrate(SceneObject& merged, const BoardLook& look) {
  if (look.DemolishEffect) engine::copy(*look.DemolishEffect, &merged, engine::Attach::Fresh);
  burstFromRoof(merged, look.MergeEffect);
}

// With initialChange the tile is only filled: no street painting, rising or merge effects, and no
// construction sound.
void GameboardViewCity::Set(TileCoordinates tile, const TilePtr& data, Data& tileView, bool initialChange) {
  if (!initialChange && changeInPlace(tile, data, tileView)) return updateVisibility(tile);
  const ProtoBuilding& building = data->Building(systems().Session.ProtoDB);
  const bool wasRoad = tileView.data && tileView.data->ZoneType(systems().Session.ProtoDB) == ZoneType::ROAD;
  // A merge is recognised by the building that stood here: if the tile showed A and the new
  // building names A as its UpgradeFrom, it has grown out of it. This must be read before the tile
  // data is overwritten.
  const bool isMerge = !initialChange && tileView.data && !building.ConstructionData.UpgradeFrom.empty() &&
                       tileView.data->Id == building.ConstructionData.UpgradeFrom;
  // The old building is taken out first, so that clear does not remove it before it has sunk.
  if (isMerge) sink(std::exchange(tileView.object, {}));
  clear(tileView);
  // Must come before the insert below, which adds the tile again if the new data is a site that
  // opens by itself.
  automaticSites_.erase(tile.index);  // also one of another city
  // Kept even for tiles that get no object, so that the next call can compare with it.
  tileView.data = data;
  const ZoneType zone = data->ZoneType(systems().Session.ProtoDB);
  if (zone == ZoneType::EMPTY || data->Offset != TileReference::O) return;
  const GameboardRandom random = systems().GameboardModel->GetRNG(*data);
  if (zone == ZoneType::ROAD) {
    tileView.object = tileModels().AddRoad(*systems().GameboardModel, tile);
    if (tileView.object && !initialChange && !wasRoad) {
      // Streets that appear in the same frame are painted one after the other: the first at once,
      // the second after 0.04 seconds, the third after 0.08. RealizeChanges sets the count back to
      // 0.
      const float delay = kBetweenStreetsSeconds * static_cast<float>(newStreetCount_++);
      paintStreet(*tileView.object, delay);
      noteNewestObject(*tileView.object, delay + kStreetPaintingSeconds);
    }
  } else if (!IsBuilt(*data)) {
    tileView.object = spawnConstruction(tile, *data, random);
    // Frosting and buildings that require a tap stay out of the set, so the timer never unwraps
    // them.
    if (tileView.object && zone != ZoneType::FROSTING && !(building.ZoneData && building.ZoneData->RequiresTap))
      automaticSites_.insert(tile.index);
    if (tileView.object && !initialChange) rise(*tileView.object);
    hasStartedConstruction_ |= !initialChange;
  } else {
    tileView.object = spawnFinished(tile, *data, random);
    // Keeps RealizeChanges from playing the construction sound over a merge in the same frame.
    hasStartedMerge_ |= isMerge;
    if (isMerge && tileView.object) {
      springUp(*tileView.object);
      noteNewestObject(*tileView.object, kHousePaintingSeconds);
      celebrate(*tileView.object, look());
    }
  }
  showSpawned(tile, tileView.object.get());
}

void GameboardViewCity::RevealPlace(const glm::vec3& position, double seconds, std::vector<glm::vec3> others,
                                    Bubbles bubbles) {
  // Replaces the former newest place; no list is kept. The duration becomes a point in frame time:
  // 0.8 seconds noted at time 100 gives 100.8.
  newest_ = {position, engine::frameTime().now + seconds, std::move(others), bubbles};
}

void GameboardViewCity::noteNewestObject(const SceneObject& instance, double paintingSeconds) {
  RevealPlace(instance.transform().position(), paintingSeconds);
}

void GameboardViewCity::AnimateNext(TileCoordinates tile, const PlacementAnimation::Options& options) {
  // A second call for the same tile replaces the first one and restarts its second.
  expectedObjects_[tile.index] = {options, engine::frameTime().now};
}

void GameboardViewCity::showSpawned(TileCoordinates tile, SceneObject* instance) {
  updateVisibility(tile);
  // Without an object the request from AnimateNext is left in place, and can still serve an object
  // that follows in time.
  if (!instance) return;
  Spawned.raise(tile, *instance);
  constexpr double kExpectedWithinSeconds = 1;
  // Taken out of the map even if it has expired, so that an old request cannot animate some later
  // object.
  const auto expected = expectedObjects_.extract(tile.index);
  if (!expected || engine::frameTime().now - expected.mapped().since >= kExpectedWithinSeconds) return;
  const PlacementAnimation::Options& options = expected.mapped().options;
  if (options.motion == PlacementAnimation::Motion::Fall)
    AnimateLowering(tile, *instance, options.from, options.delaySeconds);
  else
    PlacementAnimation::Begin(*instance, options);
}

engine::SceneObject* GameboardViewCity::spawnFinished(TileCoordinates tile, const TileData& data,
                                                      GameboardRandom random) {
  // A building that the data does not know is shown as a site even when it is finished, so callers
  // cannot rely on a building coming back.
  if (IsUnknown(systems().Session.ProtoDB, data)) return spawnConstruction(tile, data, random);
  engine::SceneObject* object = tileModels().AddBuilding(tile, data, random);
  if (auto* action = object ? object->get<IBuildingAction>() : nullptr) action->StartForGameboard();
  const ProtoBuildingConstruction& plan = data.Building(systems().Session.ProtoDB).ConstructionData;
  // Ready for the next stage: it grows by critters, has a stage to grow into, and has enough
  // experience.
  const bool canGrow = plan.UpgradeXpProgression == BuildingXPProgression::CRITTER && !plan.UpgradeTo.empty() &&
                       data.Xp >= plan.UpgradeXp;
  if (object && (canGrow || data.Bonus)) MaterialMapper::Instance().RemapMaterials(*object, MaterialMapType::SHEEN);
  // A sheen for a bonus alone ends after a while. One that shows a building can grow stays, even
  // if there is a bonus too.
  if (object && data.Bonus && !canGrow) start(endSheen(tile, engine::Ref<SceneObject>(object)));
  return object;
}

engine::Routine GameboardViewCity::endSheen(TileCoordinates tile, engine::Ref<SceneObject> object) {
  constexpr float kSeconds = 4;
  co_yield engine::Seconds{kSeconds};
  // During the wait the object may have been destroyed, or replaced while it still sinks. Both are
  // checked, so that a successor on the tile keeps its sheen.
  if (object && GetBuilding(tile) == object.get()) ShowSheen(tile, false);
}

void GameboardViewCity::ShowSheen(TileCoordinates tile, bool hasSheen) {
  const Data* tileView = Find(tile);
  if (!tileView || !tileView->object) return;
  // Swapped materials must be removed in reverse order.
  const auto swapped = swappedMaterialsAt(tile);
  MaterialMapper& mapper = MaterialMapper::Instance();
  // The other swap lies on top of the sheen, so it comes off first and is put back at the end.
  if (swapped) mapper.RestoreMaterials(*tileView->object, *swapped);
  if (hasSheen)
    mapper.RemapMaterials(*tileView->object, MaterialMapType::SHEEN);
  else
    mapper.RestoreMaterials(*tileView->object, MaterialMapType::SHEEN);
  reswapMaterials(tile);
}

static bool isInSight(const SceneObject& object) {
  const engine::Camera* camera = engine::Camera::main();
  // Without a camera the point is -1, which counts as out of sight. Viewport coordinates run from
  // 0 to 1: (0.5, 0.9) is in sight, (0.5, 1.2) is not.
  const glm::vec3 viewportPoint = camera ? camera->worldToViewport(object.transform().position()) : glm::vec3(-1);
  return std::min(viewportPoint.x, viewportPoint.y) >= 0 && std::max(viewportPoint.x, viewportPoint.y) <= 1;
}

void GameboardViewCity::RealizeChanges(bool) {
  // One sound for all construction started in this frame, when it has landed.
  if (hasStartedConstruction_ && !hasStartedMerge_) RaiseAudio({.id = "ConstructionBuild", .delaySeconds = 0.18f});
  // Later, the work is heard every few seconds while a site is in sight. Sites that take a day are heard only near the
  // end: hammering without a pause would tire the player.
  constexpr float kMinSeconds = 3, kMaxSeconds = 6;
  constexpr double kNearlyDoneSeconds = 0.5, kHeardBeforeSeconds = 90;  // seconds before it is done
  static base::PerRun<double> nextWork;
  const double now = engine::frameTime().now;
  const auto isAtWork = [this](int32_t tileIndex) {
    const Data* tileView = Find(TileCoordinates(tileIndex));
    // A tile without an object counts as 0 seconds left. That fails the first test below, so the
    // object is not touched.
    const double left = tileView && tileView->object ? secondsLeft(*tileView->data) : 0;
    return left > kNearlyDoneSeconds && left < kHeardBeforeSeconds && isInSight(*tileView->object);
  };
  // A construction that has just started also sets the next time, so hammering begins 3 to 6
  // seconds after its sound. While no site qualifies the time is not moved, and the next one that
  // does is heard at once.
  if (hasStartedConstruction_ || (now >= *nextWork && std::ranges::any_of(automaticSites_, isAtWork))) {
    if (!hasStartedConstruction_) RaiseAudio("ConstructionWork");
    *nextWork = now + base::random().between(kMinSeconds, kMaxSeconds);
  }
  // Reset before unwrapping, so that whatever Set notes during it counts for the next call.
  hasStartedConstruction_ = hasStartedMerge_ = false;
  newStreetCount_ = 0;
  unwrapFinished();
}

SceneObject* GameboardViewCity::spawnConstruction(TileCoordinates tile, const TileData& data, GameboardRandom random) {
  // Unknown data has no usable definition, so a home lends its footprint and its site.
  const ProtoBuilding* home = IsUnknown(systems().Session.ProtoDB, data)
                                  ? ProtoBuilding::GetCake2(systems().Session.ProtoDB, ZoneType::HOME, 0)
                                  : nullptr;
  const ProtoBuilding& building = home ? *home : data.Building(systems().Session.ProtoDB);
  // The variation of the finished building is drawn first, because it names the construction asset
  // that belongs to it.
  const BuildingVariation found =
      BuildingAsset::GetBuildingAsset(building.ConstructionData.BuildingAssetPath).Find(random);
  if (found.ConstructionAssetPath.empty()) return nullptr;
  SceneObject* site =
      tileModels().Add(ConstructionAsset::GetConstructionAsset(found.ConstructionAssetPath).Find(random),
                       FootprintCentre(tile, building, data.Rotation), YawOf(data.Rotation));
  if (auto* state = site ? site->get<ConstructionState>() : nullptr) {
    // At least 0.1 seconds, since the time left is negative for a site that is overdue: -40
    // becomes 0.1. It has to be set before Construct.
    state->ConstructionTime = static_cast<float>(std::max(0.1, secondsLeft(data)));
    state->Construct();
  }
  return site;
}

// Zero or negative once the building is done; callers test for that instead of clamping it.
double GameboardViewCity::secondsLeft(const TileData& data) const {
  return (data.ConstructionTime - base::offsetNow()).totalSeconds();
}

void GameboardViewCity::unwrapFinished() {
  if (!systems().Session.Processor || systems().GameboardModel->IsVisiting() ||
      engine::frameTime().realNow < retriesAt_)
    return;
  // Nothing has been taken from the set yet, so a refusal only delays the sites until a later
  // frame. An unset MayUnwrap counts as permission.
  if (!automaticSites_.empty() && MayUnwrap && !MayUnwrap()) return;
  // Sites are collected first and unwrapped after the loop, because unwrapping can lead back to
  // Set, which changes automaticSites_.
  std::vector<int32_t> ready;
  for (auto it = automaticSites_.begin(); it != automaticSites_.end();) {
    const Data* tileView = Find(TileCoordinates(*it));
    const bool isSite = tileView && tileView->object && !IsBuilt(*tileView->data);
    if (isSite && secondsLeft(*tileView->data) > 0) {
      ++it;
      continue;
    }
    // Finished sites leave the set together with tiles that are no longer sites; only the former
    // are unwrapped.
    if (isSite) ready.push_back(*it);
    it = automaticSites_.erase(it);
  }
  for (const int32_t tileIndex : ready) unwrapSite(TileCoordinates(tileIndex), UnwrappedBy::Timer);
}

bool GameboardViewCity::WaitsForTap(TileCoordinates tile) const {
  const Data* tileView = Find(tile);
  return tileView && tileView->object && !IsBuilt(*tileView->data) && secondsLeft(*tileView->data) <= 0 &&
         !automaticSites_.contains(tile.index);
}

bool GameboardViewCity::HandlePop(TileCoordinates tile) {
  const Data* tileView = Find(tile);
  // Membership in automaticSites_ is not asked for, so a tap can also open a finished site whose
  // automatic unwrapping is being delayed.
  if (!systems().Session.Processor || !tileView || !tileView->object || IsBuilt(*tileView->data) ||
      secondsLeft(*tileView->data) > 0)
    return false;
  RaiseAudio("FireworkCheer");
  unwrapSite(tile, UnwrappedBy::Hand);
  return true;
}

// Shows the finished building at once, and updates the save meanwhile.
void GameboardViewCity::unwrapSite(TileCoordinates tile, UnwrappedBy by) {
  const bool byHand = by == UnwrappedBy::Hand;
  Data* tileView = tileViewAt(tile);
  if (systems().GameboardModel->IsVisiting() || !tileView || !tileView->object) return;
  // Use a quieter sound while the build panel is open.
  if (!systems().BuildModeModel->IsBuildPanel.Value())
    RaiseAudio("ConstructionPop");
  else if (!byHand)
    RaiseAudio("FireworkCheer");
  const ProtoBuilding& building = tileView->data->Building(systems().Session.ProtoDB);
  if (auto* state = tileView->object->get<ConstructionState>()) {
    // For a building at tile (0, 0) the centre lies half a footprint from the corner, so doubling
    // it gives the size: a centre at x 1 and z 1.5 means 2 by 3 tiles.
    const glm::vec3 span = 2.0f * (FootprintCentre({0, 0}, building, tileView->data->Rotation));
    state->Tap(static_cast<int32_t>(span.x), static_cast<int32_t>(span.z));
  }
  // The site must have had its Tap by now. From here on it animates on its own, and the tile is
  // free for the building.
  squash(std::exchange(tileView->object, {}));
  // Works on a copy, so that the board's own data stays as it is until the save is updated. If the
  // save then reports the same values, changeInPlace keeps this building.
  const auto finished = tileView->data->Clone();
  finished->ConstructionTime = {};
  tileView->data = finished;
  tileView->object = spawnFinished(tile, *finished, systems().GameboardModel->GetRNG(*finished));
  if (tileView->object) {
    // The building waits 0.1 seconds for the squash and then grows while the site sinks. It counts
    // as painted after 0.1 + 0.8 = 0.9 seconds.
    springUp(*tileView->object, kSiteSquashSeconds);
    noteNewestObject(*tileView->object, kSiteSquashSeconds + kHousePaintingSeconds);
    burstFromRoof(*tileView->object, look().FinishEffect);
  }
  const auto& blob = systems().GameboardModel->Blob();
  const bool isFirst = blob && !blob->DiscoveredIds.Contains(building.id);  // must be checked before the save changes
  FinishSite(systems().Session.Processor, *systems().GameboardModel, tile,
             [self = engine::Ref<GameboardViewCity>(this), tile] {
               // The view may be gone by the time this runs. The outcome is read from the saved
               // tile: if that is built, the building already on show is right.
               const TilePtr saved = self ? self->systems().GameboardModel->Get(tile) : nullptr;
               if (!saved || IsBuilt(*saved)) return;
               // The saved construction time differs from the cleared one on show, so
               // changeInPlace declines and Set builds the site again, also restoring it to
               // automaticSites_ unless it needs a tap.
               self->redraw(tile);  // refused: show the site again
               self->retriesAt_ = engine::frameTime().realNow + kRetrySeconds;
             });
  const engine::Ref<SceneObject> instance = tileView->object;
  showSpawned(tile, instance.get());
  // The building is a new object, so materials that were swapped on this tile have to be swapped
  // again.
  reswapMaterials(tile);
  // Checked again, because a subscriber to Spawned may have removed the object. The event holds
  // references, so subscribers must not keep it beyond the call.
  if (instance) Unwrapped.raise({tile, building, *instance, isFirst, byHand});
}

engine::SceneObject* GameboardViewCity::CoverWithLawn(TileCoordinates tile) { return tileModels().AddLawn(tile); }

}  // namespace game
