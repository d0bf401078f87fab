#include "sdk/localization/grammar.h"

#include <gtest/gtest.h>

#include "sdk/localization/conjugators.h"
#include "sdk/localization/locale.h"
#include "sdk/localization/string_lookup.h"

namespace sdk::localization {
namespace {

TEST(Plurals, FollowTheLanguage) {
  struct Row {
    const Pluralizer& rule;
    Plural plural;
    std::vector<const char*> counts;
  };
  const Row rows[] = {
      {Pluralizers::En, Plural::Singular, {"1", "-1", "1.0"}},
      {Pluralizers::En, Plural::Plural, {"0", "2", "1.5"}},
      {Pluralizers::Fr, Plural::Singular, {"0", "1", "1.5"}},
      {Pluralizers::Fr, Plural::Plural, {"2", "2.5"}},
      {Pluralizers::Ar, Plural::Two, {"2"}},
      {Pluralizers::Ar, Plural::Plural, {"3", "10", "103", "3.5"}},
      {Pluralizers::Ar, Plural::Singular, {"0", "1", "11", "100", "113", "0.5"}},
      {Pluralizers::Pl, Plural::Singular, {"1"}},
      {Pluralizers::Pl, Plural::Few, {"2", "22", "104"}},
      {Pluralizers::Pl, Plural::Plural, {"12", "5", "11", "21"}},
      {Pluralizers::Ru, Plural::Singular, {"1", "21", "101"}},
      {Pluralizers::Ru, Plural::Few, {"2", "22", "23", "100000000000000000002"}},
      {Pluralizers::Ru, Plural::Plural, {"0", "5", "11", "12", "14", "25", "100000000000000000000"}},
  };
  for (const Row& row : rows) {
    for (const char* text : row.counts) {
      base::Decimal count;
      ASSERT_EQ(base::parse(text, count), base::Parse::Ok);
      EXPECT_EQ(row.rule.ForDecimal(count), row.plural) << text;
    }
  }
}

TEST(Contractions, JoinPrepositionAndArticle) {
  const std::tuple<Conjugator, const char*, const char*, const char*> rows[] = {
      {Conjugators::De, "zu", "der Bahnhof", "zum Bahnhof"},
      {Conjugators::De, "zu", "die Post", "zur Post"},
      {Conjugators::De, "Zu", "Der Bahnhof", "zum Bahnhof"},
      {Conjugators::De, "nach", "der Bahnhof", "nach der Bahnhof"},
      {Conjugators::De, "zu", "derselbe", "zu derselbe"},
      {Conjugators::It, "di", "l'albero", "dell'albero"},
      {Conjugators::It, "su", "i tetti", "sui tetti"},
      {Conjugators::Fr, "de", "des amis", "d'amis"},
      {Conjugators::Fr, "de", "des chats", "de chats"},
      {Conjugators::Fr, "de", "le chat", "du chat"},
      {Conjugators::Fr, "de", "des Îles", "d'Îles"},
      {Conjugators::Fr, "avec", "des amis", "avec des amis"},
      {Conjugators::Pt, "em", "o carro", "no carro"},
      {Conjugators::Es, "a", "el parque", "al parque"}};
  for (const auto& [rule, word, phrase, joined] : rows) EXPECT_EQ(rule(word, phrase, true), joined);
  EXPECT_EQ(Conjugators::De("zu", "Anna", false), "zuAnna");
  static constexpr Contraction kDutch[] = {{"het", "in", "in 't"}};  // a custom language
  EXPECT_EQ(
      Conjugators::Conjugate("In", "Het park", true, base::Culture::named("nl-NL"), SimpleConjugatorPlugin(kDutch)),
      "in 't park");
}

TEST(Possessives, HaveTheEndingsOfTheirLanguage) {
  const std::tuple<Substituter, const char*, const char*> rows[] = {
      {Substituters::En, "James", "James'"}, {Substituters::En, "Anna", "Anna's"},  {Substituters::Da, "Anna", "Annas"},
      {Substituters::Sv, "Hans", "Hans"},    {Substituters::No, "Max", "Max'"},     {Substituters::No, "", ""},
      {Substituters::Fr, "Emma", "d'Emma"},  {Substituters::Fr, "Paul", "de Paul"}, {Substituters::Fr, "", "de "}};
  for (const auto& [rule, name, form] : rows) EXPECT_EQ(rule(name), form);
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
  for (const auto& [text, grammaticalCase] :
       {std::pair{"in the street", Case::Dative}, {"of the street", Case::Genitive}})
    street.Variations.push_back({{attributesOf({}, {}, grammaticalCase)}, package.AddStringData(text)});
  package.Bundles["Town"].Strings.set("Street", street);
  InMemoryStringLookup texts;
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
