#pragma once

#include <string>

namespace engine {
class Label;
}

namespace game {

// A component that changes the words of its label with a motion.
class ITextAnimation {
 public:
  virtual ~ITextAnimation() = default;
  virtual void Write(engine::Label& label, const std::string& words) = 0;
};

}  // namespace game
