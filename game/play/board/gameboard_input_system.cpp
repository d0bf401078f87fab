#include "game/play/board/gameboard_input_system.h"

#include <glm/geometric.hpp>

#include "base/tasks/clock.h"
#include "engine/scene/frame_time.h"
#include "game/data/definitions/proto_database.h"
#include "game/shell/model_root.h"
#include "game/transactions/actions/buildings.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/to_do_list.h"

namespace game {

namespace {
constexpr float kDragPixelsPerSecond = 300;  // above this it is a drag, not a hold
}

GameboardInputSystem& GameboardInputSystem::Instance() { return *ModelRoot::Instance().GameboardInputSystem; }

bool GameboardInputSystem::IsInspecting() const {
  return inspectCoords.Value() || inspectCar.Value() || inspectCitizen.Value();
}

void GameboardInputSystem::Inspect(TileCoordinates tile) {
  if (inspectCoords.Value()) return;
  inspectCoords.SetValue(tile);
  InspectRequested.raise(tile);
}

void GameboardInputSystem::InspectCar(const std::shared_ptr<Agent>& car) {
  inspectCar.SetValue(car);
  if (car) CarInspectRequested.raise(car);
}

void GameboardInputSystem::InspectCitizen(const std::shared_ptr<Agent>& hero) {
  inspectCitizen.SetValue(hero);
  if (hero) CitizenInspectRequested.raise(hero);
}

void GameboardInputSystem::PointerPressed(TileCoordinates tile, glm::vec2 screenPosition) {
  holdStartedAt_ = engine::frameTime().now;
  lastHeldFrame_ = engine::frameTime().frame;
  isHolding_ = true;
  HoldPoint = screenPosition;
  HoldPercent.SetValue(0);
  HoldCoord = tile;
  OnPressed.raise();
}

bool GameboardInputSystem::canPickUpNow() const {
  if (board_.IsVisiting() || IsInspecting() || plan_.IsBuildPanel.Value()) return false;
  if (screens_.Controller() || screens_.IsLessonOpen()) return false;  // the merge screen could not open
  return plan_.EnabledTiles ? plan_.EnabledTiles->contains(HoldCoord.index) : limits_.HintObjects() == nullptr;
}

bool GameboardInputSystem::canPickUpHere() const {
  if (!canPickUpNow()) return false;
  const TilePtr tileData = board_.GetWithOffsets(HoldCoord);
  if (!tileData || !IsBuilt(*tileData) || IsUnknown(db_, *tileData)) return false;
  const ZoneType zone = board_.ZoneAt(HoldCoord.index);
  return zone != ZoneType::EMPTY && zone != ZoneType::ROAD;
}

// A finished building that only waits to be unwrapped does not count: it opens when the touch ends.
bool GameboardInputSystem::isHoldingSite() const {
  const TilePtr tileData = board_.MergeCap() > 1 && canPickUpNow() ? board_.GetWithOffsets(HoldCoord) : nullptr;
  return tileData && tileData->ConstructionTime > base::offsetNow();
}

void GameboardInputSystem::PointerHeld() {
  lastHeldFrame_ = engine::frameTime().frame;
  if (!isHolding_ || HoldPercent.Value() >= 1) return;
  const auto share = static_cast<float>((engine::frameTime().now - holdStartedAt_) / kHoldTime);
  if (!canPickUpHere()) {
    // The last merge is still being coloured: the next building can be picked up right after that.
    if (screens_.IsOnTop(screens::kMerge)) return;
    const bool isSite = isHoldingSite();
    // This may still become a tap, and a dialogue may end before the hold time is over.
    if (share < 1 && (isSite || !canPickUpNow())) return;
    HoldPercent.SetValue(1);
    if (isSite) UnfinishedBuildingTouched.raise(HoldCoord);
    return;
  }
  HoldPercent.SetValue(share);
  OnHold.raise(HoldCoord, HoldPercent.Value());
  if (board_.MergeCap() <= 1) return HoldPercent.SetValue(1);
  if (HoldPercent.Value() < 1) return;
  OnPickedUp.raise(HoldCoord);
  HoldRequested.raise({board_.GetOriginTile(HoldCoord), nullptr});
}

void GameboardInputSystem::PointerReleased() {
  isHolding_ = false;
  HoldPercent.SetValue(0);
  OnSetDown.raise(HoldCoord);
  OnReleased.raise();
}

// A bubble passes long presses on to the city, but may disappear before the finger lifts, and a screen that opens
// meanwhile may keep the release to itself.
void GameboardInputSystem::EndLostPress() {
  if (isHolding_ && engine::frameTime().frame > lastHeldFrame_ + 1) PointerReleased();
}

bool GameboardInputSystem::PointerClicked(TileCoordinates tile) {
  const TilePtr tileInPlan = plan_.Get(tile);
  if (tileInPlan && tileInPlan->ZoneType(db_) != ZoneType::HOLE) tile = board_.GetOriginTile(tile);
  const bool isAllowed = !plan_.EnabledTiles || (tileInPlan && plan_.EnabledTiles->contains(tile.index));
  isClickConsumed_ = false;
  if (!isAllowed)
    ClickedOutsideLesson.raise(tile);
  else if (tileInPlan)
    OnClick.raise(tile);
  else
    ClickedOutsideCity.raise(tile);
  return isClickConsumed_;
}

void GameboardInputSystem::Drag(TileCoordinates tile, engine::PointerEvent& event) {
  OnDrag.raise(tile, event);
  if (isHolding_ && HoldPercent.Value() < 1 && glm::length(event.delta) > kDragPixelsPerSecond * engine::frameSeconds())
    PointerReleased();
}

}  // namespace game
