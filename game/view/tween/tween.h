// Moves, scales and rotates objects over time. A sequence runs one motion after the other; most animated objects keep
// one and restart it with `Reset`, from their current position:
//
//   Sequence slide_;                                       // a member: its end stops the motion
//   slide_.Reset();
//   slide_.LocalMoveTo(object(), {0, 0, 0}, 0.25f, Ease::EaseOutCubic, 0, [this] { opened(); });
//
// Motions that need not be stopped are created with `QTween::Instance()`. All of them run on game time and first move
// in the frame after their creation. They end when their object is destroyed, and then without calling `onEnd`.
#pragma once

#include <functional>
#include <glm/vec3.hpp>
#include <memory>
#include <vector>

#include "base/tasks/life.h"
#include "engine/scene/object.h"
#include "game/view/tween/ease.h"

namespace game {

namespace detail {
struct Tween;
}
class Sequence;
class Group;

// The motions that sequences, groups and `QTween::Instance()` offer.
class TweenMaker {
 public:
  using Target = engine::Ref<engine::SceneObject>;
  using Path = std::vector<glm::vec3>;
  using OnEnd = std::function<void()>;
  virtual ~TweenMaker() = default;

#define GAME_MOTION(name, To) \
  void name(const Target& object, const To& to, float seconds, Ease ease, float delaySeconds = 0, OnEnd onEnd = {})
  GAME_MOTION(MoveTo, glm::vec3);
  GAME_MOTION(MoveToX, glm::vec3);  // leaves the other axes unchanged
  GAME_MOTION(MoveToY, glm::vec3);
  GAME_MOTION(MoveToZ, glm::vec3);
  GAME_MOTION(LocalMoveTo, glm::vec3);  // for interface elements, relative to their anchors
  GAME_MOTION(LocalMoveToX, glm::vec3);
  GAME_MOTION(LocalMoveToY, glm::vec3);
  GAME_MOTION(PathTo, Path);  // begins at its first point
  GAME_MOTION(PathToX, Path);
  GAME_MOTION(PathToZ, Path);
  GAME_MOTION(LocalPathTo, Path);
  GAME_MOTION(ScaleTo, glm::vec3);
  GAME_MOTION(RotateTo, glm::vec3);  // degrees, the shortest way
  GAME_MOTION(LocalRotateTo, glm::vec3);
#undef GAME_MOTION

  // `begin` is called at the start, `update` in each frame with the elapsed share of the time.
  void Custom(const Target& object, float seconds, std::function<void()> begin, std::function<void(float share)> update,
              float delaySeconds = 0, OnEnd onEnd = {});
  // Animates a number and passes it to `show`.
  void Number(const Target& object, float from, float to, float seconds, Ease ease, std::function<void(float)> show,
              float delaySeconds = 0, OnEnd onEnd = {});
  void WaitFor(const Target& object, float seconds, OnEnd onEnd = {});

 protected:
  virtual void addTween(detail::Tween& tween) = 0;
};

class TweenCollection : public TweenMaker {
 public:
  explicit TweenCollection(bool startsAtOnce = true) : startsAtOnce_(startsAtOnce) {}
  ~TweenCollection() override;
  TweenCollection(const TweenCollection&) = delete;

  void Reset();  // stops everything at its current position, without callbacks
  bool Start();  // only needed without `startsAtOnce`
  bool IsRunning() const { return isRunning_; }

  // Each callback is called only once.
  void SetOnStart(OnEnd call) { onStart_ = std::move(call); }
  void SetOnEnd(OnEnd call) { onEnd_ = std::move(call); }
  void SetOnInterrupt(OnEnd call) { onInterrupt_ = std::move(call); }  // called if a step fails, which stops everything

  // Add a nested collection. Fill it after the call; it starts at its turn.
  Sequence& AddSequence();
  Group& AddGroup();

 protected:
  friend class QTween;
  struct Step {
    detail::Tween* tween = nullptr;
    std::unique_ptr<TweenCollection> inner;
  };
  void addTween(detail::Tween& tween) override;
  template <class C>
  C& addInner();
  void add(Step step);
  bool run(Step& step);
  void interrupt();
  void finish();
  virtual void added(size_t index) = 0;
  virtual bool begin() = 0;
  virtual void stepEnded(const detail::Tween* tween) = 0;  // null for a nested collection
  virtual void onReset() {}

  std::vector<Step> steps_;
  TweenCollection* parent_ = nullptr;
  bool startsAtOnce_, isRunning_ = false;
  OnEnd onStart_, onEnd_, onInterrupt_;
  base::Life life_;
};

// Runs its steps one after the other.
class Sequence final : public TweenCollection {
 public:
  using TweenCollection::TweenCollection;

 private:
  void added(size_t index) override;
  bool begin() override;
  void stepEnded(const detail::Tween* tween) override;
  void onReset() override { currentStep_ = 0; }
  size_t currentStep_ = 0;
};

// Runs its steps at the same time; ends with the last of them.
class Group final : public TweenCollection {
 public:
  using TweenCollection::TweenCollection;

 private:
  void added(size_t index) override;
  bool begin() override;
  void stepEnded(const detail::Tween* tween) override;
  void onReset() override { unfinishedSteps_ = 0; }
  size_t unfinishedSteps_ = 0;
};

// Updates all motions once a frame; a component of the game's own object. Without it nothing moves.
class QTween final : public engine::Component {
 public:
  static TweenMaker& Instance();  // for motions outside of a sequence or group
  static void ResetAll();
  static int Running();
  void onUpdate() override;
  void onDestroyed() override;
};

// What `LocalMoveTo` changes: relative to the anchors for interface elements, else to the parent.
glm::vec3 LocalOrAnchoredPosition(const engine::SceneObject& object);
void SetLocalOrAnchoredPosition(engine::SceneObject& object, const glm::vec3& position);

// The equivalent of `to` that is closest to `from`, in degrees.
float ClosestAngle(float from, float to);

}  // namespace game

template <>
struct base::Fields<game::QTween> {
  static constexpr std::span<const Entry> list{};
};
