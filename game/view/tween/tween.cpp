/*
 * Runs timed motions on scene objects. A TweenMaker method fills a record from the pool and hands
 * it to addTween: a single motion is activated at once, while a collection keeps it as a step
 * until its turn. Activated records sit in the pool's running list, which onUpdate walks once a
 * frame; when one ends, its owner's stepEnded starts the next step or finishes the collection.
 * Running records that end or are reset are only marked and go back to the pool later, because
 * callbacks may reset or destroy motions and collections that are still being worked on.
 */
#include "game/view/tween/tween.h"

#include <array>
#include <deque>
#include <optional>
#include <unordered_map>

#include "base/data/hold.h"
#include "base/error/error.h"
#include "base/text/text.h"
#include "engine/device/console.h"
#include "engine/scene/faults.h"
#include "engine/scene/frame_time.h"
#include "engine/ui/rect.h"
#include "game/view/tween/spline.h"
#include "game/view/tween/tween_log.h"

namespace game {

using engine::SceneObject;
using glm::vec3;

namespace detail {

// The property that a motion reads when it starts and writes in each frame.
struct Property {
  vec3 (*get)(const SceneObject& object);
  void (*set)(SceneObject& object, const vec3& value);
  // For angles in degrees: activate replaces the goal by the equivalent nearest to the start.
  bool turns = false;
};

// One motion, in use from make until giveBack. It acts through property or, for custom motions,
// through update; a wait has neither.
struct Tween {
  engine::Ref<SceneObject> target;
  const Property* property = nullptr;  // null: only `begin` and `update` are called
  uint8_t axes = 7;                    // sum of 1 for x, 2 for y and 4 for z
  vec3 from{0}, to{0};
  std::optional<std::vector<vec3>> points;  // of the path, which is built at the start
  std::unique_ptr<CRSpline> path;
  EaseFunction ease = nullptr;
  // At first these hold 0 and the duration; activate moves both to game time.
  double startsAt = 0, endsAt = 0;  // relative until it is activated
  double delaySeconds = 0;
  std::function<void()> begin, onEnd;
  std::function<void(float share)> update;
  TweenCollection* owner = nullptr;
  std::string creator;  // call stack of its creation, if traced
  // isRemoved is only a mark: the record stays in the running list, skipped by onUpdate, until
  // reuseRemoved takes it out.
  bool isRunning = false, isRemoved = false;

  void advance(float share);
};

static const engine::Rect& rectOf(const SceneObject& object) {
  const auto* rect = object.get<engine::Rect>();
  if (!rect) throw base::NoObject(object.name() + " has no rectangle.");
  return *rect;
}

constexpr Property kPosition{[](const SceneObject& o) { return o.transform().position(); },
                             [](SceneObject& o, const vec3& v) { o.transform().setPosition(v); }};
constexpr Property kLocalPosition{[](const SceneObject& o) { return o.transform().localPosition(); },
                                  [](SceneObject& o, const vec3& v) { o.transform().setLocalPosition(v); }};
constexpr Property kAnchoredPosition{[](const SceneObject& o) { return rectOf(o).anchored(); },
                                     [](SceneObject& o, const vec3& v) {
                                       // Writes x and y only, and does nothing if the rectangle
                                       // has gone since the start.
                                       if (auto* rect = o.get<engine::Rect>()) rect->setAnchored(glm::vec2(v));
                                     }};
constexpr Property kScale{[](const SceneObject& o) { return o.transform().localScale(); },
                          [](SceneObject& o, const vec3& v) { o.transform().setLocalScale(v); }};
constexpr Property kRotation{[](const SceneObject& o) { return o.transform().euler(); },
                             [](SceneObject& o, const vec3& v) { o.transform().setEuler(v); }, true};
constexpr Property kLocalRotation{[](const SceneObject& o) { return o.transform().localEuler(); },
                                  [](SceneObject& o, const vec3& v) { o.transform().setLocalEuler(v); }, true};

// ---- error reports -------------------------------------------------------------------------------------------------

struct Messages {
  TweenLog::Logger logger;
  bool traces = false;
  // Keyed by address, so the destructor has to erase the entry before another collection can get
  // the same address.
  std::unordered_map<const TweenCollection*, std::string> creators;  // only recorded while tracing
};
static Messages& messages() {
  static auto& messages = *new Messages;  // never destroyed, as motions may end after other statics
  return messages;
}

static void report(TweenLog::LogLevel level, const std::string& text, std::exception_ptr error = nullptr) {
  if (const auto& logger = messages().logger) return logger(level, text, std::move(error));
  if (error) return engine::reportFault(text, std::move(error));
  engine::writeConsole(engine::ConsoleKind::Error, text, "Tween");
}

// The current call stack without this file's functions.
static std::string creatorNow() {
  if (!messages().traces) return {};
  std::string stack;
  for (const std::string& line : base::split(base::currentStack(), "\n")) {
    const bool isOurs = std::ranges::any_of(std::array{"game::detail::", "game::TweenMaker::",
                                                       "game::TweenCollection::", "game::Sequence::", "game::Group::"},
                                            [&](const char* name) { return line.find(name) != std::string::npos; });
    if (!isOurs) stack += line + '\n';
  }
  return stack;
}

static std::string creatorOf(const TweenCollection& collection) {
  const auto found = messages().creators.find(&collection);
  return found == messages().creators.end() ? "" : found->second;
}

// A count and not a flag, since callbacks nest. While it is above 0, take does not clear removed
// records, as one of them may hold the function that is running.
static int callbacks = 0;  // that are on the call stack

// Runs a callback and turns any exception into a report and the result false. The creator is taken
// by value, as the callback may destroy the collection and with it the recorded stack.
template <class F>
static bool tryCall(std::string creator, F&& work) {
  ++callbacks;
  const base::Hold cleanup([] { --callbacks; });
  try {
    work();
    return true;
  } catch (...) {
    std::string text =
        "An exception happened while running a tween. The tween and its sequence, if exists, will be disabled.";
    if (!creator.empty()) text += "\nTween Creator StackTrace:\n" + creator;
    report(TweenLog::LogLevel::Error, text, std::current_exception());
    return false;
  }
}

// Reuses motion records; callbacks and paths of ended ones are freed at once.
struct Pool {
  // A deque, because growing at its end leaves the existing records in place; the lists below and
  // the steps of collections point to them.
  std::deque<Tween> all;
  std::vector<Tween*> free, running;
  std::vector<std::unique_ptr<TweenCollection>> ended;  // kept for now, as they may be on the call stack

  // Allocates many at once, so that none is allocated during play.
  void grow() {
    // The first 2000 records come without a report; each later growth reports an error and still
    // adds another 2000.
    if (!all.empty())
      report(TweenLog::LogLevel::Error,
             "Running out of tweens. try to increase initial tween pool size to prevent this.");
    constexpr int kTweensAtOnce = 2000;
    for (int i = 0; i < kTweensAtOnce; ++i) free.push_back(&all.emplace_back());
  }
  Tween& take() {
    // A display may begin its motion again hundreds of times in one frame.
    if (free.empty() && callbacks == 0) reuseRemoved();
    if (free.empty()) grow();
    Tween& tween = *free.back();
    free.pop_back();
    return tween;
  }
  void giveBack(Tween& tween) {
    // This frees the callbacks, and the destructors of what they captured may ask for a record; so
    // this one joins the free list only afterwards.
    tween = Tween();
    free.push_back(&tween);
  }
  // First remove, then free them: freeing a callback may start other motions.
  void reuseRemoved() {
    std::vector<Tween*> removed;
    std::erase_if(running, [&](Tween* tween) {
      if (tween->isRemoved) removed.push_back(tween);
      return tween->isRemoved;
    });
    for (Tween* tween : removed) giveBack(*tween);
  }
};

static Pool& pool() {
  static auto& pool = *new Pool;  // sequences that are statics elsewhere may outlive it otherwise
  return pool;
}

void Tween::advance(float share) {
  if (update) return update(share);
  if (!property) return;
  vec3 value;
  if (path) {
    // A curve may run past 0 or 1, and Interp throws below 0.
    value = path->Interp(std::clamp(ease(0, 1, share), 0.0f, 1.0f));
  } else {
    for (int axis = 0; axis < 3; ++axis) value[axis] = ease(from[axis], to[axis], share);
  }
  if (axes != 7) {
    // Axes outside the mask are read afresh, so that motions of x and y can run together on one
    // object. With axes 4, only value[2] is kept.
    const vec3 now = property->get(*target);
    for (int axis = 0; axis < 3; ++axis) {
      if (!(axes >> axis & 1)) value[axis] = now[axis];
    }
  }
  property->set(*target, value);
}

// Its time starts now, after the previous step. On failure the caller has to remove it.
static bool activate(Tween& tween) {
  tween.isRunning = true;  // `begin` may reset its collection, which must not free it yet
  pool().running.push_back(&tween);
  if (!tween.target) return false;
  const bool hasBegun = tryCall(tween.creator, [&] {
    if (tween.begin) tween.begin();
    if (tween.points) tween.path = std::make_unique<CRSpline>(CRSpline::Through(*tween.points));
    // A path motion starts at the first point of its path, so from stays unused.
    if (!tween.property || tween.path) return;
    tween.from = tween.property->get(*tween.target);
    if (!tween.property->turns) return;
    for (int axis = 0; axis < 3; ++axis) tween.to[axis] = ClosestAngle(tween.from[axis], tween.to[axis]);
  });
  if (!hasBegun || !tween.target) return false;
  const double now = engine::frameTime().now;
  // With a delay of 0.5 and a duration of 2, activation at 10 gives startsAt 10.5 and endsAt 12.5.
  // endsAt comes first, as it needs the old startsAt.
  tween.endsAt = now + tween.delaySeconds + (tween.endsAt - tween.startsAt);
  tween.startsAt = now + tween.delaySeconds;
  return true;
}

static Tween& make(const TweenMaker::Target& object, float seconds, Ease ease, float delaySeconds,
                   TweenMaker::OnEnd onEnd) {
  Tween& tween = pool().take();
  tween.target = object;
  tween.ease = EaseFunctionOf(ease);
  tween.endsAt = seconds;
  tween.delaySeconds = delaySeconds;
  tween.onEnd = std::move(onEnd);
  tween.creator = creatorNow();
  return tween;
}

struct SingleTweens final : TweenMaker {
  void addTween(Tween& tween) override {
    if (!activate(tween)) tween.isRemoved = true;
  }
};

}  // namespace detail

using detail::Property;
using detail::Tween;

// Tries only to, to + 360 and to - 360. From 350 to 10 the distances are 340, 20 and 700, so the
// result is 370. In a tie the unchanged value loses: from 0, a goal of 180 becomes -180.
float ClosestAngle(float from, float to) {
  const float same = std::abs(to - from), more = std::abs(to + 360 - from), less = std::abs(to - 360 - from);
  return same < more && same < less ? to : less < more ? to - 360 : to + 360;
}

// ---- motions -------------------------------------------------------------------------------------------------------

static const Property& localOf(const SceneObject* object) {
  // Decided when the motion is created. A null object is accepted here, as the motion fails only
  // when it is activated.
  return object && object->get<engine::Rect>() ? detail::kAnchoredPosition : detail::kLocalPosition;
}
vec3 LocalOrAnchoredPosition(const SceneObject& object) { return localOf(&object).get(object); }
void SetLocalOrAnchoredPosition(SceneObject& object, const vec3& position) { localOf(&object).set(object, position); }

// `Goal` is a point or a path, kept in the tween's `member`.
#define GAME_MOTION(name, Goal, member, property_, axes_)                                                   \
  void TweenMaker::name(const Target& object, const Goal& to, float seconds, Ease ease, float delaySeconds, \
                        OnEnd onEnd) {                                                                      \
    Tween& tween = detail::make(object, seconds, ease, delaySeconds, std::move(onEnd));                     \
    tween.property = &property_;                                                                            \
    tween.axes = axes_;                                                                                     \
    tween.member = to;                                                                                      \
    addTween(tween);                                                                                        \
  }
// Each line defines one method. The last argument is the axes mask, so MoveToZ takes a whole point
// but uses only its z. LocalPathTo writes the local position even on interface elements, unlike
// LocalMoveTo.
GAME_MOTION(MoveTo, vec3, to, detail::kPosition, 7)
GAME_MOTION(MoveToX, vec3, to, detail::kPosition, 1)
GAME_MOTION(MoveToY, vec3, to, detail::kPosition, 2)
GAME_MOTION(MoveToZ, vec3, to, detail::kPosition, 4)
GAME_MOTION(LocalMoveTo, vec3, to, localOf(object.get()), 7)
GAME_MOTION(LocalMoveToX, vec3, to, localOf(object.get()), 1)
GAME_MOTION(LocalMoveToY, vec3, to, localOf(object.get()), 2)
GAME_MOTION(ScaleTo, vec3, to, detail::kScale, 7)
GAME_MOTION(RotateTo, vec3, to, detail::kRotation, 7)
GAME_MOTION(LocalRotateTo, vec3, to, detail::kLocalRotation, 7)
GAME_MOTION(PathTo, Path, points, detail::kPosition, 7)
GAME_MOTION(PathToX, Path, points, detail::kPosition, 1)
GAME_MOTION(PathToZ, Path, points, detail::kPosition, 4)
GAME_MOTION(LocalPathTo, Path, points, detail::kLocalPosition, 7)
#undef GAME_MOTION

void TweenMaker::Custom(const Target& object, float seconds, std::function<void()> begin,
                        std::function<void(float)> update, float delaySeconds, OnEnd onEnd) {
  // Linear has no effect here, since advance passes the plain share to update.
  Tween& tween = detail::make(object, seconds, Ease::Linear, delaySeconds, std::move(onEnd));
  tween.begin = std::move(begin);
  tween.update = std::move(update);
  addTween(tween);
}

void TweenMaker::Number(const Target& object, float from, float to, float seconds, Ease ease,
                        std::function<void(float)> show, float delaySeconds, OnEnd onEnd) {
  // Nothing is shown before the first moving frame; a caller that needs the first value earlier
  // shows it itself, as fade in grow.cpp does. After a Reset the closing show(to) is not called,
  // and the number stays where it was.
  Custom(
      object, seconds, {}, [=, ease = EaseFunctionOf(ease)](float share) { show(ease(from, to, share)); }, delaySeconds,
      [=, onEnd = std::move(onEnd)] {
        show(to);  // some easing curves end slightly short of it
        if (onEnd) onEnd();
      });
}

void TweenMaker::WaitFor(const Target& object, float seconds, OnEnd onEnd) {
  addTween(detail::make(object, seconds, Ease::Linear, 0, std::move(onEnd)));
}

// ---- sequences and groups ------------------------------------------------------------------------------------------

TweenCollection::~TweenCollection() {
  // The derived part is gone by now, so onReset reaches the empty version in TweenCollection.
  Reset();
  detail::messages().creators.erase(this);
}

void TweenCollection::Reset() {
  // Taken out first, as freeing callbacks below may add new steps to this collection. The
  // callbacks set on the collection itself are kept.
  std::vector<Step> steps = std::move(steps_);
  steps_.clear();
  isRunning_ = false;
  onReset();
  for (Step& step : steps) {
    if (step.inner) {
      // A nested collection that is just inside finish then no longer calls stepEnded here.
      step.inner->parent_ = nullptr;
      step.inner->Reset();
      detail::pool().ended.push_back(std::move(step.inner));
    } else if (step.tween && step.tween->owner == this) {
      // The owner test above matters after ResetAll: the record may have gone back to the pool and
      // serve another motion by now.
      step.tween->owner = nullptr;
      step.tween->onEnd = nullptr;
      // A running record is still in the running list, perhaps in the middle of its own callback,
      // so it is only marked. One that has not started is not in that list and can be returned at
      // once.
      if (step.tween->isRunning) {
        step.tween->isRemoved = true;
      } else {
        detail::pool().giveBack(*step.tween);
      }
    }
  }
}

void TweenCollection::addTween(Tween& tween) {
  tween.owner = this;
  add({&tween, nullptr});
}

template <class C>
C& TweenCollection::addInner() {
  // Created with startsAtOnce off, so that the caller can fill it before its turn. If its turn has
  // already come, Start finds it empty and only sets startsAtOnce_, and its first step then starts
  // it. One left empty never reports an end, so a sequence would wait at it.
  auto collection = std::make_unique<C>(false);
  C& inner = *collection;
  inner.parent_ = this;
  add({nullptr, std::move(collection)});
  return inner;
}
Sequence& TweenCollection::AddSequence() { return addInner<Sequence>(); }
Group& TweenCollection::AddGroup() { return addInner<Group>(); }

void TweenCollection::add(Step step) {
  if (detail::messages().traces) detail::messages().creators.try_emplace(this, detail::creatorNow());
  steps_.push_back(std::move(step));
  added(steps_.size() - 1);
}

// False if the step cannot run. The whole collection has then stopped, or been destroyed by the step.
bool TweenCollection::run(Step& step) {
  // Do not use the step after a callback has run: steps added by it may move the elements of the
  // vector.
  if (step.inner) {
    const auto life = life_.ref();
    if (!step.inner->Start() || !life) return false;
  } else {
    Tween& tween = *step.tween;
    const bool hasBegun = detail::activate(tween);
    // Reset sets this mark, and the destructor calls Reset; so the collection may be gone here and
    // no member may be touched.
    if (tween.isRemoved) return false;
    if (!hasBegun) {
      interrupt();
      return false;
    }
  }
  // Called after the first step has begun. It may destroy the collection, with the result still
  // true, so Group::begin checks for that.
  if (auto call = std::exchange(onStart_, nullptr)) detail::tryCall(detail::creatorOf(*this), call);
  return true;
}

bool TweenCollection::Start() {
  // Stays set, so steps added later start without another call.
  startsAtOnce_ = true;
  if (steps_.empty() || isRunning_) return true;
  isRunning_ = true;
  return begin();
}

// A callback may reset or destroy any of the collections, also those around its own.
void TweenCollection::interrupt() {
  // Goes outwards from the collection of the failed step and calls each onInterrupt_. Only the
  // outermost is reset, which resets the nested ones too. If a callback has already reset an outer
  // one, parent_ is null and the walk ends there.
  for (TweenCollection* collection = this;; collection = collection->parent_) {
    const auto life = collection->life_.ref();
    if (auto call = std::exchange(collection->onInterrupt_, nullptr))
      detail::tryCall(detail::creatorOf(*collection), call);
    if (!life) return;
    if (!collection->parent_) return collection->Reset();
  }
}

// Call once all have ended.
template <class Steps>
static void forget(Steps& steps) {
  // The nested collection that ends last gets here from its own finish, through stepEnded of its
  // parent, so it must outlive this call.
  for (auto& step : steps) {
    if (step.inner) detail::pool().ended.push_back(std::move(step.inner));
  }
  steps.clear();
}

void TweenCollection::finish() {
  const auto life = life_.ref();
  // Cleared before the end callback, so that the callback can fill and start the collection again.
  isRunning_ = false;
  if (auto call = std::exchange(onEnd_, nullptr)) detail::tryCall(detail::creatorOf(*this), call);
  if (life && parent_) parent_->stepEnded(nullptr);
}

void Sequence::added(size_t index) {
  // In an empty sequence the first step has index 0, equal to currentStep_, and runs; the second
  // has index 1 and waits.
  if (!startsAtOnce_ || index != currentStep_) return;
  isRunning_ = true;
  run(steps_[index]);
}

bool Sequence::begin() { return run(steps_[currentStep_]); }

void Sequence::stepEnded(const Tween*) {
  // The record soon goes back to the pool and may then serve another motion.
  steps_[currentStep_].tween = nullptr;
  if (++currentStep_ < steps_.size()) {
    run(steps_[currentStep_]);
    return;
  }
  // Emptied and set back to 0 before finish, so that steps added by the end callback start as in a
  // new sequence. Nothing may follow finish, as it may destroy this object.
  forget(steps_);
  currentStep_ = 0;
  finish();
}

void Group::added(size_t index) {
  ++unfinishedSteps_;
  if (!startsAtOnce_) return;
  isRunning_ = true;
  run(steps_[index]);
}

bool Group::begin() {
  const auto life = life_.ref();
  for (size_t i = 0; i < steps_.size(); ++i) {
    if (steps_[i].tween && steps_[i].tween->isRunning) continue;  // added and started by a callback of another step
    if (!run(steps_[i])) return false;
    // The start callback may have destroyed or reset the group, and its steps must not be read
    // then.
    if (!life || !isRunning_) return true;
  }
  return true;
}

void Group::stepEnded(const Tween* tween) {
  // A nested collection passes null and matches no step; it is only counted.
  for (Step& step : steps_) {
    if (tween && step.tween == tween) step.tween = nullptr;
  }
  if (--unfinishedSteps_ > 0) return;
  forget(steps_);  // first, as a callback may start it again
  const auto life = life_.ref();
  finish();
  // If the end callback has started the group again, a Reset would stop the new motions.
  if (life && !isRunning_) Reset();
}

// ---- update --------------------------------------------------------------------------------------------------------

TweenMaker& QTween::Instance() {
  static detail::SingleTweens singleTweens;
  return singleTweens;
}

// Includes motions still in their delay and those marked but not yet cleared.
int QTween::Running() { return static_cast<int>(detail::pool().running.size()); }

void QTween::ResetAll() {
  // Only marks them, as onUpdate may be walking this list. Neither onEnd nor onInterrupt_ is
  // called.
  for (Tween* tween : detail::pool().running) tween->isRemoved = true;
}

void TweenLog::SendTo(Logger logger) { detail::messages().logger = std::move(logger); }
bool TweenLog::TracesCreators() { return detail::messages().traces; }
void TweenLog::TraceCreators(bool on) {
  detail::messages().traces = on;
  if (!on) detail::messages().creators.clear();
}

static void dropRemoved(detail::Pool& pool) {
  // Taken out before clearing: destroying a collection calls Reset, which may add nested ones to
  // ended.
  std::exchange(pool.ended, {}).clear();
  pool.reuseRemoved();
}

void QTween::onDestroyed() {
  ResetAll();
  dropRemoved(detail::pool());
}

void QTween::onUpdate() {
  detail::Pool& pool = detail::pool();
  dropRemoved(pool);
  const double now = engine::frameTime().now;
  // A failed motion stops its whole collection, up to the outermost; a single one ends alone.
  const auto stop = [](Tween& tween) {
    if (tween.owner) {
      tween.owner->interrupt();
    } else {
      tween.isRemoved = true;
    }
  };
  // Newest first. Motions started meanwhile wait for the next frame.
  for (size_t i = pool.running.size(); i-- > 0;) {
    // Motions started by callbacks are added behind this index, so the walk does not reach them.
    Tween& tween = *pool.running[i];
    if (tween.isRemoved) continue;
    if (!tween.target) {
      stop(tween);
      continue;
    }
    // Strict, so a motion activated in this frame does not move yet. It also means that one of 0
    // seconds has already ended here and does not divide by 0.
    if (!(tween.startsAt < now)) continue;
    const bool ends = tween.endsAt < now;
    const bool hasSucceeded = detail::tryCall(tween.creator, [&] {
      // With startsAt 10.5 and endsAt 12.5, a frame at 11 gives 0.25. The last call passes exactly
      // 1, however late the frame is.
      tween.advance(ends ? 1 : static_cast<float>((now - tween.startsAt) / (tween.endsAt - tween.startsAt)));
      if (!ends || tween.isRemoved) return;
      // Taken out of the record first: if the callback resets its collection, Reset clears onEnd,
      // which would destroy the function while it runs.
      if (auto call = std::exchange(tween.onEnd, nullptr)) call();
    });
    if (!hasSucceeded) {
      stop(tween);
    } else if (ends && !tween.isRemoved) {
      // Reached only if onEnd has not reset the motion, so a collection refilled by it is not
      // advanced by mistake. The owner is cleared before stepEnded, so a Reset from there leaves
      // this record alone.
      tween.isRemoved = true;
      if (TweenCollection* owner = std::exchange(tween.owner, nullptr)) owner->stepEnded(&tween);
    }
  }
}

}  // namespace game
