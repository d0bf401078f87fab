// The interface to one platform's store, as used by the purchaser:
//
//   Initialize, until it succeeds; PostInitialize; then anything, in any order.
//
// A store never reports a purchase as completed itself. It converts the platform's responses to transactions and passes
// them to the Saver, which asks the payments service.
#pragma once

#include "sdk/core/plugin_callbacks.h"
#include "sdk/services/payments/request_repository.h"
#include "sdk/services/payments/transaction_saver.h"

namespace sdk::payments {

enum class StoreProductsError : int32_t {
  EmptyResponse = -2210,
  InvalidResponse = -2220,     // the store reports an error, or an empty list
  CouldNotReachStore = -2230,  // no valid response
  InvalidRequest = -2240       // only for other programs' stores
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
  std::function<std::shared_ptr<PluginCallbacks>()> Callbacks;  // receives the responses of native plugins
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
  // Ends when the store has answered; the outcome is reported separately.
  virtual Task<Result<>> Purchase(const PurchaseRequest& request, const AdditionalPurchaseParams& params) = 0;
  virtual Task<Result<>> FinishPurchase(const TransactionData& transaction) = 0;
  virtual void SubscriptionManualReclaim() {}
  virtual void OnResume() {}

  // Whether the store can list the running purchases of this device.
  virtual bool CanAccessInflightPurchases() const { return false; }
  virtual bool IsPurchaseInflight(const std::string& /*productId*/) { return false; }
  virtual void PruneNonInflightPassthroughData() {}

 protected:
  // Counts the step "purchase_callback" of a purchase.
  void countStart();
  void countEnd(const char* store, const TransactionData* transaction, const base::OptText& genus,
                const Passthrough& request);

  StoreNeeds needs_;
  TransactionSaver saver_;
};

// Shops in a browser, by class name. A program that has one must add it before creating the purchaser.
std::map<std::string, std::function<std::unique_ptr<StoreBase>(const StoreNeeds&)>>& OptionalStores();

struct StoreLog {
  static constexpr std::string_view FullName = "Qorvane.Payments.IAP.Impl.StoreCommon";
};
inline Result<> FailedResult(std::string message) { return Result<>::Error(base::Any(), std::move(message)); }

}  // namespace sdk::payments

template <>
struct base::Names<sdk::payments::StoreProductsError> {
  using enum sdk::payments::StoreProductsError;
  static constexpr EnumName list[] = {{"EmptyResponse", EmptyResponse},
                                      {"InvalidResponse", InvalidResponse},
                                      {"CouldNotReachStore", CouldNotReachStore},
                                      {"InvalidRequest", InvalidRequest}};
};
