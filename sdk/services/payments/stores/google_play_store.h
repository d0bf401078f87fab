// The store of Android devices.
#pragma once

#include "sdk/services/payments/stores/native_store.h"

namespace sdk::payments {

// Declared early because logFailure names the type before its definition below.
struct GooglePlayResponse;

class GooglePlayStore final : public NativeStore {
 public:
  static constexpr std::string_view FullName = "Qorvane.Payments.IAP.Impl.GooglePlayStore";
  // The plugin is created from this text, so it must match the Android class exactly. The compiler
  // cannot check it.
  static constexpr const char* PluginClass = "com.qorvane.sdk.payments.GooglePlayBridge";
  explicit GooglePlayStore(StoreNeeds needs);
  // Runs before the destructor of NativeStore, so the plugin is told to stop while its callbacks
  // are still registered.
  ~GooglePlayStore() override { CallNative(billing_, "destroy"); }

  Task<Result<>> Initialize() override;
  void PostInitialize() override;
  Task<Result<>> FinishPurchase(const TransactionData& transaction) override;
  // Gives the caller no task. The result of a restore reaches the Purchaser through
  // OnPurchaseRestored.
  void SubscriptionManualReclaim() override { CallNative(billing_, "reclaim"); }

 private:
  Result<> readStart(const Response& response) override;
  void askProducts(const std::vector<std::string>& productIds) override;
  StoreProduct readProduct(const base::Value& product) const override;
  void askPurchase(const PurchaseRequest& request, const AdditionalPurchaseParams& params) override;
  bool readPurchase(const Response& response, PurchaseReport& report) override;
  void onFinished(const Response& response) override;
  void onRestored(const Response& response) override;
  void onNativeLog(int32_t code) override;
  std::string messageOf(int32_t code) const override;
  std::string logFailure(const GooglePlayResponse& response, const base::Value& rawResponse,
                         const Passthrough& request) const;

  // Assigned in the constructor's body, after the callbacks are registered.
  NativeObjectPtr billing_;
};

// The plugin's response to a purchase.
struct GooglePlayResponse {
  explicit GooglePlayResponse(const base::Value& response);

  // Cleared if the purchase data is no JSON map, whatever the plugin sent.
  bool Status = false;
  int32_t ResultCode = 0;     // from the screen: -1 completed, 0 cancelled
  int32_t ResponseCode = -1;  // from the store
  // OrderId can be a hash of the token or a generated promotion id. PurchaseData is the unparsed
  // JSON that the signature belongs to.
  std::string ProductId, OrderId, PackageName, PurchaseToken, PurchaseData, Signature;
  int64_t PurchaseTime = 0;  // milliseconds since 1970
  int32_t ErrorCode = 0;
  std::string ErrorMessage;
  bool DoNotCreateTransaction = false;  // not about a purchase
  std::string ISO8601_PurchaseTime() const;

  // Only Success yields a purchase that can be finished. AlreadyOwned is reported as a failure
  // too, but also asks for the owned purchases.
  enum class Kind { Success, Cancelled, AlreadyOwned, Failed };
  Kind Classify() const;
};

}  // namespace sdk::payments
