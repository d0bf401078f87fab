/*
 * Describes two records by tables of fields and checks that writing and reading JSON follow them.
 * The tables supply the JSON names, the text forms of numbers and dates, and marks for special
 * treatment. Reading also logs keys it doesn't know, so the tests pin what such lines and the
 * error messages may show.
 */
#include "sdk/core/record_json.h"

#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "base/data/json.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace {

enum class Colour : int32_t { Red, Green };

struct Key {
  int64_t Number = 0;
  std::string Secret;
};
struct Door {
  std::string Name;
  std::optional<Key> Own;
  std::vector<Colour> Colours;
  base::OrderedMap<std::string, int32_t> Steps;
  std::optional<bool> Open;
  base::Date Since;
  int32_t Count = 7;
};

}  // namespace

// These specialisations stand outside the unnamed namespace because a template can only be
// specialised in a namespace that encloses it.
template <>
struct base::Names<Colour> {
  static constexpr EnumName list[] = {{"Red", Colour::Red}, {"Green", Colour::Green}};
};
template <>
struct base::Fields<Key> {
  // An unknown key in such a record is logged by name only, without even a masked value.
  static constexpr bool confidential = true;
  static constexpr Entry list[] = {sdk::JsonField<&Key::Number, sdk::NumberText>("id"),
                                   sdk::JsonField<&Key::Secret>("secret")};
};
template <>
struct base::Fields<Door> {
  // Log lines use this name in place of Door.
  static constexpr std::string_view jsonName = "FrontDoor";
  // Members are written in the order of this table. The mark on "open" has it written as null when
  // empty, "count" is read but not written, and "old" is accepted without a log line.
  static constexpr Entry list[] = {sdk::JsonField<&Door::Name>("name"),
                                   sdk::JsonField<&Door::Own>("key"),
                                   sdk::JsonField<&Door::Colours>("colours"),
                                   sdk::JsonField<&Door::Steps>("steps"),
                                   sdk::JsonField<&Door::Open>("open").mark(sdk::kWriteNull),
                                   sdk::JsonField<&Door::Since, sdk::SecondsText>("since"),
                                   sdk::JsonField<&Door::Count>("count").mark(sdk::kReadOnly),
                                   sdk::SkippedField("old")};
};

TEST(RecordJson, WritesByTheTableAndReadsItBack) {
  // 9007199254740993 is 2^53 + 1, which a double can't hold. As quoted text it survives the round
  // trip.
  Door door{.Name = "\u00e4", .Own = Key{9007199254740993, "s"}, .Colours = {Colour::Green, Colour::Red}};
  door.Steps.set("up", 3);
  door.Since = base::Date::fromUnixSeconds(1700000000);
  const base::Value json = sdk::ToJson(door);
  EXPECT_EQ(
      base::writeJson(json),
      "{\"name\":\"\u00e4\",\"key\":{\"id\":\"9007199254740993\",\"secret\":\"s\"},\"colours\":[\"Green\",\"Red\"],"
      "\"steps\":{\"up\":3},\"open\":null,\"since\":\"1700000000\"}");
  const Door parsed = *sdk::FromJson<Door>(json);
  EXPECT_EQ(parsed.Own->Number, 9007199254740993);
  EXPECT_EQ(parsed.Colours, door.Colours);
  EXPECT_EQ(parsed.Steps.at("up"), 3);
  EXPECT_EQ(parsed.Since, door.Since);
  EXPECT_FALSE(parsed.Open);
  // The JSON has no "count", so the member keeps its initial value.
  EXPECT_EQ(parsed.Count, 7);
}

TEST(RecordJson, HidesSecretsFromTheLog) {
  sdk::LogRecorder log(sdk::LogLevel::Info);
  // Puts the same marker word under known and unknown keys, at the top and nested, so one search
  // finds any leak.
  const Door door = *sdk::FromJsonText<Door>(
      R"({"old":1,"key":{"id":"x","secret":"hidden","sign":"hidden"},"lamp":{"token":"hidden","on":true,"of":"hidden@a.example"},)"
      R"("token":"hidden"})");
  // The bad id leaves the number at 0 and doesn't stop the rest of the record from being read.
  EXPECT_EQ(door.Own->Number, 0);  // not a number
  EXPECT_EQ(door.Own->Secret, "hidden");
  EXPECT_THAT(sdk::LogText(door), testing::Not(testing::HasSubstr("hidden")));
  // In the unknown "lamp" only "token" and "of" are masked, and the harmless "on" stays readable.
  EXPECT_EQ(log.take(),
            (std::vector<std::string>{
                "INFO Unknown key 'sign' in parsing Key",
                R"(INFO Unknown key 'lamp' in parsing FrontDoor with value '{"token":"***","on":true,"of":"***"}')",
                "INFO Unknown key 'token' in parsing FrontDoor with value '***'"}));
}

TEST(RecordJson, NamesTheMemberThatCannotBeRead) {
  // A null or empty text gives no record, but a list in place of an object is an error.
  EXPECT_FALSE(sdk::FromJsonText<Door>("null"));
  EXPECT_FALSE(sdk::FromJsonText<Door>(""));
  EXPECT_THROW(sdk::FromJsonText<Door>("[1]"), base::Error);
  try {
    sdk::FromJsonText<Door>(R"({"key":{"secret":5}})");
    FAIL();
  } catch (const base::Error& error) {
    // The failure happens inside the nested record, so the message must name Key and not the Door
    // around it.
    EXPECT_THAT(error.message(), testing::HasSubstr("\"secret\" of Key"));
  }
}
