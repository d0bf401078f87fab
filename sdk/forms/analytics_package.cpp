#include "sdk/forms/analytics_package.h"

namespace sdk::forms {

bool AnalyticsService::OnSuccessfulPurchase(const TransactionInfo& transaction, Text localCurrency,
                                            double priceInLocalCurrency, Text gameCurrency,
                                            double amountOfGameCurrencyPurchased, double priceInUSD) {
  return OnSuccessfulPurchase({.TransactionId = transaction.TransactionId,
                               .LocalCurrency = std::move(localCurrency),
                               .PriceInLocalCurrency = priceInLocalCurrency,
                               .GameCurrency = std::move(gameCurrency),
                               .AmountOfGameCurrencyPurchased = amountOfGameCurrencyPurchased,
                               .PriceInUSD = priceInUSD,
                               .ReceiptData = transaction.ReceiptData,
                               .ReceiptSignature = transaction.ReceiptSignature,
                               .ProductId = transaction.ProductId});
}

AnalyticsPackage::AnalyticsPackage(const analytics::SettingsPtr& settings,
                                   const std::shared_ptr<track::Package>& trackPackage,
                                   const std::shared_ptr<PreferencesBase>& preferences,
                                   const std::shared_ptr<ServicesCommonPackageBase>& servicesCommon) {
  MultiPreconditions checks;
  checks.NotNull(settings, "settings");
  checks.NotNull(trackPackage, "trackPackage");
  checks.NotNull(preferences, "preferences");
  checks.NotNull(servicesCommon, "servicesCommon");
  if (!checks.IsSuccessful()) return;
  const auto tracker = trackPackage->Service();
  service_ = std::make_shared<forms::AnalyticsService>(
      analytics::Service::Needs{.Tracker = tracker,
                                .SendImmediately = [tracker] { tracker->SendImmediately(); },
                                .Preferences = preferences,
                                .Client = servicesCommon->Client()},
      settings);
}

SharedState::SharedState(analytics::SettingsPtr settings, std::shared_ptr<track::Tracker> trackService,
                         std::shared_ptr<PreferencesBase> preferences) {
  MultiPreconditions checks;
  checks.NotNull(settings, "settings");
  checks.NotNull(trackService, "trackService");
  checks.NotNull(preferences, "preferences");
  if (!checks.IsSuccessful()) return;
  Settings = std::move(settings);
  TrackService = std::move(trackService);
  Preferences = std::move(preferences);
}

void SharedState::FillBuilder(analytics::LogBuilderBase& builder, analytics::GamePhase phase,
                              const std::string& userData) const {
  builder = analytics::MakeLogRecord(std::move(builder.Category), GetCurrentGamePhase(phase, userData),
                                     Settings ? Settings->AppVersion : "", SessionId);
}

AnalyticsSettings::Builder::Builder(const base::OptText& appId, const base::OptText& appVersion) {
  MultiPreconditions checks;
  checks.NotNull(appId, "appId");
  checks.NotNull(appVersion, "appVersion");
  if (!checks.IsSuccessful()) return;
  AppId = *appId;
  AppVersion = *appVersion;
}
AnalyticsSettings::Builder::Builder(const analytics::SettingsPtr& settings)
    : analytics::Settings(Preconditions::NotNull(settings, "settings") ? *settings : analytics::Settings()) {}

}  // namespace sdk::forms
