#pragma once

#include <cstdint>
#include <vector>

namespace game {

// Reads a table of random numbers in a ring, starting at a place given by the seed, so that a tile makes the same
// choices on every run.
class GameboardRandom {
 public:
  // The table must outlive this and must not be empty.
  GameboardRandom(int32_t seed, const std::vector<int32_t>& table)
      : index_(seed < 0 ? 0u - static_cast<uint32_t>(seed) : static_cast<uint32_t>(seed)), data_(&table) {}

  int32_t Next() { return (*data_)[index_++ % data_->size()]; }
  int32_t Next(int32_t range) { return Next() % range; }  // 0 to range - 1
  size_t Index(size_t count) { return static_cast<size_t>(Next(static_cast<int32_t>(count))); }

 private:
  uint32_t index_;
  const std::vector<int32_t>* data_;
};

}  // namespace game
