#include "sdk/services/payments/settings.h"

#include "base/io/files.h"

namespace sdk::payments {

Store InAppPurchaseSettings::DetermineStore() const {
  if (StoreOverride) return *StoreOverride;
  return DeviceInfo::Platform() == Platform::Amazon ? Store::Amazon
         : DeviceInfo::Platform() == Platform::iOS  ? Store::Apple
                                                    : Store::GooglePlay;
}

std::string InAppPurchaseSettings::ActiveStoreName() const {
  static constexpr const char* names[] = {"apple",     "google_play", "amazon", "facebook",
                                          "microsoft", "simulator",   "stripe"};
  return names[static_cast<size_t>(DetermineStore())];
}

bool InAppPurchaseSettings::IsActiveStoreMobile() const {
  const Store store = DetermineStore();
  return store != Store::Facebook && store != Store::Stripe;
}

std::string InAppPurchaseSettings::GameSku() const {
  return base::upperInvariant(ActiveStoreName()) + (GameSkuLabel.empty() ? "" : "-" + GameSkuLabel);
}

std::string InAppPurchaseSettings::CatalogUrl() const {
  using enum payments::Environment;
  const bool local = Environment == Local && !LocalEnvironmentIp.empty();
  const char* part = Environment == Production || Environment == Local ? ""
                     : Environment == Staging                          ? "/staging"
                                                                       : "/smoke";
  return "https://" + (local ? LocalEnvironmentIp + "/iap" : AssetHost) + part + "/catalog/" + QorvaneAppId + "/" +
         GameSku() + ".json";
}

std::string InAppPurchaseSettings::CatalogCachePath() const {
  return CachedCatalogFilePath.empty() ? base::joinPath(base::joinPath(Folder, "IAP"), "cachedCatalog.json")
                                       : CachedCatalogFilePath;
}

}  // namespace sdk::payments
