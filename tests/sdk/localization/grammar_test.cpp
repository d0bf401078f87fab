#include "sdk/localization/grammar.h"

#include <gtest/gtest.h>

#include "sdk/localization/conjugators.h"
#include "sdk/localization/locale.h"
#include "sdk/localization/string_lookup.h"

namespace sdk::localization {
namespace {

TEST(Plurals, FollowTheLanguage) {
  struct Row {
    const char* locale;
    Plural plural;
    std::vector<const char*> counts;
  };
  const Row rows[] = {
      {"en_US", Plural::Singular, {"1", "-1", "1.0"}},
      {"en_US", Plural::Plural, {"0", "2", "1.5"}},
      {"fr_FR", Plural::Singular, {"0", "1", "1.5"}},
      {"fr_FR", Plural::Plural, {"2", "2.5"}},
      {"ar_EG", Plural::Two, {"2"}},
      {"ar_EG", Plural::Plural, {"3", "10", "103", "3.5"}},
      {"ar_EG", Plural::Singular, {"0", "1", "11", "100", "113", "0.5"}},
      {"pl_PL", Plural::Singular, {"1"}},
      {"pl_PL", Plural::Few, {"2", "22", "104"}},
      {"pl_PL", Plural::Plural, {"12", "5", "11", "21"}},
      {"ru_RU", Plural::Singular, {"1", "21", "101"}},
      {"ru_RU", Plural::Few, {"2", "22", "23", "100000000000000000002"}},
      {"ru_RU", Plural::Plural, {"0", "5", "11", "12", "14", "25", "100000000000000000000"}},
  };
  for (const Row& row : rows) {
    const Locale locale(row.locale);
    for (const char* text : row.counts) {
      base::Decimal count;
      ASSERT_EQ(base::parse(text, count), base::Parse::Ok);
      EXPECT_EQ(LocaleEnums::StringValue(locale.Pluralizer.ForDecimal(count)), LocaleEnums::StringValue(row.plural))
          << row.locale << " " << text;
    }
  }
}

TEST(Contractions, JoinPrepositionAndArticle) {
  const std::tuple<const char*, const char*, const char*, const char*> rows[] = {
      {"de_DE", "zu", "der Bahnhof", "zum Bahnhof"}, {"de_DE", "zu", "die Post", "zur Post"},
      {"de_DE", "Zu", "Der Bahnhof", "zum Bahnhof"}, {"de_DE", "nach", "der Bahnhof", "nach der Bahnhof"},
      {"de_DE", "zu", "derselbe", "zu derselbe"},    {"it_IT", "di", "l'albero", "dell'albero"},
      {"it_IT", "su", "i tetti", "sui tetti"},       {"fr_FR", "de", "des amis", "d'amis"},
      {"fr_FR", "de", "des chats", "de chats"},      {"fr_FR", "de", "le chat", "du chat"},
      {"fr_FR", "de", "des Îles", "d'Îles"},         {"fr_FR", "avec", "des amis", "avec des amis"},
      {"pt_PT", "em", "o carro", "no carro"},        {"es_ES", "a", "el parque", "al parque"}};
  for (const auto& [locale, word, phrase, joined] : rows)
    EXPECT_EQ(Locale(locale).Conjugator(word, phrase, true), joined);
  EXPECT_EQ(Conjugators::De("zu", "Anna", false), "zuAnna");
  static constexpr Contraction kDutch[] = {{"het", "in", "in 't"}};  // a custom language
  EXPECT_EQ(
      Conjugators::Conjugate("In", "Het park", true, base::Culture::named("nl-NL"), SimpleConjugatorPlugin(kDutch)),
      "in 't park");
}

TEST(Possessives, HaveTheEndingsOfTheirLanguage) {
  const std::tuple<const char*, const char*, const char*> rows[] = {
      {"en_US", "James", "James'"}, {"en_US", "Anna", "Anna's"},  {"da_DK", "Anna", "Annas"},
      {"sv_SE", "Hans", "Hans"},    {"nb_NO", "Max", "Max'"},     {"nb_NO", "", ""},
      {"fr_FR", "Emma", "d'Emma"},  {"fr_FR", "Paul", "de Paul"}, {"fr_FR", "", "de "}};
  for (const auto& [locale, name, form] : rows) EXPECT_EQ(Locale(locale).Substituter(name), form) << locale;
}

LocStringAttributes attributesOf(std::optional<Gender> gender, std::optional<Plural> plural,
                                 std::optional<Case> grammaticalCase = {}) {
  LocStringAttributes attributes;
  attributes.SetGender(gender);
  attributes.SetPlural(plural);
  attributes.SetCase(grammaticalCase);
  return attributes;
}

TEST(Attributes, ChooseTheClosestVariationOfAText) {
  const auto distance = [](LocStringAttributes wanted, LocStringAttributes found, bool ignoreCase = false) {
    int distance = 0;
    return wanted.Matches(found, ignoreCase, distance) ? distance : -1;
  };
  EXPECT_EQ(distance(attributesOf({}, Plural::Few), attributesOf({}, Plural::Plural)), 36);
  EXPECT_EQ(distance(attributesOf({}, Plural::Few), attributesOf({}, Plural::Singular)), -1);
  EXPECT_EQ(distance(attributesOf({}, {}), attributesOf({}, {}, Case::Nominative)), 34);
  EXPECT_EQ(distance(attributesOf({}, {}), attributesOf({}, {}, Case::Genitive)), -1);
  EXPECT_EQ(distance(attributesOf({}, {}), attributesOf({}, {}, Case::Genitive), true), 0);
  EXPECT_EQ(distance(attributesOf(Gender::Feminine, Plural::Plural), attributesOf(Gender::Feminine, {})), 36);
  EXPECT_EQ(distance(attributesOf(Gender::Feminine, Plural::Plural), attributesOf({}, Plural::Plural)), 40);

  LocPackage package;
  LocString street;
  for (const Case grammaticalCase : {Case::Dative, Case::Genitive})
    street.Variations.push_back({{attributesOf({}, {}, grammaticalCase)}});
  package.Bundles["Town"].Strings.set("Street", street);
  package.AddStringData("Town", {{"Street", "street"}}, {{"Street", {"in the street", "of the street"}}});
  LocPackage earlier;
  earlier.AddStringData("a road");
  InMemoryStringLookup texts;
  texts.Merge(earlier);
  texts.Merge(package);
  std::vector<LocStringAttributes> attributes{attributesOf({}, {})};
  EXPECT_EQ(texts.GetBestVariation("Town", "Street", true, attributes), "in the street") << "the first of equal ones";
  EXPECT_EQ(attributes[0].Case(), Case::Dative);

  LocStringAttributes dative = attributesOf(Gender::Masculine, Plural::Plural, Case::Dative);
  dative.SetArticle(Article::Definite);
  EXPECT_EQ(dative.ToString(), "a44");
  EXPECT_EQ(dative.ToStringVerbose(), "Definite Dative Plural Masculine ");
  EXPECT_EQ(LocStringAttributes("a404", 0).ToString(), "a44");
  EXPECT_EQ(LocStringAttributes("a44", 0).Value(), 0);
}

TEST(Locales, ResolveTheCodesThatDevicesReport) {
  LocaleSelector selector;
  EXPECT_EQ(selector.GetLocale("en_GB")->Code, "en_US");
  for (const char* unknown : {"de_DE", "en", "EN_US"}) EXPECT_EQ(selector.GetLocale(unknown), nullptr) << unknown;

  selector.RegisterLocale(std::make_shared<const Locale>("pt_AO"));  // the first of its language
  selector.RegisterLocale(std::make_shared<const Locale>("pt_PT"));
  selector.RegisterLocale(std::make_shared<const Locale>("zh_CN"));
  selector.RegisterLocaleOverride("pt_br", "pt_PT");
  EXPECT_EQ(selector.GetLocale("pt_BR")->Code, "pt_PT");
  EXPECT_EQ(DeviceLocaleCode("zh-TW-#Hant"), "zh_TW_#HANT");
  EXPECT_EQ(selector.GetLocale("zh_TW_#HANT")->Code, "zh_CN");
  EXPECT_EQ(selector.DefaultLocale()->Code, "en_US");

  std::vector<std::string> changes;
  const base::Subscription subscription =
      selector.LocaleChanged.on([&](const LocalePtr& old) { changes.push_back(old->Code); });
  selector.ChangeLocale("en_US");
  selector.ChangeLocale("xx_XX");
  selector.ChangeLocale("pt_PT");
  EXPECT_EQ(changes, (std::vector<std::string>{"en_US", "en_US"}));
  EXPECT_TRUE(Locale("ar_EG").IsRtl());
  EXPECT_THROW(Locale("x"), base::Error);
}

}  // namespace
}  // namespace sdk::localization
