// One platform's store, as the purchaser drives it:
//
//   Initialize, until it succeeds; PostInitialize; then whatever is asked, in any order.
//
// A store never says by itself that something was bought. It turns what it hears into transactions and gives them to
// the Saver, which asks the payments service.
#pragma once

#include "sdk/core/plugin_callbacks.h"
#include "sdk/services/payments/request_repository.h"
#include "sdk/services/payments/transaction_saver.h"

namespace sdk::payments {

enum class StoreProductsError : int32_t {
  EmptyResponse = -2210,
  InvalidResponse = -2220,     // the store says that something is wrong, or lists nothing
  CouldNotReachStore = -2230,  // what came is no answer
  InvalidRequest = -2240       // for stores of others
};
struct StoreProducts {
  std::vector<StoreProduct> Products, Invalid;
};
using StoreProductsResult = Result<StoreProducts, StoreProductsError>;

struct AdditionalPurchaseParams {
  base::OptText UserHash;
  StripeDisplayParameters Display;  // of a shop in a browser
};

struct StoreNeeds {
  IPurchaseOutcomes& Purchaser;
  std::shared_ptr<InAppPurchaseService> Service;
  InAppPurchaseSettingsPtr Settings;
  std::shared_ptr<RequestRepository> Requests;
  CountPurchase Count;
  std::function<PluginCallbacks&()> Callbacks;  // where native plugins answer
};

class StoreBase {
 public:
  explicit StoreBase(StoreNeeds needs)
      : needs_(std::move(needs)), saver_(needs_.Purchaser, needs_.Service, needs_.Settings, needs_.Count) {}
  virtual ~StoreBase() = default;
  TransactionSaver& Saver() { return saver_; }

  virtual Task<Result<>> Initialize() = 0;
  virtual void PostInitialize() {}
  virtual Task<StoreProductsResult> FetchProducts(std::vector<std::string> productIds) = 0;
  // Ends when the store has answered; the outcome reaches the purchaser by itself.
  virtual Task<Result<>> Purchase(const PurchaseRequest& request, const AdditionalPurchaseParams& params) = 0;
  virtual Task<Result<>> FinishPurchase(const TransactionData& transaction) = 0;
  virtual void SubscriptionManualReclaim() {}
  virtual void OnResume() {}

  // Only some stores tell what is being bought on this device.
  virtual bool CanAccessInflightPurchases() const { return false; }
  virtual bool IsPurchaseInflight(const std::string& /*productId*/) { return false; }
  virtual void PruneNonInflightPassthroughData() {}

 protected:
  // The step "purchase_callback" of a purchase.
  void countStart();
  void countEnd(const char* store, const TransactionData* transaction, const base::OptText& genus,
                const Passthrough& request);

  StoreNeeds needs_;
  TransactionSaver saver_;
};

// Shops in a browser, by the names of their classes. A program that has one adds it before the purchaser begins.
std::map<std::string, std::function<std::unique_ptr<StoreBase>(const StoreNeeds&)>>& OptionalStores();

struct StoreLog {
  static constexpr std::string_view FullName = "Qorvane.Payments.IAP.Impl.StoreCommon";
};
inline Result<> failure(std::string message) { return Result<>::Error(base::Any(), std::move(message)); }

}  // namespace sdk::payments

template <>
struct base::Names<sdk::payments::StoreProductsError> {
  using enum sdk::payments::StoreProductsError;
  static constexpr EnumName list[] = {{"EmptyResponse", EmptyResponse},
                                      {"InvalidResponse", InvalidResponse},
                                      {"CouldNotReachStore", CouldNotReachStore},
                                      {"InvalidRequest", InvalidRequest}};
};
