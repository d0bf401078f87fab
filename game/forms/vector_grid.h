// A grid of objects addressed by integer coordinates, with empty cells.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "base/error/error.h"

namespace game {

struct Vector2Int32 {
  int32_t X = 0;
  int32_t Y = 0;

  // Only declared here, as the type is still incomplete inside its own definition; the value
  // follows below the struct.
  static const Vector2Int32 Zero;
  // Computed in 32 bits, so the result fits as long as both coordinates lie between -32767 and
  // 32767.
  int32_t GetLengthSquared() const { return X * X + Y * Y; }
  std::string ToString() const { return std::to_string(X) + ", " + std::to_string(Y); }

  friend Vector2Int32 operator+(Vector2Int32 a, Vector2Int32 b) { return {a.X + b.X, a.Y + b.Y}; }
  friend Vector2Int32 operator-(Vector2Int32 a, Vector2Int32 b) { return {a.X - b.X, a.Y - b.Y}; }
  friend bool operator==(Vector2Int32 a, Vector2Int32 b) = default;
};
inline constexpr Vector2Int32 Vector2Int32::Zero{};

// P is any kind of pointer; null marks an empty cell.
template <class P>
class VectorAddressableArray {
 public:
  // Center is half of each size, rounded up: 5 by 4 gives (3, 2). The sizes are widened before
  // they are multiplied, so the product is not limited to 32 bits, and all cells start as null.
  VectorAddressableArray(int32_t width, int32_t height, bool returnDefaultIfOutOfBounds = false)
      : Width(width),
        Height(height),
        Center{(width + 1) / 2, (height + 1) / 2},
        emptyOutside_(returnDefaultIfOutOfBounds),
        places_(size_t(width) * size_t(height)) {}

  const int32_t Width, Height;
  const Vector2Int32 Center;

  bool IsInBounds(Vector2Int32 at) const { return at.X >= 0 && at.X < Width && at.Y >= 0 && at.Y < Height; }

  // With returnDefaultIfOutOfBounds, a position outside gives null, just like an empty cell;
  // without it, place throws.
  P get(Vector2Int32 at) const {
    if (emptyOutside_ && !IsInBounds(at)) return P();
    return places_[place(at)];
  }
  // Throws outside the grid whatever the flag says, as the flag only affects reading.
  void set(Vector2Int32 at, P element) { places_[place(at)] = std::move(element); }

  // In row order.
  std::vector<Vector2Int32> GetPositions() const {
    std::vector<Vector2Int32> all;
    all.reserve(places_.size());
    for (int32_t y = 0; y < Height; ++y)
      for (int32_t x = 0; x < Width; ++x) all.push_back({x, y});
    return all;
  }
  // Skips empty cells, so the result can be shorter than GetPositions and their indexes need not
  // match.
  std::vector<P> GetElements() const {
    std::vector<P> all;
    for (const P& element : places_)
      if (element) all.push_back(element);
    return all;
  }
  std::string ToString() const {
    std::string text;
    for (Vector2Int32 at : GetPositions()) {
      const P& element = places_[place(at)];
      text += element ? element->ToString() : "null";
      // The last column ends its row with a line break, so each row is one line of text.
      text += at.X + 1 == Width ? "\n" : ", ";
    }
    return text;
  }

 private:
  size_t place(Vector2Int32 at) const {
    if (!IsInBounds(at)) throw base::OutOfRange("Index was outside the bounds of the array.");
    // Rows are stored one after another: at width 5, (2, 3) is element 3 * 5 + 2 = 17.
    return size_t(at.Y) * size_t(Width) + size_t(at.X);
  }

  bool emptyOutside_;
  std::vector<P> places_;
};

}  // namespace game

template <>
struct std::hash<game::Vector2Int32> {
  size_t operator()(game::Vector2Int32 at) const {
    // Puts X in the upper 32 bits and Y in the lower. Y is made unsigned first, since a negative
    // one would otherwise extend its sign over X: -1 must become 0xFFFFFFFF.
    return std::hash<uint64_t>()(uint64_t{static_cast<uint32_t>(at.X)} << 32 | static_cast<uint32_t>(at.Y));
  }
};
