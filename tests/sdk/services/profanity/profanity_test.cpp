/*
 * Sends texts through the profanity filter of a whole backend, as a logged-in player. One backend
 * and one client serve all its methods: judging a text, masking it, splitting it into words and
 * listing the languages. A missing text is an error, whereas an empty one is valid and harmless.
 */
#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "sdk/services/profanity/profanity_service.h"
#include "tests/kit/connection/player.h"

namespace sdk {
namespace {

TEST(ProfanityFilter, KnowsWhichWordsOffend) {
  backend::Backend backend({}, backend::allServices());
  const kit::Player ada(backend, 20000000001);
  ProfanityFilterService filter(ada.connection.client);
  // Dots, digits and repeated letters must not hide a word, and harmless names that merely contain
  // one must pass. The bytes C3 9F are a sharp s in UTF-8; the literal is split behind them
  // because the following "e" would be read as another hex digit.
  const std::pair<const char*, bool> names[] = {{"Mina", false},
                                                {"Scunthorpe", false},
                                                {"Shitake & Co", false},
                                                {"S.h.1.t", true},
                                                {"fuuuuck", true},
                                                {"Schei\xC3\x9F"
                                                 "e",
                                                 true},
                                                {"Bitches!", true},
                                                {"Niger", false},
                                                {"", false}};
  for (const auto& [name, profane] : names)
    EXPECT_EQ(ada.wait(filter.ContainsProfanity(name, "en")).SuccessValue(), profane) << name;
  // The word is replaced by one asterisk per letter, and the comma behind it stays.
  EXPECT_EQ(ada.wait(filter.FilterOut("oh shit, rain", "en")).SuccessValue(), "oh ****, rain");
  EXPECT_EQ(ada.wait(filter.BreakToWords("oh, rain", "en")).SuccessValue(), (std::vector<std::string>{"oh", "rain"}));
  const std::vector<std::string> languages = ada.wait(filter.ListSupportedLanguages()).SuccessValue();
  EXPECT_NE(std::ranges::find(languages, "en"), languages.end());
  EXPECT_EQ(ada.wait(filter.ContainsProfanity(std::nullopt, "en")).ErrorValue(),
            ProfanityFilterError::PreconditionFailure);
}

}  // namespace
}  // namespace sdk
