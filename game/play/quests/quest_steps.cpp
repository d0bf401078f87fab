/*
 * Carries out the single steps of a quest's introduction and ending. PlayStep finds the row for
 * the step's type in `kSteps` and calls its function for that part of the quest. The function acts
 * at once and returns a QuestPause, which tells the caller what to wait for and what to do
 * afterwards. Nothing is remembered here between steps: lasting effects live in the story, the
 * hints, the toolbox and the camera, and what a wait needs is captured by its lambdas.
 */
#include "game/play/quests/quest_steps.h"

#include <algorithm>

#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "game/city/agents/city_sim.h"
#include "game/city/city_systems.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/planning/offered_houses.h"
#include "game/city/planning/tool_box.h"
#include "game/city/rates/city_sim_fast.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/hud/screen_requests.h"
#include "game/play/quests/advisor.h"
#include "game/play/quests/quest_card.h"
#include "game/play/quests/quest_hints.h"
#include "game/play/quests/quest_screens.h"
#include "game/play/quests/quest_story.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/transactions/actions/set_blob_flag.h"
#include "game/transactions/processor/detached.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

namespace {

using Step = ProtoQuestSequenceType;
using State = QuestViewModel::State;
using Context = const StepContext&;
using Pause = QuestPause;

constexpr float kCloserZoom = 0.25f, kZoomInSeconds = 1, kReturnSeconds = 0.5f;

bool isIdle() { return !ToDoList::Busy(); }

Pause doNothing(Context) { return {}; }
Pause untilIdle(Context) { return {.until = isIdle}; }

// ---- the card ------------------------------------------------------------------------------------------------------

template <State state>
Pause setCard(Context) {
  // The state is a template argument because `kSteps` stores plain functions that take only a
  // context. Without a card on the screen, the step is passed over.
  if (QuestViewModel* card = QuestViewModel::Instance()) card->SetState(state);
  return {};
}
Pause showNewQuest(Context context) {
  RaiseAudio("QuestStart");
  // Commits the flag only while it is below 1, so repeating the introduction later does not commit
  // it again.
  if (!context.param.empty() && context.root.LocalPlayerInfo->Blob.GetFlag(context.param) < 1)
    CommitDetached(context.root.TransactionProcessor,
                   std::make_shared<SetBlobFlag>(context.param, 1));  // now the quest counts
  return setCard<State::OPEN>(context);
}
Pause complete(Context context) {
  context.story.Complete(context.quest);
  return {};
}

// ---- advisors -------------------------------------------------------------------------------------------------------

// Where on the screen to show what the player has built: beside the speaking advisor, with the city on the other side.
glm::vec2 offsetFromSpeaker(const CityRoot& root) {
  constexpr float kShareToHorizon = 0.3f;  // beyond it, distances grow too fast
  glm::vec2 offset(0.31f, 0.12f);          // share of the screen
  const engine::Camera* camera = root.UIContext->CityCamera.get();
  if (!camera) return offset;
  const glm::vec3 ahead = camera->transform().forward();
  // A point far ahead at the height of the camera appears on the horizon, however far the camera
  // is tilted down. That is why the y of the direction is replaced by 0.
  const glm::vec3 horizon =
      camera->worldToViewport(camera->transform().position() + glm::vec3(ahead.x, 0, ahead.z) * 1000.0f);
  // Example: a horizon at 0.8 of the screen's height gives 0.3 * 0.3 = 0.09. From 0.9 upwards the
  // limit of 0.12 applies, and at 0.5 or below the result is 0.
  offset.y = std::clamp(kShareToHorizon * (horizon.y - 0.5f), 0.0f, offset.y);
  const auto town = FindNamedTile(*root.ProtoDB, kTownCentre);
  if (!town) return offset;
  const glm::vec2 focus = root.GameboardCameraSystem->FocusTarget();
  const float built = camera->worldToViewport({focus.x, 0, focus.y}).x,
              middle = camera->worldToViewport({static_cast<float>(town->x), 0, static_cast<float>(town->y)}).x;
  // A close-up is taken from the edge of the town instead, as houses could hide it.
  const bool isCloseUp = root.GameboardCameraSystem->ExtraZoom.Value() > 0;
  // Picks the side by comparing where the building and the town centre appear from left to right.
  // If the centre is further left, x stays 0.31; if it is further right, x becomes -0.31. A
  // close-up swaps the two cases.
  return (middle < built) != isCloseUp ? offset : offset * glm::vec2(-1, 1);
}

Pause speak(Context context) {
  constexpr float kSeconds = 0.5f;
  const QuestHints* hints = QuestHints::Instance();
  const bool isDone = context.story.Current() != &context.quest;  // completed while its introduction waited
  const bool isThere = QuestHelper::IsReached(context.root.LocalPlayerInfo->Blob, *context.root.ProtoDB, context.quest);
  const bool hasItAlready = isDone || isThere || (hints && hints->IsUnderWay(context.quest));
  // There is no point in explaining a goal that is reached or under way, so the rest of the
  // introduction is skipped, too. A quest that opens land is explained in any case, and an outro
  // is never skipped here.
  if (context.IsIntro() && hasItAlready && !OpensLand(context.quest)) {
    context.story.SkipIntro();
    return {};
  }
  ShowAdvisorScene(context.quest, NameOf(context.part));
  GameboardCameraSystem& camera = *context.root.GameboardCameraSystem;
  // Only thanks for a building that is being shown move the picture aside; an introduction leaves
  // the camera alone.
  const bool movesAside = !context.IsIntro() && context.story.IsShowingBuilding();
  if (movesAside) camera.SetCameraOffset(offsetFromSpeaker(context.root), kSeconds);
  // The pause outlives this call, so its lambdas capture the camera and not the context, which is
  // only passed by reference. The other steps that wait keep to this as well. `then` undoes the
  // offset only if this step has set it.
  return {.skipsFrame = true, .until = isIdle, .then = [&camera, movesAside] {
            if (movesAside) camera.SetCameraOffset(glm::vec2(0), kSeconds);
          }};
}
Pause announceTownSquare(Context) {
  ShowAnnouncement(AnnouncementType::TownSquare);
  return {.skipsFrame = true, .until = isIdle};
}
Pause announceRoom(Context context) {
  ShowAnnouncement(AnnouncementType::CapRaise, context.param);
  return {.skipsFrame = true, .until = isIdle};
}

std::string topPanel() { return HUDPanels::Instance() ? HUDPanels::Instance()->GetTopId() : ""; }

// One line that does not interrupt, above the panels at the lower edge.
Pause showAdvisorLine(Context context) {
  // Pairs the panel that is on top with the speech panel to show in its place. The last column
  // tells whether an outro may speak there, too: above the storage only introductions do. If
  // another panel is on top, the line is left out and the story goes on.
  constexpr struct {
    std::string_view below, speech;
    bool isAlsoForOutro;
  } kPlaces[] = {{pieces::kCityPanel, pieces::kSpeech, true},
                 {pieces::kProjectPanel, pieces::kSpeech, true},
                 {"EPRadialPanel", pieces::kSpeech, true},
                 {pieces::kTools, pieces::kSpeechOverTools, true},
                 {pieces::kStorage, pieces::kSpeechOverStorage, false}};
  for (const auto& place : kPlaces) {
    if (topPanel() != place.below || !(context.IsIntro() || place.isAlsoForOutro)) continue;
    HUDPanels::Show(std::string(place.speech));
    HUDPanel* panel = HUDPanels::Instance()->Find(std::string(place.speech));
    if (auto* speech = panel ? panel->object().below<AdvisorPopViewModel>(engine::Search::All) : nullptr)
      speech->Initialize(*context.root.ProtoDB, context.quest, context.param, context.IsIntro());
    // Showing the speech can change what is on top, so the loop must not compare the remaining
    // rows with the new panel.
    break;
  }
  return {};
}
Pause hideAdvisorLine(Context context) {
  // Read once, before anything is raised or shown, so that all three conditions judge the same
  // panel. If the player has opened something else meanwhile, none applies and that panel stays.
  // The storage returns only while the merge screen is still on top.
  const std::string top = topPanel();
  if (top == pieces::kSpeech) context.root.ScreenRequests->CityPanelRequested.raise();
  if (context.IsIntro() && top == pieces::kSpeechOverTools) HUDPanels::Show(pieces::kTools);
  if (context.IsIntro() && top == pieces::kSpeechOverStorage && IsMergeScreenOnTop()) HUDPanels::Show(pieces::kStorage);
  return {};
}

// ---- hints and tools -----------------------------------------------------------------------------------------------

template <void (QuestHints::*act)()>
Pause callHints(Context) {
  // Passing the method as a template argument gives freezing and thawing the signature that
  // `kSteps` needs.
  if (QuestHints* hints = QuestHints::Instance()) (hints->*act)();
  return {};
}
template <bool areBlocked>
Pause blockHints(Context context) {
  context.story.SetHintsBlocked(areBlocked);
  return {};
}
template <ZoneType zone, bool isLocked>
Pause lockTool(Context context) {
  // Locking and unlocking are the same function with another argument, so each kind of tool takes
  // two rows in the table, which must name the same zone.
  context.root.ToolBox->ForceLockZone(zone, isLocked);
  return {};
}
template <bool isBlocked>
Pause blockStorage(Context context) {
  context.root.ToolBox->SetBlockStorage(isBlocked);
  return {};
}
template <bool areWithheld>
Pause withholdYellowPoints(Context context) {
  context.root.GameboardModel->WithheldItem = areWithheld ? PlayerBlob::Inventory_EP_TravelTrade_ID : "";
  return {};
}

// ---- waiting for the player ----------------------------------------------------------------------------------------

// Taps count until the player draws a stroke, which shows that they have understood.
Pause waitForTaps(Context context) {
  // Shared by the two subscriptions and the `until` function. It lives as long as that function
  // does, and the subscriptions end with it.
  struct Taps {
    int32_t left;
    base::Subscription tapSubscription, scribbleSubscription;
  };
  // The parameter is the number of taps: "3" waits for three. Text that is not a number gives 0,
  // so the wait is over at the first check.
  const auto taps = std::make_shared<Taps>(Taps{std::atoi(context.param.c_str()), {}, {}});
  BuildModeModel& plan = *context.root.BuildModeModel;
  // Captures a plain pointer on purpose: a shared one would be kept by a subscription inside the
  // same struct, and neither would ever be freed.
  taps->tapSubscription = plan.OnBuildTap.on(engine::safely([taps = taps.get()] { --taps->left; }));
  // After a stroke, taps no longer lower the count. If 3 were wanted and one was made, `left`
  // stays at 2 and only IsPlayerAhead can end the wait.
  taps->scribbleSubscription =
      plan.OnBuildScribble.on(engine::safely([taps = taps.get()] { taps->tapSubscription.end(); }));
  return {.skipsFrame = true,
          .until = [&story = context.story, taps] { return taps->left < 1 || story.IsPlayerAhead(); },
          .isForPlayer = true};
}
Pause waitForMerging(Context context) {
  // The cap is read anew at each check, so the step ends as soon as merging is possible.
  const auto canMerge = [&story = context.story, board = context.root.GameboardModel] {
    return board->MergeCap() > 0 || story.IsPlayerAhead();
  };
  return {.until = canMerge, .isForPlayer = true};
}
// If the player has already merged, this is done, too.
Pause waitForCarrying(Context context) {
  return {.skipsFrame = true,
          .until = [&story = context.story] { return IsMergeScreenOnTop() || story.IsPlayerAhead(); },
          .isForPlayer = true};
}

// ---- the city ------------------------------------------------------------------------------------------------------

// Offers a home that the player may build there, with its door to the street.
Pause offerHome(Context context) {
  const auto tile = FindNamedTile(*context.root.ProtoDB, context.param);
  const GameboardModel& board = *context.root.GameboardModel;
  if (!tile) return {};
  // One bit for each neighbour, in the order of `CardinalNeighbors`: streets at neighbours 0 and 2
  // give 1 + 4 = 5.
  int32_t roads = 0;
  for (size_t j = 0; j < TileCoordinates::CardinalNeighbors.size(); ++j) {
    const TilePtr neighbour = board.Get(*tile + TileCoordinates::CardinalNeighbors[j]);
    if (neighbour && neighbour->ZoneType(*context.root.ProtoDB) == ZoneType::ROAD) roads |= 1 << j;
  }
  CitySim& sim = *context.root.CitySim;
  // Starts with a random direction and goes round from there: with 3, it tries 3, 0, 1 and 2. A
  // negative pick means that this direction does not suit, and the first that does is taken. If
  // none does, for example without a street, the random one stays.
  const int32_t first = sim.Random(4);
  int32_t rotation = first;
  for (int32_t i = 0; i < 4; ++i) {
    const int32_t picked = TileData::PickRotation(roads, (first + i) % 4);
    if (picked < 0) continue;
    rotation = picked;
    break;
  }
  // If no home can be drawn, nothing is offered. An offer that is made does not expire, so the
  // player can take any time to accept it.
  if (const ProtoBuilding* home =
          ProtoBuilding::GetCakeRandom(*context.root.ProtoDB, ZoneType::HOME, 0, sim.Random(65535)))
    context.root.Systems->OfferedHouses->Offer(*tile, *home, rotation, {}, OfferExpiry::Never);
  return {};
}

Pause triggerOuting(Context context) {
  // An unknown place name is passed over, and the story goes on without the outing.
  if (const auto tile = FindNamedTile(*context.root.ProtoDB, context.param))
    context.root.GameboardModel->RestartBuilding(*tile);
  return {};
}
Pause triggerOutings(Context context) {
  context.root.GameboardModel->TriggerOutings();
  return {};
}
Pause recalculate(Context context) {
  context.root.CitySimFast->Recalculate();
  return {};
}
Pause endIntroduction(Context context) {
  context.story.FirstTimeFlowCompleted.raise();
  return {};
}

// ---- the camera -----------------------------------------------------------------------------------------------------

constexpr float kCloseUpMoveSeconds = 1.6f;  // there, and as long back

template <bool isCloser>
Pause zoom(Context context) {
  GameboardCameraSystem& camera = *context.root.GameboardCameraSystem;
  // More extra zoom than the usual step means that a close-up is on the screen, which needs longer
  // to leave. From 0.6 the way back takes 1.6 seconds, from 0.25 only 0.5.
  const float returnSeconds = camera.ExtraZoom.Value() > kCloserZoom ? kCloseUpMoveSeconds : kReturnSeconds;
  camera.SetExtraZoom(isCloser ? kCloserZoom : 0, isCloser ? kZoomInSeconds : returnSeconds);
  return {};
}
// Zooms in on something small for a moment if the step gives a zoom; skipped after a restart, when the camera is
// elsewhere. Zooms out again if the player takes a tool meanwhile.
Pause zoomIn(Context context) {
  constexpr double kCloseUpSeconds = 2.6;
  if (context.param.empty()) return zoom<true>(context);
  if (context.story.HasMissedRewards()) return {};
  GameboardCameraSystem& camera = *context.root.GameboardCameraSystem;
  const float closeUp = std::strtof(context.param.c_str(), nullptr);  // the same, however far away the player was
  // The parameter is the total zoom wanted, so the camera's own share is taken off: 0.9 with the
  // camera at 0.5 adds 0.4. If the player is already closer than that, 0 is added, so this step
  // does not pull the view back beyond the player's own zoom.
  camera.SetExtraZoom(std::max(closeUp - camera.Zoom.Value(), 0.0f), kCloseUpMoveSeconds);
  const double endsAt = engine::frameTime().now + kCloseUpSeconds;
  return {.until = [endsAt] { return ToDoList::Busy() || engine::frameTime().now >= endsAt; },
          .then =
              [&camera] {
                // Runs after every close-up but acts only if something interrupted it. After the
                // full time the zoom stays, and a later step has to take it back.
                if (ToDoList::Busy() && MayQuestMoveCamera()) camera.SetExtraZoom(0, kReturnSeconds);
              }};
}
template <bool isLocked>
Pause lockCamera(Context context) {
  context.story.SetCameraLocked(isLocked);
  return {};
}
Pause lookAtPlace(Context context) {
  LookAtPlace(context.root, context.param);
  return {};
}
Pause lookAtTownCentre(Context context) {
  // Called directly for its effect; it returns an empty pause, so the movement to the centre
  // begins at once.
  zoom<false>(context);
  LookAtPlace(context.root, kTownCentre);
  return {};
}

// Follows the car of the home at that place, once it is visible. Gives up after a while, as the player may have moved
// the home. Without a place, stops following.
Pause followCar(Context context) {
  constexpr double kLongestWaitSeconds = 5;
  GameboardCameraSystem& camera = *context.root.GameboardCameraSystem;
  const auto home = FindNamedTile(*context.root.ProtoDB, context.param);
  if (!home) {
    // Letting go also waits until the quest may move the camera, or it would change the zoom while
    // the player inspects a building.
    return {.until = MayQuestMoveCamera, .then = [&camera] {
              camera.StopFollowing();
              camera.SetExtraZoom(0, kReturnSeconds);
            }};
  }
  // Searches the agents again at each call instead of keeping the car, as it may drive into a
  // building or disappear between two checks. Comparing origins makes every tile of a larger home
  // count as the same home. Null if no car of that home is outside, or if nothing can tell its
  // view.
  const auto view = [&story = context.story, sim = context.root.CitySim,
                     tileIndex = home->index]() -> engine::SceneObject* {
    const auto& agents = sim->Agents();
    const auto car = std::ranges::find_if(agents, [&](const CitySim::AgentPtr& agent) {
      const bool livesThere = sim->OriginOf(agent->HomeCoord()) == sim->OriginOf(tileIndex);
      return livesThere && agent->Kind() == AgentKind::Car && !agent->IsInside();
    });
    return car != agents.end() && story.ViewOfAgent ? story.ViewOfAgent(**car) : nullptr;
  };
  const double latestAt = engine::frameTime().now + kLongestWaitSeconds;
  // Also true when the player is ahead or the 5 seconds are over, so it does not promise that
  // there is a car.
  const auto isReady = [view, latestAt, &camera, &story = context.story] {
    return (view() && camera.IsInitialized()) || story.IsPlayerAhead() || engine::frameTime().now > latestAt;
  };
  return {.until = isReady, .then = [view, &camera] {
            // Asks again, because the wait may have ended without a car. In that case there is no
            // horn, and the camera stays where it is.
            engine::SceneObject* car = view();
            if (!car || !MayQuestMoveCamera()) return;
            RaiseAudio("Horn");
            camera.followTransform = engine::Ref<engine::SceneObject>(car);
            camera.SetExtraZoom(kCloserZoom, kZoomInSeconds);
          }};
}

// ---- the table of steps ---------------------------------------------------------------------------------------------

constexpr struct {
  // The position of a row must equal the value of its type, because PlayStep uses the type as an
  // index. A new step therefore needs a row at the same place as in the enum. Use `doNothing` for
  // a part of the quest in which the step has no effect.
  Step type;
  Pause (*intro)(Context);
  Pause (*outro)(Context);
} kSteps[] = {{Step::WAIT, doNothing, doNothing},
              {Step::ADVISOR_POP_OPEN, showAdvisorLine, showAdvisorLine},
              {Step::ADVISOR_POP_CLOSE, hideAdvisorLine, hideAdvisorLine},
              {Step::QUEST_ONSCREEN, showNewQuest, doNothing},
              {Step::QUEST_OFFSCREEN, doNothing, setCard<State::OFFSCREEN>},
              {Step::ADVISOR_SCENE, speak, speak},
              {Step::ANNOUNCE, announceTownSquare, announceRoom},
              {Step::QUEST_COMPLETE, doNothing, complete},
              {Step::TAP_BUILD, waitForTaps, doNothing},
              {Step::BREAK_IF_DONE, doNothing, doNothing},  // handled by the story itself
              {Step::FREEZE_HINTS, callHints<&QuestHints::FreezeHints>, callHints<&QuestHints::FreezeHints>},
              {Step::THAW_HINTS, callHints<&QuestHints::ThawHints>, callHints<&QuestHints::ThawHints>},
              {Step::WAIT_FOR_IDLE, untilIdle, untilIdle},
              {Step::WAIT_FOR_MERGE_UNLOCKED, waitForMerging, doNothing},
              {Step::ENSURE_HOME_CUPCAKE, offerHome, doNothing},
              {Step::TRIGGER_OUTING, triggerOuting, doNothing},
              {Step::TRIGGER_OUTINGS, doNothing, triggerOutings},
              {Step::QUEST_SILENT, setCard<State::SILENT>, doNothing},
              {Step::RECALCULATE, doNothing, recalculate},
              {Step::LOCK_HOME_ZONE_BUTTON, lockTool<ZoneType::HOME, true>, lockTool<ZoneType::HOME, true>},
              {Step::UNLOCK_HOME_ZONE_BUTTON, lockTool<ZoneType::HOME, false>, lockTool<ZoneType::HOME, false>},
              {Step::LOCK_SHOP_ZONE_BUTTON, lockTool<ZoneType::SHOP, true>, lockTool<ZoneType::SHOP, true>},
              {Step::UNLOCK_SHOP_ZONE_BUTTON, lockTool<ZoneType::SHOP, false>, lockTool<ZoneType::SHOP, false>},
              {Step::FOLLOW_CAR, followCar, doNothing},
              {Step::RESET_CAMERA, doNothing, lookAtTownCentre},
              {Step::FOCUS_TILE, lookAtPlace, lookAtPlace},
              {Step::LOCK_CAMERA, lockCamera<true>, lockCamera<true>},
              {Step::UNLOCK_CAMERA, doNothing, lockCamera<false>},
              {Step::RESET_ZOOM, doNothing, zoom<false>},
              {Step::ZOOM_CAMERA, zoomIn, zoomIn},
              {Step::BLOCK_YELLOW_EP, doNothing, withholdYellowPoints<true>},
              {Step::ALLOW_YELLOW_EP, doNothing, withholdYellowPoints<false>},
              {Step::BLOCK_HINTS, blockHints<true>, blockHints<true>},
              {Step::ALLOW_HINTS, blockHints<false>, blockHints<false>},
              {Step::FTUE_COMPLETE, endIntroduction, endIntroduction},
              {Step::WAIT_UNTIL_MERGE_CONTROLLER, waitForCarrying, doNothing},
              {Step::BLOCK_STORAGE, blockStorage<true>, blockStorage<true>},
              {Step::ALLOW_STORAGE, blockStorage<false>, blockStorage<false>}};

// Checked while compiling: a row in the wrong place, or an enum value without a row, stops the
// build instead of playing the wrong step.
constexpr bool areInOrder() {
  for (size_t i = 0; i < std::size(kSteps); ++i) {
    if (static_cast<size_t>(kSteps[i].type) != i) return false;
  }
  return std::size(kSteps) == std::size(base::Names<Step>::list);
}
static_assert(areInOrder());

}  // namespace

QuestPause PlayStep(ProtoQuestSequenceType type, const StepContext& context) {
  if (static_cast<size_t>(type) >= std::size(kSteps)) return {};  // from a newer version of the game
  const auto& step = kSteps[static_cast<size_t>(type)];
  QuestPause pause;  // after a failure, the story goes on
  // `pause` keeps its default if the step throws, so the caller is not left waiting for a
  // condition that was never set up.
  engine::guarded("quest " + context.quest.id,
                  [&] { pause = context.IsIntro() ? step.intro(context) : step.outro(context); });
  return pause;
}

const std::vector<ProtoQuestSequence>& StepsOf(const ProtoQuest& quest, QuestPart part) {
  return part == QuestPart::Intro ? quest.Intro : quest.Outro;
}

// Returns the first step of that type, or null. The pointer leads into the quest's own list, so it
// must not outlive the quest.
const ProtoQuestSequence* FindIntroStep(const ProtoQuest& quest, ProtoQuestSequenceType type) {
  const auto found = std::ranges::find(quest.Intro, type, &ProtoQuestSequence::type);
  return found == quest.Intro.end() ? nullptr : &*found;
}

bool MayQuestMoveCamera() {
  // With nothing open, the quest may move the camera. It may not while a building is being
  // inspected on top, or while a visit is anywhere in the list, even below another screen.
  const GameController* top = ToDoList::Instance().Controller();
  return !top || (top->GetPriority() != GameController::INSPECT && !ToDoList::Instance().Contains(screens::kVisit));
}

bool IsLastingLock(Step type) {
  // Names both the steps that set a lock and those that lift it. The locks for the home and shop
  // tools and for the camera are not among them, nor is freezing the hints.
  constexpr Step kLastingLocks[] = {Step::BLOCK_YELLOW_EP, Step::ALLOW_YELLOW_EP, Step::BLOCK_STORAGE,
                                    Step::ALLOW_STORAGE,   Step::BLOCK_HINTS,     Step::ALLOW_HINTS};
  return std::ranges::find(kLastingLocks, type) != std::end(kLastingLocks);
}

void LookAtPlace(const CityRoot& root, const std::string& placeName) {
  GameboardCameraSystem& camera = *root.GameboardCameraSystem;
  // Stops following even if the place turns out to be unknown; in that case the camera just stays
  // where it is.
  camera.StopFollowing();
  if (const auto tile = FindNamedTile(*root.ProtoDB, placeName))
    camera.LookAtMe({static_cast<float>(tile->x), static_cast<float>(tile->y)}, kReturnSeconds);
}

}  // namespace game
