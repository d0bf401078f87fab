// JSON from streams, and the single steps of its reader and writer, for callers that put them together themselves.
#pragma once

#include <iosfwd>

#include "sdk/core/json.h"
#include "sdk/core/json_reader.h"
#include "sdk/core/json_writer.h"

namespace sdk::forms {

struct Json : sdk::Json {
  using sdk::Json::Deserialize;
  // Reads the next value and no further; null without a stream.
  static base::Value Deserialize(std::istream* jsonReader);
};

// Positions count bytes from the opening quote.
struct JsonString : sdk::JsonString {
  explicit JsonString(std::string_view s) : JsonString(s, 0, s.size()) {}
  JsonString(std::string_view s, size_t offset, size_t length)
      : sdk::JsonString(s.substr(offset, length)), BaseString(s), Offset(offset) {}
  JsonString(const sdk::JsonString& other) : JsonString(other.Raw()) {}

  std::string_view BaseString;  // the whole text that contains it
  size_t Offset;
  size_t EscapedLength() const { return Raw().size(); }
  int32_t ComputeHash() const { return GetHashCode(); }
  char32_t ReadCharAt(size_t& position) const;  // decodes an escape; moves past the character
  static int32_t ParseHexDigit(char digit);     // -1 for anything else
};

class JsonReader : public sdk::JsonReader {
 public:
  explicit JsonReader(std::string_view jsonString, size_t offset = 0)
      : sdk::JsonReader(jsonString, offset), text_(jsonString) {}
  char32_t ReadChar();
  void Expect(JsonToken actual, JsonToken expected) const;
  static JsonToken CharToToken(char32_t c);  // the token that starts with this character

  // Call these after `Next`, which has already consumed the first character.
  void ParseNull() { from(Position() - 1).ReadNull(); }
  bool ParseBool() { return from(Position() - 1).ReadBool().value(); }
  double ParseNumber() { return from(Position() - 1).ReadDouble().value(); }
  JsonString ParseJsonString() { return from(Position() - 1).ReadString().value(); }
  static double Exp10(int32_t e);

 private:
  sdk::JsonReader& from(size_t position) { return sdk::JsonReader::operator=(sdk::JsonReader(text_, position)); }
  std::string_view text_;
};

class JsonFragment : public sdk::JsonFragment {
 public:
  using sdk::JsonFragment::JsonFragment;
  void ArrayBegin(int32_t /*length*/ = 0) { sdk::JsonFragment::ArrayBegin(); }
  void ObjectBegin(int32_t /*length*/ = 0) { sdk::JsonFragment::ObjectBegin(); }
  using sdk::JsonFragment::WriteSerialized;
  void WriteSerialized(const std::string& sb, bool validate) {
    if (validate)
      WriteSerialized(sb);
    else
      appendUnchecked(sb);
  }
  void WriteTo(std::string& sb) const { sb += ToString(); }
};

}  // namespace sdk::forms
