/*
 * Connects the SDK's routines and the engine's in both directions. The adapter turns a yielded
 * value into a YieldInstructionWrapper, which runs the engine's wait as a small routine on a
 * hidden runner object and then marks its state done and calls back. The other way round, `follow`
 * starts an SDK routine inside an engine routine and yields frame by frame until it has executed.
 */
#include "sdk/forms/kiln_coroutines.h"

#include "sdk/device/persistent_component.h"
#include "sdk/tasks/logging/log.h"

namespace sdk {
namespace {

class YieldRunner : public engine::Component {};

engine::Routine waitFor(engine::Wait wait, std::function<void()> done) {
  Log<YieldInstructionWrapper>::Trace("Waiting for Kiln instruction: {0}", static_cast<int>(wait.kind()));
  co_yield wait;
  done();
}

// Converts the value if it is one of the engine's waits.
template <class... W>
std::optional<engine::Wait> engineWait(const base::Any& value) {
  // Tries each type in W in turn; the result stays empty if none matches.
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
      wait = engineWait<engine::Wait, engine::NextFrame, engine::Seconds, engine::RealSeconds, engine::AfterDraw,
                        std::shared_ptr<engine::Operation>>(*other);
    }
    // Unknown values give null before a runner is created. The runner is made for the first real
    // wait and shared by the later ones.
    if (!wait) return nullptr;
    if (!runner_) runner_ = MakePersistentComponent<YieldRunner>("Kiln Coroutine Runner").object();
    return std::make_shared<YieldInstructionWrapper>(std::move(*wait), *runner_->get<YieldRunner>());
  }

 private:
  engine::Ref<engine::SceneObject> runner_;
};

// Also ends with the dispatcher, as the routine could not continue without it.
engine::Routine follow(std::shared_ptr<CustomCoroutine> routine) {
  if (!routine) co_return;
  routine->Start();
  while (!routine->Executed() && !routine->ThreadDispatcher()->IsDisposed()) co_yield engine::NextFrame();
}

}  // namespace

YieldInstructionWrapper::YieldInstructionWrapper(engine::Wait wait, engine::Component& runner) {
  static int64_t last = 0;
  const int64_t number = ++last;
  // Captures the shared state, not `this`, so the body stays valid if the wrapper is destroyed
  // first.
  auto body = waitFor(std::move(wait), [state = state_, number] {
    // Set before the event and the callback, so both already see IsDone as true.
    state->done = true;
    CoroutineEnded().raise(number);
    if (state->callback) state->callback();
  });
  // Raised before the start, so listeners get the start of a number before its end.
  CoroutineStarted().raise(number);
  routine_ = runner.start(std::move(body));
}

void YieldInstructionWrapper::FinishNow() {
  // Stops the engine's wait first, or its body could call the callback a second time.
  Cancel();
  state_->done = true;
  if (state_->callback) state_->callback();
}

base::Event<int64_t>& YieldInstructionWrapper::CoroutineStarted() {
  // Never deleted, so the event stays usable while other static objects are destroyed at exit.
  static auto* event = new base::Event<int64_t>;
  return *event;
}

base::Event<int64_t>& YieldInstructionWrapper::CoroutineEnded() {
  static auto* event = new base::Event<int64_t>;
  return *event;
}

std::shared_ptr<ICoroutineAdapter> KilnCoroutines::CreateAdapter() { return std::make_shared<KilnCoroutineAdapter>(); }

engine::Routine KilnCoroutines::ToKiln(Coroutines& coroutines, std::shared_ptr<RoutineBody> rawCoroutine) {
  return follow(coroutines.Make(std::move(rawCoroutine)));
}

}  // namespace sdk
