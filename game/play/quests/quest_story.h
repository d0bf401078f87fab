// Tells the quests one after the other: how each begins, and how it ends once its goal is reached. Every step that a
// quest's record lists for that is a row in quest_steps.cpp; the card (quest_card.h) shows what is told.
//
//   if (QuestStory* story = QuestStory::Instance()) story->OnceTold([] { OpenTools(); });
#pragma once

#include <deque>
#include <set>

#include "base/data/hold.h"
#include "game/data/records/quest.h"
#include "game/data/records/tile_coordinates.h"
#include "game/play/quests/quest_card.h"
#include "game/play/quests/task_day.h"
#include "game/play/quests/wanted_in_sight.h"

namespace game {

class Agent;
struct ModelRoot;
struct ProtoBuilding;

// A gift of so many coins comes: what the purse cannot take waits in the middle of the town, over the roof where
// everybody passes.
void KeepRestInTown(const ModelRoot& root, int32_t coins);

class QuestStory {
 public:
  QuestStory(const ModelRoot& root, engine::SceneObject& host);  // which runs it, and outlives this
  ~QuestStory();
  QuestStory(const QuestStory&) = delete;
  static QuestStory* Instance();  // none between two sessions
  void Begin();                   // the city is on the screen, and the card with it

  // Whoever shows the city knows how: who drives there, and how a building is offered on a tile.
  std::function<engine::SceneObject*(const Agent&)> ViewOfAgent;
  std::function<void(TileCoordinates tile, const ProtoBuilding& building, int32_t rotation)> OfferBuilding;
  // Land that a quest gives, or a balloon, is seen to come at the quest's end: somebody speaks of it first.
  std::function<engine::RoutineRef(const ProtoQuestReward& gift)> Present;
  bool WillOpen(const std::string& subdivisionId) const;

  const ProtoQuest* Current() const;
  bool HasLookedAround() const;  // since he came
  // A beginning or an end is under way. While it waits for the player to do something, it is not.
  bool IsTelling() const { return (introWaits_ || introRuns_ || outroRuns_) && !listens_; }
  base::Event<> Told;                                          // now it no longer is
  void OnceTold(std::function<void()> act);                    // at once when nobody tells anything
  bool IsCompletePending() const { return completePending_; }  // the goal is reached, the card does not say so yet
  bool HoldsCamera() const;
  base::Event<> FirstTimeFlowCompleted;
  TaskDay Day;

  // ---- for its steps ----
  bool LocksCamera = false, BlockHints = false;
  bool ShowsBuilt() const { return showsBuilt_; }
  bool IsRecalled() const { return recalled_; }                      // he tells what was done before this start
  bool CutShort() const { return completePending_ || introWaits_; }  // the player is ahead of what is told
  void Complete(const ProtoQuest& quest);

 private:
  void goalReached(const ProtoQuest& quest);
  void holdPurse();
  void restoreGates();
  void recallUntold();
  void noteUntold(std::vector<std::string> quests);
  void startIntro();
  engine::Routine waitIntro();
  engine::Routine intro();
  const ProtoQuest& nextReached();
  engine::Routine outros();
  engine::Routine admire();
  engine::Routine outro(const ProtoQuest& quest);
  engine::Routine presentGifts(const ProtoQuest& quest);
  void flyRewards(const ProtoQuest& quest);
  void remind();
  engine::Routine remindOfTool();
  engine::Routine countGrown();

  const ModelRoot& root_;
  engine::SceneObject& host_;
  WantedInSight wanted_;
  base::Subscriptions following_;
  bool completePending_ = false, introWaits_ = false, introRuns_ = false, outroRuns_ = false, listens_ = false;
  bool endWaits_ = false;    // until the player looks at nothing else
  double begins_ = 0;        // when the city came to the screen
  bool lands_ = false;       // the eye has yet to sink into its street
  bool recalled_ = false;    // the gifts of an earlier start are still to be seen
  bool showsBuilt_ = false;  // the eye has gone to what the player has built for it
  std::vector<std::function<void()>> onceTold_;
  std::deque<const ProtoQuest*> reached_;            // goals whose end is still to be told
  std::vector<std::string> untold_;                  // the same and the one being told, for the next start
  std::vector<std::unique_ptr<ProtoQuest>> joined_;  // several that were told as one; screens may still show them
  // A save that comes from the server repeats what has happened since: nobody hears the same story twice.
  std::set<std::string> celebrated_;
  std::string introduced_;
  std::shared_ptr<base::Hold> frozen_;  // the counters, until the gifts have landed
  std::weak_ptr<bool> flight_;          // of the last coins, until they are seen in the purse
  engine::RoutineRef waiting_, beginning_, ending_, reminding_, counting_;
};

}  // namespace game
