/*
 * Draws what surrounds a held building on the board: its footprint, the glow of free land, the
 * preview of a swap and the matching buildings that lean towards it. Refresh compares the held
 * building's current state with what was shown last and changes the difference. SlideTo and Lean
 * animate by elapsed time, and Lean works on the entries that Refresh has put into bends_. Bubbles
 * over buildings that are too expensive belong to the footprint object and go with it.
 */
#include "game/play/tools/held_ground.h"

#include "engine/draw/mesh_renderer.h"
#include "engine/draw/models_below.h"
#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/play/markers/guitar_pick.h"
#include "game/shell/sound.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/shown_board.h"
#include "game/view/buildings/roof_height.h"
#include "game/view/colors/global_shader_manager.h"
#include "game/view/tween/grow.h"

namespace game {

using engine::SceneObject;

namespace {
// A full lean takes half a second, straightening up a quarter.
constexpr float kBendRate = 2, kBendBackRate = 4;  // shares per second
constexpr float kHeightOverLawn = 0.045f;
}  // namespace

// In board units, where a tile's coordinates are its lower corner: a building of 2 by 3 tiles at
// (4, 7) has its middle at (5, 8.5).
glm::vec2 MiddleAt(const HeldBuilding& held, TileCoordinates tile) {
  return {static_cast<float>(tile.x) + 0.5f * static_cast<float>(held.Width()),
          static_cast<float>(tile.y) + 0.5f * static_cast<float>(held.Depth())};
}

HeldGround::HeldGround(ShownBoard& shown, BuildModeModel& plan, const HeldBuilding& held,
                       std::weak_ptr<GameController> screen)
    : shown_(shown),
      plan_(plan),
      held_(held),
      screen_(std::move(screen)),
      footprint_(engine::makeObject("Footprint", &shown.root)) {
  GrowIn(*footprint_);
}

HeldGround::~HeldGround() {
  // The bubbles are found through their owner, so they go before the footprint does.
  if (footprint_) GuitarPick::Kill(*footprint_);
  ShrinkAway(footprint_);
  FadeOut(freeLandGlow_);
}

void HeldGround::Refresh() {
  if (!footprint_) return;
  markFootprint();
  lightFreeLand();
  showSwapPreview();
  // A new building has no group of partners to light up.
  if (!held_.IsNew()) showGroup();
}

void HeldGround::SlideTo(glm::vec2 middle) {
  constexpr float kFollowRate = 25;  // share of the way to another tile, per second
  if (!footprint_) return;
  engine::Transform& footprintTransform = footprint_->transform();
  // The first call jumps to the place, because nothing of the old position is kept. Later ones
  // keep exp(-25 * seconds) of the remaining distance, about 66% in a frame of 1/60 second, so the
  // speed does not depend on the frame rate.
  const float left = std::exchange(isPlaced_, true) ? std::exp(-kFollowRate * engine::frameSeconds()) : 0;
  footprintTransform.setLocalPosition(
      glm::mix(glm::vec3(middle.x, 0, middle.y), footprintTransform.localPosition(), left));
}

void HeldGround::markFootprint() {
  const HeldBuilding::Outcome outcome = held_.PutDownOutcome();
  const glm::vec2 half(0.5f * static_cast<float>(held_.Width()), 0.5f * static_cast<float>(held_.Depth()));
  engine::destroyChildren(*footprint_);
  for (int32_t dx = 0; dx < held_.Width(); ++dx) {
    for (int32_t dy = 0; dy < held_.Depth(); ++dy) {
      const bool isFree = held_.IsFree(held_.Target() + TileCoordinates(dx, dy));
      // A match that would still do nothing when put down is one the player cannot pay for, so its
      // whole footprint is refused, even on free tiles.
      const bool isTooExpensive = outcome == HeldBuilding::Outcome::Nothing && held_.CanMerge();
      const char* model = !isFree || isTooExpensive                 ? "models/footprint_no"
                          : outcome == HeldBuilding::Outcome::Merge ? "models/merge_frame"
                          : outcome == HeldBuilding::Outcome::Swap  ? "models/footprint_swap"
                                                                    : "models/footprint";
      SceneObject* mark = engine::spawn(model, footprint_.get());
      if (!mark) continue;
      // Marks are placed around the footprint's middle, which SlideTo moves: with a width of 2
      // they sit at -0.5 and 0.5.
      mark->transform().setLocalPosition(
          {static_cast<float>(dx) + 0.5f - half.x, kHeightOverLawn, static_cast<float>(dy) + 0.5f - half.y});
      mark->each<engine::MeshRenderer>([](engine::MeshRenderer& part) { part.order = 2; });
      disableShadows(*mark);
      MaterialMapper::Instance().RemapMaterials(*mark, MaterialMapType::BRIGHT);
    }
  }
}

// Softly lights the free land nearby.
void HeldGround::lightFreeLand() {
  constexpr int32_t kGlowTiles = 4;
  constexpr uint8_t kNearestGlow = 88, kGlowLossPerTile = 16;  // of 255
  const TileCoordinates first = held_.Target();
  std::map<int32_t, uint8_t> opacities;
  for (int32_t x = -kGlowTiles; x <= kGlowTiles; ++x) {
    for (int32_t y = -kGlowTiles; y <= kGlowTiles; ++y) {
      // Counts in square rings, so diagonal neighbours are as near as straight ones. The rings get
      // opacities of 72, 56, 40 and 24; the target tile itself gets none.
      const int32_t away = std::max(std::abs(x), std::abs(y));
      const TileCoordinates tile = first + TileCoordinates(x, y);
      if (away > 0 && held_.IsFree(tile))
        opacities[tile.index] = static_cast<uint8_t>(kNearestGlow - kGlowLossPerTile * away);
    }
  }
  // The keys are tiles of the board, so a move that changes the lit land gives another map. An
  // equal one keeps the glow and avoids restarting its fade.
  if (opacities == glowOpacities_) return;
  FadeOut(freeLandGlow_);
  freeLandGlow_ = engine::spawn("board/marks", &shown_.root);
  if (!freeLandGlow_) return;
  freeLandGlow_->transform().setLocalPosition(
      {static_cast<float>(first.x), kHeightOverLawn, static_cast<float>(first.y)});
  if (auto* paint = freeLandGlow_->get<PaintController>()) {
    for (const auto& [index, opacity] : opacities) {
      // The glow object stands at the target tile, so its paint needs positions relative to that.
      const TileCoordinates tile = TileCoordinates(index) - first;
      paint->PaintVerts(static_cast<float>(tile.x), static_cast<float>(tile.y), {255, 241, 216, opacity});
    }
    paint->RealizePaintVerts();
  }
  FadeIn(*freeLandGlow_);
  glowOpacities_ = std::move(opacities);
}

// If two buildings would swap, previews the other one at its new place.
void HeldGround::showSwapPreview() {
  const TilePtr other = held_.SwappedBuilding();
  const auto hole = other ? std::optional(held_.Target()) : std::nullopt;
  // Nothing may be repeated for an unchanged hole: another Erase on the same tile would take it
  // back.
  if (hole == hole_) return;
  GameboardViewMerge& view = shown_.merge;
  // The old ghost and hole have to go before the new hole is recorded, or its tile would stay
  // erased in the plan.
  view.ClearMoveGhost();
  CancelSwapPreview();
  hole_ = hole;
  if (!other) return;
  plan_.Erase(*hole, false);
  view.SpawnMoveGhost(held_.Origin(), *other);
}

// Restores the hole that the preview of a swap has made in the plan.
void HeldGround::CancelSwapPreview() {
  // hole_ is emptied before Erase runs, so calling this twice does not erase the tile again. The
  // destructor does not call it.
  if (hole_) plan_.Erase(*std::exchange(hole_, std::nullopt), false);
}

void HeldGround::showGroup() {
  GameboardViewMerge& view = shown_.merge;
  TileSet now;
  for (const int32_t tileIndex : held_.MergeTargets()) now.add(tileIndex);
  for (const int32_t tileIndex : group_) {
    if (!now.contains(tileIndex)) view.ClearMergeHighlight(TileCoordinates(tileIndex));
  }
  // Runs before the new group gets its material, so that a building that has just become
  // affordable ends up with BEND and not MERGE_TARGET.
  for (const int32_t tileIndex : tooExpensive_) {
    if (!held_.UnaffordableMatches().contains(tileIndex))
      view.SwapMaterials(TileCoordinates(tileIndex), MaterialMapType::MERGE_TARGET);
  }
  for (const int32_t tileIndex : now) {
    if (group_.contains(tileIndex)) continue;
    view.SwapMaterials(TileCoordinates(tileIndex), MaterialMapType::BEND);
    if (tileIndex != held_.Origin().index && tileIndex != held_.Target().index)
      view.SpawnMergeHighlight(TileCoordinates(tileIndex));
    // Keeps the present lean of a building that rejoins while it is still straightening up, so it
    // does not jump.
    bends_.try_emplace(tileIndex, 0.0f);
  }
  for (const int32_t tileIndex : held_.UnaffordableMatches())
    view.SwapMaterials(TileCoordinates(tileIndex), MaterialMapType::TINTED);
  // Sounds only when the group grows, which needs the old group_; it is replaced afterwards.
  if (now.size() > group_.size()) RaiseAudio("PlanZone");
  group_ = std::move(now);
  if (tooExpensive_ != held_.UnaffordableMatches()) markTooExpensive();
}

// Marks matching buildings that the player cannot afford to merge.
void HeldGround::markTooExpensive() {
  tooExpensive_ = held_.UnaffordableMatches();
  // Removes all earlier bubbles, since the new set is marked from scratch.
  GuitarPick::Kill(*footprint_);
  const auto screen = screen_.lock();
  for (const int32_t tileIndex : tooExpensive_) {
    SceneObject* roof = RoofAnchor(shown_.buildings.GetBuilding(TileCoordinates(tileIndex)));
    if (!roof) continue;
    GuitarPick& bubble = GuitarPick::Spawn("TooDearGuitarPick");
    bubble.Owner = footprint_;
    bubble.Follow = *roof;
    if (screen) bubble.SetLayer(*screen);
  }
}

// The matching buildings lean towards the place of the merge.
void HeldGround::Lean(float seconds) {
  GameboardViewMerge& view = shown_.merge;
  GlobalShaderManager::Instance().SetBend(MiddleAt(held_, held_.Target()));
  for (auto it = bends_.begin(); it != bends_.end();) {
    // The target and the building's origin stay upright even as members of the group.
    const bool isPulled =
        group_.contains(it->first) && it->first != held_.Target().index && it->first != held_.Origin().index;
    it->second = std::clamp(it->second + (isPulled ? kBendRate : -kBendBackRate) * seconds, 0.0f, 1.0f);
    view.SetBend(TileCoordinates(it->first), it->second);
    // Only a building that has left the group and is upright again is finished. It then gets its
    // material back, unless it is tinted as too expensive, and leaves bends_; `erase` returns the
    // next entry, so the loop goes on from there.
    const bool isLevel = it->second <= 0 && !group_.contains(it->first);
    if (isLevel && !tooExpensive_.contains(it->first))
      view.SwapMaterials(TileCoordinates(it->first), MaterialMapType::MERGE_TARGET);
    it = isLevel ? bends_.erase(it) : std::next(it);
  }
}

}  // namespace game
