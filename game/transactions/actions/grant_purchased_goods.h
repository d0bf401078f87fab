// Grants what a finished purchase in a store has paid for, once.
#pragma once

#include "game/data/progress/chest_loot_table_helper.h"
#include "game/transactions/actions/action.h"

namespace game {

struct ProtoInAppPurchase;

struct GrantPurchasedGoods final : TimeBasedTransaction {
  static constexpr const char* SettingMaxPurchaseLogs = "maxPurchaseHistoryLogs";
  std::string PurchaseTransactionId;  // by which the store knows the purchase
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
  // The fourth of the parts of a store's id, which dots separate; the whole id when it has fewer.
  static std::string ProductIdToProductCode(const std::string& productId);

  // One line for each purchase; support reads them. Only as many as the settings allow are kept.
  void UpdatePurchaseHistory(PlayerBlob& blob, const ChestLootTableHelper::Roll& goods,
                             const std::string& transactionDate, const IProtoDatabase& db) const;

  ProgressLossInfo GetProgressLossInfo(const TransactionResult& result) const override;
  std::string ToString() const override {
    return shown("GrantPurchasedGoods", PurchaseTransactionId, ProductCode, Store, Timestamp);
  }

 protected:
  base::Task<TransactionResultPtr> ProcessWithTimestampAsync(OperationContext& operation) override;

 private:
  // Whether the purchase is real and belongs to this player; asks the payments service.
  base::Task<bool> isValid(OperationContext& operation) const;
  Outcome grant(Turn& turn) const;
};

}  // namespace game

CITY_FIELDS_BELOW(GrantPurchasedGoods, TimeBasedTransaction, 428);
