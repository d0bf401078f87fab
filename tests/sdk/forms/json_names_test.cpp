/*
 * Checks the older JSON names for reading values in a row from one stream, for stepping through
 * tokens and for adding ready-made text. In the stepping test the order matters: Next finds the
 * token, then the matching call reads it.
 */
#include "sdk/forms/json_names.h"

#include <sstream>

#include "sdk/forms/core_names.h"

using namespace sdk::forms;
using sdk::JsonToken;

TEST(OldJsonNames, ReadOneValueAfterTheOther) {
  std::stringstream stream(R"( {"a":["}\""]} [1,2]"x" 5,true)");
  std::string read;
  while (stream.peek() != EOF) read += Json::Serialize(Json::Deserialize(&stream)) + ";";
  // The brace and the escaped quote inside the text do not end the object. The comma between 5 and
  // true reads as a null of its own.
  EXPECT_EQ(read, R"({"a":["}\""]};[1,2];"x";5;null;true;)");
  EXPECT_TRUE(Json::Deserialize(static_cast<std::istream*>(nullptr)).isNull());
}

TEST(OldJsonNames, ReadSingleSteps) {
  JsonReader reader(R"([true "\u00e9\"z" -2.5 null ])");
  reader.Expect(reader.Next(), JsonToken::ArrayBegin);
  reader.Next();
  EXPECT_TRUE(reader.ParseBool());
  reader.Next();
  const JsonString text = reader.ParseJsonString();
  std::u32string units;
  for (size_t place = 0; place < text.EscapedLength();) units += text.ReadCharAt(place);
  EXPECT_EQ(units, U"é\"z");
  reader.Next();
  EXPECT_EQ(reader.ParseNumber(), -2.5);
  EXPECT_EQ(reader.ReadChar(), U' ');
  reader.Next();
  reader.ParseNull();
  EXPECT_THROW(reader.Expect(reader.Next(), JsonToken::Comma), sdk::ParseException);
  EXPECT_EQ(JsonReader::CharToToken(U'-') | JsonReader::CharToToken(0xA0), JsonToken::Number | JsonToken::Whitespace);
  // B is 11 and g, no hex digit, gives -1, which makes 10.
  EXPECT_EQ(JsonString::ParseHexDigit('B') + JsonString::ParseHexDigit('g'), 10);
}

TEST(OldJsonNames, WriteTextsUnchecked) {
  JsonFragment json;
  json.ArrayBegin(2);
  // With true the spaces are taken out; with false the text goes in as it is.
  json.WriteSerialized("[ 1 ]", true);
  json.WriteSerialized("[ 1 ]", false);
  json.ArrayEnd();
  std::string all = "all: ";
  json.WriteTo(all);
  EXPECT_EQ(all, "all: [[1],[ 1 ]]");
}
