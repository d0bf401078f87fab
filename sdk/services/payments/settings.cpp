/*
 * Works out what other code asks of the settings: the store in use, its name, the game's SKU, the
 * catalogue's address and the path of its cached copy. Results are computed from the fields on
 * each call and nothing is kept. CatalogUrl builds on GameSku, which builds on ActiveStoreName and
 * DetermineStore, so a change of store or store name also moves the catalogue's address.
 */
#include "sdk/services/payments/settings.h"

#include "base/io/files.h"

namespace sdk::payments {

using SettingsLog = Log<InAppPurchaseSettings>;

Store InAppPurchaseSettings::DetermineStore() const {
  if (StoreOverride) return *StoreOverride;
  // Platforms other than Amazon and iOS count as Google Play; the remaining stores are reached
  // only through StoreOverride.
  return DeviceInfo::Platform() == Platform::Amazon ? Store::Amazon
         : DeviceInfo::Platform() == Platform::iOS  ? Store::Apple
                                                    : Store::GooglePlay;
}

std::string InAppPurchaseSettings::ActiveStoreName() const {
  // Indexed by the value of Store, so the order must follow that enum: Store::Amazon is 2 and
  // gives "amazon".
  static constexpr const char* names[] = {"apple",     "google_play", "amazon", "facebook",
                                          "microsoft", "simulator",   "stripe"};
  const size_t store = static_cast<size_t>(DetermineStore());
  if (store >= std::size(names)) throw base::BadOperation("The store " + std::to_string(store) + " has no name.");
  return names[store];
}

bool InAppPurchaseSettings::IsActiveStoreMobile() const {
  const Store store = DetermineStore();
  if (store > Store::Stripe) SettingsLog::Error("Store - {0} needs it's type declared", store);
  return store != Store::Facebook && store != Store::Stripe;
}

std::string InAppPurchaseSettings::GameSku() const {
  // Only the store's name is put in capitals: Amazon with the label "gold" gives "AMAZON-gold",
  // and without a label "AMAZON".
  return base::upperInvariant(ActiveStoreName()) + (GameSkuLabel.empty() ? "" : "-" + GameSkuLabel);
}

std::string InAppPurchaseSettings::CatalogUrl() const {
  using enum payments::Environment;
  // Local without an address falls back to AssetHost with no suffix, the same address as
  // Production.
  const bool isLocal = Environment == Local && !LocalEnvironmentIp.empty();
  const char* part = Environment == Production || Environment == Local ? ""
                     : Environment == Staging                          ? "/staging"
                                                                       : "/smoke";
  return "https://" + (isLocal ? LocalEnvironmentIp + "/iap" : AssetHost) + part + "/catalog/" + QorvaneAppId + "/" +
         GameSku() + ".json";
}

std::string InAppPurchaseSettings::FilesFolder() const {
  return Folder.empty() ? DeviceInfo::PersistentDataPath() : Folder;
}

std::string InAppPurchaseSettings::CatalogCachePath() const {
  if (CachedCatalogFilePath && !CachedCatalogFilePath->empty()) return *CachedCatalogFilePath;
  const std::string defaultPath = base::joinPath(base::joinPath(FilesFolder(), "IAP"), "cachedCatalog.json");
  // Warns only if a path was set but is empty; an unset path takes the default silently.
  if (CachedCatalogFilePath)
    SettingsLog::Warn("Empty/null cached catalog file path set. Defaulting to {0}", defaultPath);
  return defaultPath;
}

}  // namespace sdk::payments
