// Two of the first quests teach something that everything later builds on. If the player has not tried it after a
// while, this points at the tool, or explains merging again.
#pragma once

#include "engine/scene/routine.h"

namespace game {

class GameboardModel;
class QuestStory;
struct CitySession;
struct ProtoQuest;

class QuestReminder {
 public:
  QuestReminder(QuestStory& story, const CitySession& session, const GameboardModel& board)
      : story_(story), session_(session), board_(board) {}
  ~QuestReminder() { reminderRoutine_.stop(); }
  void Restart();  // call when a quest begins, and when the player returns to the city

 private:
  engine::Routine explainMerging(const ProtoQuest& quest);
  engine::Routine pointAtTool(const ProtoQuest& quest);
  QuestStory& story_;
  const CitySession& session_;
  const GameboardModel& board_;
  engine::RoutineRef reminderRoutine_;
};

}  // namespace game
