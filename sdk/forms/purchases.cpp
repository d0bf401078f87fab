/*
 * Builds shops with a given catalogue, applies the choice of an Android store, lists items by a
 * key, writes results as log texts and searches the stored requests. The two shop functions change
 * their own copy of the needs before the shop is constructed from it. The builder's store override
 * runs through that of the settings, so both accept the same values and give the same warning.
 * Where maps are read, a reading error becomes a failed result and an empty key an absent one.
 */
#include "sdk/forms/purchases.h"

#include "base/io/files.h"
#include "sdk/core/collections_util.h"

namespace sdk::forms {

using base::Value;
using Util = CollectionsUtil;

// ---- shops ----

std::unique_ptr<payments::InAppPurchaser> CreateWithCatalogFromFile(payments::InAppPurchaser::Needs needs,
                                                                    const std::string& directory) {
  needs.CatalogFolder = directory;
  return std::make_unique<payments::InAppPurchaser>(std::move(needs));
}

std::unique_ptr<payments::InAppPurchaser> CreateWithCatalogJSON(payments::InAppPurchaser::Needs needs,
                                                                base::OptText catalogue) {
  // Replaces the lookup of resources: whatever name the shop asks for, it gets this text, or
  // nothing if `catalogue` is empty. The lambda owns the text, which must outlive this call, and
  // returns a copy so that it can be asked again.
  needs.FindResource = [catalogue = std::move(catalogue)](const std::string&) { return catalogue; };
  return std::make_unique<payments::InAppPurchaser>(std::move(needs));
}

// ---- settings ----

void InAppPurchaseSettings::AndroidStoreOverride(AndroidStore store) {
  // Clears first, so that an invalid value leaves no override instead of the previous one. After
  // Amazon, a call with AndroidStore(7) ends with an empty override and a warning.
  StoreOverride.reset();
  if (store == AndroidStore::GooglePlay) StoreOverride = payments::Store::GooglePlay;
  if (store == AndroidStore::Amazon) StoreOverride = payments::Store::Amazon;
  if (!StoreOverride) {
    Log<InAppPurchaseSettings>::Warn("An AndroidStoreOverride value of {0} is not valid for the Android platform.",
                                     store);
  }
}

void InAppPurchaseSettings::warnOf(const char* setting) {
  Log<InAppPurchaseSettings>::Warn("Setting {0} directly is deprecated. Use the Builder instead.", setting);
}

InAppPurchaseSettings::Builder::Builder(const payments::InAppPurchaseSettings& initial)
    : payments::InAppPurchaseSettings(initial) {
  // The copy above took over everything; the settings below then return to their defaults. For
  // StoreInit this concerns MaxRetries alone, its delays and multiplier stay as copied, while
  // FetchUnconsumed and Consume are reset as a whole.
  const payments::InAppPurchaseSettings usual;
  LocalEnvironmentIp = usual.LocalEnvironmentIp;
  StripeAppId = usual.StripeAppId;
  IsMultiSku = usual.IsMultiSku;
  StoreInitMaxRetries = usual.StoreInit.MaxRetries;
  FetchUnconsumed = usual.FetchUnconsumed;
  Consume = usual.Consume;
}

void InAppPurchaseSettings::Builder::AndroidStoreOverride(AndroidStore store) {
  // A temporary object does the check and the warning, and just its result is taken over, so an
  // invalid value clears the builder's override too. `forms::` is needed because the plain name
  // means the builder's base class here.
  forms::InAppPurchaseSettings settings;
  settings.AndroidStoreOverride(store);
  StoreOverride = settings.StoreOverride;
}

// ---- lists ----

static ItemsByText itemsBy(std::string payments::PurchasableItem::*name, const payments::InAppPurchaser& purchaser) {
  ItemsByText items;
  // The member pointer chooses the key. The map receives the pointer to the item and not a copy of
  // it; the pointer must not be null, as it is read here.
  for (const auto& item : purchaser.PurchasableItems()) items.set((*item).*name, item);
  return items;
}
ItemsByText PurchasableItemsByProductCode(const payments::InAppPurchaser& purchaser) {
  return itemsBy(&payments::PurchasableItem::ProductCode, purchaser);
}
ItemsByText PurchasableItemsByProductId(const payments::InAppPurchaser& purchaser) {
  return itemsBy(&payments::PurchasableItem::ProductId, purchaser);
}

base::OptText InAppPurchaserUtil::ProductToId(const payments::CatalogProduct* product) {
  // The check has to come before ProductId is read: for null the result is empty.
  const bool there = Preconditions::NotNull(
      product, "InAppPurchaserUtil.ProductToId - Invalid CatalogProduct provided. Value is null");
  return there ? base::OptText(product->ProductId) : std::nullopt;
}
base::OptText InAppPurchaserUtil::GetProductUrl(const payments::PaymentsResponse& screened) {
  return Util::GetNullableString(screened.Body, "product_url");
}

std::string FetchStoreProductsResult::ToString() const {
  const auto listed = [](const std::vector<payments::StoreProduct>& products) {
    std::string all;
    // The separator depends on the text so far, so none leads or trails: A and B give "A, B".
    for (const auto& one : products) all += (all.empty() ? "" : ", ") + StoreProduct{one}.ToString();
    return all;
  };
  const bool good = PeekSuccessful();
  const std::string start = "FetchStoreProductsResult: [ IsSuccessful = " + base::toText(good);
  // Must return before SuccessValue() is read, which belongs to a successful result.
  if (!good) return start + ", ErrorInfo = " + ErrorInfo()->ToString() + " ]";
  const payments::StoreProducts& found = SuccessValue();
  return start + ", StoreProducts = [ " + listed(found.Products) + " ], InvalidStoreProducts = [ " +
         listed(found.Invalid) + " ] ]";
}

std::string DiagnosticInfo::ToString() const {
  return base::format(
      "ActiveStoreName: {0}, IsActiveStoreMobile: {1}, IsStoreInitialized: {2}, PendingSave: {3}, PendingComplete: {4}",
      ActiveStoreName, IsActiveStoreMobile, IsStoreInitialized, PendingSave, PendingComplete);
}
std::string CachedCatalog::ToString() const {
  std::string all;
  for (const auto& item : Items) all += (all.empty() ? "" : ", ") + item->ProductId;
  return base::format("[Items={0}, CatalogTimestamp={1}]", all, CatalogTimestamp);
}

// ---- storage ----

static std::string placeOf(const std::string& path) {
  // "/data/shop" stays as it is, while "shop" is placed below the persistent data folder.
  return path.starts_with('/') ? path : base::joinPath(DeviceInfo::PersistentDataPath(), path);
}
FileIOService::FileIOService(const std::string& filePath) : IOServiceOf(placeOf(filePath)) {}

Result<PassthroughData, std::string> PassthroughData::FromJsonDict(const Value& map,
                                                                   const PassthroughDataKeySchema& keys) {
  using Read = Result<PassthroughData, std::string>;
  // Turns a base::Error from reading into a failed result with its message; exceptions of other
  // types still reach the caller.
  try {
    return Read::Success(PassthroughData(payments::ReadRequest(map, keys)));
  } catch (const base::Error& error) {
    return Read::Error(error.message());
  }
}

payments::Passthrough PassthroughDataRepository::Select(const Matcher& matcher) const {
  for (const auto& [id, request] : requests_) {
    // Stops at the first match in the order of `requests_`, and returns a copy. The matcher gets
    // the result of the lookup as a pointer and must check it before reading it.
    if (matcher(request, transactions_.find(id))) return request;
  }
  return std::nullopt;
}
std::vector<payments::PassthroughData> PassthroughDataRepository::SelectMany(const Matcher& matcher) const {
  std::vector<payments::PassthroughData> found;
  for (const auto& [id, request] : requests_) {
    // The matcher runs inside the loop over the repository, so it must not add or remove requests.
    // An empty matcher throws as soon as there is one request.
    if (matcher(request, transactions_.find(id))) found.push_back(request);
  }
  return found;
}

WebConfigResult WebConfigResult::FromDictionary(const Value& map) {
  const std::string key = Util::GetString(map["stripe"], "pub_key");
  // An empty key becomes an absent one, so that Stripe() returns nothing instead of a key that
  // cannot be used.
  return {key.empty() ? std::nullopt : base::OptText(key)};
}

}  // namespace sdk::forms
