/*
 * Runs the loosely typed getters over one parsed dictionary and compares what each makes of the
 * same entry. The plain getters answer an entry that doesn't fit with a fallback, the OrThrow
 * forms tell the reason by error type and text, and the list forms differ in how they treat unfit
 * elements.
 */
#include "sdk/core/collections_util.h"

#include "base/error/error.h"
#include "sdk/core/json.h"

using namespace sdk;
using base::Value;

TEST(CollectionsUtil, ConvertsLooselyTypedValues) {
  const Value dict = Json::Deserialize(
      R"({"half":2.5,"text":"12","point":"12.0","yes":" TRUE ","no":"yes","null":null,"big":3e10,"map":{},"list":[1,"2","x",null,3.5]})");
  // The 9 and "default" are the fallbacks passed in below, so a row holding them expects a
  // refusal: "12.0" reads as the double 12 but not as an int, and 3e10 is too big for int32_t.
  const struct {
    const char* key;
    int32_t number;
    bool flag;
    double real;
    std::string text;
  } cases[] = {
      {"half", 2, true, 2.5, "2.5"},         {"text", 12, false, 12, "12"}, {"point", 9, false, 12, "12.0"},
      {"yes", 9, true, 9, " TRUE "},         {"no", 9, false, 9, "yes"},    {"null", 9, false, 9, "default"},
      {"big", 9, true, 3e10, "30000000000"}, {"map", 9, false, 9, "{}"},    {"missing", 9, false, 9, "default"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(CollectionsUtil::GetInt(dict, c.key, 9), c.number) << c.key;
    EXPECT_EQ(CollectionsUtil::GetBool(dict, c.key), c.flag) << c.key;
    EXPECT_EQ(CollectionsUtil::GetDouble(dict, c.key, 9), c.real) << c.key;
    EXPECT_EQ(CollectionsUtil::GetString(dict, c.key, "default"), c.text) << c.key;
  }
  // Five elements give four numbers: of "x" and null, one is dropped and the other becomes 0. 3.5
  // becomes 4 while 2.5 became 2, so halves go to the even neighbour.
  EXPECT_EQ(CollectionsUtil::GetList<int>(dict, "list"), (std::vector{1, 2, 0, 4}));
  int sum = 0;
  CollectionsUtil::SafeForEach<int>(dict["list"], [&](int v) { sum += v; });
  EXPECT_EQ(sum, 7);
  // Only elements of the requested kind are kept, here one map and one list out of five.
  const Value mixed = Json::Deserialize(R"({"rows":[{"a":1},5,null,"x",[2]]})");
  EXPECT_EQ(CollectionsUtil::GetListOrDefault<base::ValueMap>(mixed, "rows").size(), 1u);
  EXPECT_EQ(CollectionsUtil::GetListOrDefault<base::ValueList>(mixed, "rows").size(), 1u);
  EXPECT_THROW(CollectionsUtil::GetIntOrThrow(dict, "point"), base::BadFormat);
  EXPECT_THROW(CollectionsUtil::GetIntOrThrow(dict, "big"), base::Overflow);
  EXPECT_THROW(CollectionsUtil::GetIntOrThrow(dict, "map"), base::WrongType);
  const struct {
    const char* key;
    const char* message;
  } errors[] = {{"missing", "The given dictionary does not have an entry for missing"},
                {"null", "The value for null in the dictionary was null."},
                {"text", "The value for text is not of type map: 12, actual type: text"}};
  for (const auto& e : errors) {
    try {
      CollectionsUtil::GetDictionaryOrThrow(dict, e.key);
      ADD_FAILURE();
    } catch (const base::Error& error) {
      EXPECT_EQ(error.message(), e.message);
    }
  }
  EXPECT_EQ(CollectionsUtil::GetContentsAsString(Json::Deserialize(R"({"a":[1,null],"b":{}})")),
            "{ a = [ 1, null ], b = {  } }");
}
