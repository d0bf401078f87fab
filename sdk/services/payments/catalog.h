// The publisher's catalogue of products: downloaded, checked against its digest, and cached on the device for the next
// start.
#pragma once

#include "sdk/net/web_client.h"
#include "sdk/services/payments/settings.h"
#include "sdk/services/payments/text_storage.h"
#include "sdk/services/payments/transactions.h"

namespace sdk::payments {

enum class CatalogError : int32_t {
  RequestFailed = -2100,
  EmptyResponse = -2110,
  InvalidResponse = -2120,
  InvalidDigest = -2130,  // the catalogue was tampered with
  NoProducts = -2140
};

struct CatalogProducts {
  std::vector<CatalogProduct> Products;
  base::Date Timestamp;
};
using CatalogResult = Result<CatalogProducts, CatalogError>;

// `url` and `loaded` only appear in error messages.
CatalogResult ParseCatalog(const base::OptText& text, const std::string& sharedKey, const std::string& url = {},
                           const std::string& loaded = {});
// Computes the digest of a catalogue's list, to publish it.
std::string CatalogDigestOf(const base::Value& list, const std::string& sharedKey);

class CatalogService {
 public:
  static constexpr std::string_view FullName = "Qorvane.Payments.IAP.Impl.CatalogService";
  CatalogService(std::shared_ptr<WebClientBase> web, InAppPurchaseSettingsPtr settings)
      : web_(std::move(web)), settings_(std::move(settings)) {}
  Task<CatalogResult> FetchProducts() const;

 private:
  const std::shared_ptr<WebClientBase> web_;
  const InAppPurchaseSettingsPtr settings_;
};

// The last catalogue on offer, with the store's prices.
struct CachedCatalog {
  std::vector<PurchasableItemPtr> Items;
  base::Date CatalogTimestamp;  // in whole seconds
};
enum class CacheError : int32_t { Unknown = -1, NoCacheFound = -2 };
class CatalogCache {
 public:
  static constexpr std::string_view FullName = "Qorvane.Payments.IAP.Impl.JsonCatalogSerializerCommon";
  explicit CatalogCache(const std::string& path);  // path of the cache file
  CatalogCache(std::shared_ptr<TextStorage> storage, std::string id)
      : storage_(std::move(storage)), id_(std::move(id)) {}
  Result<CachedCatalog, CacheError> Load() const;
  Result<> Save(const CachedCatalog& catalog) const;

 private:
  const std::shared_ptr<TextStorage> storage_;
  const std::string id_;
};

}  // namespace sdk::payments

template <>
struct base::Names<sdk::payments::CatalogError> {
  using enum sdk::payments::CatalogError;
  static constexpr EnumName list[] = {{"RequestFailed", RequestFailed},
                                      {"EmptyResponse", EmptyResponse},
                                      {"InvalidResponse", InvalidResponse},
                                      {"InvalidDigest", InvalidDigest},
                                      {"NoProducts", NoProducts}};
};
