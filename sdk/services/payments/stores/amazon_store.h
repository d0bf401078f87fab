// The store of Amazon devices.
#pragma once

#include <set>

#include "base/tasks/lock.h"
#include "sdk/services/payments/stores/native_store.h"

namespace sdk::payments {

// Sells through a native billing service that is created with the object and released with it.
// Between askProducts and the last onProducts the members below describe one listing, while the
// reported receipts build up over the object's whole life.
class AmazonStore final : public NativeStore {
 public:
  static constexpr std::string_view FullName = "Qorvane.Payments.IAP.Impl.AmazonStore";
  static constexpr const char* PluginClass = "com.qorvane.sdk.payments.AmazonBillingService";
  explicit AmazonStore(StoreNeeds needs);
  // Counterpart of bindService in Initialize, though it is sent even if Initialize was never
  // called. billing_ is still alive here, as members are destroyed after the body.
  ~AmazonStore() override { CallNative(billing_, "unbindService"); }

  Task<Result<>> Initialize() override;
  // Startup uses the same query as a resume, so purchases left unfinished by an earlier run are
  // picked up.
  void PostInitialize() override { OnResume(); }
  void OnResume() override;
  Task<StoreProductsResult> FetchProducts(std::vector<std::string> productIds) override;
  Task<Result<>> FinishPurchase(const TransactionData& transaction) override;

 private:
  Result<> readStart(const Response& response) override;
  void askProducts(const std::vector<std::string>& productIds) override;
  StoreProduct readProduct(const base::Value& product) const override;
  void onProducts(const Response& response) override;
  void onLateProducts(const Response& response) override;
  void logUnexpected(const Response& response) const;
  void askPurchase(const PurchaseRequest& request, const AdditionalPurchaseParams& params) override;
  bool readPurchase(const Response& response, PurchaseReport& report) override;
  void onRequestClosed(const TransactionData& transaction) override;
  void onFinished(const Response& response) override;
  std::string messageOf(int32_t code) const override;

  const NativeObjectPtr billing_;
  bool isSandbox_ = false;
  // Falls to 0 when a listing completes; stays above 0 after a refused batch.
  size_t pendingListCount_ = 0;  // number of pending lists
  base::Value receivedProducts_;
  std::set<std::string> askedProducts_;     // responses about other products are late
  std::set<std::string> reportedReceipts_;  // of reported purchases, as the store reports them again
  base::AsyncLock listingLock_;
};

}  // namespace sdk::payments
