// Readers for common types of members.
#pragma once

#include <vector>

#include "base/text/date.h"
#include "game/forms/json_string_reader.h"

namespace game::lightweight_json {

// Throws Overflow outside the range.
std::optional<int32_t> ReadInt32(JsonStringReader& reader);
std::optional<base::OffsetDate> ReadUnixSeconds(JsonStringReader& reader);
// Null elements become 0.
void ReadArrayOfInt32s(JsonStringReader& reader, std::vector<int32_t>& list);

// Throws BadArgument for null and for unknown names.
template <base::Named E>
E ReadStringAsEnum(JsonStringReader& reader) {
  const base::OptText name = reader.ReadString();
  const auto value = name ? base::parseName<E>(*name) : std::nullopt;
  if (!value) throw base::BadArgument("Requested value '" + name.value_or("") + "' was not found.");
  return *value;
}

// Reads an id whose class validates the text; null is read as an empty text.
template <class Pid>
Pid ReadStringAsPid(JsonStringReader& reader) {
  const base::OptText text = reader.ReadString();
  return Pid(std::string_view(text ? *text : std::string()));
}

using IJsonReader = JsonStringReader;
template <class T>
concept IJsonReaderDeserializable = requires(T& record, IJsonReader& reader) {
  record.Deserialize(reader);
};

// For records that read themselves. Null gives nullopt, and the enclosing loop skips it.
template <IJsonReaderDeserializable T>
std::optional<T> ReadObjectAsClass(JsonStringReader& reader) {
  if (reader.CurrentToken() == Token::Null) return std::nullopt;
  std::optional<T> record(std::in_place);
  record->Deserialize(reader);
  return record;
}

}  // namespace game::lightweight_json

namespace game {
namespace JsonReaderExtensions = lightweight_json;
}
