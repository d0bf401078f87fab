/*
 * Parses JSON Patch texts into operations and writes them back. The writer has a member order of
 * its own and drops members it doesn't know, so the output need not repeat the input.
 */
#include "sdk/core/json_patch.h"

#include "base/error/error.h"

using namespace sdk;

TEST(JsonPatch, ReadsAndWritesOperations) {
  // 638397650456000123 has no exact double, so it must pass through as an integer. 2.50 loses its
  // last zero and é comes back as an escape.
  const struct {
    const char* text;
    const char* written;
  } cases[] = {
      {R"([{"op":"add","path":"/a","value":{"b":[1,true,null]}}])",
       R"([{"op":"add","path":"/a","value":{"b":[1,true,null]}}])"},
      {R"([{"path":"/x","op":"remove","extra":[1,2]}])", R"([{"op":"remove","path":"/x"}])"},
      {R"([{"op":"move","path":"/b","from":"/a"}])", R"([{"op":"move","from":"/a","path":"/b"}])"},
      {R"([{"op":"test","path":"/t","value":638397650456000123}])",
       R"([{"op":"test","path":"/t","value":638397650456000123}])"},
      {R"([{"op":"replace","path":"/t","value":[2.50,"é"]}])",
       R"([{"op":"replace","path":"/t","value":[2.5,"\u00e9"]}])"},
      {"[]", "[]"},
  };
  for (const auto& c : cases) {
    std::vector<JsonPatchOperation> operations;
    const auto read = JsonPatchOperationUtil::Parse(c.text);
    for (const auto& operation : *read) operations.push_back(*operation);
    EXPECT_EQ(JsonPatchOperationUtil::ToJson(operations).ToString(), c.written);
  }
  EXPECT_EQ(JsonPatchOperationUtil::Parse("null"), std::nullopt);
  // A null element still counts as an entry, while a null text gives no list at all.
  EXPECT_EQ(JsonPatchOperationUtil::Parse("[null]")->size(), 1u);
  // Operation names are case-sensitive.
  EXPECT_THROW(JsonPatchOperationUtil::Parse(R"([{"op":"ADD","path":"/a"}])"), base::BadFormat);
  EXPECT_THROW(JsonPatchOperationUtil::Parse(R"([{"op":"add","path":null}])"), base::NoObject);
}
