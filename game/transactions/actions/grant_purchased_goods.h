// Grants the goods of a completed store purchase, once.
#pragma once

#include "game/data/progress/chest_loot_table_helper.h"
#include "game/transactions/actions/action.h"

namespace game {

struct ProtoInAppPurchase;

struct GrantPurchasedGoods final : TimeBasedTransaction {
  static constexpr const char* SettingMaxPurchaseLogs = "maxPurchaseHistoryLogs";
  std::string PurchaseTransactionId;  // the store's id of the purchase
  std::string ProductCode;
  std::string Store;

  GrantPurchasedGoods() = default;
  GrantPurchasedGoods(std::string purchaseTransactionId, std::string productCode, std::string store,
                      const base::OffsetDate& timestamp)
      : TimeBasedTransaction(timestamp),
        PurchaseTransactionId(std::move(purchaseTransactionId)),
        ProductCode(std::move(productCode)),
        Store(std::move(store)) {}

  static bool IsGranted(const PlayerBlob& blob, const std::string& purchaseTransactionId);
  static const ProtoInAppPurchase* ProtoIapByPurchasableItemProductCode(const std::string& code,
                                                                        const IProtoDatabase& db);
  // The fourth part of a store's product id, separated by dots; the whole id if it has fewer parts.
  static std::string ProductIdToProductCode(const std::string& productId);

  // Adds one line per purchase, for customer support. A setting limits their number.
  void UpdatePurchaseHistory(PlayerBlob& blob, const ChestLootTableHelper::Roll& goods,
                             const std::string& transactionDate, const IProtoDatabase& db) const;

  ProgressLossInfo GetProgressLossInfo(const TransactionResult& result) const override;
  std::string ToString() const override {
    return DescribeAction("GrantPurchasedGoods", PurchaseTransactionId, ProductCode, Store, Timestamp);
  }

 protected:
  base::Task<TransactionResultPtr> ProcessWithTimestampAsync(OperationContext& operation) override;

 private:
  // Asks the payments service whether the purchase is real and belongs to this player.
  base::Task<bool> isValid(OperationContext& operation) const;
  Outcome grant(Turn& turn) const;
};

}  // namespace game

CITY_FIELDS_DERIVED(GrantPurchasedGoods, TimeBasedTransaction, 428);
