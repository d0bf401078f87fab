// Two of the first quests teach something that everything later builds on. If the player has not tried it after a
// while, this points at the tool, or explains merging again.
#pragma once

#include "engine/scene/routine.h"

namespace engine {
class SceneObject;
}

namespace game {

struct ModelRoot;
struct ProtoQuest;

class QuestReminder {
 public:
  QuestReminder(const ModelRoot& root, engine::SceneObject& host) : root_(root), host_(host) {}
  ~QuestReminder() { reminding_.stop(); }
  void Restart();  // call when a quest begins, and when the player returns to the city

 private:
  engine::Routine explainMerging(const ProtoQuest& quest);
  engine::Routine pointAtTool(const ProtoQuest& quest);
  const ModelRoot& root_;
  engine::SceneObject& host_;  // runs its routine; must outlive this
  engine::RoutineRef reminding_;
};

}  // namespace game
