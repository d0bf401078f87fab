// Rewards that fly to the counter at the edge of the screen. How each kind flies is authored on the root of the
// pickups, by the id of the item; who lets one fly says where it begins.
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

// The path passes here: so far along the way, and so far beside it, in halves of its length.
struct DooberControlPoint {
  float MinDistance = 0.5f, MaxDistance = 0.5f, MinMagnitude = 0, MaxMagnitude = 0;
};

// A way to fly, for all kinds that do it alike.
class DooberMotionParameters final : public engine::Asset {
 public:
  engine::Curve PositionCurve;  // 0 to 1 over the seconds of the flight; without one it is there at once
  engine::Curve ScaleCurve, AlphaCurve;
  std::vector<DooberControlPoint> ControlPoints;
  PushType PushTowardsAxes = PushType::NONE;  // leaves and arrives along an axis

  float Duration() const { return PositionCurve.keys().size() > 1 ? PositionCurve.lastTime() : 0; }
};

struct DooberParams {
  std::string PrefabPath;
  engine::Ref<engine::SceneObject> StartTarget, EndTarget;
  std::string TriggerNameToSendToEndTarget;         // of its animator, or a function of its components: at each arrival
  engine::Ref<engine::Animator> EndTargetAnimator;  // another one than that of the target
  engine::Ref<DooberMotionParameters> DooberMotion;  // none: it is there at once
  std::string InflightSfx, CollectSfx;               // sounds: it leaves, it arrives
  std::optional<TempInventory> TempInventoryInfo;    // each arrival adds its share to what the player sees that he has

  int32_t NumDoobersToSpawn = 1, DoobersPerSpawn = 1;  // for `SpawnDoobers`: in all, and at a time
  float DelayBetweenSpawns = 0.1f;
  DooberSpawnPattern SpawnPattern = DooberSpawnPattern::Single;
  float PatternParam1 = 1;  // its radius
  bool KillDoober = true;   // at its arrival

  float Duration() const { return DooberMotion ? DooberMotion->Duration() : 0; }
};

class DooberParamContainer final : public engine::Component {
 public:
  base::OrderedMap<std::string, DooberParams> NamedDooberParams;
  const DooberParams* GetDooberParamsByName(std::string_view key) const { return NamedDooberParams.find(key); }
};

// One of them. Whoever counts on it hears of it exactly once: at its arrival, or when it has gone before.
class UIDoober final : public engine::Component {
 public:
  using Landed = std::function<void()>;
  // The parameters are copied: flights with other targets do not disturb each other.
  void Collect(DooberParams params, int32_t index, Landed landed);
  void onDestroyed() override;

 private:
  void begin();
  void move(float share);
  void arrive();
  void settle();
  DooberParams params_;
  Landed landed_;
  std::optional<CRSpline> path_;
  Sequence flight_;
};

// So many as the parameters say, which no counter waits for. Whoever wants them starts the routine; it ends when the
// last one has had the time to arrive. `prefab`: another template than that of the parameters.
struct SpawnedDoobers {
  engine::Ref<engine::SceneObject> prefab = {};
  std::function<void(const DooberParams&, int32_t index)> reached = {};
  std::function<void(engine::SceneObject& icon, const DooberParams&, int32_t index)> beforeSpawn = {};
};
engine::Routine SpawnDoobers(DooberParams params, SpawnedDoobers how = {});
// Several kinds, one after the other or, without seconds between, all at once.
engine::Routine SpawnDoobers(std::vector<DooberParams> kinds, float secondsBetween, SpawnedDoobers how = {});

// Makes an object fly that is there already.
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
