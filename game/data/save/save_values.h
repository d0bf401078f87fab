// Converts the plain values of a stored save to fields. Saves may be years old and come from several versions: a number
// may be stored as a text, or an empty map as an empty list.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/data/value.h"
#include "base/text/date.h"
#include "sdk/core/convert.h"
#include "sdk/tasks/logging/log.h"

namespace game {

// "638397650456000000:60": clock ticks and the offset in minutes.
std::string DateText(const base::OffsetDate& date);

struct SaveValues {
  using Dict = const base::Value&;  // a map; anything else reads as an empty one
  using Key = std::string_view;

  static base::OptText ExtractString(Dict dict, Key key);  // throws WrongType for anything but a text or null
  // An unreadable value is logged and gives null.
  static std::optional<int64_t> ExtractLong(Dict dict, Key key);
  static std::optional<int32_t> ExtractInt(Dict dict, Key key);
  static std::optional<bool> ExtractBool(Dict dict, Key key);
  static std::optional<base::OffsetDate> ExtractDateTimeOffset(Dict dict, Key key);
  // The same for fields that once held unix seconds or milliseconds.
  static std::optional<base::OffsetDate> ExtractDateTimeOffset_LegacyWasUnixSeconds(Dict dict, Key key);
  static std::optional<base::OffsetDate> ExtractDateTimeOffset_LegacyWasUnixMilliseconds(Dict dict, Key key);
  // Malformed text throws; a number that is not a date is logged and gives null.
  static std::optional<base::OffsetDate> ObjectToDateTimeOffset(Key key, const base::Value& value);

  // Converts to type T; throws for null if T is a number, and for a list or map if T is a text.
  template <class T>
  static T ChangeType(const base::Value& value);

  // These clear `dest` first. A list instead of a map, or a map instead of a list, counts as empty; other kinds throw.
  template <class Map, class K, class V>
  static void PopulateDictionary(Dict source, Map& dest, Key key, K keyConverter, V valueConverter,
                                 bool ignoreConversionExceptions = false);
  template <class List, class V>
  static void PopulateList(Dict source, List& dest, Key key, V valueConverter, bool ignoreConversionExceptions = false);

 private:
  static const base::Value* collection(Dict source, Key key, base::Kind kind);
  [[noreturn]] static void throwKey(Key key, std::string_view type);
  [[noreturn]] static void throwValue(const base::Value& value, std::string_view type, const std::string& cause);
};

// ---- details ------------------------------------------------------------------------------------------------------

template <class T>
inline constexpr std::string_view kSavedTypeName = "Object";
template <>
inline constexpr std::string_view kSavedTypeName<int32_t> = "Int32";
template <>
inline constexpr std::string_view kSavedTypeName<int64_t> = "Int64";
template <>
inline constexpr std::string_view kSavedTypeName<bool> = "Boolean";
template <>
inline constexpr std::string_view kSavedTypeName<std::string> = "String";
template <>
inline constexpr std::string_view kSavedTypeName<base::OptText> = "String";
template <>
inline constexpr std::string_view kSavedTypeName<base::OffsetDate> = "DateTimeOffset";

template <class T>
T SaveValues::ChangeType(const base::Value& value) {
  if constexpr (std::is_same_v<T, base::OptText>) {
    if (value.isNull()) return std::nullopt;
    if (value.isList() || value.isMap()) throw base::WrongType("A list or map is not a text.");
    return sdk::Convert<std::string>(value);
  } else {
    if (value.isNull()) throw base::WrongType("Null object cannot be converted to a value type.");
    return sdk::Convert<T>(value);
  }
}

template <class Map, class K, class V>
void SaveValues::PopulateDictionary(Dict source, Map& dest, Key key, K keyConverter, V valueConverter,
                                    bool ignoreConversionExceptions) {
  using MapKey = typename Map::key_type;
  using MapValue = typename Map::mapped_type;
  if constexpr (requires { dest.Clear(); })
    dest.Clear();
  else
    dest.clear();
  const base::Value* entries = collection(source, key, base::Kind::Map);
  if (!entries) return;
  for (const auto& [name, value] : entries->asMap()) {
    std::optional<MapKey> mapKey;
    try {
      mapKey = keyConverter(name.view());
    } catch (const base::Error&) {
      if (ignoreConversionExceptions) continue;
      throwKey(name, kSavedTypeName<MapKey>);
    }
    std::optional<MapValue> mapValue;
    try {
      mapValue = valueConverter(value, *mapKey);
    } catch (const base::Error& error) {
      if (ignoreConversionExceptions) continue;
      throwValue(value, kSavedTypeName<MapValue>, error.message());
    }
    if constexpr (requires { dest.Clear(); })
      dest.Add(std::move(*mapKey), std::move(*mapValue));
    else if (!dest.add(std::move(*mapKey), std::move(*mapValue)))
      throw base::BadArgument("An item with the same key has already been added.");
  }
}

template <class List, class V>
void SaveValues::PopulateList(Dict source, List& dest, Key key, V valueConverter, bool ignoreConversionExceptions) {
  using Item = typename List::value_type;
  if constexpr (requires { dest.Clear(); })
    dest.Clear();
  else
    dest.clear();
  const base::Value* items = collection(source, key, base::Kind::List);
  if (!items) return;
  for (const base::Value& value : items->asList()) {
    std::optional<Item> item;
    try {
      item = valueConverter(value);
    } catch (const base::Error& error) {
      if (ignoreConversionExceptions) continue;
      throwValue(value, kSavedTypeName<Item>, error.message());
    }
    if constexpr (requires { dest.Clear(); })
      dest.Add(std::move(*item));
    else
      dest.push_back(std::move(*item));
  }
}

}  // namespace game
