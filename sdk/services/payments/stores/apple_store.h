// The store of Apple devices.
#pragma once

#include "sdk/services/payments/stores/native_store.h"

namespace sdk::payments {

// The connection to the native plugin. This base class does nothing.
class IAppleStoreAdapter {
 public:
  virtual ~IAppleStoreAdapter() = default;
  virtual void Initialize(const std::string& /*callbackObject*/, const std::string& /*callbacks*/) {}
  virtual void PostInitialize() {}
  // Takes the ids as one text separated by commas.
  virtual void GetProducts(const std::string& /*productIds*/) {}
  // The hash is optional; IOSStore passes it on as it got it, null included.
  virtual void Purchase(const std::string& /*productId*/, const base::OptText& /*userHash*/) {}
  virtual void RefreshReceipt(bool /*isUserInitiated*/) {}
  // Has no result to return; IOSStore learns of a failure through onFinished.
  virtual void FinishPurchase(const std::string& /*transactionId*/) {}
  // IOSStore reads null as a failure: it logs an error and goes on as if the queue were empty.
  virtual base::OptText GetInflightPurchases() { return std::nullopt; }  // returns JSON immediately
};

// Leaves all native work to the adapter and keeps no state of its own beyond it, so the queue is
// read afresh for each question about pending purchases.
class IOSStore final : public NativeStore {
 public:
  static constexpr std::string_view FullName = "Qorvane.Payments.IAP.Impl.IOSStore";
  IOSStore(StoreNeeds needs, std::shared_ptr<IAppleStoreAdapter> adapter);
  ~IOSStore() override;

  Task<Result<>> Initialize() override;
  void PostInitialize() override;
  Task<Result<>> FinishPurchase(const TransactionData& transaction) override;
  // The true marks a refresh the player asked for. The receipt comes back through onRestored,
  // which then starts the reclaim.
  void SubscriptionManualReclaim() override { adapter_->RefreshReceipt(true); }
  bool CanAccessInflightPurchases() const override { return true; }
  bool IsPurchaseInflight(const std::string& productId) override;
  void PruneNonInflightPassthroughData() override;

 private:
  std::vector<std::string> inflight() const;
  void askProducts(const std::vector<std::string>& productIds) override;
  StoreProduct readProduct(const base::Value& product) const override;
  void askPurchase(const PurchaseRequest& request, const AdditionalPurchaseParams& params) override;
  bool readPurchase(const Response& response, PurchaseReport& report) override;
  void onFinished(const Response& response) override;
  void onRestored(const Response& response) override;

  // Used without a null check from Initialize on, so the constructor must be given an adapter; the
  // base class will do where there is no plugin.
  const std::shared_ptr<IAppleStoreAdapter> adapter_;
};

}  // namespace sdk::payments
