#include "game/play/quests/quest_steps.h"

#include <algorithm>

#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "game/city/agents/city_sim.h"
#include "game/city/loot/loot_tables.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/planning/tool_box.h"
#include "game/city/rates/city_sim_fast.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/hud/hud_root.h"
#include "game/play/quests/advisor.h"
#include "game/play/quests/quest_hints.h"
#include "game/play/quests/quest_story.h"
#include "game/play/quests/show.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/transactions/actions/set_blob_flag.h"
#include "game/transactions/processor/detached.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/attention.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/shown_board.h"

namespace game {

namespace {

using Step = ProtoQuestSequenceType;
using State = QuestViewModel::State;
using At = const QuestMoment&;
using Pause = QuestPause;

constexpr float kCloserZoom = 0.25f, kCloserSeconds = 1, kBackSeconds = 0.5f;

bool idle() { return !ToDoList::Busy(); }

Pause nothing(At) { return {}; }
Pause untilIdle(At) { return {false, idle}; }

// ---- the card ------------------------------------------------------------------------------------------------------

template <State state>
Pause card(At) {
  if (QuestViewModel* card = QuestViewModel::Instance()) card->SetState(state);
  return {};
}
Pause showNewQuest(At at) {
  RaiseAudio("QuestStart");
  if (!at.param.empty() && at.root.LocalPlayerInfo->Blob.Flags.Items().valueOr(at.param, 0) < 1)
    CommitDetached(at.root.TransactionProcessor, std::make_shared<SetBlobFlag>(at.param, 1));  // now the quest counts
  return card<State::OPEN>(at);
}
Pause complete(At at) {
  at.story.Complete(at.quest);
  return {};
}

// ---- advisors -------------------------------------------------------------------------------------------------------

std::optional<TileCoordinates> named(const ModelRoot& root, const std::string& place) {
  const auto* record = root.ProtoDB->GetDataByTypeAndId<ProtoNamedCoordinate>(place);
  if (!record || !record->TileCoordinate) return std::nullopt;
  return record->TileCoordinate->ToTileCoordinates();
}

// Where on the screen to show what the player has built: beside the speaking advisor, with the city on the other side.
glm::vec2 besideTheSpeaker(const ModelRoot& root) {
  constexpr float kShareToHorizon = 0.3f;  // beyond it, distances grow too fast
  constexpr float kCloseUpShift = 0.06f;   // from close up, a plot is wider than the advisor's head
  glm::vec2 beside(0.3f, 0.12f);           // share of the screen
  if (root.GameboardCameraSystem->ExtraZoom.Value() > 0) beside.x += kCloseUpShift;
  const engine::Camera* camera = UIContext::Instance().CityCamera.get();
  if (!camera) return beside;
  const glm::vec3 ahead = camera->transform().forward();
  const glm::vec3 horizon =
      camera->worldToViewport(camera->transform().position() + glm::vec3(ahead.x, 0, ahead.z) * 1000.0f);
  beside.y = std::clamp(kShareToHorizon * (horizon.y - 0.5f), 0.0f, beside.y);
  const auto town = named(root, "NewCityStartingCameraFocus");
  if (!town || !root.ShownBoard || !root.ShownBoard->city.newest()) return beside;
  const float built = camera->worldToViewport(root.ShownBoard->city.newest()->place).x,
              middle = camera->worldToViewport({static_cast<float>(town->x), 0, static_cast<float>(town->y)}).x;
  return middle < built ? beside : beside * glm::vec2(-1, 1);
}

Pause speak(At at) {
  constexpr float kSeconds = 0.5f;
  const QuestHints* hints = QuestHints::Instance();
  const bool isDone = at.story.Current() != &at.quest;  // completed while its introduction waited
  const bool isThere = QuestHelper::IsReached(at.root.LocalPlayerInfo->Blob, *at.root.ProtoDB, at.quest);
  const bool hasItAlready = isDone || isThere || (hints && hints->IsUnderWay(at.quest));
  if (at.intro && hasItAlready && !OpensLand(at.quest)) {
    if (at.story.HasRewarded()) at.story.Unsaid = at.quest.id;  // before that, it is a quest from the last visit
    return {};
  }
  ShowAdvisorScene(at.quest, at.intro ? "intro" : "outro");
  GameboardCameraSystem& camera = *at.root.GameboardCameraSystem;
  if (!at.intro && at.story.ShowsBuilt()) camera.SetCameraOffset(besideTheSpeaker(at.root), kSeconds);
  return {true, idle, [&camera, &story = at.story, intro = at.intro] {
            if (!intro && story.ShowsBuilt()) camera.SetCameraOffset(glm::vec2(0), kSeconds);
          }};
}
Pause announceTownSquare(At) {
  ShowAnnouncement(AnnouncementType::TownSquare);
  return {true, idle};
}
Pause announceRoom(At at) {
  ShowAnnouncement(AnnouncementType::CapRaise, at.param);
  return {true, idle};
}

std::string topPanel() { return HUDPanels::Instance() ? HUDPanels::Instance()->GetTopId() : ""; }

// One line that does not interrupt, above the panels at the lower edge.
Pause speakInPassing(At at) {
  constexpr struct {
    std::string_view below, speech;
    bool alsoAtTheEnd;
  } kPlaces[] = {{"CityPanel", "AdvisorPopPanel", true},
                 {"ProjectPanel", "AdvisorPopPanel", true},
                 {"EPRadialPanel", "AdvisorPopPanel", true},
                 {"BuildTip", "AdvisorPopPanelBuild", true},
                 {"Storage", "AdvisorPopPanelStorage", false}};
  for (const auto& place : kPlaces) {
    if (topPanel() != place.below || !(at.intro || place.alsoAtTheEnd)) continue;
    HUDPanels::Show(std::string(place.speech));
    HUDPanel* panel = HUDPanels::Instance()->Find(std::string(place.speech));
    if (auto* speech = panel ? panel->object().below<AdvisorPopViewModel>(engine::Search::All) : nullptr)
      speech->Initialize(at.quest, at.param, at.intro);
    break;
  }
  return {};
}
Pause fallSilent(At at) {
  const std::string top = topPanel();
  if (UIRootViewModel* hud = UIRootViewModel::Instance(); hud && top == "AdvisorPopPanel") {
    hud->ShowCityPanel();
    hud->GoToCityPanel();
  }
  if (at.intro && top == "AdvisorPopPanelBuild") HUDPanels::Show("BuildTip");
  if (at.intro && top == "AdvisorPopPanelStorage" && MergeIsOpen()) HUDPanels::Show("Storage");
  return {};
}

// ---- hints and tools -----------------------------------------------------------------------------------------------

template <void (QuestHints::*act)()>
Pause hints(At) {
  if (QuestHints* hints = QuestHints::Instance()) (hints->*act)();
  return {};
}
template <bool blocked>
Pause blockHints(At at) {
  at.story.BlockHints = blocked;
  return {};
}
template <ZoneType zone, bool locked>
Pause tool(At at) {
  at.root.ToolBox->ForceLockZone(zone, locked);
  return {};
}
template <bool blocked>
Pause storage(At at) {
  at.root.ToolBox->SetBlockStorage(blocked);
  return {};
}
template <bool withheld>
Pause yellowPoints(At) {
  LootTables::Withheld = withheld ? PlayerBlob::Inventory_EP_TravelTrade_ID : "";
  return {};
}

// ---- waiting for the player ----------------------------------------------------------------------------------------

// Taps count until the player draws a stroke, which shows that they have understood.
Pause waitForTaps(At at) {
  struct Taps {
    int32_t left;
    base::Subscription tap, scribble;
  };
  const auto counted = std::make_shared<Taps>(Taps{std::atoi(at.param.c_str()), {}, {}});
  BuildModeModel& plan = *at.root.BuildModeModel;
  counted->tap = plan.OnBuildTap.on(engine::safely([counted = counted.get()] { --counted->left; }));
  counted->scribble = plan.OnBuildScribble.on(engine::safely([counted = counted.get()] { counted->tap.end(); }));
  return {true, [&story = at.story, counted] { return counted->left < 1 || story.CutShort(); }, {}, true};
}
Pause waitForMerging(At at) {
  const auto canMerge = [&story = at.story, board = at.root.GameboardModel] {
    return board->MergeCap() > 0 || story.CutShort();
  };
  return {false, canMerge, {}, true};
}
// If the player has already merged, this is done, too.
Pause waitForCarrying(At at) {
  return {true, [&story = at.story] { return MergeIsOpen() || story.CutShort(); }, {}, true};
}

// ---- the city ------------------------------------------------------------------------------------------------------

// Offers a home that the player may build there, with its door to the street.
Pause offerHome(At at) {
  const auto tile = named(at.root, at.param);
  const GameboardModel& board = *at.root.GameboardModel;
  if (!tile || !at.story.OfferBuilding) return {};
  int32_t roads = 0;
  for (size_t j = 0; j < TileCoordinates::CardinalNeighbors.size(); ++j) {
    const TilePtr beside = board.Get(*tile + TileCoordinates::CardinalNeighbors[j]);
    if (beside && beside->ZoneType(*at.root.ProtoDB) == ZoneType::ROAD) roads |= 1 << j;
  }
  CitySim& sim = *at.root.CitySim;
  const int32_t first = sim.Random(4);
  int32_t rotation = first;
  for (int32_t i = 0; i < 4; ++i) {
    const int32_t picked = TileData::PickRotation(roads, (first + i) % 4);
    if (picked < 0) continue;
    rotation = picked;
    break;
  }
  if (const ProtoBuilding* home =
          ProtoBuilding::GetCakeRandom(*at.root.ProtoDB, ZoneType::HOME, 0, sim.Random(65535), true))
    at.story.OfferBuilding(*tile, *home, rotation);
  return {};
}

Pause sendOut(At at) {
  if (const auto tile = named(at.root, at.param)) at.root.GameboardModel->OutingWanted.raise(*tile);
  return {};
}
Pause sendAllOut(At at) {
  at.root.GameboardModel->TriggerOutings();
  return {};
}
Pause recalculate(At at) {
  at.root.CitySimFast->Recalculate();
  return {};
}
Pause introduced(At at) {
  at.story.FirstTimeFlowCompleted.raise();
  return {};
}

// ---- the camera -----------------------------------------------------------------------------------------------------

constexpr float kCloseUpSeconds = 1.6f;  // there, and as long back

template <bool closer>
Pause zoom(At at) {
  GameboardCameraSystem& camera = *at.root.GameboardCameraSystem;
  const float back = camera.ExtraZoom.Value() > kCloserZoom ? kCloseUpSeconds : kBackSeconds;
  camera.SetExtraZoom(closer ? kCloserZoom : 0, closer ? kCloserSeconds : back, false);
  return {};
}
// Zooms in on something small for a moment if the step gives a zoom; skipped after a restart, when the camera is
// elsewhere. Zooms out again if the player takes a tool meanwhile.
Pause zoomIn(At at) {
  constexpr double kPresentsSeconds = 2.6;
  if (at.param.empty()) return zoom<true>(at);
  if (at.story.IsRecalled()) return {};
  GameboardCameraSystem& camera = *at.root.GameboardCameraSystem;
  camera.SetExtraZoom(std::clamp(std::strtof(at.param.c_str(), nullptr), 0.0f, 1.0f), kCloseUpSeconds, false);
  const double ends = engine::frameTime().now + kPresentsSeconds;
  return {false, [ends] { return ToDoList::Busy() || engine::frameTime().now >= ends; },
          [&camera] {
            if (ToDoList::Busy() && LooksFreely()) camera.SetExtraZoom(0, kBackSeconds, false);
          }};
}
template <bool locked>
Pause lockCamera(At at) {
  at.story.LocksCamera = locked;
  return {};
}
Pause lookAtPlace(At at) {
  LookAtPlace(at.root, at.param);
  return {};
}
Pause lookHome(At at) {
  zoom<false>(at);
  LookAtPlace(at.root, "NewCityStartingCameraFocus");
  return {};
}

// Follows the car of the home at that place, once it is visible. Gives up after a while, as the player may have moved
// the home. Without a place, stops following.
Pause followCar(At at) {
  constexpr double kLongestWaitSeconds = 5;
  GameboardCameraSystem& camera = *at.root.GameboardCameraSystem;
  const auto home = named(at.root, at.param);
  if (!home) {
    return {false, LooksFreely, [&camera] {
              camera.StopFollowing();
              camera.SetExtraZoom(0, kBackSeconds, false);
            }};
  }
  const auto view = [&story = at.story, sim = at.root.CitySim, tile = home->index]() -> engine::SceneObject* {
    const auto& all = sim->Agents();
    const auto car = std::ranges::find_if(all, [&](const CitySim::AgentPtr& agent) {
      const bool livesThere = sim->OriginOf(agent->HomeCoord()) == sim->OriginOf(tile);
      return livesThere && agent->Kind() == AgentKind::Car && !agent->IsHidden(true);
    });
    return car != all.end() && story.ViewOfAgent ? story.ViewOfAgent(**car) : nullptr;
  };
  const double latest = engine::frameTime().now + kLongestWaitSeconds;
  const auto seen = [view, latest, &camera, &story = at.story] {
    return (view() && camera.IsInitialized()) || story.CutShort() || engine::frameTime().now > latest;
  };
  return {false, seen, [view, &camera] {
            engine::SceneObject* car = view();
            if (!car || !LooksFreely()) return;
            RaiseAudio("Horn");
            camera.followTransform = engine::Ref<engine::SceneObject>(car);
            camera.SetExtraZoom(kCloserZoom, kCloserSeconds, false);
          }};
}

// ---- the table of steps ---------------------------------------------------------------------------------------------

constexpr struct {
  Step type;
  Pause (*intro)(At);
  Pause (*outro)(At);
} kSteps[] = {{Step::WAIT, nothing, nothing},
              {Step::ADVISOR_POP_OPEN, speakInPassing, speakInPassing},
              {Step::ADVISOR_POP_CLOSE, fallSilent, fallSilent},
              {Step::QUEST_ONSCREEN, showNewQuest, nothing},
              {Step::QUEST_OFFSCREEN, nothing, card<State::OFFSCREEN>},
              {Step::ADVISOR_SCENE, speak, speak},
              {Step::ANNOUNCE, announceTownSquare, announceRoom},
              {Step::QUEST_COMPLETE, nothing, complete},
              {Step::TAP_BUILD, waitForTaps, nothing},
              {Step::BREAK_IF_DONE, nothing, nothing},  // handled by the story itself
              {Step::FREEZE_HINTS, hints<&QuestHints::FreezeHints>, hints<&QuestHints::FreezeHints>},
              {Step::THAW_HINTS, hints<&QuestHints::ThawHints>, hints<&QuestHints::ThawHints>},
              {Step::WAIT_FOR_IDLE, untilIdle, untilIdle},
              {Step::WAIT_FOR_MERGE_UNLOCKED, waitForMerging, nothing},
              {Step::ENSURE_HOME_CUPCAKE, offerHome, nothing},
              {Step::TRIGGER_OUTING, sendOut, nothing},
              {Step::TRIGGER_OUTINGS, nothing, sendAllOut},
              {Step::QUEST_SILENT, card<State::SILENT>, nothing},
              {Step::RECALCULATE, nothing, recalculate},
              {Step::LOCK_HOME_ZONE_BUTTON, tool<ZoneType::HOME, true>, tool<ZoneType::HOME, true>},
              {Step::UNLOCK_HOME_ZONE_BUTTON, tool<ZoneType::HOME, false>, tool<ZoneType::HOME, false>},
              {Step::LOCK_SHOP_ZONE_BUTTON, tool<ZoneType::SHOP, true>, tool<ZoneType::SHOP, true>},
              {Step::UNLOCK_SHOP_ZONE_BUTTON, tool<ZoneType::SHOP, false>, tool<ZoneType::SHOP, false>},
              {Step::FOLLOW_CAR, followCar, nothing},
              {Step::RESET_CAMERA, nothing, lookHome},
              {Step::FOCUS_TILE, lookAtPlace, lookAtPlace},
              {Step::LOCK_CAMERA, lockCamera<true>, lockCamera<true>},
              {Step::UNLOCK_CAMERA, nothing, lockCamera<false>},
              {Step::RESET_ZOOM, nothing, zoom<false>},
              {Step::ZOOM_CAMERA, zoomIn, zoomIn},
              {Step::BLOCK_YELLOW_EP, nothing, yellowPoints<true>},
              {Step::ALLOW_YELLOW_EP, nothing, yellowPoints<false>},
              {Step::BLOCK_HINTS, blockHints<true>, blockHints<true>},
              {Step::ALLOW_HINTS, blockHints<false>, blockHints<false>},
              {Step::FTUE_COMPLETE, introduced, introduced},
              {Step::WAIT_UNTIL_MERGE_CONTROLLER, waitForCarrying, nothing},
              {Step::BLOCK_STORAGE, storage<true>, storage<true>},
              {Step::ALLOW_STORAGE, storage<false>, storage<false>}};

constexpr bool inOrder() {
  for (size_t i = 0; i < std::size(kSteps); ++i) {
    if (static_cast<size_t>(kSteps[i].type) != i) return false;
  }
  return std::size(kSteps) == std::size(base::Names<Step>::list);
}
static_assert(inOrder());

}  // namespace

QuestPause PlayStep(ProtoQuestSequenceType type, const QuestMoment& moment) {
  if (static_cast<size_t>(type) >= std::size(kSteps)) return {};  // from a newer version of the game
  const auto& step = kSteps[static_cast<size_t>(type)];
  return moment.intro ? step.intro(moment) : step.outro(moment);
}

bool LooksFreely() {
  const GameController* top = ToDoList::Instance().Controller();
  return !top || top->GetPriority() != GameController::INSPECT;
}

bool IsGate(Step type) {
  constexpr Step kGates[] = {Step::BLOCK_YELLOW_EP, Step::ALLOW_YELLOW_EP, Step::BLOCK_STORAGE,
                             Step::ALLOW_STORAGE,   Step::BLOCK_HINTS,     Step::ALLOW_HINTS};
  return std::ranges::find(kGates, type) != std::end(kGates);
}

void LookAtPlace(const ModelRoot& root, const std::string& place) {
  GameboardCameraSystem& camera = *root.GameboardCameraSystem;
  camera.StopFollowing();
  if (const auto tile = named(root, place))
    camera.LookAtMe({static_cast<float>(tile->x), static_cast<float>(tile->y)}, kBackSeconds);
}

}  // namespace game
