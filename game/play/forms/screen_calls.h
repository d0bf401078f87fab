// Screens of the city, opened through promised controllers.
#pragma once

#include "game/data/records/quest.h"
#include "game/play/hud/hud_screens.h"
#include "game/play/inspect/inspect_screens.h"
#include "game/play/minigame/minigame_system.h"
#include "game/play/projects/project_screens.h"
#include "game/play/quests/quest_screens.h"
#include "game/play/tasks/task_screens.h"
#include "game/play/tools/tool_screens.h"

namespace game::forms {

// ---- inspecting ----
struct BuildingInspectController {
  static void Show(TileCoordinates tile) { ShowBuildingInspect(tile); }
};
struct HappinessInspectController {
  static void Show() { ShowHappinessInspect(); }
};
struct CitizenInspectController {
  static void Show(std::shared_ptr<Citizen> hero) { ShowCitizenInspect(std::move(hero)); }
};

// ---- land, and things to buy ----
struct SubdivisionPurchaseDialogController {
  static constexpr const char* ID = "SubdivisionPurchaseDialog";
  static void Show(const ProtoSubdivision& land) { ShowSubdivisionPurchase(land); }
};
struct StorePanelController {
  static constexpr const char* ID = "StorePanel";
  static void Show(std::function<void()> closeCallback = {}) { ShowStorePanel(std::move(closeCallback)); }
};

// ---- earnings ----
struct CollectOfflineDialogController {
  static void Show(const std::string& cityId) { ShowOfflineEarnings(cityId); }
};
struct CollectMinigameDialogController {
  static void Show(int64_t /*host*/, const std::string& cityId, const std::string& minigameId) {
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
struct EnhancementDialogController {
  static constexpr const char* ID = "EnhancementDialog";
  static void Show(const ProtoProjectSchedule* schedule) { ShowProjectBooks(schedule); }
  static void Close() { CloseProjectBooks(); }
};
struct ProjectCompleteDialogController {
  using AnnouncementType = game::AnnouncementType;
  static constexpr const char* ID = "ProjectCompleteDialog";
  static void Show(const ProtoProject* project) {
    if (project) ShowProjectComplete(*project);
  }
  static void Show(AnnouncementType type, std::string discoveryId = {}) {
    ShowAnnouncement(type, std::move(discoveryId));
  }
};

}  // namespace game::forms
