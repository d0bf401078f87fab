/*
 * Decides which tiles, buttons and hand gestures lead the player to the next step of the quest,
 * and what accepts input meanwhile. SetHints(), called when the plan, the board or the screens
 * change, clears the old choice and builds a new one: chooseHints() goes by the screen on top,
 * then holdBackHints() removes what has to wait. The result lies in wanted_, which onUpdate()
 * shows, in enabledUI_, which the input system reads, and in EnabledTiles of the build plan. On
 * the planning screens, tiles come before gestures, because hintGestures() reads what hintTiles()
 * left. Forced hints and a frozen quest outlive a rebuild.
 */
#include "game/play/quests/quest_hints.h"

#include "engine/scene/world.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/projects/project_monitoring_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/building.h"
#include "game/data/save/player_blob.h"
#include "game/input/input_system.h"
#include "game/play/board/into_view.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/quests/quest_card.h"
#include "game/play/quests/quest_story.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/board_look.h"

namespace game {

namespace {
std::string toolOf(ZoneType zone) {
  switch (zone) {
    case ZoneType::HOME:
      return "Tools/Home";
    case ZoneType::SHOP:
      return "Tools/Shop";
    case ZoneType::OFFICE:
      return "Tools/Office";
    case ZoneType::FACTORY:
      return "Tools/Factory";
    // ROAD ends up here too, so HintTool() ignores it and wantedTool() needs a case of its own for
    // it.
    default:
      return "";
  }
}
}  // namespace

QuestHints* QuestHints::Instance() { return engine::singleton<QuestHints>.get(); }

void QuestHints::onStarted() {
  engine::singleton<QuestHints> = this;
  const ModelRoot* root = ModelRoot::Current();
  // root_ stays null then, which SetHints() and onDestroyed() check before they touch the model.
  if (!root || !root->Systems || !root->InnerToDoList) return setUpdates(Updates::None);
  root_ = root;
  // Evaluated at each call, so the input system gets the current limit, or null without one.
  // onDestroyed() takes the function back, as it captures this object.
  InputSystem::Instance().Limits.HintUI = [this] { return enabledUI_ ? &*enabledUI_ : nullptr; };
  if (HUDPanels* panels = HUDPanels::Instance()) listen(panels->Changed, [this] { SetHints(); });
  listen(root->QuestStory->Progressed, [this] { SetHints(); });
  listen(root->InnerToDoList->Settled, [this] { SetHints(); });
  for (ToDoList* list : {&*root->InnerToDoList, &*root->OuterToDoList})
    listen(list->OnControllerChanged, [this] { SetHints(); });
  listen(root_->ProjectMonitoringSystem->OnProjectStatusChanged, [this](const auto&) { SetHints(); });
  BuildModeModel& plan = *root_->BuildModeModel;
  listen(plan.TilesChanged, [this] { SetHints(); });
  listen(root_->GameboardModel->TilesChanged, [this] { SetHints(); });
  const auto chosen = [this, &plan] {
    // Choosing the tool that a forced hint points at fulfils the hint. Mode and zone change
    // separately, so both are listened to.
    if (plan.BuildMode.Value() == BuildModeType::ZONE)
      ProcessForcedHint(QuestHintType::TOOLS, toolOf(plan.BuildZone.Value()));
    SetHints();
  };
  listen(root_->LocalPlayerInfo->Blob.CompletedQuest.Changed, [this] { forcedHint_.reset(); });
  listen(plan.BuildMode.Changed, chosen);
  listen(plan.BuildZone.Changed, chosen);
  SetHints();
}

void QuestHints::onDestroyed() {
  if (!root_) return;
  InputSystem::Instance().Limits.HintUI = nullptr;
  // The set belongs to the build plan, where the restriction would otherwise remain.
  if (ModelRoot::Current()) root_->BuildModeModel->EnabledTiles.reset();
}

// May be null. A frozen quest goes first, so hints stay with it even when the player's current
// quest changes.
const ProtoQuest* QuestHints::quest() const {
  return frozenQuest_ ? frozenQuest_ : QuestHelper::GetQuest(root_->LocalPlayerInfo->Blob, *root_->ProtoDB);
}

// ---- for other modules ----------------------------------------------------------------------------------------------

const std::optional<TileSet>& QuestHints::EnabledTiles() const { return root_->BuildModeModel->EnabledTiles; }

void QuestHints::ClearHints() {
  wanted_ = {};
  enabledUI_.reset();
  // A missing set restricts nothing, whereas an empty one enables no tile.
  root_->BuildModeModel->EnabledTiles.reset();
  hasPlannedTiles_ = false;
}

void QuestHints::ForceAllowInput(bool isAllowed) {
  isAllInputAllowed_ = isAllowed;
  // The choice stays empty even if isAllowed is false; hints return with the next SetHints().
  ClearHints();
  reportLimit();
}

void QuestHints::ForceHint(QuestHintType type, std::string target, float delaySeconds) {
  // A newer hint replaces one that still waits for its delay; one already in force stays until the
  // new delay is over.
  forcedHintRoutine_.stop();
  forcedHintRoutine_ = start(forceLater(type, std::move(target), delaySeconds));
}

engine::Routine QuestHints::forceLater(QuestHintType type, std::string target, float delaySeconds) {
  if (delaySeconds > 0) co_yield engine::Seconds{delaySeconds};
  forcedHint_ = {type, std::move(target)};
  SetHints();
}

void QuestHints::ProcessForcedHint(QuestHintType type, std::string_view source) {
  // Both must match: a forced "Tools/Home" stays if the player chooses "Tools/Shop".
  if (!forcedHint_ || forcedHint_->first != type || forcedHint_->second != source) return;
  forcedHint_.reset();
  SetHints();
}

void QuestHints::HintTool(ZoneType zone, float delaySeconds) {
  if (std::string tool = toolOf(zone); !tool.empty()) ForceHint(QuestHintType::TOOLS, std::move(tool), delaySeconds);
}

void QuestHints::FreezeHints() {
  // Calls nest and the first one picks the quest: after two calls and one ThawHints() the count is
  // 1 and that quest still holds.
  if (freezeCount_++ == 0) frozenQuest_ = QuestHelper::GetQuest(root_->LocalPlayerInfo->Blob, *root_->ProtoDB);
}
void QuestHints::ThawHints() {
  freezeCount_ = std::max(0, freezeCount_ - 1);  // after a restart, this may be called without FreezeHints
  if (freezeCount_ == 0) frozenQuest_ = nullptr;
}

bool QuestHints::IsQuestWaitingForGameboardInteraction() const {
  const ProtoQuest* current = root_ ? quest() : nullptr;
  if (!current || !AreToolsOnTop()) return false;
  // With three hinted tiles of which two have planned changes, this is still true; without hinted
  // tiles it is false.
  return std::any_of(current->MakeZoneHints.begin(), current->MakeZoneHints.end(),
                     [&](const ProtoQuestHintCoord& hint) {
                       return !root_->BuildModeModel->AnyChanges({hint.X, hint.Z});
                     });
}

// ---- what to show --------------------------------------------------------------------------------------------------

void QuestHints::SetHints() {
  if (!root_ || gone()) return;
  // Read before ClearHints() resets the set, so that the view moves when tiles appear and not at
  // each rebuild.
  const bool hadTiles = EnabledTiles().has_value();
  ClearHints();
  if (!isAllInputAllowed_ && !IsBuildingCardOnTop()) {
    chooseHints();
    holdBackHints();
  }
  if (ToDoList::OuterInstance().Controller()) wanted_.gestures.clear();  // a lesson is open
  if (EnabledTiles() && !hadTiles) BringLessonIntoView(*root_);
  reportLimit();
  setUpdates(Updates::Update);  // shown in the next frame, once for all calls
}

// The card shows it, or it is active without one.
static bool isQuestShown(const QuestViewModel& card) {
  const auto state =
      AreProjectBooksOnTop() ? card.GetStateBelowScreens() : card.GetState();  // the books cover the card
  return state == QuestViewModel::State::OPEN || state == QuestViewModel::State::SILENT;
}

void QuestHints::chooseHints() {
  if (AreToolsOnTop()) {
    if (holdsWantedTool() && !hintTiles()) hintButtons(QuestHintType::BUILD);
    hintGestures();
    addForcedHint(QuestHintType::TOOLS);
  } else if (IsMergeScreenOnTop()) {
    if (!wantedTool()) hintTiles();
    hintButtons(isCarriedBuildingPlaced() ? QuestHintType::BUILD : QuestHintType::PLAN);
    hintGestures();
  } else if (AreProjectBooksOnTop()) {
    hintButtons(QuestHintType::ENHANCEMENT);
    hintGestures();
  } else if (!ToDoList::Busy()) {
    hintGestures();
    const bool isCityPanelShown = HUDPanels::Instance() && HUDPanels::Instance()->Showing(pieces::kCityPanel);
    if (!hintTiles()) hintButtons(isCityPanelShown ? QuestHintType::TOOLS : QuestHintType::CITY);
    // If the tool itself cannot be found, the build button is highlighted in its place.
    addForcedHint(QuestHintType::TOOLS, UIContext::Instance().BuildButton.get());
  }
}

// Hints wait until the card shows the quest, and while something is under construction.
void QuestHints::holdBackHints() {
  const auto limitsButtons = [&] { return enabledUI_ && !enabledUI_->empty(); };
  const QuestStory* story = QuestStory::Instance();
  const bool isComplete = story && story->IsCompletePending();
  const QuestViewModel* card = QuestViewModel::Instance();
  // The hints of a frozen quest go on, whatever the card shows.
  if (card && !frozenQuest_ && (isComplete || !isQuestShown(*card))) {
    if (limitsButtons()) {
      // If the player took a tool before the quest began, they may use it; the hints wait until it is put away.
      if (AreToolsOnTop())
        ClearHints();
      else
        limitToBoard();
    }
    // Tiles are left here if no buttons were limited, as on the merge screen, where hintTiles()
    // does not set enabledUI_. The empty set then keeps all tiles disabled.
    if (EnabledTiles() && !EnabledTiles()->empty()) {
      ClearHints();
      root_->BuildModeModel->EnabledTiles.emplace();
    }
    if (!wanted_.gestures.empty()) ClearHints();
    // What is left can only be a forced hint, since other button hints set a limit and were
    // cleared above. It may stay while the card is away, but not once the quest is complete.
    if (isComplete) wanted_.buttons.clear();
  }
  // During construction, hints that limit no buttons stay, such as a forced one; a story that
  // blocks hints removes those too.
  if (limitsButtons() && root_->GameboardModel->AnyConstructing()) limitToBoard();
  if (story && story->AreHintsBlocked()) limitToBoard();
}

// Part of each limit set here, so these roots still take input beside the hinted buttons.
InputLimits::Roots QuestHints::board() const {
  return {InputSystem::Instance().CatchAllObject, UIContext::Instance().GuitarPickRoot};
}

void QuestHints::limitToBoard() {
  // Has to come first, as it also resets enabledUI_.
  ClearHints();
  enabledUI_ = board();
}

// The tool for the building that the quest asks for, if it is in the toolbox. Other buildings are placed by hand.
std::optional<ZoneType> QuestHints::wantedTool() const {
  const ProtoQuest* current = quest();
  if (!current || current->goalType != QuestGoalType::BUILD) return std::nullopt;
  const auto* building = root_->ProtoDB->GetDataByTypeAndId<ProtoBuilding>(current->goalTileId);
  if (!building || !building->ZoneData) return std::nullopt;
  const ZoneType zone = building->ZoneData->Type;
  return zone == ZoneType::ROAD || !toolOf(zone).empty() ? std::optional(zone) : std::nullopt;
}

// Without the right tool, restricted tiles would only keep the player from choosing it.
bool QuestHints::holdsWantedTool() const {
  const BuildModeModel& plan = *root_->BuildModeModel;
  const BuildModeType tool = plan.BuildMode.Value();
  const auto zone = wantedTool();
  if (!zone) return tool != BuildModeType::NONE;
  // Roads have a mode of their own, while zones share one: if SHOP is wanted, ZONE mode with HOME
  // chosen is not enough.
  return *zone == ZoneType::ROAD ? tool == BuildModeType::ROAD
                                 : tool == BuildModeType::ZONE && plan.BuildZone.Value() == *zone;
}

// True while one of the tiles is still empty; buttons are not highlighted until then.
bool QuestHints::hintTiles() {
  const ProtoQuest* current = quest();
  const bool isPlanning = AreToolsOnTop() || IsMergeScreenOnTop();
  if (!current || (ToDoList::Busy() && !isPlanning)) return false;
  const std::vector<ProtoQuestHintCoord>& tiles = isPlanning ? current->MakeZoneHints : current->CityHints;
  if (tiles.empty()) return false;
  BuildModeModel& plan = *root_->BuildModeModel;
  bool hasEmptyTile = false;
  plan.EnabledTiles.emplace();
  for (const ProtoQuestHintCoord& hint : tiles) {
    const TileCoordinates tile(hint.X, hint.Z);
    // A tile with planned changes is neither highlighted nor enabled any more, but it makes
    // hintGestures() choose PLAN over PLAN_NEW.
    if (plan.AnyChanges(tile)) {
      hasPlannedTiles_ = true;
      continue;
    }
    wanted_.tiles[tile.index] = hint.hintPrefabId;
    plan.EnabledTiles->add(tile.index);
    const TilePtr existing = plan.Get(tile);
    // With one planned, one occupied and one empty tile, two stay enabled and the result is true.
    // Once the empty one is planned too, the result is false and buttons can be hinted.
    hasEmptyTile |= !existing || existing->ZoneType(*root_->ProtoDB) == ZoneType::EMPTY;
  }
  // All of them are used and the quest is not complete: the player needs another place.
  if (isPlanning && !hasEmptyTile && !hasPlannedTiles_) {
    wanted_.tiles.clear();
    plan.EnabledTiles.reset();
    return true;
  }
  if (!IsMergeScreenOnTop()) enabledUI_ = board();
  return hasEmptyTile;
}

// Does not restrict the player, and is not shown beside another hand.
void QuestHints::addForcedHint(QuestHintType type, engine::SceneObject* wayThere) {
  if (!forcedHint_ || forcedHint_->first != type || !wanted_.gestures.empty()) return;
  engine::SceneObject* found = engine::World::current().find(forcedHint_->second);
  // With neither, nothing is added, but forcedHint_ stays and is tried again at the next
  // SetHints().
  if (found || wayThere) wanted_.buttons.emplace_back(found ? found : wayThere);
}

void QuestHints::hintButtons(QuestHintType type) {
  const engine::World& world = engine::World::current();
  // chooseHints() adds a forced tool itself, after the gestures; here it could be added twice.
  if (type != QuestHintType::TOOLS) addForcedHint(type);
  const ProtoQuest* current = quest();
  if (!current) return;
  InputLimits::Roots found;
  for (const ProtoQuestHint& hint : current->Hints) {
    if (hint.Type != type) continue;
    if (engine::SceneObject* button = world.find(hint.GameObjectName)) {
      found.emplace_back(button);
    } else if (!std::exchange(isRetrying_, true)) {
      // One retry serves all missing buttons, as isRetrying_ stays set until it runs.
      start(retryNextFrame());
    }
  }
  // Input is not limited to buttons that do not exist yet, which would leave the player nothing to
  // press.
  if (found.empty()) return;
  // Copied before the roots of the board join the list: those take input but are not highlighted.
  wanted_.buttons.insert(wanted_.buttons.end(), found.begin(), found.end());
  for (const auto& root : board()) found.push_back(root);
  enabledUI_ = std::move(found);
}

engine::Routine QuestHints::retryNextFrame() {
  co_yield engine::NextFrame{};
  // Reset first, so that SetHints() can start another retry if a button is still missing.
  isRetrying_ = false;
  SetHints();
}

// Hints pause once the player has planned enough, and while what they have begun is under construction.
bool QuestHints::IsUnderWay(const ProtoQuest& quest) const {
  if (quest.goalType != QuestGoalType::BUILD) return false;
  const GameboardModel& board = *root_->GameboardModel;
  const TileSet* sites = board.GetTilesById(quest.goalTileId);
  int32_t promised =
      root_->LocalPlayerInfo->Blob.QuestProgress.Value() + root_->BuildModeModel->GetPlanningCount(quest.goalTileId);
  // With a goal of 3, one done, one planned and one under construction give 1 + 1 + 1 = 3, so the
  // hints pause. If sites is null, it adds nothing.
  for (const int32_t site : sites ? *sites : TileSet()) promised += board.constructing.contains(site);
  return promised >= quest.goalAmount;
}

bool QuestHints::canBuyPage() const {
  const ProjectMonitoringSystem& books = *root_->ProjectMonitoringSystem;
  const ProtoProjectSchedule* ripest = books.SuggestedSchedule();
  return ripest && books.HasNextProject(*ripest);
}

void QuestHints::hintGestures() {
  const ProtoQuest* current = quest();
  if (!current || IsUnderWay(*current)) return;
  // The hand shows where to use the right tool: a player who follows it with another one would lay a road there.
  if (AreToolsOnTop() && root_->BuildModeModel->BuildMode.Value() != BuildModeType::NONE && !holdsWantedTool()) return;
  if (!ToDoList::Busy() && current->goalType == QuestGoalType::PROJECT_COMPLETE && !canBuyPage())
    return;  // cannot be paid for yet
  const QuestHintType planType = hasPlannedTiles_ ? QuestHintType::PLAN : QuestHintType::PLAN_NEW;
  QuestHintType type = QuestHintType::CITY;
  if (AreProjectBooksOnTop()) type = QuestHintType::ENHANCEMENT;
  if (IsMergeScreenOnTop()) type = isCarriedBuildingPlaced() ? QuestHintType::BUILD : planType;
  // Checked last, so the tools win over the types above. With no tile left to highlight, the hand
  // shows the BUILD gesture.
  if (AreToolsOnTop()) type = wanted_.tiles.empty() ? QuestHintType::BUILD : planType;
  for (const ProtoQuestHintGesture& gesture : current->Gestures) {
    if (gesture.Type == type) wanted_.gestures.insert(gesture.hintPrefabId);
  }
}

// ---- showing it ----------------------------------------------------------------------------------------------------

void QuestHints::reportLimit() {
  // Raised when a limit appears or goes, not when one replaces another. SetHints() reports after
  // its rebuild, so listeners do not notice that the limit was cleared in between.
  if (isLimited_ == enabledUI_.has_value()) return;
  isLimited_ = !isLimited_;
  LimitChanged.raise();
}

void QuestHints::onUpdate() {
  // Once Update() returns false, updates rest until SetHints() turns them on again.
  if (!shown_.Update(wanted_, object(), hintPrefab)) setUpdates(Updates::None);
}

}  // namespace game
