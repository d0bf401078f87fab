// Sends the transactions of a store to the payments service, retries until it has checked the receipt, and reports the
// result to the purchaser. Only then does a purchase count.
#pragma once

#include <list>

#include "base/tasks/life.h"
#include "sdk/services/payments/payments_client.h"

namespace sdk::payments {

class TransactionSaver {
 public:
  static constexpr std::string_view FullName = "Qorvane.Payments.IAP.Impl.TransactionFactoryBase";
  TransactionSaver(IPurchaseOutcomes& purchaser, std::shared_ptr<InAppPurchaseService> service,
                   InAppPurchaseSettingsPtr settings, CountPurchase count);

  void Save(const TransactionData& transaction, const Passthrough& request);
  int32_t PendingSaves() const { return static_cast<int32_t>(pendingSaves_.size()); }  // number of unchecked purchases
  void ForceRetryNow();             // when the service may be available again
  bool ValidatedElsewhere = false;  // for browser shops, which sell through the service itself

 private:
  struct Trying {
    std::string transactionId;
    Retry<Result<>> saving;
  };
  Task<> saveWithRetries(TransactionData transaction, Passthrough request);
  Task<Result<>> saveOnce(TransactionData transaction, Passthrough request);
  Result<> applyValidation(CreateTransactionResult validation, TransactionData transaction, const Passthrough& request);
  void reportOutcome(const TransactionData& transaction, const Passthrough& request);
  void count(const char* kingdom, const char* phylum, const TransactionData& transaction, const Passthrough& request,
             base::OptText family = {}, std::optional<int64_t> value = 1);

  IPurchaseOutcomes& purchaser_;
  const std::shared_ptr<InAppPurchaseService> service_;
  const InAppPurchaseSettingsPtr settings_;
  const CountPurchase count_;
  std::list<Trying> pendingSaves_;
  base::Life life_;
};

}  // namespace sdk::payments
