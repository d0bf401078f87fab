/*
 * Keeps the JSON text and the checksum of all tiles joined, and patches only the pieces of
 * replaced tiles. Update must run before Checksum and Serialize, or they give the former state.
 */
#include "game/data/save/stored_tiles.h"

#include "game/data/save/checksum.h"
#include "sdk/core/json.h"

namespace game {

void StoredTiles::Update(const ObservableDictionary<int32_t, TilePtr>& tiles) {
  const auto count = static_cast<size_t>(tiles.Count());
  // Parts are matched by position, so another count discards them and every tile is written anew.
  if (parts_.size() != count) *this = {};
  parts_.resize(count);
  size_t place = 0, textStart = 0;
  for (const auto& [tileIndex, tileData] : tiles) {
    Part& part = parts_[place++];
    // This compares pointers: a tile changed in place goes unnoticed.
    if (part.tileIndex != tileIndex || part.tileData != tileData) {
      std::string text;
      int32_t checksum = 0;
      if (!tileData->IsEmptyPlot()) {  // these are not stored, as they are created on loading
        text = ",\"" + std::to_string(tileIndex) + "\":" + sdk::Json::Serialize(*tileData);
        checksum = ChecksumHelper::PairChecksum(tileIndex, tileData, nullptr);
      }
      text_.replace(textStart, part.textLength, text);
      // With a total of 100, a tile going from 30 to 45 gives 115.
      checksum_ += checksum - part.checksum;
      part = {tileIndex, checksum, tileData, text.size()};
    }
    textStart += part.textLength;
  }
}

void StoredTiles::Serialize(sdk::JsonObject& out) const {
  // Drops the comma before the first tile.
  if (!text_.empty()) out.Members(std::string_view(text_).substr(1));
}

}  // namespace game
