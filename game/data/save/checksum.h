// The checksums by which device and server notice that their copies of a save differ. Both calculate them field by
// field, so every rule here is part of the protocol, even the odd ones.
#pragma once

#include <concepts>
#include <memory>
#include <optional>
#include <string_view>
#include <type_traits>

#include "game/data/records/tile_coordinates.h"
#include "game/data/save/operation_log.h"
#include "game/data/save/player_blob.h"

namespace game {

// Used by reference alone here, so a declaration is enough and its header is included just in the
// .cpp file.
class TimeBasedInt64;

// Has no state: overload resolution picks the rule for a value, and the templates below apply
// these rules again to the contents of observables, pointers and containers. A new type inside any
// of them needs an overload here.
struct ChecksumHelper {
  using Log = OperationLog*;  // null: only the sum; otherwise each term is logged

  static int32_t RotateLeft(int32_t value, int32_t count);
  static int32_t Fold(int64_t value);

  static int32_t GetChecksum(bool value, std::string_view field, Log log);
  static int32_t GetChecksum(int32_t value, std::string_view field, Log log);
  static int32_t GetChecksum(int64_t value, std::string_view field, Log log);
  static int32_t GetChecksum(const std::string& value, std::string_view field, Log log);
  static int32_t GetChecksum(const base::OptText& value, std::string_view field, Log log);
  static int32_t GetChecksum(const base::OffsetDate& value, std::string_view field, Log log);
  static int32_t GetChecksum(const std::optional<base::OffsetDate>& value, std::string_view field, Log log);
  static int32_t GetChecksum(const TileCoordinates& value, std::string_view field, Log log);
  static int32_t GetChecksum(const TimeBasedInt64& value, std::string_view field, Log log);
  // Floating-point arguments match these overloads exactly and fail to compile, so none can slip
  // into a sum by conversion to an integer.
  static int32_t GetChecksum(float, std::string_view, Log) = delete;
  static int32_t GetChecksum(double, std::string_view, Log) = delete;

  static int32_t GetChecksum(const TileData& value, std::string_view field, Log log);
  static int32_t GetChecksum(const TileVisit& value, std::string_view field, Log log);
  static int32_t GetChecksum(const TapToCollectData& value, std::string_view field, Log log);
  static int32_t GetChecksum(const CitizenData& value, std::string_view field, Log log);
  static int32_t GetChecksum(const CitizenActionData& value, std::string_view field, Log log);
  static int32_t GetChecksum(const DailyTaskData& value, std::string_view field, Log log);
  static int32_t GetChecksum(const CityData& value, std::string_view field, Log log);
  static int32_t GetChecksum(const AppRatingData& value, std::string_view field, Log log);
  static int32_t GetChecksum(const SessionInfo& value, std::string_view field, Log log);

  template <class T>
  static int32_t GetChecksum(const Observable<T>& value, std::string_view field, Log log) {
    // With a log, the value writes its own line and the total follows under the same field name;
    // the sum stays the same.
    const int32_t sum = GetChecksum(value.Value(), field, log);
    logTotal(field, sum, log);
    return sum;
  }
  template <class T>
  static int32_t GetChecksum(const std::shared_ptr<T>& value, std::string_view field, Log log) {
    // A null pointer counts as 0 and writes no line.
    return value ? GetChecksum(*value, field, log) : 0;
  }

  // The order matters for lists, but not for sets and maps.
  template <class T>
  requires requires(const T& items) { items.begin(); }
  // A std::string has begin() too, but its non-template overload is preferred. A string_view would
  // end up here and be summed character by character, so pass texts as std::string.
  static int32_t GetChecksum(const T& items, std::string_view field, Log log) {
    int32_t sum = 0;
    // Maps are tested for first, since one with integer keys and a subscript operator could pass
    // for a list.
    if constexpr (requires { typename T::mapped_type; }) {
      for (const auto& [key, value] : items) sum += PairChecksum(key, value, log);
    } else if constexpr (requires { items[0]; }) {
      // Doubling the sum before each item makes positions count: item sums 1, 2, 3 give 1, 4, 11,
      // but 3, 2, 1 give 3, 8, 17. The cast to unsigned lets the top bit drop out.
      for (const auto& item : items)
        sum = static_cast<int32_t>(static_cast<uint32_t>(sum) << 1) + GetChecksum(item, "Item", log);
    } else {
      for (const auto& item : items) sum += GetChecksum(item, "Value", log);
    }
    logTotal(field, sum, log);
    return sum;
  }
  // Rotating the value's sum by the low five bits of the key's sum ties the value to its key. With
  // key 33 and value 3, the rotation is by 1, so 3 becomes 6, and 33 ^ 6 is 39. A null value
  // leaves the key's sum alone.
  template <class K, class V>
  static int32_t PairChecksum(const K& key, const V& value, Log log) {
    const int32_t keySum = GetChecksum(key, "Key", log);
    const int32_t sum = keySum ^ RotateLeft(GetChecksum(value, "Value", log), keySum & 31);
    if (log)
      log->AppendLineFormat(sdk::LogLevel::Info, "Checksum: KVP({0}, {1}): {2}", textOf(key), textOf(value), sum);
    return sum;
  }

 private:
  // Describes a key or value for the pair's log line and has no effect on the sum. A type that is
  // neither text nor has a fitting toText shows up by its type name.
  template <class T>
  static std::string textOf(const T& value) {
    using base::toText;
    if constexpr (std::is_convertible_v<const T&, std::string_view>)
      return std::string(value);
    else if constexpr (requires {
                         { toText(value) } -> std::convertible_to<std::string>;
                       })
      return toText(value);
    else
      return std::string(base::typeOf<T>().shortName());
  }
  static void logTotal(std::string_view field, int32_t sum, Log log);
};

}  // namespace game
