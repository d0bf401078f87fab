/*
 * A drag starts as a scroll of the tray and may turn into a lift. OnDragStarted remembers where
 * the building belongs, OnDragMoved scrolls or lifts, and beyond the panel takeOut passes the
 * touch on to a merge handle. If the touch ends sooner, onUpdate brings the building back. A tap
 * takes the other way, through OnPointerClicked. Both ways give TakeFromStorage a clone, so the
 * cell's own data stays as it was.
 */
#include "game/play/tools/storage_cell.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "engine/draw/camera.h"
#include "engine/scene/frame_time.h"
#include "engine/ui/widgets/scroll_view.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/building.h"
#include "game/data/records/quest.h"
#include "game/input/input_system.h"
#include "game/play/tools/merge_controller.h"
#include "game/play/tools/merge_handle.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/translate.h"
#include "game/ui/context/ui_context.h"
#include "game/view/board/board_touch.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

// The factor is 1 at the free distance, so the building doesn't jump when the damping ends. With
// power 4 and a free distance of 75, a pull of 37.5 is scaled by 0.5 cubed and lifts by about 4.7.
// Downward pulls give 0.
float DampedPull(float pixels, int power) {
  const float free = ToScreenPixels(kFreePullPixels);
  if (pixels >= free) return pixels;
  return pixels <= 0 ? 0 : pixels * std::pow(pixels / free, static_cast<float>(power - 1));
}

void StorageCellViewModel::Initialize(ViewModelBase* parent, std::span<const base::Any> models) {
  // With no model, or one of another type, the cell keeps what it had.
  if (const auto* model = models.empty() ? nullptr : models.front().as<StorageModel>()) stored_ = *model;
  ViewModelBase::Initialize(parent, models);
  NotifyAllPropertiesChanged();
}

std::string StorageCellViewModel::GetName() const {
  return stored_.Data ? Capitalized(T("Dialogs", GetModel() + "_name")) : "";
}

MergeController* StorageCellViewModel::screen() const {
  const auto* mode = dynamic_cast<const MergeModeViewModel*>(Parent());
  return mode ? mode->Screen() : nullptr;
}

template <class Role>
void StorageCellViewModel::scroll(void (Role::*call)(engine::PointerEvent&), engine::PointerEvent& event) {
  // The search starts at the parent, since this cell is a drag handler itself. Without a scroll
  // view, or without the wanted role on it, the event is dropped.
  engine::SceneObject* parent = object().parent();
  if (auto* view = parent ? parent->above<engine::ScrollView>() : nullptr) {
    if (auto* role = view->object().get<Role>()) (role->*call)(event);
  }
}

void StorageCellViewModel::OnDragStarted(engine::PointerEvent& event) {
  if (!building) return;
  isDragging_ = true;
  // A building caught while it glides back is not in its place yet. The remembered place is kept
  // then, or the tray position would drift with each early release.
  if (!place_) place_ = building->transform().localPosition();
  scroll(&engine::IDragStartHandler::OnDragStarted, event);
}

void StorageCellViewModel::OnDragMoved(engine::PointerEvent& event) {
  if (!isDragging_ || !building) return;
  // Counted from where the touch began, not from the last event, so the position below is set from
  // the tray place and doesn't add up errors.
  const glm::vec2 movement = event.position - event.pressPosition;
  const float up = DampedPull(movement.y, 4);
  if (up > ToScreenPixels(kLeavesPanelPixels)) return takeOut(event);
  // While it sticks, the building ignores sideways movement and the tray scrolls; once free, it
  // follows the finger both ways and the tray stands still.
  const bool sticks = up < ToScreenPixels(kFreePullPixels);
  if (const auto& camera = UIContext::Instance().UICamera) {
    const glm::vec3 from = camera->screenToWorld({event.pressPosition, 0}),
                    to = camera->screenToWorld({event.pressPosition + glm::vec2(sticks ? 0 : movement.x, up), 0});
    building->transform().setLocalPosition(*place_ + glm::vec3(glm::vec2(to - from), 0));
  }
  if (sticks) scroll(&engine::IDragMoveHandler::OnDragMoved, event);
}

// The same touch continues with the building over the board.
void StorageCellViewModel::takeOut(engine::PointerEvent& event) {
  // Cleared first, so that the end of this touch doesn't reach the scroll view a second time
  // through OnDragStopped. The cell's building returns to the tray at once, as the one over the
  // board belongs to the handle.
  isDragging_ = false;
  building->transform().setLocalPosition(*place_);
  scroll(&engine::IDragStopHandler::OnDragStopped, event);
  MergeController* mergeScreen = screen();
  if (!mergeScreen) return;
  const CityRoot& root = mergeScreen->GetCityRoot();
  const auto& cityCamera = root.UIContext->CityCamera;
  if (!cityCamera) return;
  const engine::Ray ray = cityCamera->ray(event.position);
  // The limit keeps the divisor below zero. A level ray from height 10 gives a point 10,000
  // lengths ahead instead of a division by zero, and ConstrainTapCoord gets that point before a
  // tile is chosen.
  const glm::vec3 ground = ray.from - ray.direction * (ray.from.y / std::min(ray.direction.y, -0.001f));
  float x = ground.x, z = ground.z;
  root.GameboardModel->ConstrainTapCoord(x, z);
  const TileCoordinates tile = TileCoordinates::At(x, z);
  MergeHandleViewModel& handle = mergeScreen->TakeFromStorage(stored_.Data->Clone(), tile, glm::vec2(x, z));
  InputSystem& input = InputSystem::Instance();
  input.ContinueDrag(engine::Ref<engine::SceneObject>(handle.object()));
  input.CancelPotentialClicks();
  input.CancelInput();
}

void StorageCellViewModel::OnDragStopped(engine::PointerEvent& event) {
  if (std::exchange(isDragging_, false)) scroll(&engine::IDragStopHandler::OnDragStopped, event);
}

// Released too early, it glides back.
void StorageCellViewModel::onUpdate() {
  // The place stays set until the building has arrived, so this runs just for the way back.
  if (isDragging_ || !building || !place_) return;
  constexpr float kReturnRate = 12, kArrivedDistance = 0.5f;  // share of the distance per second; units
  const glm::vec3 now = building->transform().localPosition(), way = *place_ - now;
  const bool hasArrived = glm::length(way) < kArrivedDistance;
  // At 60 frames a second a frame covers a fifth of the way left: 100 units become 80, then 64.
  // The limit of 1 stops a long frame from overshooting. As such steps never quite arrive, the
  // last half unit is skipped.
  building->transform().setLocalPosition(hasArrived ? *place_
                                                    : now + way * std::min(1.0f, kReturnRate * engine::frameSeconds()));
  if (hasArrived) place_.reset();
}

void StorageCellViewModel::OnPointerClicked(engine::PointerEvent&) {
  MergeController* mergeScreen = screen();
  if (!mergeScreen || !stored_.Data) return;
  // Comes before the search for a place, so that the search sees the board as the release leaves
  // it.
  mergeScreen->ReleaseHeldBuilding();
  const CityRoot& root = mergeScreen->GetCityRoot();
  const ProtoBuilding& kind = ProtoBuilding::Find(*root.ProtoDB, GetModel());
  const glm::vec2 focus = root.GameboardCameraSystem->FocusPoint.Value();
  // The quest that gives the town square also gives its place.
  const ProtoQuest* quest = QuestHelper::GetQuest(root.LocalPlayerInfo->Blob, *root.ProtoDB);
  const bool isForQuest = kind.id == "BuildingTownSquare" && quest && quest->goalTileId == kind.id;
  // A copy, because its rotation is changed below.
  const std::shared_ptr<TileData> taken = stored_.Data->Clone();
  auto [tile, rotation] = root.GameboardModel->PlaceToOffer(kind, focus.x, focus.y, taken->Rotation);
  if (isForQuest && !quest->MakeZoneHints.empty())
    tile = TileCoordinates(quest->MakeZoneHints.front().X, quest->MakeZoneHints.front().Z);
  taken->Rotation = rotation;
  MergeHandleViewModel& handle = mergeScreen->TakeFromStorage(taken, tile);
  // With the place given by the quest there is nothing left to choose, so it is confirmed at once,
  // unless something standing there would be replaced; then the player decides.
  if (isForQuest && handle.Held().Replaced().empty()) handle.ConfirmButton();
}

}  // namespace game
