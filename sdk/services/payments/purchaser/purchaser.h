// Sells products for real money. The game does this:
//
//   purchaseSubscriptions += purchaser.PurchaseCompleted.on([&](const PurchaseEventArgs& bought) {
//     grant(bought, [&] { purchaser.FinishTransaction(bought.Transaction.TransactionId()); });
//   });
//   purchaser.Purchase(PurchaseRequest(purchaser.PurchasableItems().front()));
//
// A completed purchase is reported again and again, even after a restart, until it is finished: grant each transaction
// id only once, and finish it when the grant is saved. So the player gets everything that was paid for, and nothing
// twice.
#pragma once

#include <set>

#include "sdk/services/payments/catalog.h"
#include "sdk/services/payments/stores/store.h"

namespace sdk::payments {

enum class FetchProductsError : int32_t {
  NotInitialized = -1000,
  FetchingProductsAlreadyInProgress = -2000,
  FetchCatalogFailed = -2100,
  FetchStoreProductsFailed = -2200
};
using Items = std::vector<PurchasableItemPtr>;
struct FetchedProducts {
  Items PurchasableItems;
  std::vector<std::string> InvalidProductIds = {};
};
using FetchProductsResult = Result<FetchedProducts, FetchProductsError>;

struct TransactionHistory {
  std::string TransactionId, ProductId, Os;
  base::OffsetDate Date;
};
struct DiagnosticInfo {
  std::string ActiveStoreName;
  bool IsActiveStoreMobile = true, IsStoreInitialized = false;
  int32_t PendingSave = 0, PendingComplete = 0;
};

// Identifies the buyer without revealing who it is; empty if no player is logged in.
base::OptText UserHashOf(const ServiceClientPtr& client);

class InAppPurchaser final : public IPurchaseOutcomes {
 public:
  static constexpr std::string_view FullName = "Qorvane.Payments.IAP.Impl.InAppPurchaser";
  struct Needs {
    ServiceClientPtr Client;
    std::shared_ptr<WebClientBase> Web;
    InAppPurchaseSettingsPtr Settings;
    CountPurchase Count;
    std::function<std::shared_ptr<PluginCallbacks>()> Callbacks;
    std::function<base::OptText(const std::string& path)> FindResource = {};  // if empty, the game's built-in files
    std::string CatalogFolder = "IAP";                                        // where `FindResource` has the catalogues
  };
  explicit InAppPurchaser(Needs needs);
  ~InAppPurchaser() override { Dispose(); }
  // Stops selling, even if the object is still referenced. May be called from a listener.
  void Dispose();
  bool IsDisposed() const { return !life_.ref(); }
  // If set, all purchasers use it instead of their own store. It is released with the first of them.
  static std::shared_ptr<StoreBase>& OverrideStore();

  base::Event<const PurchaseEventArgs&> PurchaseWarningOccurred, PurchaseCompleted, PurchaseFailed, PurchaseCancelled,
      PurchasePendingApprovalOccurred;
  base::Event<const PurchaseEventArgs&> PurchaseFinished;  // granted and consumed: told once
  base::Event<const PurchasePendingEventArgs&> PurchasePending;
  base::Event<bool> PurchaseRestored;
  base::Event<const Items&, const Items&> CatalogUpdated;  // old and new items

  const Items& PurchasableItems() const { return items_; }
  PurchasableItemPtr ItemByProductCode(const std::string& code) const;
  PurchasableItemPtr ItemByProductId(const std::string& productId) const override;
  base::Date CatalogTimestamp() const { return catalogTimestamp_; }
  const std::string& SessionId() const override { return sessionId_; }

  void OnResume();
  void OnServicesBack();                             // retries validating paid purchases immediately
  Task<FetchProductsResult> FetchProducts();         // only one runs at a time; concurrent calls share its result
  Task<Result<>> Purchase(PurchaseRequest request);  // ends when the store was asked; the outcome comes as an event
  void FinishTransaction(const std::string& transactionId);
  Task<Result<std::vector<TransactionHistory>, std::string>> FetchTransactionHistory(TransactionHistoryRequest page);
  const std::string& WebCurrency() const { return webCurrency_; }
  const std::string& WebLocale() const { return webLocale_; }
  Task<FetchProductsResult> UpdateWebCurrency(const std::string& currency);
  Task<FetchProductsResult> UpdateWebLocale(const std::string& locale);
  DiagnosticInfo GetDiagnosticInfo() const;
  const auto& GetPendingCompletion() const { return unfinished_; }  // purchases to be finished, by transaction id

  void GetSubscriptionIntroductoryPricingEligibility() override;
  const base::Value& SubscriptionIntroductoryPricingEligibility() const { return introPricing_; }  // null until known
  auto GetUserSubscriptionsInformation(bool active) {
    Log<InAppPurchaser>::Trace("GetUserSubscriptionsInformation:: Entered with active = {0}", active);
    return service_->GetUserSubscriptionsInformation(active);
  }
  void SubscriptionManualReclaim() {
    if (!IsDisposed()) store().SubscriptionManualReclaim();
  }

 private:
  void OnPurchaseWarning(const TransactionData& transaction, const Passthrough& request,
                         const std::string& message) override;
  void OnPurchaseCompleted(const TransactionData& transaction, const Passthrough& request) override;
  void OnPurchaseCancelled(const TransactionData& transaction, const Passthrough& request) override;
  void OnPurchaseFailed(const TransactionData& transaction, const Passthrough& request) override;
  void OnPurchasePendingApproval(const TransactionData& transaction, const Passthrough& request) override;
  void OnPurchasePending(const TransactionData& transaction, const Passthrough& request, bool willComplete) override;
  void OnPurchaseRestored(bool restored) override;

  // ---- starting.cpp ----
  std::unique_ptr<StoreBase> createStore(const StoreNeeds& needs) const;
  StoreBase& store() const { return OverrideStore() ? *OverrideStore() : *store_; }
  CachedCatalog firstCatalog();
  std::optional<CachedCatalog> shippedCatalog() const;
  Task<> start();
  Task<> closeStore(std::shared_ptr<StoreBase> overrideStore);
  Task<Result<>> startStore();
  enum class StoreState { Started, TimedOut, Failed };
  Task<StoreState> waitForStore();  // up to a time limit

  // ---- products.cpp ----
  void populate(const CachedCatalog& catalog);
  Task<FetchProductsResult> fetchWithLog(const char* reason);  // logs a failure with the reason
  Task<FetchProductsResult> fetchAndScheduleNext();
  Task<> updateProducts();
  Task<std::vector<CatalogProduct>> fetchCatalog();
  Task<base::OrderedMap<std::string, StoreProduct>> fetchStoreProducts(std::vector<std::string> productIds);
  Task<> refreshLater(base::CancelToken token);
  Task<FetchProductsResult> updateWeb(std::string& setting, const std::string& value, const char* name);

  // ---- purchaser.cpp ----
  Task<Result<>> screenAndPurchase(PurchaseRequest request);
  bool failIfRefused(const PaymentsResponse& screeningResponse, const PurchaseRequest& request);
  bool failIfInflight(const PurchaseRequest& request);
  void fail(const PurchaseRequest& request, PurchaseError error, const char* reason);
  Task<> askIntroPricing();

  // ---- outcomes.cpp ----
  static bool checkSold(const TransactionData& transaction, const char* event);  // logs if it was not sold
  Task<> reportUnfinished();
  Task<> reportLater();
  Task<> finish(PurchaseEventArgs bought);
  Task<> report(TransactionData failed, Passthrough request);

  using Texts = std::initializer_list<base::OptText>;
  void count(const char* kingdom, Texts texts, base::OptText attribute, std::optional<int64_t> value = 1) const;
  void count(const char* kingdom, Texts texts) const { count(kingdom, texts, sessionId_); }

  const Needs needs_;
  const InAppPurchaseSettingsPtr settings_;
  const std::string sessionId_;
  const std::shared_ptr<InAppPurchaseService> service_;
  const CatalogService catalog_;
  const std::shared_ptr<TextStorage> storage_;
  const CatalogCache cache_;
  const std::shared_ptr<RequestRepository> requests_;
  std::string webCurrency_, webLocale_;

  Items items_;
  base::Date catalogTimestamp_;
  std::optional<Task<FetchProductsResult>> fetching_;
  std::optional<base::CancelSource> refresh_;
  base::Value introPricing_;

  std::unique_ptr<StoreBase> store_;
  const TaskSource<Result<>> storeStarted_;
  std::optional<Retry<Result<>>> starting_;
  base::OrderedMap<std::string, PurchaseEventArgs> unfinished_;  // keyed by transaction id
  std::set<std::string> finished_;                               // in this run, as a store may report them again
  bool isReporting_ = false;
  base::Life existence_, life_;  // `life_` ends with `Dispose`, `existence_` only with the object
};

}  // namespace sdk::payments

template <>
struct base::Names<sdk::payments::FetchProductsError> {
  using enum sdk::payments::FetchProductsError;
  static constexpr EnumName list[] = {{"NotInitialized", NotInitialized},
                                      {"FetchingProductsAlreadyInProgress", FetchingProductsAlreadyInProgress},
                                      {"FetchCatalogFailed", FetchCatalogFailed},
                                      {"FetchStoreProductsFailed", FetchStoreProductsFailed}};
};
