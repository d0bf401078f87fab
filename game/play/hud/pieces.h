// Ids of the HUD's parts, as the templates name them: content/templates/Interface/HUD.json has most of them.
#pragma once

namespace game::pieces {

// Pieces that slide away (`HUDTween`).
inline constexpr const char *kTopBar = "TopBar", *kVisitBar = "VisitBar", *kBuildButton = "BuildButton",
                            *kStoreButton = "StoreButton", *kTeamButton = "TeamButton", *kBooks = "Books",
                            *kQuestCard = "QuestCard", *kBuildTip = "BuildTip",
                            *kDiagram = "Diagram";  // no piece of its own: the build button gives way to it
// The daily tasks and deliveries.
inline constexpr const char *kDynamicQuestButton = "DynamicQuestButton",
                            *kDynamicQuestContents = "DynamicQuestContents", *kDynamicQuestToast = "DynamicQuestToast",
                            *kDynamicQuestDialogHint = "DynamicQuestDialogHint",
                            *kDynamicQuestButtonMaster = "DynamicQuestButtonMaster";  // in the quest card's place
// Only in older templates.
inline constexpr const char *kBuildPanelButton = "BuildPanelButton", *kSocialButtons = "SocialButtons",
                            *kDebugButton = "DebugButton", *kDebugButtonAlt = "DebugButtonAlt";

// Panels at the lower edge (`HUDPanels`).
inline constexpr const char *kCityPanel = "CityPanel", *kProjectPanel = "ProjectPanel", *kInspectPanel = "InspectPanel",
                            *kVisitPanel = "VisitPanel", *kSpeech = "AdvisorPopPanel",
                            *kSpeechOverTools = "AdvisorPopPanelBuild", *kSpeechOverStorage = "AdvisorPopPanelStorage";
// These clear the place; the last two also tell that it belongs to the tools or the storage.
inline constexpr const char *kNoPanel = "_", *kTools = "BuildTip", *kStorage = "Storage";

}  // namespace game::pieces
