// The readable sources, through the compiler, the file form and the translator, to what the player reads.
#include "content/texts_tool/text_compiler.h"

#include <gtest/gtest.h>

#include "base/data/random.h"
#include "base/io/files.h"
#include "sdk/localization/qloc.h"

namespace content {
namespace {

using namespace sdk::localization;
using base::Any;

// Gives the bytes of a package file, as the game would load them, not the package in memory.
// Unless told otherwise it keeps each text.
std::string compilePackage(
    const std::string& source, std::function<bool(std::string_view)> wanted = [](auto) { return true; }) {
  return WritePackage(compileTexts(source, "source.json", wanted));
}

// Files by path; all others are missing.
struct Files : LocaleAssets {
  std::map<std::string, std::string> deliveredFiles, builtInFiles;
  std::vector<std::string> DeliveredFiles() const override {
    std::vector<std::string> paths;
    for (const auto& [path, bytes] : deliveredFiles) paths.push_back(path);
    return paths;
  }
  std::optional<std::string> OpenDelivered(const std::string& path) const override {
    // Delivered files are kept under full paths but asked for by their ending: "en_US/game.bytes"
    // would find "/data/text/en_US/game.bytes". If several fit, the first in the order of the map
    // is taken.
    for (const auto& [full, bytes] : deliveredFiles)
      if (full.ends_with(path)) return bytes;
    return std::nullopt;
  }
  std::optional<std::string> LoadBuiltIn(const std::string& path) const override {
    // Built-in files, in contrast, need the exact path.
    const auto found = builtInFiles.find(path);
    return found == builtInFiles.end() ? std::nullopt : std::optional(found->second);
  }
};

// A complete localization package on top of files in memory. The order of the fields matters: the
// package reads the files through its callbacks, and the translator is a reference into the
// package.
struct Texts : testing::Test {
  Files files;
  // The callbacks look into the maps when they are called, so a test can change or remove files
  // and then load again.
  LocalizationPackage package{{},
                              [this](const std::string& path) { return FindLocaleResource(files, path); },
                              [this](const std::string& code) { return LocaleFilesOf(files, code); }};
  Translator& translator = package.Translator();

  // Writes the start-up file, registers the locale and loads its strings, in that order, since
  // loading looks for the file. A later call with another code makes that language the current
  // one.
  void loadLocale(const std::string& code, const std::string& source) {
    files.builtInFiles["Localization/Startup/" + code + ".bytes"] = compilePackage(source);
    package.LocaleSelector().RegisterLocale(std::make_shared<const Locale>(code));
    LoadPreferredStrings(package, code);
  }
};

TEST_F(Texts, PlaceholdersAndPluralsAreFilledIn) {
  loadLocale("en_US", R"({"Main": {
    "wins": "{who} wins", "the": "The {who}", "empty": "", "plain": "You have {coins} coins", "x": "{a}{b}",
    "coin": {"text": "coin", "forms": {"plural": "coins"}},
    "found": {"text": "{who} found his hat", "forms": {"who=fem": "{who} found her hat"}},
    "city": {"text": "{who} city", "asks": {"who": "possessive"}}}})");
  // A value at the start of a sentence gets a capital, also where that letter takes more than one
  // byte, as in "émile". After "The " it stays as it was given.
  EXPECT_EQ(translator.TNamed("Main", "wins", {{"who", Any("anna")}}), "Anna wins");
  EXPECT_EQ(translator.TNamed("Main", "wins", {{"who", Any("émile")}}), "Émile wins");
  // A value that the text has no placeholder for is ignored.
  EXPECT_EQ(translator.TNamed("Main", "the", {{"who", Any("anna")}, {"else", Any(1)}}), "The anna");
  EXPECT_EQ(translator.TNamed("Main", "plain", {{"coins", Any(1.5)}}), "You have 1.5 coins");
  // No value is given for {a}, so it leaves nothing behind, not even its name.
  EXPECT_EQ(translator.TNamed("Main", "x", {{"b", Any("2")}}), "2");
  // The compiler turns names into numbers, here {coins} into {0}. T returns that stored form, and
  // GetOriginalString puts the names back.
  EXPECT_EQ(translator.T("Main", "plain"), "You have {0} coins");
  EXPECT_EQ(translator.GetOriginalString("Main", "plain"), "You have {coins} coins");
  // Three ways to have no text: an unknown key and an empty text give the key in brackets, while
  // an unknown package gives the bare key.
  EXPECT_EQ(translator.T("Main", "nothing") + translator.T("Main", "empty") + translator.T("None", "key"),
            "[nothing][empty]key");

  // TK makes a word that still knows its count, so the form is chosen when it is put into the
  // sentence: 1 gives "coin", 3 gives "coins".
  const auto coins = [&](int count) {
    return translator.TNamed("Main", "the", {{"who", Any(translator.TK("Main", "coin", base::Decimal(count)))}});
  };
  EXPECT_EQ(coins(1) + ", " + coins(3), "The coin, The coins");
  // The gender of the name chooses the wording of the sentence, and its case does not matter.
  // There is no wording for "masc", so Bo gets the basic text.
  EXPECT_EQ(translator.TNamed("Main", "found", {{"who", Any(translator.TN("Ida", "FEM"))}}), "Ida found her hat");
  EXPECT_EQ(translator.TNamed("Main", "found", {{"who", Any(translator.TN("Bo", "masc"))}}), "Bo found his hat");
  // The text asks for the possessive of {who}. A name that ends in s gets just the apostrophe.
  EXPECT_EQ(translator.TNamed("Main", "city", {{"who", Any(translator.TN("James"))}}), "James' city");
  // "f" is not among the words for a gender. The answer is null, not a name without a gender.
  EXPECT_EQ(translator.TN("Bo", "f"), nullptr);
}

TEST_F(Texts, GermanDeclinesAndContracts) {
  loadLocale("de_DE", base::readText("tests/content/texts_tool/german.json"));
  const auto word = [&](const char* key, int count = 1) {
    return Any(translator.TK("Dialogs", key, base::Decimal(count)));
  };
  // The article merges with the preposition and follows the gender of the word: "zu dem Bahnhof"
  // becomes "zum Bahnhof", and "zu der Post" becomes "zur Post".
  EXPECT_EQ(translator.TNamed("Dialogs", "RideTo", {{"place", word("Station")}}), "Der Bus fährt zum Bahnhof.");
  EXPECT_EQ(translator.TNamed("Dialogs", "RideTo", {{"place", word("PostOffice")}}), "Der Bus fährt zur Post.");
  // When the word cannot be put into the sentence, the key is returned in place of the whole text.
  EXPECT_EQ(translator.TNamed("Dialogs", "RideTo", {{"place", word("Harbour")}}), "RideTo");  // no sentence with a gap
  // The same word as in the first line, now as an object, needs "den" and not "dem".
  EXPECT_EQ(translator.TNamed("Dialogs", "Build", {{"building", word("Station")}}), "Baue den Bahnhof!");
  // A plain number is filled in without grouping, so 1234 has no dot here, although formatNumber
  // below does group.
  EXPECT_EQ(translator.TNamed("Dialogs", "Earned", {{"count", Any(1234)}, {"coin", word("Coin", 1234)}}),
            "Du hast 1234 Münzen verdient.");
  // The number shown and the count of the word are separate values: 1.5 is written with a comma,
  // while the word was made with 1 and stays singular.
  EXPECT_EQ(translator.TNamed("Dialogs", "Earned", {{"count", Any(1.5)}, {"coin", word("Coin", 1)}}),
            "Du hast 1,5 Münze verdient.");
  // German adds the s without an apostrophe, unlike the English "James'" above.
  EXPECT_EQ(translator.TNamed("Dialogs", "CityOf", {{"who", Any(translator.TN("Anna"))}}), "Annas Stadt");
  EXPECT_EQ(package.Formatter().formatDate(base::Date::of(2024, 3, 9), "longDate"), "9. März 2024");
  EXPECT_EQ(package.Formatter().formatNumber(1234567.891, ""), "1.234.567,891");
}

TEST_F(Texts, TurkishThaiArabicAndRussianKeepTheirRules) {
  loadLocale("tr_TR", R"({"M": {"k": "{who} geldi"}})");
  // The Turkish capital of i keeps its dot. The usual rule would give "Istanbul".
  EXPECT_EQ(translator.TNamed("M", "k", {{"who", Any("istanbul")}}), "İstanbul geldi");
  loadLocale("ar_EG",
             R"({"M": {"house": {"text": "بيت", "forms": {"two": "بيتان", "plural": "بيوت"}}, "k": "{what}"}})");
  const auto houses = [&](int count) {
    return translator.TNamed("M", "k", {{"what", Any(translator.TK("M", "house", base::Decimal(count)))}});
  };
  // One takes the basic text, two has its own dual form, and five takes the plural. The words are
  // joined without a separator.
  EXPECT_EQ(houses(1) + houses(2) + houses(5), "بيتبيتانبيوت");
  loadLocale("ru_RU",
             R"({"M": {"house": {"text": "дом", "forms": {"few": "дома", "plural": "домов"}}, "k": "{n} {what}"}})");
  const auto dom = [&](int n) {
    return translator.TNamed("M", "k", {{"n", Any(n)}, {"what", Any(translator.TK("M", "house", base::Decimal(n)))}});
  };
  // The last digit decides in Russian: 21 goes like 1, 22 takes "few", and 25 takes the form that
  // the source calls "plural".
  EXPECT_EQ(dom(21) + ", " + dom(22) + ", " + dom(25), "21 дом, 22 дома, 25 домов");
  loadLocale("th_TH", R"({"QLocDateTimeFormats": {"date": "{d} {M} {yyyy}"}})");
  // Thai dates count years in the Buddhist era, 543 ahead: 2024 becomes 2567. The pattern comes
  // from the loaded package.
  EXPECT_EQ(package.Formatter().formatDate(base::Date::of(2024, 1, 2), "date"), "2 มกราคม 2567");
}

TEST_F(Texts, DurationsFollowTheTranslatorsPatterns) {
  // These are the shipped English texts, so a change to their patterns for durations can break the
  // lines below.
  loadLocale("en_US", base::readText("content/text/en_US.json"));
  const LocaleFormatter& f = package.Formatter();
  // The rest is rounded to the nearest minute: 3700 seconds are 61.7 minutes and 3725 are 62.1, so
  // both give 62, which is 1 hour 2 minutes.
  for (const int seconds : {3700, 3725}) EXPECT_EQ(f.formatRelativeTime(seconds, "+"), "in 1 hour 2 minutes");
  // This pattern stops at hours, so the last 61 seconds are dropped.
  EXPECT_EQ(f.formatRelativeTime(86400 + 3600 + 61, "dh"), "1 day 1 hour");
  // Below a minute the seconds are named. From exactly 60 on it is minutes, with the singular for
  // one.
  EXPECT_EQ(f.formatRelativeTime(30, "d-"), "30 seconds ago");
  EXPECT_EQ(f.formatRelativeTime(60, "d-"), "1 minute ago");
  // 5000 / 3600 is 1.389, shown with one decimal.
  EXPECT_EQ(f.formatRelativeTime(5000, "d."), "1.4 hours");
  EXPECT_EQ(f.formatRelativeTime(0, "%"), "0s");
  // The short form cuts off and does not round up: 2500 is "2K", not "3K". Numbers below 1000 stay
  // as they are, and 1000 is the first to be shortened.
  EXPECT_EQ(f.formatNumber(2500, "shortNumber") + f.formatNumber(999, "shortNumber"), "2K999");
  EXPECT_EQ(f.formatNumber(1000, "shortNumber"), "1K");
  // An unknown pattern throws, so a misspelt one cannot reach the player as an odd text.
  EXPECT_THROW(f.formatRelativeTime(5, "?"), base::Error);
  EXPECT_THROW(f.formatCurrency(5, "EUR", ""), base::Error);
}

TEST_F(Texts, PlacesAreFilledByNameAndAMissingTextIsABlank) {
  loadLocale("en_US", R"({"Main": {"plain": "You have {coins} coins"}})");
  // QLoc keeps this pointer for the whole program, so the end of the test takes it back before the
  // fixture destroys the package.
  QLoc::Use(&package);
  // The values come in pairs, a name and then what stands for it.
  EXPECT_EQ(QLoc::T2("Main", "plain", {Any("coins"), Any(7)}), "You have 7 coins");
  // An empty key and an empty package each give one space, hence the two spaces.
  EXPECT_EQ(QLoc::T("Main", "") + QLoc::T("", "plain"), "  ");
  // A name without its value, and a name that is not a text, are mistakes of the caller and throw.
  EXPECT_THROW(QLoc::T2("Main", "plain", {Any("coins")}), base::BadArgument);
  EXPECT_THROW(QLoc::T2("Main", "plain", {Any(1), Any(7)}), base::BadArgument);

  // A label that shows a text updates when the locale changes.
  loadLocale("de_DE", R"({"Main": {"plain": "Du hast {coins} Münzen"}})");
  std::string label;
  // The callback asks for the text anew, so the strings of the new locale must be in place before
  // the event is sent; otherwise the label would show the previous language.
  const base::Subscription localeSubscription = package.LocaleSelector().LocaleChanged.on([&](const LocalePtr&) {
    label = QLoc::T2("Main", "plain", {Any("coins"), Any(7)});
  });
  package.LocaleSelector().ChangeLocale("en_US");
  EXPECT_EQ(label, "You have 7 coins");
  package.LocaleSelector().ChangeLocale("de_DE");
  EXPECT_EQ(label, "Du hast 7 Münzen");
  QLoc::Use(nullptr);
}

// Goes down step by step: a good download, a cut one, and then no files at all.
TEST_F(Texts, DamagedDownloadsLeaveTheBuiltInTexts) {
  const std::string good = compilePackage(R"({"Main": {"title": "Delivered", "word": "Hello {who}"}})");
  files.builtInFiles["Localization/Startup/en_US.bytes"] =
      compilePackage(R"({"Startup": {"hello": "Hello"}, "Main": {"title": "Built in"}})");
  files.deliveredFiles["/data/text/en_US/game.bytes"] = good;
  // There are no German files, so the request for de_DE ends with the English ones.
  LoadPreferredStrings(package, "de_DE");
  EXPECT_EQ(translator.T("Main", "title"), "Built in");  // the start-up package wins

  // Three missing bytes at the end are enough for the whole download to be refused, and the error
  // says so.
  files.deliveredFiles["/data/text/en_US/game.bytes"] = good.substr(0, good.size() - 3);
  EXPECT_EQ(translator.ReloadStrings(nullptr).ErrorValue(), LoadError::InvalidFormat);
  // The new wording shows that the built-in file was read again, and that "hello" does not come
  // from the load before.
  files.builtInFiles["Localization/Startup/en_US.bytes"] = compilePackage(R"({"Startup": {"hello": "Hello again"}})");
  LoadPreferredStrings(package, "en_US");
  EXPECT_EQ(translator.T("Startup", "hello"), "Hello again") << "only these can still be read";

  // With nothing left to read the error is NotFound, which tells missing files from damaged ones.
  files.builtInFiles.clear();
  files.deliveredFiles.clear();
  EXPECT_EQ(translator.ReloadStrings(nullptr).ErrorValue(), LoadError::NotFound);
}

TEST(PackageFile, RefusesEveryCutAndSurvivesRandomDamage) {
  const std::string good = compilePackage(base::readText("tests/content/texts_tool/german.json"));
  const auto read = ReadPackage(good);
  ASSERT_TRUE(read.IsSuccessful());
  // Reading and writing again must give the same bytes, so nothing is lost or reordered on the
  // way.
  EXPECT_EQ(WritePackage(read.SuccessValue()), good);
  // Tries each length from the empty file to one byte short of the whole. The assertion stops at
  // the first one that is accepted.
  for (size_t size = 0; size < good.size(); ++size) {
    ASSERT_EQ(ReadPackage(std::string_view(good).substr(0, size)).ErrorValue(), DeserializationError::InvalidFormat)
        << size;
  }
  // The fixed seed makes the same damage in each run, so a failure can be repeated.
  base::Random random(1);
  for (int round = 0; round < 20000; ++round) {
    std::string bad = good;
    for (int i = random.between(1, 5); i > 0; --i)
      bad[random.between(0, static_cast<int>(bad.size()))] = static_cast<char>(random.next());
    const auto result = ReadPackage(bad);
    // Damage inside the letters of a text may still leave a readable package. What it says is not
    // checked, just that it can be merged and read without a crash.
    if (!result.IsSuccessful()) continue;
    LocPackage merged = result.SuccessValue();
    // Merging a package with its own copy makes each of its keys a duplicate.
    merged.Merge(result.SuccessValue());
    for (const auto& [name, bundle] : merged.Bundles)
      for (const auto& [key, record] : bundle.Strings) (void)merged.GetString(record.Value);
  }
  // The version stands in the first byte and is checked before the rest, so this one byte is
  // enough for a clear message.
  EXPECT_EQ(ReadPackage("\x02").ErrorInfo()->Message, "Expected locale version 1, found 2");
}

TEST(TextCompiler, NamesFileLineTextAndCause) {
  const std::pair<const char*, const char*> rows[] = {
      {R"({"A": {"k": "{who"}})", "xx.json:1: A/k: a placeholder is opened with { but never closed"},
      {R"({"A": {"k": {"text": "x", "is": "femm"}}})", "xx.json:1: A/k: \"femm\" is not a grammatical word"},
      {R"({"A": {"k": {"text": "{a}", "forms": {"b=fem": "x"}}}})", "xx.json:1: A/k: the text has no placeholder {b}"},
      {R"({"A": {"k": {"text": "{a}", "forms": {"a=fem": "{b}"}}}})",
       "xx.json:1: A/k: the wording for \"a=fem\" has a placeholder that the text lacks"},
      {R"({"A": {"k": {"text": "{a}", "form": {}}}})", "xx.json:1: A/k: \"form\" is not a field of a text"},
      {"{\"A\": {\n// \"k\": 1,\n\"K\": \"\\\"k\\\":\", \"l\": {\"text\": \"k\"},\n\n\"k\": 5,\n\"m\": 6}}",
       "xx.json:5: A/k: expected a text or a record with \"text\"\n"
       "xx.json:6: A/m: expected a text or a record with \"text\""}};
  for (const auto& [source, message] : rows) {
    try {
      compileTexts(source, "xx.json", [](auto) { return true; });
      // Reached only when the compiler accepted a source that it should refuse.
      ADD_FAILURE() << source;
    } catch (const base::BadFormat& error) {
      EXPECT_EQ(error.message(), message);
    }
  }
}

TEST(Translation, IsCompletedWithEnglishAndMayOnlyHaveItsTextsAndPlaceholders) {
  const auto all = [](auto) { return true; };
  const LocPackage english =
      compileTexts(R"({"A": {"hello": "Hello {player}", "bye": "Bye"}, "B": {"x": "{a}{b}"}})", "en_US.json", all);
  const auto text = [](const LocPackage& package, const char* key) {
    return std::string(package.GetString(package.Find("A", key)->Value));
  };
  const LocPackage french = compileTranslation(R"({"A": {"hello": "Salut {player}"}})", "fr_FR.json", all, english);
  // "hello" is translated, and "bye" is filled in from the English package. Both share the
  // numbering of the English placeholders, so {player} is {0} here too.
  EXPECT_EQ(text(french, "hello") + text(french, "bye"), "Salut {0}Bye");
  // A group that the translation leaves out completely is filled in as well.
  EXPECT_TRUE(french.Find("B", "x"));
  try {
    // Four mistakes in one source, reported together in the order of the file. In "{b}{c}" only
    // {c} is named, because the English text does have {b}, and a translation may leave {a} out.
    compileTranslation(R"({"A": {"hello": "Salut {playr}", "helo": "Salut", "bye": "{player}"}, "B": {"x": "{b}{c}"}})",
                       "fr_FR.json", all, english);
    ADD_FAILURE();
  } catch (const base::BadFormat& error) {
    EXPECT_EQ(error.message(),
              "fr_FR.json:1: A/hello: the English text has no placeholder {playr}, only {player}\n"
              "fr_FR.json:1: A/helo: there is no such text in en_US.json\n"
              "fr_FR.json:1: A/bye: the English text has no placeholder {player}\n"
              "fr_FR.json:1: B/x: the English text has no placeholder {c}, only {a}, {b}");
  }
}

}  // namespace
}  // namespace content
