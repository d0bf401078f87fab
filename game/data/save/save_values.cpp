/*
 * Reads typed values from the parsed JSON of a save and writes dates as text. An absent member
 * gives null, and a number or bool that cannot be converted is logged and gives null too, whereas
 * malformed date text throws. Plain values go through extract, and dates through extractOldDate,
 * which accepts both the text form and an older bare number. The templates in the header find
 * their map or list with collection and report a bad entry with throwKey or throwValue.
 */
#include "game/data/save/save_values.h"

#include "base/text/number.h"
#include "sdk/core/convert.h"

namespace game {

// Serves only as the type argument of the log, so a declaration is enough.
class PlayerBlob;

namespace {

using base::OffsetDate;
using base::Value;
using Log = sdk::Log<PlayerBlob>;

// Call this only inside a catch block, since std::current_exception() is null elsewhere. It logs
// the kind of the value, not its content.
void logFailure(std::string_view key, const Value& value, std::string_view type) {
  Log::Error(std::current_exception(), "Failed to convert dictionary key \"{0}\" ({1}) to {2}", key,
             base::kindName(value.kind()), type);
}

template <class T>
std::optional<T> extract(const Value& dict, std::string_view key) {
  const Value* value = dict.find(key);
  if (!value) return std::nullopt;
  try {
    return sdk::Convert<T>(*value);
  } catch (const base::Error&) {
    logFailure(key, *value, kSavedTypeName<T>);
    return std::nullopt;
  }
}

// Reads the form that DateText writes. In "638397650456000000:60" the colon moves the first number
// to `ticks`, and the 60 left at the end becomes the offset. An empty text gives 0 for both.
OffsetDate parsed(std::string_view text) {
  uint64_t number = 0;  // overflow wraps, as in the versions that wrote these texts
  int64_t ticks = 0;
  int sign = 1;
  for (const char c : text) {
    if (c >= '0' && c <= '9') {
      number = number * 10 + static_cast<uint64_t>(c - '0');
    } else if (c == '-' && number == 0) {
      // A minus is accepted only while the number is still 0, so "-5:-60" is read but "12-3"
      // throws.
      sign = -sign;
    } else if (c == ':') {
      ticks = sign * static_cast<int64_t>(number);
      number = 0;
      sign = 1;
    } else {
      throw base::WrongType("String is not in the correct format to be parsed as a DateTimeOffset");
    }
  }
  return OffsetDate::of(ticks, sign * static_cast<int32_t>(number));
}

// Text is parsed outside the try, so its errors reach the caller, while a failed number is only
// logged. `fromNumber` settles which unit a bare number has.
template <class F>
std::optional<OffsetDate> extractOldDate(std::string_view key, const Value& value, F&& fromNumber) {
  if (value.isText()) return parsed(value.asText());
  try {
    return fromNumber(sdk::Convert<int64_t>(value));
  } catch (const base::Error&) {
    logFailure(key, value, "DateTimeOffset");
    return std::nullopt;
  }
}

}  // namespace

std::string DateText(const OffsetDate& date) { return std::to_string(date.ticks) + ":" + std::to_string(date.offset); }

base::OptText SaveValues::ExtractString(Dict dict, Key key) {
  const Value* value = dict.find(key);
  if (!value || value->isNull()) return std::nullopt;
  return std::string(value->asText());
}

std::optional<int64_t> SaveValues::ExtractLong(Dict dict, Key key) { return extract<int64_t>(dict, key); }
std::optional<int32_t> SaveValues::ExtractInt(Dict dict, Key key) { return extract<int32_t>(dict, key); }
std::optional<bool> SaveValues::ExtractBool(Dict dict, Key key) { return extract<bool>(dict, key); }

std::optional<OffsetDate> SaveValues::ObjectToDateTimeOffset(Key key, const Value& value) {
  if (value.isNull()) return std::nullopt;
  // A bare number in these fields is a count of ticks without an offset.
  return extractOldDate(key, value, [](int64_t ticks) { return OffsetDate::of(ticks, 0); });
}

std::optional<OffsetDate> SaveValues::ExtractDateTimeOffset(Dict dict, Key key) {
  const Value* value = dict.find(key);
  return value ? ObjectToDateTimeOffset(key, *value) : std::nullopt;
}

// Only bare numbers are taken as seconds, such as 1700000000; a text still holds ticks and an
// offset.
std::optional<OffsetDate> SaveValues::ExtractDateTimeOffset_LegacyWasUnixSeconds(Dict dict, Key key) {
  const Value* value = dict.find(key);
  if (!value || value->isNull()) return std::nullopt;
  return extractOldDate(key, *value, OffsetDate::fromUnixSeconds);
}

std::optional<OffsetDate> SaveValues::ExtractDateTimeOffset_LegacyWasUnixMilliseconds(Dict dict, Key key) {
  const Value* value = dict.find(key);
  return value ? extractOldDate(key, *value, OffsetDate::fromUnixMilliseconds) : std::nullopt;
}

// Null tells the templates to leave the cleared destination empty. A stored [] where a map is
// wanted ends that way, while a number or text throws.
const Value* SaveValues::collection(Dict source, Key key, base::Kind kind) {
  const Value* value = source.find(key);
  if (!value || value->isNull()) return nullptr;
  if (value->kind() == kind) return value;
  if (value->isMap() || value->isList()) return nullptr;
  throw base::WrongType("Could not cast " + std::string(key) + " value to " +
                        (kind == base::Kind::Map ? "Dictionary<string,object>" : "List<object>") + ". It is of type " +
                        std::string(base::kindName(value->kind())));
}

void SaveValues::throwKey(Key key, std::string_view type) {
  throw base::WrongType("Could not convert " + std::string(key) + " to a " + std::string(type));
}

void SaveValues::throwValue(const Value& value, std::string_view type, const std::string& cause) {
  // Only texts, numbers and bools are quoted in the message; for other kinds the name of the kind
  // stands in.
  const bool isPlain = value.isText() || value.isNumber() || value.kind() == base::Kind::Bool;
  const std::string valueText = isPlain ? sdk::Convert<std::string>(value) : std::string(base::kindName(value.kind()));
  throw base::WrongType("Could not convert " + valueText + " to a " + std::string(type) + ": " + cause);
}

}  // namespace game
