// What the stores have in common that lie behind a native plugin. The plugin is called by names and answers later,
// through one of six callbacks; an answer may also come unasked: for a purchase that an earlier run began, or another
// device. Each answer is handled alike, whoever waits for it.
#pragma once

#include "sdk/core/native_plugins.h"
#include "sdk/services/payments/stores/store.h"

namespace sdk::payments {

class NativeStore : public StoreBase {
 public:
  ~NativeStore() override;
  Task<Result<>> Purchase(const PurchaseRequest& request, const AdditionalPurchaseParams& params) override;
  Task<StoreProductsResult> FetchProducts(std::vector<std::string> productIds) override;

 protected:
  using Answer = base::Value;  // a map; null when the plugin sent something else
  NativeStore(const char* name, StoreNeeds needs) : StoreBase(std::move(needs)), name_(name) {}

  // What an answer to a purchase means. Its product is set first: whoever waits for it hears if the rest fails.
  struct Sold {
    TransactionData Transaction;
    Passthrough Request;
    base::OptText Genus = {};     // told to the statistics
    bool DecidesNothing = false;  // it goes on, or was told before
  };
  virtual bool readPurchase(const Answer& answer, Sold& sold) = 0;  // false: it names no purchase at all
  virtual void onAnswered(const TransactionData& /*sold*/) {}       // to whoever was waiting here
  virtual void askPurchase(const PurchaseRequest& request, const AdditionalPurchaseParams& params) = 0;
  virtual void askProducts(const std::vector<std::string>& productIds) = 0;
  virtual StoreProductsResult readProducts(const Answer& answer) = 0;
  virtual void onProducts(const Answer& answer);
  virtual void onInitialized(const Answer&) {}
  virtual void onRestored(const Answer&) {}
  virtual void onFinished(const Answer&) {}
  virtual void onNativeLog(int32_t /*code*/) {}
  virtual std::string messageOf(int32_t /*nativeCode*/) const { return {}; }
  std::string describe(int32_t nativeCode, const std::string& message) const;
  // By which support finds the line in the log: "google_play_purchase_failure".
  std::string code(const char* failure) const;

  // The ids of the callbacks, in the order in which plugins know them.
  const std::string& callbackIds();
  void endProducts(StoreProductsResult result);

  // One open question for each key; whoever asks again gets the same task.
  using Questions = std::map<std::string, TaskSource<Result<>>>;
  static Task<Result<>> ask(Questions& questions, const std::string& key);
  static bool answer(Questions& questions, const std::string& key, const Result<>& result);

  // Whose purchase it is: the request that the transaction was found for before, else the latest open one of the
  // product.
  Passthrough requestFor(const std::string& transactionId, const std::string& productId);
  // Sends receipts of subscriptions that this device has found again.
  Task<> reclaim(std::function<Task<Result<>>()> sending, int32_t retries, bool tell);

  Questions finishing_;

 private:
  void onListed(const Answer& answer);
  void onPurchase(const Answer& answer);
  void settle(const Sold& sold);
  void onLog(const Answer& answer);

  const char* const name_;  // "google_play_store"
  std::vector<std::string> callbacks_;
  std::string callbackIds_;
  bool silent_ = false;  // the answer at hand says nothing at all
  Questions buying_;
  std::optional<TaskSource<StoreProductsResult>> products_;

 protected:
  base::Life life_;
};

base::Value parsed(const base::OptText& json);  // of a plugin; null for what cannot be read
// A price as text or number in a culture-free form; nothing that is no price costs something.
base::Decimal priceIn(const base::Value& product, std::string_view key, int64_t unit = 1);
// One entry for each good and each bad product; `read(map)` makes it. `eachOnce`: the second of two alike is a bad one.
StoreProductsResult listedProducts(const base::Value& list, const std::function<StoreProduct(const base::Value&)>& read,
                                   bool eachOnce = false);

}  // namespace sdk::payments
