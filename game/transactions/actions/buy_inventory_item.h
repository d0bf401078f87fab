// Buys items with the premium currency.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct BuyInventoryItem final : Action<Loss::Major> {
  std::string ItemId;
  // The default of 0 is not a valid purchase; Process answers it with InvalidQuantity.
  int32_t Quantity = 0;

  BuyInventoryItem() = default;
  // Checks nothing: a quantity below 1 or an unknown item is refused later, in Process.
  BuyInventoryItem(std::string itemId, int32_t quantity) : ItemId(std::move(itemId)), Quantity(quantity) {}

  std::string ToString() const override { return DescribeAction("BuyInventoryItem", ItemId, Quantity); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(BuyInventoryItem, Transaction, 418);
