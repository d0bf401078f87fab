#include "sdk/forms/values.h"
#include "base/data/hash.h"
#include "sdk/core/json.h"
#include "sdk/forms/assert.h"
#include "sdk/forms/auto_cache.h"
#include "sdk/forms/collections.h"
#include "sdk/forms/deep_copy.h"
#include "sdk/forms/game_dictionary.h"
#include "sdk/forms/json_coroutine.h"
#include "sdk/forms/log_callback_forwarder.h"
#include "sdk/forms/plugin_callback_data.h"
#include "sdk/forms/small_values.h"
#include "sdk/forms/tracked_results.h"
#include "sdk/forms/unit.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;
using base::Value;
using base::ValueList;
using base::ValueMap;

namespace {

enum class Sides : int32_t { None = 0, Left = 1, Right = 2, Both = 3 };

struct Leaf {
  int32_t weight = 0;
};
struct Branch {
  virtual ~Branch() = default;
  int32_t length = 0;
};
struct Vine : Branch {};
struct Stone {
  explicit Stone(int32_t weight) : weight(weight) {}
  int32_t weight;
};
struct Tree {
  std::vector<std::shared_ptr<Leaf>> leaves;
  std::function<void()> fall;
};

std::string failure(const std::function<void()>& work) {
  try {
    work();
  } catch (const std::exception& e) {
    return base::messageOf(std::current_exception());
  }
  return "none";
}

}  // namespace

template <>
struct base::Names<Sides> {
  static constexpr EnumName list[] = {
      {"None", Sides::None}, {"Left", Sides::Left}, {"Right", Sides::Right}, {"Both", Sides::Both}};
};
template <>
struct base::Fields<Leaf> {
  static constexpr Entry list[] = {field<&Leaf::weight>("weight")};
};
template <>
struct base::Fields<Branch> {
  static constexpr Entry list[] = {field<&Branch::length>("length")};
};
template <>
struct base::Fields<Tree> {
  static constexpr Entry list[] = {field<&Tree::leaves>("leaves"), field<&Tree::fall>("fall")};
};

TEST(OldNames, ReferencesOptionsAndCachesGiveTheirOldResults) {
  Ref<int> place;
  EXPECT_FALSE(place.IsSet);
  place.SetValue(5);
  EXPECT_TRUE(place.IsSet && place.Value() == 5);

#if !defined(__clang__) || __clang_major__ >= 16  // older ones cannot read the views of g++'s library
  base::OrderedMap<std::string, Option<int>> options;
  options.set("a", Option<int>::Some(1));
  options.set("b", Option<int>());
  auto flat = FlattenValues(options);  // reads the options only when it is walked
  options.set("b", Option<int>::Some(2));
  options.set("c", Option<int>());
  KeyValueList<std::string, int> pairs;
  for (const auto& [key, value] : flat) pairs.Add(key, value);
  EXPECT_EQ(pairs, (std::vector<std::pair<std::string, int>>{{"a", 1}, {"b", 2}}));
#endif
  EXPECT_EQ(Unit().CompareTo(base::Any()) + Unit().CompareTo(base::Any(Unit())), 1);
  EXPECT_THROW(Unit().CompareTo(base::Any(5)), base::BadArgument);

  AutoCache<int, int> cache([](int key) { return key * 2; });
  cache.GetOrCache(4);
  EXPECT_EQ(cache.Keys(), std::vector{4});
  EXPECT_EQ(cache.Values(), std::vector{8});
}

TEST(OldNames, CollectionFunctionsGiveTheirOldResults) {
  using Util = forms::CollectionsUtil;
  const std::vector<int> numbers{3, 1, 2, 1};
  const std::vector<int>* none = nullptr;
  EXPECT_EQ(Util::CountElements(numbers), 4);
  EXPECT_TRUE(Util::IsEmpty(none));
  EXPECT_EQ(Util::MinNoLinq(numbers, [](int a, int b) { return a - b; }).Value(), 1);
  EXPECT_EQ(Util::GetRange(numbers, 1, 2), (std::vector{1, 2}));
  EXPECT_THROW(Util::GetRange(numbers, 3, 2), base::OutOfRange);
  EXPECT_FALSE(Util::SequenceEqual(numbers, std::vector{3, 1, 2}));
  const Value dict = Value::map({{"n", 5}, {"text", "5"}});
  EXPECT_EQ(Util::GetOrDefault<int64_t>(dict, "n", 9) * 10 + Util::GetOrDefault<int64_t>(dict, "text", 9), 59);
  EXPECT_EQ(Util::GetObjectOrThrow<int64_t>(dict, "n"), 5);
  EXPECT_EQ(failure([&] { Util::GetObjectOrThrow<int64_t>(dict, "text"); }),
            "The value for text is not of type int: 5, actual type: text");

  base::OrderedMap<std::string, int> one{{"a", 1}, {"b", 2}}, other{{"b", 2}, {"a", 1}};
  EXPECT_TRUE(Util::SameContents(one, other));
  EXPECT_EQ(forms::DictionaryExtensions::RemoveAll(one, [](const auto& entry) { return entry.second > 1; }), 1);
  EXPECT_FALSE(Util::SameContents(one, other));
  EXPECT_EQ(Util::MapValues(one, [](int n) { return std::to_string(n); }).at("a"), "1");
}

TEST(OldNames, ADeepCopySharesNothingWithItsOriginal) {
  const auto leaf = std::make_shared<Leaf>(Leaf{1});
  const Tree tree{{leaf, leaf, nullptr}, [] {}};
  const Tree copy = ObjectExtensions::CustomDeepCopy(tree);
  leaf->weight = 7;
  ASSERT_EQ(copy.leaves.size(), 3u);
  EXPECT_EQ(copy.leaves[0]->weight, 1);
  EXPECT_EQ(copy.leaves[0], copy.leaves[1]);  // a shared leaf stays shared
  EXPECT_FALSE(copy.leaves[2] || copy.fall);

  const std::shared_ptr<Branch> branch = std::make_shared<Branch>(), vine = std::make_shared<Vine>();
  EXPECT_NE(ObjectExtensions::CustomDeepCopy(branch), branch);
  EXPECT_THROW(ObjectExtensions::CustomDeepCopy(vine), base::BadOperation) << "the copy would be no vine";
  EXPECT_THROW(ObjectExtensions::CustomDeepCopy(std::make_shared<Stone>(1)), base::BadOperation)
      << "the copy would be missing";

  Value plain = Value::map({{"list", Value::list({1})}});
  const Value apart = ObjectExtensions::CustomDeepCopy(plain);
  plain.asMap()["list"].asList().push_back(2);
  EXPECT_EQ(apart["list"].size(), 1u);

  std::string order;
  int field[2][3] = {{1, 2, 3}, {4, 5, 6}};
  ArrayExtensions::ForEach(
      field, [&](auto& array, const std::vector<int32_t>& at) { order += std::to_string(array[at[0]][at[1]]); });
  EXPECT_EQ(order, "142536");
}

TEST(OldNames, NumbersDatesAndFlagsAreReadAsBefore) {
  const base::OffsetDate date = base::OffsetDate::fromUnixMilliseconds(1'000'000'000'123);
  EXPECT_EQ(DateTimeOffsetExtensions::ToUnixMillisecondsInt64(date), 1'000'000'000'123);
  std::string written;
  WriteVLQ(written, uint16_t{128});  // without a sign bit
  std::string_view bytes = written;
  EXPECT_EQ(base::hex(written), "8001");
  EXPECT_EQ(ReadVLQUInt16(bytes), 128);
  EXPECT_EQ(forms::StringUtil::ToStringInvariant(1234.5, "N2"), "1,234.50");
  EXPECT_EQ(forms::EnumUtils::GetFlagsIndividual(Sides::Both), (std::vector{Sides::None, Sides::Left, Sides::Right}));

  using Dictionary = forms::QorvaneUtil;
  const Value dict = Value::map({{"long", "12"}, {"wide", 4294967297}, {"null", nullptr}, {"real", 1.5}});
  EXPECT_EQ(Dictionary::GetOrDefaultUInt32(dict, "wide"), 1u);
  EXPECT_EQ(Dictionary::GetNullableInt32(dict, "missing"), std::nullopt);
  EXPECT_EQ(Dictionary::GetNullableInt32(dict, "null"), 0);
  EXPECT_EQ(Dictionary::GetOrParseLongOrThrow(dict, "long"), 12);
  EXPECT_EQ(failure([&] { Dictionary::GetOrParseLongOrThrow(dict, "missing"); }),
            "Expected argument missing of type int or string.");
  EXPECT_EQ(Dictionary::GetVersionNumbers("Some System 6.1.2"), (std::vector<std::string>{"6", "1", "2"}));
}

TEST(OldNames, TheJsonRoutineRefusesNumbersThatTheReaderAccepts) {
  EXPECT_EQ(JsonCoroutine::Deserialize(R"({"a": [1, 2.5e3]})"), Json::Deserialize(R"({"a": [1, 2500.0]})"));
  EXPECT_THROW(JsonCoroutine::Deserialize("[1, 2"), base::OutOfRange);
  EXPECT_THROW(JsonCoroutine::Deserialize("[1e3]"), base::BadFormat);
  JsonCoroutine readable(Value::map({{"a", 1}, {"b", Value::list({true})}}));
  readable.makeHumanReadable = true;
  while (readable.MoveNext()) {
  }
  EXPECT_EQ(readable.Text(), Json::SerializeHumanReadable(Value::map({{"a", 1}, {"b", Value::list({true})}})));
}

TEST(OldNames, AFailedAssertionNamesBothValues) {
  const auto one = std::make_shared<int>(1), same = one, other = std::make_shared<int>(1);
  Assert::Same(one, same);
  Assert::NotSame(one, other);
  EXPECT_EQ(failure([&] { Assert::Same(one, other); }), "Assertion Failed! 1 expected, but is not same as 1 actual.");
  EXPECT_FALSE(std::shared_ptr<RoutineBody>(Assert::Becomes(1, std::function<int()>(), 5.0f))->MoveNext());

  forms::TrackedResults::TrackAllResults = true;
  const Result<int> lost = Result<int>::Error(7, "gone");
  EXPECT_TRUE(forms::TrackedResults::DrainTrackedResults().empty());
  EXPECT_EQ((forms::UncheckedErrorEventArgs{lost, "main"}.ToString()),
            "[Result: " + lost.ToString() + ", Stack trace on creation: \nmain]");
}

TEST(OldNames, ConsoleLinesReachTheLogUnlessTheyCameFromIt) {
  LogRecorder lines;
  forms::LogCallbackForwarder forwarder(std::make_shared<Logger>("Old.Console"), true);
  forwarder.Handler("slow", "at Draw", engine::ConsoleKind::Warning);
  forwarder.Handler("our own", "at QLogger.Write", engine::ConsoleKind::Error);
  EXPECT_EQ(lines.take(), std::vector<std::string>{"WARN slow\nat Draw"});
}

TEST(OldNames, AnswersOfPluginsArriveAsText) {
  PluginCallbacks plugins;
  std::vector<std::string> seen;
  const std::string id = RegisterCallback(
      plugins,
      [&](const PluginCallbackData& data) { seen.push_back(data.Data().value_or("none") + data.Error().value_or("")); },
      true);
  plugins.InvokeCallback(R"({"callbackId": ")" + id + R"(", "data": "bought"})");
  plugins.InvokeCallback(R"({"callbackId": ")" + id + R"(", "data": {"a": 1}, "error": "late"})");
  EXPECT_EQ(seen, (std::vector<std::string>{"bought", "nonelate"}));
  EXPECT_EQ(forms::PluginCallbackResult("7", "bought", {}).ToString(),
            R"({"callbackId":"7","data":"bought","error":null})");
}
