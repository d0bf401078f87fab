// Every object is on one of 32 layers; cameras draw the layers in their mask.
#pragma once

#include <string_view>

namespace engine {

struct Layer {
  static constexpr int Board = 0, Interface = 5;
  static constexpr int InputBlocker = 6;  // panels that keep touches from what is behind them
  static constexpr int Overlay = 17;      // tiles of the board that the current tool can change, and effects
  static constexpr int Held = 18;         // a building that the player is moving
};

int findLayer(std::string_view name);  // -1: no such name

}  // namespace engine
