// Moves, scales and turns objects over time. One motion after the other is a sequence; most animated things keep one
// and begin anew with `Reset`, from wherever they are by then:
//
//   Sequence slide_;                                       // a member: its end stops the motion
//   slide_.Reset();
//   slide_.LocalMoveTo(object(), {0, 0, 0}, 0.25f, Ease::EaseOutCubic, 0, [this] { opened(); });
//
// Motions that nobody needs to stop are made by `QTween::Instance()`. All of them run on game time, first move in the
// frame after the one that made them, and end when their object does: then without their `onEnd`.
#pragma once

#include <functional>
#include <glm/vec3.hpp>
#include <memory>
#include <vector>

#include "engine/scene/object.h"
#include "game/view/tween/ease.h"

namespace game {

namespace detail {
struct Tween;
}
class Sequence;
class Group;

// What can be asked of a sequence, a group and the engine itself.
class TweenMaker {
 public:
  using Target = engine::Ref<engine::SceneObject>;
  using Path = std::vector<glm::vec3>;
  using OnEnd = std::function<void()>;
  virtual ~TweenMaker() = default;

#define GAME_MOTION(name, To) \
  void name(const Target& object, const To& to, float time, Ease ease, float delay = 0, OnEnd onEnd = {})
  GAME_MOTION(MoveTo, glm::vec3);
  GAME_MOTION(MoveToX, glm::vec3);  // the other axes are left to others
  GAME_MOTION(MoveToY, glm::vec3);
  GAME_MOTION(MoveToZ, glm::vec3);
  GAME_MOTION(LocalMoveTo, glm::vec3);  // pieces of the interface move from their anchors
  GAME_MOTION(LocalMoveToX, glm::vec3);
  GAME_MOTION(LocalMoveToY, glm::vec3);
  GAME_MOTION(PathTo, Path);  // begins at its first point
  GAME_MOTION(PathToX, Path);
  GAME_MOTION(PathToZ, Path);
  GAME_MOTION(LocalPathTo, Path);
  GAME_MOTION(ScaleTo, glm::vec3);
  GAME_MOTION(RotateTo, glm::vec3);  // degrees, the short way round
  GAME_MOTION(LocalRotateTo, glm::vec3);
#undef GAME_MOTION

  // `begin` is called when its turn comes, `update` in each frame with the part of the time that has passed.
  void Custom(const Target& object, float time, std::function<void()> begin, std::function<void(float share)> update,
              float delay = 0, OnEnd onEnd = {});
  // A number on its way, for whoever shows it.
  void Number(const Target& object, float from, float to, float time, Ease ease, std::function<void(float)> show,
              float delay = 0, OnEnd onEnd = {});
  void WaitFor(const Target& object, float time, OnEnd onEnd = {});

 protected:
  virtual void take(detail::Tween& tween) = 0;
};

class TweenCollection : public TweenMaker {
 public:
  explicit TweenCollection(bool autoStart = true) : autoStart_(autoStart) {}
  ~TweenCollection() override;
  TweenCollection(const TweenCollection&) = delete;

  void Reset();  // everything stops where it is, and nobody is told
  bool Start();  // for those that do not start by themselves
  bool IsRunning() const { return started_; }

  // Each is called once.
  void SetOnStart(OnEnd call) { onStart_ = std::move(call); }
  void SetOnEnd(OnEnd call) { onEnd_ = std::move(call); }
  void SetOnInterrupt(OnEnd call) { onInterrupt_ = std::move(call); }  // something in it has failed, and it stops

  // To be filled; they run when their turn comes.
  Sequence& AddSequence();
  Group& AddGroup();

 protected:
  friend class QTween;
  struct Step {
    detail::Tween* tween = nullptr;
    std::unique_ptr<TweenCollection> inner;
  };
  void take(detail::Tween& tween) override;
  template <class C>
  C& addInner();
  void add(Step step);
  bool run(Step& step);
  void interrupt();
  void finish();
  virtual void added(size_t index) = 0;
  virtual bool begin() = 0;
  virtual void stepEnded(const detail::Tween* tween) = 0;  // none: an inner collection
  virtual void wasReset() {}

  std::vector<Step> steps_;
  TweenCollection* parent_ = nullptr;
  bool autoStart_, started_ = false;
  OnEnd onStart_, onEnd_, onInterrupt_;
  std::shared_ptr<const bool> life_ = std::make_shared<const bool>(true);
};

// One after the other.
class Sequence final : public TweenCollection {
 public:
  using TweenCollection::TweenCollection;

 private:
  void added(size_t index) override;
  bool begin() override;
  void stepEnded(const detail::Tween* tween) override;
  void wasReset() override { now_ = 0; }
  size_t now_ = 0;
};

// All at once; it has ended when the last of them has.
class Group final : public TweenCollection {
 public:
  using TweenCollection::TweenCollection;

 private:
  void added(size_t index) override;
  bool begin() override;
  void stepEnded(const detail::Tween* tween) override;
  void wasReset() override { open_ = 0; }
  size_t open_ = 0;
};

// Advances all of them, once a frame; it stands on the game's own object. Without one nothing moves.
class QTween final : public engine::Component {
 public:
  static TweenMaker& Instance();  // for motions on their own
  static void ResetAll();
  static int Running();
  void onUpdate() override;
  void onDestroyed() override;
};

// Of the three equal angles the one that is nearest.
float closestRot(float from, float to);

}  // namespace game

template <>
struct base::Fields<game::QTween> {
  static constexpr std::span<const Entry> list{};
};
