/*
 * Builds JSON with JsonFragment, both from single calls and from text that is serialized already.
 * The fragment tracks its nesting and whether a key, a value or a comma is due, so calls must come
 * in an order that fits. A call that doesn't fit throws BadOperation, and unfit text throws
 * BadArgument with the reason. Text may also be a mere piece, such as members without braces or an
 * unclosed list, and later calls continue from the state it leaves.
 */
#include "sdk/core/json_writer.h"

#include <unordered_set>

#include "base/error/error.h"

using namespace sdk;

namespace {

// Returns the reformatted text or, if the text is refused, the error message, so one table column
// can hold either outcome.
std::string formatJson(std::string_view json, bool pretty = false) {
  try {
    return JsonFragment(json, pretty).ToString();
  } catch (const base::BadArgument& e) {
    return e.message();
  }
}

}  // namespace

TEST(JsonWriter, PlacesCommasAndIndents) {
  for (const bool pretty : {false, true}) {
    JsonFragment json(pretty);
    json.ObjectBegin();
    json.Put("a", 1);
    json.Put("b", "x");
    // Writes the key alone; the value comes from the calls that follow, here a whole array. Put
    // writes both at once.
    json.ObjectKey("c");
    json.ArrayBegin();
    json.Write(true);
    json.Write(0.5f);
    json.Write(0.1 + 0.2);
    json.ArrayEnd();
    json.ObjectKey("empty");
    json.ArrayBegin();
    json.ArrayEnd();
    // An empty optional text is written as null, and the member isn't left out.
    json.Put("d", base::OptText());
    json.ObjectEnd();
    const std::string expected = pretty ? "{\n\t\"a\":1,\n\t\"b\":\"x\",\n\t\"c\":[\n\t\ttrue,\n\t\t0.5,\n\t\t0.3\n\t],"
                                          "\n\t\"empty\":[\n\t\t\n\t],\n\t\"d\":null\n}"
                                        : R"({"a":1,"b":"x","c":[true,0.5,0.3],"empty":[],"d":null})";
    EXPECT_EQ(json.ToString(), expected);
    // The same content given as text with other spacing must end up in the same layout as the
    // calls.
    EXPECT_EQ(formatJson(R"( {"a" : 1,"b":"x", "c":[ true,0.5,0.3],"empty": [], "d":null} )", pretty), expected);
    JsonFragment copy = json;
    // The copy stands behind a finished object at the outermost level, so the next value gets a
    // comma. The original must not change with it.
    copy.Write(5);
    EXPECT_EQ(json.ToString(), expected);
    EXPECT_EQ(copy.ToString(), expected + (pretty ? ",\n5" : ",5"));
  }
  // Spacing is normalised before comparing and hashing, so "[1]" and "[ 1 ]" are one entry.
  EXPECT_EQ((std::unordered_set<JsonFragment>{"[1]", "[ 1 ]", "[2]"}).size(), 2u);
  JsonFragment text;
  text.Write("a\tb\x01é/\x7F\u0085\"");
  // é is kept, while control characters, U+007F and U+0085 among them, are escaped; hex digits are
  // uppercase.
  EXPECT_EQ(text.ToString(), R"("a\tb\u0001é/\u007F\u0085\"")");
}

TEST(JsonWriter, RefusesBrokenNesting) {
  // In each row it is the last call that doesn't fit the state left by the calls before it.
  const struct {
    void (*calls)(JsonFragment&);
    const char* error;
  } cases[] = {
      {[](JsonFragment& j) { j.ObjectBegin(), j.Write(1); },
       "Attempted to write a value when an object key was expected."},
      {[](JsonFragment& j) { j.ArrayEnd(); }, "Attempted to end an array while not in an array."},
      {[](JsonFragment& j) { j.ObjectBegin(), j.ArrayEnd(); }, "Attempted to end an array while inside an object."},
      {[](JsonFragment& j) { j.ArrayBegin(), j.ObjectEnd(); }, "Attempted to end an object while inside an array."},
  };
  for (const auto& c : cases) {
    JsonFragment json;
    try {
      c.calls(json);
      // Reached only if nothing was thrown; the expected error tells which row it was.
      ADD_FAILURE() << c.error;
    } catch (const base::BadOperation& e) {
      EXPECT_EQ(e.message(), c.error);
    }
  }
}

TEST(JsonWriter, ChecksTextThatIsWrittenAlready) {
  // A result equal to the input means the text was accepted: a leading zero passes, and so do
  // members without braces. Indexes count from 0, so the second e of 1e5e5 is at 3. A wrong hex
  // digit is reported at its own place, 5 for the G, but an escape cut short at its u, which is 2.
  const struct {
    const char* json;
    const char* result;
  } cases[] = {
      {"", ""},
      {"01", "01"},
      {R"("a":1,"b":[2])", R"("a":1,"b":[2])"},
      {R"("\\")", R"("\\")"},
      {R"({"a":1})", R"({"a":1})"},
      {"]", "Serialized JSON string will unexpectedly terminate an array at index 0.  String: ]"},
      {"[}", "Serialized JSON string will unexpectedly terminate an object at index 1.  String: [}"},
      {"{\"a\":}", "Serialized JSON string will unexpectedly terminate an object at index 5.  String: {\"a\":}"},
      {"{\"a\":1,}", "Serialized JSON string will unexpectedly terminate an object at index 7.  String: {\"a\":1,}"},
      {"[1,2,]", "Serialized JSON string will unexpectedly terminate an array at index 5.  String: [1,2,]"},
      {"1,", "Ending comma in serialized JSON string.  String: 1,"},
      {"\"abc", "String unterminated in serialized JSON string.  String: \"abc"},
      {"1.2.3", "Serialized json string has an unexpected decimal at index 3.  String: 1.2.3"},
      {"1e5e5", "Serialized JSON string has a number with multiple exponents at index 3.  String: 1e5e5"},
      {"1-2", "Serialized json string has - not at beginning or immediately after exponent at index 1.  String: 1-2"},
      {"1x", "Unexpected character x in serialized JSON string at index 1.  String: 1x"},
      {"\"a\"1", "Unexpected number start 1 in serialized json string at index 3.  String: \"a\"1"},
      {"\"a\"\"b\"", "Unexpected string start in serialized json string at index 3.  String: \"a\"\"b\""},
      {"tru", "Unexpected token in serialized JSON string at index 0.  String: tru"},
      {"é", "Unexpected character 'é' in serialized JSON string at index 0.  String: é"},
      {"\"a\\x\"", "Unexpected escape sequence \\x in JSON string at index 2.  String: \"a\\x\""},
      {"\"\\u12G4\"",
       "Unexpected character G where hex digit expected in serialized JSON string at index 5.  String: \"\\u12G4\""},
      {"\"\\u12\"",
       "Unexpected end of string where hex digit is expected in serialized JSON string at index 2.  String: \"\\u12\""},
      {"\"\n\"", "Unescaped control character 10 found in JSON string at index 1.  String: \"\n\""},
      {"[\"a\":1]", "Unexpected colon not after a string terminator for an object key at index 4.  String: [\"a\":1]"},
      {"1[", "Unexpected character [ in serialized JSON string at index 1.  String: 1["},
      {"{}{", "Unexpected object start in serialized JSON string at index 2.  String: {}{"},
      {"[,", "Unexpected comma in serialized JSON string at index 1.  String: [,"},
  };
  for (const auto& c : cases) EXPECT_EQ(formatJson(c.json), c.result) << c.json;
  // The control character makes the text invalid after 200 letters; the message must not quote
  // them all.
  const std::string secret = "\"" + std::string(200, 's') + "\x01";
  EXPECT_LT(formatJson(secret).size(), 130u);

  JsonFragment json;
  json.ObjectBegin();
  json.Write(JsonFragment(R"("a":1,"b":2)"));  // members without their braces
  // The text leaves its array open, and that state passes to the fragment, so the ArrayEnd call
  // closes it.
  json.PutSerialized("c", "[3");
  json.ArrayEnd();
  json.ObjectEnd();
  EXPECT_EQ(json.ToString(), R"({"a":1,"b":2,"c":[3]})");

  // The "[9]" has to vanish completely when the other fragment is assigned.
  JsonFragment open, taken("[9]");
  open.ArrayBegin();
  open.Write(1);
  open.ObjectBegin();
  open.ObjectKey("a");
  taken = open;  // continues from the other's state, in a text of its own
  // The state taken over expects the value for "a", so 2 is written without a comma. The object is
  // then closed before the array around it.
  taken.Write(2);
  taken.ObjectEnd();
  taken.ArrayEnd();
  // The first fragment still ends behind its colon, untouched by the writes to the second.
  EXPECT_EQ(open.ToString() + " " + taken.ToString(), R"([1,{"a": [1,{"a":2}])");
}
