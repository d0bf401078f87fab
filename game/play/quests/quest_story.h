// Plays the quests in order: the intro of each, and the outro once its goal is reached. The steps in their records are
// implemented in quest_steps.cpp; the card (quest_card.h) shows the current quest.
//
//   if (QuestStory* story = QuestStory::Instance()) story->AfterStory([] { OpenTools(); });
#pragma once

#include "game/data/records/quest.h"
#include "game/data/records/tile_coordinates.h"
#include "game/play/quests/quest_card.h"
#include "game/play/quests/quest_payout.h"
#include "game/play/quests/quest_reminder.h"
#include "game/play/quests/task_day.h"
#include "game/play/quests/unshown_outros.h"
#include "game/play/quests/wanted_in_sight.h"

namespace game {

class Agent;
struct ModelRoot;
struct ProtoBuilding;
enum class QuestPart : uint8_t;
struct QuestPause;

class QuestStory {
 public:
  explicit QuestStory(ModelRoot& root);  // the session's systems must exist
  ~QuestStory();
  QuestStory(const QuestStory&) = delete;
  static QuestStory* Instance();  // null between two sessions
  void Begin();                   // call once the city and the card are on the screen

  // Set by the module that shows the city: the object of an agent, and offering a building on a tile.
  std::function<engine::SceneObject*(const Agent&)> ViewOfAgent;
  std::function<void(TileCoordinates tile, const ProtoBuilding& building, int32_t rotation)> OfferBuilding;
  // Shows a reward such as land or a balloon after the outro, in which it is announced.
  std::function<engine::RoutineRef(const ProtoQuestReward& gift)> PresentGift;
  bool WillOpen(const std::string& subdivisionId) const;

  const ProtoQuest* Current() const;
  bool HasLookedAround() const;  // since the start
  // An intro or outro is playing. False while it waits for the player to do something.
  bool IsPlaying() const { return phase_ != Phase::Idle && phase_ != Phase::AwaitingPlayer; }
  base::Event<> Finished;                      // raised when IsPlaying becomes false
  base::Event<> Progressed;                    // what the player may do for the quest can have changed
  void AfterStory(std::function<void()> act);  // calls it at once if nothing is playing
  // A goal is reached; its reward has yet to come.
  bool IsCompletePending() const { return unrewardedQuest_ || !unshownOutros_.IsEmpty(); }
  // False for a quest that was fulfilled before an advisor introduced it.
  bool WasIntroduced(const ProtoQuest& quest) const {
    return quest.id != skippedIntro_ && (!hasRewarded() || introducedQuest_ == quest.id);
  }
  // The player has tapped the finished quest's card: the reward no longer waits for a balloon in sight.
  void AskForReward() { rewardAsked_ = IsCompletePending(); }
  bool IsRewardAsked() const { return rewardAsked_; }
  bool IsIntroducing() const { return phase_ == Phase::Introducing || phase_ == Phase::AwaitingPlayer; }
  bool IsCameraLocked() const;
  bool IsCameraLockedByStep() const { return isCameraLockedByStep_; }
  bool AreHintsBlocked() const { return areHintsBlocked_; }
  base::Event<> FirstTimeFlowCompleted;
  TaskDay Day;

  // ---- for its steps ----
  // Starts a step; the result tells what to wait for.
  QuestPause StartStep(const ProtoQuest& quest, const ProtoQuestSequence& step, QuestPart part);
  void SetCameraLocked(bool isLocked) { isCameraLockedByStep_ = isLocked; }
  void SetHintsBlocked(bool areBlocked) { areHintsBlocked_ = areBlocked; }
  void SkipIntro(const ProtoQuest& quest);  // call if the introduction is left out, as the player is ahead of it
  // The camera shows what the player has built for the quest.
  bool IsShowingBuilding() const { return previousFocus_.has_value(); }
  bool HasMissedRewards() const { return payout_.HasMissedRewards(); }           // the outro is from before this start
  bool IsPlayerAhead() const { return IsCompletePending() || !isIntroduced(); }  // the player is ahead of the story
  void Complete(const ProtoQuest& quest);

 private:
  enum class Phase : uint8_t {
    Idle,            // the player knows the current quest
    WaitingToSpeak,  // for a good moment to speak
    WaitingForIdle,  // the same, until no screen is open: other dialogs may come first
    Introducing,     // introduces a quest
    AwaitingPlayer,  // its introduction waits for the player to do something
    Concluding       // tells that a quest is done, and gives the reward
  };

  void goalReached(const ProtoQuest& quest);
  void resetForOtherSave();
  std::vector<const ProtoQuest*> completedQuests() const;
  void restoreLocks();
  void restoreUnshownOutros();
  bool isIntroduced() const;
  bool hasRewarded() const { return rewardedAt_ > 0; }  // since this start
  void continueStory();
  engine::Routine play();
  engine::Routine intro();
  engine::Routine outro();
  engine::Routine playSteps(const ProtoQuest& quest, QuestPart part);
  engine::Routine playStep(const ProtoQuest& quest, const ProtoQuestSequence& step, QuestPart part);
  engine::Routine showNewBuilding(const ProtoQuest& quest);
  engine::Routine presentGifts(const ProtoQuest& quest);
  bool isPauseAfterReward() const;
  engine::Routine countGrowth();

  ModelRoot& root_;
  WantedInSight wantedInSight_;
  QuestReminder reminder_;
  QuestPayout payout_;
  UnshownOutros unshownOutros_;
  base::Subscriptions following_;
  Phase phase_ = Phase::Idle;
  bool isCameraLockedByStep_ = false, areHintsBlocked_ = false;
  std::string introducedQuest_;                  // the current quest, once its intro has begun
  std::string skippedIntro_;                     // the quest whose introduction was left out
  const ProtoQuest* unrewardedQuest_ = nullptr;  // its outro plays, but has not given the reward yet
  bool rewardAsked_ = false;
  double lookedAroundAt_ = INFINITY;       // when the player has seen the city after the start
  double rewardedAt_ = 0, touchedAt_ = 0;  // when the last reward had arrived; the last touch
  std::optional<glm::vec2>
      previousFocus_;  // where the player was looking before the camera showed what they have built
  std::vector<std::function<void()>> afterStoryCalls_;
  engine::RoutineRef storyRoutine_, growthRoutine_;
};

}  // namespace game
