// A static that empties when a run of the game ends. The game can restart inside its process, so every process-wide
// table of objects or ids must be one of these, except for lists whose objects remove themselves. Facts of the process
// itself may stay plain statics, and so may events, as each subscription ends with its owner.
#pragma once

#include <functional>
#include <memory>
#include <mutex>

namespace base {

// Empties every PerRun, most recently used first.
void endRun();

namespace detail {
void atEndOfRun(std::function<void()> clear);
}

template <class T>
class PerRun {
 public:
  constexpr PerRun() = default;
  PerRun(const PerRun&) = delete;

  T& operator*() {
    std::lock_guard guard(lock_);
    if (!value_) {
      value_ = std::make_unique<T>();
      detail::atEndOfRun([this] {
        std::unique_ptr<T> old;
        std::lock_guard guard(lock_);
        old = std::move(value_);
      });
    }
    return *value_;
  }
  T* operator->() { return &**this; }

 private:
  std::mutex lock_;
  std::unique_ptr<T> value_;
};

}  // namespace base
