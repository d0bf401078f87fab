/*
 * Leads the hand through Actions in an endless round. At the start of each round, loop() drops the
 * cached position and has waitForTarget() hold the hand back until the first action has somewhere
 * to go; then move() carries out the actions in order. They share the cached position, the twins
 * and the turn as members, and each move starts where the last one left the hand.
 */
#include "game/play/quests/quest_cursor.h"

#include "engine/motion/animator.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/city.h"
#include "game/play/quests/interface_points.h"
#include "game/shell/model_root.h"
#include "game/ui/motion/motions.h"

namespace game {

void QuestHint::trigger(const std::string& name) const {
  if (name.empty()) return;
  if (auto* animator = Cursor->below<engine::Animator>()) animator->setTrigger(name);
}

// Calculated each frame, as the camera may move.
glm::vec3 QuestHint::boardPosition(const QuestHintAction& action) const {
  // The pair was looked up at the start of the round; without one, X and Z are used.
  if (action.Twin > 0 && twins_) {
    const TileCoordinates twin = action.Twin == 1 ? twins_->first : twins_->second;
    return CityToInterface({static_cast<float>(twin.x) + 0.5f, action.Y, static_cast<float>(twin.y) + 0.5f});
  }
  glm::vec3 position(static_cast<float>(action.X) + 0.5f, action.Y, static_cast<float>(action.Z) + 0.5f);
  const ModelRoot* root = ModelRoot::Current();
  const auto* coordinate =
      root ? root->ProtoDB->GetDataByTypeAndId<ProtoNamedCoordinate>(action.SpecialCoord) : nullptr;
  // X and Z become offsets: with X = -6 and a named place at 20, x is -6 + 0.5 + 20 = 14.5.
  if (coordinate && coordinate->TileCoordinate) {
    position.x += static_cast<float>(coordinate->TileCoordinate->X);
    position.z += static_cast<float>(coordinate->TileCoordinate->Z);
  }
  return CityToInterface(position);
}

std::optional<glm::vec3> QuestHint::targetPosition(const QuestHintAction& action) {
  if (action.CacheTargetPosition && cachedPosition_) return cachedPosition_;
  const engine::SceneObject* target = engine::World::current().find(action.Target);
  if (!target) return std::nullopt;
  const HandPose touch = HandPoseOn(*target);
  targetTurn_ = touch.turn;
  return cachedPosition_ = touch.at;
}

bool QuestHint::findTarget(const QuestHintAction& action) {
  if (!action.Target.empty()) return targetPosition(action).has_value();
  const ModelRoot* root = action.Twin > 0 ? ModelRoot::Current() : nullptr;
  // Runs for the first action of a round only, so later actions with Twin show buildings of the
  // same pair.
  if (root) twins_ = CheapestTwins(*root->ProtoDB, *root->GameboardModel);
  return action.Twin == 0 || twins_;
}

// Hides the hand until its target exists.
engine::Routine QuestHint::waitForTarget(const QuestHintAction& action, bool isSeen) {
  constexpr float kLeaveSeconds = 0.1f;
  if (findTarget(action)) co_return;
  const bool isThisObject = Cursor.get() == &object();
  // A hand not shown yet needs no exit; otherwise the pause lets the exit play before the hand is
  // switched off.
  if (!isThisObject && isSeen) {
    PlayExits(*Cursor, kLeaveSeconds);
    co_yield engine::Seconds{kLeaveSeconds};
  }
  if (!isThisObject) Cursor->setActive(false);
  while (!findTarget(action)) co_yield engine::NextFrame{};
  if (!isThisObject) Cursor->setActive(true);
}

engine::Routine QuestHint::loop() {
  if (!Cursor) Cursor = object();
  bool isSeen = false;
  for (size_t index = 0;; index = (index + 1) % std::max<size_t>(Actions.size(), 1)) {
    if (Actions.empty()) {
      co_yield engine::NextFrame{};
      continue;
    }
    if (index == 0) {
      cachedPosition_.reset();
      co_yield waitForTarget(Actions[0], isSeen);
      isSeen = true;
    }
    bool hasWaited = false;
    co_yield move(Actions[index], hasWaited);
    // A move with TweenSeconds 0 may finish without waiting; a list of such moves would otherwise
    // loop forever within one frame.
    if (!hasWaited) co_yield engine::NextFrame{};
  }
}

engine::Routine QuestHint::move(const QuestHintAction& action, bool& hasWaited) {
  trigger(action.Trigger);
  engine::Transform& hand = Cursor->transform();
  const glm::vec3 from = hand.position();
  const float startTurn = turn_;
  const auto turn = [&](float share) { hand.setEuler({0, 0, turn_ = startTurn + (targetTurn_ - startTurn) * share}); };
  targetTurn_ = 0;
  glm::vec3 to = boardPosition(action);
  for (float elapsedSeconds = 0; elapsedSeconds < action.TweenSeconds;) {
    const auto target = action.Target.empty() ? std::optional(boardPosition(action)) : targetPosition(action);
    to = target.value_or(hand.position());  // it stays where it is if its target has gone
    const float share = target ? action.curve.at(elapsedSeconds / action.TweenSeconds) : 1;
    // Goes from the fixed start to the target's place in this frame: after 0.2 of 0.8 seconds, the
    // share is the curve at 0.25.
    hand.setPosition(from + (to - from) * share);
    turn(share);
    co_yield engine::NextFrame{};
    elapsedSeconds += engine::frameSeconds();
    hasWaited = true;
  }
  // Without a tween, the hand waits here for its target and then jumps to it.
  while (!hasWaited && !action.Target.empty()) {
    if (const auto target = targetPosition(action)) {
      to = *target;
      break;
    }
    co_yield engine::NextFrame{};
  }
  // The tween ends before its full time is drawn, so the last step is made here.
  hand.setPosition(to);
  turn(1);
}

}  // namespace game
