// The saved text and checksum of a city's tiles. A city has hundreds, and an action changes only a few, so `Update`
// renews only the tiles whose object was replaced.
#pragma once

#include <string>
#include <vector>

#include "game/data/observable/observable_dictionary.h"
#include "game/data/save/tile_data.h"

namespace game {

class StoredTiles {
 public:
  void Update(const ObservableDictionary<int32_t, TilePtr>& tiles);
  int32_t Checksum() const { return checksum_; }
  void Serialize(sdk::JsonObject& out) const;

 private:
  struct Part {
    int32_t tileIndex = 0;
    int32_t checksum = 0;
    TilePtr tileData;  // held, so that no later tile can have the same address
    size_t textLength = 0;
  };
  std::vector<Part> parts_;  // in the order of the tiles
  std::string text_;         // each tile begins with a comma
  int32_t checksum_ = 0;
};

}  // namespace game
