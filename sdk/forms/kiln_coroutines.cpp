#include "sdk/forms/kiln_coroutines.h"

#include "sdk/device/host.h"

namespace sdk {
namespace {

class YieldRunner : public engine::Component {};

engine::Routine waitFor(engine::Wait wait, std::function<void()> done) {
  co_yield wait;
  done();
}

class YieldInstructionWrapper : public ICoroutineWait {
 public:
  YieldInstructionWrapper(engine::Wait wait, engine::Component& runner) {
    auto body = waitFor(std::move(wait), [state = state_] {
      state->done = true;
      if (state->callback) state->callback();
    });
    routine_ = runner.start(std::move(body));
  }
  bool IsDone() const override { return state_->done; }
  void Cancel() override { routine_.stop(); }
  void NotifyWhenDone(std::function<void()> callback, ThreadDispatcherBase&) override {
    state_->callback = std::move(callback);
  }

 private:
  struct State {
    bool done = false;
    std::function<void()> callback;
  };
  const std::shared_ptr<State> state_ = std::make_shared<State>();
  engine::RoutineRef routine_;
};

// Nothing, or one of the engine's waits.
template <class... W>
std::optional<engine::Wait> engineWait(const base::Any& value) {
  std::optional<engine::Wait> wait;
  ((value.as<W>() ? (void)wait.emplace(*value.as<W>()) : void()), ...);
  return wait;
}

class KilnCoroutineAdapter : public ICoroutineAdapter {
 public:
  ~KilnCoroutineAdapter() override { engine::destroy(runner_); }

  std::shared_ptr<ICoroutineWait> Convert(const Yielded& value) override {
    std::optional<engine::Wait> wait;
    if (std::holds_alternative<std::monostate>(value)) {
      wait = engine::Wait();
    } else if (const auto* other = std::get_if<base::Any>(&value)) {
      wait =
          engineWait<engine::Wait, engine::NextFrame, engine::Seconds, engine::RealSeconds, engine::AfterDraw>(*other);
    }
    if (!wait) return nullptr;
    if (!runner_) runner_ = makeHost<YieldRunner>("Kiln Coroutine Runner").object();
    return std::make_shared<YieldInstructionWrapper>(std::move(*wait), *runner_->get<YieldRunner>());
  }

 private:
  engine::Ref<engine::SceneObject> runner_;
};

engine::Routine follow(std::shared_ptr<CustomCoroutine> routine) {
  while (routine && !routine->Executed()) co_yield engine::NextFrame();
}

}  // namespace

std::shared_ptr<ICoroutineAdapter> KilnCoroutines::CreateAdapter() { return std::make_shared<KilnCoroutineAdapter>(); }

engine::Routine KilnCoroutines::ToKiln(Coroutines& coroutines, std::shared_ptr<RoutineBody> rawCoroutine) {
  return follow(coroutines.Begin(std::move(rawCoroutine)));
}

}  // namespace sdk
