/*
 * Pins down how text is measured, cut, compared and searched, how cultures are looked up by name,
 * and how patterns match and give up. The expected numbers mix two scales: UTF-16 units for
 * lengths and cuts, UTF-8 bytes for the positions that a search returns. The tests share no state.
 */
#include "base/text/text.h"

#include "base/error/error.h"
#include "base/text/culture.h"
#include "base/text/pattern.h"

using namespace base;

TEST(Text, CountsAndCutsInUnits) {
  const std::string house = "a\U0001F3E0b";
  EXPECT_EQ(utf16Length(house), 4u);
  // The emoji takes units 1 and 2, so a cut at unit 2 splits it. A lone half is no valid UTF-8,
  // yet appendText must join both halves to the original bytes.
  const std::string left = utf16Substring(house, 0, 2), right = utf16Substring(house, 2);
  EXPECT_EQ(toValidUtf8(left), "a\uFFFD");
  std::string joined = left;
  appendText(joined, right);
  EXPECT_EQ(joined, house);
  EXPECT_EQ(shortened(house, 2), "a");
  EXPECT_EQ(byteAt(house, 3), 5u);
  EXPECT_EQ(unitAt(house, 3), 1u);
  EXPECT_FALSE(isWellFormed("\xC0\x80"));
  EXPECT_EQ(toValidUtf8("\xF0\x9F"
                        "x"),
            "\uFFFD\uFFFDx");
}

TEST(Text, IsComparedAndFoundWhateverItsCase) {
  EXPECT_TRUE(equalIgnoringCase("Größe", "GRÖßE"));
  EXPECT_FALSE(equalIgnoringCase("Location-2", "location"));
  EXPECT_FALSE(equalIgnoringCase("location", "Location-2"));
  // Counts bytes: ß takes two, so the 11 characters before the match fill 12 bytes.
  EXPECT_EQ(findIgnoringCase("ein großer PARK", "Park"), 12u);
  EXPECT_EQ(findIgnoringCase("ein Par", "Park"), std::string_view::npos);
}

TEST(Culture, KnowsNamesSignsAndCase) {
  const Culture de = Culture::named("de_DE");
  EXPECT_EQ(de.name(), "de-DE");
  EXPECT_EQ(de.language(), "de");
  EXPECT_EQ(de.nativeName(), "Deutsch (Deutschland)");
  EXPECT_EQ(de.dates().shortDate, "dd.MM.yy");
  EXPECT_EQ(Culture::named("lv").dates().longDate, "dddd, yyyy. 'gada' d. MMMM") << "the word is no pattern";
  EXPECT_EQ(Culture::named("ru").dates().months[0], "январь");
  EXPECT_EQ(Culture::named("ru").dates().monthsGenitive[0], "января");
  EXPECT_EQ(Culture::named("tr").upper("i"), "İ");
  EXPECT_EQ(Culture::invariant().upper("iß"), "ISS");
  EXPECT_EQ(Culture().language(), "iv");
  for (const char* unknown : {"xx-YY", "english", "de-QX", "../../etc"})
    EXPECT_THROW(Culture::named(unknown), NotFound) << unknown;
}

TEST(Pattern, FindsGroupsAndReplaces) {
  const Pattern pattern("(\\w+)@(\\w+)(\\.de)?");
  const auto match = pattern.first("über: anna@berg!");
  ASSERT_TRUE(match);
  EXPECT_EQ(match->begin, 7u);
  EXPECT_EQ(match->groups[1], "anna");
  EXPECT_FALSE(match->groups[3]);
  EXPECT_EQ(pattern.replaced("a@b, c@d.de", "$2 $1$3 $9"), "b a $9, d c.de $9");
  EXPECT_TRUE(Pattern("a.b").isFoundIn("a\rb"));
  EXPECT_FALSE(Pattern("a.b").isFoundIn("a\nb"));
  EXPECT_THROW(Pattern("(a"), BadFormat);
}

TEST(Pattern, GivesUpOnEndlessSearches) {
  // Forty letters can be shared out among the nested repeats in 2^39 ways, and without a "b" none
  // of them leads to a match.
  EXPECT_THROW(Pattern("(a+)+b").isFoundIn(std::string(40, 'a')), TimedOut);
  EXPECT_TRUE(Pattern("(a|b)*c").isFoundIn(std::string(100'000, 'a') + "c"));
}
