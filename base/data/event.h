// Handlers are called synchronously on the raising thread, in order of subscription, over the list as it was when the
// raise began: one added meanwhile is not called, one removed meanwhile still is. Ending a Subscription is stricter:
// its handler is never called again, not even by the running raise. Handlers may destroy the event.
#pragma once

#include <atomic>
#include <exception>
#include <functional>
#include <memory>
#include <mutex>
#include <typeinfo>
#include <vector>

namespace base {

// Held for a few instructions only; std::mutex would double the size of every event that has handlers.
class SpinLock {
 public:
  void lock();
  void unlock() { isHeld_.store(false, std::memory_order_release); }

 private:
  std::atomic<bool> isHeld_{false};
};

namespace detail {

struct EventEntry {
  virtual ~EventEntry() = default;
  std::atomic<bool> ended{false};
};

// The handler list of one event, made with the first subscription. Lists are never changed, only replaced.
class EventCore {
 public:
  using List = std::vector<std::shared_ptr<EventEntry>>;
  std::shared_ptr<const List> list() const;
  void add(std::shared_ptr<EventEntry> entry);
  void remove(const EventEntry* entry);
  bool empty() const { return count_.load(std::memory_order_acquire) == 0; }

  // Removes the last entry for which `matches` returns true.
  template <class F>
  void removeLast(F&& matches) {
    const auto entries = list();
    for (size_t i = entries ? entries->size() : 0; i-- > 0;) {
      if (!(*entries)[i]->ended && matches(*(*entries)[i])) return remove((*entries)[i].get());
    }
  }

 private:
  mutable SpinLock lock_;
  std::shared_ptr<const List> list_;
  std::atomic<int> count_{0};
};

}  // namespace detail

class [[nodiscard]] Subscription {
 public:
  Subscription() = default;
  Subscription(std::weak_ptr<detail::EventCore> core, std::shared_ptr<detail::EventEntry> entry)
      : core_(std::move(core)), entry_(std::move(entry)) {}
  Subscription(Subscription&&) noexcept = default;
  Subscription& operator=(Subscription&& other) noexcept {
    if (this != &other) {
      end();
      core_ = std::move(other.core_);
      entry_ = std::move(other.entry_);
    }
    return *this;
  }
  ~Subscription() { end(); }

  void end();
  explicit operator bool() const { return entry_ != nullptr; }
  bool live() const { return entry_ && !core_.expired(); }  // the event still exists

 private:
  std::weak_ptr<detail::EventCore> core_;
  std::shared_ptr<detail::EventEntry> entry_;
};

// Several subscriptions that end together.
class Subscriptions {
 public:
  Subscriptions& operator+=(Subscription subscription) {
    subscriptions_.push_back(std::move(subscription));
    return *this;
  }
  void end() { subscriptions_.clear(); }
  bool empty() const { return subscriptions_.empty(); }

 private:
  std::vector<Subscription> subscriptions_;
};

// An object and one of its functions: comparable, so it can be removed again without a token.
template <class... A>
struct Handler {
  void* object = nullptr;
  void (*call)(void* object, A... args) = nullptr;
  friend bool operator==(const Handler&, const Handler&) = default;
};

template <auto Method, class... A, class T>
Handler<A...> handler(T* object) {
  return {object, [](void* target, A... args) { (static_cast<T*>(target)->*Method)(std::forward<A>(args)...); }};
}

template <class... A>
class Event {
 public:
  Event() = default;
  // Handlers belong to one event: a copy starts without any, and an assignment keeps its own.
  Event(const Event&) {}
  Event& operator=(const Event&) { return *this; }
  ~Event() { delete core_.load(std::memory_order_acquire); }

  Subscription on(std::function<void(A...)> call) {
    auto entry = std::make_shared<Entry>();
    entry->call = std::move(call);
    auto& core = ensureCore();
    core->add(entry);
    return Subscription(core, std::move(entry));
  }

  // For objects that outlive every raise.
  void add(Handler<A...> handler) {
    auto entry = std::make_shared<Entry>();
    entry->handler = handler;
    entry->call = [handler](A... args) { handler.call(handler.object, std::forward<A>(args)...); };
    ensureCore()->add(std::move(entry));
  }
  // Removes the last equal handler, if there is one.
  void remove(const Handler<A...>& handler) {
    if (auto* core = core_.load(std::memory_order_acquire)) {
      (*core)->removeLast([&](const detail::EventEntry& entry) {
        return handler.call && static_cast<const Entry&>(entry).handler == handler;
      });
    }
  }

  // The first exception ends the raise and reaches the caller.
  void raise(A... args) const {
    const auto list = handlers();
    if (!list) return;
    for (const auto& entry : *list) {
      if (!entry->ended.load(std::memory_order_acquire)) static_cast<Entry&>(*entry).call(args...);
    }
  }

  // Guards each handler: `fault` gets what was thrown and the handler's type, and the remaining handlers still run.
  using Fault = std::function<void(std::exception_ptr, const std::type_info& handler)>;
  void raiseGuarded(const Fault& fault, A... args) const {
    const auto list = handlers();
    if (!list) return;
    for (const auto& entry : *list) {
      if (entry->ended.load(std::memory_order_acquire)) continue;
      try {
        static_cast<Entry&>(*entry).call(args...);
      } catch (...) {
        if (fault) fault(std::current_exception(), static_cast<Entry&>(*entry).call.target_type());
      }
    }
  }

  // If true, nothing listens: callers can skip building the arguments.
  bool empty() const {
    auto* core = core_.load(std::memory_order_acquire);
    return !core || (*core)->empty();
  }

 private:
  struct Entry final : detail::EventEntry {
    std::function<void(A...)> call;
    Handler<A...> handler;
  };
  using Core = std::shared_ptr<detail::EventCore>;

  std::shared_ptr<const detail::EventCore::List> handlers() const {
    auto* core = core_.load(std::memory_order_acquire);
    return core && !(*core)->empty() ? (*core)->list() : nullptr;
  }

  Core& ensureCore() {
    auto* core = core_.load(std::memory_order_acquire);
    if (!core) {
      auto* newCore = new Core(std::make_shared<detail::EventCore>());
      if (core_.compare_exchange_strong(core, newCore)) return *newCore;
      delete newCore;  // another thread created it first
    }
    return *core;
  }

  std::atomic<Core*> core_{nullptr};
};

// Exceptions that no caller can receive: a fault never read before its last task reference went, or one thrown while
// releasing a hold or in a task's completion. Raised on the thread where that happens.
Event<std::exception_ptr>& unseenFaults();

}  // namespace base
