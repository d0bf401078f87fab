// Reads JSON token by token into typed values; names and texts are views into the source.
//
//   JsonReader reader(response);
//   if (reader.ReadObjectStart()) {
//     while (const auto key = reader.ReadKey()) {
//       if (*key == "id") id = reader.ReadLong();
//       else reader.IgnoreObject();
//     }
//   }
//
// Broken structure throws ParseException, a text that ends inside a value OutOfRange. A bad escape throws BadArgument
// when its text is converted. Stricter than Json in json.h: exactly one comma between items, none at the end.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/data/names.h"
#include "base/data/ordered.h"
#include "base/data/value.h"
#include "base/error/error.h"

namespace sdk {

enum class JsonToken : uint16_t {
  Undefined = 0,
  Whitespace = 1,
  Null = 2,
  True = 4,
  False = 8,
  String = 16,
  Number = 32,
  ObjectBegin = 64,
  ObjectEnd = 128,
  ArrayBegin = 256,
  ArrayEnd = 512,
  Colon = 1024,
  Comma = 2048,
};
constexpr JsonToken operator|(JsonToken a, JsonToken b) {
  return static_cast<JsonToken>(static_cast<int>(a) | static_cast<int>(b));
}
constexpr bool operator&(JsonToken a, JsonToken b) { return (static_cast<int>(a) & static_cast<int>(b)) != 0; }

// A text inside a document, with its escapes.
class JsonString {
 public:
  explicit JsonString(std::string_view raw) : raw_(raw) {}

  std::string_view Raw() const { return raw_; }
  bool IsEmpty() const { return raw_.empty(); }
  size_t Length() const;         // in UTF-16 units, escapes decoded
  std::string ToString() const;  // escapes decoded
  int32_t GetHashCode() const;   // over the decoded units: h * 33 + unit

  friend bool operator==(const JsonString& a, std::string_view b);
  friend bool operator==(const JsonString& a, const JsonString& b) { return a.raw_ == b.raw_; }  // compares raw text

 private:
  std::string_view raw_;
};

// Line and column count from 0.
struct TextLocation {
  size_t Position = 0;
  int Column = 0, Line = 0;
  std::string Context;  // the text around the place, marked with "^"

  static TextLocation Create(std::string_view text, size_t byte, size_t contextSize);
  std::string ToString() const;
};

class ParseException : public base::Error {
 public:
  ParseException(std::string message, TextLocation location, std::string lastToken)
      : Error(std::move(message)), Location(std::move(location)), LastToken(std::move(lastToken)) {}
  std::string_view name() const noexcept override { return "ParseException"; }

  const TextLocation Location;
  const std::string LastToken;
};

class JsonReader {
 public:
  // The text must outlive the reader and its views. A copy reads on independently.
  explicit JsonReader(std::string_view jsonString, size_t offset = 0)
      : text_(jsonString), position_(offset), tokenStart_(offset) {}

  JsonToken Next();
  JsonToken Peek();

  // False for null, which is consumed; else the object or list is open.
  bool ReadObjectStart();
  bool ReadArrayStart();
  // The next name; empty at the end of the object.
  std::optional<JsonString> ReadKey();
  // Call `Initial` before the first element and `Next` before each further one; false at the end of the list.
  bool ReadArrayInitial();
  bool ReadArrayNext();

  // The following return nothing for null.
  void ReadNull();
  std::optional<int32_t> ReadInt();   // truncated toward zero and clamped
  std::optional<int64_t> ReadLong();  // exact for whole numbers
  std::optional<float> ReadFloat();
  std::optional<double> ReadDouble();
  std::optional<bool> ReadBool();
  std::optional<JsonString> ReadString();

  // Any value as plain data. Numbers are doubles; with `keepWholeNumbers`, whole numbers stay exact.
  base::Value ReadObject(bool keepWholeNumbers = false);
  std::optional<base::ValueMap> ReadDictionary();  // empty for null
  std::optional<base::ValueList> ReadList();
  void IgnoreObject();

  size_t Position() const { return position_; }
  [[noreturn]] void ThrowError(std::string message) const;

 private:
  static constexpr int kMaxDepth = 512;
  unsigned char at(size_t byte) const;
  void expect(JsonToken actual, JsonToken expected) const;
  void expectWord(std::string_view expected, std::string_view kind);
  bool readBoolean(JsonToken token);
  double readNumber();
  std::optional<int64_t> tokenAsWholeNumber() const;
  JsonString readText();
  template <class F>
  void eachElement(F&& read);
  base::Value readValue(bool keepWholeNumbers, int depth);
  base::ValueMap readMembers(bool keepWholeNumbers, int depth);  // of an open object
  base::ValueList readElements(bool keepWholeNumbers, int depth);
  void skipValue(int depth);

  std::string_view text_;
  size_t position_, tokenStart_;
};

// Reads a list or an object whose values `parser` reads; empty for null.
struct JsonReaderUtils {
  template <class F, class T = std::invoke_result_t<F&, JsonReader&>>
  static std::optional<std::vector<T>> ParseList(JsonReader& reader, F parser) {
    if (!reader.ReadArrayStart()) return std::nullopt;
    std::vector<T> items;
    for (bool hasMore = reader.ReadArrayInitial(); hasMore; hasMore = reader.ReadArrayNext())
      items.push_back(parser(reader));
    return items;
  }
  template <class F, class T = std::invoke_result_t<F&, JsonReader&>>
  static std::optional<base::OrderedMap<std::string, T>> ParseDictionary(JsonReader& reader, F parser) {
    if (!reader.ReadObjectStart()) return std::nullopt;
    base::OrderedMap<std::string, T> items;
    while (const auto key = reader.ReadKey()) {
      T value = parser(reader);
      items.set(key->ToString(), std::move(value));
    }
    return items;
  }
};

}  // namespace sdk

template <>
struct base::Names<sdk::JsonToken> {
  using T = sdk::JsonToken;
  static constexpr EnumName list[] = {{"Undefined", T::Undefined}, {"Whitespace", T::Whitespace},
                                      {"Null", T::Null},           {"True", T::True},
                                      {"False", T::False},         {"String", T::String},
                                      {"Number", T::Number},       {"ObjectBegin", T::ObjectBegin},
                                      {"ObjectEnd", T::ObjectEnd}, {"ArrayBegin", T::ArrayBegin},
                                      {"ArrayEnd", T::ArrayEnd},   {"Colon", T::Colon},
                                      {"Comma", T::Comma}};
};
