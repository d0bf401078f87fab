// A move-only handle for everything that is counted: a lock on the camera, a scrim, paused banking. It releases once,
// at the latest when it is destroyed; it owns its counter and so may outlive the system it came from.
#pragma once

#include <functional>
#include <memory>
#include <utility>

namespace base {

class [[nodiscard]] Hold {
 public:
  Hold() = default;
  explicit Hold(std::function<void()> release) : release_(std::move(release)) {}
  Hold(Hold&& other) noexcept : release_(std::exchange(other.release_, nullptr)) {}
  Hold& operator=(Hold&& other) noexcept {
    if (this != &other) {
      release();
      release_ = std::exchange(other.release_, nullptr);
    }
    return *this;
  }
  ~Hold() { release(); }

  void release();  // exceptions go to `unseenFaults`
  explicit operator bool() const { return static_cast<bool>(release_); }

 private:
  std::function<void()> release_;
};

// Counts holds and reports when the first is taken and the last released. One thread only.
class HoldCounter {
 public:
  explicit HoldCounter(std::function<void(bool isHeld)> onChange = {}) : state_(std::make_shared<State>()) {
    state_->onChange = std::move(onChange);
  }
  ~HoldCounter() { state_->onChange = nullptr; }
  HoldCounter(const HoldCounter&) = delete;
  HoldCounter& operator=(const HoldCounter&) = delete;

  Hold take();
  int count() const { return state_->count; }
  bool held() const { return state_->count > 0; }

 private:
  struct State {
    int count = 0;
    std::function<void(bool)> onChange;
  };
  std::shared_ptr<State> state_;
};

}  // namespace base
