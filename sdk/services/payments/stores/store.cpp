/*
 * Counts the start and end of a store's purchase callback, and owns the table from which browser
 * shops are created.
 */
#include "sdk/services/payments/stores/store.h"

namespace sdk::payments {

std::map<std::string, std::function<std::unique_ptr<StoreBase>(const StoreNeeds&)>>& OptionalStores() {
  // Created on the first call, so entries can be added even during static initialization.
  static std::map<std::string, std::function<std::unique_ptr<StoreBase>(const StoreNeeds&)>> stores;
  return stores;
}

void StoreBase::countStart() {
  needs_.Count({"purchase", "purchase_callback", "", "start", {}, needs_.Purchaser.SessionId()});
}

void StoreBase::countEnd(const char* store, const TransactionData* transaction, const base::OptText& genus,
                         const Passthrough& request) {
  const auto product = transaction ? base::OptText(sanitizedProductId(transaction->ProductId)) : std::nullopt;
  const auto requestId = request ? base::OptText(request->PurchaseRequestId) : std::nullopt;
  needs_.Count({"purchase", "purchase_callback", product, store, genus, requestId});
  // A completed purchase is counted twice: once with the store's name and genus, once as
  // "complete" with the session id.
  if (transaction && transaction->State == TransactionState::Completed)
    needs_.Count({"purchase", "purchase_callback", product, "complete", needs_.Purchaser.SessionId(), requestId});
}

}  // namespace sdk::payments
