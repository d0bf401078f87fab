/*
 * Reads JSON piece by piece, without building a tree. ReadObject and ReadArray step through names
 * or elements, and the caller may read a value or leave it, in which case the reader skips it
 * before the next step. Records build on this by reading the members they know inside such a loop.
 * Errors carry the place and what was expected there.
 */
#include "game/forms/json_reader_extensions.h"

namespace game::lightweight_json {
namespace {

// Walks the names or elements of a value without reading them, and returns them or the error.
std::string walked(std::string_view text) {
  JsonStringReader reader(text);
  std::string seen;
  try {
    if (reader.CurrentToken() == Token::ArrayStart) {
      // The token tells the type of the element. The loop never reads the element, so the reader
      // has to find its end alone.
      for (const Token element : reader.ReadArray(false)) seen += base::nameOf(element) + " ";
    } else {
      for (const std::string& name : reader.ReadObject(false)) seen += name + " ";
    }
    // The position shows that the whole value was consumed: 23 is the full length of the first
    // case.
    return seen + std::to_string(reader.Position());
  } catch (const base::Error& error) {
    // What was seen before the error stays in front of the message, which shows how far the walk
    // came.
    return seen + error.message();
  }
}

TEST(JsonStringReader, WalksWithoutReadingAndNamesWhatIsWrong) {
  // Positions start at 0 and count UTF-16 units. The smiling face takes two, so the 1 after it is
  // at position 6, against 5 after the single letter a. A brace inside a string does not end the
  // object. A misplaced colon is handed out as an element before it is refused, a misplaced comma
  // is not.
  const std::pair<const char*, const char*> cases[] = {
      {R"({"a":{"x":[1,2]},"b":2})", "a b 23"},
      {R"({"a": null , "b" : "}"})", "a b 23"},
      {R"([ 1 , {"a":[]} , "x" ])", "Number ObjectStart String 22"},
      {"[1,]", "Number Unexpected ArrayEnd at position 3; value expected."},
      {"[,1]", "Unexpected Comma at position 1; value or ] expected."},
      {"[1 2]", "Number Unexpected Number at position 3; comma or ] expected."},
      {"[:]", "Colon Unexpected Colon at position 1; value or ] expected."},
      {R"({"a" 1})", "Unexpected Number at position 5; colon expected."},
      {R"({"a":1,})", "a Unexpected ObjectEnd at position 7; string expected."},
      {R"({"a":1 "b":2})", "a Unexpected String at position 7; comma expected."},
      {R"({"a":})", "a Unexpected ObjectEnd at position 5; value expected."},
      {R"({"ä😀": "x)", "ä😀 Unexpected end of input while parsing string."},
      {R"({"😀" 1})", "Unexpected Number at position 6; colon expected."},
      {"7", "Unexpected Number at position 0; object or null expected."},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(walked(text), expected) << text;
  // Nesting this deep must end in an ordinary error too.
  EXPECT_THROW(JsonStringReader(std::string(100'000, '[')).Skip(), base::BadFormat);
}

std::string integer(std::string_view text) {
  JsonStringReader reader(text);
  try {
    // A null gives no value and shows up as -99.
    const int64_t value = reader.ReadInt64().value_or(-99);
    return std::to_string(value) + " @" + std::to_string(reader.Position());
  } catch (const base::Error& error) {
    return error.message();
  }
}

TEST(JsonStringReader, ReadsIntegersExactly) {
  EXPECT_EQ(integer(" null"), "-99 @5");
  // A leading 0 is a whole number by itself; the reader stops behind it and leaves the remaining
  // digits.
  EXPECT_EQ(integer("0123"), "0 @1");
  EXPECT_EQ(integer("9223372036854775807"), "9223372036854775807 @19");
  // The smallest number has a magnitude one above the largest, so it must be accepted although
  // 9223372036854775808 without the minus overflows.
  EXPECT_EQ(integer("-9223372036854775808"), "-9223372036854775808 @20");
  EXPECT_EQ(integer("9223372036854775808"), "Arithmetic overflow at position 18 while reading integer.");
  EXPECT_EQ(integer("12.5"), "Unexpected floating point data while reading integer.  Use ReadDouble instead.");
  EXPECT_EQ(integer("-"), "Unexpected end of input while parsing integer.");
  EXPECT_TRUE(integer("-x").starts_with("Unexpected character 'x'"));
}

struct Player {
  std::string name;
  std::vector<int32_t> levels;
  std::optional<double> score;
  std::optional<base::OffsetDate> since;
  // A struct cannot contain itself by value, so the friend is held through a pointer; it stays
  // empty when the member is null or absent.
  std::shared_ptr<Player> friendOf;

  void Deserialize(JsonStringReader& reader) {
    // Members may come in any order, and those not named here, such as "unknown" and "last", are
    // passed over unread.
    for (const std::string& member : reader.ReadObject(false)) {
      if (member == "name") name = reader.ReadString().value_or("");
      if (member == "levels") ReadArrayOfInt32s(reader, levels);
      if (member == "score") score = reader.ReadDouble();
      if (member == "since") since = ReadUnixSeconds(reader);
      if (member == "friend") {
        if (auto other = ReadObjectAsClass<Player>(reader)) friendOf = std::make_shared<Player>(*other);
      }
    }
  }
};

TEST(JsonStringReader, RecordsReadThemselves) {
  JsonStringReader reader(R"({"name":"a\"\u0041\ud83d\ude00\q\ä", "unknown":[{}], "levels": [1, null, -2147483648],
      "score": 1.5e3, "since": 60, "friend": {"friend": null, "name": "b"}, "last": true})");
  const Player player = *ReadObjectAsClass<Player>(reader);
  EXPECT_EQ(player.name, "a\"A\U0001F600");
  // A null in the list becomes 0 and keeps its place.
  EXPECT_EQ(player.levels, (std::vector<int32_t>{1, 0, -2147483647 - 1}));
  EXPECT_EQ(player.score, 1500);
  EXPECT_EQ(player.since, base::OffsetDate::fromUnixSeconds(60));
  EXPECT_EQ(player.friendOf->name, "b");
  // One above the largest 32-bit number: it would fit into 64 bits but must not be cut down
  // silently.
  JsonStringReader large("2147483648");
  EXPECT_THROW(ReadInt32(large), base::Overflow);
}

}  // namespace
}  // namespace game::lightweight_json
