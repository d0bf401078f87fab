/*
 * Keeps a list of offered houses, each a small turning model above a free plot, and moves every
 * one forward once a frame. An offer enters through `Offer` and leaves when its time is up, its
 * land is no longer free, the zone is full or the player takes it. Taking only stamps the time:
 * the frame update then plays the vanishing, removes the ghost and orders the building. Taken
 * ghosts remain in the list until then, so lookups skip them. `Initialize` must come first, as
 * offers are refused without the models.
 */
#include "game/view/ghost_houses.h"

#include <cmath>

#include "engine/draw/models_below.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/city/planning/sites.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/building.h"
#include "game/shell/sound.h"
#include "game/shell/statistics.h"
#include "game/view/building_model.h"
#include "game/view/ghost_material.h"
#include "game/view/material_mapper.h"
#include "game/view/tween/ease.h"

namespace game {

using engine::SceneObject;

namespace {
// Seconds for one full rotation, and the life of an offer that does not stay.
constexpr float kTurnSeconds = 5, kOfferSeconds = 60;
constexpr float kAppearSeconds = 0.34f, kLeaveSeconds = 0.15f;
// Both count from the tap. The second must not be shorter than the first, or the ghost would be
// removed before its puff of dust is due.
constexpr float kVanishSeconds = 0.35f, kBuiltSeconds = 0.4f;  // after it was taken
constexpr float kGhostScale = 0.72f;                           // small enough to rotate above its own plot
constexpr float kHoverHeight = 0.07f, kBobHeight = 0.03f, kBobSeconds = 2.4f;
// Between those of planned buildings and of real ones.
constexpr float kGhostHouseOpacity = 0.85f, kGhostHousePaleness = 0.45f;
}  // namespace

void GhostHouses::Initialize(const BoardModels& models, engine::Ref<BoardLook> look) {
  models_.emplace(models);
  look_ = look;
  // The board asks this for the open offers. Taken ones are left out, although they are still on
  // show for a moment.
  models.Board.GhostTileList = [self = engine::Ref<GhostHouses>(this)] {  // either object may be destroyed first
    base::OrderedMap<int32_t, std::string> offered;
    if (!self || self->models_->Board.IsVisiting()) return offered;
    for (const Ghost& ghost : self->ghosts_) {
      if (!ghost.isTaken()) offered.set(ghost.tile.index, ghost.id);
    }
    return offered;
  };
  // Hide them during a visit instead of removing them, as a quest may wait for the tap.
  listen(models.Board.OnGameboardInitialized, [this] {
    for (const Ghost& ghost : ghosts_) {
      if (ghost.object) ghost.object->setActive(!models_->Board.IsVisiting());
    }
  });
}

// The result points into the list, so use it before anything is added or removed. A second tap on
// a taken ghost finds nothing.
const GhostHouses::Ghost* GhostHouses::find(TileCoordinates tile) const {
  if (!models_ || models_->Board.IsVisiting()) return nullptr;
  const auto found =
      std::ranges::find_if(ghosts_, [&](const Ghost& ghost) { return ghost.tile == tile && !ghost.isTaken(); });
  return found == ghosts_.end() ? nullptr : &*found;
}

bool GhostHouses::isFree(TileCoordinates tile) const {
  const TilePtr currentTile = models_->Board.Get(tile);
  return currentTile && currentTile->ZoneType(models_->ProtoDB) == ZoneType::EMPTY &&
         models_->Land.IsUnlocked(tile.index);
}

void GhostHouses::Offer(TileCoordinates tile, const ProtoBuilding& building, int32_t rotation,
                        const base::OptText& palette, bool stays) {
  const ZoneType zone = building.ZoneData ? building.ZoneData->Type : ZoneType::EMPTY;
  // The check of `models_` has to precede `isFree`, which uses it unasked.
  if (!models_ || models_->Board.IsVisiting() || !IsHomeOrWorkplace(zone) || !isFree(tile)) return;
  if (const Ghost* existing = find(tile)) {
    // A repeated offer keeps the first building and its age. It can make a passing offer
    // permanent, but not the reverse.
    const_cast<Ghost*>(existing)->stays |= stays;
    return;
  }
  SceneObject& plot = engine::makeObject("GhostHouse", &object());
  plot.transform().setLocalPosition(MiddleOf(tile));
  if (look_ && look_->Offer) engine::copy(*look_->Offer, &plot, engine::Attach::Fresh);
  SceneObject& turning = engine::makeObject("Turning", &plot);
  // `advance` lets it grow from nothing; at full size it would flash up for a frame.
  turning.transform().setLocalScale(glm::vec3(0));
  TileData tileData(building.id, tile.index);
  tileData.PaletteId = palette;
  if (SceneObject* house = MakeBuilding(*models_, tileData, tile, turning)) {
    house->transform().setLocalPosition(glm::vec3(0));
    MakeGhost(*house, false,
              [](engine::MeshRenderer& part) { MaterialMapper::Instance().Remap(part, MaterialMapType::FADE); });
    setValue(*house, "_Fade", kGhostHouseOpacity);
    setValue(*house, "_Bare", kGhostHousePaleness);
  }
  // New offers go to the end, so the first match in the list is the oldest one; `removeSurplus`
  // relies on this.
  ghosts_.push_back({tile, building.id, zone, rotation, palette, stays, &plot, &turning});
  Changed.raise(tile);
  RaiseAudio("GhostCupcakeAppear");
  models_->Board.EconomyChanged.raise(true);
}

// Returns whether there was an offer to take. The building itself follows in `onUpdate`, after the
// ghost has vanished.
bool GhostHouses::AcceptOffer(TileCoordinates tile) {
  auto* ghost = const_cast<Ghost*>(find(tile));
  if (!ghost) return false;
  ghost->takenAt = ghost->time;
  RaiseAudio("GhostCupcakeTapped");
  trackTaken(*ghost);
  models_->Board.EconomyChanged.raise(true);
  return true;
}

void GhostHouses::onUpdate() {
  // During a visit no time passes for the offers, so they continue where they were when the player
  // returns.
  if (ghosts_.empty() || models_->Board.IsVisiting()) return;
  const auto seconds = static_cast<float>(engine::frameTime().delta);
  // Ended ghosts are first moved out of the list and handled after the loop, so that listeners
  // neither find them there nor disturb the iteration.
  std::vector<Ghost> ended;
  for (auto it = ghosts_.begin(); it != ghosts_.end();) {
    if (advance(*it, seconds)) {
      ++it;
      continue;
    }
    ended.push_back(std::move(*it));
    it = ghosts_.erase(it);
  }
  for (const Ghost& ghost : ended) {
    engine::destroy(ghost.object);
    Changed.raise(ghost.tile);
    // For a taken one the change of the economy was already announced at the tap.
    if (ghost.isTaken())
      build(ghost);
    else
      models_->Board.EconomyChanged.raise(true);
  }
  removeSurplus();
}

// Returns false when the ghost is to be removed. That includes one whose objects are gone; if it
// was taken, it is still built.
bool GhostHouses::advance(Ghost& ghost, float seconds) {
  const float before = ghost.time;
  ghost.time += seconds;
  if (!ghost.object || !ghost.turning) return false;
  // Whatever the player plans there takes its place.
  engine::Transform& plot = ghost.object->transform();
  // The plot shrinks while a plan covers it and grows back afterwards. A frame of 0.03 s changes
  // the scale by 0.2, so either takes five such frames. The offer's time goes on meanwhile.
  const float change = models_->Plan.AnyChanges(ghost.tile) ? -seconds / kLeaveSeconds : seconds / kLeaveSeconds;
  plot.setLocalScale(glm::vec3(std::clamp(plot.localScale().x + change, 0.0f, 1.0f)));
  if (!ghost.isTaken()) {
    const float share = ghost.time / kTurnSeconds, bob = std::sin(ghost.time / kBobSeconds * 6.2832f);
    ghost.turning->transform().setLocalEuler({0, 360 * (share - std::floor(share)), 0});
    ghost.turning->transform().setLocalPosition({0, kHoverHeight + kBobHeight * bob, 0});
    // The two factors are independent: one rises in the first 0.34 s, the other falls from 1 at
    // 59.85 s to 0 at 60 s. Offers that stay have no such end.
    const float appearScale = Eased(Ease::EaseOutBack, 0, 1, std::min(ghost.time / kAppearSeconds, 1.0f)),
                leaveScale = ghost.stays ? 1 : std::clamp((kOfferSeconds - ghost.time) / kLeaveSeconds, 0.0f, 1.0f);
    ghost.turning->transform().setLocalScale(glm::vec3(kGhostScale * appearScale * leaveScale));
    return isFree(ghost.tile) && (ghost.stays || ghost.time < kOfferSeconds);
  }
  const float sinceTaken = ghost.time - ghost.takenAt;
  // The ghost swells and vanishes; the site appears a moment later.
  const float share = std::min(sinceTaken / kVanishSeconds, 1.0f),
              size = share < 0.4f ? 1 + 0.4f * share : 1.16f * (1 - share) / 0.6f;
  ghost.turning->transform().setLocalScale(glm::vec3(kGhostScale * std::max(0.0f, size)));
  // True just in the frame that crosses the mark, whatever its length, so there is one puff. It
  // hangs on this object and not on the plot, which is destroyed soon after.
  if (before - ghost.takenAt < kVanishSeconds && sinceTaken >= kVanishSeconds && look_ && look_->DemolishEffect) {
    SceneObject& puff = engine::copy(*look_->DemolishEffect, &object());
    puff.transform().setLocalPosition(ghost.object->transform().localPosition());
  }
  return sinceTaken < kBuiltSeconds;
}

// Removes the oldest offers if the city has no room for more buildings of a zone.
void GhostHouses::removeSurplus() {
  for (ZoneType zone = ZoneType::HOME; zone <= ZoneType::FACTORY;
       zone = static_cast<ZoneType>(static_cast<int32_t>(zone) + 1)) {
    // A negative limit means none. With a limit of 5, 3 buildings and 4 offers, two places are
    // left and the two oldest offers go. If the city is already above its limit, all open offers
    // of the zone go, even those that stay.
    const int32_t limit = models_->Board.GetZoneLimit(zone);
    if (limit < 0) continue;
    const auto isOffered = [&](const Ghost& ghost) { return ghost.zone == zone && !ghost.isTaken(); };
    auto tooMany = std::ranges::count_if(ghosts_, isOffered) - std::max(0, limit - models_->Board.GetZoneCount(zone));
    for (; tooMany > 0; --tooMany) {
      const auto oldest = std::ranges::find_if(ghosts_, isOffered);
      engine::destroy(oldest->object);
      // Copied because the entry is erased before the listeners hear of it.
      const TileCoordinates tile = oldest->tile;
      ghosts_.erase(oldest);
      Changed.raise(tile);
      models_->Board.EconomyChanged.raise(true);
    }
  }
}

void GhostHouses::build(const Ghost& ghost) const {
  // Checked again, since the land may have changed between the tap and the end of the animation.
  if (models_->Processor && !models_->Board.IsVisiting() && isFree(ghost.tile))
    BuildOffered(models_->Processor, models_->Board, ghost.tile, ProtoBuilding::Find(models_->ProtoDB, ghost.id),
                 ghost.rotation, ghost.palette);
}

// Called at the tap, so the score is that of the city before the new house stands.
void GhostHouses::trackTaken(const Ghost& ghost) const {
  const auto* building = models_->ProtoDB.GetDataByTypeAndId<ProtoBuilding>(ghost.id);
  const auto& blob = models_->Board.Blob();
  TrackCount({.counter = "game_action",
              .kingdom = building ? building->GetZoneTrackingName() : "unknown",
              .phylum = ghost.id,
              .class_ = "replace",
              .genus = std::to_string(blob ? DailyTaskHelper::CalculateCityScore(models_->ProtoDB, *blob) : 0)});
}

}  // namespace game
