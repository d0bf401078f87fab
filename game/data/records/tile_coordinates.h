// Tiles of a city: x runs along the world's x axis, y along its z axis. Saved games and road masks rely on the packed
// index and on the order of the neighbours.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <functional>
#include <string>

#include "game/data/wire/message.h"

namespace game {

struct TileCoordinates {
  static constexpr int32_t bitsPerDimension = 8, maxSize = 256, halfSize = 128, offset = halfSize * maxSize + halfSize;

  enum class RandomType : int32_t { RANDOM, TILE_COORD, WORLD_COORD };  // the seed for a random look

  int32_t x = 0;
  int32_t y = 0;
  int32_t index = offset;  // unique for x and y from -128 to 127

  constexpr TileCoordinates() = default;
  constexpr TileCoordinates(int32_t x, int32_t y) : x(x), y(y), index(Index(x, y)) {}
  constexpr explicit TileCoordinates(int32_t packed)
      : TileCoordinates(packed / maxSize - halfSize, packed % maxSize - halfSize) {}

  // The tile below a point of the board.
  static TileCoordinates At(float x, float z) {
    return {static_cast<int32_t>(std::floor(x)), static_cast<int32_t>(std::floor(z))};
  }
  static constexpr int32_t Index(int32_t x, int32_t y) { return Delta(x, y) + offset; }
  static constexpr int32_t Delta(int32_t dx, int32_t dy) { return dx * maxSize + dy; }
  static constexpr TileCoordinates Min(TileCoordinates a, TileCoordinates b) {
    return {std::min(a.x, b.x), std::min(a.y, b.y)};
  }
  static constexpr TileCoordinates Max(TileCoordinates a, TileCoordinates b) {
    return {std::max(a.x, b.x), std::max(a.y, b.y)};
  }

  float magnitude() const { return static_cast<float>(std::sqrt(double(x) * x + double(y) * y)); }
  float sqrMagnitude() const { return static_cast<float>(x * x + y * y); }
  std::string ToString() const { return std::to_string(x) + "," + std::to_string(y); }

  friend constexpr TileCoordinates operator+(TileCoordinates a, TileCoordinates b) { return {a.x + b.x, a.y + b.y}; }
  friend constexpr TileCoordinates operator-(TileCoordinates a, TileCoordinates b) { return {a.x - b.x, a.y - b.y}; }
  friend constexpr TileCoordinates operator-(TileCoordinates a) { return {-a.x, -a.y}; }
  friend constexpr bool operator==(TileCoordinates a, TileCoordinates b) { return a.x == b.x && a.y == b.y; }

  static const TileCoordinates zero;
  static const std::array<TileCoordinates, 4> CardinalNeighbors, CornerNeighbors;
  static const std::array<TileCoordinates, 8> AllNeighbors;  // cardinal ones first
  // Offsets of the index to the neighbours above, in the same order.
  static constexpr std::array<int32_t, 4> CardinalNeighborIndices{-256, 1, 256, -1};
  static constexpr std::array<int32_t, 4> CornerNeighborIndices{-257, -255, 255, 257};
};

inline constexpr TileCoordinates TileCoordinates::zero{};
inline constexpr std::array<TileCoordinates, 4> TileCoordinates::CardinalNeighbors{{{-1, 0}, {0, 1}, {1, 0}, {0, -1}}};
inline constexpr std::array<TileCoordinates, 4> TileCoordinates::CornerNeighbors{{{-1, -1}, {-1, 1}, {1, -1}, {1, 1}}};
inline constexpr std::array<TileCoordinates, 8> TileCoordinates::AllNeighbors{
    {{-1, 0}, {0, 1}, {1, 0}, {0, -1}, {-1, -1}, {-1, 1}, {1, -1}, {1, 1}}};

inline std::string toText(TileCoordinates tile) { return tile.ToString(); }

// A tile as stored in records.
struct ProtoTileCoordinate {
  int32_t X = 0;
  int32_t Z = 0;

  TileCoordinates ToTileCoordinates() const { return {X, Z}; }
  int32_t GetIndex() const { return TileCoordinates::Index(X, Z); }
  static ProtoTileCoordinate FromTileCoordinates(TileCoordinates tile) { return {tile.x, tile.y}; }
  bool operator==(const ProtoTileCoordinate&) const = default;
};

}  // namespace game

template <>
struct std::hash<game::TileCoordinates> {
  size_t operator()(game::TileCoordinates tile) const { return static_cast<size_t>(tile.index); }
};

CITY_FIELDS(ProtoTileCoordinate);
