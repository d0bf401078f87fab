// In which store the game sells, where its catalogue is, and how patiently it tries again.
#pragma once

#include "sdk/core/device_info.h"
#include "sdk/services/package.h"
#include "sdk/services/payments/retry.h"

namespace sdk::payments {

class ISimulatorStoreController;

enum class Environment { Production, Staging, Smoke, Smoke2, Smoke3, Smoke4, Local };
enum class Store { Apple, GooglePlay, Amazon, Facebook, Microsoft, Simulator, Stripe };
enum class WebStore { Facebook, Stripe };

struct InAppPurchaseSettings : Buildable<InAppPurchaseSettings> {
  static constexpr std::string_view FullName = "Qorvane.Payments.IAP.InAppPurchaseSettings";
  payments::Environment Environment = payments::Environment::Production;
  std::string LocalEnvironmentIp = "127.0.0.1";
  std::string AssetHost;        // host of the publisher's catalogues
  std::string ClientSharedKey;  // key for the catalogue's digest
  std::string GameVersion, GooglePublicKey, QorvaneAppId, GameSkuLabel;
  std::string DeveloperNamespace, FacebookAppId, StripeAppId;
  std::optional<payments::Store> StoreOverride;  // empty: the platform's own store
  std::optional<WebStore> WebStoreOverride;      // for programs in a browser
  bool IsMultiSku = false, UseUniversalCatalog = false;
  bool DetectIrregularActivity = true;

  std::string Folder;  // for all files of the purchaser; empty: the game's own, which is only known once the game runs
  base::OptText CachedCatalogFilePath;                              // empty: in `FilesFolder`
  std::string PurchaseRequestsFileName = "purchase_requests.json";  // of earlier versions
  std::string PassthroughDataRepositoryFileKey = "passthrough_data_repository";
  std::string CachedCatalogPreferencesKey = "IAPCatalogCache",  // for devices without files
      PurchaseRequestsPreferencesKey = "IAPPurchaseRequestsCache";

  base::TimeSpan StoreInitTimeout = seconds(15), StoreFetchProductsTimeout = seconds(10), CatalogTimeout = seconds(10);
  base::TimeSpan StoreCatalogTimeout = seconds(10);
  base::TimeSpan RefreshCatalogDelay = seconds(300);
  RetryPolicy Catalog{3, seconds(1), seconds(1)};
  RetryPolicy StoreCatalog{3, seconds(5), seconds(60)};
  RetryPolicy StoreInit{RetryPolicy::Forever, seconds(1), seconds(300)};
  RetryPolicy IntroPricing{2, seconds(5), seconds(10)};
  RetryPolicy CompleteTransaction{RetryPolicy::Forever, seconds(0.06), seconds(1)};  // until there is a listener
  RetryPolicy Transaction{100, seconds(60), seconds(300)};
  RetryPolicy FetchUnconsumed{4, seconds(1), seconds(300)};
  RetryPolicy Consume{RetryPolicy::Forever, seconds(1), seconds(300)};
  RetryPolicy MakeWebPurchase{3, seconds(1), seconds(60)};
  std::shared_ptr<ThreadDispatcherBase> ThreadDispatcher;  // for pauses; null: a plain delay

  // For shops in a browser.
  std::string InitialWebCurrency = "USD", InitialWebLocale = "en_US", StaticFilesRootUrl, DirectPayIconUrl;
  bool IsEmailRequired = false, IsZipRequired = false;
  std::shared_ptr<ISimulatorStoreController> SimulatorStoreController;  // null: every purchase succeeds

  bool IsValid() const { return !GameVersion.empty() && !ClientSharedKey.empty(); }
  payments::Store DetermineStore() const;
  std::string ActiveStoreName() const;  // "google_play"
  bool IsActiveStoreMobile() const;
  std::string GameSku() const;  // "GOOGLE_PLAY-label"
  std::string CatalogUrl() const;
  std::string FilesFolder() const;
  std::string CatalogCachePath() const;

 private:
  static constexpr base::TimeSpan seconds(double value) { return base::TimeSpan::exactSeconds(value); }
};
using InAppPurchaseSettingsPtr = std::shared_ptr<const InAppPurchaseSettings>;

}  // namespace sdk::payments
