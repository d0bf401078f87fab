// What is offered: the maker's catalogue with the store's names and prices. No failure on the way empties it.
#include "sdk/core/time_util.h"
#include "sdk/services/payments/purchaser/purchaser.h"

namespace sdk::payments {

using PurchaserLog = Log<InAppPurchaser>;

PurchasableItemPtr InAppPurchaser::ItemByProductCode(const std::string& code) const {
  const auto found =
      std::find_if(items_.begin(), items_.end(), [&](const auto& one) { return one->ProductCode == code; });
  return found == items_.end() ? nullptr : *found;
}
PurchasableItemPtr InAppPurchaser::ItemByProductId(const std::string& productId) const {
  const auto found =
      std::find_if(items_.begin(), items_.end(), [&](const auto& one) { return one->ProductId == productId; });
  return found == items_.end() ? nullptr : *found;
}

void InAppPurchaser::populate(const CachedCatalog& catalog) {
  const Items before = std::exchange(items_, {});
  for (const auto& item : catalog.Items) {
    if (ItemByProductCode(item->ProductCode) || ItemByProductId(item->ProductId)) {
      PurchaserLog::Warn("The catalogue holds {0} ({1}) twice. Skipping all but the first.", item->ProductCode,
                         item->ProductId);
    } else {
      items_.push_back(item);
    }
  }
  catalogTimestamp_ = catalog.CatalogTimestamp;
  const std::string trouble = cache_.Save(catalog);
  count("catalog_cache", {"save", trouble.empty() ? "True" : "False", trouble});
  if (!trouble.empty()) PurchaserLog::Warn("Could not save cached catalog.  {0}", trouble);
  CatalogUpdated.raiseEach(
      [](std::exception_ptr error) { PurchaserLog::Error(error, "Exception in catalog updated event listener."); },
      before, items_);
}

Task<FetchProductsResult> InAppPurchaser::FetchProducts() {
  if (IsDisposed()) {
    return base::finished(FetchProductsResult::Error(FetchProductsError::NotInitialized,
                                                     "Unable to Fetch Products. IAP SDK was Disposed."));
  }
  if (fetching_ && !fetching_->ended()) return *fetching_;
  if (refresh_) refresh_->cancel();
  refresh_.reset();
  count("get_products", {"started"});
  fetching_ = fetch();
  return *fetching_;
}

// The maker's newest list. When it cannot be had, as before.
Task<std::vector<CatalogProduct>> InAppPurchaser::offered() {
  const char* why = "catalog_products_canceled";
  base::OptText detail;
  try {
    const Task<CatalogResult> loading = catalog_.FetchProducts();
    const CatalogResult loaded = co_await base::within(life_, loading);
    if (loaded.IsSuccessful()) co_return loaded.SuccessValue().Products;
    why = "catalog_products_not_found";
    detail = base::nameOf(loaded.ErrorInfo()->Error);
    PurchaserLog::Warn("[RefreshCatlaog]{0}", loaded.ErrorInfo()->Message);
  } catch (const base::Cancelled&) {
    PurchaserLog::Warn("Fetch products from the catalog service canceled, code=catalog_products_canceled.");
  } catch (const base::Error& error) {
    why = "catalog_products_exception";
    detail = error.message();
    PurchaserLog::Warn(error, "Error occurred fetching catalog products. code=catalog_products_failed");
  }
  count("get_products", {"failed", why, detail});
  std::vector<CatalogProduct> before;
  for (const auto& item : items_) {
    if (item->CatalogInfo) before.push_back(*item->CatalogInfo);
  }
  co_return before;
}

Task<FetchProductsResult> InAppPurchaser::fetch() {
  const Task<std::vector<CatalogProduct>> offering = offered();
  const std::vector<CatalogProduct> products = co_await base::within(life_, offering);
  std::vector<std::string> ids;
  for (const CatalogProduct& product : products) ids.push_back(product.ProductId);
  const auto listing = this->listed(ids);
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
  refresh_.emplace();
  LogExceptions(refreshLater(refresh_->token()));
  co_return FetchProductsResult::Success({items_});
}

Task<base::OrderedMap<std::string, StoreProduct>> InAppPurchaser::listed(std::vector<std::string> productIds) {
  base::OrderedMap<std::string, StoreProduct> found;
  const Task<StoreState> waiting = storeState();
  const StoreState state = co_await base::within(life_, waiting);
  if (state != StoreState::Started) {
    count("get_products", {"failed", state == StoreState::TimedOut ? "store_init_timed_out" : "store_init_failed",
                           std::to_string(productIds.size())});
    co_return found;
  }
  const Retry<StoreProductsResult> asking(
      "list the store's products",
      [this, life = life_.ref(), productIds] {
        return life ? store().FetchProducts(productIds) : base::cancelled<StoreProductsResult>();
      },
      settings_->StoreCatalog, settings_->ThreadDispatcher);
  const char* why = "store_products_canceled";
  base::OptText detail;
  try {
    const Task<StoreProductsResult> running = asking.Run();
    const StoreProductsResult result = co_await base::within(life_, running);
    if (result.IsSuccessful()) {
      for (const StoreProduct& product : result.SuccessValue().Products) {
        if (!found.add(product.ProductId, product))
          PurchaserLog::Warn("The store lists {0} twice. code=duplicate_store_products", product.ProductId);
      }
      co_return found;
    }
    why = "store_products_not_found";
    detail = base::nameOf(result.ErrorInfo()->Error);
  } catch (const base::Cancelled&) {
    // It did not answer in time.
  } catch (const base::Error& error) {
    why = "store_products_exception";
    detail = error.message();
  }
  count("get_products", {"failed", why, detail});
  PurchaserLog::Warn("The store lists no products: {0} {1}", why, detail);
  co_return found;
}

Task<> InAppPurchaser::refreshLater(base::CancelToken token) {
  const Task<> waiting = Pause(settings_->RefreshCatalogDelay, settings_->ThreadDispatcher, token);
  co_await base::within(life_, waiting);
  if (!token.cancelled()) LogExceptions(FetchProducts());
}

// Support searches for the codes.
Task<FetchProductsResult> InAppPurchaser::updateWeb(std::string& held, const std::string& value, const char* name) {
  const std::string code = " code=iap_update_web_" + base::lowerInvariant(name);
  MultiPreconditions checks;
  checks.NotNullOrEmpty(value, "Unable to update the Web Store's " + std::string(name) + "." + code + "_null_or_empty");
  checks.False(settings_->IsActiveStoreMobile(),
               "Unable to update the Locale for Mobile Stores." + code + "_unsupported");
  if (!checks.IsSuccessful())
    return base::finished(FetchProductsResult::Error(FetchProductsError::FetchCatalogFailed, checks.ErrorMessage()));
  held = value;
  return FetchProducts();
}
Task<FetchProductsResult> InAppPurchaser::UpdateWebCurrency(const std::string& currency) {
  return updateWeb(webCurrency_, currency, "Currency");
}
Task<FetchProductsResult> InAppPurchaser::UpdateWebLocale(const std::string& locale) {
  return updateWeb(webLocale_, locale, "Locale");
}

}  // namespace sdk::payments
