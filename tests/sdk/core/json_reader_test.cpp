/*
 * Drives a reader that moves through JSON text call by call, from single keys and values up to
 * whole maps and lists, and pins its number results and error texts. Calls must follow the order
 * of the text: a key is read first, then its value is read or skipped. Failures come as
 * exceptions, which a helper turns into text so that tables can compare type and message together.
 */
#include "sdk/core/json_reader.h"

#include "base/text/text.h"
#include "sdk/core/json.h"

using namespace sdk;

namespace {

// What a read threw: "ParseException: ..." or nothing.
template <class F>
std::string thrownError(F&& read) {
  try {
    read();
  } catch (const base::Error& e) {
    // Has to run inside the handler, where current_exception still refers to the caught error. The
    // result starts with the type name, so a row checks that as well.
    return base::describe(std::current_exception());
  }
  return "nothing";
}

std::string rewriteJson(std::string_view text) {
  JsonReader reader(text);
  return Json::Serialize(reader.ReadObject());
}

}  // namespace

TEST(JsonReader, ReadsFieldsByTheirNames) {
  // The text is loose: a comma stands before the first key, none stands between "skip" and "last",
  // and the key "name" contains an escaped letter.
  const std::string text =
      R"({,"id":9007199254740993,"n\u0061me":"B\u00e9r\"t","skip":{"a":[1,{"b":null}]}"last":[true,null,1.5e1]} )";
  JsonReader reader(text);
  ASSERT_TRUE(reader.ReadObjectStart());
  EXPECT_TRUE(*reader.ReadKey() == "id");
  EXPECT_EQ(reader.ReadLong(), 9007199254740993);  // a double can't hold it exactly
  EXPECT_TRUE(*reader.ReadKey() == "name");
  const auto name = *reader.ReadString();
  EXPECT_EQ(name.ToString(), "Bér\"t");
  // Counts the resolved characters: B, é, r, the quote and t make 5, although é takes two bytes in
  // UTF-8.
  EXPECT_EQ(name.Length(), 5u);
  // The hash is the same for é written as an escape and as a letter, so it follows the resolved
  // text.
  EXPECT_EQ(name.GetHashCode(), JsonString("Bér\\\"t").GetHashCode());
  EXPECT_FALSE(name == JsonString("Bér\\\"t"));  // views compare as written
  reader.ReadKey();
  // Steps over the whole nested value, which leaves the reader at the next key.
  reader.IgnoreObject();
  reader.ReadKey();
  // A copy has a position of its own and can read the list again after the first reader has passed
  // it.
  JsonReader readerCopy = reader;
  EXPECT_EQ(JsonReaderUtils::ParseList(reader, [](JsonReader& r) { return Json::Serialize(r.ReadObject()); }),
            (std::vector<std::string>{"true", "null", "15"}));
  EXPECT_FALSE(reader.ReadKey());
  EXPECT_EQ(readerCopy.ReadObject().size(), 3u);
}

TEST(JsonReader, ReadsWholeMapsAndLists) {
  EXPECT_EQ(JsonReader(R"({"a":1,"b":[2],"a":3})").ReadDictionary()->at("a"), base::Value(3.0));
  EXPECT_EQ(JsonReader("[1,{}]").ReadList()->size(), 2u);
  EXPECT_EQ(JsonReader("null").ReadDictionary(), std::nullopt);
  EXPECT_THROW(JsonReader("[1]").ReadDictionary(), ParseException);
  EXPECT_THROW(JsonReader("{}").ReadList(), ParseException);
  EXPECT_THROW(JsonReader("[\"a\"]").ReadString(), ParseException);
}

TEST(JsonReader, NumbersKeepTheirOldBits) {
  // A comma or bracket follows the numbers because a number that runs into the end of the text is
  // an error, as "5" shows in the next test. The expected values are exact: 0.3 gives the double
  // of 3 * 0.1, one step above the nearest double to 0.3.
  const struct {
    const char* text;
    double value;
  } cases[] = {{"0.3,", 0.30000000000000004},
               {"1.,", 1},
               {"-,", 0},
               {"007,", 7},
               {"1e3,", 1000},
               {"1E+3,", 1000},
               {"-12.5,", -12.5},
               {"1e-3]", 1 * 0.001}};
  for (const auto& c : cases) EXPECT_EQ(JsonReader(c.text).ReadDouble(), c.value) << c.text;
  // The fraction is cut towards zero, and a number that is too large stops at the int32_t maximum.
  EXPECT_EQ(JsonReader("-12.7,").ReadInt(), -12);
  EXPECT_EQ(JsonReader("1e300,").ReadInt(), 2147483647);
  EXPECT_EQ(JsonReader("null").ReadInt(), std::nullopt);
  EXPECT_EQ(JsonReader("null").ReadLong(), std::nullopt);
}

TEST(JsonReader, NamesWhatItDidNotExpect) {
  // A comma promises another key or element, so a closing bracket after it fails. "tru}" has four
  // characters that don't spell true, while "tru" ends too early and gives OutOfRange instead.
  const struct {
    const char* text;
    const char* error;
  } cases[] = {
      {"{\"a\":1,}", "ParseException: Unexpected token 'ObjectEnd' expected 'String'"},
      {"[1,]", "ParseException: Unexpected token: ArrayEnd"},
      {"[,1]", "ParseException: Unexpected token: Comma"},
      {"[1 2]", "ParseException: Unexpected token 'Number' expected 'Comma'"},
      {"nuxx", "ParseException: Unexpected string when null expected at '0'"},
      {"tru}", "ParseException: Unexpected string when bool expected at '0'"},
      {"-a ", "ParseException: Unexpected character after number"},
      {"5", "OutOfRange: The JSON text ends in the middle of a value."},
      {"\"abc", "OutOfRange: The JSON text ends in the middle of a value."},
      {"tru", "OutOfRange: The JSON text ends in the middle of a value."},
      {"\"\\x\"", "BadArgument: Invalid escape sequence 'x' at pos 1.  String: \\x"},
      {"\"\\u00g0\"", "BadArgument: Invalid hex character at position 4.  String: \\u00g0"},
  };
  for (const auto& c : cases) EXPECT_EQ(thrownError([&] { rewriteJson(c.text); }), c.error) << c.text;
  EXPECT_EQ(thrownError([] { JsonReader("[").ReadObjectStart(); }),
            "ParseException: Unexpected token 'ArrayBegin' expected 'Null, ObjectBegin'");
  // The nesting depth is limited, so a million brackets end in an exception and not in an
  // exhausted stack. Skipping has to keep such a limit too.
  EXPECT_TRUE(
      thrownError([] { rewriteJson(std::string(1'000'000, '[')); }).starts_with("ParseException: Nested too deeply"));
  EXPECT_TRUE(
      thrownError([] { JsonReader(std::string(1'000'000, '[')).IgnoreObject(); }).starts_with("ParseException"));

  const std::string text = "{\n  \"a\": x}";
  JsonReader reader(text);
  reader.ReadObjectStart();
  reader.ReadKey();
  try {
    reader.ReadObject();
    FAIL();
  } catch (const ParseException& e) {
    EXPECT_EQ(e.Location.ToString(), "(8,1) {   \"a\": x^}");
    EXPECT_EQ(e.LastToken, "x");
  }
}

TEST(JsonReader, ErrorsShowOnlyTheSurroundings) {
  // The bad escape sits among 1000 other characters, so a short message can quote only a part of
  // them.
  const std::string text = "\"" + std::string(500, 's') + "\\q" + std::string(500, 't') + "\"";
  const std::string error = thrownError([&] { rewriteJson(text); });
  EXPECT_LT(error.size(), 150u) << error;
}
