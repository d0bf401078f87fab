// Analytics, install attribution and purchases as the SDK drives them. They live off each other's events, and none of
// them knows the others.
#include "sdk/bootstrap/packages.h"
#include "sdk/device/plugin_callback_bridge.h"

namespace sdk {

using SdkLog = Log<ZarediVireve>;

// For an event: nothing while the feature is off.
template <class F>
static auto whileOn(bool FeaturesEnabledSwitch::*feature, F call) {
  return [feature, call](const auto&... what) {
    if (FeaturesEnabledSwitch::Current().*feature) call(what...);
  };
}

void ZarediVireve::buildAnalytics() {
  if (!Preconditions::NotNull(track_, "trackPackage")) return;
  phase_ = analytics::GamePhase::InAppStartLoading;
  analytics::Settings settings = settings_->AnalyticsSettings;
  if (settings.AppId.empty() && settings.AppVersion.empty()) {
    settings.AppId = settings_->AppId;
    settings.AppVersion = settings_->AppVersion;
  }
  const auto tracker = track_->Service();
  analytics_ = std::make_shared<analytics::Service>(
      analytics::Service::Needs{.Tracker = tracker,
                                .SendImmediately = [tracker] { tracker->SendImmediately(); },
                                .Log = log_ ? log_->Service() : nullptr,
                                .Preferences = preferences_,
                                .Client = servicesCommon_->Client()},
      settings.Build());
  constexpr auto feature = &FeaturesEnabledSwitch::AnalyticsEnabled;
  analyticsEvents_ += AppStarted.on(whileOn(feature, [this] { analytics_->OnAppStarted(); }));
  analyticsEvents_ += AppShutdown.on(whileOn(feature, [this] { analytics_->OnAppShutdown(); }));
  analyticsEvents_ += Paused.on(
      whileOn(feature, [this](bool paused) { paused ? analytics_->OnAppPaused() : analytics_->OnAppResumed(); }));
  analyticsEvents_ += Frame.on(whileOn(feature, [this](float seconds) {
    analytics_->DoTrackFrameTime(phase_, phaseData_, static_cast<double>(seconds) * 1000);
  }));
  analyticsEvents_ += heartBeat_->HeartBeat.on([this] { analytics_->OnHeartBeat(); });
  WhenReady([this](const ServiceSession& session) { analytics_->OnUserAuthenticated(session.Snid()); });
}

void ZarediVireve::SetGamePhase(analytics::GamePhase phase, base::OptText userData) {
  if (!FeaturesEnabledSwitch::Current().AnalyticsEnabled) return;
  phase_ = phase;
  phaseData_ = userData.value_or("");
}

void ZarediVireve::buildAttribution() {
  if (!Preconditions::NotNull(track_, "trackPackage")) return;
  auto library = settings_->AttributionSdk;
  if (!library) {
    library =
        std::make_shared<attribution::AttributionStandIn>(threadDispatcher_, DeviceInfo::DeviceUniqueIdentifier());
  }
  const auto strategy =
      std::make_shared<attribution::AdjustStrategy>(library, track_->Service(), settings_->AdjustSettings);
  attribution_ = std::make_shared<attribution::UATracker>(
      preferences_, std::vector<std::shared_ptr<attribution::Strategy>>{strategy});

  const auto update = [strategy](int64_t id) { strategy->UpdateAppLoadId(id); };
  attributionEvents_ += track_->Hooks.AppLoadIdInitialized.on(update);
  attributionEvents_ += track_->Hooks.AppLoadIdRefreshed.on(update);
  attributionEvents_ += Paused.on(whileOn(&FeaturesEnabledSwitch::UserAcquisitionEnabled, [this](bool paused) {
    paused ? attribution_->OnApplicationPaused() : attribution_->OnApplicationResumed();
  }));
  if (analytics_) {
    analytics::Hooks& hooks = analytics_->Hooks;
    attributionEvents_ += hooks.LevelUp.on([this](const std::string& level) { attribution_->OnLeveledUp(level); });
    attributionEvents_ += hooks.FtueCompleted.on([this] { attribution_->OnFTUECompleted(); });
    attributionEvents_ +=
        hooks.TutorialCompleted.on([this](const std::string& name) { attribution_->OnTutorialCompleted(name); });
    attributionEvents_ += hooks.GameAction.on([this](const analytics::Counted& action) {
      if (!attribution_->HasEventDefinition(action.Name))
        return SdkLog::Trace(
            "No User Acquisition event was found for event name {0}, it will not be tracked via the User Acquisition "
            "SDK.",
            action.Name);
      attribution::Parameters pairs;
      for (const base::OptText& parameter : action.Parameters)
        pairs.emplace_back("key" + std::to_string(pairs.size()), parameter.value_or(""));
      attribution_->TrackCustomEvent(action.Name, pairs);
    });
  }
}

void ZarediVireve::SetAgreedToTracking(bool agreed) {
  if (track_) track_->Service()->SetAgreed(agreed);
  if (log_) log_->Service()->HoldMetrics(!agreed);
  if (log_) log_->Appender().NamesDevice = agreed;
  if (authentication_) authentication_->Flow()->NamesDevice = agreed;
  if (!attribution_ || !agreed || std::exchange(attributing_, true)) return;
  WhenReady([this](const ServiceSession& session) {
    attribution_->StartTrackingSession({.Qid = session.Qid().ToString(),
                                        .GameId = settings_->AppId,
                                        .GameBundleVersion = settings_->AppVersion,
                                        .Sandbox = settings_->TrackerEnvironment == TrackerEnvironment::Sandbox,
                                        .LogLevel = settings_->TrackerLogLevel});
  });
}

void ZarediVireve::buildPayments() {
  if (!settings_->InAppPurchaseSettings) return SdkLog::Info("ZarediVirevePayments has no settings");
  MultiPreconditions checks;
  checks.NotNull(track_, "track");
  checks.NotNull(servicesCommon_, "ServicesCommon");
  checks.NotNull(net_, "Net");
  checks.NotNull(preferences_, "Preferences");
  if (!checks.IsSuccessful()) return;
  payments_ = std::make_shared<InAppPurchasePackage>(payments::InAppPurchaser::Needs{
      .Client = servicesCommon_->Client(),
      .Web = net_->WebClient(),
      .Settings = settings_->InAppPurchaseSettings,
      .Count =
          [track = track_](const payments::PurchaseCount& count) {
            if (!track) return;
            track->Service()->Log(
                track::Count{.Counter = "inAppPurchase",
                             .Value = count.value,
                             .Levels = {count.kingdom, count.phylum, count.class_, count.family, count.genus},
                             .Attribute = count.attribute});
          },
      .Callbacks = []() -> PluginCallbacks& { return PluginCallbackBridge::Instance().Callbacks(); },
      .FindResource = settings_->FindResource});
  paymentsEvents_ += Paused.on([this](bool paused) {
    if (!paused) payments_->InAppPurchaser()->OnResume();
  });
  // Completed purchases are told of until they are finished; the money came once.
  paymentsEvents_ +=
      payments_->InAppPurchaser()->PurchaseFinished.on([this](const payments::PurchaseEventArgs& bought) {
        if (!attribution_) return;
        const auto item = bought.Request ? bought.Request->PurchasableItem : nullptr;
        if (!item) {
          return SdkLog::Error(
              "ZarediVirevePayments - Unable to track purchase with UA due to missing information about the item "
              "purchased.");
        }
        const auto& purchase = *bought.Transaction.Purchase;
        const bool priced = !base::equalIgnoringCase(item->Currency, "XXX") || !item->CatalogInfo;
        attribution_->TrackPurchase(priced ? item->Currency : "USD",
                                    (priced ? item->PriceAmount : item->CatalogInfo->UsdAmount).toDouble(),
                                    {.TransactionId = purchase.TransactionId,
                                     .ReceiptData = purchase.ReceiptData,
                                     .ReceiptSignature = purchase.GooglePlay ? purchase.GooglePlay->Signature : "",
                                     .ProductId = bought.Transaction.ProductId});
      });
}

}  // namespace sdk
