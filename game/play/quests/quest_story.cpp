#include "game/play/quests/quest_story.h"

#include "base/text/text.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "game/city/agents/city_sim.h"
#include "game/city/city_systems.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/rates/city_sim_fast.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/city.h"
#include "game/data/records/loot.h"
#include "game/input/input_system.h"
#include "game/play/board/into_view.h"
#include "game/play/hud/hud_tween.h"
#include "game/play/quests/earlier_progress.h"
#include "game/play/quests/newest_building.h"
#include "game/play/quests/notice_order.h"
#include "game/play/quests/quest_card.h"
#include "game/play/quests/quest_steps.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/shell/statistics.h"
#include "game/transactions/processor/save_replaced.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using Log = sdk::Log<QuestStory>;
using State = QuestViewModel::State;

namespace {

constexpr double kLandingSeconds = 2, kLookingSeconds = 2;  // after the start

void track(const ProtoQuest& quest, const char* phylum, const base::OptText& step = {}) {
  TrackCount({.counter = "ftue_automated", .kingdom = quest.id, .phylum = phylum, .class_ = step});
}

// Sent exactly as written in the content; all other counts are sent in lower case.
void track(const ProtoTrackStatCount& stat) {
  const ProtoTrackStatTaxonomy levels = stat.Taxonomy.value_or(ProtoTrackStatTaxonomy());
  Track(sdk::track::Count{.Counter = stat.Counter,
                          .Value = stat.Value,
                          .Levels = {levels.Kingdom, levels.Phylum, levels.Class, levels.Family, levels.Genus},
                          .Attribute = stat.Attribute.empty() ? std::nullopt : base::OptText(stat.Attribute)});
}

// A step that moves the camera waits until the player inspects nothing.
engine::Wait untilStepMayPlay(const ProtoQuestSequence& step, const CityRoot& root) {
  using enum ProtoQuestSequenceType;
  const auto isAny = [&step](auto... types) { return ((step.type == types) || ...); };
  if (isAny(FOLLOW_CAR, FOCUS_TILE, RESET_CAMERA, RESET_ZOOM, ZOOM_CAMERA)) return engine::Wait(MayQuestMoveCamera);
  if (isAny(ADVISOR_SCENE, ANNOUNCE)) return TurnOf(Notice::Advisor, root);
  return engine::Wait([] { return true; });
}

// Some outros wait anyway until the player has closed everything. The player may go on and reach the next goal
// meanwhile.
bool waitsForIdle(const ProtoQuest& quest) {
  return !quest.Outro.empty() && quest.Outro.front().type == ProtoQuestSequenceType::WAIT_FOR_IDLE;
}

// Its reward is shown elsewhere, so constructions here would finish unseen.
bool isShownElsewhere(const ProtoQuestReward& gift) {
  return !gift.subdivisionId.empty() || gift.sideEffect != ProtoQuestRewardEffect::NONE;
}

// A flag among its rewards lets the city earn another item.
bool unlocksItem(const IProtoDatabase& db, const ProtoQuest& quest) {
  return std::ranges::any_of(db.GetDataByType<ProtoCityItem>(), [&](const ProtoCityItem& item) {
    return !item.UnlockFlag.empty() &&
           std::ranges::find(quest.Rewards, item.UnlockFlag, &ProtoQuestReward::flag) != quest.Rewards.end();
  });
}

}  // namespace

QuestStory* QuestStory::Instance() { return ModelRoot::Current() ? ModelRoot::Current()->QuestStory : nullptr; }

QuestStory::QuestStory(CityRoot& root)
    : root_(root),
      questPointsFinder_(root),
      reminder_(*this, root.Systems->Session, *root.GameboardModel),
      payout_(root.Systems->Session, *root.GameboardModel),
      unshownOutros_(*root.ProtoDB, root.LocalPlayerInfo->Blob),
      outroCamera_(*root.GameboardCameraSystem, *root.GameboardModel) {
  entries_.Add(root_.QuestStory, this);
}

QuestStory::~QuestStory() {
  subscriptions_.end();
  for (engine::RoutineRef* routine : {&storyRoutine_, &growthRoutine_}) routine->stop();
}

void QuestStory::Begin() {
  lookAroundFor(IsFirstLookPending() ? INFINITY : kLandingSeconds + kLookingSeconds);
  subscriptions_.end();
  followGoals();
  followPlayer();
  subscriptions_ += Finished.on(engine::safely([this] {
    if (IsPlaying()) return;
    for (const auto& act : std::exchange(afterStoryCalls_, {})) act();
  }));
  for (base::Event<>* event : SaveReplacedEvents(*root_.TransactionProcessor))
    subscriptions_ += event->on(engine::safely([this] { resetForOtherSave(); }));
  root_.GameboardCameraSystem->IsHeldByTutorial = [] { return Instance() && Instance()->IsCameraLocked(); };
  restoreLocks();
  restoreUnshownOutros();
  for (const ProtoQuest* quest : completedQuests()) unshownOutros_.MarkTold(*quest);  // at earlier starts
  questPointsFinder_.Begin();
  continueStory();
}

void QuestStory::followGoals() {
  const PlayerBlob& blob = root_.LocalPlayerInfo->Blob;
  subscriptions_ += blob.CompletedQuest.Changed.on(engine::safely([this] { continueStory(); }));
  subscriptions_ += blob.QuestProgress.Changed.on(engine::safely([this] {
    const ProtoQuest* quest = Current();
    if (quest && root_.LocalPlayerInfo->Blob.QuestProgress.Value() == quest->goalAmount) goalReached(*quest);
  }));
  const auto grown = [this] {
    if (!growthRoutine_.running()) growthRoutine_ = root_.Systems->Session.StartRoutine(countGrowth());
  };
  subscriptions_ += root_.GameboardModel->CityScore.Changed.on(engine::safely(grown));
  subscriptions_ += root_.CitySimFast->OnReport.on(engine::safely(grown));
}

void QuestStory::followPlayer() {
  subscriptions_ += root_.InnerToDoList->OnControllerChanged.on(engine::safely([this] {
    if (lookedAroundAt_ == INFINITY && !IsFirstLookPending()) lookAroundFor(kLookingSeconds);  // the camera has landed
    if (ToDoList::Busy()) return;
    reminder_.Restart();
    // A screen may have moved the camera, and the player cannot move it back yet.
    if (IsCameraLocked()) LookAtPlace(root_, kTownCentre);
  }));
}

// Another save was loaded: the player of the last one has not been told everything, and no longer will be.
void QuestStory::resetForOtherSave() {
  unshownOutros_.Forget();
  isRewardDue_ = isRewardAsked_ = false;
  outroCamera_.Forget();
  payout_.Forget();
  questPointsFinder_.Forget();
}

// All quests before the current one, the first one first.
std::vector<const ProtoQuest*> QuestStory::completedQuests() const {
  const auto quests = root_.ProtoDB->GetDataByType<ProtoQuest>();
  const ProtoQuest* current = Current();
  const auto first = std::ranges::find_if(quests, &ProtoQuest::first);
  std::vector<const ProtoQuest*> completed;
  for (const ProtoQuest* quest = first == quests.end() ? nullptr : &*first;
       quest && quest != current && completed.size() < quests.size(); quest = quests.find(quest->nextQuestId))
    completed.push_back(quest);
  return completed;
}

// What earlier quests have locked stays locked after a restart, until a later quest unlocks it.
void QuestStory::restoreLocks() {
  for (const ProtoQuest* quest : completedQuests()) {
    for (const QuestPart part : {QuestPart::Intro, QuestPart::Outro}) {
      for (const ProtoQuestSequence& step : StepsOf(*quest, part)) {
        if (IsLastingLock(step.type)) StartStep(*quest, step, part);
      }
    }
  }
}

// The game may have ended between a goal and its outro: the rewards are in the save, but were never shown.
void QuestStory::restoreUnshownOutros() {
  if (phase_ != Phase::Idle) return;
  unshownOutros_.Restore();
  if (!unshownOutros_.IsEmpty()) payout_.PrepareMissedRewards(unshownOutros_.Waiting());
}

const ProtoQuest* QuestStory::Current() const {
  return QuestHelper::GetQuest(root_.LocalPlayerInfo->Blob, *root_.ProtoDB);
}

// A new player starts with a view that shows everything needed; the first quest unlocks the camera. When visiting, it
// is free at once.
bool QuestStory::IsCameraLocked() const {
  return isCameraLockedByStep_ ||
         (!root_.GameboardModel->IsVisiting() && root_.LocalPlayerInfo->Blob.GetFlag("camera") < 1);
}

void QuestStory::AfterStory(std::function<void()> act, bool opensScreen) {
  if (IsPlaying() && !(opensScreen && phase_ == Phase::WaitingForIdle)) {
    afterStoryCalls_.push_back(std::move(act));
  } else {
    act();
  }
}

bool QuestStory::IsEnjoyingReward() const {
  constexpr double kCalmSeconds = 3;
  constexpr size_t kFirstQuests = 5;  // after them, the next one follows at once, as there is little else to do yet
  return rewardedAt_ && engine::frameTime().now < std::max(*rewardedAt_, root_.InputSystem->TouchedAt) + kCalmSeconds &&
         completedQuests().size() > kFirstQuests;
}

// After the start, the player sees the city first: the camera lands, the counters appear, traffic passes.
void QuestStory::lookAroundFor(double seconds) { lookedAroundAt_ = engine::frameTime().now + seconds; }
bool QuestStory::HasLookedAround() const { return engine::frameTime().now >= lookedAroundAt_; }

// A grown score or income may be enough for the quest. Waits a frame: if an action made it grow, that counts it itself.
engine::Routine QuestStory::countGrowth() {
  co_yield engine::NextFrame{};
  if (!IsPlaying()) CompleteReachedQuest(*root_.Systems);
}

// ---- what is told, and when -----------------------------------------------------------------------------------------

bool QuestStory::isIntroduced() const {
  const ProtoQuest* quest = Current();
  return introduction_.questId == (quest ? quest->id : "");
}

// Before the first reward, it is a quest from the last visit, which the player knows.
bool QuestStory::WasIntroduced(const ProtoQuest& quest) const {
  return !rewardedAt_ || (introduction_.questId == quest.id && !introduction_.wasSkipped);
}

void QuestStory::continueStory() {
  if (!storyRoutine_.running()) storyRoutine_ = root_.Systems->Session.StartRoutine(play());
}

// The player may reach the next goal meanwhile.
engine::Routine QuestStory::play() {
  const auto hasMore = [this] { return !unshownOutros_.IsEmpty() || !isIntroduced(); };
  do {
    co_yield playDueParts();
    if (hasMore()) continue;
    Progressed.raise();
    Finished.raise();
  } while (hasMore());
}

// Ends the quests whose goals are reached, then introduces the current one.
engine::Routine QuestStory::playDueParts() {
  const base::Hold cleanUp([this] {  // also after a failure
    phase_ = Phase::Idle;
    isRewardDue_ = false;
    isRewardAsked_ &= IsCompletePending();
    outroCamera_.Forget();
  });
  while (!unshownOutros_.IsEmpty()) co_yield outro();
  phase_ = Phase::WaitingToSpeak;
  HUDTween::Hide(pieces::kDynamicQuestButtonMaster);
  co_yield engine::NextFrame{};  // while a save is replayed, it passes old quests
  const engine::Wait untilFree(
      [this, turn = TurnOf(Notice::NextQuest, root_)] { return !unshownOutros_.IsEmpty() || turn.ready(); });
  co_yield untilFree;
  if (unshownOutros_.IsEmpty() && (!isIntroduced() || !Current())) co_yield intro();
}

engine::Routine QuestStory::intro() {
  const ProtoQuest* quest = Current();
  introduction_ = {.questId = quest ? quest->id : ""};
  unshownOutros_.UnmarkTold(introduction_.questId);  // if it was completed before, the server did not know
  restoreLocks();                                    // the player may have unlocked them on another device
  QuestViewModel* card = QuestViewModel::Instance();
  if (card) card->SetState(State::OFFSCREEN);
  if (!quest) {
    HUDTween::Show(pieces::kDynamicQuestButtonMaster);
    NoQuestLeft.raise();
    co_return;
  }
  reminder_.Restart();
  if (card) card->Show(*quest);
  BringTownIntoView(root_);
  co_yield playSteps(*quest, QuestPart::Intro);
  if (quest != Current()) co_return;
  CreditEarlierProgress(*root_.Systems, *quest);
  questPointsFinder_.LeavePointFor(*quest);
}

engine::Routine QuestStory::playSteps(const ProtoQuest& quest, QuestPart part) {
  const bool isIntro = part == QuestPart::Intro;
  const std::vector<ProtoQuestSequence>& steps = StepsOf(quest, part);
  for (size_t i = 0; i < steps.size(); ++i) {
    const ProtoQuestSequence& step = steps[i];
    Log::Info("quest: {0}, {1}: {2}, type: {3}", quest.id, NameOf(part), i, base::nameOf(step.type));
    Progressed.raise();
    co_yield playStep(quest, step, part);
    for (const ProtoTrackStatCount& stat : step.stats) {
      if (isIntro) track(stat);
    }
    track(quest, NameOf(part), std::to_string(i));
    if (isIntro && step.type == ProtoQuestSequenceType::BREAK_IF_DONE && IsCompletePending()) break;
    if (step.delay > 0) co_yield pauseAfterStep(step.delay, part);
  }
  Progressed.raise();
}

// An intro hurries if the player is ahead of it.
engine::Routine QuestStory::pauseAfterStep(float seconds, QuestPart part) {
  constexpr float kLeastSeconds = 1;
  const bool isIntro = part == QuestPart::Intro;
  if (isIntro && IsPlayerAhead()) co_return;
  const double endsAt = engine::frameTime().now + seconds;
  co_yield engine::Seconds{isIntro ? std::min(kLeastSeconds, seconds) : seconds};
  const engine::Wait rest([this, endsAt] { return engine::frameTime().now >= endsAt || IsPlayerAhead(); });
  co_yield rest;
}

QuestPause QuestStory::StartStep(const ProtoQuest& quest, const ProtoQuestSequence& step, QuestPart part) {
  return PlayStep(step.type, {*this, root_, quest, step.param, part});
}

engine::Routine QuestStory::playStep(const ProtoQuest& quest, const ProtoQuestSequence& step, QuestPart part) {
  co_yield untilStepMayPlay(step, root_);
  if (phase_ == Phase::WaitingToSpeak) phase_ = Phase::Introducing;
  const QuestPause pause = StartStep(quest, step, part);
  if (pause.skipsFrame) co_yield engine::NextFrame{};
  if (pause.until && !pause.until()) {
    const Phase before = phase_;
    if (pause.isForPlayer) {
      phase_ = Phase::AwaitingPlayer;
      CreditEarlierProgress(*root_.Systems, quest);
      Finished.raise();
    }
    co_yield engine::Wait(pause.until);
    phase_ = before;
  }
  if (pause.then) pause.then();
}

// ---- outros ---------------------------------------------------------------------------------------------------------

// Called within the action that reached the goal. The rewards are granted after this and become visible when they
// arrive.
void QuestStory::goalReached(const ProtoQuest& quest) {
  if (!unshownOutros_.Add(quest)) return;
  track(quest, "complete");
  payout_.HoldPurse();
  if (phase_ == Phase::WaitingToSpeak && waitsForIdle(*unshownOutros_.Waiting().front()))
    phase_ = Phase::WaitingForIdle;
  Progressed.raise();  // removes the hints, even while tools stay open
  continueStory();
}

engine::Routine QuestStory::outro() {
  const bool waitsUntilIdle = waitsForIdle(*unshownOutros_.Waiting().front());
  phase_ = waitsUntilIdle ? Phase::WaitingForIdle : Phase::WaitingToSpeak;
  const engine::Wait untilFree = TurnOf(waitsUntilIdle ? Notice::QuestEndWhenIdle : Notice::QuestEnd, root_);
  co_yield untilFree;
  if (unshownOutros_.IsEmpty()) co_return;  // its player has left
  const ProtoQuest& quest = unshownOutros_.TakeFirst();
  isRewardDue_ = true;
  // Only one attempt after a restart, so that a failing scene does not return at each start.
  if (HasMissedRewards()) unshownOutros_.TryCurrentOnlyOnce();
  do {
    co_yield untilFree;
    co_yield showNewBuilding(quest);
  } while (!untilFree.ready());  // another dialog was open, so show it again
  if (!isRewardDue_) co_return;  // another save was loaded

  phase_ = Phase::Concluding;
  if (unlocksItem(*root_.ProtoDB, quest)) root_.CitySimFast->Recalculate();
  co_yield bringCard(quest);
  if (!isRewardDue_) co_return;
  co_yield playSteps(quest, QuestPart::Outro);
  outroCamera_.Return();
  isRewardDue_ = isRewardAsked_ = false;
  if (unshownOutros_.IsEmpty()) payout_.ReleasePurse();  // in case its record lacks the step that pays

  const engine::Wait landed([this] { return payout_.HasLanded(); });
  co_yield landed;  // before the next quest
  unshownOutros_.FinishCurrent();
  rewardedAt_ = engine::frameTime().now;
  introduction_ = {};
  co_yield presentGifts(quest);
  FillViewWithTown(root_);
}

// Before the words about it, the camera shows what the player has built for the quest, unless they ask for the reward.
engine::Routine QuestStory::showNewBuilding(const ProtoQuest& quest) {
  const bool leadsElsewhere = std::ranges::any_of(quest.Rewards, isShownElsewhere);
  const double secondsLeft = SecondsUntilBuilt(*root_.Systems, leadsElsewhere ? INFINITY : kJustBegunSeconds);
  if (secondsLeft > 0) sdk::Log<Notice>::Info("The end of a quest waits for a construction.");
  const engine::Wait built([this, builtAt = engine::frameTime().now + secondsLeft] {
    return isRewardAsked_ || engine::frameTime().now >= builtAt;
  });
  co_yield built;
  co_yield engine::NextFrame{};  // the board draws it at the end of this frame
  Progressed.raise();            // removes the hints, as the goal is reached
  co_yield engine::NextFrame{};
  const bool hasJustBuilt = !IsNewestBuildingSeen(root_.ShownBoard);
  co_yield TurnOf(Notice::QuestBuilding, root_);  // the camera stays while the stars fly
  if (isRewardDue_) outroCamera_.ShowBuilding(quest, hasJustBuilt, root_.ShownBoard);
}

// The card returns from behind the tools, and its bar fills. A player who has not heard of new land is told about it.
engine::Routine QuestStory::bringCard(const ProtoQuest& quest) {
  // There may be more rewards than announced: the card adds them once the player has seen them.
  const auto* known = root_.ProtoDB->GetDataByTypeAndId<ProtoQuest>(quest.id);
  const ProtoQuest& promised = known ? *known : quest;  // new content may lack it
  if (QuestViewModel* card = QuestViewModel::Instance()) card->Show(promised);
  const ProtoQuestSequence* words = FindIntroStep(promised, ProtoQuestSequenceType::ADVISOR_SCENE);
  if (words && OpensLand(promised) && !WasIntroduced(promised)) {
    introduction_ = {.questId = promised.id};
    co_yield playStep(promised, *words, QuestPart::Intro);
  }
  // In another save, the goal may not be reached: then the bar would never fill.
  const engine::Wait seen([this] {
    return !isRewardDue_ || !QuestViewModel::Instance() || !QuestViewModel::Instance()->IsBarFilling() ||
           !HUDTween::Showing(pieces::kQuestCard);
  });
  co_yield seen;
}

void QuestStory::Complete(const ProtoQuest& quest) {
  isRewardDue_ = false;
  if (QuestViewModel* card = QuestViewModel::Instance()) {
    if (root_.ProtoDB->GetDataByTypeAndId<ProtoQuest>(quest.id) != &quest) card->Show(quest);
    card->SetState(State::COMPLETE);
  }
  payout_.FlyRewards(*root_.Systems, quest, unshownOutros_.IsEmpty());
  // Otherwise that scene has played it.
  if (!EndsWithScene(quest)) RaiseAudio("QuestComplete");
}

// If the player has taken a tool or looks at something else by then, the camera stays there.
engine::Routine QuestStory::presentGifts(const ProtoQuest& quest) {
  if (root_.BuildModeModel->IsBuildPanel.Value() && root_.ShownBoard)
    root_.ShownBoard->land.FinishUnlocks();  // the player has been told and may want to build there
  for (const ProtoQuestReward& gift : quest.Rewards) {
    if (!PresentGift || !isShownElsewhere(gift)) continue;
    phase_ = Phase::WaitingForIdle;
    co_yield TurnOf(Notice::QuestGift, root_);
    phase_ = Phase::Concluding;
    engine::RoutineRef presentation;
    engine::guarded("gift of " + quest.id, [&] { presentation = PresentGift(gift); });
    const engine::Wait seen([presentation] { return !presentation.running(); });
    co_yield seen;
  }
}

bool QuestStory::WillOpen(const std::string& subdivisionId) const {
  return PresentGift && unshownOutros_.WillOpen(subdivisionId);
}

}  // namespace game
