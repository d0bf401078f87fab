// Plays the quests in order: the intro of each, and the outro once its goal is reached. The steps in their records are
// implemented in quest_steps.cpp; the card (quest_card.h) shows the current quest.
//
//   if (QuestStory* story = QuestStory::Instance()) story->AfterStory([] { OpenTools(); }, true);
#pragma once

#include <optional>

#include "game/data/records/quest.h"
#include "game/data/records/tile_coordinates.h"
#include "game/play/quests/outro_camera.h"
#include "game/play/quests/quest_payout.h"
#include "game/play/quests/quest_points_finder.h"
#include "game/play/quests/quest_reminder.h"
#include "game/play/quests/unshown_outros.h"
#include "game/shell/root_entries.h"

namespace game {

class Agent;
struct CityRoot;
enum class QuestPart : uint8_t;
struct QuestPause;

class QuestStory {
 public:
  explicit QuestStory(CityRoot& root);  // the session's systems must exist
  ~QuestStory();
  QuestStory(const QuestStory&) = delete;
  static QuestStory* Instance();  // null between two sessions
  void Begin();                   // call once the city and the card are on the screen

  // ---- what it tells now ----
  const ProtoQuest* Current() const;
  // An intro or outro is playing. False while it waits for the player to do something.
  bool IsPlaying() const { return phase_ != Phase::Idle && phase_ != Phase::AwaitingPlayer; }
  bool IsIntroducing() const { return phase_ == Phase::Introducing || phase_ == Phase::AwaitingPlayer; }
  base::Event<> Finished;    // raised when IsPlaying becomes false
  base::Event<> Progressed;  // what the player may do for the quest can have changed
  // Calls it at once if nothing is playing. If it opens a screen, an outro that waits for closed screens comes later.
  void AfterStory(std::function<void()> act, bool opensScreen);
  bool HasLookedAround() const;  // since the start
  base::Event<> FirstTimeFlowCompleted;
  base::Event<> NoQuestLeft;  // raised after the last quest, and at each start since
  // After a reward, the player has a moment without a wish: until they have done nothing for a while.
  bool IsEnjoyingReward() const;

  // ---- the end of a quest ----
  // A goal is reached; its reward has yet to come.
  bool IsCompletePending() const { return isRewardDue_ || !unshownOutros_.IsEmpty(); }
  // The player has tapped the finished quest's card: the reward waits for no balloon or building.
  void AskForReward() { isRewardAsked_ = IsCompletePending(); }
  bool IsRewardAsked() const { return isRewardAsked_; }
  bool WasIntroduced(const ProtoQuest& quest) const;  // false if it was fulfilled before an advisor introduced it
  bool WillOpen(const std::string& subdivisionId) const;

  // ---- what it locks ----
  bool IsCameraLocked() const;
  bool IsCameraLockedByStep() const { return isCameraLockedByStep_; }
  bool AreHintsBlocked() const { return areHintsBlocked_; }

  // ---- set by `PlayerCity` ----
  std::function<engine::SceneObject*(const Agent&)> ViewOfAgent;
  // Shows a reward such as land or a balloon after the outro, in which it is announced.
  std::function<engine::RoutineRef(const ProtoQuestReward& gift)> PresentGift;

  // ---- for its steps ----
  // Starts a step; the result tells what to wait for.
  QuestPause StartStep(const ProtoQuest& quest, const ProtoQuestSequence& step, QuestPart part);
  void SetCameraLocked(bool isLocked) { isCameraLockedByStep_ = isLocked; }
  void SetHintsBlocked(bool areBlocked) { areHintsBlocked_ = areBlocked; }
  void SkipIntro() { introduction_.wasSkipped = true; }  // call if no advisor speaks, as the player is ahead of it
  // The camera shows what the player has built for the quest.
  bool IsShowingBuilding() const { return outroCamera_.IsShowingBuilding(); }
  bool HasMissedRewards() const { return payout_.HasMissedRewards(); }  // the outro is from before this start
  // A goal is reached, or the quest has changed: steps of the intro need not wait any longer.
  bool IsPlayerAhead() const { return IsCompletePending() || !isIntroduced(); }
  void Complete(const ProtoQuest& quest);  // its rewards fly to their counters

 private:
  enum class Phase : uint8_t {
    Idle,            // the player knows the current quest
    WaitingToSpeak,  // for a good moment to speak
    WaitingForIdle,  // the same, until no screen is open: other dialogs may come first
    Introducing,     // introduces a quest
    AwaitingPlayer,  // its introduction waits for the player to do something
    Concluding       // tells that a quest is done, and gives the reward
  };
  struct Introduction {
    std::string questId;      // the current quest, once its intro has begun
    bool wasSkipped = false;  // no advisor has spoken, as the player was ahead of it
  };

  void followGoals();
  void followPlayer();
  void lookAroundFor(double seconds);
  void restoreLocks();
  void restoreUnshownOutros();
  void resetForOtherSave();
  std::vector<const ProtoQuest*> completedQuests() const;
  engine::Routine countGrowth();
  void goalReached(const ProtoQuest& quest);

  void continueStory();
  engine::Routine play();
  engine::Routine playDueParts();
  bool isIntroduced() const;
  engine::Routine intro();
  engine::Routine playSteps(const ProtoQuest& quest, QuestPart part);
  engine::Routine playStep(const ProtoQuest& quest, const ProtoQuestSequence& step, QuestPart part);
  engine::Routine pauseAfterStep(float seconds, QuestPart part);

  // The outro, and its parts in their order.
  engine::Routine outro();
  engine::Routine showNewBuilding(const ProtoQuest& quest);
  engine::Routine bringCard(const ProtoQuest& quest);
  engine::Routine presentGifts(const ProtoQuest& quest);

  CityRoot& root_;
  QuestPointsFinder questPointsFinder_;
  QuestReminder reminder_;
  QuestPayout payout_;
  UnshownOutros unshownOutros_;
  OutroCamera outroCamera_;
  base::Subscriptions subscriptions_;

  Phase phase_ = Phase::Idle;
  Introduction introduction_;
  bool isRewardDue_ = false;    // the present outro has yet to give it; false as soon as another save is loaded
  bool isRewardAsked_ = false;  // perhaps before the outro begins
  bool isCameraLockedByStep_ = false, areHintsBlocked_ = false;
  double lookedAroundAt_ = INFINITY;  // when the player has seen the city after the start
  std::optional<double> rewardedAt_;  // when the last reward had arrived, since this start
  std::vector<std::function<void()>> afterStoryCalls_;
  engine::RoutineRef storyRoutine_, growthRoutine_;
  RootEntries entries_;
};

}  // namespace game
