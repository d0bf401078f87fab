// A handler may destroy the object that raised the event. Code that continues after a raise checks with this first.
#pragma once

#include <utility>

namespace game {

class Survival {
 public:
  Survival() = default;
  Survival(const Survival&) {}
  Survival& operator=(const Survival&) { return *this; }
  ~Survival() {
    if (watch_) watch_->isGone_ = true;
  }

  class Watch {
   public:
    explicit Watch(const Survival& owner) : owner_(owner), outer_(std::exchange(owner.watch_, this)) {}
    Watch(const Watch&) = delete;
    ~Watch() {
      if (!isGone_) {
        owner_.watch_ = outer_;
      } else if (outer_) {
        outer_->isGone_ = true;
      }
    }
    bool IsGone() const { return isGone_; }

   private:
    friend Survival;
    const Survival& owner_;
    Watch* outer_;
    bool isGone_ = false;
  };

 private:
  mutable Watch* watch_ = nullptr;
};

}  // namespace game
