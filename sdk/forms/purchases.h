// Shops, their services and storage under the names of their first versions. For products and purchases see
// purchase_records.h.
#pragma once

#include "base/text/format.h"
#include "sdk/core/json.h"
#include "sdk/forms/purchase_records.h"
#include "sdk/services/payments/purchaser/package.h"
#include "sdk/services/payments/stores/apple_store.h"
#include "sdk/services/payments/stores/google_play_store.h"
#include "sdk/services/payments/stores/simulation_store.h"
#include "sdk/services/payments/validation/receipt_lookup.h"

namespace sdk::forms {

// ---- promised names for our own classes ----
using InAppPurchaserBase = payments::InAppPurchaser;
using InAppPurchaseServiceResult = payments::PaymentsResponse;
using IPassthroughDataRepository = payments::RequestRepository;
using PassthroughDataKeySchema = payments::RequestKeys;
using PassthroughDataLoadResult = payments::HeldRequests;
using IOServiceBase = payments::TextStorage;
using StoreCommon = payments::NativeStore;
using AppleStoreAdapter = payments::IAppleStoreAdapter;
using WebStoreCardInfoKeySchema = payments::WebStoreCardInfo::Keys;
using SubscriptionIntroductoryPricingEligibilityResult = payments::PaymentsResponse;
using FetchCatalogProductsError = payments::CatalogError;
using FetchStoreProductsError = payments::StoreProductsError;
using UnitOfTimeTypes = payments::TimeUnit;
using IntroductoryTypes = payments::IntroductoryType;
using AmazonStoreProduct = payments::StoreProduct;
using SimulatorPurchaseStatus = payments::SimulatorPurchaseConfig::Outcome;
using FetchCatalogProductsResult = payments::CatalogResult;
struct FetchStoreProductsResult : payments::StoreProductsResult {
  // Converts implicitly, so the result of a shop's fetch can be assigned to this type directly;
  // the struct adds just the text for the log.
  FetchStoreProductsResult(payments::StoreProductsResult result) : payments::StoreProductsResult(std::move(result)) {}
  std::string ToString() const;
};
using FetchTransactionHistoryResult = Result<std::vector<payments::TransactionHistory>, std::string>;
using ValidationResult = Result<RecordedPurchase, ValidationError>;
using HistoryResult = Result<std::vector<TransactionEntry>, ValidationError>;
using PaymentsValidationPackageBase = ServicePackageBase<PaymentsValidationServiceBase>;
template <class T>
using RetryHelper = payments::Retry<T>;

// Shops that begin with the game's own catalogue: from its resources in `directory`, or as a text.
std::unique_ptr<payments::InAppPurchaser> CreateWithCatalogFromFile(payments::InAppPurchaser::Needs needs,
                                                                    const std::string& directory = "IAP");
// The text serves every resource that this shop looks up through its needs, so a FindResource set
// by the caller is replaced.
std::unique_ptr<payments::InAppPurchaser> CreateWithCatalogJSON(payments::InAppPurchaser::Needs needs,
                                                                base::OptText catalogue);

// The store and the type of the device.
enum class AndroidStore { GooglePlay, Amazon };
enum class OS { IOS, Android, Web, Windows, Unknown };
enum class FormFactor { Phone, Tablet, Universal, Unknown };
// Adds no fields to the payments settings, just other ways to reach them. A copy into the base
// type therefore loses nothing.
struct InAppPurchaseSettings : payments::InAppPurchaseSettings {
  // The name follows from the game's SKU: for "puzzle" it is "puzzle.json".
  std::string CatalogFile() const { return GameSku() + ".json"; }
  // Asks newly created settings, so a path or key changed on another object has no influence on
  // the result.
  static std::string GetCachedCatalogDefaultPath() { return payments::InAppPurchaseSettings().CatalogCachePath(); }
  void AndroidStoreOverride(AndroidStore store);

  // External programs may also change these after a shop has started; the log then shows the current way.
#define SDK_OPEN_SETTING(Name, place)                   \
  void Set##Name(std::decay_t<decltype(place)> value) { \
    warnOf(#Name);                                      \
    place = std::move(value);                           \
  }
  // The first argument names the setter, the second the field it writes, which may lie inside a
  // retry group: SetStoreCatalogMaxRetries(5) logs the warning and then sets
  // StoreCatalog.MaxRetries to 5. The parameter has the field's own type and is moved into it.
  SDK_OPEN_SETTING(Environment, Environment)
  SDK_OPEN_SETTING(ClientSharedKey, ClientSharedKey)
  SDK_OPEN_SETTING(GameVersion, GameVersion)
  SDK_OPEN_SETTING(GooglePublicKey, GooglePublicKey)
  SDK_OPEN_SETTING(DeveloperNamespace, DeveloperNamespace)
  SDK_OPEN_SETTING(FacebookAppId, FacebookAppId)
  SDK_OPEN_SETTING(QorvaneAppId, QorvaneAppId)
  SDK_OPEN_SETTING(CachedCatalogFilePath, CachedCatalogFilePath)
  SDK_OPEN_SETTING(CachedCatalogPreferencesKey, CachedCatalogPreferencesKey)
  SDK_OPEN_SETTING(UseUniversalCatalog, UseUniversalCatalog)
  SDK_OPEN_SETTING(StoreCatalogRetryInitialDelay, StoreCatalog.InitialDelay)
  SDK_OPEN_SETTING(StoreCatalogRetryIntervalMultiplier, StoreCatalog.Multiplier)
  SDK_OPEN_SETTING(StoreCatalogMaxRetries, StoreCatalog.MaxRetries)
  SDK_OPEN_SETTING(StoreCatalogMaxRetryDelay, StoreCatalog.MaxDelay)
  SDK_OPEN_SETTING(StoreCatalogTimeout, StoreCatalogTimeout)
  SDK_OPEN_SETTING(StoreInitRetryInitialDelay, StoreInit.InitialDelay)
  SDK_OPEN_SETTING(StoreInitRetryIntervalMultiplier, StoreInit.Multiplier)
  SDK_OPEN_SETTING(StoreInitMaxRetryDelay, StoreInit.MaxDelay)
  SDK_OPEN_SETTING(RefreshCatalogDelay, RefreshCatalogDelay)
#undef SDK_OPEN_SETTING

  // Every setting under its own name. A copy resets some of them to their defaults, such as the retries of `StoreInit`.
  struct Builder : payments::InAppPurchaseSettings {
    // Starts from the defaults of the payments settings. The references below are bound by their
    // initialisers in this case as well as in the other constructor.
    Builder() = default;
    // Reset after the copy are LocalEnvironmentIp, StripeAppId, IsMultiSku, StoreInit.MaxRetries,
    // FetchUnconsumed and Consume. Set these again on the builder if the values of `initial` are
    // wanted.
    explicit Builder(const payments::InAppPurchaseSettings& initial);
    Builder(const Builder&) = delete;  // its members refer to this object
    // Sets the builder's StoreOverride; a value outside the enum clears it and logs a warning.
    void AndroidStoreOverride(AndroidStore store);
    // These are second names, not second values: writing CatalogMaxRetries changes
    // Catalog.MaxRetries at once, and no later step has to transfer it. The base class holds the
    // values, so copying the builder into a payments::InAppPurchaseSettings yields the finished
    // settings.
    int32_t &CatalogMaxRetries = Catalog.MaxRetries, &StoreCatalogMaxRetries = StoreCatalog.MaxRetries,
            &StoreInitMaxRetries = StoreInit.MaxRetries, &MakeWebPurchaseMaxRetries = MakeWebPurchase.MaxRetries,
            &SubscriptionIntroPricingEligibilityMaxRetry = IntroPricing.MaxRetries,
            &CompleteTransactionMaxRetries = CompleteTransaction.MaxRetries,
            &TransactionMaxRetries = Transaction.MaxRetries,
            &FetchUnconsumedInitMaxRetries = FetchUnconsumed.MaxRetries, &ConsumeInitMaxRetries = Consume.MaxRetries;
    // The right side decides which group a name belongs to, since the names do not follow one
    // pattern. A new retry group needs its references in all three lists, for the count, the
    // multiplier and the delays.
    double &CatalogRetryIntervalMultiplier = Catalog.Multiplier,
           &StoreCatalogRetryIntervalMultiplier = StoreCatalog.Multiplier,
           &StoreInitRetryIntervalMultiplier = StoreInit.Multiplier,
           &MakeWebPurchaseRetryIntervalMultiplier = MakeWebPurchase.Multiplier,
           &SubscriptionIntroPricingEligibilityIntervalMultiplier = IntroPricing.Multiplier,
           &CompleteTransactionRetryIntervalMultiplier = CompleteTransaction.Multiplier,
           &TransactionRetryIntervalMultiplier = Transaction.Multiplier,
           &FetchUnconsumedRetryIntervalMultiplier = FetchUnconsumed.Multiplier,
           &ConsumeRetryIntervalMultiplier = Consume.Multiplier;
    // Two references for a group: the delay at the start and its upper limit.
    base::TimeSpan &CatalogRetryInitialDelay = Catalog.InitialDelay, &CatalogMaxRetryDelay = Catalog.MaxDelay,
                   &StoreCatalogRetryInitialDelay = StoreCatalog.InitialDelay,
                   &StoreCatalogMaxRetryDelay = StoreCatalog.MaxDelay,
                   &StoreInitRetryInitialDelay = StoreInit.InitialDelay, &StoreInitMaxRetryDelay = StoreInit.MaxDelay,
                   &MakeWebPurchaseInitialDelay = MakeWebPurchase.InitialDelay,
                   &MakeWebPurchaseMaxRetryDelay = MakeWebPurchase.MaxDelay,
                   &SubscriptionIntroPricingEligibilityInitialDelay = IntroPricing.InitialDelay,
                   &SubscriptionIntroPricingEligibilityMaxRetryDelay = IntroPricing.MaxDelay,
                   &CompleteTransactionRetryInitialDelay = CompleteTransaction.InitialDelay,
                   &CompleteTransactionMaxRetryDelay = CompleteTransaction.MaxDelay,
                   &TransactionRetryInitialDelay = Transaction.InitialDelay,
                   &TransactionMaxRetryDelay = Transaction.MaxDelay,
                   &FetchUnconsumedRetryInitialDelay = FetchUnconsumed.InitialDelay,
                   &FetchUnconsumedMaxRetryDelay = FetchUnconsumed.MaxDelay,
                   &ConsumeRetryInitialDelay = Consume.InitialDelay, &ConsumeMaxRetryDelay = Consume.MaxDelay;
    base::TimeSpan TransactionRetryInterval;  // unused
  };

 private:
  static void warnOf(const char* setting);
};

// ---- event arguments: one record for all with the same members ----
using TransactionEventArgs = payments::PurchaseEventArgs;
using PurchaseWarningEventArgs = PurchaseEventArgs;
using PurchaseCanceledEventArgs = PurchaseEventArgs;
using PurchasePendingApprovalEventArgs = PurchaseCompleteEventArgs;
struct PurchaseRestoredEventArgs {
  // Allows a plain bool where the event is expected.
  PurchaseRestoredEventArgs(bool restored) : Restored(restored) {}
  bool Restored;
};
struct TransactionHistory : payments::TransactionHistory {
  // Keeps the offset, so this is the value to use when records from different places are compared.
  const base::OffsetDate& TransactionDateTimeOffset() const { return Date; }
  // Takes over the ticks and drops the offset: 10:00 at +02:00 becomes 10:00, not 08:00. Two such
  // dates with different offsets do not show which transaction came first.
  base::Date TransactionDate() const { return {Date.ticks}; }  // the local time of that place
};
struct CatalogEventArgs {
  payments::Items OldPurchasableItems, NewPurchasableItems;
};

// ---- records with a text for the log ----
struct TransactionHistoryRequest : payments::TransactionHistoryRequest {
  std::string ToString() const { return base::format("[Page={0}, PerPage={1}]", Page, PerPage); }
};
struct DiagnosticInfo : payments::DiagnosticInfo {
  // Explicit, unlike the event records above, so a payments record gets this type and its text
  // just where the caller asks for it.
  explicit DiagnosticInfo(payments::DiagnosticInfo info) : payments::DiagnosticInfo(std::move(info)) {}
  std::string ToString() const;
};
struct CachedCatalog : payments::CachedCatalog {
  explicit CachedCatalog(payments::CachedCatalog catalog) : payments::CachedCatalog(std::move(catalog)) {}
  std::string ToString() const;
};

// The shops as a package of the SDK.
struct InAppPurchasePackage : sdk::InAppPurchasePackage {
  using sdk::InAppPurchasePackage::InAppPurchasePackage;
  // Returns a shared pointer, so the shop object lives on while a caller holds it. That does not
  // keep the shop open: the test below holds for the moment of the call, and a kept pointer may
  // later refer to a disposed shop.
  std::shared_ptr<payments::InAppPurchaser> InAppPurchaser() const {  // null after the end
    const auto& purchaser = sdk::InAppPurchasePackage::InAppPurchaser();
    // Reads the shop before anything else, so the package must hold one at this point.
    return purchaser->IsDisposed() ? nullptr : purchaser;
  }
};

struct InAppPurchaserUtil {
  // Empty for a null product.
  static base::OptText ProductToId(const payments::CatalogProduct* product);
  static base::OptText GetProductUrl(const payments::PaymentsResponse& screened);
  static base::OptText ComputeUserHash(const ServiceClientPtr& client) { return payments::UserHashOf(client); }
};

// The products on offer, by the game's product code or by the store's product id.
using ItemsByText = base::OrderedMap<std::string, payments::PurchasableItemPtr>;
// Builds a new map at each call, so a map kept by the caller does not follow later changes of the
// shop's list. Use it for several lookups instead of calling this again for each.
ItemsByText PurchasableItemsByProductCode(const payments::InAppPurchaser& purchaser);
ItemsByText PurchasableItemsByProductId(const payments::InAppPurchaser& purchaser);
// "Id" means the product code here, as in PurchasableItem::Id(); for the store's id use
// PurchasableItemsByProductId().
inline ItemsByText PurchasableItemsById(const payments::InAppPurchaser& purchaser) {
  return PurchasableItemsByProductCode(purchaser);
}

// A purchase without additional data about the player.
inline Task<Result<>> Purchase(payments::StoreBase& store, const payments::PurchaseRequest& request) {
  return store.Purchase(request, {});
}

// Answers for the simulated store without asking anyone. A controller with other outcomes
// implements the same interface.
class SimulatorStoreControllerDefault final : public payments::ISimulatorStoreController {
 public:
  Task<payments::SimulatorPurchaseConfig> OnPurchase(const payments::PurchaseRequest&,
                                                     const payments::AdditionalPurchaseParams&) override {
    // The task is already finished and holds the default configuration, whatever was requested, so
    // the simulated purchase does not wait here.
    return base::finished(payments::SimulatorPurchaseConfig());
  }
};

// The answer of the phone's store to a purchase, and its result codes.
struct PurchaseGoogleCallbackResponse : payments::GooglePlayResponse {
  // The result of the Android activity. The numbers overlap with the billing codes below and mean
  // something else there: 0 is cancelled here but success for billing, and -1 is success here but
  // unknown there. Do not compare a code from one set with the other.
  static constexpr int32_t ResultOk = -1, ResultCancelled = 0;
  static constexpr int32_t BillingResponseResultFeatureNotSupported = -2, BillingResponseResultUnknown = -1,
                           BillingResponseResultOk = 0, BillingResponseResultUserCanceled = 1,
                           BillingResponseResultServiceUnavailable = 2, BillingResponseResultBillingUnavailable = 3,
                           BillingResponseResultItemUnavailable = 4, BillingResponseResultDeveloperError = 5,
                           BillingResponseResultError = 6, BillingResponseResultItemAlreadyOwned = 7,
                           BillingResponseResultItemNotOwned = 8;
  using payments::GooglePlayResponse::GooglePlayResponse;
  std::optional<payments::PurchaseRequest> PurchaseRequest;
  payments::PurchasableItemPtr PurchasableItem;
  void SetPurchaseRequestData(const payments::PurchaseRequest& request) {  // adds what the answer lacks
    // The request is replaced at each call, while the two fields below are filled just once: an
    // answer with the product id "coins" keeps it even if the request names another.
    PurchaseRequest = request;
    if (ProductId.empty()) ProductId = request.ProductId;
    if (!PurchasableItem) PurchasableItem = request.PurchasableItem;
  }
  static PurchaseGoogleCallbackResponse Parse(const std::string& response) {
    // Reads the text but does not judge it; the outcome is decided when one of the questions below
    // calls Classify().
    return PurchaseGoogleCallbackResponse(Json::TryDeserialize(response));
  }
  // The four questions compare the same classification with different kinds, so at most one of
  // them is true for an unchanged answer. A new rule for an outcome belongs in Classify(), not
  // here.
  bool IsPurchaseSuccess() const { return Classify() == Kind::Success; }
  bool IsPurchaseCancelled() const { return Classify() == Kind::Cancelled; }
  bool IsPurchaseAlreadyOwned() const { return Classify() == Kind::AlreadyOwned; }
  bool IsPurchaseFailed() const { return Classify() == Kind::Failed; }
};

// The key of a browser shop, as the service sends it.
struct WebConfigResult {
  base::OptText PublishableKey;
  // Returns a copy of this very record if there is a key. Callers can thus go through a nested
  // Stripe part, as in the service's answer, although the key is stored directly here.
  std::optional<WebConfigResult> Stripe() const { return PublishableKey ? std::optional(*this) : std::nullopt; }
  static WebConfigResult FromDictionary(const base::Value& map);
};

using StripeData = WebConfigResult;
struct StripeDisplayParameters : payments::StripeDisplayParameters {
  static StripeDisplayParameters FromDictionary(const base::Value& map) {
    // The braces fill the base part. This works while the struct declares no constructor and adds
    // no field that needs a value.
    return {payments::ReadDisplayParameters(map)};
  }
};

// The result of a purchase in a browser.
struct MakeWebPurchaseResult {
  // Taken from the payments constants, so a comparison with StatusCode follows any change made
  // there.
  static constexpr int32_t ReviewState = payments::kWebPurchaseInReview,
                           RequiresAuthAction = payments::kWebPurchaseNeedsProof;
  // Copies status and body without judging them: an answer that still needs review or
  // authentication is kept like a finished one, and the caller has to compare StatusCode.
  explicit MakeWebPurchaseResult(const payments::PaymentsResponse& answer)
      : StatusCode(answer.Status), Response(answer.Body) {}
  int32_t StatusCode;
  base::Value Response;
};
// Apart from NoUserAuth, the numbers are those of HTTP statuses and have to stay so if a status is
// cast to this type. A status that is not listed, such as 418, would give a value without a name.
enum class ReclaimResult : int32_t {
  NoUserAuth = 1,
  Successful = 200,
  Forbidden = 403,
  ReceiptNotFound = 404,
  InvalidReceipt = 422,
  NetworkFailure = 500
};
struct InAppPurchaseServiceBase : payments::InAppPurchaseService {
  using payments::InAppPurchaseService::InAppPurchaseService;
  // The quotes make T and Z plain letters: Z is written whatever the time zone, so a date has to
  // be in UTC before it is formatted with this pattern.
  static constexpr const char* UTC_DATE_FORMAT = "yyyy-MM-dd'T'HH:mm:ss'Z'";
  static std::string IapUserAgent() { return payments::GetUserAgent(); }
  // Goes through the payments conversion and does not read UTC_DATE_FORMAT; changing the pattern
  // alone leaves these texts as they are.
  static std::string FormatDateTime(const base::Date& date) { return payments::ToServiceDate(date); }
};

// A product in the publisher's catalogue.
struct CatalogProduct : payments::CatalogProduct {
  // Wraps the record by braces, which needs this struct to stay without constructors.
  static CatalogProduct FromDictionary(const base::Value& map) { return {payments::ReadCatalogProduct(map)}; }
  base::Value AsDictionary() const { return ToJson<payments::CatalogProduct>(*this); }
  // The product code, in agreement with PurchasableItem::Id(). The reference is valid as long as
  // the product.
  const std::string& Id() const { return ProductCode; }
};

class CatalogService : public payments::CatalogService {
 public:
  // `settings` must not be null, as the key is read from it here. The key is copied once: a later
  // change of ClientSharedKey in the settings does not reach ParseProducts().
  CatalogService(std::shared_ptr<WebClientBase> web, const payments::InAppPurchaseSettingsPtr& settings)
      : payments::CatalogService(std::move(web), settings), sharedKey_(settings->ClientSharedKey) {}
  // Reads a response that the caller already has, without a request to the service. An absent
  // response is passed on too, so the outcome for it comes from ParseCatalog().
  payments::CatalogResult ParseProducts(const base::OptText& response) const {
    return payments::ParseCatalog(response, sharedKey_);
  }

 private:
  const std::string sharedKey_;
};
using CatalogServiceBase = CatalogService;

// Stores texts by name and extension: "requests", "json".
template <class Storage>
class IOServiceOf : public Storage {
 public:
  using Storage::Delete;
  using Storage::Exists;
  using Storage::Storage;
  static constexpr bool IsSupported() { return true; }
  // "requests" and "json" give "requests.json". Without an extension the id stands alone, and an
  // empty id stays empty instead of becoming ".json". The methods below that take an extension
  // build their key here, so an override changes saving, loading and deleting together.
  virtual std::string GenerateStorageId(const std::string& id, const std::string& extension) const {
    return id.empty() || extension.empty() ? id : id + "." + extension;
  }
  bool SaveString(const std::string& id, const std::string& text, const std::string& extension) {
    // `this->` is needed because Save() comes from a base that depends on the template parameter;
    // the compiler would not look for it there otherwise.
    return this->Save(GenerateStorageId(id, extension), text);
  }
  // Stands beside the storage's own Exists(), which the using declaration above keeps visible.
  // That one takes a finished key; this one builds the key first. The same holds for Delete().
  bool Exists(const std::string& id, const std::string& extension) { return Exists(GenerateStorageId(id, extension)); }
  void Delete(const std::string& id, const std::string& extension) { Delete(GenerateStorageId(id, extension)); }
  Result<std::string, std::string> LoadString(const std::string& id, const std::string& extension) {
    using Loaded = Result<std::string, std::string>;
    // Kept in a variable because the error message names the key that was really looked up, with
    // its extension or prefix.
    const std::string key = GenerateStorageId(id, extension);
    base::OptText text = this->Load(key);
    // Absence alone is an error: a stored text that is empty loads successfully.
    return text ? Loaded::Success(std::move(*text)) : Loaded::Error("Failed to load " + key);
  }
};
// Writes to this folder inside the game's own folder on the device; if empty, directly there.
class FileIOService final : public IOServiceOf<payments::FileStorage> {
 public:
  // A path that begins with "/" is used as it stands and is not placed inside the game's folder.
  explicit FileIOService(const std::string& filePath);
};
class PreferencesIOService final : public IOServiceOf<payments::PreferencesStorage> {
 public:
  PreferencesIOService(std::string prefsPrefix, std::shared_ptr<PreferencesBase> prefs)
      : IOServiceOf(std::move(prefs)), prefix_(std::move(prefsPrefix)) {}
  // With the prefix "shop", "requests" and "json" give "shop-requests-json"; with no prefix the
  // key is "requests", so two texts then need different ids and not just different extensions.
  // Texts already saved are found by these keys, so a change of the pattern would lose sight of
  // them.
  std::string GenerateStorageId(const std::string& id, const std::string& extension) const override {
    return prefix_.empty() || id.empty() ? id
                                         : prefix_ + "-" + id + "-" + extension;  // no prefix: the extension is ignored
  }

 private:
  const std::string prefix_;
};

using CatalogSerializerError = payments::CacheError;
using JsonCatalogSerializerCommon = payments::CatalogCache;
using CatalogSerializerBase = payments::CatalogCache;
using FileCatalogSerializer = payments::CatalogCache;
// The same cache as the aliases above, but with its storage already chosen: the catalogue goes
// into the preferences under `prefsKey`.
struct PrefsCatalogSerializer : payments::CatalogCache {
  PrefsCatalogSerializer(std::shared_ptr<PreferencesBase> prefs, std::string prefsKey)
      : CatalogCache(std::make_shared<payments::PreferencesStorage>(std::move(prefs)), std::move(prefsKey)) {}
};

struct PassthroughData : payments::PassthroughData {
  static constexpr PassthroughDataKeySchema DefaultKeySchema = payments::kRequestKeys;
  using payments::PassthroughData::PassthroughData;
  // Gives a payments record this type; FromJsonDict() needs it for what ReadRequest() returns. The
  // data is moved and not changed.
  explicit PassthroughData(payments::PassthroughData data) : payments::PassthroughData(std::move(data)) {}
  static constexpr const char* ISO8601_DATE_FORMAT = "o";
  // The narrower type holds up to 2,147,483,647 milliseconds, about 24.8 days. For longer spans
  // use MillisecondsSinceStart().
  int32_t MillsecondsSinceStartTime() const { return static_cast<int32_t>(MillisecondsSinceStart()); }
  // Passes the values by position into const members, so the info does not follow later changes of
  // this record, though both share the same item.
  PurchaseRequestInfo ToPurchaseRequestInfo() const { return {PurchaseRequestId, Metadata, PurchasableItem}; }
  // The map can be read back by FromJsonDict() with the same keys; a caller with its own schema
  // has to pass it both times.
  base::Value ToJsonDictionary(const PassthroughDataKeySchema& keys = DefaultKeySchema) const {
    return payments::WriteRequest(*this, keys);
  }
  // Reports a map that cannot be read as an error text instead of throwing base::Error, so callers
  // must check the result before they use the value.
  static Result<PassthroughData, std::string> FromJsonDict(const base::Value& map,
                                                           const PassthroughDataKeySchema& keys = DefaultKeySchema);
};

// All requests, with the transactions that were found for them.
class PassthroughDataRepository : public payments::RequestRepository {
 public:
  using RequestRepository::RequestRepository;
  using Matcher = std::function<bool(const payments::PassthroughData& request, const std::string* transactionId)>;
  payments::Passthrough FindByPurchaseRequestId(const std::string& id) const { return FindByRequestId(id); }
  // Which match is the first depends on the order in which the repository holds its requests. The
  // result is a copy, so changing it does not change the repository.
  payments::Passthrough Select(const Matcher& matcher) const;  // the first match
  std::vector<payments::PassthroughData> SelectMany(const Matcher& matcher) const;
};

// The file in which an earlier version kept its requests. Nothing writes it any more.
class PurchaseRequestLegacySerializer {
 public:
  // `ioService` must not be null, since the methods below use it without a check. The key is
  // passed to the storage as it is, without an added extension.
  PurchaseRequestLegacySerializer(std::shared_ptr<payments::TextStorage> ioService, std::string storageKey)
      : storage_(std::move(ioService)), key_(std::move(storageKey)) {}
  // Leaves the stored text in place. Whoever takes over the requests should save them first and
  // call Delete() afterwards, or a failure in between loses them.
  std::optional<PassthroughDataLoadResult> Load() const { return payments::ReadLegacyRequests(storage_->Load(key_)); }
  bool Exists() const { return storage_->Exists(key_); }
  void Delete() const { storage_->Delete(key_); }

 private:
  // The pointer is const, not the storage behind it, which is why Delete() can be a const method.
  const std::shared_ptr<payments::TextStorage> storage_;
  const std::string key_;
};
using IPurchaseRequestLegacySerializer = PurchaseRequestLegacySerializer;

}  // namespace sdk::forms
