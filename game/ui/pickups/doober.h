// Rewards that fly to the counter at the edge of the screen. The template of the pickups defines, by item id, how each
// kind flies; the caller says where it starts.
#pragma once

#include "engine/motion/animator.h"
#include "engine/motion/curve.h"
#include "engine/scene/asset.h"
#include "game/city/board/inventory_helper.h"
#include "game/shell/bindable.h"
#include "game/view/tween/spline.h"
#include "game/view/tween/tween.h"

namespace game {

enum class DooberSpawnPattern : int32_t { Single, CircleArea, CircleEdge, Spiral };
enum class PushType : int32_t { NONE, NATURAL, X, Y };

// A point of the path: its distance along the way, as a share of the way, and to its side, as a share of half of it.
struct DooberControlPoint {
  float MinDistance = 0.5f, MaxDistance = 0.5f, MinMagnitude = 0, MaxMagnitude = 0;
};

// A way to fly, shared by all kinds that use it.
class DooberMotionParameters final : public engine::Asset {
 public:
  engine::Curve PositionCurve;  // 0 to 1 over the flight; without it the icon arrives at once
  engine::Curve ScaleCurve, AlphaCurve;
  std::vector<DooberControlPoint> ControlPoints;
  PushType PushTowardsAxes = PushType::NONE;  // leaves and arrives along an axis

  float Duration() const { return PositionCurve.keys().size() > 1 ? PositionCurve.lastTime() : 0; }
};

struct DooberParams {
  std::string PrefabPath;
  engine::Ref<engine::SceneObject> StartTarget, EndTarget;
  std::string TriggerNameToSendToEndTarget;          // on arrival: its animator's trigger, or a function there
  engine::Ref<engine::Animator> EndTargetAnimator;   // used instead of the target's own
  engine::Ref<DooberMotionParameters> DooberMotion;  // null: arrives at once
  std::string InflightSfx, CollectSfx;               // at the start, and on arrival
  std::optional<TempInventory> TempInventoryInfo;    // each arrival adds its share to the amount the player sees

  int32_t NumDoobersToSpawn = 1, DoobersPerSpawn = 1;  // for `SpawnDoobers`: in total, and at a time
  float DelayBetweenSpawns = 0.1f;
  DooberSpawnPattern SpawnPattern = DooberSpawnPattern::Single;
  float PatternParam1 = 1;  // its radius
  bool KillDoober = true;   // on arrival

  float Duration() const { return DooberMotion ? DooberMotion->Duration() : 0; }
  void SendTriggerToTarget() const;
};

class DooberParamContainer final : public engine::Component {
 public:
  base::OrderedMap<std::string, DooberParams> NamedDooberParams;
  const DooberParams* GetDooberParamsByName(std::string_view key) const { return NamedDooberParams.find(key); }
};

// One flying icon. `Landed` is called exactly once: on arrival, or when the icon is destroyed before.
class UIDoober final : public engine::Component {
 public:
  using Landed = std::function<void()>;
  // The parameters are copied, so flights with other targets don't affect each other.
  void Collect(DooberParams params, int32_t index, Landed landed);
  void onDestroyed() override;

 private:
  void begin();
  void move(float share);
  glm::vec3 endPosition();  // where its target is now
  void arrive();
  void reportLanding();
  DooberParams params_;
  Landed landed_;
  std::optional<CRSpline> path_;
  glm::vec3 pathEnd_{0}, targetMovement_{0};  // the end of the path, and how far the target has moved from there
  Sequence flight_;
};

// Spawns `NumDoobersToSpawn` icons that no counter waits for. Start the returned routine; it ends when the last icon
// has had time to arrive. `prefab` replaces the template of the parameters.
struct SpawnedDoobers {
  engine::Ref<engine::SceneObject> prefab = {};
  std::function<void(const DooberParams&, int32_t index)> reached = {};
  std::function<void(engine::SceneObject& icon, const DooberParams&, int32_t index)> beforeSpawn = {};
};
engine::Routine SpawnDoobers(DooberParams params, SpawnedDoobers options = {});
// Several kinds, one after the other, or all at once if `secondsBetween` is 0.
engine::Routine SpawnDoobers(std::vector<DooberParams> kinds, float secondsBetween, SpawnedDoobers options = {});

// Makes an existing object fly.
void ControlDoober(const DooberParams& params, engine::SceneObject& object, int32_t index = 0,
                   UIDoober::Landed landed = {});

}  // namespace game

template <>
struct base::Names<game::DooberSpawnPattern> {
  using E = game::DooberSpawnPattern;
  static constexpr EnumName list[] = {
      {"Single", E::Single}, {"CircleArea", E::CircleArea}, {"CircleEdge", E::CircleEdge}, {"Spiral", E::Spiral}};
};
template <>
struct base::Names<game::PushType> {
  using E = game::PushType;
  static constexpr EnumName list[] = {{"NONE", E::NONE}, {"NATURAL", E::NATURAL}, {"X", E::X}, {"Y", E::Y}};
};
AUTHORED(DooberControlPoint, MinDistance, MaxDistance, MinMagnitude, MaxMagnitude);
AUTHORED(DooberMotionParameters, PositionCurve, ScaleCurve, AlphaCurve, ControlPoints, PushTowardsAxes);
AUTHORED(DooberParams, PrefabPath, StartTarget, EndTarget, TriggerNameToSendToEndTarget, EndTargetAnimator,
         DooberMotion, InflightSfx, CollectSfx, NumDoobersToSpawn, DoobersPerSpawn, DelayBetweenSpawns, SpawnPattern,
         PatternParam1, KillDoober);
AUTHORED(DooberParamContainer, NamedDooberParams);
AUTHORED(UIDoober);
