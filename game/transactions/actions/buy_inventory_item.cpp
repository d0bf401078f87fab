/*
 * Exchanges hard currency for items. Quantity, definition, cost and balance are checked in that
 * order, and the save changes only after all of them have passed.
 */
#include "game/transactions/actions/buy_inventory_item.h"

#include "game/data/records/loot.h"
#include "game/transactions/actions/turn.h"

namespace game {

Outcome BuyInventoryItem::Process(Turn& turn) {
  if (Quantity < 1) return TransactionResultType::InvalidQuantity;
  const auto* item = turn.ProtoDB.GetDataByTypeAndId<ProtoInventoryItem>(ItemId);
  if (!item) return TransactionResultType::UnknownProtoDataID;
  // Widened before multiplying: a price of 100000 and a quantity of 100000 give 10000000000, which
  // 32 bits cannot hold.
  const int64_t cost = int64_t{item->Cost} * Quantity;
  if (cost < 1) return TransactionResultType::InvalidProtoData;
  PlayerBlob& blob = turn.Blob;
  const std::string currency = PlayerBlob::GetHardCostCurrencyName(turn.ProtoDB).value_or("");
  // Unlike coins, gold is never given on credit: if another device has spent it since, this purchase is undone.
  if (blob.GetInventoryAmount(currency) < cost) return TransactionResultType::NotEnoughCurrency;
  turn.Checkpoint();
  // Read before the cost is taken, as the deduction may change the paid amount that decides how
  // the new items are marked.
  const bool isPaidCurrency = blob.GetPaidInventoryAmount(currency) > 0;
  blob.AddInventoryAmount(currency, -static_cast<int32_t>(cost), false);
  blob.AddInventoryAmount(ItemId, Quantity, isPaidCurrency);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(BuyInventoryItem, field<&T::ItemId>("ItemId").wire(1), field<&T::Quantity>("Quantity").wire(2));
