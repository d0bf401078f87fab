// Shared by the stores behind a native plugin. The plugin is called by name and answers later through one of six
// callbacks. It may also report a purchase without a request: one from an earlier run or from another device. All
// responses are handled alike, whether or not a caller is waiting.
#pragma once

#include "sdk/core/native_plugins.h"
#include "sdk/services/payments/stores/store.h"

namespace sdk::payments {

// A store's texts for the log, where the support team searches for them. For products, {0} is the response, {1} the
// failure code, and {2} the missing or invalid part.
struct StoreTexts {
  const char *Name, *Brand;                   // "google_play_store" and "GooglePlay"
  const char* Late;                           // timeout for the list of products
  const char *Unreadable, *Refused, *NoList;  // reasons for a missing list
  const char *NoProduct, *Incomplete;         // invalid products
  const char* Unasked;                        // {0} product, {1} transaction, {2} response, {3} code, {4} state
  const char* Reclaimed;                      // the step that reports the result of a reclaim
  LogLevel UnaskedLevel = LogLevel::Info, ReclaimedLevel = LogLevel::Info;
};

class NativeStore : public StoreBase {
 public:
  ~NativeStore() override;
  Task<Result<>> Purchase(const PurchaseRequest& request, const AdditionalPurchaseParams& params) override;
  Task<StoreProductsResult> FetchProducts(std::vector<std::string> productIds) override;

 protected:
  using Response = base::Value;  // a map; null for anything else
  NativeStore(const StoreTexts& texts, StoreNeeds needs) : StoreBase(std::move(needs)), texts_(texts) {}

  // Ends with the plugin's response to `ask`, or after a timeout.
  Task<Result<>> start(const std::function<void()>& ask);
  std::optional<Task<Result<>>> starting() const;  // empty if the store is not starting
  virtual Result<> readStart(const Response&) { return Result<>::Success(); }

  // A parsed response to a purchase. Its product must be set first, so that the caller is informed if the rest fails.
  struct PurchaseReport {
    TransactionData Transaction;
    std::string TransactionId = {};  // set even for a failed one
    Passthrough Request = {};
    base::OptText Genus = {};   // for the tracking service
    bool HasNoOutcome = false;  // still in progress, or already reported
  };
  virtual bool readPurchase(const Response& response,
                            PurchaseReport& report) = 0;                   // false if the response names no purchase
  virtual void onRequestClosed(const TransactionData& /*transaction*/) {}  // called after the caller got the result
  virtual void askPurchase(const PurchaseRequest& request, const AdditionalPurchaseParams& params) = 0;
  virtual void askProducts(const std::vector<std::string>& productIds) = 0;
  virtual StoreProduct readProduct(const base::Value& product) const = 0;
  virtual void onProducts(const Response& response);
  virtual void onLateProducts(const Response&) {}  // no list is expected
  virtual void onRestored(const Response&) {}
  virtual void onFinished(const Response&) {}
  virtual void onNativeLog(int32_t /*code*/) {}
  virtual std::string messageOf(int32_t /*nativeCode*/) const { return {}; }
  std::string describe(int32_t nativeCode, const std::string& message) const;
  // The code for the log, for the support team: "google_play_purchase_failure".
  std::string failureCode(const char* failure) const;

  // The callback ids, in the order that plugins expect.
  const std::string& callbackIds();
  void endProducts(StoreProductsResult result);
  enum class Duplicates : uint8_t { Accept, Reject };
  StoreProductsResult readProducts(const base::Value& list, Duplicates duplicates = Duplicates::Accept) const;
  // `products` is the text in place of a list.
  StoreProductsResult productsFailure(StoreProductsError error, const char* message, const std::string& response,
                                      const std::string& products = {}) const;

  // Ends the task of `FinishPurchase`.
  void completeFinish(const std::string& id, const Result<>& result);

  // Open requests by key; asking again returns the same task.
  using OpenRequests = std::map<std::string, TaskSource<Result<>>>;
  static Task<Result<>> openRequest(OpenRequests& requests, const std::string& key);
  static bool closeRequest(OpenRequests& requests, const std::string& key, const Result<>& result);

  // The request behind a purchase: the one associated with the transaction, else the latest open one for the product.
  Passthrough requestFor(const std::string& transactionId, const std::string& productId);
  // Sends the receipts of subscriptions found on this device.
  Task<> reclaim(std::function<Task<Result<>>()> send, int32_t retries, bool reportsResult);

  OpenRequests finishRequests_;
  const StoreTexts& texts_;

 private:
  void onStarted(const Response& response);
  void onListed(const Response& response);
  void onPurchase(const Response& response);
  void processPurchase(const PurchaseReport& report, const Response& response);
  void onLog(const Response& response);
  Result<> logException(const char* step, const base::Error& error) const;

  std::shared_ptr<PluginCallbacks> plugin_;  // the game may end before the store
  std::vector<std::string> callbackIds_;
  std::string joinedCallbackIds_;
  std::optional<PluginCallbackResult> rawResponse_;  // the current response, unchanged
  std::optional<TaskSource<Result<>>> startSource_;
  OpenRequests purchaseRequests_;
  std::optional<TaskSource<StoreProductsResult>> productsSource_;

 protected:
  base::Life life_;
};

// A price as text or number, in culture-independent format; 0 if it is invalid.
base::Decimal PriceIn(const base::Value& product, std::string_view key, int64_t unit = 1);
std::string TextForLog(const base::Value& response);  // for the log; shortens receipts

}  // namespace sdk::payments
