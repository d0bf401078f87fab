#include "game/play/city/player_city.h"

#include <glm/geometric.hpp>

#include "engine/draw/camera.h"
#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "game/city/agents/city_sim.h"
#include "game/city/city_systems.h"
#include "game/city/critters/critter_system.h"
#include "game/city/traffic/route_shapes.h"
#include "game/data/definitions/proto_database.h"
#include "game/input/input_system.h"
#include "game/play/board/city_hand.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/board/view_clearer.h"
#include "game/play/city/city_life.h"
#include "game/play/city/city_moods.h"
#include "game/play/city/city_news.h"
#include "game/play/city/subdivision_sign.h"
#include "game/play/city/trouble_notice.h"
#include "game/play/critters/balloon.h"
#include "game/play/critters/gameboard_view_critters.h"
#include "game/play/inspect/show.h"
#include "game/play/inspect/types.h"
#include "game/play/markers/building_markers.h"
#include "game/play/markers/complaint_marker.h"
#include "game/play/merge/merge_handle.h"
#include "game/play/merge/show.h"
#include "game/play/merge/types.h"
#include "game/play/quests/quest_card.h"
#include "game/play/quests/quest_hints.h"
#include "game/play/quests/quest_story.h"
#include "game/play/quests/task_day.h"
#include "game/reports/loading_report.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/back_button.h"
#include "game/ui/screens/game_sounds.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/camera/gameboard_camera_settings.h"
#include "game/view/global_shader_manager.h"
#include "game/view/life/types.h"

namespace game {

// Keeps the camera over land that is open or can be opened; beyond it there is only blank paper.
static void keepCameraOverCity(const CitySystems& city, GameboardCameraSettings& camera) {
  glm::vec2 low(1e9f), high(-1e9f);
  const BoardTiles::Tiles* tiles = city.GameboardModel->AllTiles();
  if (!tiles) return;
  for (const int32_t index : tiles->Keys()) {
    if (!city.LandSubdivisionSystem->IsUnlocked(index)) continue;
    const TileCoordinates coordinates(index);
    low = glm::min(low, glm::vec2(coordinates.x, coordinates.y));
    high = glm::max(high, glm::vec2(coordinates.x + 1, coordinates.y + 1));
  }
  for (const ProtoSubdivision* area : city.LandSubdivisionSystem->GetActiveSignSubdivisions()) {
    if (!area->SignCoordinate || city.GameboardModel->CityScore.Value() < area->UnlockAmount) continue;
    const TileCoordinates tile = area->SignCoordinate->ToTileCoordinates();
    low = glm::min(low, glm::vec2(tile.x, tile.y));
    high = glm::max(high, glm::vec2(tile.x + 1, tile.y + 1));
  }
  if (low.x > high.x || low.y > high.y) return;
  camera.Min = low;
  camera.Max = high;
}

// Beyond the area's last tile, as seen from the camera: the name there covers nothing that unfolds.
static glm::vec3 pointBehind(const ProtoSubdivision& area, const glm::vec3& sign) {
  const auto& camera = UIContext::Instance().CityCamera;
  if (!camera) return sign;
  const glm::vec3 toSign = sign - camera->transform().position();
  const glm::vec3 forward = glm::normalize(glm::vec3(toSign.x, 0, toSign.z));
  float farthest = 0;
  for (const ProtoTileCoordinate& tile : area.Tiles) {
    const glm::vec3 middle(static_cast<float>(tile.X) + 0.5f, 0, static_cast<float>(tile.Z) + 0.5f);
    farthest = std::max(farthest, glm::dot(middle - sign, forward));
  }
  return sign + farthest * forward;
}

// Moves the camera close enough to see the land unfold and to read its name.
static engine::Routine presentLand(ModelRoot& root, const ProtoSubdivision& area) {
  constexpr float kUnfoldSeconds = 3.8f;  // with time to look at it
  const glm::vec3 sign(static_cast<float>(area.SignCoordinate->X) + 0.5f, 0,
                       static_cast<float>(area.SignCoordinate->Z) + 0.5f);
  const Flyoff::DialogDelay dialogDelay(true);
  GameboardCameraSystem& camera = *root.GameboardCameraSystem;
  const base::Hold presentation = camera.Present();
  const glm::vec3 far = pointBehind(area, sign), way = far - sign;
  constexpr float kAheadTiles = 2.8f;  // further away the land and its name would be under the counters
  const glm::vec3 looksAt = sign + way * std::max(0.0f, 1 - kAheadTiles / std::max(glm::length(way), kAheadTiles));
  camera.ShowCloseUp(looksAt);
  co_yield engine::Seconds{GameboardCameraSystem::kCloseUpSeconds};
  engine::SceneObject& anchor = engine::makeObject("LandName", &root.ShownBoard->root);
  anchor.transform().setPosition(far + glm::vec3(0, 0.5f, 0));
  engine::destroyLater(&anchor, 4);
  SpawnFlyoff<FlyoffTextSimple>("ui/flyoff_land", anchor).Initialize(area.SubdivisionId + "_name", 0);
  co_yield engine::Seconds{kUnfoldSeconds};
}

// The camera follows an arriving balloon for a while, also beyond the open land, and then returns, so that the next
// dialog does not cover a citizen. If the player pops the balloon, the camera stays for the reward; if they drag the
// city, it stays where they left it.
static engine::Routine presentBalloon(ModelRoot& root, engine::Ref<HotAirBalloon> balloon) {
  constexpr double kFollowSeconds = 6, kBurstSeconds = 3.5;
  constexpr float kWayBackSeconds = 0.9f;
  const Flyoff::DialogDelay dialogDelay(true);
  GameboardCameraSystem& camera = *root.GameboardCameraSystem;
  const base::Hold presentation = camera.Present();
  const glm::vec2 before = camera.FocusTarget();
  double until = engine::frameTime().now + kFollowSeconds;
  const auto drags = std::make_shared<bool>(false);
  const base::Subscription moving = root.InputSystem->AnyDrag.on([drags](const engine::PointerEvent& finger) {
    *drags |= glm::length(finger.delta) > InputSystem::kTremblePixels;
  });
  RaiseAudio("TapSky");
  for (bool hasBurst = false; balloon && engine::frameTime().now < until && !ToDoList::Busy();) {
    if (balloon->Balloon && balloon->Balloon->active()) {
      if (!*drags) camera.Follow(FocusPointFor(balloon->transform().position()));
    } else if (!std::exchange(hasBurst, true)) {
      until = engine::frameTime().now + kBurstSeconds;
    }
    co_yield engine::NextFrame{};
  }
  const bool returnsCamera = !*drags && !ToDoList::Busy();
  if (!camera.followTransform) camera.StopFollowing();  // otherwise it follows something the player has just chosen
  if (!returnsCamera) co_return;
  camera.LookAtMe(before, kWayBackSeconds);
  co_yield engine::Seconds{kWayBackSeconds};
}

// Houses do not fold down for an agent that is about to vanish.
static bool staysInSight(const Agent& agent) {
  constexpr float kMinTripSeconds = 1;
  return !agent.IsInside() && agent.PlannedTrip().Seconds() - agent.SecondsUnderWay() > kMinTripSeconds;
}

// Where a newly won building in the player's hand would be placed.
static std::optional<ViewClearer::Watch> placeOfHeldBuilding() {
  constexpr float kHalfHouseWidth = 0.4f, kWallHeight = 0.5f;
  const auto* hand = MergeHandleViewModel::Active();
  if (!hand || hand->IsMerging() || !hand->Held().IsNew()) return std::nullopt;
  const HeldBuilding& held = hand->Held();
  const glm::vec2 size(held.Width(), held.Depth());
  ViewClearer::Watch watch{glm::vec2(held.Target().x, held.Target().y) + size * 0.5f, kHalfHouseWidth, kWallHeight};
  for (int32_t i = 0; i < held.Width() * held.Depth(); ++i)
    watch.occupies.push_back(held.Target() + TileCoordinates(i % held.Width(), i / held.Width()));
  return watch;
}

// The park or landmark that the player has built for a quest, while the quest shows it; else null.
static const ProtoBuilding* shownByQuest(const ModelRoot& root, TileCoordinates ground) {
  const QuestStory* story = root.QuestStory;
  const TilePtr built = root.GameboardModel->GetWithOffsets(ground);
  if (!story || !story->IsShowingBuilding() || !built) return nullptr;
  const ProtoBuilding& building = ProtoBuilding::Find(*root.ProtoDB, built->Id.value_or(""));
  return building.Park || !building.ZoneData ? &building : nullptr;
}

// The sign of open land in the middle of the screen.
static std::optional<ViewClearer::Watch> watchedSign(const CitySystems& city, const glm::vec2& middleOfScreen) {
  constexpr float kHalfSignWidth = 0.6f, kPostHeight = 0.5f;
  const glm::vec2 corner = glm::floor(middleOfScreen);
  const int32_t tileIndex = TileCoordinates(static_cast<int32_t>(corner.x), static_cast<int32_t>(corner.y)).index;
  const LandSubdivisionSystem& lands = *city.LandSubdivisionSystem;
  const ProtoSubdivision* land = lands.IsActiveSign(tileIndex) ? lands.GetSubdivision(tileIndex) : nullptr;
  if (!land || city.GameboardModel->CityScore.Value() < land->UnlockAmount) return std::nullopt;
  return ViewClearer::Watch{corner + 0.5f, kHalfSignWidth, kPostHeight};
}

// What houses must not hide: what the player inspects or the camera follows, or else what it is in front of, such as a
// building that was just unpacked or the sign of open land.
static std::optional<ViewClearer::Watch> watchedPlace(const ModelRoot& root) {
  if (root.BuildModeModel->IsBuildPanel.Value()) return placeOfHeldBuilding();
  constexpr float kHalfPersonWidth = 0.2f;  // with some space around
  const GameboardInputSystem& input = *root.GameboardInputSystem;
  if (const auto car = input.inspectCar.Value()) {
    if (!staysInSight(*car)) return std::nullopt;
    return ViewClearer::Watch{car->Sample().position};
  }
  if (const auto citizen = input.inspectCitizen.Value()) {
    return ViewClearer::Watch{
        .place = citizen->Sample().position, .halfWidth = kHalfPersonWidth, .staysOutdoors = true, .foldsTrees = true};
  }
  constexpr float kHalfHouseTiles = 0.4f, kDoorHeight = 0.4f;
  const engine::SceneObject* house =
      input.inspectCoords.Value() && root.ShownBoard
          ? root.ShownBoard->city.GetBuilding(root.GameboardModel->GetOriginTile(*input.inspectCoords.Value()))
          : nullptr;
  if (house) {
    const glm::vec3 position = house->transform().position();
    return ViewClearer::Watch{
        .place = {position.x, position.z}, .halfWidth = kHalfHouseTiles, .height = kDoorHeight, .foldsTrees = true};
  }
  if (const auto followed = root.GameboardCameraSystem->followTransform) {
    const QuestStory* story = root.QuestStory;
    const auto isGoing = [&](const CitySim::AgentPtr& agent) {
      return story && story->ViewOfAgent && story->ViewOfAgent(*agent) == followed.get() && !staysInSight(*agent);
    };
    if (std::ranges::any_of(root.CitySim->Agents(), isGoing)) return std::nullopt;
    const glm::vec3 position = followed->transform().position();
    return ViewClearer::Watch{{position.x, position.z}};
  }
  const glm::vec2 middleOfScreen = root.GameboardCameraSystem->FocusPoint.Value();
  constexpr double kSeenSeconds = 3;
  constexpr float kNearTiles = 0.8f, kRoofHeight = 1.2f;  // only towers make way for it
  const auto newest = root.ShownBoard ? root.ShownBoard->city.GetNewest() : std::nullopt;
  const glm::vec2 position = newest ? glm::vec2(newest->place.x, newest->place.z) : glm::vec2(0);
  if (newest && glm::distance(position, middleOfScreen) < kNearTiles) {
    const TileCoordinates ground = TileAt(root.ShownBoard->root.transform(), newest->place);
    // A street is seen between its houses.
    const float halfWidth = root.GameboardModel->IsRoad(ground) ? 0 : kHalfHouseTiles;
    const ProtoBuilding* building = shownByQuest(root, ground);
    if (building && building->Park && root.GameboardCameraSystem->ExtraZoom.Value() > 0)
      return ViewClearer::Watch{.place = position, .halfWidth = halfWidth, .foldsTrees = true, .foldsHouses = false};
    if (building && !building->Park) return ViewClearer::Watch{position, halfWidth, kDoorHeight};
    if (engine::frameTime().now < newest->paintedAt + kSeenSeconds)
      return ViewClearer::Watch{position, halfWidth, kRoofHeight};
  }
  return watchedSign(*root.City, middleOfScreen);
}

void PlayerCity::Initialize(ModelRoot& root) {
  const BoardModels models = BoardModelsOf(*root.City);
  root_ = &root;
  root.ShownBoard = &board_.emplace(ShowBoard(models, &object()));
  auto& life = engine::makeObject("Life", &board_->root).add<CityLife>();
  life.Initialize(root);
  auto* notice = engine::World::current().first<TroubleNotice>();
  auto* controller = engine::World::current().first<GameboardCameraController>();
  if (!notice || !controller) throw base::NotFound("The scene of the city has no notices or no camera.");
  {
    const LoadingStep step(root.LoadReport, "UI");
    notice->Initialize(*root.TransactionProcessor);
  }
  auto& clearer = engine::makeObject("ViewClearer", &board_->root).add<ViewClearer>();
  clearer.Initialize(*board_, models, *controller);
  clearer.Watched = [&root] { return watchedPlace(root); };
  attachHand(models, *controller, life);
  holdCamera(*controller);
  root.UIContext->Add(LocatorType::TRAFFIC_ROOT, life.object());
  root.UIContext->Add(LocatorType::BUILDING_ROOT, board_->city.object());
  root.UIContext->Add(LocatorType::CITY_PLANNING, board_->plan.object());
  mergeSubscriptions_ = ConnectMergeScreens(root);
  newsSubscriptions_ = AnnounceCityNews(root, *board_, life);
  moodSubscriptions_ = ShowMoods(*root.City, *board_, life);
  inspectSubscriptions_ = ConnectInspectScreens(*root.GameboardInputSystem, *root.ScreenRequests);
  connectQuests(life);
  root.OuterToDoList->Enable();  // the interface is ready for queued dialogs
  root.InnerToDoList->Enable();
  {
    const LoadingStep step(root.LoadReport, "Sound");
    const auto updateSoundZoom = [&root, &camera = *root.GameboardCameraSystem] {
      root.GameSounds->SetZoom(camera.Zoom.Value() + camera.ExtraZoom.Value());
    };
    updateSoundZoom();
    root.GameSounds->Begin();
    listen(root.GameboardCameraSystem->Zoom.Changed, updateSoundZoom);
    listen(root.GameboardCameraSystem->ExtraZoom.Changed, updateSoundZoom);
  }
  root.QuestStory->Begin();
  root.TaskDay->Begin();
}

// Anything that moves or grows in the city gets a touch before the ground behind it.
void PlayerCity::attachHand(const BoardModels& models, GameboardCameraController& camera, CityLife& life) {
  auto& markers = engine::makeObject("Markers", &board_->root).add<BuildingMarkers>();
  markers.Initialize({*root_->City, board_->city, *root_->Purse, *root_->ScreenRequests, root_->PlayerNameCache});
  listen(root_->BackButtonStack->PressedInCity, [](bool& closed) { closed |= CollapseComplaints(); });
  pickUpSubscription_ = root_->GameboardInputSystem->OnPickedUp.on(
      engine::safely([root = root_, markers = engine::Ref<BuildingMarkers>(&markers)](TileCoordinates tile) {
        if (markers) markers->BeforeMove(root->GameboardModel->GetOriginTile(tile));
      }));
  engine::Ref<GameboardViewCritters> critters;
  if (const auto original = engine::load<engine::SceneObject>("board/critters")) {
    critters = engine::copy(*original, &board_->root, engine::Attach::Fresh).get<GameboardViewCritters>();
    if (critters) {
      root_->UIContext->Add(LocatorType::CRITTER_ROOT, critters->object());
      critters->Initialize(*root_->City, *root_->GameboardCameraSystem, *board_);
    }
  }
  if (auto* hand = object().get<CityHand>()) {
    hand->Initialize(*root_->GameboardInputSystem, camera, *board_, models, markers);
    hand->TapAgent = [life = engine::Ref<CityLife>(&life), critters](const engine::Camera& camera, glm::vec2 point) {
      return (critters && critters->Tap(camera, point)) || (life && life->Tap(camera, point));
    };
    hand->AllowsBuildingTaps = [] {
      const QuestViewModel* card = QuestViewModel::Instance();
      return !card || card->AllowsBuildingTaps();
    };
  }
  InputSystem::Instance().CatchAllObject = engine::Ref<engine::SceneObject>(&object());  // gets the remaining touches
}

// Keeps the camera over open land, and shows newly opened land.
void PlayerCity::holdCamera(GameboardCameraController& camera) {
  ModelRoot& root = *root_;
  using enum LocatorType;  // one camera also draws plans and held buildings
  for (const LocatorType locator : {CITY_CAMERA, PLANNING_CAMERA, SILHOUETTE_CAMERA, FROSTING_CAMERA})
    root.UIContext->Add(locator, camera.object());
  auto* settings = camera.object().below<GameboardCameraSettings>();
  if (!settings) return;
  const auto limitCamera = [&root, settings = engine::Ref<GameboardCameraSettings>(settings)] {
    if (settings) keepCameraOverCity(*root.City, *settings);
  };
  limitCamera();
  listen(root.GameboardModel->OnGameboardInitialized, limitCamera);
  listen(root.GameboardModel->CityScore.Changed, limitCamera);
  listen(root.LandSubdivisionSystem->SubdivisionUnlock, [limitCamera, &root](const std::string& id) {
    limitCamera();
    const ProtoSubdivision* area = root.LandSubdivisionSystem->GetSubdivision(std::string_view(id));
    const QuestStory* story = root.QuestStory;
    if (story && story->WillOpen(id)) return;
    if (area && area->SignCoordinate && root.ShownBoard) root.ShownBoard->root.start(presentLand(root, *area));
  });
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
  QuestStory* story = root_->QuestStory;
  if (!story) return;
  story->ViewOfAgent = [life = engine::Ref<CityLife>(&life)](const Agent& agent) {
    return life ? life->ViewOf(agent) : nullptr;
  };
  const auto land = engine::Ref<GameboardViewEmpty>(&board_->land);
  land->IsAnnouncementPending = [](const std::string& id) {
    return QuestStory::Instance() && QuestStory::Instance()->WillOpen(id);
  };
  story->PresentGift = [root = root_, land](const ProtoQuestReward& gift) -> engine::RoutineRef {
    if (!land || !root->ShownBoard) return {};
    if (gift.sideEffect == ProtoQuestRewardEffect::TRIGGER_BALLOON) {
      root->City->CritterSystem->SpawnHotAirBalloon(true);
      const auto& animals = root->UIContext->CritterRoot;
      const auto* critters = animals ? animals->get<GameboardViewCritters>() : nullptr;
      const Critter* critter = critters ? critters->ActiveBalloon() : nullptr;
      if (auto* balloon = critter ? critter->object().get<HotAirBalloon>() : nullptr)
        return root->ShownBoard->root.start(presentBalloon(*root, balloon));
    }
    const ProtoSubdivision* area = root->LandSubdivisionSystem->GetSubdivision(std::string_view(gift.subdivisionId));
    if (area) land->StartFlips(*area);
    if (!area || !area->SignCoordinate) return {};
    return root->ShownBoard->root.start(presentLand(*root, *area));
  };
  story->OfferBuilding = [ghosts = engine::Ref<GhostHouses>(&board_->ghosts)](
                             TileCoordinates tile, const ProtoBuilding& building, int32_t rotation) {
    if (ghosts) ghosts->Offer(tile, building, rotation, {}, true);
  };
}

void PlayerCity::onDestroyed() {
  mergeSubscriptions_.end();
  newsSubscriptions_.end();
  moodSubscriptions_.end();
  inspectSubscriptions_.end();
  pickUpSubscription_.end();
  if (root_) root_->ShownBoard = nullptr;
  if (GlobalShaderManager* light = GlobalShaderManager::Find()) light->Reset();
}

void RegisterPlayTypes() {
  RegisterViewTypes();
  RegisterMergeTypes();
  RegisterInspectTypes();
  engine::registerAsset<RouteShapesAsset>();
  engine::registerComponents<PlayerCity, TroubleNotice, SubdivisionSign>();
  RegisterCameraTypes();
  RegisterMarkerTypes();
  RegisterCritterTypes();
  RegisterLifeTypes();
  engine::registerComponents<CityLife, CityHand, ViewClearer>();
}

}  // namespace game
