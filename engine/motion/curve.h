// A value over time, drawn by a designer: cubic pieces between keys. Before the first and after the last key their
// values hold; results are not clamped.
#pragma once

#include <vector>

namespace engine {

class Curve {
 public:
  struct Key {
    float time = 0, value = 0;
    float in = 0, out = 0;  // slopes before and after; infinite: a step
    friend bool operator==(const Key&, const Key&) = default;
  };

  Curve() = default;
  explicit Curve(std::vector<Key> keys);         // sorted by time
  static Curve smooth(std::vector<Key> points);  // a smooth line through the points
  static Curve linear(float from = 0, float to = 1);
  static Curve ease(float from = 0, float to = 1);  // starts and ends at rest

  float at(float time) const;  // 0 without keys
  float lastTime() const { return keys_.empty() ? 0 : keys_.back().time; }
  bool empty() const { return keys_.empty(); }
  const std::vector<Key>& keys() const { return keys_; }
  friend bool operator==(const Curve&, const Curve&) = default;

 private:
  std::vector<Key> keys_;
};

}  // namespace engine
