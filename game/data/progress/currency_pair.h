// An amount of one currency or item, as used by actions.
#pragma once

#include "base/text/text.h"
#include "game/data/wire/message.h"

namespace game {

struct CurrencyPair {
  base::OptText Id;  // "Coin"
  int32_t Amount = 0;

  bool Pays(std::string_view item) const { return Amount > 0 && Id && !Id->empty() && *Id == item; }
};

}  // namespace game

template <>
struct base::Fields<game::CurrencyPair> {
  static constexpr Entry list[] = {field<&game::CurrencyPair::Id>("Id").wire(1),
                                   field<&game::CurrencyPair::Amount>("Amount").wire(2)};
};
