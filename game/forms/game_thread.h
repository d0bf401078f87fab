// Helpers to run work on the game's own thread, with a time limit, or step by step.
#pragma once

#include <deque>
#include <functional>
#include <future>

#include "base/data/event.h"
#include "engine/scene/component.h"
#include "game/shell/bindable.h"

namespace game {

// Runs queued actions from all threads once a frame. Actions added meanwhile wait for the next frame.
class JXKilnThreadDispatcher final : public engine::Component {
 public:
  static void Initialize();  // call from the game's thread; once is enough
  static void Invoke(std::function<void()> action);

  // Runs the function on the game's thread and waits for its result. On that thread it runs at once.
  template <class F>
  static std::invoke_result_t<F> Await(F function) {
    if (isGameThread()) return function();
    // Shared: the game's thread may still be inside the task when the result arrives.
    const auto task = std::make_shared<std::packaged_task<std::invoke_result_t<F>()>>(std::move(function));
    auto answer = task->get_future();
    Invoke([task] { (*task)(); });
    return answer.get();
  }

  void onUpdate() override;
  void onDestroyed() override;

 private:
  static bool isGameThread();
};

// Calls back once: true as soon as the condition holds, false if the time runs out first. A limit of 0 means no
// limit.
class JXCompletionTimeout final : public engine::Component {
 public:
  static void Wrap(double timeoutInSeconds, std::function<bool()> isDonePredicate, std::function<void(bool)> callback);
  template <class T>
  static void Wrap(double timeoutInSeconds, T state, std::function<bool()> isDonePredicate,
                   std::type_identity_t<std::function<void(bool, const T&)>> callback) {
    std::function<void(bool)> withState;
    if (callback) withState = [=](bool completed) { callback(completed, state); };
    Wrap(timeoutInSeconds, std::move(isDonePredicate), std::move(withState));
  }

 private:
  static engine::Routine watch(engine::Ref<engine::SceneObject> holder, double seconds, std::function<bool()> done,
                               std::function<void(bool)> callback);
};

// Runs steps in order. Each step starts the next one by calling `Next`.
class JXAsyncChain {
 public:
  struct ProgressInfo {
    int32_t StepsComplete = 0, StepsTotal = 0, Percent = 0;
  };
  int32_t Done = 0, Total = 0;

  void Enqueue(std::function<void()> step) { steps_.push_back(std::move(step)); }
  void BeginProgressReporting(std::function<void(const ProgressInfo&)> report);
  void Next();  // counts a step as done, even in the call that starts the chain

 private:
  std::deque<std::function<void()>> steps_;
  std::function<void(const ProgressInfo&)> report_;
};

}  // namespace game

AUTHORED(JXKilnThreadDispatcher);
AUTHORED(JXCompletionTimeout);
