/*
 * Sets up the city of a running session: it builds the shown board, hangs life, markers, critters
 * and the view clearer under its root, and gives callbacks to the hand, the quests and the camera
 * so that they can reach each other. Initialize keeps a fixed order, since its helpers need root_
 * and shown_, and the quest story begins once its callbacks are in place. Other code finds the
 * board through ShownBoard, a plain pointer into shown_, so onDestroyed takes it back. Callbacks
 * that hold a Ref test it first, because the object may be gone by then.
 */
#include "game/play/city/player_city.h"

#include "engine/draw/camera.h"
#include "engine/scene/assets.h"
#include "engine/scene/world.h"
#include "game/city/city_systems.h"
#include "game/city/critters/critter_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/traffic/route_shapes.h"
#include "game/input/input_system.h"
#include "game/play/board/city_hand.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/board/view_clearer.h"
#include "game/play/city/city_camera.h"
#include "game/play/city/city_life.h"
#include "game/play/city/city_moods.h"
#include "game/play/city/city_news.h"
#include "game/play/city/subdivision_sign.h"
#include "game/play/city/trouble_notice.h"
#include "game/play/city/watched_place.h"
#include "game/play/critters/balloon.h"
#include "game/play/critters/gameboard_view_critters.h"
#include "game/play/inspect/inspect_screens.h"
#include "game/play/markers/building_markers.h"
#include "game/play/markers/complaint_marker.h"
#include "game/play/quests/quest_card.h"
#include "game/play/quests/quest_hints.h"
#include "game/play/quests/quest_story.h"
#include "game/play/tasks/task_day.h"
#include "game/play/tools/merge_handle.h"
#include "game/play/tools/tool_screens.h"
#include "game/reports/loading_report.h"
#include "game/shell/model_root.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/back_button.h"
#include "game/ui/screens/game_sounds.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/board_touch.h"
#include "game/view/camera/gameboard_camera_settings.h"
#include "game/view/colors/global_shader_manager.h"

namespace game {

void PlayerCity::Initialize(ModelRoot& root) {
  root_ = &root;
  // The board sits inside the optional, so this pointer holds as long as shown_ is neither
  // emplaced again nor destroyed.
  root.ShownBoard = &shown_.emplace(ShowBoard(*root.Systems, &object()));
  auto& life = engine::makeObject("Life", &shown_->root).add<CityLife>();
  life.Initialize(root);
  auto* notice = engine::World::current().first<TroubleNotice>();
  auto* controller = engine::World::current().first<GameboardCameraController>();
  if (!notice || !controller) throw base::NotFound("The scene of the city has no notices or no camera.");
  {
    const LoadingStep step(root.LoadReport, "UI");
    notice->Initialize(*root.TransactionProcessor);
  }
  auto& clearer = engine::makeObject("ViewClearer", &shown_->root).add<ViewClearer>();
  clearer.Initialize(*shown_, *root.Systems, *controller);
  // The lambda keeps a reference to root, which must therefore outlive the clearer.
  clearer.Watched = [&root] { return WatchedPlace(root); };
  attachHand(*controller, life);
  connectCamera(*controller);
  root.UIContext->Add(LocatorType::TRAFFIC_ROOT, life.object());
  root.UIContext->Add(LocatorType::BUILDING_ROOT, shown_->buildings.object());
  root.UIContext->Add(LocatorType::CITY_PLANNING, shown_->plan.object());
  // These connections are kept here until onDestroyed clears the list.
  subscriptions_.push_back(ConnectMergeScreens(root));
  subscriptions_.push_back(AnnounceBuildings(root, *shown_));
  subscriptions_.push_back(AnnounceLand(root, *shown_));
  subscriptions_.push_back(ShowCarHint(*root.Systems->CarTapReminder, life));
  subscriptions_.push_back(ShowMoods(*root.Systems, *shown_, life));
  subscriptions_.push_back(ConnectInspectScreens(*root.GameboardInputSystem, *root.ScreenRequests));
  connectQuests(life);
  root.OuterToDoList->Enable();  // the interface is ready for queued dialogs
  root.InnerToDoList->Enable();
  {
    const LoadingStep step(root.LoadReport, "Sound");
    // Sound follows the sum of both zooms: 0.5 with an extra 0.2 gives 0.7. Either may change
    // alone, so both are listened to.
    const auto updateSoundZoom = [&root, &camera = *root.GameboardCameraSystem] {
      root.GameSounds->SetZoom(camera.Zoom.Value() + camera.ExtraZoom.Value());
    };
    // Called once by hand so that the sound has its zoom before OnGameReady, without waiting for a
    // first change.
    updateSoundZoom();
    root.GameSounds->OnGameReady();
    listen(root.GameboardCameraSystem->Zoom.Changed, updateSoundZoom);
    listen(root.GameboardCameraSystem->ExtraZoom.Changed, updateSoundZoom);
  }
  // Comes after connectQuests, because the story may need ViewOfAgent and PresentGift once it
  // runs.
  root.QuestStory->Begin();
  root.TaskDay->Begin();
}

// Anything that moves or grows in the city gets a touch before the ground behind it.
void PlayerCity::attachHand(GameboardCameraController& camera, CityLife& life) {
  auto& markers = engine::makeObject("Markers", &shown_->root).add<BuildingMarkers>();
  markers.Initialize({*root_->Systems, shown_->buildings, *root_->Purse, *root_->ScreenRequests, *root_->InnerToDoList,
                      root_->PlayerNameCache});
  // With |= a true from an earlier listener stays true, and CollapseComplaints still runs.
  listen(root_->BackButtonStack->PressedInCity, [](bool& hasClosed) { hasClosed |= CollapseComplaints(); });
  // The markers are looked up by the building's origin tile, whichever of its tiles was picked up.
  listen(root_->GameboardInputSystem->OnPickedUp,
         [root = root_, markers = engine::Ref<BuildingMarkers>(&markers)](TileCoordinates tile) {
           if (markers) markers->CollectBeforeMove(root->GameboardModel->GetOriginTile(tile));
         });
  // Stays empty if the critters cannot be spawned or lack their view; the tap handler below then
  // offers the agents of life alone.
  engine::Ref<GameboardViewCritters> critters;
  if (const engine::SceneObject* object = engine::spawn("board/critters", &shown_->root)) {
    critters = object->get<GameboardViewCritters>();
    if (critters) {
      root_->UIContext->Add(LocatorType::CRITTER_ROOT, critters->object());
      critters->Initialize(*root_);
    }
  }
  if (auto* hand = object().get<CityHand>()) {
    hand->Initialize(*root_, camera, markers);
    hand->AgentTapHandler = [root = root_, life = engine::Ref<CityLife>(&life), critters](const engine::Camera& camera,
                                                                                          glm::vec2 point) {
      std::vector<Tappable> agents;
      if (critters) critters->AddTappable(agents);
      if (life) life->AddTappable(agents);
      return TapOneOf(agents, camera, point, *root->ShownBoard, *root->Systems);
    };
    hand->AllowsBuildingTaps = [] {
      const QuestViewModel* card = QuestViewModel::Instance();
      return !card || card->AllowsBuildingTaps();
    };
  }
  root_->InputSystem->CatchAllObject = engine::Ref<engine::SceneObject>(&object());  // gets the remaining touches
}

// The camera stays over open land, and shows newly opened land.
void PlayerCity::connectCamera(GameboardCameraController& camera) {
  ModelRoot& root = *root_;
  using enum LocatorType;  // one camera also draws plans and held buildings
  for (const LocatorType locator : {CITY_CAMERA, PLANNING_CAMERA, SILHOUETTE_CAMERA, FROSTING_CAMERA})
    root.UIContext->Add(locator, camera.object());
  auto* settings = camera.object().below<GameboardCameraSettings>();
  // Without settings there are no limits to keep, and the listeners below are not added either, so
  // opened land is not presented from here.
  if (!settings) return;
  const auto limitCamera = [&root, settings = engine::Ref<GameboardCameraSettings>(settings)] {
    if (settings) KeepCameraOverCity(*root.Systems, *settings);
  };
  limitCamera();
  listen(root.GameboardModel->OnGameboardInitialized, limitCamera);
  listen(root.GameboardModel->CityScore.Changed, limitCamera);
  // The limits come first, so that the camera may already reach the new land when it is presented.
  // Land that the story will open is left to PresentGift, which starts the presentation itself.
  listen(root.LandSubdivisionSystem->SubdivisionUnlock, [limitCamera, &root](const std::string& id) {
    limitCamera();
    const ProtoSubdivision* area = root.LandSubdivisionSystem->GetSubdivision(std::string_view(id));
    const QuestStory* story = root.QuestStory;
    if (story && story->WillOpen(id)) return;
    if (area && area->SignCoordinate && root.ShownBoard) root.ShownBoard->root.start(PresentLand(root, *area));
  });
}

// Buildings are not unwrapped while a dialogue is on the screen.
static bool mayUnwrap(const CityRoot& root) {
  if (root.BuildModeModel->IsBuildPanel.Value()) return true;  // while planning, the city may change
  if (IsAdvisorPending()) return false;
  const QuestViewModel* card = QuestViewModel::Instance();
  // A missing card counts as offscreen. An open or silent card blocks unwrapping only together
  // with a controller in the inner list; with an open card and no controller the result is true.
  const auto state = card ? card->GetState() : QuestViewModel::State::OFFSCREEN;
  return !(root.InnerToDoList->Controller() &&
           (state == QuestViewModel::State::OPEN || state == QuestViewModel::State::SILENT));
}

// Connects quests to the board.
void PlayerCity::connectQuests(CityLife& life) {
  if (QuestHints* hints = QuestHints::Instance()) {
    hints->CarriedBuilding = [] {
      const MergeHandleViewModel* handle = MergeHandleViewModel::Active();
      return !handle               ? QuestHints::Carried::Nothing
             : handle->IsResting() ? QuestHints::Carried::Resting
                                   : QuestHints::Carried::Moving;
    };
  }
  QuestStory* const story = root_->QuestStory;
  // Gives null once the life of the city is gone, so callers must be ready for no view.
  story->ViewOfAgent = [life = engine::Ref<CityLife>(&life)](const Agent& agent) {
    return life ? life->ViewOf(agent) : nullptr;
  };
  shown_->buildings.MayUnwrap = [root = root_] { return mayUnwrap(*root); };
  const auto land = engine::Ref<GameboardViewEmpty>(&shown_->land);
  land->IsAnnouncementPending = [story](const std::string& id) { return story->WillOpen(id); };
  // Returns the presentation it has started, or an empty reference if there is nothing to present.
  story->PresentGift = [root = root_, land](const ProtoQuestReward& gift) -> engine::RoutineRef {
    if (!land || !root->ShownBoard) return {};
    if (gift.sideEffect == ProtoQuestRewardEffect::TRIGGER_BALLOON) {
      // Spawned first, since the search below asks for the active balloon. If no view of it is
      // found, the gift goes on to the land below.
      root->Systems->CritterSystem->SpawnHotAirBalloon(true);
      const auto& animals = root->UIContext->CritterRoot;
      const auto* critters = animals ? animals->get<GameboardViewCritters>() : nullptr;
      const Critter* critter = critters ? critters->ActiveBalloon() : nullptr;
      if (auto* balloon = critter ? critter->object().get<HotAirBalloon>() : nullptr)
        return root->ShownBoard->root.start(PresentBalloon(*root, balloon));
    }
    const ProtoSubdivision* area = root->LandSubdivisionSystem->GetSubdivision(std::string_view(gift.subdivisionId));
    // The flips start even for land without a place for its sign; the presentation is what needs
    // SignCoordinate.
    if (area) land->StartFlips(*area);
    if (!area || !area->SignCoordinate) return {};
    return root->ShownBoard->root.start(PresentLand(*root, *area));
  };
}

// The kept connections go first, so that none of them acts on a board that is being taken away.
// ShownBoard must become null because other code tests it before use, and shown_ dies with this
// component. root_ is still null if Initialize has not run.
void PlayerCity::onDestroyed() {
  subscriptions_.clear();
  if (root_) root_->ShownBoard = nullptr;
  if (GlobalShaderManager* light = GlobalShaderManager::Find()) light->Reset();
}

}  // namespace game
