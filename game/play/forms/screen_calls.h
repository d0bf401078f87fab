// Screens of the city, opened through promised controllers.
#pragma once

#include <glm/geometric.hpp>

#include "engine/ui/rect.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/input/input_system.h"
#include "game/play/forms/view_forms.h"
#include "game/play/hud/hud_screens.h"
#include "game/play/hud/pieces.h"
#include "game/play/inspect/inspect_screens.h"
#include "game/play/minigame/minigame_system.h"
#include "game/play/projects/project_screens.h"
#include "game/play/quests/quest_screens.h"
#include "game/play/tasks/task_screens.h"
#include "game/play/tools/tool_screens.h"
#include "game/ui/screens/to_do_list.h"

namespace game::forms {

// The test is strict, so a finger that has moved exactly the touch slop still counts as a tap.
inline bool IsDrag(const engine::PointerEvent& finger) {  // far enough to close a screen
  return glm::length(finger.delta) > InputSystem::kTouchSlopPixels;
}

// ---- inspecting ----
struct BuildingInspectController {
  static void Show(TileCoordinates tile) { ShowBuildingInspect(tile); }
};
struct HappinessInspectController {
  static void Show() { ShowHappinessInspect(); }
};
struct CitizenInspectController {
  // This one name is used both to close the card and to ask whether it is on top, so it has to
  // match the name the screen is opened under.
  static constexpr const char* kName = "CitizenInspect";
  static void Show(std::shared_ptr<Citizen> hero) { ShowCitizenInspect(std::move(hero)); }
  static void HandleTileClick(TileCoordinates /*any*/) { CloseInspection(kName); }
  // The tile is only passed along and then ignored: a drag beyond the slop closes the card
  // wherever it happens, and a smaller one leaves it open.
  static void HandleTileDrag(TileCoordinates tile, const engine::PointerEvent& finger) {
    if (IsDrag(finger)) HandleTileClick(tile);
  }
  static void HandleFocusPointChanged() {  // keeps the citizen beside the card
    // The name is tested first because Controller() may belong to another screen, which must not
    // be resumed by a change of focus here.
    if (ToDoList::Instance().IsOnTop(kName)) ToDoList::Instance().Controller()->Resume();
  }
  static void RecalculateCameraOffset(const glm::vec3& /*anchor*/, float /*seconds*/) { HandleFocusPointChanged(); }
  // The open screen moves its card and its light itself.
  static engine::Routine SpotlightLoop() { co_return; }
  // Has nothing to wait for and leaves the rect as it was, so code that runs it simply goes on.
  static engine::Routine TweenPick(engine::Rect& /*card*/) { co_return; }
};

// ---- land, and things to buy ----
struct SubdivisionPurchaseDialogController {
  static constexpr const char* ID = "SubdivisionPurchaseDialog";
  static void Show(const ProtoSubdivision& land) { ShowSubdivisionPurchase(land); }
};
struct StorePanelController {
  static constexpr const char* ID = "StorePanel";
  // An omitted callback arrives as an empty std::function, which throws if it is called without
  // being tested first.
  static void Show(std::function<void()> closeCallback = {}) { ShowStorePanel(std::move(closeCallback)); }
};

// ---- earnings ----
struct CollectOfflineDialogController {
  static void Show(const std::string& cityId) { ShowOfflineEarnings(cityId); }
};
struct CollectMinigameDialogController {
  static void Show(int64_t /*host*/, const std::string& cityId, const std::string& minigameId) {
    // The id is captured by copy because the callback can run after the caller's string is gone.
    // The game counts as played when the callback runs, not when the dialog opens.
    ShowMinigameWinnings(cityId, minigameId, [minigameId] { MinigameSystem::Instance().MinigamePlayed(minigameId); });
  }
};

// ---- tasks and results ----
struct AdvisorSceneController {
  static constexpr const char* ID = "AdvisorScene";
  static void Show(const ProtoQuest& quest, std::string suffix) { ShowAdvisorScene(quest, std::move(suffix)); }
};
struct DynamicQuestDialogController {
  static constexpr const char* ID = "DynamicQuestDialog";
  static void Show() { ShowDailyTasks(); }
};
struct DynamicQuestButtonViewModel {
  // Both are aliases of the HUD pieces' own names, so a tween asked for here finds the same piece.
  static constexpr const char *kHUDTweenId = pieces::kDynamicQuestContents,
                              *kToastHUDTweenId = pieces::kDynamicQuestToast;
};
struct EnhancementDialogController {
  static constexpr const char* ID = "EnhancementDialog";
  static void Show(const ProtoProjectSchedule* schedule) { ShowProjectBooks(schedule); }
  static void Close() { CloseProjectBooks(); }
  static void HandleTileClick(TileCoordinates /*any*/) { Close(); }
  // Movement within the slop does nothing, so an unsteady finger does not shut the books.
  static void HandleTileDrag(TileCoordinates /*any*/, const engine::PointerEvent& finger) {
    if (IsDrag(finger)) Close();
  }
};
// What the animators of a page are told.
struct EnhancementDialogViewModel {
  // Triggers are matched by text, so a change here needs the same change in the animators.
  static constexpr const char *kAnimatorTrigger_FromLeft = "in_from_left",
                              *kAnimatorTrigger_FromRight = "in_from_right",
                              *kAnimatorTrigger_FromDown = "in_from_down", *kAnimatorTrigger_Out = "out",
                              *kAnimatorTrigger_Cancel = "cancel_out";
};
// The static Show overloads open the dialog and touch none of the fields below. The fields
// describe one announcement for the statistics and have to be filled in separately.
struct ProjectCompleteDialogController {
  using AnnouncementType = game::AnnouncementType;
  static constexpr const char* ID = "ProjectCompleteDialog";
  static void Show(const ProtoProject* project) {
    // A null project opens nothing.
    if (project) ShowProjectComplete(*project);
  }
  static void Show(AnnouncementType type, std::string discoveryId = {}) {
    ShowAnnouncement(type, std::move(discoveryId));
  }

  // How the statistics name an announcement.
  AnnouncementType Type = AnnouncementType::ProjectComplete;
  // Left empty for a unique discovery; StatKingdom tells the two kinds of discovery apart by this
  // alone.
  std::string DiscoveryId;
  const ProtoProject* ProtoData = nullptr;
  void SetType(AnnouncementType type) { Type = type; }
  bool IsProject() const { return Type == AnnouncementType::ProjectComplete; }
  // The type is tested before the id: ProjectComplete gives "project_complete" even if an id is
  // set. Any other type gives "discovery" with the id "park" and "discovery_unique" with an empty
  // one.
  std::string StatKingdom() const {
    return IsProject() ? "project_complete" : DiscoveryId.empty() ? "discovery_unique" : "discovery";
  }
  // A project without its ProtoData falls back to DiscoveryId, which is empty unless someone set
  // it.
  std::string StatFamily() const { return IsProject() && ProtoData ? ProtoData->id : DiscoveryId; }
};
struct ProjectCompleteViewModel {
  // Held by reference, so the scene object must outlive this struct, and every item flies from the
  // same anchor.
  engine::SceneObject& _buildingAnchor;
  engine::Transform& GetDooberAnchor(const std::string& /*item*/) const { return _buildingAnchor.transform(); }
};

}  // namespace game::forms
