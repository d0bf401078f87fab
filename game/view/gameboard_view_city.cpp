/*
 * Turns the record of a tile into the object that stands there and animates the change. Set first
 * tries changeInPlace; failing that, it clears the tile and spawns a street, a site or a finished
 * building. Flags raised by Set tell RealizeChanges which sounds to play, and RealizeChanges then
 * resets them and unwraps sites whose time has run out. unwrapSite shows the finished building
 * ahead of the save and draws the site again if the save still has it unbuilt. A tile's Data holds
 * both record and object, so the two must change together.
 */
#include "game/view/gameboard_view_city.h"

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
#include "game/view/building_tap.h"
#include "game/view/combined_scale.h"
#include "game/view/construction_state.h"
#include "game/view/mesh_painter.h"
#include "game/view/roof_height.h"
#include "game/view/springs_up.h"
#include "game/view/tween/tween.h"

namespace game {

using engine::SceneObject;

// Seconds.
static constexpr float kBetweenStreetsSeconds = 0.04f, kStreetPaintingSeconds = 0.35f;
static constexpr double kHousePaintingSeconds = 0.8;
static constexpr float kSiteRisesSeconds = 0.3f, kSiteSquashSeconds = 0.1f, kSiteSinksSeconds = 0.12f;
static constexpr double kRetrySeconds = 30;  // after the server or save has refused a building

// The pointer is borrowed. It is null also for a tile that has a record but no object, such as one
// whose Offset isn't O.
SceneObject* GameboardViewCity::GetBuilding(TileCoordinates tile) const {
  const Data* shown = Find(tile);
  return shown && shown->object ? &*shown->object : nullptr;
}

// Updates a building whose rotation, palette or animal has changed, without replacing it.
bool GameboardViewCity::changeInPlace(TileCoordinates tile, const TilePtr& data, Data& shown) {
  const TileData* before = shown.data.get();
  // A difference in any of these needs a new object, so false sends Set on to build one. The same
  // goes for a tile that has nothing to change yet.
  if (!before || !shown.object || before->Id != data->Id || before->Seed != data->Seed ||
      before->ConstructionTime != data->ConstructionTime || before->Offset != data->Offset ||
      data->ZoneType(models().ProtoDB) < ZoneType::FROSTING)
    return false;
  if (before->Rotation != data->Rotation) {
    const ProtoBuilding& building = ProtoBuilding::Find(models().ProtoDB, data->Id.value_or(""));
    // The centre is computed again along with the angle, because turning a plot that isn't square
    // moves its middle.
    shown.object->transform().setLocalPosition(FootprintCentre(tile, building, data->Rotation));
    shown.object->transform().setLocalEuler({0, YawOf(data->Rotation), 0});
  }
  if (before->PaletteId != data->PaletteId) {
    const auto palette = GetPaletteByProtoId(models().ProtoDB, data->PaletteId.value_or(""));
    // The rotation may have been applied by now, but that does no harm: shown.data is still the
    // old record, and Set replaces the whole object after false.
    if (!palette) return false;
    PaintModel(*shown.object, palette);
  }
  if (!automaticSites_.contains(tile.index)) decorateHome(*shown.object, *data);
  // Compared before shown.data is assigned, since `before` points into the old record, which that
  // assignment may release. The event follows the assignment, so its subscribers find the new
  // record.
  const bool otherAnimal = before->CritterId.value_or("") != data->CritterId.value_or("");
  shown.data = data;
  if (otherAnimal) AnimalChanged.raise(tile, data->CritterId.value_or(""));
  return true;
}

void GameboardViewCity::onAttached() {
  planEvents_ =
      models().Plan.OnChanged.on(engine::safely([this](TileCoordinates tile, int32_t) { updateVisibility(tile); }));
}

// Hides the city's object while the plan draws the tile. It runs on changes of the plan and also
// after each replacement, because a new object knows nothing of a plan that is already there.
void GameboardViewCity::updateVisibility(TileCoordinates tile) const {
  if (const Data* shown = Find(tile); shown && shown->object) shown->object->setActive(!drawnByPlan(tile));
}

// A new street starts in pencil and then gets its colours.
static void paintStreet(engine::SceneObject& road, float delay) {
  // The callback holds a Ref and checks it, as the street may be replaced before its painting
  // ends.
  const auto setBareness = [street = engine::Ref<engine::SceneObject>(&road)](float value) {
    if (street) setValue(*street, "_Bare", value);
  };
  // Set at once, or the street would show its colours during the delay and only then turn to
  // pencil.
  setBareness(1);
  QTween::Instance().Number(engine::Ref<engine::SceneObject>(&road), 1, 0, kStreetPaintingSeconds, Ease::Linear,
                            setBareness, delay);
}

// Animates a new building, then its details one after the other. Details that show the mood have timings of their own.
static void springUp(engine::SceneObject& building, float delay = 0) {
  constexpr float kDetailsSeconds = 1;
  SpringsUp::Begin(building, {.delay = delay});
  const auto* spawner = building.get<AccentSpawner>();
  if (!spawner) return;
  AccentSpawner::Pieces details;
  building.each<AccentPiece>(
      [&](AccentPiece& piece) {
        const auto tellsMood = [](const auto& part) { return part->type().name == "HappinessSettings"; };
        // Pieces that have a HappinessSettings component are left out, so they are neither hidden
        // here nor shown by the spawner below.
        if (!std::ranges::any_of(piece.object().components(), tellsMood)) details.push_back(&piece);
      },
      engine::Search::All);
  for (AccentPiece* piece : details) piece->object().setActive(false);
  AccentSpawner::SpawnAccents(details, kDetailsSeconds, spawner->InitialDelay, false, true);
}

// Lets a new site rise from the ground with its workers and bricks, independently of the parts that are built later.
static void rise(engine::SceneObject& site) {
  constexpr float kFirstHeight = 0.05f;
  const auto resize = [site = engine::Ref<engine::SceneObject>(&site)](float height) {
    if (site) CombinedScale::Set(*site, CombinedScale::By::Growing, {1, height, 1});
  };
  // Applied before the tween's first step, or the site could appear at full height for a moment.
  // The height goes through CombinedScale, so factors set by others stay in force.
  resize(kFirstHeight);
  QTween::Instance().Number(engine::Ref<engine::SceneObject>(&site), kFirstHeight, 1, kSiteRisesSeconds,
                            Ease::EaseOutBack, resize);
}

// Lets a building sink into the ground while the one that replaces it grows out of it.
static void sink(const engine::Ref<engine::SceneObject>& old, float delay = 0) {
  constexpr float kLastHeight = 0.02f;
  if (!old) return;
  const glm::vec3 size = old->transform().localScale();
  QTween::Instance().ScaleTo(old, size * glm::vec3(1, kLastHeight, 1), kSiteSinksSeconds, Ease::EaseInQuad, delay);
  // Counts the delay too: after a squash that is 0.1 + 0.12 = 0.22 seconds, just when the sinking
  // ends.
  engine::destroyLater(old, delay + kSiteSinksSeconds);
}

// Squashes a finished site before it sinks.
static void squash(const engine::Ref<engine::SceneObject>& site) {
  constexpr float kSquashedSiteHeight = 0.72f, kSquashedSiteWidth = 1.08f;
  if (!site) return;
  const glm::vec3 size = site->transform().localScale();
  QTween::Instance().ScaleTo(site, size * glm::vec3(kSquashedSiteWidth, kSquashedSiteHeight, kSquashedSiteWidth),
                             kSiteSquashSeconds, Ease::EaseOutQuad);
  // The sinking waits for as long as the squash takes, so the two tweens don't work on the scale
  // at the same time.
  sink(site, kSiteSquashSeconds);
}

static void burstFromRoof(SceneObject& building, const engine::Ref<SceneObject>& effect) {
  if (!effect) return;
  SceneObject& burst = engine::copy(*effect, &building, engine::Attach::Fresh);
  burst.transform().setLocalPosition({0, HeightOfRoof(building), 0});
}

// Dust around the base, and an effect on the roof.
static void celebrate(SceneObject& merged, const BoardLook& look) {
  if (look.DemolishEffect) engine::copy(*look.DemolishEffect, &merged, engine::Attach::Fresh);
  burstFromRoof(merged, look.MergeEffect);
}

void GameboardViewCity::Set(TileCoordinates tile, const TilePtr& data, Data& shown, bool initialChange) {
  // On an initial change everything is built anew. Otherwise a turned or repainted building keeps
  // its object, and with it whatever animation is running.
  if (!initialChange && changeInPlace(tile, data, shown)) return updateVisibility(tile);
  const ProtoBuilding& building = ProtoBuilding::Find(models().ProtoDB, data->Id.value_or(""));
  const bool wasRoad = shown.data && shown.data->ZoneType(models().ProtoDB) == ZoneType::ROAD;
  // It is a merge when the tile showed exactly the building that the new one is upgraded from. An
  // empty UpgradeFrom is ruled out first, or it could match a record with an empty Id.
  const bool isMerge = !initialChange && shown.data && !building.ConstructionData.UpgradeFrom.empty() &&
                       shown.data->Id == building.ConstructionData.UpgradeFrom;
  // Moves the old building out of `shown`, so that clear() can't reach it and it stays until it
  // has sunk.
  if (isMerge) sink(std::exchange(shown.object, {}));
  clear(shown);
  shown.data = data;
  const ZoneType zone = data->ZoneType(models().ProtoDB);
  // Only a tile whose Offset is O carries an object; the others keep just their record, so a large
  // building isn't spawned once for each of its tiles.
  if (zone == ZoneType::EMPTY || data->Offset != TileReference::O) return;
  const GameboardRandom random = models().Board.GetRNG(*data);
  if (zone == ZoneType::ROAD) {
    shown.object = spawnRoad(models().Board, tile);
    // A street that replaces a street isn't painted again.
    if (shown.object && !initialChange && !wasRoad) {
      // Streets laid in one frame get their colours in turn: the third has newStreets_ == 2,
      // starts after 0.08 seconds and is done after 0.43.
      const float delay = kBetweenStreetsSeconds * static_cast<float>(newStreets_++);
      paintStreet(*shown.object, delay);
      noteNewestObject(*shown.object, delay + kStreetPaintingSeconds);
    }
  } else if (!IsBuilt(*data)) {
    shown.object = spawnConstruction(tile, *data, random);
    // Sites that aren't entered here wait for HandlePop. An entry may outlive its site, as
    // unwrapFinished drops those that no longer fit.
    if (shown.object && zone != ZoneType::FROSTING && !(building.ZoneData && building.ZoneData->RequiresTap))
      automaticSites_.insert(tile.index);
    if (shown.object && !initialChange) rise(*shown.object);
    startedConstruction_ |= !initialChange;
  } else {
    shown.object = spawnFinished(tile, *data, random);
    startedMerge_ |= isMerge;
    if (isMerge && shown.object) springUp(*shown.object), noteNewestObject(*shown.object, kHousePaintingSeconds);
    if (isMerge && shown.object) celebrate(*shown.object, look());
  }
  showSpawned(tile, shown.object.get());
}

void GameboardViewCity::RevealPlace(const glm::vec3& place, double seconds, std::vector<glm::vec3> others) {
  // Stores the moment of completion, not the duration. Each call replaces the one before, so of
  // several streets in a frame the last remains, which is also the last to be painted.
  newest_ = {place, engine::frameTime().now + seconds, std::move(others)};
}

void GameboardViewCity::noteNewestObject(const SceneObject& made, double paintingSeconds) {
  RevealPlace(made.transform().position(), paintingSeconds);
}

void GameboardViewCity::showSpawned(TileCoordinates tile, SceneObject* made) {
  updateVisibility(tile);
  if (made) Spawned.raise(tile, *made);
}

engine::SceneObject* GameboardViewCity::spawnFinished(TileCoordinates tile, const TileData& data,
                                                      GameboardRandom random) {
  // A building that the database doesn't know is shown as a site, even though its record says it
  // is built.
  if (IsUnknown(models().ProtoDB, data)) return spawnConstruction(tile, data, random);
  engine::SceneObject* building = spawnBuilding(tile, data, random);
  if (auto* action = building ? building->get<IBuildingAction>() : nullptr) action->StartForGameboard();
  const ProtoBuildingConstruction& plan = ProtoBuilding::Find(models().ProtoDB, data.Id.value_or("")).ConstructionData;
  // With an UpgradeXp of 100, the sheen comes at 100 Xp and stays. A sheen that is there only for
  // a Bonus ends after a few seconds.
  const bool canGrow = plan.UpgradeXpProgression == BuildingXPProgression::CRITTER && !plan.UpgradeTo.empty() &&
                       data.Xp >= plan.UpgradeXp;
  if (building && (canGrow || data.Bonus)) MaterialMapper::Instance().RemapMaterials(*building, MaterialMapType::SHEEN);
  if (building && data.Bonus && !canGrow) start(endSheen(tile, engine::Ref<SceneObject>(building)));
  return building;
}

engine::Routine GameboardViewCity::endSheen(TileCoordinates tile, engine::Ref<SceneObject> building) {
  constexpr float kSeconds = 4;
  co_yield engine::Seconds{kSeconds};
  // In these seconds the building may have been destroyed or another may have taken its tile; the
  // sheen is taken only from the one that got it.
  if (building && GetBuilding(tile) == building.get()) ShowSheen(tile, false);
}

void GameboardViewCity::ShowSheen(TileCoordinates tile, bool on) {
  const Data* shown = Find(tile);
  if (!shown || !shown->object) return;
  // Swapped materials must be removed in reverse order.
  const auto above = swappedMaterialsAt(tile);
  MaterialMapper& looks = MaterialMapper::Instance();
  if (above) looks.RestoreMaterials(*shown->object, *above);
  if (on)
    looks.RemapMaterials(*shown->object, MaterialMapType::SHEEN);
  else
    looks.RestoreMaterials(*shown->object, MaterialMapType::SHEEN);
  // Puts the tile's other look back on top, now over the new state of the sheen.
  reswapMaterials(tile);
}

static bool isInSight(const SceneObject& object) {
  const engine::Camera* camera = engine::Camera::main();
  // Without a camera the point becomes (-1, -1, -1) and counts as out of sight. Only the object's
  // own position is tested: (0.4, 1.2) is outside, even if its roof reaches into the picture.
  const glm::vec3 at = camera ? camera->worldToViewport(object.transform().position()) : glm::vec3(-1);
  return std::min(at.x, at.y) >= 0 && std::max(at.x, at.y) <= 1;
}

void GameboardViewCity::RealizeChanges(bool) {
  // One sound for all construction started in this frame, when it has landed.
  if (startedConstruction_ && !startedMerge_) RaiseAudio({.id = "ConstructionBuild", .delay = 0.18f});
  // Later, the work is heard every few seconds while a site is in sight. Sites that take a day are heard only near the
  // end: hammering without a pause would tire the player.
  constexpr float kLeastSeconds = 3, kMostSeconds = 6;
  constexpr double kNearlyDoneSeconds = 0.5, kHeardBeforeSeconds = 90;  // seconds before it is done
  static base::PerRun<double> nextWork;
  const double now = engine::frameTime().now;
  // True with between 0.5 and 90 seconds left. A site of one minute is heard from its start, one
  // of a day is silent until its last minute and a half. A tile without an object counts as 0 and
  // is silent.
  const auto isAtWork = [this](int32_t tile) {
    const Data* shown = Find(TileCoordinates(tile));
    const double left = shown && shown->object ? secondsLeft(*shown->data) : 0;
    return left > kNearlyDoneSeconds && left < kHeardBeforeSeconds && isInSight(*shown->object);
  };
  // A construction that starts now only sets the timer anew, so the noise of work doesn't fall on
  // top of its first sound. The sites are searched only when the timer has run out.
  if (startedConstruction_ || (now >= *nextWork && std::ranges::any_of(automaticSites_, isAtWork))) {
    if (!startedConstruction_) RaiseAudio("ConstructionWork");
    *nextWork = now + base::random().between(kLeastSeconds, kMostSeconds);
  }
  // Set collects these for one frame. If newStreets_ weren't reset, the next street would wait for
  // all those laid before it.
  startedConstruction_ = startedMerge_ = false;
  newStreets_ = 0;
  unwrapFinished();
}

SceneObject* GameboardViewCity::spawnConstruction(TileCoordinates tile, const TileData& data, GameboardRandom random) {
  // An unknown building borrows the site of a home.
  const ProtoBuilding* home =
      IsUnknown(models().ProtoDB, data) ? ProtoBuilding::GetCake2(models().ProtoDB, ZoneType::HOME, 0) : nullptr;
  const ProtoBuilding& building = home ? *home : ProtoBuilding::Find(models().ProtoDB, data.Id.value_or(""));
  const BuildingVariation found =
      BuildingAsset::GetBuildingAsset(building.ConstructionData.BuildingAssetPath).Find(random);
  if (found.ConstructionAssetPath.empty()) return nullptr;
  SceneObject* site = place(ConstructionAsset::GetConstructionAsset(found.ConstructionAssetPath).Find(random),
                            FootprintCentre(tile, building, data.Rotation), YawOf(data.Rotation));
  if (auto* state = site ? site->get<ConstructionState>() : nullptr) {
    // The state wants a duration, while the record holds a moment. For a site that was done 40
    // seconds ago secondsLeft is -40, and the state gets 0.1.
    state->ConstructionTime = static_cast<float>(std::max(0.1, secondsLeft(data)));
    state->Construct();
  }
  return site;
}

double GameboardViewCity::secondsLeft(const TileData& data) const {
  // ConstructionTime is the moment of completion, so the result turns negative once that has
  // passed.
  return (data.ConstructionTime - base::offsetNow()).totalSeconds();
}

void GameboardViewCity::unwrapFinished() {
  // After a refusal the pause holds for all automatic sites, but not for taps, which come through
  // HandlePop.
  if (!models().Processor || models().Board.IsVisiting() || engine::frameTime().realNow < retriesAt_) return;
  // Returning before the loop keeps the entries, so delayed sites are tried again later. If
  // MayUnwrap is empty, nothing is held back.
  if (!automaticSites_.empty() && MayUnwrap && !MayUnwrap()) return;
  std::vector<int32_t> ready;
  for (auto at = automaticSites_.begin(); at != automaticSites_.end();) {
    const Data* shown = Find(TileCoordinates(*at));
    const bool isSite = shown && shown->object && !IsBuilt(*shown->data);
    if (isSite && secondsLeft(*shown->data) > 0) {
      ++at;
      continue;
    }
    // Tiles are only collected here: unwrapSite raises events, and a subscriber that changes
    // automaticSites_ would disturb this loop. The entry goes either way, also when the tile has
    // been cleared or built on.
    if (isSite) ready.push_back(*at);
    at = automaticSites_.erase(at);
  }
  for (const int32_t tile : ready) unwrapSite(TileCoordinates(tile), false);
}

// An automatic site whose time is up doesn't count, even while MayUnwrap holds it back.
bool GameboardViewCity::WaitsForTap(TileCoordinates tile) const {
  const Data* shown = Find(tile);
  return shown && shown->object && !IsBuilt(*shown->data) && secondsLeft(*shown->data) <= 0 &&
         !automaticSites_.contains(tile.index);
}

bool GameboardViewCity::HandlePop(TileCoordinates tile) {
  const Data* shown = Find(tile);
  // Automatic sites can be tapped too, once their time is up. Their entry is dropped by the next
  // unwrapFinished, which finds them built.
  if (!models().Processor || !shown || !shown->object || IsBuilt(*shown->data) || secondsLeft(*shown->data) > 0)
    return false;
  RaiseAudio("FireworkCheer");
  unwrapSite(tile, true);
  return true;
}

// Shows the finished building at once, and updates the save meanwhile.
void GameboardViewCity::unwrapSite(TileCoordinates tile, bool byHand) {
  Data* shown = shownAt(tile);
  if (models().Board.IsVisiting() || !shown || !shown->object) return;
  // Use a quieter sound while the build panel is open.
  if (!models().Plan.IsBuildPanel.Value())
    RaiseAudio("ConstructionPop");
  else if (!byHand)
    RaiseAudio("FireworkCheer");
  const ProtoBuilding& building = ProtoBuilding::Find(models().ProtoDB, shown->data->Id.value_or(""));
  if (auto* state = shown->object->get<ConstructionState>()) {
    // Twice the centre of a footprint that begins at {0, 0} is its size: a centre of (1, 1.5)
    // gives 2 by 3 tiles.
    const glm::vec3 span = 2.0f * (FootprintCentre({0, 0}, building, shown->data->Rotation));
    state->Tap(static_cast<int32_t>(span.x), static_cast<int32_t>(span.z));
  }
  // Takes the site out of `shown` to make room for the finished building; squash sees to its
  // removal.
  squash(std::exchange(shown->object, {}));
  // The record may be shared with the board, so the time is cleared on a copy. The board's own
  // record changes only through FinishSite.
  const TilePtr finished = shown->data->Clone();
  finished->ConstructionTime = {};
  shown->data = finished;
  shown->object = spawnFinished(tile, *finished, models().Board.GetRNG(*finished));
  if (shown->object) {
    springUp(*shown->object, kSiteSquashSeconds);
    noteNewestObject(*shown->object, kSiteSquashSeconds + kHousePaintingSeconds);
    burstFromRoof(*shown->object, look().FinishEffect);
  }
  const auto& blob = models().Board.Blob();
  const bool isFirst = blob && !blob->DiscoveredIds.Contains(building.id);  // must be checked before the save changes
  // The callback asks the board instead of relying on a result: if the tile is still unbuilt
  // there, the change wasn't accepted. The Ref covers a view that is gone by then.
  FinishSite(models().Processor, models().Board, tile, [self = engine::Ref<GameboardViewCity>(this), tile] {
    const TilePtr saved = self ? self->models().Board.Get(tile) : nullptr;
    if (!saved || IsBuilt(*saved)) return;
    // Set then sees another ConstructionTime, builds the site anew and enters it in
    // automaticSites_ again if it belongs there. Without the pause below, the next frame would
    // unwrap it at once.
    self->redraw(tile);  // refused: show the site again
    self->retriesAt_ = engine::frameTime().realNow + kRetrySeconds;
  });
  const engine::Ref<SceneObject> made = shown->object;
  showSpawned(tile, made.get());
  // The new object has none of the look that its tile has for now, and the look must go over a
  // sheen from spawnFinished.
  reswapMaterials(tile);
  if (made) Unwrapped.raise({tile, building, *made, isFirst, byHand});
}

// The lawn isn't entered in the tile's Data, so redrawing the tile doesn't remove it.
engine::SceneObject* GameboardViewCity::LayLawn(TileCoordinates tile) {
  GameboardRandom random = models().Board.GetRNG(tile.index);
  return spawnOpenLand(tile, random, true);
}

}  // namespace game
