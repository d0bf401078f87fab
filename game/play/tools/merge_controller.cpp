/*
 * Runs the screen on which a building is held. `openMergeScreen` leaves the wanted building in the
 * plan, and `Initialize` takes it from there: it lifts one from the board, holds a new one, or
 * shows the storage if there is none. From then on the handle follows the touches and calls back
 * to apply or discard the plan. Each new building first makes the previous handle give way.
 * `Leave` clears the plan, the marks and the pale colours, whichever way the screen ends.
 */
#include "game/play/tools/merge_controller.h"

#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "game/city/city_systems.h"
#include "game/city/tools/held_building.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/data/records/currencies.h"
#include "game/input/input_system.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/board/into_view.h"
#include "game/play/hud/building_stat.h"
#include "game/play/hud/hud_room.h"
#include "game/play/tools/build_tip.h"
#include "game/play/tools/merge_compass.h"
#include "game/play/tools/merge_handle.h"
#include "game/play/tools/merge_mode.h"
#include "game/play/tools/refusal.h"
#include "game/play/tools/tool_screens.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/open_screens.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/colors/global_shader_manager.h"

namespace game {

namespace {
constexpr float kPaleSeconds = 0.3f, kColourSeconds = 0.25f;
}  // namespace

MergeController::MergeController(CityRoot& root) : PlanningController(root, screens::kMerge, {pieces::kQuestCard}) {}

// Reports the building held last, so `pickUp` or `holdNewBuilding` must have set its id before.
void MergeController::track(const char* action, const base::OptText& family, int64_t value) const {
  TrackBuildingUse(root_.Systems->Session, root_.BuildModeModel->LastTargetBuildingId, action, family, value);
}

void MergeController::Initialize(engine::SceneObject& object) {
  PlanningController::Initialize(object);
  tipHold_ = HoldRoom({.hiddenButtons = {}, .shownInstead = {pieces::kBuildTip}});
  view_ = object.get<MergeModeViewModel>();
  if (!view_ || !root_.ShownBoard) return Exit();
  BuildModeModel& plan = *root_.BuildModeModel;
  if (const auto& compass = root_.UIContext->CompassRoot) enabledUI_.push_back(compass);
  // While this is set, `openMergeScreen` ignores further requests.
  plan.IsBuildPanel.SetValue(true);
  view_->Initialize(*this, *root_.Systems);
  // Taken out of the plan, so that the request is used once.
  const auto focus = std::exchange(plan.TargetBuilding, std::nullopt);
  if (!focus) return plan.BuildMode.SetValue(BuildModeType::STORAGE);
  // A focus with data brings a new building along; one without data names a tile whose building is
  // to be lifted.
  if (focus->Data) {
    plan.BuildMode.SetValue(BuildModeType::NONE);  // the tray would cover the place for the gift
    holdNewBuilding(focus->Data, focus->Coord).SetVfxPrefab(focus->Effect);
  } else {
    pickUp(focus->Coord);
  }
  track("pickup", "city");
}

void MergeController::pickUp(TileCoordinates tile) {
  BuildModeModel& plan = *root_.BuildModeModel;
  const TilePtr tileData = root_.GameboardModel->Get(tile);
  if (!tileData) return Exit();
  // `markTwins` and `track` read this id, so it is set before them.
  plan.LastTargetBuildingId = tileData->Id.value_or("");
  handle_ = MergeHandleViewModel::Make(
      *this, root_,
      std::make_unique<HeldBuilding>(*root_.ProtoDB, *root_.GameboardModel, plan, *root_.LandSubdivisionSystem, tile));
  view_->StartFrosting();
  RaiseAudio("Move");
  root_.ShownBoard->buildings.RestoreAllMaterials();  // of the previous matches
  InputSystem& input = *root_.InputSystem;
  input.ContinueDrag(engine::Ref<engine::SceneObject>(handle_->object()));  // the same touch continues the drag
  // Otherwise the touch that lifted the building could also count as a click when it ends.
  input.CancelPotentialClicks();
  if (tileData->ZoneType(*root_.ProtoDB) != ZoneType::FROSTING)
    GlobalShaderManager::Instance().FadeTo(root_.ShownBoard->root, 0, kPaleSeconds);
  // The touched tile may be any tile of a larger building, while twins are compared by their first
  // tile.
  markTwins(root_.GameboardModel->GetOriginTile(tile));
}

void MergeController::markTwins(TileCoordinates heldTile) {
  const std::string& id = root_.BuildModeModel->LastTargetBuildingId;
  const ProtoBuildingConstruction& kind = ProtoBuilding::Find(*root_.ProtoDB, id).ConstructionData;
  const TileSet* twins = root_.GameboardModel->GetTilesById(id);
  // Kinds without an upgrade, or with one tied to experience, get no marks and no compasses.
  // `heldKind_` then stays empty, which also turns `MarkTwin` off.
  if (!twins || kind.UpgradeTo.empty() || kind.UpgradeXpProgression != BuildingXPProgression::NONE) return;
  // Must be set before the loop, since `MarkTwin` does nothing without it.
  heldKind_ = {id, heldTile};
  std::vector<glm::vec3> places;
  for (const int32_t index : *twins) {
    if (index == heldTile.index) continue;
    MarkTwin(TileCoordinates(index));
    places.push_back(TileCentre(root_.ShownBoard->root.transform(), TileCoordinates(index)));
  }
  // A model that appears later, for instance when construction ends, has to be marked too. `Leave`
  // ends the subscription.
  spawnSubscription_ = root_.ShownBoard->buildings.Spawned.on(
      engine::safely([this](TileCoordinates tile, engine::SceneObject&) { MarkTwin(tile); }));
  ShowMergeCompasses(root_, view_->object(), std::move(places), id);
}

// Accepts any tile of a building. The held building itself, other kinds and unfinished buildings
// are left as they are.
void MergeController::MarkTwin(TileCoordinates tile) {
  const TileCoordinates origin = root_.GameboardModel->GetOriginTile(tile);
  const TilePtr twin = root_.GameboardModel->Get(origin);
  if (heldKind_ && origin != heldKind_->heldTile && twin && twin->Id == heldKind_->id && IsBuilt(*twin))
    root_.ShownBoard->merge.SwapMaterials(origin, MaterialMapType::MERGE_TARGET);
}

void MergeController::ReleaseHeldBuilding() {
  if (handle_) handle_->GiveWay();
}

// The pickup is tracked last, because `holdNewBuilding` sets the id that is reported.
MergeHandleViewModel& MergeController::TakeFromStorage(TilePtr tileData, TileCoordinates tile,
                                                       std::optional<glm::vec2> startPlace) {
  MergeHandleViewModel& handle = holdNewBuilding(std::move(tileData), tile, startPlace);
  track("pickup", "storage");
  return handle;
}

MergeHandleViewModel& MergeController::holdNewBuilding(TilePtr tileData, TileCoordinates tile,
                                                       std::optional<glm::vec2> startPlace) {
  // The previous building must be settled first: it may still enter the plan that the new one is
  // checked against.
  ReleaseHeldBuilding();
  BuildModeModel& plan = *root_.BuildModeModel;
  plan.LastTargetBuildingId = tileData->Id.value_or("");
  handle_ = MergeHandleViewModel::Make(*this, root_,
                                       std::make_unique<HeldBuilding>(*root_.ProtoDB, *root_.GameboardModel, plan,
                                                                      *root_.LandSubdivisionSystem, tileData, tile),
                                       startPlace);
  // `Make` has already reported the footprint through `SetFootprint`, so the middle can be
  // computed here: a building of 2 by 3 tiles at (10, 4) gives (11, 5.5).
  if (!startPlace)  // not under a finger, so show where it is
    root_.GameboardCameraSystem->LookAtMe(glm::vec2(tile.x, tile.y) + 0.5f * glm::vec2(heldPlace_.footprint), 1);
  RaiseAudio("Move");
  if (view_) view_->StartFrosting();
  BuildTipViewModel::Refresh();
  return *handle_;
}

void MergeController::OnHandEmptied() {
  if (view_) view_->StopFrosting();
}

// ---- the end

void MergeController::Apply(bool preserveConstructionTime) {
  BuildModeModel& plan = *root_.BuildModeModel;
  const int32_t plannedCount = plan.GetPlanningCount();
  if (plannedCount > 0) track("apply", {}, plannedCount);
  RaiseAudio("BuildConfirm");
  // The lambda borrows the parameter by reference, so `CarryOut` has to call it before this method
  // returns.
  CarryOut([&](BuildModeModel::Done onDone) {
    plan.ApplyPlanning(std::move(onDone), {.preserveConstruction = preserveConstructionTime});
    return true;
  });
}

void MergeController::TryApply(bool preserveConstructionTime) {
  if (IsClosing()) return;
  const BuildModeModel& plan = *root_.BuildModeModel;
  const int32_t coins = root_.GameboardModel->GetInventoryObservable(kCoin).Value();
  // A negative balance counts as 0, so a plan that costs nothing still goes through with -20
  // coins. Otherwise the refusal appears at the first planned tile, and the screen stays open.
  if (plan.GetPlanningCost() > std::max(0, coins))
    return ShowRefusal(root_.ShownBoard, TileCoordinates(plan.Planned().begin()->first), "NotEnoughCoinFlyoff");
  Apply(preserveConstructionTime);
  // Otherwise, its buttons could still place it while the screen closes.
  if (MergeHandleViewModel* handle = MergeHandleViewModel::Active(); handle && !handle->IsMerging())
    engine::destroyNow(engine::Ref<engine::SceneObject>(handle->object()));
  Close();
}

// A building lifted from the board is lowered back to its home; a new one just disappears with its
// plan.
void MergeController::TryClose() {
  if (IsClosing()) return;  // already decided
  track("cancel");
  if (handle_ && !handle_->IsMerging() && !handle_->Held().IsNew()) {
    // Position, home and camera focus are read first, because the handle is destroyed before the
    // building is animated.
    const glm::vec3 from = handle_->transform().localPosition();
    const TileCoordinates home = handle_->Held().Origin();
    const glm::vec2 middle = MiddleAt(handle_->Held(), home), cameraFocus = handle_->FocusBefore();
    engine::destroyNow(engine::Ref<engine::SceneObject>(handle_->object()));  // this also clears the plan
    if (engine::SceneObject* object = root_.ShownBoard->buildings.GetBuilding(home))
      root_.ShownBoard->buildings.AnimateLowering(home, *object, from);
    BringReturnedIntoView(root_, middle, cameraFocus);
  }
  // Also needed where the block above was skipped: with a new building or an empty hand.
  root_.BuildModeModel->ClearPlanning();
  Close();
}

bool MergeController::OnBackButton() {
  // During a merge the button does nothing, yet it still counts as handled.
  if (!handle_ || !handle_->IsMerging()) TryClose();
  return true;
}

// Something more important has opened: the touch no longer moves the building.
void MergeController::Suspend() {
  if (handle_) handle_->Interrupt();
}

void MergeController::Forget() {
  // A merging handle is spared here, as its model is still part of the merge; `Leave` removes it
  // in either case.
  if (handle_ && !handle_->IsMerging()) engine::destroyNow(engine::Ref<engine::SceneObject>(handle_->object()));
  PlanningController::Forget();
}

void MergeController::Leave() {
  // Ended first, so that models which appear while the plan is cleared are not marked again.
  spawnSubscription_.end();
  if (handle_) engine::destroyNow(engine::Ref<engine::SceneObject>(handle_->object()));
  root_.BuildModeModel->ClearPlanning();
  root_.BuildModeModel->BuildMode.SetValue(BuildModeType::NONE);
  // The board may already be gone, and the rest concerns its colours alone.
  if (!root_.ShownBoard) return;
  root_.ShownBoard->merge.Reset();
  // Matching buildings keep their colours until the others have theirs back.
  GlobalShaderManager::Instance().FadeTo(
      root_.ShownBoard->root, 1, kColourSeconds,
      [&buildings = root_.ShownBoard->buildings] { buildings.RestoreAllMaterials(); });
}

// Without a focus the storage opens. A request made while the panel is in use is dropped, not
// queued.
static void openMergeScreen(const std::optional<BuildModeModel::Focus>& focus) {
  ModelRoot& root = ModelRoot::Instance();
  if (root.BuildModeModel->IsBuildPanel.Value()) return;
  root.BuildModeModel->TargetBuilding = focus;
  root.InnerToDoList->Add(std::make_shared<MergeController>(root));
}

void HoldBuilding(const BuildModeModel::Focus& focus) { openMergeScreen(focus); }
void ShowStorage() { openMergeScreen(std::nullopt); }

}  // namespace game
