// A hand that demonstrates an action: it repeats its moves, each to a place of the board or to a button. Gestures of
// quests are templates with this component.
//
//   "QuestHint": {"Actions": [{"Target": "Road", "TweenSeconds": 0.8},
//                             {"X": -6, "Z": 1, "TweenSeconds": 1, "Trigger": "Tap"}]}
#pragma once

#include "engine/motion/curve.h"
#include "engine/scene/object.h"
#include "game/city/planning/twins.h"
#include "game/shell/bindable.h"

namespace game {

struct QuestHintAction {
  float TweenSeconds = 0;
  engine::Curve curve = engine::Curve::ease();
  std::string SpecialCoord;  // a named place of the board; X and Z are relative to it
  int32_t X = 0;
  float Y = 0;
  int32_t Z = 0;
  int32_t Twin = 0;                  // instead of X and Z: 1 or 2, a building of a pair that can merge
  std::string Trigger;               // animator trigger or component function, called as the move begins
  std::string Target;                // name of an object in the interface or the city
  bool CacheTargetPosition = false;  // looked up only once per round
};

class QuestHint final : public engine::Component {
 public:
  engine::Ref<engine::SceneObject> Cursor;  // if null, this object
  std::vector<QuestHintAction> Actions;
  void onStarted() override { start(loop()); }

 private:
  engine::Routine loop();
  engine::Routine waitForTarget(const QuestHintAction& action, bool isSeen);
  engine::Routine move(const QuestHintAction& action, bool& hasWaited);
  void trigger(const std::string& name) const;
  std::optional<glm::vec3> targetPosition(const QuestHintAction& action);
  glm::vec3 boardPosition(const QuestHintAction& action) const;
  bool findTarget(const QuestHintAction& action);

  std::optional<Twins> twins_;  // looked up once per round
  std::optional<glm::vec3> cachedPosition_;
  float turn_ = 0, targetTurn_ = 0;  // degrees
};

}  // namespace game

AUTHORED(QuestHintAction, TweenSeconds, curve, SpecialCoord, X, Y, Z, Twin, Trigger, Target, CacheTargetPosition);
AUTHORED(QuestHint, Cursor, Actions);
