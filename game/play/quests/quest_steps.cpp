// How a quest begins and ends: the steps of its record, one after the other. The two never run at the same time, and a
// beginning hurries up as soon as the next goal is reached.
#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "game/city/agents/city_sim.h"
#include "game/city/city_systems.h"
#include "game/city/critters/critter_system.h"
#include "game/city/loot/loot_tables.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/data/records/loot.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/hud/hud_root.h"
#include "game/play/hud/hud_tween.h"
#include "game/play/quests/advisor.h"
#include "game/play/quests/quest_card.h"
#include "game/play/quests/quest_hints.h"
#include "game/play/quests/show.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/shell/statistics.h"
#include "game/ui/context/dialog_data.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/reward_run.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using Log = sdk::Log<QuestViewModel>;

namespace {

constexpr float kCloser = 0.25f, kCloserSeconds = 1, kBackSeconds = 0.5f;

// True for as long as the routine lives that holds it.
struct Running {
  explicit Running(bool& flag) : flag(flag) { flag = true; }
  ~Running() { flag = false; }
  bool& flag;
};

void count(const ProtoQuest& quest, const char* phylum, const base::OptText& step = {}) {
  TrackCount({.counter = "ftue_automated", .kingdom = quest.id, .phylum = phylum, .class_ = step});
}

void count(const ProtoTrackStatCount& stat) {
  const ProtoTrackStatTaxonomy taxonomy = stat.Taxonomy.value_or(ProtoTrackStatTaxonomy());
  TrackCount({.counter = stat.Counter,
              .kingdom = taxonomy.Kingdom,
              .phylum = taxonomy.Phylum,
              .class_ = taxonomy.Class,
              .family = taxonomy.Family,
              .genus = taxonomy.Genus,
              .value = stat.Value});
}

// A tutorial would swallow a scene that comes meanwhile.
engine::Wait untilHeard(const ProtoQuestSequence& step) {
  const bool speaks =
      step.type == ProtoQuestSequenceType::ADVISOR_SCENE || step.type == ProtoQuestSequenceType::ANNOUNCE;
  return engine::Wait([speaks] { return !speaks || !ToDoList::OuterInstance().Controller(); });
}

bool endsWithScene(const ProtoQuest& quest) {
  return std::ranges::find(quest.Outro, ProtoQuestSequenceType::ADVISOR_SCENE, &ProtoQuestSequence::type) !=
         quest.Outro.end();
}

std::string topPanel() { return HUDPanels::Instance() ? HUDPanels::Instance()->GetTopId() : ""; }
bool isAnyOf(const std::string& id, std::initializer_list<std::string_view> ids) {
  return std::find(ids.begin(), ids.end(), id) != ids.end();
}
bool merging() {
  const GameController* top = ToDoList::Instance().Controller();
  return top && top->Name() == "Merge";
}

}  // namespace

base::Event<>& QuestViewModel::Told() {
  static base::Event<> event;
  return event;
}

base::Event<>& QuestViewModel::FirstTimeFlowCompleted() {
  static base::Event<> event;
  return event;
}

// ---- beginning -----------------------------------------------------------------------------------------------------

void QuestViewModel::startIntro() {
  if (!introWaits_) start(waitIntro());
}

engine::Routine QuestViewModel::waitIntro() {
  {
    const Running waits(introWaits_);
    HUDTween::Hide("DynamicQuestButtonMaster");
    co_yield engine::NextFrame{};  // a save that is replayed passes quests that are long done
    const engine::Wait free(
        [this] { return !introRuns_ && !outroRuns_ && reached_.empty() && state_ != State::HIDDEN; });
    co_yield free;
  }
  const ProtoQuest* quest = current();
  const bool stands = state_ == State::OPEN || state_ == State::SILENT;
  if (quest && quest->id == introduced_ && stands) {
    Told().raise();
    co_return;
  }
  introduced_ = quest ? quest->id : "";
  celebrated_.erase(introduced_);  // if it was done once, the server knew nothing of it
  start(intro());
}

engine::Routine QuestViewModel::intro() {
  const ProtoQuest* quest = current();
  {
    const Running runs(introRuns_);
    SetState(State::OFFSCREEN);
    if (!quest) {
      HUDTween::Show("DynamicQuestButtonMaster");
      if (root_->LocalPlayerInfo->Blob.DailyTasks.size() <= 2) refreshDailyTasks();
    }
    if (quest && quest->id == "Quest005") nudge();
    if (quest) show(*quest);
    for (size_t i = 0; quest && i < quest->Intro.size(); ++i) {
      const ProtoQuestSequence& step = quest->Intro[i];
      Log::Info("quest: {0}, intro: {1}, type: {2}", quest->id, i, base::nameOf(step.type));
      setHints();
      co_yield untilHeard(step);
      const Pause pause = tryStep(step, *quest, true);
      if (pause.frame) co_yield engine::NextFrame{};
      if (pause.until) co_yield engine::Wait(pause.until);
      if (pause.then) pause.then();
      for (const ProtoTrackStatCount& stat : step.stats) count(stat);
      count(*quest, "intro", std::to_string(i));
      if (step.type == ProtoQuestSequenceType::BREAK_IF_DONE && completePending_) break;
      if (step.delay <= 0 || introWaits_) continue;
      co_yield engine::Seconds{std::min(1.0f, step.delay)};
      for (float left = step.delay - 1; left > 0 && !introWaits_;) {
        co_yield engine::NextFrame{};
        left -= static_cast<float>(engine::frameTime().delta);
      }
    }
    if (quest && quest == current()) countWhatIsThere(*quest);
  }
  setHints();
  Told().raise();
}

// ---- end -----------------------------------------------------------------------------------------------------------

// Comes from inside the action that reached the goal: the gifts are granted after this, and seen when they land.
void QuestViewModel::goalReached(const ProtoQuest& quest) {
  if (!celebrated_.insert(quest.id).second) return;
  reached_.push_back(&quest);
  count(quest, "complete");
  if (!frozen_)
    frozen_ = std::make_shared<base::Hold>(root_->GameboardModel->FreezeInventory({PlayerBlob::Inventory_Gold_ID}));
  completePending_ = true;
  if (!outroRuns_) start(outros());
}

// What was done before anybody asked for it has no end of its own: its gifts, and what its end does in the city, come
// with the quest that the player was asked for.
const ProtoQuest& QuestViewModel::nextReached() {
  const ProtoQuest* asked = reached_.front();
  reached_.pop_front();
  if (reached_.empty()) return *asked;
  ProtoQuest& all = *joined_.emplace_back(std::make_unique<ProtoQuest>(*asked));
  for (; !reached_.empty(); reached_.pop_front()) {
    const ProtoQuest& more = *reached_.front();
    all.Rewards.insert(all.Rewards.end(), more.Rewards.begin(), more.Rewards.end());
    std::ranges::copy_if(more.Outro, std::back_inserter(all.Outro), [](const ProtoQuestSequence& step) {
      using enum ProtoQuestSequenceType;
      return step.type != ADVISOR_SCENE && step.type != QUEST_COMPLETE && step.type != QUEST_OFFSCREEN;
    });
  }
  return all;
}

// Some ends wait anyway until the player has closed what he looks at. He may go on there, and reach the next goal.
static bool waitsForIdle(const ProtoQuest& quest) {
  return !quest.Outro.empty() && quest.Outro.front().type == ProtoQuestSequenceType::WAIT_FOR_IDLE;
}

engine::Routine QuestViewModel::outros() {
  {
    const Running runs(outroRuns_);
    while (!reached_.empty()) {
      const engine::Wait free([this] {
        const bool seen = !ToDoList::Busy() || !waitsForIdle(*reached_.front());
        return !introRuns_ && state_ != State::HIDDEN && seen;
      });
      co_yield free;
      co_yield outro(nextReached());
    }
  }
  setHints();
  startIntro();
}

engine::Routine QuestViewModel::outro(const ProtoQuest& quest) {
  show(quest);
  bool waited = false;
  for (const ProtoQuestReward& reward : quest.Rewards) {
    const auto unlocks = [&](const ProtoCityItem& item) {
      return !reward.flag.empty() && item.UnlockFlag == reward.flag;
    };
    const auto items = root_->ProtoDB->GetDataByType<ProtoCityItem>();
    if (std::any_of(items.begin(), items.end(), unlocks)) {
      root_->CitySimFast->Recalculate();
      break;
    }
  }
  for (size_t i = 0; i < quest.Outro.size(); ++i) {
    const ProtoQuestSequence& step = quest.Outro[i];
    Log::Info("quest: {0}, outro: {1}, type: {2}", quest.id, i, base::nameOf(step.type));
    co_yield untilHeard(step);
    const Pause pause = tryStep(step, quest, false);
    waited |= pause.frame || (pause.until && !pause.until());
    if (pause.frame) co_yield engine::NextFrame{};
    if (pause.until) co_yield engine::Wait(pause.until);
    if (pause.then) pause.then();
    count(quest, "outro", std::to_string(i));
    if (step.delay > 0) {
      waited = true;
      co_yield engine::Seconds{step.delay};
    }
    setHints();
  }
  if (!waited) co_yield engine::NextFrame{};
  if (reached_.empty()) {  // its record may have forgotten to say so; nothing may stay frozen
    completePending_ = false;
    frozen_ = nullptr;
  }
}

void QuestViewModel::complete() {
  completePending_ = !reached_.empty();
  SetState(State::COMPLETE);
  for (const char* name : {"GetProgress", "GetProgressRatio"}) NotifyPropertyChanged(name);
  flyRewards();
  // Else it has been heard with the stamp of that scene.
  if (!endsWithScene(*visible_)) RaiseAudio("QuestComplete");
}

// The counters follow the save again once all has landed.
void QuestViewModel::flyRewards() {
  const std::shared_ptr<base::Hold> frozen = completePending_ ? frozen_ : std::exchange(frozen_, nullptr);
  const auto from = [anchor = DooberAnchor](const std::string&) { return anchor.get(); };
  if (const int32_t coins = GetCoinReward(); coins > 0) {
    const auto run = std::make_shared<DooberWorker>(DooberWorker::Winnings{{PlayerBlob::Inventory_Gold_ID, coins}});
    run->Run(from, {.least = 2}, [frozen] {});
  }
  for (const ProtoQuestReward& reward : visible_->Rewards) {
    if (reward.sideEffect == ProtoQuestRewardEffect::TRIGGER_BALLOON)
      root_->City->CritterSystem->SpawnHotAirBalloon(true);
  }
  for (const ProtoQuestReward& reward : visible_->Rewards) {
    if (!reward.buildingId.empty()) return FlyBuilding(reward.buildingId, DooberAnchor.get(), [frozen] {});
  }
}

// ---- the steps -----------------------------------------------------------------------------------------------------

// One that fails is passed over: ended there, the story would never go on.
QuestViewModel::Pause QuestViewModel::tryStep(const ProtoQuestSequence& step, const ProtoQuest& quest, bool intro) {
  Pause pause;
  engine::guarded("quest " + quest.id, [&] { pause = perform(step, quest, intro); });
  return pause;
}

QuestViewModel::Pause QuestViewModel::perform(const ProtoQuestSequence& step, const ProtoQuest& quest, bool intro) {
  const auto idle = [] { return !ToDoList::Busy(); };
  GameboardCameraSystem& camera = *root_->GameboardCameraSystem;
  UIRootViewModel* hud = UIRootViewModel::Instance();
  switch (step.type) {
    using enum ProtoQuestSequenceType;
    case ADVISOR_POP_OPEN:
      openAdvisorPop(quest, step.param, intro);
      break;
    case ADVISOR_POP_CLOSE:
      closeAdvisorPop(intro);
      break;
    case QUEST_ONSCREEN:
      if (!intro) break;
      RaiseAudio("QuestStart");
      SetState(State::OPEN);
      break;
    case QUEST_OFFSCREEN:
      if (!intro) SetState(State::OFFSCREEN);
      break;
    case QUEST_SILENT:
      if (intro) SetState(State::SILENT);
      break;
    case ADVISOR_SCENE:
      ShowAdvisorScene(quest, intro ? "intro" : "outro");
      return {true, idle, [this] { ForceOnscreen(); }};  // or a story that ends with it would never go on
    case ANNOUNCE:
      intro ? ShowAnnouncement(AnnouncementType::TownSquare) : ShowAnnouncement(AnnouncementType::CapRaise, step.param);
      return {true, idle};
    case QUEST_COMPLETE:
      if (!intro) complete();
      break;
    case TAP_BUILD:
      if (intro) return waitForTaps(std::atoi(step.param.c_str()));
      break;
    case FREEZE_HINTS:
      if (QuestHints* hints = QuestHints::Instance()) hints->FreezeHints();
      break;
    case THAW_HINTS:
      if (QuestHints* hints = QuestHints::Instance()) hints->ThawHints();
      break;
    case WAIT_FOR_IDLE:
      return {false, idle};
    case WAIT_FOR_MERGE_UNLOCKED:
      if (intro) return {false, [this] { return root_->GameboardModel->MergeCap() > 0 || cutShort(); }};
      break;
    case ENSURE_HOME_CUPCAKE:
      if (intro) ensureHome(step.param);
      break;
    case TRIGGER_OUTING:
      if (const TileCoordinates* tile = intro ? named(step.param) : nullptr)
        root_->GameboardModel->TryTriggerOuting(*tile);
      break;
    case TRIGGER_OUTINGS:
      if (!intro) root_->GameboardModel->TriggerOutings();
      break;
    case RECALCULATE:
      if (!intro) root_->CitySimFast->Recalculate();
      break;
    case LOCK_HOME_ZONE_BUTTON:
    case UNLOCK_HOME_ZONE_BUTTON:
      if (hud) hud->ForceLockZone(ZoneType::HOME, step.type == LOCK_HOME_ZONE_BUTTON);
      break;
    case LOCK_SHOP_ZONE_BUTTON:
    case UNLOCK_SHOP_ZONE_BUTTON:
      if (hud) hud->ForceLockZone(ZoneType::SHOP, step.type == LOCK_SHOP_ZONE_BUTTON);
      break;
    case FOLLOW_CAR:
      if (intro) return followCar(step.param);
      break;
    case RESET_CAMERA:
      if (intro) break;
      camera.StopFollowing();
      camera.SetExtraZoom(0, kBackSeconds, false);
      focus("NewCityStartingCameraFocus");
      break;
    case FOCUS_TILE:
      focus(step.param);
      break;
    case LOCK_CAMERA:
      cameraLocked_ = true;
      break;
    case UNLOCK_CAMERA:
      if (!intro) cameraLocked_ = false;
      break;
    case RESET_ZOOM:
      if (!intro) camera.SetExtraZoom(0, kBackSeconds, false);
      break;
    case ZOOM_CAMERA:
      camera.SetExtraZoom(kCloser, kCloserSeconds, false);
      break;
    case BLOCK_YELLOW_EP:
    case ALLOW_YELLOW_EP:
      if (!intro) LootTables::Withheld = step.type == BLOCK_YELLOW_EP ? PlayerBlob::Inventory_EP_TravelTrade_ID : "";
      break;
    case BLOCK_HINTS:
    case ALLOW_HINTS:
      BlockHints = step.type == BLOCK_HINTS;
      break;
    case FTUE_COMPLETE:
      FirstTimeFlowCompleted().raise();
      break;
    case WAIT_UNTIL_MERGE_CONTROLLER:
      if (intro) return {true, [] { return merging(); }};
      break;
    case BLOCK_STORAGE:
    case ALLOW_STORAGE:
      if (hud) hud->BlockStorage = step.type == BLOCK_STORAGE;
      break;
    case WAIT:
    case BREAK_IF_DONE:
      break;
  }
  return {};
}

// Single taps count until the player draws a stroke: then he has understood.
QuestViewModel::Pause QuestViewModel::waitForTaps(int32_t taps) {
  struct Taps {
    int32_t left;
    base::Subscription tap, scribble;
  };
  const auto counted = std::make_shared<Taps>(Taps{taps, {}, {}});
  BuildModeModel& plan = *root_->BuildModeModel;
  counted->tap = plan.OnBuildTap.on(engine::safely([counted = counted.get()] { --counted->left; }));
  counted->scribble = plan.OnBuildScribble.on(engine::safely([counted = counted.get()] { counted->tap.end(); }));
  return {true, [this, counted] { return counted->left < 1 || cutShort(); }};
}

QuestViewModel::Pause QuestViewModel::followCar(const std::string& place) {
  GameboardCameraSystem& camera = *root_->GameboardCameraSystem;
  const TileCoordinates* home = named(place);
  if (!home) {
    camera.StopFollowing();
    camera.SetExtraZoom(0, kBackSeconds, false);
    return {};
  }
  const auto view = [this, tile = home->index]() -> engine::SceneObject* {
    const CitySim::AgentPtr agent = root_->CitySim->FindAgentByHomeCoord(tile);
    return agent && ViewOfAgent ? ViewOfAgent(*agent) : nullptr;
  };
  return {false, [this, view, &camera] { return (view() && camera.IsInitialized()) || cutShort(); },
          [view, &camera] {
            engine::SceneObject* car = view();
            if (!car) return;
            camera.followTransform = engine::Ref<engine::SceneObject>(car);
            camera.SetExtraZoom(kCloser, kCloserSeconds, false);
          }};
}

const TileCoordinates* QuestViewModel::named(const std::string& place) {
  const auto* record = root_->ProtoDB->GetDataByTypeAndId<ProtoNamedCoordinate>(place);
  if (!record || !record->TileCoordinate) return nullptr;
  named_ = record->TileCoordinate->ToTileCoordinates();
  return &named_;
}

void QuestViewModel::focus(const std::string& place) {
  GameboardCameraSystem& camera = *root_->GameboardCameraSystem;
  camera.StopFollowing();
  if (const TileCoordinates* tile = named(place))
    camera.LookAtMe({static_cast<float>(tile->x), static_cast<float>(tile->y)}, kBackSeconds);
}

// A home that the player may have stands there as an offer, its door to the street.
void QuestViewModel::ensureHome(const std::string& place) {
  const TileCoordinates* tile = named(place);
  const GameboardModel& board = *root_->GameboardModel;
  if (!tile || !OfferBuilding) return;
  int32_t roads = 0;
  for (size_t j = 0; j < TileCoordinates::CardinalNeighbors.size(); ++j) {
    const TilePtr beside = board.Get(*tile + TileCoordinates::CardinalNeighbors[j]);
    if (beside && beside->ZoneType(*root_->ProtoDB) == ZoneType::ROAD) roads |= 1 << j;
  }
  const int32_t first = root_->CitySim->Random(4);
  int32_t rotation = first;
  for (int32_t i = 0; i < 4; ++i) {
    const int32_t picked = TileData::PickRotation(roads, (first + i) % 4);
    if (picked < 0) continue;
    rotation = picked;
    break;
  }
  const ProtoBuilding* home =
      ProtoBuilding::GetCakeRandom(*root_->ProtoDB, ZoneType::HOME, 0, root_->CitySim->Random(65535), true);
  if (home) OfferBuilding(*tile, *home, rotation);
}

// ---- somebody speaks in passing ------------------------------------------------------------------------------------

void QuestViewModel::openAdvisorPop(const ProtoQuest& quest, const std::string& param, bool intro) {
  const std::string top = topPanel();
  const bool fits =
      isAnyOf(top, {"CityPanel", "ProjectPanel", "EPRadialPanel", "BuildTip"}) || (intro && top == "Storage");
  if (!fits) return;
  const std::string id = top == "BuildTip"  ? "AdvisorPopPanelBuild"
                         : top == "Storage" ? "AdvisorPopPanelStorage"
                                            : "AdvisorPopPanel";
  HUDPanels::Show(id);
  HUDPanel* panel = HUDPanels::Instance()->Find(id);
  if (auto* pop = panel ? panel->object().below<AdvisorPopViewModel>(engine::Search::All) : nullptr)
    pop->Initialize(quest, param, intro);
}

void QuestViewModel::closeAdvisorPop(bool intro) {
  const std::string top = topPanel();
  if (top == "AdvisorPopPanel" && UIRootViewModel::Instance()) UIRootViewModel::Instance()->ShowCityPanel();
  if (!intro) return;
  if (top == "AdvisorPopPanelBuild") HUDPanels::Show("BuildTip");
  if (top == "AdvisorPopPanelStorage" && merging()) HUDPanels::Show("Storage");
}

}  // namespace game
