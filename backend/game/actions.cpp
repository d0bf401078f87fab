/*
 * Unpacks a device's action anew at each access, so only the one in use need exist as an object.
 */
#include "backend/game/actions.h"

#include "game/data/wire/generated_serializer.h"

namespace backend {

game::TransactionPtr Actions::operator[](size_t index) const {
  if (index < ready_.size()) return ready_[index];
  // `at` throws for an index past the end.
  const std::vector<uint8_t>& bytes = packed_.at(index - ready_.size());
  size_t partsLeft = 100'000;
  return game::GeneratedSerializer::Deserialize<game::Transaction>(
      {reinterpret_cast<const char*>(bytes.data()), bytes.size()}, &partsLeft);
}

}  // namespace backend
