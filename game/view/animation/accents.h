// Decorative parts of a model that pop in and out: scaffolding on a construction site, flowers where people are happy.
// A spawner distributes them over a time, lower priorities first, equal ones in random order.
//
//   site.get<AccentSpawner>()->SpawnAccents(40);  // one after the other, until it is finished
#pragma once

#include <glm/gtc/quaternion.hpp>

#include "engine/motion/curve.h"
#include "engine/scene/asset.h"
#include "engine/scene/object.h"
#include "game/shell/bindable.h"

namespace game {

class AccentAnimCurve final : public engine::Asset {
 public:
  enum class TransformAndAxis : int32_t { PositionY, ScaleAll };  // added to the height; multiplied with the size
  TransformAndAxis TransformAxis = TransformAndAxis::ScaleAll;
  engine::Curve Curve = engine::Curve::linear();
  float Duration = 0.5f;

  struct Pose {
    glm::vec3 position{0};
    glm::quat rotation{1, 0, 0, 0};
    glm::vec3 scale{1};
  };
  Pose Evaluate(float time, const Pose& initial) const;  // invisible before time 0
};

class AccentData final : public engine::Asset {
 public:
  engine::Ref<engine::SceneObject> VFXPrefab;  // created when the part appears
  std::string SoundID;                         // from the templates; never played
  std::vector<engine::Ref<AccentAnimCurve>> AnimationCurves;
  float Duration() const;  // the longest curve's
};

class AccentPiece final : public engine::Component {
 public:
  static constexpr int32_t kLastPriority = 10;  // appears last, and is never removed
  engine::Ref<AccentData> SpawnData, DespawnData;
  int32_t Priority = 1;

  struct Schedule {
    float delaySeconds = 0;
    bool isActiveBefore = false, isActiveAfter = false;
  };
  // Animates it with `SpawnData` or `DespawnData`. If it is still moving, this only ends that motion and sets it active
  // or inactive as planned.
  void ScheduleAnimateInOut(const engine::Ref<AccentData>& data, const Schedule& schedule);

 private:
  static engine::Routine animate(engine::Ref<AccentPiece> self, engine::Ref<AccentData> data, Schedule schedule);
  void apply(const AccentData& data, float time);
  void show(const AccentAnimCurve::Pose& pose);
  void restoreInitialPose();

  AccentAnimCurve::Pose initial_;
  engine::RoutineRef animationRoutine_;
};

class AccentSpawner final : public engine::Component {
 public:
  using Pieces = std::vector<AccentPiece*>;
  float InitialDelay = 0;

  void HideAccents();
  void SpawnAccents(float durationSeconds, bool staysActive = false);
  void DespawnAccents(float durationSeconds);
  // `first` is the schedule of the first part; the others follow during the given time.
  static void SpawnAccents(const Pieces& pieces, float durationSeconds, const AccentPiece::Schedule& first);
  static void DespawnAccents(const Pieces& pieces, float durationSeconds, const AccentPiece::Schedule& first);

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
