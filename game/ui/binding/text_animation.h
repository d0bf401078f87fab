#pragma once

#include <string>

namespace engine {
class Label;
}

namespace game {

// A component that changes the text of its label with a motion.
class ITextAnimation {
 public:
  virtual ~ITextAnimation() = default;
  virtual void Write(engine::Label& label, const std::string& text) = 0;
};

}  // namespace game
