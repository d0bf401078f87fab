#include "game/play/board/city_hand.h"

#include "engine/device/input.h"
#include "engine/ui/pointer/event_system.h"
#include "game/data/records/building.h"
#include "game/input/input_system.h"
#include "game/input/locks.h"
#include "game/play/board/touch_effect.h"
#include "game/play/hud/screen_requests.h"
#include "game/play/markers/building_markers.h"
#include "game/play/markers/complaint_marker.h"
#include "game/shell/model_root.h"
#include "game/transactions/actions/buildings.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/board_touch.h"
#include "game/view/buildings/i_building_action.h"

namespace game {

using engine::PointerEvent;

namespace {
// A building of the same kind as the one in the player's hand.
std::optional<TileCoordinates> twinAt(const engine::Ray& ray, const ShownBoard& shown, const CitySystems& systems) {
  const auto tile = TouchedBuilding(ray, shown, systems);
  const TilePtr tileData = tile ? systems.GameboardModel->GetWithOffsets(*tile) : nullptr;
  return tileData && tileData->Id == systems.BuildModeModel->LastTargetBuildingId ? tile : std::nullopt;
}
}  // namespace

void CityHand::Initialize(const CityRoot& root, GameboardCameraController& controller, BuildingMarkers& markers) {
  input_ = root.GameboardInputSystem;
  limits_ = &root.InputSystem->Limits;
  screens_ = root.InnerToDoList;
  requests_ = root.ScreenRequests;
  camera_ = engine::Ref<GameboardCameraController>(&controller);
  shown_.emplace(*root.ShownBoard);
  systems_ = root.Systems;
  markers_ = engine::Ref<BuildingMarkers>(&markers);
  // While a button is being explained, the city only responds to touches with an effect.
  listen(root.InputSystem->Refused, [this](const PointerEvent& event) {
    const auto* camera = camera_ ? camera_->object().get<engine::Camera>() : nullptr;
    if (camera && !hasOpenScreen()) ShowGroundEffect(*shown_, *camera, event.position);
  });
}

// A neighbour's city can be touched like the player's own, and so can the city while the camera comes down to it.
bool CityHand::hasOpenScreen() const {
  return screens_->Controller() && !screens_->IsOnTop(screens::kVisit) && !screens_->IsOnTop(screens::kFirstLook);
}

// The building or sign that is visible at this point, even if the ground behind it belongs to another plot. While
// planning, the ground counts instead; except for buildings that match the held one, and when clearing, which takes
// what is visible, also a treetop.
std::optional<TileCoordinates> CityHand::buildingOrSignAt(const glm::vec2& point) const {
  const auto* camera = camera_->object().below<engine::Camera>();
  if (!camera) return std::nullopt;
  const engine::Ray ray = camera->ray(point);
  if (!systems_->BuildModeModel->IsBuildPanel.Value()) return TappedTile(ray, *shown_, *systems_);
  switch (systems_->BuildModeModel->BuildMode.Value()) {
    case BuildModeType::ERASE:
      return TouchedTile(ray, *shown_);
    case BuildModeType::MERGE:
      return twinAt(ray, *shown_, *systems_);
    case BuildModeType::ROAD:
      return tileToPlan(ray, point);
    case BuildModeType::ZONE:
      if (const auto offer = TouchedOffer(ray, *shown_)) return offer;
      return tileToPlan(ray, point);
    default:
      return std::nullopt;
  }
}

// What a road or a new building is meant for; null for the ground there. Roofs and trees may cover a free plot, which
// must stay in reach. Where there is none, the tree of a free plot means that plot.
std::optional<TileCoordinates> CityHand::tileToPlan(const engine::Ray& ray, const glm::vec2& point) const {
  const auto isFree = [this](const std::optional<TileCoordinates>& tile) {
    return tile && systems_->GameboardModel->empty.contains(tile->index) &&
           systems_->LandSubdivisionSystem->IsUnlocked(tile->index);
  };
  const auto building = TouchedBuilding(ray, *shown_, *systems_);
  if (building && systems_->BuildModeModel->AnyChanges(*building)) return building;
  if (isFree(plotAt(point))) return std::nullopt;
  const auto touched = TouchedTile(ray, *shown_);
  return isFree(touched) ? touched : building;
}

std::optional<TileCoordinates> CityHand::tileAt(const glm::vec2& point) const {
  if (!camera_ || !shown_) return std::nullopt;
  const auto found = buildingOrSignAt(point);
  return found ? found : plotAt(point);
}

std::optional<TileCoordinates> CityHand::plotAt(const glm::vec2& point) const {
  const auto ground = camera_->GroundAt(point);
  return ground ? std::optional(game::TileAt(shown_->root.transform(), *ground)) : std::nullopt;
}

void CityHand::OnPointerPressed(PointerEvent& event) {
  if (const auto tile = tileAt(event.position)) input_->PointerPressed(*tile, event.position);
}

// The touch is also held in the frame in which it ends; on a slow device, a tap would then lift a building.
void CityHand::OnPointerHeld(PointerEvent&) {
  if (input_ && engine::input().isTouched()) input_->PointerHeld();
}

void CityHand::OnPointerReleased(PointerEvent&) {
  if (input_) input_->PointerReleased();
}

void CityHand::onLateUpdate() {
  if (input_) input_->EndLostPress();
}

// Who gets a tap on the city: from top to bottom, the first that uses it.
void CityHand::OnPointerClicked(PointerEvent& event) {
  const auto* camera = camera_ ? camera_->object().get<engine::Camera>() : nullptr;
  if (!camera || !input_) return;
  const bool isScreenOpen = hasOpenScreen();
  camera_->OnGameboardClick();
  const auto tile = tileAt(event.position);
  // With a tool, a second click would undo the first, or clear what has just come into sight behind that building.
  const engine::SceneObject* touched = clickedTile_ ? shown_->buildings.GetBuilding(*clickedTile_) : nullptr;
  const bool isSame =
      tile == clickedTile_ || (touched && DistanceToFaces(camera->ray(event.position), *touched, engine::Search::All));
  if (event.isRepeated && isSame && screens_->IsOnTop(screens::kTools)) return;
  clickedTile_ = tile;
  // The open screen: a card or the project books close, a tool plans, or the held building moves there. Outside the
  // city or a lesson's tiles, a tool only says why it cannot, and the tap goes on.
  if (tile && input_->PointerClicked(*tile)) return;
  const GameboardModel& board = *systems_->GameboardModel;
  const Tap tap{.tile = tile,
                .tileData = tile ? board.GetWithOffsets(*tile) : nullptr,
                .origin = tile ? board.GetOriginTile(*tile) : TileCoordinates(),
                .camera = *camera,
                .point = event.position,
                .isScreenOpen = isScreenOpen};
  // The second click on a gift, a car or coins isn't meant for the card behind them.
  InputSystem& touches = InputSystem::Instance();
  if (tapAgent(tap)) return touches.ForgetClick();  // people, cars and animals
  if (tapLandscape(tap)) return;                    // sky, hills and water
  if (refuseTap(tap)) return;                       // an open screen, or a lesson about other tiles
  if (tapAsGuest(tap)) return;                      // everything in a neighbour's city

  const bool allowsBuildingTaps = !AllowsBuildingTaps || AllowsBuildingTaps();
  if (systems_->OfferedHouses->Accept(*tile) ||                           // builds an offered house
      (allowsBuildingTaps && shown_->buildings.HandlePop(tap.origin))) {  // unwraps a finished building
    CollapseComplaints();
    return touches.ForgetClick();
  }

  const bool hasEarnings = markers_ && board.TapToCollectData.TryGetValue(tap.origin.index);
  showEffect(tap, hasEarnings);
  if (tapAction(tap)) return;  // what the template adds, such as a minigame
  if (markers_ && markers_->HandleTap(tap.origin)) return touches.ForgetClick();  // the bubble over the building
  if (hasEarnings) showEffect(tap);  // too few coins to give: plays the building's sound
  CollapseComplaints();
  requests_->CityTapped.raise();
  if (isSign(*tile)) return input_->LandRequested.raise(*tile);
  if (allowsBuildingTaps) inspect(tap);
}

// An offered building or a sign comes first, even if somebody walks in front of it.
bool CityHand::tapAgent(const Tap& tap) const {
  if (!AgentTapHandler || tap.isScreenOpen || systems_->BuildModeModel->EnabledTiles) return false;
  if (tap.tile && (systems_->OfferedHouses->IsOffered(*tap.tile) || isSign(*tap.tile))) return false;
  return AgentTapHandler(tap.camera, tap.point);
}

bool CityHand::tapLandscape(const Tap& tap) const {
  if (tap.tileData) return false;
  if (tap.isScreenOpen && input_->IsInspecting()) screens_->Controller()->OnBackButton();  // closes the card
  ShowGroundEffect(*shown_, tap.camera, tap.point);
  return true;
}

bool CityHand::refuseTap(const Tap& tap) const {
  const bool isChoosingTool =
      screens_->IsOnTop(screens::kTools) && systems_->BuildModeModel->BuildMode.Value() == BuildModeType::NONE;
  const auto& allowedTiles = systems_->BuildModeModel->EnabledTiles;
  const bool isElsewhere = allowedTiles && !allowedTiles->contains(tap.origin.index);
  if (tap.isScreenOpen ? isChoosingTool : isElsewhere) showEffect(tap);
  return tap.isScreenOpen || isElsewhere;
}

bool CityHand::tapAsGuest(const Tap& tap) const {
  if (!systems_->GameboardModel->IsVisiting()) return false;
  showEffect(tap);
  const auto handler = GuestTapHandler;  // a copy, as it may reset itself
  if (!handler || !handler(tap.origin)) inspect(tap);
  return true;
}

bool CityHand::tapAction(const Tap& tap) const {
  const GameboardView::Data* land = shown_->land.Find(tap.origin);
  for (const engine::SceneObject* object : {shown_->buildings.GetBuilding(tap.origin), shown_->land.SignAt(tap.origin),
                                            land ? land->object.get() : nullptr}) {
    auto* action = object ? object->get<IBuildingAction>() : nullptr;
    if (action && action->HandleTap(tap.origin)) return true;
  }
  return false;
}

void CityHand::inspect(const Tap& tap) const {
  if (limits_->HintObjects()) return;  // the card would cover the hint
  const ZoneType zone = tap.tileData->ZoneType(systems_->Session.ProtoDB);
  const bool isBuilding = zone != ZoneType::EMPTY && zone != ZoneType::ROAD && IsBuilt(*tap.tileData) &&
                          !IsUnknown(systems_->Session.ProtoDB, *tap.tileData);
  const bool isLocked =
      !systems_->GameboardModel->IsVisiting() && !systems_->LandSubdivisionSystem->IsUnlocked(tap.origin.index);
  // Land whose score is reached opens at any touch, not only through its sign.
  const auto sign = isLocked ? systems_->LandSubdivisionSystem->GetReadySign(tap.origin.index) : std::nullopt;
  if (sign) return input_->LandRequested.raise(TileCoordinates(*sign));
  if (!IsBuilt(*tap.tileData)) return input_->UnfinishedBuildingTouched.raise(tap.origin);
  if (isBuilding || isLocked) input_->Inspect(tap.origin);
}

void CityHand::showEffect(const Tap& tap, bool givesCoins) const {
  ShowTouchEffect(*shown_, *systems_, *tap.tile, tap.camera, tap.point, givesCoins);
}

bool CityHand::isSign(TileCoordinates tile) const { return systems_->LandSubdivisionSystem->IsActiveSign(tile.index); }

void CityHand::OnDragStarted(PointerEvent& event) {
  const auto tile = tileAt(event.pressPosition);
  if (tile && !screens_->Controller() && systems_->OfferedHouses->IsOffered(*tile)) {
    swipeStart_ = tile;
    cameraLock_ = CameraLockSystem::GetHandle();
  }
  if (input_ && tile) input_->BeginDrag(*tile, event.pressPosition);  // a drawing tool locks the camera here
  if (camera_ && !event.isRepeated) camera_->HandleDragBegin(event.pressPosition);
}

void CityHand::OnDragMoved(PointerEvent& event) {
  if (!camera_ || !shown_) return;
  // A double click must not stop the camera, which its first click may have sent to another place.
  if (event.isRepeated && engine::isClick(event)) return;
  if (std::exchange(event.isRepeated, false)) camera_->HandleDragBegin(event.pressPosition);
  // Lines are planned on the ground, even behind a roof. Only a swipe over offered houses needs what is drawn there.
  const auto tile = swipeStart_ ? tileAt(event.position) : plotAt(event.position);
  if (swipeStart_ && tile && !(*tile == *swipeStart_)) {
    systems_->OfferedHouses->Accept(*tile);
    systems_->OfferedHouses->Accept(*swipeStart_);
  }
  if (input_ && tile) input_->Drag(*tile, event);
  camera_->HandleDrag(event);
}

void CityHand::endSwipe() {
  swipeStart_.reset();
  cameraLock_ = {};
}

void CityHand::OnDragStopped(PointerEvent& event) {
  endSwipe();
  if (input_) input_->DragEnd(event);
  if (camera_) camera_->HandleDragEnd();
}

void CityHand::OnTwistPinch(PointerEvent& pair) {
  if (camera_) camera_->OnTwistPinch(pair);
}

void CityHand::OnBeginTiltPeek(PointerEvent&) {
  if (camera_) camera_->OnBeginTiltPeek();
}

void CityHand::OnTiltPeek(PointerEvent& middle) {
  if (camera_) camera_->OnTiltPeek(middle);
}

void CityHand::OnEndTiltPeek(PointerEvent&) {
  if (camera_) camera_->HandleDragEnd();
}

void CityHand::OnScroll(glm::vec2 position, float scrollAmount) {
  if (camera_) camera_->OnScroll(position, scrollAmount);
}

}  // namespace game
