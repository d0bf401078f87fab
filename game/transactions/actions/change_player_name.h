// Changes the player's name after a check for bad words.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct ChangePlayerName final : Action<Loss::Trivial> {
  std::string Name;
  std::string LanguageCode;  // language for the filter

  ChangePlayerName() = default;
  ChangePlayerName(std::string name, std::string languageCode)
      : Name(Required(std::move(name), "Name is invalid!")), LanguageCode(std::move(languageCode)) {}

  std::string ToString() const override { return DescribeAction("ChangePlayerName", Name, LanguageCode); }

 protected:
  std::optional<WrittenName> nameToCheck() const override { return WrittenName{Name, LanguageCode}; }
  Outcome Process(Turn& turn) override;
  bool needsDefinitions() const override { return false; }
};

}  // namespace game

CITY_FIELDS_DERIVED(ChangePlayerName, Transaction, 400);
