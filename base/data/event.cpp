/*
 * Keeps the handlers of events in lists that are never changed once published. Adding or removing
 * one builds a new list under a spin lock and swaps it in, so whoever got the old one from list()
 * can walk it without the lock.
 */
#include "base/data/event.h"

#include <thread>
#include <utility>

namespace base {

void SpinLock::lock() {
  for (int spins = 0; isHeld_.exchange(true, std::memory_order_acquire);) {
    // Waits by reading only, as repeated exchanges would keep taking the cache line from the other
    // cores. After 64 rounds it lets other threads run.
    while (isHeld_.load(std::memory_order_relaxed)) {
      if (++spins > 64) std::this_thread::yield();
    }
  }
}

namespace detail {

std::shared_ptr<const EventCore::List> EventCore::list() const {
  std::lock_guard guard(lock_);
  return list_;
}

void EventCore::add(std::shared_ptr<EventEntry> entry) {
  std::shared_ptr<const List> old;  // freed after the lock: a handler's captures may run anything
  std::lock_guard guard(lock_);
  auto next = std::make_shared<List>();
  if (list_) {
    next->reserve(list_->size() + 1);
    *next = *list_;
  }
  next->push_back(std::move(entry));
  count_.store(static_cast<int>(next->size()), std::memory_order_release);
  old = std::exchange(list_, std::move(next));
}

void EventCore::remove(const EventEntry* entry) {
  std::shared_ptr<const List> old;
  {
    std::lock_guard guard(lock_);
    if (!list_) return;
    auto next = std::make_shared<List>();
    next->reserve(list_->size());
    for (const auto& other : *list_) {
      if (other.get() != entry) next->push_back(other);
    }
    count_.store(static_cast<int>(next->size()), std::memory_order_release);
    old = std::exchange(list_, std::move(next));
  }
}

}  // namespace detail

void Subscription::end() {
  if (!entry_) return;
  // Moving the entry out makes a second call do nothing.
  const auto entry = std::move(entry_);
  // Set before the removal, since lists handed out earlier still contain the entry and only this
  // flag shows there that it has ended.
  entry->ended.store(true, std::memory_order_release);
  // Fails to lock if the event is already gone; then there is no list to clean up.
  if (const auto core = core_.lock()) core->remove(entry.get());
  core_.reset();
}

Event<std::exception_ptr>& unseenFaults() {
  // Never deleted, so it can still be used while other static objects are destroyed at exit.
  static auto* event = new Event<std::exception_ptr>;
  return *event;
}

}  // namespace base
