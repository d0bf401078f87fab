// For benchmarks of JSON: the tiles of a grown city, and how RapidJSON reads and writes a save.
#pragma once

#include <rapidjson/document.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <string>

#include "base/data/json.h"
#include "benchmarks/bench.h"

namespace bench {

// Supplies the test data and the RapidJSON side for benchmarks of JSON. The tiles mix strings,
// whole numbers, fractions, booleans and null, so that a save exercises each kind of value. Tile
// 7, for example, is a house with Rotation 3, Population 7, Bonus true and Happiness 1.75; every
// third tile, from 0 on, is a road.
inline base::ValueMap savedTiles(int count) {
  using base::Value;
  base::ValueMap tiles;
  for (int i = 0; i < count; ++i) {
    tiles.set(std::to_string(32000 + i), Value::map({{"ProtoId", i % 3 ? "BuildingHomeBasic_0" : "BuildingRoad"},
                                                     {"Rotation", i % 4},
                                                     {"ConstructionTime", "638397650456000000:0"},
                                                     {"Population", i % 9},
                                                     {"Bonus", i % 7 == 0},
                                                     {"Happiness", i * 0.25},
                                                     {"Owner", nullptr}}));
  }
  return tiles;
}

inline rapidjson::Document readByRapidJson(const std::string& text) {
  rapidjson::Document document;
  // Parses from a constant text, so RapidJSON copies the strings and the text can be read again.
  document.Parse(text.data(), text.size());
  keep(document);
  return document;
}

inline void writeByRapidJson(const rapidjson::Document& document) {
  // A new buffer for each call, so its growth is part of the measured time.
  rapidjson::StringBuffer buffer;
  rapidjson::Writer<rapidjson::StringBuffer> writer(buffer);
  document.Accept(writer);
  keep(buffer);
}

}  // namespace bench
