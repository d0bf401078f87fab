/*
 * Draws the tiles on which nothing is built: open land, or locked land with wild growth or a sign.
 * When an area is unlocked, its tiles turn over one after the other: unlock only enters a time for
 * each in flips_, RealizeChanges advances these times, and flip moves the land and exchanges its
 * model halfway. FinishUnlocks skips what is left of this.
 */
#include "game/view/gameboard_view_empty.h"

#include <cmath>

#include "engine/scene/frame_time.h"
#include "game/data/records/city.h"
#include "game/shell/sound.h"
#include "game/view/faces_eye.h"

#include "engine/scene/world.h"

namespace game {

static constexpr double kFirstFlip = 1, kNextFlip = 0.3, kFlip = 1;  // seconds
static constexpr glm::vec3 kPriceAt{0.17f, 0.725f, -0.04f};          // on the sign's plate

void GameboardViewEmpty::onFollow() {
  // Ends the subscriptions of an earlier call, or each event would be handled twice.
  land_.end();
  land_ += models().land.SubdivisionUnlock.on([this](const std::string& id) { unlock(id); });
  land_ += models().land.SubdivisionVisualRefresh.on([this](TileCoordinates tile) { redraw(tile); });
  land_ += models().land.SubdivisionVisualChange.on(
      [this](const std::vector<ProtoTileCoordinate>& tiles, SubdivisionVisualUpdate update) {
        // A sign gets its size when it is spawned, so growing it means drawing its tile again.
        if (update != SubdivisionVisualUpdate::EnlargeScale) return;
        for (const ProtoTileCoordinate& tile : tiles) redraw(tile.ToTileCoordinates());
      });
  land_ += models().plan.OnChanged.on([this](TileCoordinates tile, int32_t near) { onPlanned(tile, near); });
}

void GameboardViewEmpty::Set(TileCoordinates tile, const TilePtr& data, Data& shown, bool) {
  clear(shown);
  shown.data = data;
  if (data->ZoneType(models().db) != ZoneType::EMPTY) return;
  GameboardRandom random = models().board.GetRNG(data->Seed);
  shown.go = models().land.IsUnlocked(tile.index) ? spawnOpenLand(tile, random) : spawnLocked(tile, random);
  // The new object starts out visible, though the tile may already be planned upon.
  onPlanned(tile, 0);
}

void GameboardViewEmpty::unlock(const std::string& subdivisionId) {
  const ProtoSubdivision* area = models().land.GetSubdivision(std::string_view(subdivisionId));
  if (!area) return;
  double wait = kFirstFlip;
  for (const ProtoTileCoordinate& tile : area->Tiles) {
    // Negative seconds are the wait before the turn: the first three tiles get -1, -1.3 and -1.6,
    // so the third lands after 2.6 seconds.
    flips_[tile.GetIndex()] = -wait;
    wait += kNextFlip;
  }
}

void GameboardViewEmpty::FinishUnlocks() {
  for (const auto& [tile, seconds] : flips_) redraw(TileCoordinates(tile));
  flips_.clear();
}

void GameboardViewEmpty::RealizeChanges(bool) {
  const double delta = engine::frameTime().delta;
  for (auto at = flips_.begin(); at != flips_.end();) {
    const double before = at->second;
    at->second += delta;
    // Up to 0 a tile just waits. Both times go to flip, which needs them to notice what was passed
    // in this frame.
    const bool goesOn = at->second <= 0 || flip(TileCoordinates(at->first), before, at->second);
    at = goesOn ? std::next(at) : flips_.erase(at);
  }
}

// Half a turn with the paper up, half a turn with the lawn. False when it has landed, or somebody has built there.
bool GameboardViewEmpty::flip(TileCoordinates tile, double from, double to) {
  Data* shown = shownAt(tile);
  if (!shown || !shown->go || !shown->data || shown->data->ZoneType(models().db) != ZoneType::EMPTY) return false;
  // True only in the first call for a tile, as RealizeChanges doesn't call before the time is
  // above 0.
  if (from <= 0) RaiseAudio("TileFlip");
  // Passed once, also by a long frame from 0.2 to 1.3. The area is unlocked by now, so Set spawns
  // the lawn.
  if (from < kFlip / 2 && to >= kFlip / 2) Set(tile, shown->data, *shown, false);
  if (!shown->go) return false;
  const auto share = static_cast<float>(std::min(1.0, to / kFlip));
  // Must be fetched after Set, which may have replaced the object.
  engine::Transform& place = shown->go->transform();
  glm::vec3 at = place.localPosition();
  at.y = share < 1 ? 0.8f * std::sin(share * static_cast<float>(M_PI)) : 0;
  place.setLocalPosition(at);
  // The angle grows to 90 degrees, jumps to -90 as the model changes, and returns to 0. The land
  // stands on edge at the jump, so it isn't noticed.
  place.setLocalEuler({share < 1 ? 180 * (share < 0.5f ? share : share - 1) : 0, 0, 0});
  if (share < 1) return true;
  if (look().DemolishEffect) engine::destroyLater(&engine::copy(*look().DemolishEffect, &*shown->go), 3);
  return false;
}

// Land that is planned upon steps aside and comes back with the plan's end.
void GameboardViewEmpty::onPlanned(TileCoordinates tile, int32_t neighborhood) {
  if (neighborhood != 0) return;
  const Data* shown = find(tile);
  if (!shown || !shown->go) return;
  const TilePtr planned = models().plan.Get(tile);
  // A plan that leaves the tile empty doesn't hide the land.
  shown->go->setActive(!planned || planned->ZoneType(models().db) == ZoneType::EMPTY);
}

// The city's score that opens the area, in digits side by side.
void GameboardViewEmpty::writePrice(engine::SceneObject& sign, int32_t price) const {
  constexpr float kStep = 0.185f;
  const std::string text = std::to_string(std::max(0, price));
  // Centres the number on the plate: three digits stand at -0.015, 0.17 and 0.355.
  float x = kPriceAt.x - kStep * static_cast<float>(text.size() - 1) / 2;
  for (const char digit : text) {
    const auto number = static_cast<size_t>(digit - '0');
    if (number >= look().Digits.size() || !look().Digits[number]) return;
    engine::copy(*look().Digits[number], &sign).transform().setLocalPosition({x, kPriceAt.y, kPriceAt.z});
    x += kStep;
  }
}

engine::SceneObject* GameboardViewEmpty::spawnLocked(TileCoordinates tile, GameboardRandom& random) {
  const ProtoSubdivision* area = models().land.GetSubdivision(tile.index);
  // An area without a model of its own uses the common one.
  const std::string& own = area && !area->BuildingAssetPath.empty() ? area->BuildingAssetPath : look().EmptyLocked;
  const glm::vec3 middle(static_cast<float>(tile.x) + 0.5f, 0, static_cast<float>(tile.y) + 0.5f);
  engine::SceneObject* land = place(BuildingAsset::GetBuildingAsset(own).Find(random).Prefab, middle, 0);
  if (!land) return nullptr;
  if (!models().land.IsActiveSign(tile.index)) {
    addWild(*land, tile, look().WildLocked, random);
    return land;
  }
  const bool premium = area && area->LandType == SubdivisionType::Premium;
  const auto& original = premium ? look().EmptyLockedPremiumSign : look().EmptyLockedSign;
  if (!original) return land;
  engine::SceneObject& sign = engine::copy(*original, land);
  sign.transform().setLocalEuler({0, 60, 0});  // until somebody looks
  sign.add<FacesEye>();
  sign.transform().setLocalScale(glm::vec3(models().land.IsClosestUnlock(tile.index) ? 1.3f : 1.0f));
  if (!premium && area) writePrice(sign, area->UnlockAmount);
  // Comes last, when the digits already hang from the sign.
  sign.setLayers(land->layer());
  return land;
}

}  // namespace game
