// The running session: a pointer to each of its systems, null before the system exists and once it ends. Include the
// header of each system that you use; this one includes none, so it costs nothing.
//
//   void Shop::onStarted() { board_ = ModelRoot::Instance().GameboardModel; }
//
// Components made by templates, and functions that open a screen, ask here. All others get what they need from their
// caller: single systems; `CityRoot`, if they need several of the city's; or the whole list, if they also need others.
// game/entry/session.cpp fills it.
#pragma once

namespace game {

class Accounts;
class BackButtonStack;
class BuildModeModel;
class CameraLockSystem;
class ChatManager;
class CitySim;
class CitySimFast;
class CitySystems;
class ClientPackages;
class ClientTransactionProcessor;
class ComplianceHelper;
class DialogScrimSystem;
class FTUESystem;
class FrameRateSystem;
class GameFacebookWrapper;
class GameSounds;
class GameTexts;
class GameboardCameraSystem;
class GameboardInputSystem;
class GameboardModel;
class HappinessSystem;
class InputDisablerSystem;
class InputSystem;
class LandSubdivisionSystem;
class LoadingReport;
class LocalPlayerInfo;
class MaterialMapper;
class MinigameSystem;
class ModelRootInventoryHelper;
class NotificationManager;
class PerformanceSystem;
class PlayerNameCache;
class PlayerSummaryCache;
class ProjectMonitoringSystem;
class ProtoDatabase;
class ProtoExpressionBaseEvalContext;
class Purse;
class PushMessages;
class QuestStory;
class RoutingSystem;
class SceneTransitionHelper;
class Scheduler;
class SessionStartStats;
class SocialManager;
class SoundSystem;
class StatManager;
class TaskDay;
class ToDoList;
class Timeline;
class ToolBox;
class TransactionContext;
class UIContext;
struct ShownBoard;
struct ScreenRequests;

// What the screens, bubbles and quests over the city use: nothing of accounts, neighbours or sound.
struct CityRoot {
  CityRoot() = default;
  CityRoot(const CityRoot&) = delete;

  // ---- the player, and changes to the save ----
  game::ProtoDatabase* ProtoDB = nullptr;
  game::LocalPlayerInfo* LocalPlayerInfo = nullptr;
  ClientTransactionProcessor* TransactionProcessor = nullptr;
  game::Purse* Purse = nullptr;

  // ---- the city ----
  CitySystems* Systems = nullptr;  // owns the systems below
  game::GameboardModel* GameboardModel = nullptr;
  game::BuildModeModel* BuildModeModel = nullptr;
  game::ToolBox* ToolBox = nullptr;
  game::CitySim* CitySim = nullptr;
  game::CitySimFast* CitySimFast = nullptr;
  game::RoutingSystem* RoutingSystem = nullptr;
  game::HappinessSystem* HappinessSystem = nullptr;
  game::LandSubdivisionSystem* LandSubdivisionSystem = nullptr;
  game::ProjectMonitoringSystem* ProjectMonitoringSystem = nullptr;

  // ---- view and input ----
  game::InputSystem* InputSystem = nullptr;
  game::GameboardInputSystem* GameboardInputSystem = nullptr;
  game::ShownBoard* ShownBoard = nullptr;  // null unless the city's scene is loaded
  game::GameboardCameraSystem* GameboardCameraSystem = nullptr;

  // ---- screens ----
  game::ScreenRequests* ScreenRequests = nullptr;
  game::UIContext* UIContext = nullptr;
  ToDoList *OuterToDoList = nullptr, *InnerToDoList = nullptr;
  game::QuestStory* QuestStory = nullptr;
  game::TaskDay* TaskDay = nullptr;
  Timeline* BogTimeline = nullptr;  // follows the frames
};

struct ModelRoot : CityRoot {
  ModelRoot();
  ~ModelRoot();
  static ModelRoot& Instance();  // throws NoObject between two sessions
  static ModelRoot* Current();

  bool IsFirstLoad = false;  // this start has created a new player

  // ---- actions, time and content ----
  game::TransactionContext* TransactionContext = nullptr;
  ProtoExpressionBaseEvalContext* ExpressionEvalContext = nullptr;
  ModelRootInventoryHelper* InventoryHelper = nullptr;
  game::ClientPackages* ClientPackages = nullptr;
  GameTexts* Texts = nullptr;
  Scheduler *SimulationScheduler = nullptr, *RealtimeScheduler = nullptr;
  Timeline* RealtimeTimeline = nullptr;  // follows real time, also in the background
  LoadingReport* LoadReport = nullptr;

  // ---- input, graphics and sound ----
  game::InputDisablerSystem* InputDisablerSystem = nullptr;
  game::CameraLockSystem* CameraLockSystem = nullptr;
  game::MaterialMapper* MaterialMapper = nullptr;
  game::FrameRateSystem* FrameRateSystem = nullptr;
  game::PerformanceSystem* PerformanceSystem = nullptr;
  game::SoundSystem* SoundSystem = nullptr;
  game::GameSounds* GameSounds = nullptr;

  // ---- screens ----
  game::DialogScrimSystem* DialogScrimSystem = nullptr;
  game::BackButtonStack* BackButtonStack = nullptr;
  game::SceneTransitionHelper* SceneTransitionHelper = nullptr;
  game::FTUESystem* FTUESystem = nullptr;
  game::MinigameSystem* MinigameSystem = nullptr;

  // ---- other players, messages and statistics ----
  PlayerSummaryCache* PlayerSummaries = nullptr;
  game::PlayerNameCache* PlayerNameCache = nullptr;
  game::SocialManager* SocialManager = nullptr;
  game::GameFacebookWrapper* GameFacebookWrapper = nullptr;
  game::ChatManager* ChatManager = nullptr;
  game::ComplianceHelper* ComplianceHelper = nullptr;
  game::Accounts* Accounts = nullptr;
  game::NotificationManager* NotificationManager = nullptr;
  game::PushMessages* PushMessages = nullptr;
  StatManager* Stats = nullptr;
  game::SessionStartStats* SessionStartStats = nullptr;
};

}  // namespace game
