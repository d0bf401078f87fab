// Marks a player's account in his save, by which his device learns of it: 1 it rests, 2 it will be deleted, 3 it is.
#pragma once

#include <cstdint>
#include <string>

namespace backend {

struct DataProtection {
  virtual ~DataProtection() = default;
  virtual void Mark(const std::string& player, int32_t state) = 0;
};

}  // namespace backend
