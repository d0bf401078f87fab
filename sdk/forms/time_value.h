#pragma once

#include "engine/scene/frame_time.h"

namespace sdk {

// A value that remembers when it last changed, in game time, and what it was before.
template <class T>
class TimeValue {
 public:
  TimeValue() { Reset(T()); }

  void Set(const T& value) {
    if (value == value_) return;
    previousAge_ = GetAge();
    previousValue_ = value_;
    value_ = value;
    time_ = now();
  }
  void Reset(const T& value) {
    previousValue_ = T();
    value_ = value;
    previousAge_ = 0;
    time_ = now();
  }
  const T& Get() const { return value_; }
  float GetAge() const { return now() - time_; }
  float GetAgeAtValue(const T& value) const { return value_ == value ? GetAge() : 0; }
  const T& GetPrevious() const { return previousValue_; }
  float GetPreviousAge() const { return previousAge_; }

 private:
  static float now() { return static_cast<float>(engine::frameTime().now); }
  T value_, previousValue_;
  float time_ = 0, previousAge_ = 0;
};

}  // namespace sdk
