// Options, eithers, caches, checks, queries and the like.
#include "sdk/content/manifest.h"
#include "sdk/core/result.h"
#include "sdk/forms/assert.h"
#include "sdk/forms/auto_cache.h"
#include "sdk/forms/command_line.h"
#include "sdk/forms/content_names.h"
#include "sdk/forms/either.h"
#include "sdk/forms/enum_utils.h"
#include "sdk/forms/object_pool.h"
#include "sdk/forms/option.h"
#include "sdk/forms/property_notifier.h"
#include "sdk/forms/string_serializer.h"
#include "sdk/forms/string_util.h"
#include "sdk/forms/unit.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;

namespace {

enum class Flag { None = 0, A = 1, B = 2, C = 4, AC = 5 };

}  // namespace

template <>
struct base::Names<Flag> {
  static constexpr EnumName list[] = {
      {"None", Flag::None}, {"AC", Flag::AC}, {"A", Flag::A}, {"B", Flag::B}, {"C", Flag::C}};
};

TEST(Option, ComparesByValueAndWalksOverWhatIsThere) {
  const auto five = Option<int>::Some(5);
  EXPECT_EQ(Option<int>::Some(0), Option<int>::None());
  EXPECT_EQ(five.ToString() + Option<int>().ToString(), "Some(5)None");
  EXPECT_EQ(Option<base::OptText>::Some(std::nullopt).ToString(), "Some()");
  EXPECT_TRUE(Option<const int*>::Create(nullptr).IsEmpty());
  EXPECT_TRUE(OptionExtensions::FirstOption(std::vector<base::OptText>{std::nullopt, "b"}).IsEmpty());
  EXPECT_FALSE(Option<int>().Contains(0));
  EXPECT_EQ(five.Map([](int v) { return v + 0.5; }).Value(), 5.5);
  EXPECT_TRUE(five.Filter([](int v) { return v > 9; }).IsEmpty());
  EXPECT_EQ(five.FlatLookup(std::map<int, std::string>{{5, "five"}}).ToString(), "Some(five)");
#if !defined(__clang__) || __clang_major__ >= 16  // older ones cannot read the views of g++'s library
  int sum = 0;
  for (const int value : OptionExtensions::Flatten(std::vector{five, Option<int>(), Option<int>::Some(6)}))
    sum += value;
  EXPECT_EQ(sum, 11);
#endif
  EXPECT_EQ((Either<int, std::string>(5).ToString()), "Either(Left(5))");
  EXPECT_NE((Either<int, int>::Left(5)), (Either<int, int>::Right(5)));

  EXPECT_EQ((Either<base::OptText, int>(base::OptText()).ToString()), "Either(Left())");
  EXPECT_EQ((Result<Unit, Flag>::Success({}).ToString()), "Success: ()");

  PropertyUpdatedNotifier<std::string> notifier;
  std::string changed;
  const auto on = notifier.PropertyUpdated.on([&](const std::string& name) { changed += name; });
  int level = 1;
  EXPECT_FALSE(notifier.TryNotifyPropertyUpdated(level, 1, std::string("level")));
  EXPECT_TRUE(notifier.TryNotifyPropertyUpdated(level, 2, std::string("level")));
  EXPECT_EQ(changed + std::to_string(level), "level2");
}

TEST(ObjectPool, ReusesTheObjectReturnedLast) {
  std::string heard;
  ObjectPool<std::string> pool([&](const std::string& text) { heard += "get " + text + ";"; },
                               [&](const std::string& text) { heard += "release " + text + ";"; });
  auto first = pool.Get(), second = pool.Get();
  *first = "a", *second = "b";
  pool.Release(std::move(first));
  pool.Release(std::move(second));
  pool.Release(nullptr);
  EXPECT_EQ(*pool.Get(), "b");
  EXPECT_EQ(*pool.Get(), "a");
  EXPECT_EQ(*pool.Get(), "");
  EXPECT_EQ(heard, "get ;get ;release a;release b;get b;get a;get ;");
}

TEST(StringSerializer, ReadsIntoWhatIsKnown) {
  using namespace localization;
  const auto holding = [](const char* key, const char* text) {
    LocPackage package;
    LocString entry;
    entry.Value = package.AddStringData(text);
    package.Bundles["Menu"].Strings.set(key, entry);
    return package;
  };
  const StringBinarySerializer serializer;
  std::stringstream bytes;
  serializer.Serialize(holding("Play", "Spielen"), nullptr, bytes, ExportVariant::Gendered);
  const LocPackage known = holding("Stop", "Halt");
  const auto read = serializer.Deserialize(bytes, "any", &known, ExportVariant::Basic);
  ASSERT_TRUE(read.IsSuccessful());
  const LocPackage& merged = read.SuccessValue();
  EXPECT_EQ(merged.GetString(merged.Find("Menu", "Play")->Value), "Spielen");
  EXPECT_EQ(merged.GetString(merged.Find("Menu", "Stop")->Value), "Halt");
  std::stringstream damaged("no package");
  EXPECT_FALSE(serializer.Deserialize(damaged, "any", &known, ExportVariant::Basic).IsSuccessful());
}

TEST(AutoCache, KeepsTheFirstAndLoadsTheRest) {
  std::string loaded;
  AutoCache<char, int> cache([&](char c) { return loaded += c, 1; }, 2);
  for (const char c : {'a', 'b', 'c', 'c', 'a'}) cache.GetOrCache(c);
  cache.Flush();
  cache.GetOrCache('c');
  EXPECT_EQ(loaded, "abccc");
}

TEST(Uri, QueriesStayAsWritten) {
  using Query = UriUtils::Query;
  EXPECT_EQ(UriUtils::GetQueryInfoList("https://h/p?a=1&b&c=x=y;;d=&=&=e#f?g=1"),
            (Query{{"a", "1"}, {"b", ""}, {"c", "x=y"}, {"d", ""}, {"e", ""}}));
  EXPECT_EQ(UriUtils::GetQueryInfoList("/p?a=1"), Query());
  EXPECT_EQ(UriUtils::AddQueryInfoList("https://h", {{"k", "v"}, {"n", std::nullopt}}), "https://h?k=v&n=");
  EXPECT_EQ(UriUtils::AddQueryInfoList("https://h?a=1#f", {{"k", "v"}}), "https://h?a=1&k=v#f");
  EXPECT_EQ(StringUtil::ParseInt("12.5", 7), 7);
  EXPECT_EQ(StringUtil::ParseFloat("1,000.5", 0), 1000.5f);
  EXPECT_FALSE(StringUtil::ParseBool(" FALSE ", true));
}

TEST(EnumUtils, ListsTheFlagsOfAValue) {
  using Flags = std::vector<Flag>;
  EXPECT_EQ(EnumUtils::GetFlags(Flag::AC), (Flags{Flag::A, Flag::C}));
  EXPECT_EQ(EnumUtils::GetFlags(Flag::AC, true, true), (Flags{Flag::None, Flag::A, Flag::C, Flag::AC}));
}

TEST(CommandLine, ReadsBothStreamsAtOnce) {
  LogRecorder log;
  // First writes more to the error stream than a pipe can hold.
  const auto result = CommandLine::Run("sh", {"-c", "head -c 200000 /dev/zero >&2; echo a; exit 3"});
  EXPECT_EQ(result.ExitCode, 3);
  EXPECT_EQ(result.StdOut, "a\n");
  EXPECT_EQ(result.StdErr.size(), 200'000u);
  EXPECT_EQ(CommandLine::Run("echo", {"$HOME;"}).CombinedOutput, "$HOME;\n");
  EXPECT_TRUE(CommandLine::Run("echo", {std::string(1537, 'x')}).Exception);
  EXPECT_THROW(CommandLine::RunAndThrowOnError("echo", {std::string(1537, 'x')}), base::BadArgument);
  EXPECT_THROW(CommandLine::Run("/no/such/program", {}), base::IoError);
  EXPECT_THROW(CommandLine::RunAndThrowOnError("false", {}), base::Error);
}

TEST(Assert, ThrowsOrTellsTheCallback) {
  const auto message = [](const std::function<void()>& call) {
    try {
      call();
    } catch (const AssertionException& e) {
      return e.message();
    }
    return std::string("held");
  };
  EXPECT_EQ(message([] { Assert::Equal(std::string("a"), "a"); }), "held");
  EXPECT_EQ(message([] { Assert::Equal(1, 2); }), "Assertion Failed! 1 expected, but 2 actual.");
  EXPECT_EQ(message([] { Assert::True(false, "{0} of {1}", 1, 2); }), "Assertion Failed! 1 of 2");
  std::string heard;
  Assert::EnableAssertCallback([&](const AssertionException& e) { heard = e.message(); });
  EXPECT_EQ(message([] { Assert::Fail(); }), "held");
  Assert::DisableAssertCallback();
  EXPECT_EQ(heard, "Assertion Failed! ");
}

TEST(HashUtil, ReadsDigits) {
  for (const auto& [digit, number] : {std::pair{'0', 0}, {'9', 9}, {'a', 10}, {'F', 15}, {'g', -1}, {'\0', -1}})
    EXPECT_EQ(forms::HashUtil::HexCharToInt(digit), number) << digit;
}

TEST(RateLimiterStream, NeedsATarget) {
  EXPECT_THROW(forms::RateLimiterStream::Make(nullptr), base::BadArgument);
  base::MemoryStream target;
  forms::RateLimiterStream::Make(&target)->write("street");
  EXPECT_EQ(target.bytes(), "street");
}

TEST(DictionaryUtil, ReadsLooseJson) {
  using content::DictionaryUtil, content::PublishLocation;
  const base::Value dict = base::Value::map({{"name", "park"},
                                             {"size", "12"},
                                             {"share", 0.5},
                                             {"where", "download"},
                                             {"list", base::Value::list({1, 2})},
                                             {"none", {}}});
  EXPECT_EQ(DictionaryUtil::GetType<std::string>(dict, "name"), "park");
  EXPECT_EQ(DictionaryUtil::GetType<int64_t>(dict, "size"), std::nullopt) << "the value is a text";
  EXPECT_EQ(DictionaryUtil::GetType<double>(dict, "share"), 0.5);
  EXPECT_EQ(DictionaryUtil::GetNullableType<int64_t>(dict, "size"), 12);
  EXPECT_EQ(DictionaryUtil::GetNullableType<int64_t>(dict, "none"), std::nullopt);
  EXPECT_THROW(DictionaryUtil::GetNullableType<int64_t>(dict, "name"), base::Error);
  EXPECT_EQ(DictionaryUtil::GetEnum<PublishLocation>(dict, "where", true), PublishLocation::Download);
  EXPECT_THROW(DictionaryUtil::GetEnum<PublishLocation>(dict, "name", true), base::BadFormat);
  const auto twice = [](const base::Value& item) { return 2 * Convert<int32_t>(item); };
  EXPECT_EQ(DictionaryUtil::MapList(dict, "list", twice), (std::vector{2, 4}));
  EXPECT_EQ(DictionaryUtil::MapList(dict, "missing", twice), std::nullopt);
}
