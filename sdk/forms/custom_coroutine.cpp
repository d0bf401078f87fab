#include "sdk/forms/custom_coroutine.h"

#include "sdk/core/preconditions.h"
#include "sdk/core/time_util.h"

namespace sdk {

namespace {
// Guards the map from each body to its routine.
std::mutex createdLock;
std::map<const RoutineBody*, std::weak_ptr<CustomCoroutine>>& createdEnumerators() {
  static auto* created = new std::map<const RoutineBody*, std::weak_ptr<CustomCoroutine>>;
  return *created;
}
}  // namespace

CustomCoroutine::CustomCoroutine(std::shared_ptr<RoutineBody> body)
    : body_(std::move(body)), startTime_(TimeUtil::CurrentTime()) {}

CustomCoroutine::Ptr CustomCoroutine::Wrap(const std::shared_ptr<RoutineBody>& thisEnum) {
  const std::lock_guard guard(createdLock);
  std::weak_ptr<CustomCoroutine>& known = createdEnumerators()[thisEnum.get()];
  if (Ptr routine = known.lock()) return routine;
  Ptr routine(new CustomCoroutine(thisEnum));
  known = routine;
  return routine;
}

void CustomCoroutine::forget() const {
  Ptr routine;  // released after the lock: may be the last reference to that routine
  const std::lock_guard guard(createdLock);
  const auto known = createdEnumerators().find(body_.get());
  if (known == createdEnumerators().end()) return;
  // The body may already have a new routine.
  routine = known->second.lock();
  if (!routine || routine.get() == this) createdEnumerators().erase(known);
}

bool CustomCoroutine::IsTimeout() const {
  return timeout_.ticks > 0 && TimeUtil::CurrentTime() - startTime_ > timeout_.totalSeconds();
}

bool CustomCoroutine::MoveNext() {
  run();
  return !executed_;
}

std::string CoroutineStack::ToString() const {
  std::string text = "Coroutine stack trace:\n";
  for (size_t i = 0; i < Frames.size(); ++i) text += (i == Own ? " **\t" : "\t") + Frames[i] + "\n";
  return text;
}

CoroutineTimeoutException::CoroutineTimeoutException(const std::shared_ptr<CustomCoroutine>& routine)
    : Error("Coroutine has timed out: " + routine->ToString()), routine_(routine) {}

CoroutineSettings& CustomCoroutine::settings() const {
  if (!settings_) {
    settings_ = std::make_shared<CoroutineSettings>();
    settings_->ThreadDispatcher = std::make_shared<ImmediateThreadDispatcher>();
  }
  return *settings_;
}

void CustomCoroutine::Start() {
  if (std::exchange(started_, true) || executed_) return;
  settings().Live.insert(shared_from_this());
  startTimer();
  resume();
}

void CustomCoroutine::invoke(std::function<void()> action) const {
  settings().ThreadDispatcher->Invoke(std::move(action));
}

void CustomCoroutine::resume() {
  invoke([self = shared_from_this()] { self->run(); });
}

void CustomCoroutine::run() {
  while (!executed_ && step()) {
  }
}

// Runs one step of the body; true if the next may follow immediately.
bool CustomCoroutine::step() {
  try {
    bool more;
    {
      const auto before = std::exchange(settings().Running, weak_from_this());
      const base::Hold restore([&] { settings_->Running = before; });
      OnRunStart.raise();
      more = body_->MoveNext();
      OnRunEnd.raise();
    }
    if (!more) {
      Stop();
      return false;
    }
    current_ = body_->Current();
    for (const auto& adapter : settings_->Adapters) {
      auto wait = adapter->Convert(current_);
      if (!wait) continue;
      current_ = std::move(wait);
      break;
    }
    return goOn();
  } catch (...) {
    Stop(std::current_exception());
    return false;
  }
}

bool CustomCoroutine::startChild(Ptr child) {
  current_ = child;
  child_ = std::move(child);
  child_->parent_ = weak_from_this();
  if (!child_->started_) child_->settings_ = settings_;
  ChildStarted.raise(*child_);
  child_->startedByParent_ = true;
  child_->Start();
  child_->startedByParent_ = false;
  return child_->executed_ && !executed_;
}

bool CustomCoroutine::goOn() {
  const Yielded current = current_;
  if (const auto* routine = std::get_if<Ptr>(&current); routine && *routine) return startChild(*routine);
  if (const auto* body = std::get_if<std::shared_ptr<RoutineBody>>(&current); body && *body)
    return startChild(Wrap(*body));
  if (const auto* error = std::get_if<std::exception_ptr>(&current)) {
    Stop(*error);
    return false;
  }
  if (const auto* task = std::get_if<base::Task<>>(&current); task && *task) {
    const auto notify = std::make_shared<WaitForNotify>();
    task->onEnd([task = *task, notify, weak = weak_from_this()] {
      const auto self = weak.lock();
      if (!self) return;
      if (task.outcome() == base::Outcome::Done) return notify->Notify();
      const auto error = task.outcome() == base::Outcome::Faulted
                             ? task.errors().front()
                             : std::make_exception_ptr(base::Error("Task was canceled"));
      self->Stop(error);
    });
    current_ = std::shared_ptr<ICoroutineWait>(notify);
    wait_ = notify;
  } else if (const auto* wait = std::get_if<std::shared_ptr<ICoroutineWait>>(&current); wait && *wait) {
    wait_ = *wait;
  } else {
    const auto* other = std::get_if<base::Any>(&current);
    throw base::BadOperation("Unexpected object returned from custom coroutine: " +
                             (other ? other->text() : std::string()));
  }
  if (executed_) return false;
  if (wait_->IsDone()) return true;
  if (const auto own = std::dynamic_pointer_cast<ICoroutineWaitWithCRObject>(wait_)) {
    own->SetCoroutineObject(shared_from_this());
    return false;
  }
  wait_->NotifyWhenDone(
      [weak = weak_from_this()] {
        if (const auto self = weak.lock()) self->resume();
      },
      *settings_->ThreadDispatcher);
  return false;
}

void CustomCoroutine::Stop(std::exception_ptr error) {
  invoke([self = shared_from_this(), error = std::move(error)] { self->finish(error); });
}

void CustomCoroutine::finish(std::exception_ptr error) {
  if (std::exchange(executed_, true)) return;
  const auto self = shared_from_this();
  if (settings_) settings_->Live.erase(self);
  timer_.reset();
  if (wait_) wait_->Cancel();
  if (child_ && !child_->executed_) child_->finish(nullptr);
  error_ = std::move(error);
  stack_ = stackNow();
  try {
    for (size_t i = 0; i < finish_.size(); ++i) finish_[i](error_);
  } catch (...) {
    error_ = std::current_exception();
    handled_ = false;
  }
  finish_.clear();
  forget();
  const auto parent = parent_.lock();
  if (error_ && !handled_) {
    if (parent) return parent->Stop(error_);
    if (settings_ && settings_->Unhandled) return settings_->Unhandled({error_, stack_});
    return Log<CustomCoroutine>::Error(error_, "Unhandled coroutine exception: {0}", stack_.ToString());
  }
  if (parent && !startedByParent_ && !parent->executed_) parent->run();
}

CustomCoroutine& CustomCoroutine::OnFinished(Finish callback) {
  if (executed_) {
    invoke([self = shared_from_this(), callback = std::move(callback)] { callback(self->error_); });
  } else {
    finish_.push_back(std::move(callback));
  }
  return *this;
}

CustomCoroutine& CustomCoroutine::SetTimeout(base::TimeSpan time) {
  timeout_ = time;
  timer_.reset();
  if (started_ && !executed_) startTimer();
  return *this;
}

void CustomCoroutine::startTimer() {
  if (timeout_.ticks == 0) return;
  timer_ = settings_->ThreadDispatcher->StartTimer(timeout_, [weak = weak_from_this()] {
    if (const auto self = weak.lock()) self->Stop(std::make_exception_ptr(CoroutineTimeoutException(self)));
  });
}

CoroutineStack CustomCoroutine::stackNow() const {
  CoroutineStack stack;
  for (const CustomCoroutine* below = child_.get(); below; below = below->child_.get())
    stack.Frames.insert(stack.Frames.begin(), below->ToString());
  stack.Own = stack.Frames.size();
  stack.Frames.push_back(ToString());
  for (auto above = parent_.lock(); above; above = above->parent_.lock()) stack.Frames.push_back(above->ToString());
  return stack;
}

void Wait::NotifyWhenDone(std::function<void()> callback, ThreadDispatcherBase& threadDispatcher) {
  timer_ = threadDispatcher.StartTimer(time_, [self = weak_from_this(), callback = std::move(callback)] {
    if (const auto wait = self.lock()) wait->done_ = true;
    callback();
  });
}

void WaitForNotify::Notify() {
  std::vector<std::function<void()>> callbacks;
  {
    const std::lock_guard guard(lock_);
    notified_ = true;
    callbacks.swap(callbacks_);
  }
  for (const auto& callback : callbacks) callback();
}

void WaitForNotify::NotifyWhenDone(std::function<void()> callback, ThreadDispatcherBase&) {
  {
    const std::lock_guard guard(lock_);
    if (!notified_) return callbacks_.push_back(std::move(callback));
  }
  callback();
}

// ---- the service ----------------------------------------------------------------------------------------------------

// Waits, or takes the name, on behalf of the routine that yielded it.
class Coroutines::ExclusiveBody : public RoutineBody {
 public:
  ExclusiveBody(std::shared_ptr<CoroutineSettings> settings,
                std::shared_ptr<std::map<std::string, std::weak_ptr<CustomCoroutine>>> holders)
      : settings_(std::move(settings)), holders_(std::move(holders)) {}

  bool MoveNext() override {
    if (std::exchange(asked_, true)) return false;
    const auto self = settings_->Running.lock();
    const auto owner = self ? self->Parent() : nullptr;
    if (!owner) return false;
    const std::string kind = owner->ToString();
    if (const auto holder = (*holders_)[kind].lock(); holder && !holder->Executed() && holder != owner) {
      const auto notify = std::make_shared<WaitForNotify>();
      holder->Finally([notify] { notify->Notify(); });
      current_ = std::shared_ptr<ICoroutineWait>(notify);
      return true;  // that routine then continues without holding the name
    }
    (*holders_)[kind] = owner;
    return false;
  }
  const Yielded& Current() const override { return current_; }
  std::string Name() const override { return "Exclusive"; }

 private:
  const std::shared_ptr<CoroutineSettings> settings_;
  const std::shared_ptr<std::map<std::string, std::weak_ptr<CustomCoroutine>>> holders_;
  Yielded current_;
  bool asked_ = false;
};

Coroutines::Coroutines(std::shared_ptr<ThreadDispatcherBase> threadDispatcher,
                       std::vector<std::shared_ptr<ICoroutineAdapter>> adapters)
    : settings_(std::make_shared<CoroutineSettings>()),
      exclusive_(std::make_shared<std::map<std::string, std::weak_ptr<CustomCoroutine>>>()) {
  if (!Preconditions::NotNull(threadDispatcher, "threadDispatcher")) {
    disposed_ = true;
    return;
  }
  settings_->ThreadDispatcher = std::move(threadDispatcher);
  settings_->Adapters = std::move(adapters);
  settings_->Unhandled = [this](const UnhandledCoroutineExceptionEventArgs& args) {
    if (!UnhandledException.empty()) return UnhandledException.raise(args);
    Log<Coroutines>::Error(args.Exception, "Unhandled coroutine exception: {0}", args.Stack.ToString());
  };
}

std::shared_ptr<CustomCoroutine> Coroutines::Make(std::shared_ptr<RoutineBody> coroutine) {
  if (!Preconditions::False(disposed_, "disposed") || !Preconditions::NotNull(coroutine, "coroutine")) return nullptr;
  auto made = CustomCoroutine::Wrap(coroutine);
  if (!made->Started()) made->settings_ = settings_;
  return made;
}

std::shared_ptr<CustomCoroutine> Coroutines::Begin(std::shared_ptr<RoutineBody> coroutine) {
  return Begin(Make(std::move(coroutine)));
}

std::shared_ptr<CustomCoroutine> Coroutines::Begin(std::shared_ptr<CustomCoroutine> coroutine) {
  if (!coroutine || !Preconditions::False(disposed_, "disposed")) return nullptr;
  if (!coroutine->Started()) coroutine->settings_ = settings_;
  coroutine->Start();
  return coroutine;
}

std::shared_ptr<RoutineBody> Coroutines::Exclusive() { return std::make_shared<ExclusiveBody>(settings_, exclusive_); }

void Coroutines::Dispose() {
  Log<Coroutines>::Trace("Coroutines.Dispose called.");
  if (std::exchange(disposed_, true)) return;
  settings_->Unhandled = nullptr;
  settings_->Adapters.clear();
  const auto dropped = std::exchange(settings_->Live, {});
  settings_->ThreadDispatcher->Dispose();
}

}  // namespace sdk
