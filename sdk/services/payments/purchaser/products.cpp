// The products on offer: the publisher's catalogue with the store's names and prices. A failure never empties the list.
#include "sdk/core/time_util.h"
#include "sdk/services/payments/purchaser/purchaser.h"

namespace sdk::payments {

using PurchaserLog = Log<InAppPurchaser>;

PurchasableItemPtr InAppPurchaser::ItemByProductCode(const std::string& code) const {
  const auto found =
      std::find_if(items_.begin(), items_.end(), [&](const auto& item) { return item->ProductCode == code; });
  return found == items_.end() ? nullptr : *found;
}
PurchasableItemPtr InAppPurchaser::ItemByProductId(const std::string& productId) const {
  const auto found =
      std::find_if(items_.begin(), items_.end(), [&](const auto& item) { return item->ProductId == productId; });
  return found == items_.end() ? nullptr : *found;
}

void InAppPurchaser::populate(const CachedCatalog& catalog) {
  const Items oldItems = std::exchange(items_, {});
  for (const auto& item : catalog.Items) {
    if (ItemByProductCode(item->ProductCode)) {
      PurchaserLog::Warn(
          "Initial catalog contains multiple items with the same product code: {0}.  Skipping all but the first.",
          item->ProductCode);
    } else if (ItemByProductId(item->ProductId)) {
      PurchaserLog::Warn(
          "Initial catalog contains multiple items with the same product ID: {0}.  Skipping all but the first.",
          item->ProductId);
    } else {
      items_.push_back(item);
    }
  }
  catalogTimestamp_ = catalog.CatalogTimestamp;
  const Result<> saved = cache_.Save(catalog);
  const bool isSaved = saved.IsSuccessful();
  count("catalog_cache", {"save", isSaved ? "True" : "False", isSaved ? "" : saved.ErrorInfo()->ToString()});
  if (!isSaved) PurchaserLog::Warn("Could not save cached catalog.  {0}", saved.ErrorInfo());
  CatalogUpdated.raiseGuarded(
      [](std::exception_ptr error, const auto&) {
        PurchaserLog::Error(error, "Exception in catalog updated event listener.");
      },
      oldItems, items_);
}

Task<FetchProductsResult> InAppPurchaser::FetchProducts() {
  if (IsDisposed()) {
    return base::finished(FetchProductsResult::Error(FetchProductsError::NotInitialized,
                                                     "Unable to Fetch Products. IAP SDK was Disposed."));
  }
  if (fetching_ && !fetching_->ended()) return *fetching_;
  if (refresh_) {
    PurchaserLog::Info("Canceling future request to refresh the catalog -- we are updating now.");
    refresh_->cancel();
    refresh_.reset();
  }
  count("get_products", {"started"});
  fetching_ = fetchAndScheduleNext();
  return *fetching_;
}
Task<FetchProductsResult> InAppPurchaser::fetchWithLog(const char* reason) {
  const Task<FetchProductsResult> fetchTask = FetchProducts();
  fetchTask.onEnd([fetchTask, reason] { (void)CheckSucceeded(fetchTask, PurchaserLog::Instance(), reason); });
  return fetchTask;
}

// Always schedules the next refresh, even after a failure.
Task<FetchProductsResult> InAppPurchaser::fetchAndScheduleNext() {
  auto result = FetchProductsResult::Success({});
  try {
    const Task<> offering = updateProducts();
    co_await base::within(life_, offering);
    result = FetchProductsResult::Success({items_});
  } catch (const base::Error& error) {
    PurchaserLog::Error(error, "Exception in S3 catalog initialization callback");
    result = FetchProductsResult::Error(FetchProductsError::FetchCatalogFailed, {}, nullptr, std::current_exception());
  }
  refresh_.emplace();
  LogExceptions(refreshLater(refresh_->token()));
  co_return result;
}

// The publisher's current list, or the previous one if it cannot be loaded.
Task<std::vector<CatalogProduct>> InAppPurchaser::fetchCatalog() {
  const char* reason = "catalog_products_canceled";
  base::OptText detail;
  try {
    const Task<CatalogResult> loading = catalog_.FetchProducts();
    const CatalogResult loaded = co_await base::within(life_, loading);
    if (loaded.IsSuccessful()) co_return loaded.SuccessValue().Products;
    reason = "catalog_products_not_found";
    detail = base::nameOf(loaded.ErrorInfo()->Error);
    const bool isUnreachable = loaded.ErrorInfo()->Error == CatalogError::RequestFailed;
    PurchaserLog::LogLevel(isUnreachable ? LogLevel::Warn : LogLevel::Error, "[RefreshCatlaog]{0}",
                           loaded.ErrorInfo()->Message);
  } catch (const base::Cancelled&) {
    PurchaserLog::Warn("Fetch products from the catalog service canceled, code=catalog_products_canceled.");
  } catch (const base::Error& error) {
    reason = "catalog_products_exception";
    detail = error.message();
    PurchaserLog::Warn(error, "Error occurred fetching catalog products. code=catalog_products_failed");
  }
  count("get_products", {"failed", reason, detail});
  std::vector<CatalogProduct> currentProducts;
  for (const auto& item : items_) {
    if (item->CatalogInfo) currentProducts.push_back(*item->CatalogInfo);
  }
  co_return currentProducts;
}

Task<> InAppPurchaser::updateProducts() {
  const Task<std::vector<CatalogProduct>> offering = fetchCatalog();
  const std::vector<CatalogProduct> products = co_await base::within(life_, offering);
  std::vector<std::string> ids;
  for (const CatalogProduct& product : products) ids.push_back(product.ProductId);
  const auto listing = this->fetchStoreProducts(ids);
  const auto inStore = co_await base::within(life_, listing);

  CachedCatalog catalog{.CatalogTimestamp = TimeUtil::CurrentDateTime()};
  int32_t listed = 0, priced = 0;
  for (const CatalogProduct& product : products) {
    const StoreProduct* found = inStore.find(product.ProductId);
    std::optional<StoreProduct> info = found ? std::optional(*found) : std::nullopt;
    listed += info.has_value();
    const PurchasableItemPtr known = ItemByProductId(product.ProductId);
    if (!info && known) info = known->StoreInfo;
    priced += info.has_value();
    catalog.Items.push_back(std::make_shared<PurchasableItem>(product, info));
  }
  count("get_products", {"succeed", std::to_string(products.size()), std::to_string(listed), std::to_string(priced)});
  populate(catalog);
}

Task<base::OrderedMap<std::string, StoreProduct>> InAppPurchaser::fetchStoreProducts(
    std::vector<std::string> productIds) {
  base::OrderedMap<std::string, StoreProduct> found;
  const Task<StoreState> waiting = waitForStore();
  const StoreState state = co_await base::within(life_, waiting);
  if (state != StoreState::Started) {
    const bool hasTimedOut = state == StoreState::TimedOut;
    if (hasTimedOut) {
      PurchaserLog::Warn(
          "Timed out after {0}s waiting for store to initialize.  Using catalog listing without store information. "
          "code=store_init_timed_out",
          settings_->StoreInitTimeout.totalSeconds());
    } else {
      PurchaserLog::Warn(
          "Store failed to initialize. Using catalog listing without store information. code=store_init_failed");
    }
    count("get_products",
          {"failed", hasTimedOut ? "store_init_timed_out" : "store_init_failed", std::to_string(productIds.size())});
    co_return found;
  }
  const Retry<StoreProductsResult> retry(
      {PurchaserLog::Instance(), "FetchProducts"},
      [this, life = life_.ref(), productIds] {
        return life ? store().FetchProducts(productIds) : base::cancelled<StoreProductsResult>();
      },
      settings_->StoreCatalog, settings_->ThreadDispatcher);
  const char* reason = "store_products_canceled";
  base::OptText detail;
  try {
    const Task<StoreProductsResult> running = retry.Run();
    const StoreProductsResult result = co_await base::within(life_, running);
    if (result.IsSuccessful()) {
      for (const StoreProduct& product : result.SuccessValue().Products) {
        if (!found.add(product.ProductId, product)) {
          PurchaserLog::Warn(
              "Items should not have the same product_id. Your game is incorrectly configured with the item {0}. "
              "code=duplicate_store_products",
              product.ProductId);
        }
      }
      co_return found;
    }
    reason = "store_products_not_found";
    detail = base::nameOf(result.ErrorInfo()->Error);
    const bool isUnreachable = result.ErrorInfo()->Error == StoreProductsError::CouldNotReachStore;
    PurchaserLog::LogLevel(isUnreachable ? LogLevel::Warn : LogLevel::Error, "{0}", result.ErrorInfo()->Message);
  } catch (const base::Cancelled&) {  // timeout
    PurchaserLog::Warn("Fetching store products canceled. code=store_products_failed");
  } catch (const base::Error& error) {
    reason = "store_products_exception";
    detail = error.message();
    PurchaserLog::Warn(error, "Error occurred fetching store products. code=store_products_failed");
  }
  count("get_products", {"failed", reason, detail});
  co_return found;
}

Task<> InAppPurchaser::refreshLater(base::CancelToken token) {
  static int32_t refreshes = 0;  // shared by all purchasers
  const int32_t number = refreshes++;
  const base::TimeSpan delay = settings_->RefreshCatalogDelay;
  PurchaserLog::Info("Starting delay for refresh catalog, #{0}", number);
  try {
    const Task<> waiting = Pause(delay, settings_->ThreadDispatcher, token);
    co_await base::within(life_, waiting);
  } catch (const base::Cancelled&) {
    // The token says whether the wait was cancelled.
  } catch (const base::Error& error) {
    co_return PurchaserLog::Error(error, "Exception while delaying the refresh catalog task.");
  }
  PurchaserLog::Info("Delay ended for refresh catalog #{0}, canceled: {1}", number, token.cancelled());
  if (token.cancelled()) co_return PurchaserLog::Info("Delay Task is cancelled");
  refresh_.reset();
  PurchaserLog::Info("Refreshing catalog after {0}ms.", delay.totalMilliseconds());
  fetchWithLog("RefreshCatalog");
}

// The codes in the log are for the support team.
Task<FetchProductsResult> InAppPurchaser::updateWeb(std::string& setting, const std::string& value, const char* name) {
  const std::string code = " code=iap_update_web_" + base::lowerInvariant(name);
  MultiPreconditions checks;
  checks.NotNullOrEmpty(value, "Unable to update the Web Store's " + std::string(name) + "." + code + "_null_or_empty");
  checks.False(settings_->IsActiveStoreMobile(),
               "Unable to update the Locale for Mobile Stores." + code + "_unsupported");
  if (!checks.IsSuccessful())
    return base::finished(FetchProductsResult::Error(FetchProductsError::FetchCatalogFailed, checks.ErrorMessage()));
  setting = value;
  PurchaserLog::Info("IAP SDK - Locale or Currency has changed. Refreshing the catalog.");
  return fetchWithLog("OnLocaleOrCurrencyChanged");
}
Task<FetchProductsResult> InAppPurchaser::UpdateWebCurrency(const std::string& currency) {
  return updateWeb(webCurrency_, currency, "Currency");
}
Task<FetchProductsResult> InAppPurchaser::UpdateWebLocale(const std::string& locale) {
  return updateWeb(webLocale_, locale, "Locale");
}

}  // namespace sdk::payments
