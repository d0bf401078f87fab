/*
 * Runs lists of JSON patch operations against small documents and compares the outcome with the
 * expected document, or expects base::Error where the list must be refused. Two of the lists are
 * generated, because they test growth over many steps instead of a single operation.
 */
#include "backend/services/patch.h"

#include <gtest/gtest.h>

#include "base/data/json.h"
#include "base/error/error.h"
#include "base/text/text.h"

namespace backend {
namespace {

TEST(Patch, ChangesADocumentOrRefuses) {
  std::string many = R"([{"op":"test","path":"","value":[1,2]})", deep = "[";
  for (int i = 0; i < 2000; ++i) many += R"(,{"op":"add","path":"/0","value":0})";
  many += "]";
  // Each step is small, and moves the result of the last one.
  const std::string nest = base::replaceAll(std::string(40, '-'), "-", R"({"":)") + "{}" + std::string(40, '}');
  const std::string deepPath = "/a" + std::string(40, '/');
  // A round puts 40 nested objects at /b/a, moves the old /a into the innermost one and moves the
  // whole back to /a, so 20 rounds make /a 800 levels deep. The last operation replaces the
  // document with {}, so a look at the final result alone would miss this.
  for (int i = 0; i < 20; ++i) {
    deep += R"({"op":"add","path":"/b","value":{"a":)" + nest + "}}," + R"({"op":"move","from":"/a","path":"/b)" +
            deepPath + R"("},{"op":"move","from":"/b/a","path":"/a"},)";
  }
  deep += R"({"op":"replace","path":"","value":{}}])";
  // In a path ~1 means / and ~0 means ~, so /m~0n is the key m~n. An index has no leading zero and
  // may be at most the length of the list: in [1,2] the path /2 would append, but /3 is refused.
  const struct {
    const char *document, *operations, *changed;  // changed null: refused
  } cases[] = {
      {R"({"a":[1,2]})", R"([{"op":"add","path":"/a/1","value":9},{"op":"add","path":"/a/-","value":null}])",
       R"({"a":[1,9,2,null]})"},
      {R"({"a/b":1,"m~n":2})", R"([{"op":"move","from":"/a~1b","path":"/c"},{"op":"copy","from":"/c","path":"/m~0n"}])",
       R"({"m~n":1,"c":1})"},
      {R"({"a":1})", R"([{"op":"test","path":"/a","value":1},{"op":"replace","path":"","value":{"b":[]}}])",
       R"({"b":[]})"},
      {R"({"a":[1,2,3]})", R"([{"op":"remove","path":"/a/1"}])", R"({"a":[1,3]})"},
      {R"({"a":1})", R"([{"op":"remove","path":"/a"},{"op":"test","path":"","value":[]}])", nullptr},
      {R"([1,2])", R"([{"op":"remove","path":"/01"}])", nullptr},
      {R"([1,2])", R"([{"op":"add","path":"/3","value":3}])", nullptr},
      {R"([1,2])", R"([{"op":"replace","path":"/0"}])", nullptr},
      {R"([1,2])", many.c_str(), nullptr},
      {R"({"a":{}})", deep.c_str(), nullptr},
  };
  for (const auto& [document, operations, changed] : cases) {
    const auto result = [&document = document, &operations = operations] {
      return patched(base::parseJson(document), base::parseJson(operations));
    };
    if (changed)
      EXPECT_EQ(result(), base::parseJson(changed)) << operations;
    else
      EXPECT_THROW(result(), base::Error) << operations;
  }
}

}  // namespace
}  // namespace backend
