/*
 * Checks that older names for JSON patches, hashing, cultures, results, random numbers and log
 * entries give known results. The table compares texts, and the tests after it cover what depends
 * on state: a generator's saved state, registered packages and stored events. The storage test
 * creates its object twice over the same preferences, as two starts of a program would.
 */
#include "sdk/forms/core_names.h"

#include <gtest/gtest.h>

#include <cstring>
#include <sstream>

#include "sdk/core/json.h"
#include "sdk/forms/preferences_track_storage.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;
using namespace sdk::forms;

TEST(OldCoreNames, StillGiveTheSameResults) {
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

  // The helpers work on a given result: one clears its checked mark, the other maps its success
  // value, here 5 to 10.
  const auto five = Result<int, std::string>::Success(5);
  EXPECT_FALSE(ResultExtensions::ResetErrorCheck(five).IsErrorChecked());
  EXPECT_EQ(ResultExtensions::Map(five, [](int coins) { return coins * 2; }).SuccessValue(), 10);

  RandomNumberGenerator first(uint64_t{5}), second(uint64_t{6});
  // Moves the first generator on, so that the streams agree only if its current state is saved and
  // not just its seed.
  first.NextValue();
  std::stringstream stream;
  first.WriteInternalStateToStream(stream);
  second.ReadInternalStateFromStream(stream);
  EXPECT_EQ(first.NextValue(), second.NextValue());

  uint64_t next = UINT64_MAX;  // counts down: numbers that would make some results likelier are skipped
  const auto down = [&next](void* bytes, size_t count) { std::memcpy(bytes, &next, count), --next; };
  // The range holds 10 numbers, and 2^64 leaves a remainder of 6 when divided by 10. The six
  // highest values are therefore skipped, and the seventh ends in 9, which gives -5 + 9 = 4. Seven
  // draws leave the counter at the maximum minus 7.
  EXPECT_EQ(NextLong(down, -5, 5), -5 + 9);
  EXPECT_EQ(next, UINT64_MAX - 7);
  // A bound of 0 leaves no number to choose from.
  EXPECT_THROW(NextLong(down, 0), base::OutOfRange);
}

TEST(OldCoreNames, NameThePackageOfALine) {
  PackageInfo::Register("Old.Names", "1.2");
  LogEntry::Fields entry{{"logName", "Old.Names.Tests"}}, other{{"logName", "New"}};
  forms::EntryModifierPackageInfo modifier;
  // The package is found because its name begins the log name. An entry whose log name matches no
  // package keeps its single field.
  modifier.Modify(entry);
  modifier.Modify(other);
  EXPECT_EQ(entry, (LogEntry::Fields{
                       {"logName", "Old.Names.Tests"}, {"PackageName", "Old.Names"}, {"PackageVersion", "1.2"}}));
  EXPECT_EQ(other.size(), 1u);
  std::string name, version;
  LogNameToPackageInfoCache::GetInfo("Old.Names.Tests", name, version);
  EXPECT_EQ(name + version, "Old.Names1.2");

  const auto entryResult = Result<>::Error(base::Any(), "late");
  const base::TaskSource<LogBatchResult> sending;
  // Attached while the task is still open, so the marking happens once the batch result arrives.
  // The mark is visible on entryResult itself, which means copies of a result share it.
  forms::IgnoreErrors(sending.task());
  sending.tryDone(LogBatchResult({entryResult}));
  EXPECT_TRUE(entryResult.IsErrorChecked());

  LogRecorder lines;
  const int coins = 5;
  const LogArg substitutions[] = {coins};
  forms::Log<EntryModifierPackageInfo>::ErrorParams("{0} coins", substitutions);
  EXPECT_EQ(lines.take(), std::vector<std::string>{"ERROR 5 coins"});
}

TEST(PreferencesTrackStorage, BringsEventsBackAtTheNextStart) {
  const auto preferences = std::make_shared<InMemoryPreferences>();
  std::vector<std::string> loaded;
  // The first round stores an event and lets its storage go; the second must find it again. The
  // handler is attached before Init because Init is what raises the loaded events.
  for (int start = 0; start < 2; ++start) {
    PreferencesTrackStorage storage(preferences, "app_", std::make_shared<BatcherSettings>());
    const auto hearing =
        storage.OnJobLoaded.on([&](const track::EventPtr& event) { loaded.push_back(event->FullName()); });
    storage.Init();
    if (start > 0) break;
    storage.Store(std::make_shared<track::Event>(track::Event{"count.dialog", "1.0.0", "\"value\":4"}));
    // The key is made of the given prefix, the storage's name and a number that starts at 0.
    EXPECT_TRUE(preferences->HasKey("app_PreferencesTrackStorage-0"));
  }
  // One entry proves that the first start loaded nothing and the second loaded the event once.
  EXPECT_EQ(loaded, std::vector<std::string>{"count.dialog.1.0.0"});
}
