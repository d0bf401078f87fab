// Decorative parts of a model that pop in and out: scaffolds while something is built, flowers where people are happy.
// A spawner spreads them over a time, lower priorities first, equal ones in any order.
//
//   site.get<AccentSpawner>()->SpawnAccents(40, false);  // one after the other, until it is finished
#pragma once

#include <glm/gtc/quaternion.hpp>

#include "engine/motion/curve.h"
#include "engine/scene/asset.h"
#include "engine/scene/object.h"
#include "game/shell/bindable.h"

namespace game {

class AccentAnimCurve final : public engine::Asset {
 public:
  enum class TransformAndAxis : int32_t { PositionY, ScaleAll };  // added to the height; times the size
  TransformAndAxis TransformAxis = TransformAndAxis::ScaleAll;
  engine::Curve Curve = engine::Curve::linear();
  float Duration = 0.5f;

  struct Pose {
    glm::vec3 position{0};
    glm::quat rotation{1, 0, 0, 0};
    glm::vec3 scale{1};
  };
  Pose Evaluate(float time, const Pose& initial) const;  // before its time: nothing is seen
};

class AccentData final : public engine::Asset {
 public:
  engine::Ref<engine::SceneObject> VFXPrefab;  // seen when the part comes
  std::string SoundID;                         // goes with it, for whoever plays sounds
  std::vector<engine::Ref<AccentAnimCurve>> AnimationCurves;
  float Duration() const;  // of the longest
};

class AccentPiece final : public engine::Component {
 public:
  static constexpr int32_t kLastPriority = 10;  // comes last, and is never taken away
  engine::Ref<AccentData> SpawnData, DespawnData;
  int32_t Priority = 1;

  // While it still moves, this only ends the motion, with the part on or off as it would have been.
  void ScheduleAnimateInOut(bool spawn, float delay, bool activeBeforeStart, bool activeAtEnd);

 private:
  static engine::Routine animate(engine::Ref<AccentPiece> self, engine::Ref<AccentData> data, float delay,
                                 bool activeAtStart, bool activeAtEnd);
  void apply(const AccentData& data, float time);
  void show(const AccentAnimCurve::Pose& pose);
  void rest();  // as it was before

  AccentAnimCurve::Pose initial_;
  engine::RoutineRef running_;
};

class AccentSpawner final : public engine::Component {
 public:
  using Pieces = std::vector<AccentPiece*>;
  float InitialDelay = 0;

  void HideAccents();
  void SpawnAccents(float duration, bool keepActive);
  void DespawnAccents(float duration);
  static void SpawnAccents(const Pieces& pieces, float duration, float delay, bool activeAtStart, bool activeAtEnd);
  static void DespawnAccents(const Pieces& pieces, float duration, float delay, bool activeAtStart, bool activeAtEnd);

 private:
  Pieces pieces() const { return object().all<AccentPiece>(engine::Search::All); }
};

}  // namespace game

template <>
struct base::Names<game::AccentAnimCurve::TransformAndAxis> {
  using E = game::AccentAnimCurve::TransformAndAxis;
  static constexpr EnumName list[] = {{"PositionY", E::PositionY}, {"ScaleAll", E::ScaleAll}};
};
AUTHORED(AccentAnimCurve, TransformAxis, Curve, Duration);
AUTHORED(AccentData, VFXPrefab, SoundID, AnimationCurves);
AUTHORED(AccentPiece, SpawnData, DespawnData, Priority);
AUTHORED(AccentSpawner, InitialDelay);
