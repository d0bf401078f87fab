// Decides which lesson may begin. One that may not is filed under the condition it is waiting for: a state of the
// game, a previous lesson, a flag, a project. When that changes, it is checked again.
//
//   lessons.SkipActiveFTUE();
#pragma once

#include <glm/vec2.hpp>
#include <unordered_map>

#include "base/data/event.h"
#include "engine/scene/routine.h"
#include "game/data/records/tutorial.h"
#include "game/shell/model_root.h"

namespace game {

class FTUESystem {
 public:
  explicit FTUESystem(const CityRoot& root);  // the session's systems must exist
  ~FTUESystem();
  static FTUESystem* Instance();
  void Begin();  // call once the player's save is loaded

  bool CheckCriteriaAndBucket(const ProtoFTUE& lesson);  // true: not now
  void TryStart(const ProtoFTUE& lesson);
  void SkipActiveFTUE() { OnFTUESkipped.raise(); }
  void ResetFTUE(const std::string& id);  // for developers: it is played again

  // If disabled, every lesson is skipped and counts as done.
  static bool IsFTUEDisabled();
  static void SetFTUEDisabled(bool isDisabled);

  base::Event<> OnFTUESkipped;
  base::Event<const std::string&> OnFTUEReset;

  const CityRoot& Root;

 private:
  using Bucket = std::unordered_map<std::string, std::vector<const ProtoFTUE*>>;
  bool addToBucket(Bucket& bucket, const std::string& key, const ProtoFTUE& lesson);
  void retryBucket(Bucket& bucket, const std::string& key);
  void retryEverything();
  void retryProjects();
  bool isUnlocked(const ProtoFTUE& lesson) const;
  void completeLessonsAt(const glm::vec2& finger);
  std::string currentState() const;
  engine::Routine followIdleness();

  Bucket byState_, byParent_, byFlag_, byProject_;
  bool isIdle_ = false;  // a lesson may begin
  engine::RoutineRef idleRoutine_;
  base::Subscriptions subscriptions_;
};

}  // namespace game
