#include "engine/draw/light.h"

#include "engine/draw/frame.h"

namespace engine {

ValueBlock& globalValues() {
  static ValueBlock values = [] {
    ValueBlock made;
    setEveningLight(made);
    return made;
  }();
  return values;
}

}  // namespace engine
