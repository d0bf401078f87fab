// What the stores have in common that lie behind a native plugin. The plugin is called by names and answers later,
// through one of six callbacks; an answer may also come unasked: for a purchase that an earlier run began, or another
// device. Each answer is handled alike, whoever waits for it.
#pragma once

#include "sdk/core/native_plugins.h"
#include "sdk/services/payments/stores/store.h"

namespace sdk::payments {

// What a store says in the log, where support searches for it. Of products {0} is what came, {1} the code of the
// failure and {2} the part of it that is missing or wrong.
struct StoreWords {
  const char *Name, *Brand;                   // "google_play_store" and "GooglePlay"
  const char* Late;                           // no list of products in time
  const char *Unreadable, *Refused, *NoList;  // why there is none
  const char *NoProduct, *Incomplete;         // one that cannot be sold
  const char* Unasked;                        // {0} product, {1} transaction, {2} answer, {3} code, {4} state
  const char* Reclaimed;                      // the step that says how it ended
  LogLevel OfUnasked = LogLevel::Info, OfReclaimed = LogLevel::Info;
};

class NativeStore : public StoreBase {
 public:
  ~NativeStore() override;
  Task<Result<>> Purchase(const PurchaseRequest& request, const AdditionalPurchaseParams& params) override;
  Task<StoreProductsResult> FetchProducts(std::vector<std::string> productIds) override;

 protected:
  using Answer = base::Value;  // a map; null when the plugin sent something else
  NativeStore(const StoreWords& words, StoreNeeds needs) : StoreBase(std::move(needs)), words_(words) {}

  // Ends with the plugin's answer to `ask`, or after a while without one.
  Task<Result<>> start(const std::function<void()>& ask);
  std::optional<Task<Result<>>> starting() const;  // none: nobody waits for it
  virtual Result<> readStart(const Answer&) { return Result<>::Success(); }

  // What an answer to a purchase means. Its product is set first: whoever waits for it hears if the rest fails.
  struct Sold {
    TransactionData Transaction;
    std::string TransactionId = {};  // also of one that has failed
    Passthrough Request = {};
    base::OptText Genus = {};     // told to the statistics
    bool DecidesNothing = false;  // it goes on, or was told before
  };
  virtual bool readPurchase(const Answer& answer, Sold& sold) = 0;  // false: it names no purchase at all
  virtual void onAnswered(const TransactionData& /*sold*/) {}       // to whoever was waiting here
  virtual void askPurchase(const PurchaseRequest& request, const AdditionalPurchaseParams& params) = 0;
  virtual void askProducts(const std::vector<std::string>& productIds) = 0;
  virtual StoreProduct readProduct(const base::Value& one) const = 0;
  virtual void onProducts(const Answer& answer);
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
  StoreProductsResult listed(const base::Value& list, bool eachOnce = false) const;  // the second of two alike is bad
  // `products` is what stands in the place of a list.
  StoreProductsResult noProducts(StoreProductsError error, const char* why, const std::string& response,
                                 const std::string& products = {}) const;

  // Whoever finishes a purchase waits for this.
  void endFinish(const std::string& id, const Result<>& result);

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
  const StoreWords& words_;

 private:
  void onStarted(const Answer& answer);
  void onListed(const Answer& answer);
  void onPurchase(const Answer& answer);
  void settle(const Sold& sold, const Answer& answer);
  void onLog(const Answer& answer);
  Result<> broken(const char* step, const base::Error& error) const;

  std::vector<std::string> callbacks_;
  std::string callbackIds_;
  std::optional<PluginCallbackResult> heard_;  // the answer at hand, as it came
  std::optional<TaskSource<Result<>>> starting_;
  Questions buying_;
  std::optional<TaskSource<StoreProductsResult>> products_;

 protected:
  base::Life life_;
};

base::Value parsed(const base::OptText& json);  // of a plugin; null for what cannot be read
// A price as text or number in a culture-free form; nothing that is no price costs something.
base::Decimal priceIn(const base::Value& product, std::string_view key, int64_t unit = 1);
std::string shown(const base::Value& answer);  // for the log: without receipts

}  // namespace sdk::payments
