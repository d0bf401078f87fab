// The running session: a pointer to each of its systems, null before the system exists and once it ends. Include the
// header of each system that you use; this one only declares their classes, so it costs nothing.
//
//   void Shop::onStarted() { board_ = ModelRoot::Instance().GameboardModel; }
//
// Components made by templates, and functions that open a screen, ask here. All others get what they need from their
// caller: single systems; `CityRoot`, if they need several of the city's; or the whole list, if they also need others.
// game/entry/session.cpp fills it.
#pragma once

namespace game {

// What the screens, bubbles and quests over the city use: nothing of accounts, neighbours or sound.
struct CityRoot {
  CityRoot() = default;
  CityRoot(const CityRoot&) = delete;

  // ---- the player, and changes to the save ----
  class ProtoDatabase* ProtoDB = nullptr;
  class LocalPlayerInfo* LocalPlayerInfo = nullptr;
  class ClientTransactionProcessor* TransactionProcessor = nullptr;
  class Purse* Purse = nullptr;

  // ---- the city ----
  class CitySystems* Systems = nullptr;  // owns the systems below
  class GameboardModel* GameboardModel = nullptr;
  class BuildModeModel* BuildModeModel = nullptr;
  class ToolBox* ToolBox = nullptr;
  class CitySim* CitySim = nullptr;
  class CitySimFast* CitySimFast = nullptr;
  class RoutingSystem* RoutingSystem = nullptr;
  class HappinessSystem* HappinessSystem = nullptr;
  class LandSubdivisionSystem* LandSubdivisionSystem = nullptr;
  class ProjectMonitoringSystem* ProjectMonitoringSystem = nullptr;

  // ---- view and input ----
  class InputSystem* InputSystem = nullptr;
  class GameboardInputSystem* GameboardInputSystem = nullptr;
  struct ShownBoard* ShownBoard = nullptr;  // null unless the city's scene is loaded
  class GameboardCameraSystem* GameboardCameraSystem = nullptr;

  // ---- screens ----
  struct ScreenRequests* ScreenRequests = nullptr;
  class UIContext* UIContext = nullptr;
  class ToDoList *OuterToDoList = nullptr, *InnerToDoList = nullptr;
  class QuestStory* QuestStory = nullptr;
  class TaskDay* TaskDay = nullptr;
  class Timeline* BogTimeline = nullptr;  // follows the frames
};

struct ModelRoot : CityRoot {
  ModelRoot();
  ~ModelRoot();
  static ModelRoot& Instance();  // throws NoObject between two sessions
  static ModelRoot* Current();

  bool IsFirstLoad = false;  // this start has created a new player

  // ---- actions, time and content ----
  class TransactionContext* TransactionContext = nullptr;
  class ProtoExpressionBaseEvalContext* ExpressionEvalContext = nullptr;
  class ModelRootInventoryHelper* InventoryHelper = nullptr;
  class ClientPackages* ClientPackages = nullptr;
  class GameTexts* Texts = nullptr;
  class Scheduler *SimulationScheduler = nullptr, *RealtimeScheduler = nullptr;
  class Timeline* RealtimeTimeline = nullptr;  // follows real time, also in the background
  class LoadingReport* LoadReport = nullptr;

  // ---- input, graphics and sound ----
  class InputDisablerSystem* InputDisablerSystem = nullptr;
  class CameraLockSystem* CameraLockSystem = nullptr;
  class MaterialMapper* MaterialMapper = nullptr;
  class FrameRateSystem* FrameRateSystem = nullptr;
  class PerformanceSystem* PerformanceSystem = nullptr;
  class SoundSystem* SoundSystem = nullptr;
  class GameSounds* GameSounds = nullptr;

  // ---- screens ----
  class DialogScrimSystem* DialogScrimSystem = nullptr;
  class BackButtonStack* BackButtonStack = nullptr;
  class SceneTransitionHelper* SceneTransitionHelper = nullptr;
  class FTUESystem* FTUESystem = nullptr;
  class MinigameSystem* MinigameSystem = nullptr;

  // ---- other players, messages and statistics ----
  class PlayerSummaryCache* PlayerSummaries = nullptr;
  class PlayerNameCache* PlayerNameCache = nullptr;
  class SocialManager* SocialManager = nullptr;
  class GameFacebookWrapper* GameFacebookWrapper = nullptr;
  class ChatManager* ChatManager = nullptr;
  class ComplianceHelper* ComplianceHelper = nullptr;
  class Accounts* Accounts = nullptr;
  class NotificationManager* NotificationManager = nullptr;
  class PushMessages* PushMessages = nullptr;
  class StatManager* Stats = nullptr;
  class SessionStartStats* SessionStartStats = nullptr;
};

}  // namespace game
