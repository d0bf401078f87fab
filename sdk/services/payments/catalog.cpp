#include "sdk/services/payments/catalog.h"

#include "base/data/hash.h"
#include "base/io/files.h"
#include "base/text/format.h"
#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/core/time_util.h"

namespace sdk::payments {

using base::Value;
using CatalogLog = Log<CatalogService>;
using CacheLog = Log<CatalogCache>;

std::string CatalogDigestOf(const Value& list, const std::string& sharedKey) {
  return base::hex(base::hmacSha256(sharedKey, Json::Serialize(list)));
}

CatalogResult ParseCatalog(const base::OptText& text, const std::string& sharedKey, const std::string& url,
                           const std::string& loaded) {
  using enum CatalogError;
  CatalogLog::Trace("Entered CatalogService.FetchCatalogProductsResult() strResponse = {0}, result = {1}", text,
                    loaded);
  const auto failed = [](CatalogError error, const char* message, const auto&... what) {
    return CatalogResult::Error(error, base::format(message, what...));
  };
  if (!text || text->empty()) {
    return failed(EmptyResponse,
                  "Catalog response is empty. Check S3 content at: {0}. Result={1}, code=s3_catalog_failure, "
                  "category=s3_response_null_or_empty",
                  url, loaded);
  }
  const Value file = Json::TryDeserialize(text);
  if (!file.isMap()) {
    return failed(InvalidResponse,
                  "Could not parse the catalog response. strResponse={0}, code=s3_catalog_failure, "
                  "category=s3_catalog_invalid",
                  text);
  }
  const Value list = file["catalog"];
  if (!list.isList()) {
    return failed(EmptyResponse,
                  "Catalog cannot be null.  strResponse={0} url={1} code=s3_catalog_failure category=s3_catalog_empty",
                  text, url);
  }
  const std::string digest = CollectionsUtil::GetString(file, "digest");
  MultiPreconditions digestChecks;
  digestChecks.NotNullOrEmpty(digest, "digest");
  digestChecks.NotNullOrEmpty(sharedKey, "sharedKey");
  if (!digestChecks.IsSuccessful()) return CatalogResult::Error(InvalidDigest, digestChecks.ErrorMessage());
  if (!base::equalIgnoringCase(digest, CatalogDigestOf(list, sharedKey))) {
    // The correct digest is not logged: it could be used to forge a catalogue.
    return failed(InvalidDigest,
                  "Invalid catalog digest. code=s3_catalog_failure category=s3_catalog_invalid_digest digest={0} "
                  "computed_digest={1} Data={2}",
                  digest, "hidden", JsonText(list));
  }

  CatalogProducts found;
  const auto seconds = CollectionsUtil::GetNullableLong(file, "generatedTimestamp");
  found.Timestamp =
      seconds ? TimeUtil::TimestampToDateTime(static_cast<double>(*seconds)) : TimeUtil::CurrentDateTime();
  Value noObjects = Value::list(), noProducts = Value::list();
  for (const Value& item : list.asList()) {
    CatalogProduct product;
    try {
      if (item.isMap()) product = ReadCatalogProduct(item);
    } catch (const base::Error& error) {
      CatalogLog::Warn(error, "The catalogue contains a product that cannot be read: {0}", item);
    }
    if (product.IsValid())
      found.Products.push_back(std::move(product));
    else
      (item.isMap() ? noProducts : noObjects).asList().push_back(item);
  }
  if (noObjects.size() + noProducts.size() > 0) {
    CatalogLog::Warn(
        "ParseProducts: {0} valid catalog products. {1} invalid JSON string products. {2} invalid catalog products. "
        "invalid_json_products={3} invalid_products={4} catalog_string={5}",
        found.Products.size(), noObjects.size(), noProducts.size(), noObjects, noProducts, list);
  }
  if (found.Products.empty()) return CatalogResult::Error(NoProducts);
  return CatalogResult::Success(std::move(found));
}

namespace {

Task<CatalogResult> parseWhenLoaded(Task<WebResult> loading, InAppPurchaseSettingsPtr settings) {
  const WebResult loaded = co_await loading;
  const std::string url = settings->CatalogUrl();
  if (!loaded.IsSuccessful()) {
    co_return CatalogResult::Error(
        CatalogError::RequestFailed,
        base::format("Web request Error downloading the catalog at: {0}. Result={1}, code=s3_catalog_failure, "
                     "category=s3_request_failed",
                     url, loaded.ToString()),
        loaded.ErrorInfo());
  }
  co_return ParseCatalog(loaded.Response ? loaded.Response->Text : std::nullopt, settings->ClientSharedKey, url,
                         loaded.ToString());
}

}  // namespace

Task<CatalogResult> CatalogService::FetchProducts() const {
  CatalogLog::Trace("Entered CatalogService.FetchProducts()");
  const Retry<WebResult> loading(
      {CatalogLog::Instance(), "CreateRequestAndSend"},
      [client = std::weak_ptr(web_), settings = settings_] {  // weak, as the client itself holds running requests
        CatalogLog::Trace("Entered CatalogService.CreateRequestAndSend()");
        const auto web = client.lock();
        if (!web) return base::cancelled<WebResult>();
        const WebRequestPtr request = web->CreateRequest(WebMethod::Get, settings->CatalogUrl(), std::nullopt);
        if (!request) return base::finished(WebResult(nullptr, nullptr, true, WebError::UnknownError));
        request->Call.TimeoutTimeSpan = settings->CatalogTimeout;
        return request->Send();
      },
      settings_->Catalog, settings_->ThreadDispatcher);
  return parseWhenLoaded(loading.Run(), settings_);
}

CatalogCache::CatalogCache(const std::string& path)
    : CatalogCache(std::make_shared<FileStorage>(std::string(base::folderOf(path))),
                   std::string(base::fileName(path))) {}

Result<CachedCatalog, CacheError> CatalogCache::Load() const {
  using Loaded = Result<CachedCatalog, CacheError>;
  CacheLog::Trace("Entered JsonCatalogSerializerCommon.Load()");
  if (!storage_->Exists(id_)) return Loaded::Error(CacheError::NoCacheFound, "No cache found for the catalog.");
  try {
    const Value file = Json::Deserialize(storage_->Load(id_).value_or(""));
    CachedCatalog catalog;
    catalog.CatalogTimestamp =
        TimeUtil::TimestampToDateTime(static_cast<double>(CollectionsUtil::GetLongOrThrow(file, "timestamp")));
    for (const Value& entry : CollectionsUtil::GetListOrThrow<Value>(file, "catalog")) {
      if (auto item = entry.isMap() ? ReadPurchasableItem(entry) : nullptr) catalog.Items.push_back(std::move(item));
    }
    return Loaded::Success(std::move(catalog));
  } catch (const base::Error&) {
    return Loaded::Error(CacheError::Unknown, "Exception while loading the catalog.", nullptr,
                         std::current_exception());
  }
}

Result<> CatalogCache::Save(const CachedCatalog& catalog) const {
  Value items = Value::list();
  for (const auto& item : catalog.Items) items.asList().push_back(ToJson(*item));
  CacheLog::Trace("Entered JsonCatalogSerializerCommon.Save() catalog = {0}", items);
  const Value file =
      Value::map({{"timestamp", TimeUtil::DateTimeToTimestamp(catalog.CatalogTimestamp)}, {"catalog", items}});
  if (storage_->Save(id_, Json::Serialize(file))) return Result<>::Success();
  return Result<>::Error(base::Any(), "Exception while trying to save the catalog.");
}

}  // namespace sdk::payments
