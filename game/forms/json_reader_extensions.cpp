/*
 * Builds narrower readers on JsonStringReader's 64-bit one, passing null on as nullopt.
 */
#include "game/forms/json_reader_extensions.h"

namespace game::lightweight_json {

std::optional<int32_t> ReadInt32(JsonStringReader& reader) {
  const auto wide = reader.ReadInt64();
  if (!wide) return std::nullopt;
  // The cast wraps values that don't fit: 2147483648 comes back as -2147483648, so the comparison
  // fails.
  if (*wide != static_cast<int32_t>(*wide))
    throw base::Overflow("Value was either too large or too small for an Int32.");
  return static_cast<int32_t>(*wide);
}

std::optional<base::OffsetDate> ReadUnixSeconds(JsonStringReader& reader) {
  const auto seconds = reader.ReadInt64();
  if (!seconds) return std::nullopt;
  return base::OffsetDate::fromUnixSeconds(*seconds);
}

void ReadArrayOfInt32s(JsonStringReader& reader, std::vector<int32_t>& list) {
  list.clear();
  // ReadInt32 consumes the element; a null array leaves the list empty.
  for ([[maybe_unused]] const Token element : reader.ReadArray(true)) list.push_back(ReadInt32(reader).value_or(0));
}

}  // namespace game::lightweight_json
