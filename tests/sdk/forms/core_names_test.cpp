#include "sdk/forms/core_names.h"

#include <gtest/gtest.h>

#include <sstream>

#include "sdk/core/json.h"

using namespace sdk;
using namespace sdk::forms;

TEST(OldCoreNames, AnswerAsEver) {
  const auto written = [](const JsonPatchOperation& operation) {
    JsonFragment json;
    operation.ToJson(json);
    return json.ToString();
  };
  const std::pair<std::string, std::string> cases[] = {
      {written(JsonPatchOperationAdd("/a", "[1]")), R"({"op":"add","path":"/a","value":[1]})"},
      {written(JsonPatchOperationMove("/a", "/b")), R"({"op":"move","from":"/a","path":"/b"})"},
      {written(JsonPatchOperationRemove("/a")), R"({"op":"remove","path":"/a"})"},
      {base::hex(CryptoUtil::ComputeSHA1Hash("abc")), "a9993e364706816aba3e25717850c26c9cd0d89d"},
      {CultureUtil::GetCultureInfo("de").numbers().decimal, ","},
      {Json::Serialize(PerformanceMetricLevelUp().Set("LevelId", "7").ToJson()),
       R"({"levelId":"7","timestamp":null})"}};
  for (const auto& [given, wanted] : cases) EXPECT_EQ(given, wanted);

  RandomNumberGenerator first(uint64_t{5}), second(uint64_t{6});
  first.NextValue();
  std::stringstream stream;
  first.WriteInternalStateToStream(stream);
  second.ReadInternalStateFromStream(stream);
  EXPECT_EQ(first.NextValue(), second.NextValue());
}
