/*
 * Pins how Json reads loosely written text, copes with deep nesting, and formats numbers, strings
 * and containers. Much malformed input turns into null, yet some bad numbers and escapes throw,
 * and the tests keep the two groups apart.
 */
#include "sdk/core/json.h"

#include <cmath>

#include "base/data/json.h"
#include "base/error/error.h"

using namespace sdk;
using base::Value;

TEST(Json, ReadsForgivingly) {
  // An unknown word costs a map only that member, but a list becomes null as a whole. A repeated
  // key keeps its first place and takes the last value: a=1, b=0, a=2 gives a=2, b=0. An unknown
  // escape disappears together with its letter.
  const struct {
    const char* text;
    const char* strict;  // the same value as strict JSON
  } cases[] = {
      {"42", "42"},
      {"42.0", "42.0"},
      {"4.2E1", "42.0"},
      {"-0", "0"},
      {" \t\r\n true", "true"},
      {"\ftrue", "null"},
      {"True", "null"},
      {"nul", "null"},
      {"+1", "null"},
      {".5", "null"},
      {"{\"a\":1 \"b\":2}", "{\"a\":1,\"b\":2}"},
      {"{,\"a\":1,,\"b\":2,}", "{\"a\":1,\"b\":2}"},
      {"[1 2,,3,]", "[1,2,3]"},
      {"{\"a\":1,\"b\":0,\"a\":2}", "{\"a\":2,\"b\":0}"},
      {"{\"a\":x}", "{\"a\":null}"},
      {"{\"a\":1", "null"},
      {"{\"a\" 1}", "null"},
      {"[\"abc", "null"},
      {"[:]", "null"},
      {"[1] and more", "[1]"},
      {"[1,NaN,Infinity,-Infinity]", "[1,null,null,null]"},
      {"[nonsense]", "null"},
      {R"("a\qb\u0041\/")", "\"abA/\""},
      {R"(["a\éb"])", "[\"ab\"]"},
      {R"("\ud83c\udfe0")", "\"\U0001F3E0\""},
      {"", "null"},
  };
  for (const auto& c : cases) {
    const Value value = Json::Deserialize(c.text);
    EXPECT_EQ(base::writeJson(value), base::writeJson(base::parseJson(c.strict))) << c.text;
  }
  // The number is above the int64_t maximum of 9223372036854775807.
  EXPECT_THROW(Json::Deserialize("12345678901234567890"), base::Overflow);
  EXPECT_THROW(Json::Deserialize("1-2"), base::BadFormat);
  EXPECT_THROW(Json::Deserialize(R"("\u00g0")"), base::BadFormat);
  EXPECT_THROW(Json::Deserialize(R"("\u00)"), base::OutOfRange);
}

TEST(Json, SurvivesVeryDeepNesting) {
  // The brackets are never closed, and the depth must not exhaust the stack; the answer is plain
  // null.
  EXPECT_TRUE(Json::Deserialize(std::string(1'000'000, '[')).isNull());
  std::string maps;
  for (int i = 0; i < 100'000; ++i) maps += "{\"a\":";
  EXPECT_TRUE(Json::Deserialize(maps).isNull());
  // 512 levels must still be read and written without loss.
  const std::string deep = std::string(512, '[') + std::string(512, ']');
  EXPECT_EQ(Json::Serialize(Json::Deserialize(deep)), deep);
}

TEST(Json, WritesExactForms) {
  const Value tree = Value::map({{"a", 1}, {"b", Value::list({1, Value::map({{"c", nullptr}})})}, {"d", Value::map()}});
  EXPECT_EQ(Json::Serialize(tree), R"({"a":1,"b":[1,{"c":null}],"d":{}})");
  // Maps are broken into lines indented by tabs, lists stay on their line, and an empty map still
  // gets a blank line.
  EXPECT_EQ(Json::SerializeHumanReadable(tree),
            "{\n\t\"a\" : 1,\n\t\"b\" : [1,{\n\t\t\"c\" : null\n\t}],\n\t\"d\" : {\n\n\t}\n}");
  // The output is pure ASCII: U+1F3E0 needs the surrogate pair d83c dfe0, while the slash stays as
  // it is.
  EXPECT_EQ(Json::Serialize("é/\n\x7F\U0001F3E0\"\\"), R"("\u00e9/\n\u007f\ud83c\udfe0\"\\")");
  // Doubles are written with at most 15 significant digits, so 0.1 + 0.2 gives 0.3.
  // 123456789012345 has 15 digits and stays plain; 1e15 would need 16 and gets an exponent, as
  // does anything as small as 1e-5.
  const struct {
    double number;
    const char* text;
  } numbers[] = {{0.1 + 0.2, "0.3"},
                 {1e20, "1E+20"},
                 {1e-5, "1E-05"},
                 {0.0001, "0.0001"},
                 {1.0 / 3, "0.333333333333333"},
                 {123456789012345, "123456789012345"},
                 {1e15, "1E+15"},
                 {-1234.5, "-1234.5"},
                 {std::nan(""), "NaN"},
                 {5e-324, "4.94065645841247E-324"},
                 {1.7976931348623157e308, "1.79769313486232E+308"}};
  for (const auto& n : numbers) EXPECT_EQ(Json::Serialize(n.number), n.text);
  // A float gets only 7 significant digits.
  EXPECT_EQ(Json::Serialize(123456789.0f), "1.234568E+08");
  base::Decimal price;
  base::parse("1.50", price);
  // A decimal keeps its trailing zero.
  EXPECT_EQ(Json::Serialize(price), "1.50");
  EXPECT_EQ(Json::Serialize(u'\u00e9'), R"("\u00e9")");
  const base::OrderedMap<int, std::vector<std::optional<bool>>> mixed = {{5, {true, std::nullopt}}};
  // Map keys have to be strings in JSON, so the int 5 is quoted.
  EXPECT_EQ(Json::Serialize(mixed), R"({"5":[true,null]})");
}
