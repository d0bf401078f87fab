// Every object is on one of 32 layers; cameras draw the layers in their mask.
#pragma once

#include <string_view>

namespace engine {

struct Layer {
  static constexpr int Board = 0, Interface = 5, InputBlocker = 6, Held = 18, Overlay = 17;
};

int findLayer(std::string_view name);  // -1: no such name

}  // namespace engine
