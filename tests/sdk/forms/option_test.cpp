/*
 * Checks the small value types: options, eithers, results, the property notifier and the splitting
 * of flags. They are compared by value and by their text, which also shows cases that look alike,
 * such as an option holding an empty text. The enum at the top and its table of names serve the
 * result and flag tests.
 */
#include "sdk/forms/option.h"

#include "sdk/core/result.h"
#include "sdk/forms/either.h"
#include "sdk/forms/enum_utils.h"
#include "sdk/forms/property_notifier.h"
#include "sdk/forms/unit.h"

using namespace sdk;

namespace {

// AC is A and C together, 1 + 4 = 5, so it is no single flag.
enum class Flag { None = 0, A = 1, B = 2, C = 4, AC = 5 };

}  // namespace

template <>
struct base::Names<Flag> {
  static constexpr EnumName list[] = {
      {"None", Flag::None}, {"AC", Flag::AC}, {"A", Flag::A}, {"B", Flag::B}, {"C", Flag::C}};
};

TEST(Option, ComparesByValueAndWalksOverWhatIsThere) {
  const auto five = Option<int>::Some(5);
  // Equality looks at the value alone, and an empty option counts as the default, here 0.
  // Contains, further down, does tell the two apart.
  EXPECT_EQ(Option<int>::Some(0), Option<int>::None());
  EXPECT_EQ(five.ToString() + Option<int>().ToString(), "Some(5)None");
  EXPECT_EQ(Option<base::OptText>::Some(std::nullopt).ToString(), "Some()");
  EXPECT_TRUE(Option<const int*>::Create(nullptr).IsEmpty());
  // The first element is null and decides the result; the search does not go on to "b".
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
  // The same number on different sides is not equal.
  EXPECT_NE((Either<int, int>::Left(5)), (Either<int, int>::Right(5)));

  EXPECT_EQ((Either<base::OptText, int>(base::OptText()).ToString()), "Either(Left())");
  EXPECT_EQ((Result<Unit, Flag>::Success({}).ToString()), "Success: ()");

  PropertyUpdatedNotifier<std::string> notifier;
  std::string changed;
  const auto on = notifier.PropertyUpdated.on([&](const std::string& name) { changed += name; });
  int level = 1;
  // An equal value is neither stored nor announced. The next call does both, which gives "level"
  // and 2.
  EXPECT_FALSE(notifier.TryNotifyPropertyUpdated(level, 1, std::string("level")));
  EXPECT_TRUE(notifier.TryNotifyPropertyUpdated(level, 2, std::string("level")));
  EXPECT_EQ(changed + std::to_string(level), "level2");
}

TEST(EnumUtils, ListsTheFlagsOfAValue) {
  using Flags = std::vector<Flag>;
  EXPECT_EQ(EnumUtils::GetFlags(Flag::AC), (Flags{Flag::A, Flag::C}));
  // The two switches add the zero value and the combined one; the result is in order of value, not
  // of the table.
  EXPECT_EQ(EnumUtils::GetFlags(Flag::AC, true, true), (Flags{Flag::None, Flag::A, Flag::C, Flag::AC}));
}
