/*
 * Checks the rules that adjust settings to a device, from a single comparison to a whole
 * configuration. JSON is read into groups, each group whose rules hold writes its overrides into
 * the outputs, and the writer turns the configuration back into JSON. Faults inside a group are
 * reported by the return value, while JSON of the wrong shape yields no configuration at all.
 */
#include "game/data/rules/rules_processor.h"

namespace game::rules {
namespace {

enum class Level { Low, High };

}  // namespace
}  // namespace game::rules

// Has to stand in the enclosing scope of base and before the tests that use Level, so the
// namespaces above are closed and opened again.
template <>
struct base::Names<game::rules::Level> {
  static constexpr EnumName list[] = {{"Low", game::rules::Level::Low}, {"High", game::rules::Level::High}};
};

namespace game::rules {
namespace {

TEST(Rules, CompareAnInputWithTheReferenceReadAsItsType) {
  // An empty expected value means that the comparison cannot be made, which is not the same as
  // false. The reference must fit the type of the input: 512.5 is no int and 300 is too large for
  // uint8_t. Names of comparisons and enum values are case sensitive, and characters have an order
  // here but strings do not.
  const struct {
    base::Any input;
    const char *comparison, *reference;
    std::optional<bool> expected;
  } cases[] = {
      {1024, "GREATER_THAN", "512", true},
      {1024, "GREATER_THAN", "512.5", std::nullopt},
      {1024, "EQUAL", " 1024 ", true},
      {1024, "equal", "1024", std::nullopt},
      {uint8_t{200}, "LESS_THAN", "300", std::nullopt},
      {0.5f, "LESS_THAN", "0.75", true},
      {false, "EQUAL", "False", true},
      {std::string("Adreno 618"), "REGEX_MATCH", "^Adreno", true},
      {std::string("An Adreno"), "REGEX_MATCH", "^Adreno", false},
      {std::string("Adreno"), "REGEX_MATCH", "[", std::nullopt},
      {std::string("b"), "GREATER_THAN", "a", std::nullopt},
      {'x', "EQUAL", "x", true},
      {'x', "LESS_THAN", "y", true},
      {'x', "EQUAL", "xx", std::nullopt},
      {u'é', "EQUAL", "é", true},
      {Level::High, "NOT_EQUAL", "Low", true},
      {Level::High, "EQUAL", "high", std::nullopt},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(RulesProcessor::DoComparison(c.input, c.comparison, c.reference), c.expected)
        << c.input.text() << " " << c.comparison << " " << c.reference;
  }
}

TEST(Rules, LaterGroupsWinAndFaultsDoNotStopTheRest) {
  const auto config = JsonReader::CreateConfigFromJSONString(R"({"config": [
      {"name": "all", "rules": [], "overrides": {"level": "High", "scale": "0.75", "frames": "0.75", "lost": null}},
      {"name": null, "rules": [{"input": "memory", "comparison": "LESS_THAN", "reference": "2000"}],
       "overrides": {"level": "Low"}},
      {"name": null, "rules": [{"input": "nothing", "comparison": "EQUAL", "reference": "1"}],
       "overrides": {"level": "High"}}]})");
  ASSERT_TRUE(config);
  const Values inputs{{"memory", 1024}};
  Values outputs{{"level", Level::High}, {"scale", 1.0f}, {"frames", 60}, {"lost", 1}};
  const Values before = outputs;
  // Validation finds the same faults but must leave the outputs as they were.
  EXPECT_FALSE(RulesProcessor::ValidateRules(*config, inputs, outputs));
  EXPECT_EQ(outputs, before);
  EXPECT_FALSE(RulesProcessor::ProcessRules(*config, inputs, outputs));
  // The first group has no rules and applies, then the second sets Low because 1024 is below 2000.
  // The third asks for an unknown input and is skipped. frames keeps 60, as 0.75 is no int, and
  // null leaves lost at 1.
  EXPECT_EQ(outputs, (Values{{"level", Level::Low}, {"scale", 0.75f}, {"frames", 60}, {"lost", 1}}));

  const auto reread = JsonReader::CreateConfigFromJSONString(JsonWriter::ConvertConfigToJsonString(*config, true));
  ASSERT_TRUE(reread);
  EXPECT_EQ(JsonWriter::ConvertConfigToJson(*reread), JsonWriter::ConvertConfigToJson(*config));

  // The reader accepts a trailing comma and text after the closing brace; the writer puts out
  // neither and escapes letters beyond ASCII.
  const auto sloppy = JsonReader::CreateConfigFromJSONString(
      R"({"config":[{"name":"Café","rules":[],"overrides":{"RackFPS":"30"}},]} and so on)");
  ASSERT_TRUE(sloppy);
  EXPECT_EQ(JsonWriter::ConvertConfigToJsonString(*sloppy, false),
            R"({"config":[{"name":"Caf\u00e9","rules":[],"overrides":{"RackFPS":"30"}}]})");

  for (const char* bad : {R"({"config": 1})", R"({})", "[", R"({"config": [{"name": "x", "rules": []}]})",
                          R"({"config": [{"name": "x", "rules": [{"input": "a", "comparison": "EQUAL", "reference": 1}],
                              "overrides": {}}]})"}) {
    EXPECT_FALSE(JsonReader::CreateConfigFromJSONString(bad)) << bad;
  }
}

}  // namespace
}  // namespace game::rules
