/*
 * Runs the build tools, with which the player plans zones, roads and clearing before paying for
 * them. Touches on the board go through `tool_`, which changes the plan in the build mode's model;
 * the city itself changes when the plan is carried out. After a tap or a stroke, arrows and a
 * bubble show whether building can go on from there. Changing the tool or closing asks first if
 * anything is planned, and applying may warn of a gap in the road or ask about decorations.
 * ShowBuildTools either opens a new controller or hands the wanted tool to the open one through
 * `BuildModeTarget`.
 */
#include "game/play/tools/build_all_controller.h"

#include "engine/device/window.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "game/city/agents/city_sim.h"
#include "game/city/planning/tool_box.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/building.h"
#include "game/data/save/player_blob.h"
#include "game/input/input_system.h"
#include "game/input/locks.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/board/into_view.h"
#include "game/play/hud/hud_room.h"
#include "game/play/hud/tool_shake.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/quests/tutorial/ftue_controller.h"
#include "game/play/tools/build_mode_view_model.h"
#include "game/play/tools/build_tip.h"
#include "game/play/tools/loss_questions.h"
#include "game/play/tools/refusal.h"
#include "game/play/tools/road_arrows.h"
#include "game/play/tools/tool_callouts.h"
#include "game/play/tools/tool_screens.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/shell/statistics.h"
#include "game/ui/screens/back_button.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/simple_dialog.h"
#include "game/view/board/shown_board.h"

namespace game {

BuildAllController::BuildAllController(CityRoot& root)
    : PlanningController(root, screens::kTools),
      tool_(*root.ProtoDB, *root.GameboardModel, *root.BuildModeModel, *root.LandSubdivisionSystem) {}

// Erasing and storage have names of their own; otherwise it is the name of the zone in lower case,
// with ROAD taken from the mode instead of the chosen zone.
std::string BuildAllController::toolStatName() const {
  const BuildModeType mode = root_.BuildModeModel->BuildMode.Value();
  if (mode == BuildModeType::ERASE) return "erase";
  if (mode == BuildModeType::STORAGE) return "storage";
  std::string name =
      base::nameOf(mode == BuildModeType::ROAD ? ZoneType::ROAD : root_.BuildModeModel->BuildZone.Value());
  // std::tolower is undefined for negative values, which a plain char can have, hence the cast to
  // unsigned char.
  for (char& letter : name) letter = static_cast<char>(std::tolower(static_cast<unsigned char>(letter)));
  return name;
}

void BuildAllController::track(const char* action, const base::OptText& detail, int64_t value,
                               const char* counter) const {
  const int32_t score = DailyTaskHelper::CalculateCityScore(*root_.ProtoDB, root_.LocalPlayerInfo->Blob);
  TrackCount({.counter = counter,
              .kingdom = toolStatName(),
              .phylum = action,
              .class_ = detail,
              .genus = std::to_string(score),
              .value = value});
}

void BuildAllController::Initialize(engine::SceneObject& object) {
  PlanningController::Initialize(object);
  view_ = object.get<BuildModeViewModel>();
  // Leaves before anything is subscribed, since the rest of the setup needs the view.
  if (!view_) return Exit();
  subscriptions_ += engine::closeRequested().on([this](bool& stays) {  // a second attempt closes without asking
    // std::exchange sets the flag and returns its old value. The first attempt with a plan finds
    // false, keeps the window open and asks; the next finds true and lets it close. Cancelling the
    // dialog resets the flag.
    if (std::exchange(hasAskedToClose_, true) || !root_.BuildModeModel->AnyPlanningChanges()) return;
    stays = true;
    askToDiscard(engine::leaveGame);
  });
  BuildModeModel& plan = *root_.BuildModeModel;
  subscriptions_ += plan.BuildModeTarget.Changed.on(engine::safely([this] {
    // selectTool and TrySwitchTools empty the target themselves, and that must not count as
    // another request.
    if (const auto target = root_.BuildModeModel->BuildModeTarget.Value()) TrySwitchTools(target);
  }));
  followTouches();
  plan.IsBuildPanel.SetValue(true);
  BringTownIntoView(root_);
  // ShowBuildTools sets the target before this controller exists, so it is read here once. Without
  // a target, a mode that is still set in the model is kept.
  std::optional<Target> tool = plan.BuildModeTarget.Value();
  if (!tool && plan.BuildMode.Value() != BuildModeType::NONE)
    tool = Target{plan.BuildMode.Value(), plan.BuildZone.Value()};
  selectTool(tool);
  if (ToolShake* shake = ToolShake::Instance(); shake && !tool) shake->ShakeEmptiest();  // suggests that tool
  view_->Initialize(*this, *root_.Systems);
  // Without a shown board there are no arrows and no bubble, which is why both are checked for
  // null wherever they are used.
  if (root_.ShownBoard) makeRoomBubble();
  track("view");
}

// The number of buildings that may still be planned follows the last touched tile, with arrows around it.
void BuildAllController::makeRoomBubble() {
  arrows_ = engine::makeObject("Arrows", &root_.ShownBoard->root).add<RoadArrows>();
  arrows_->Hide();
  GuitarPick& bubble = GuitarPick::Spawn("ZoningGuitarPick");
  // The bubble moves with the arrows, so placing the arrows on a tile is enough to place both.
  bubble.Owner = bubble.Follow = engine::Ref<engine::SceneObject>(arrows_->object());
  bubble.SetLayer(*this);
  zoningTool_ = bubble.object().below<ZoningToolViewModel>(engine::Search::All);
  if (zoningTool_) zoningTool_->Initialize(*root_.Systems);
  // An empty bubble would hide land signs.
  bubble.isVisible = [tool = zoningTool_] { return tool && tool->GetState() == ZoningToolViewModel::State::MORE; };
}

// ---- tools

void BuildAllController::selectTool(std::optional<Target> target) {
  // An empty target means no tool and leads back to the choice of tools.
  const Target tool = target.value_or(Target());
  tool_.SelectTool(tool.mode, tool.zone);
  root_.BuildModeModel->BuildModeTarget.SetValue(std::nullopt);
  // The tool's tip replaces the quest card.
  tipHold_ =
      target ? HoldRoom({.hiddenButtons = {pieces::kQuestCard}, .shownInstead = {pieces::kBuildTip}}) : base::Hold();
  hideArrows();
  // A negative limit means no limit. With a limit of 5, the camera looks for a free plot while 4
  // are counted, but stays where it is at 5. It also stays during a lesson, which has tiles of its
  // own.
  const int32_t limit = root_.GameboardModel->GetZoneLimit(tool.zone);
  const bool hasRoom = limit < 0 || root_.BuildModeModel->GetZoneCount(tool.zone) < limit;
  if (tool.mode == BuildModeType::ZONE && hasRoom && !root_.BuildModeModel->EnabledTiles) BringFreePlotIntoView(root_);
}

void BuildAllController::hideArrows() {
  if (arrows_) arrows_->Hide();
  if (zoningTool_) zoningTool_->SetState(false);
}

void BuildAllController::TrySwitchTools(std::optional<Target> target) {
  root_.BuildModeModel->BuildModeTarget.SetValue(std::nullopt);  // the old tool stays until the player confirms
  // The target is copied into the callback, because the answer may come long after this call.
  discardPlanAnd([this, target] {
    // Storage has its own screen, so this controller closes and hands over to it.
    if (target && target->mode == BuildModeType::STORAGE) return Close(ShowStorage);
    selectTool(target);
  });
}

// `leave` runs at once if nothing is planned, otherwise only when the player confirms.
void BuildAllController::discardPlanAnd(const std::function<void()>& leave) {
  if (root_.BuildModeModel->AnyPlanningChanges()) return askToDiscard(leave);
  leave();
}

void BuildAllController::askToDiscard(std::function<void()> leave) {
  const auto trackDialog = [this](const char* action) { track(action, {}, 1, "dialog"); };
  trackDialog("show");
  // The dialog can outlast the controller. Each button therefore checks this weak pointer before
  // it touches anything that uses `this`.
  const std::weak_ptr<GameController> self = weak_from_this();
  ShowDialog({.TextBundle = "Dialogs",
              .TitleKey = "ExitBuildModeConfirmationTitle",
              .BodyKey = "ExitBuildModeConfirmationBody",
              .Buttons = {{"Dialogs", "ExitBuildModeConfirm",
                           [self, leave = std::move(leave), trackDialog] {
                             if (!self.lock()) return;
                             trackDialog("confirm");
                             leave();
                           }},
                          {"Dialogs", "ExitBuildModeCancel",
                           [this, self, trackDialog] {
                             if (!self.lock()) return;
                             // The player stays, so the next attempt to close the window has to
                             // ask again.
                             hasAskedToClose_ = false;
                             trackDialog("close");
                           }}},
              .BackButton = 1});
}

void BuildAllController::Undo() {
  tool_.Undo();
  hideArrows();  // they would stay at a place where nothing is planned now, with the old number
}

// ---- touches

void BuildAllController::followTouches() {
  // The handlers use `this`, so they are all kept in `subscriptions_`, which Leave ends.
  GameboardInputSystem& input = *root_.GameboardInputSystem;
  subscriptions_ += input.OnClick.on(engine::safely([this](TileCoordinates tile) { clickTile(tile); }));
  subscriptions_ +=
      input.ClickedOutsideLesson.on(engine::safely([this](TileCoordinates tile) { pointToLesson(tile); }));
  subscriptions_ += input.ClickedOutsideCity.on(engine::safely([this](TileCoordinates tile) {
    if (!IsClosing() && root_.BuildModeModel->BuildMode.Value() != BuildModeType::NONE)
      ShowRefusal(root_.ShownBoard, tile, "OutsideCity");
  }));
  subscriptions_ += root_.InputSystem->AnyClick.on(engine::safely([this](const engine::PointerEvent& finger) {
    // A button that a lesson has turned off does not react itself. The click is therefore caught
    // here, and the button under the finger is looked up to point the player to the lesson.
    const auto button = view_ ? ButtonUnder(finger.position, view_->object()) : engine::Ref<engine::SceneObject>();
    if (button && !root_.InputSystem->CheckEnabledUI(button.get())) pointToLesson();
  }));
  subscriptions_ += input.OnDragBegin.on(engine::safely([this](TileCoordinates tile, glm::vec2) { beginDrag(tile); }));
  subscriptions_ += input.OnDrag.on(engine::safely([this](TileCoordinates tile, engine::PointerEvent& finger) {
    // The lock is held only after beginDrag has started a stroke, so it also tells whether this
    // drag belongs to a tool or to the camera.
    if (!cameraLock_) return;
    dragToTile(tile);
    ScrollAtEdge(root_, finger);
  }));
  subscriptions_ += input.OnDragEnd.on(engine::safely([this](engine::PointerEvent&) { endDrag(); }));
  subscriptions_ += root_.BuildModeModel->OnBuildScribble.on(engine::safely([this] {  // once per tile of a stroke
    // dragToTile compares this number before and after a step to see whether the step has planned
    // anything.
    ++strokeTiles_;
    track("add");
  }));
  subscriptions_ += tool_.Refused.on(
      engine::safely([this](Refusal refusal, TileCoordinates tile) { explainRefusal(refusal, tile); }));
}

void BuildAllController::explainRefusal(Refusal refusal, TileCoordinates tile) {
  if (refusal == Refusal::CannotAfford) return;  // the sheet tells that
  if (refusal == Refusal::Lesson) return pointToLesson(tile);
  if (refusal == Refusal::AtZoneLimit) return ShowRefusal(root_.ShownBoard, tile, TextKeyWhenFull(*root_.Systems));
  ShowRefusal(root_.ShownBoard, tile, refusal);
}

void BuildAllController::clickTile(TileCoordinates tile) {
  BuildModeModel& plan = *root_.BuildModeModel;
  const BuildModeType mode = plan.BuildMode.Value();
  // The click is not consumed in this case, so it stays free for others.
  if (IsClosing() || mode == BuildModeType::NONE) return;  // no tool takes the tap
  // Comes before the refusals, so that a refused tap is used up as well.
  root_.GameboardInputSystem->ConsumeClick();
  if (!root_.LandSubdivisionSystem->IsUnlocked(tile.index)) return ShowRefusal(root_.ShownBoard, tile, "LandLocked");
  // Looked up before the tap, because the counts below depend on what was there until then.
  const TilePtr tileInPlan = plan.Get(tile);
  const bool isEmpty = !tileInPlan || tileInPlan->ZoneType(*root_.ProtoDB) == ZoneType::EMPTY;
  // An empty tile with a planned change is still passed on, since there is something to take back.
  if (mode == BuildModeType::ERASE && isEmpty && !plan.AnyChanges(tile))
    return ShowRefusal(root_.ShownBoard, tile, "NothingToClear");
  const int32_t before = plan.GetPlanningCount();
  tool_.Tap(tile);
  if (mode == BuildModeType::ERASE && !isEmpty) track("add", tileInPlan->Id);
  if (mode == BuildModeType::ROAD && isEmpty) track("add");  // removing a road does not count
  if (mode == BuildModeType::ZONE && plan.GetPlanningCount() > before) track("add");
  // A tap is refused if it has left neither a change on the tile nor another count. Taking back a
  // planned building lowers the count, say from 3 to 2, so it is no refusal, and showArrows then
  // finds no change here and shows none.
  const bool isRefused = !plan.AnyChanges(tile) && plan.GetPlanningCount() == before;
  if (mode == BuildModeType::ZONE && isRefused && plan.AnyPlanningChanges()) return;  // keep the arrows where they are
  if (mode == BuildModeType::ZONE) return showArrows(tile);
  hideArrows();
}

// A lesson allows only some tiles: the words rise over one of them, or ask to build if all are used.
void BuildAllController::pointToLesson(std::optional<TileCoordinates> touched) {
  const auto& enabledTiles = root_.BuildModeModel->EnabledTiles;
  if (root_.BuildModeModel->BuildMode.Value() == BuildModeType::NONE || !enabledTiles) return;
  const char* words = root_.BuildModeModel->AnyPlanningChanges() ? "PlaceRingedToo" : "PlaceRinged";
  // Any tile that is still allowed will do, so the first is taken.
  if (!enabledTiles->empty()) return ShowRefusal(root_.ShownBoard, TileCoordinates(*enabledTiles->begin()), words);
  // A click on a disabled button brings no tile, so in that case nothing is said once the allowed
  // tiles are used up.
  if (touched) ShowRefusal(root_.ShownBoard, *touched, "BuildModeTipPlaced");
}

void BuildAllController::beginDrag(TileCoordinates tile) {
  // The camera is locked only if the tool accepts the stroke; otherwise the drag can still move
  // the view.
  if (!IsClosing() && tool_.BeginStroke(tile)) cameraLock_ = CameraLockSystem::GetHandle();
}

void BuildAllController::dragToTile(TileCoordinates tile) {
  const int32_t before = strokeTiles_;
  tool_.Stroke(tile);
  // `Stroke` raises OnBuildScribble for a newly planned tile, which increases `strokeTiles_`. An
  // equal number means the finger is on a tile that added nothing, so there is no sound and the
  // arrows stay.
  if (strokeTiles_ == before) return;
  RaiseAudio(root_.BuildModeModel->BuildMode.Value() == BuildModeType::ROAD ? "PlanRoad" : "PlanZone");
  showArrows(tile);
}

void BuildAllController::endDrag() {
  tool_.EndStroke();
  // From here on the camera can move again, and dragToTile is not called until another stroke
  // begins.
  cameraLock_.release();
  if (root_.BuildModeModel->BuildMode.Value() == BuildModeType::ROAD) hideArrows();  // taps continue buildings, too
}

// Shows that a stroke can continue from here.
void BuildAllController::showArrows(TileCoordinates tile) {
  const BuildModeModel& plan = *root_.BuildModeModel;
  const ZoneType zone = plan.BuildZone.Value();
  // Roads have no limit here, and neither has a zone with a negative one. With a limit of 6 and 6
  // counted, the arrows and the bubble disappear.
  const int32_t limit = root_.GameboardModel->GetZoneLimit(zone);
  const bool mayBuildMore =
      plan.BuildMode.Value() == BuildModeType::ROAD || limit < 0 || plan.GetZoneCount(zone) < limit;
  if (!arrows_) return;
  // The touched tile must itself be part of the plan; after a building there is taken back,
  // nothing can continue from it.
  const bool canContinue = mayBuildMore && plan.AnyChanges(tile);
  const auto continues = [&](TileCoordinates step) {
    // One free neighbour is enough, ahead or behind, because a stroke can go either way along the
    // axis.
    return std::ranges::any_of(std::array{tile + step, tile - step}, [&](TileCoordinates next) {
      const TilePtr neighbour = plan.Get(next);
      return neighbour && neighbour->ZoneType(*root_.ProtoDB) == ZoneType::EMPTY &&
             root_.LandSubdivisionSystem->IsUnlocked(next.index);
    });
  };
  const bool continuesAlongX = continues({1, 0}), continuesAlongZ = continues({0, 1});
  using enum RoadArrows::State;
  // Equal answers for both axes give ALL, whether both are free or neither is. If only the
  // neighbours along x are free, the state is X.
  arrows_->ShowAt(tile, !canContinue ? NONE : continuesAlongX == continuesAlongZ ? ALL : continuesAlongX ? X : Z);
  if (zoningTool_) zoningTool_->SetState(canContinue);
}

// ---- leaving

void BuildAllController::Apply(bool preserveConstructionTime) {
  // Cars and people cannot cross a gap in a street, which is easily overlooked. The second attempt builds it.
  const auto separateRoad = hasWarnedOfGap_ ? std::nullopt : FindSeparatePlannedRoad(*root_.Systems);
  if (separateRoad) {
    hasWarnedOfGap_ = true;
    if (root_.BuildModeModel->BuildMode.Value() == BuildModeType::ROAD) BuildTipViewModel::Highlight();  // it says why
    return ShowRefusal(root_.ShownBoard, *separateRoad, "BuildModeTipRoadApart");
  }
  // True for a change that clears a tile where a decoration stands that would be lost. Such a plan
  // is carried out only after a question.
  const auto losesDecoration = [this](const auto& change) {
    const TilePtr existing = root_.GameboardModel->Get(TileCoordinates(change.first));
    return existing && change.second->IsEmptyPlot() && existing->ZoneType(*root_.ProtoDB) == ZoneType::FROSTING &&
           HasSomethingToLose(*existing);
  };
  if (std::ranges::none_of(root_.BuildModeModel->Planned(), losesDecoration))
    return carryOutPlan(preserveConstructionTime);
  // The answer may come after the controller has gone, so it is checked again before the plan is
  // carried out.
  AskToStore([this, self = weak_from_this(), preserveConstructionTime] {
    if (self.lock()) carryOutPlan(preserveConstructionTime);
  });
}

void BuildAllController::carryOutPlan(bool preserveConstructionTime) {
  // Counted and copied before applying, as the plan may no longer hold these changes when the
  // callbacks run.
  const int32_t plannedCount = root_.BuildModeModel->GetPlanningCount();
  std::vector<TileCoordinates> cleared;
  for (const auto& [tileIndex, tileData] : root_.BuildModeModel->Planned())
    if (tileData->IsEmptyPlot()) cleared.emplace_back(tileIndex);
  // Shown in advance and taken back below if the payment fails.
  if (view_) view_->ShowPaidPlan(true);
  const auto apply = [&](BuildModeModel::Done done) {
    // What has waited at a cleared building goes to the player, after the refund: its bubble would hang over bare
    // ground. Coins that do not fit go to a home, so without any home all stays.
    return tool_.Apply(
        [this, cleared, done = std::move(done)] {
          // Asked once before the loop, so that either all cleared tiles are collected from or
          // none.
          const bool hasHome = !root_.GameboardModel->GetTilesByType(ZoneType::HOME).empty();
          for (const TileCoordinates tile : cleared)
            if (hasHome) root_.CitySim->Earnings.Collect(tile);
          done();
        },
        preserveConstructionTime);
  };
  // False means the player cannot afford the plan. The toolbox then stays open with everything
  // still planned.
  if (!CarryOut(apply)) {
    if (!view_) return;
    view_->ShowPaidPlan(false);
    return view_->ShowCannotAfford();
  }
  Close([this, plannedCount] { track("close", "apply", plannedCount); });
}

void BuildAllController::TryClose() {
  // Taken now, because the count is sent only after closing, when the plan may be gone.
  const int32_t plannedCount = root_.BuildModeModel->GetPlanningCount();
  discardPlanAnd([this, plannedCount] { Close([this, plannedCount] { track("close", "cancel", plannedCount); }); });
}

// During a lesson the back key leaves the game instead.
bool BuildAllController::OnBackButton() {
  if (root_.InputSystem->Limits.HintObjects())
    ShowExitGame();
  else
    TryClose();
  return true;
}

void BuildAllController::Leave() {
  // Ended first, so that no touch reaches the tool while it is put away.
  subscriptions_.end();
  cameraLock_.release();
  if (arrows_) {
    // The bubble is an object of its own, so it is removed through its owner before the arrows are
    // destroyed.
    GuitarPick::Kill(arrows_->object());
    engine::destroy(engine::Ref<engine::SceneObject>(arrows_->object()));
  }
  tool_.PutAway();
}

void ShowBuildTools(const ToolSelection::Target& tool) {
  ModelRoot& root = ModelRoot::Instance();
  BuildModeModel& plan = *root.BuildModeModel;
  // If the toolbox is open, storage goes through the target like any other tool, so that a plan is
  // not dropped without a question.
  if (tool.mode == BuildModeType::STORAGE && !plan.IsBuildPanel.Value()) return ShowStorage();
  root.ToolBox->Choose(tool.zone);
  if (tool.mode != BuildModeType::NONE) plan.BuildModeTarget.SetValue(tool);  // an open toolbox switches to it
  if (!plan.IsBuildPanel.Value()) {
    // The target stays set here, because the new controller reads it in Initialize.
    root.InnerToDoList->Add(std::make_shared<BuildAllController>(root));
    return;
  }
  plan.BuildModeTarget.SetValue(std::nullopt);  // reset, or it would open later if a building is held now
  // Another screen may be in front, in which case the cast gives null and there is nothing to
  // switch.
  auto* toolbox = dynamic_cast<BuildAllController*>(ToDoList::Instance().Controller());
  if (tool.mode != BuildModeType::NONE || !toolbox) return;
  toolbox->TrySwitchTools(std::nullopt);  // back to the choice of tools; asks first if something is planned
  // If something was planned, the dialog is still waiting and the old mode is still set, so
  // nothing shakes.
  if (ToolShake* shake = ToolShake::Instance(); shake && plan.BuildMode.Value() == BuildModeType::NONE)
    shake->ShakeEmptiest();
}

}  // namespace game
