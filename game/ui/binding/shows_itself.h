#pragma once

namespace game {

// A component that shows and hides its object with a motion.
class IShowsItself {
 public:
  virtual ~IShowsItself() = default;
  virtual void Show(bool on) = 0;
};

}  // namespace game
