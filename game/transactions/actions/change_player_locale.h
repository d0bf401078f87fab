// Stores the language the player has chosen.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct ChangePlayerLocale final : Action<Loss::Trivial> {
  // May be empty at construction; Process answers that with InvalidLocale.
  std::string Locale;

  ChangePlayerLocale() = default;
  explicit ChangePlayerLocale(std::string locale) : Locale(std::move(locale)) {}

  std::string ToString() const override { return DescribeAction("ChangePlayerLocale", Locale); }

 protected:
  Outcome Process(Turn& turn) override;
  // Process works on the save alone and reads nothing from turn.ProtoDB. Override this differently
  // if that changes.
  bool needsDefinitions() const override { return false; }
};

}  // namespace game

CITY_FIELDS_DERIVED(ChangePlayerLocale, Transaction, 455);
