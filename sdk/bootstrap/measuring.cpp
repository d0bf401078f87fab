// Analytics, install attribution and purchases within the SDK. They react to each other's events, but do not know each
// other.
#include "sdk/bootstrap/packages.h"
#include "sdk/device/plugin_callback_bridge.h"
#include "sdk/services/ads/runner.h"

namespace sdk {

using SdkLog = Log<ZarediVireve>;

// Wraps an event handler, which then does nothing while the feature is off.
template <class F>
static auto whileEnabled(bool FeaturesEnabledSwitch::*feature, F call) {
  // The switch is read at each event, not when the handler is attached. Turning a feature off at
  // run time therefore silences its handlers while their subscriptions stay in place, and turning
  // it on again revives them.
  return [feature, call](const auto&... what) {
    if (FeaturesEnabledSwitch::Current().*feature) call(what...);
  };
}

// Needs the track package, so its step must run after buildTrack. When anything is missing,
// analytics_ stays null, and the attribution and payment code test for that before using it.
void ZarediVireve::buildAnalytics() {
  if (!Preconditions::NotNull(track_, "trackPackage")) return;
  phase_ = analytics::GamePhase::InAppStartLoading;
  analytics::Settings settings = settings_->AnalyticsSettings;
  // The SDK's own id and version are taken only as a pair, when both fields are empty. If the game
  // set just one of them, the settings go to Build() as they are.
  if (settings.AppId.empty() && settings.AppVersion.empty()) {
    settings.AppId = settings_->AppId;
    settings.AppVersion = settings_->AppVersion;
  }
  const analytics::SettingsPtr checked = settings.Build();
  if (!checked) return;  // the reason was logged
  const auto tracker = track_->Service();
  analytics_ = std::make_shared<analytics::Service>(
      analytics::Service::Needs{.Tracker = tracker,
                                .SendImmediately = [tracker] { tracker->SendImmediately(); },
                                .Log = log_ ? log_->Service() : nullptr,
                                .Preferences = preferences_,
                                .Client = servicesCommon_->Client()},
      checked);
  constexpr auto feature = &FeaturesEnabledSwitch::AnalyticsEnabled;
  // Frame times, connectivity changes and session renewals are passed on only while the telemetry
  // says a session is active. The start, stop and pause events must not be held back this way, as
  // they go to the service in any state.
  const auto running = [this] { return analytics_->Telemetry().IsActive; };
  analyticsSubscriptions_ += AppStarted.on(whileEnabled(feature, [this] { analytics_->OnAppStarted(); }));
  analyticsSubscriptions_ += AppShutdown.on(whileEnabled(feature, [this] { analytics_->OnAppShutdown(); }));
  analyticsSubscriptions_ += Paused.on(whileEnabled(feature, [this](bool paused) {
    if (paused)
      analytics_->OnAppPaused();
    else
      analytics_->OnAppResumed();
  }));
  // Converts seconds to milliseconds, so a frame of 0.02 s is tracked as 20. The phase is the one
  // last stored by SetGamePhase.
  analyticsSubscriptions_ += Frame.on(whileEnabled(feature, [this, running](float seconds) {
    if (running()) analytics_->DoTrackFrameTime(phase_, phaseData_, static_cast<double>(seconds * 1000));
  }));
  analyticsSubscriptions_ += net_->NetStatus()->StatusChanged.on(whileEnabled(feature, [this, running] {
    if (running()) analytics_->SetOfflineStatus(!net_->NetStatus()->IsOnline());
  }));
  // Another player on this device gets a new analytics session.
  const auto client = servicesCommon_->Client();
  // The handler hangs on the client's own event, so it takes a raw pointer. A shared pointer there
  // would let the client keep itself alive.
  analyticsSubscriptions_ +=
      client->Events().SessionIsSet.on(whileEnabled(feature, [this, running, client = client.get()] {
        const ServiceSessionPtr session = client->HasUserAuth() ? client->Session() : nullptr;
        if (!session) return;
        // The account is remembered even while no session is active, so that the next comparison
        // is right. First login A: the old value is empty, no renewal. A again: equal, no renewal.
        // Then B: a renewal, if analytics is running.
        const std::string before = std::exchange(measuredAccount_, session->Qid().ToString());
        if (running() && !before.empty() && before != measuredAccount_)
          analytics_->OnRenewSession(!net_->NetStatus()->IsOnline());
      }));
  analyticsSubscriptions_ += heartBeat_->HeartBeat.on([this] { analytics_->OnHeartBeat(); });
  WhenLoggedIn([this](const ServiceSession& session) { analytics_->OnUserAuthenticated(session.Snid()); });
}

// Keeps the phase for the frame handler, which sends it with each frame time. Leaving out userData
// clears the text of the earlier phase rather than keeping it. While analytics is off the call
// changes nothing.
void ZarediVireve::SetGamePhase(analytics::GamePhase phase, base::OptText userData) {
  if (!FeaturesEnabledSwitch::Current().AnalyticsEnabled) return;
  phase_ = phase;
  phaseData_ = userData.value_or("");
}

void ZarediVireve::buildAttribution() {
  if (!Preconditions::NotNull(track_, "trackPackage")) return;
  auto library = settings_->AttributionSdk;
  // A game that brings no attribution library gets AttributionStandIn, so the strategy never
  // receives a null library.
  if (!library) {
    library =
        std::make_shared<attribution::AttributionStandIn>(threadDispatcher_, DeviceInfo::DeviceUniqueIdentifier());
  }
  const auto strategy =
      std::make_shared<attribution::AdjustStrategy>(library, track_->Service(), settings_->AdjustSettings);
  attribution_ = std::make_shared<attribution::UATracker>(
      preferences_, std::vector<std::shared_ptr<attribution::Strategy>>{strategy});

  // Holds the strategy itself rather than going through attribution_, as the id concerns this
  // strategy only. A first id and a refreshed one are handled alike.
  const auto update = [strategy](int64_t id) { strategy->UpdateAppLoadId(id); };
  attributionSubscriptions_ += track_->Hooks.AppLoadIdInitialized.on(update);
  attributionSubscriptions_ += track_->Hooks.AppLoadIdRefreshed.on(update);
  attributionSubscriptions_ +=
      Paused.on(whileEnabled(&FeaturesEnabledSwitch::UserAcquisitionEnabled, [this](bool paused) {
        if (paused)
          attribution_->OnApplicationPaused();
        else
          attribution_->OnApplicationResumed();
      }));
  // The analytics step comes earlier in the table, so analytics_ is already set here if it was
  // built at all. Without it the purchases, registrations and pauses still reach attribution, but
  // no game events do.
  if (analytics_) forwardAnalyticsToAttribution();
  // The tracking session waits for both consent and login, since it carries the player's Qid. As
  // the constructor ends by refusing consent, it starts only after the game calls
  // SetAgreedToTracking(true).
  WhenTrackingAllowed([this](const ServiceSession& session) {
    attribution_->StartTrackingSession({.Qid = session.Qid().ToString(),
                                        .GameId = settings_->AppId,
                                        .GameBundleVersion = settings_->AppVersion,
                                        .Sandbox = settings_->TrackerEnvironment == TrackerEnvironment::Sandbox,
                                        .LogLevel = settings_->TrackerLogLevel});
  });
}

// These subscriptions belong to the attribution group, although the events are those of analytics.
// Packages are released in reverse order, so they end while analytics_ still exists.
void ZarediVireve::forwardAnalyticsToAttribution() {
  analytics::Hooks& hooks = analytics_->Hooks;
  attributionSubscriptions_ += hooks.FtueCompleted.on([this] { attribution_->OnFTUECompleted(); });
  // These two events are optional: they are only sent if a token is defined for them.
  const auto isDefined = [this](attribution::TrackerEvent event) {
    return attribution_->HasEventDefinition(base::nameOf(event));
  };
  attributionSubscriptions_ += hooks.LevelUp.on([this, isDefined](const std::string& level) {
    if (isDefined(attribution::TrackerEvent::LeveledUp)) attribution_->OnLeveledUp(level);
  });
  attributionSubscriptions_ += hooks.TutorialCompleted.on([this, isDefined](const std::string& name) {
    if (isDefined(attribution::TrackerEvent::TutorialComplete)) attribution_->OnTutorialCompleted(name);
  });
  attributionSubscriptions_ += hooks.GameAction.on([this](const analytics::CountedEvent& action) {
    // Game actions have free names, so one without a definition is normal: it is noted at trace
    // level and dropped.
    if (!attribution_->HasEventDefinition(action.Name))
      return SdkLog::Trace(
          "No User Acquisition event was found for event name {0}, it will not be tracked via the User Acquisition "
          "SDK.",
          action.Name);
    attribution::Parameters pairs;
    // Keys are numbered by position, and a missing value still takes its place. The parameters
    // "a", none, "c" become key0=a, key1= (empty) and key2=c, so later keys do not shift.
    for (const base::OptText& parameter : action.Parameters)
      pairs.emplace_back("key" + std::to_string(pairs.size()), parameter.value_or(""));
    attribution_->TrackCustomEvent(action.Name, pairs);
  });
}

// Passes the player's choice to the packages that exist; the others are skipped by the null tests.
// The flag is set first because the work released at the end checks it again, and would otherwise
// go straight back to the queue.
void ZarediVireve::SetAgreedToTracking(bool agreed) {
  hasAgreed_ = agreed;
  if (track_) track_->Service()->SetAgreed(agreed);
  if (log_) log_->Service()->HoldMetrics(!agreed);
  if (log_) log_->Appender().SendsDeviceIds = agreed;
  if (authentication_) authentication_->Flow()->SendsDeviceIds = agreed;
  if (attribution_) attribution_->SetEnabled(agreed);
  // The ads runner is used through static calls, so there is no member to test and the switch
  // decides instead.
  if (FeaturesEnabledSwitch::Current().KilnAdsEnabled) {
    if (agreed)
      ads::AdsRunner::Resume();
    else
      ads::AdsRunner::Pause();
  }
  if (!agreed) return;
  // The list is emptied before the loop because WhenTrackingAllowed may add to the same list,
  // which would break a loop over the member itself. It also means that agreeing twice does not
  // start the same work twice.
  for (ForSession& work : std::exchange(waitingForConsent_, {})) WhenTrackingAllowed(std::move(work));
}

// Work passes two gates, consent and then login. Without consent it is queued until
// SetAgreedToTracking(true) sends it through here again.
void ZarediVireve::WhenTrackingAllowed(ForSession work) {
  if (!hasAgreed_) return waitingForConsent_.push_back(std::move(work));
  WhenLoggedIn([this, work = std::move(work)](const ServiceSession& session) {
    // The player may withdraw consent while the login is still pending. The work then returns to
    // the queue and waits for the next agreement instead of running or being lost.
    if (hasAgreed_)
      work(session);
    else
      waitingForConsent_.push_back(work);
  });
}

// The ads library needs the player's ids when it starts.
void ZarediVireve::buildAds() {
  WhenTrackingAllowed([this](const ServiceSession& session) {
    ads::TargetingContext player;
    player.SetPlayerId(session.PlayerId().ToString());
    player.SetAppNetworkUserId(session.Qid().ToString());
    ads::AdsRunner::Start(player, settings_->AppId, static_cast<int32_t>(DeviceInfo::ClientId()));
  });
  // Returning to the game resumes ads only with consent; otherwise it would undo the pause made by
  // SetAgreedToTracking(false).
  adsSubscriptions_ += Paused.on(whileEnabled(&FeaturesEnabledSwitch::KilnAdsEnabled, [this](bool paused) {
    if (paused)
      ads::AdsRunner::Pause();
    else if (hasAgreed_)
      ads::AdsRunner::Resume();
  }));
}

void ZarediVireve::buildPayments() {
  if (!settings_->InAppPurchaseSettings) return SdkLog::Info("ZarediVirevePayments has no settings");
  // Incomplete settings only cause a warning, and the package is built all the same. Only absent
  // settings or a missing package stop it.
  if (!settings_->InAppPurchaseSettings->IsValid())
    SdkLog::Warn("The purchase settings lack the game's version or the catalogue key.");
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
            // Levels goes by position, so the names must stay in the order kingdom, phylum, class,
            // family, genus.
            track->Service()->Log(
                track::Count{.Counter = "inAppPurchase",
                             .Value = count.value,
                             .Levels = {count.kingdom, count.phylum, count.class_, count.family, count.genus},
                             .Attribute = count.attribute});
          },
      .Callbacks = [] { return PluginCallbackBridge::Instance().Callbacks(); },
      .FindResource = settings_->FindResource});
  paymentsSubscriptions_ += Paused.on([this](bool paused) {
    if (!paused) payments_->InAppPurchaser()->OnResume();
  });
  paymentsSubscriptions_ += net_->NetStatus()->WentOnline.on([this] { payments_->InAppPurchaser()->OnServicesBack(); });
  // Completed purchases are reported repeatedly until they are finished, but must be tracked as paid only once.
  paymentsSubscriptions_ += payments_->InAppPurchaser()->PurchaseFinished.on(
      [this](const payments::PurchaseEventArgs& bought) { trackPurchase(bought); });
}

// Reports one finished purchase to attribution and to analytics. Each has its own switch and may
// be absent, so one can receive the purchase without the other.
void ZarediVireve::trackPurchase(const payments::PurchaseEventArgs& bought) {
  const auto item = bought.Request ? bought.Request->PurchasableItem : nullptr;
  if (!item) {
    return SdkLog::Error(
        "ZarediVirevePayments - Unable to track purchase with UA due to missing information about the item purchased.");
  }
  const auto& purchase = *bought.Transaction.Purchase;
  const std::string signature = purchase.GooglePlay ? purchase.GooglePlay->Signature : "";
  // XXX is the ISO 4217 code for "no currency". An item in XXX with a catalogue amount of 4.99 is
  // reported as USD 4.99, while one at EUR 5.49 stays EUR 5.49. Without catalogue data there is
  // nothing to replace XXX with, so the item's own values are kept. Currency and price must follow
  // the same choice.
  const bool hasStorePrice = !base::equalIgnoringCase(item->Currency, "XXX") || !item->CatalogInfo;
  const std::string currency = hasStorePrice ? item->Currency : "USD";
  const double price = (hasStorePrice ? item->PriceAmount : item->CatalogInfo->UsdAmount).toDouble();
  const auto& switches = FeaturesEnabledSwitch::Current();
  if (attribution_ && switches.UserAcquisitionEnabled) {
    attribution_->TrackPurchase(currency, price,
                                {.TransactionId = purchase.TransactionId,
                                 .ReceiptData = purchase.ReceiptData,
                                 .ReceiptSignature = signature,
                                 .ProductId = bought.Transaction.ProductId});
  }
  // Analytics describes a purchase by the game currency it brought, so an item without adjustments
  // is not sent there. Attribution has received it by now.
  if (!analytics_ || !switches.AnalyticsEnabled || item->Adjustments.size() == 0) return;
  // Only the first adjustment, in the container's own order, is reported; any others of a bundle
  // are left out.
  const auto& [goods, amount] = *item->Adjustments.begin();
  analytics_->OnSuccessfulPurchase({.TransactionId = purchase.TransactionId,
                                    .LocalCurrency = currency,
                                    .PriceInLocalCurrency = price,
                                    .GameCurrency = goods,
                                    .AmountOfGameCurrencyPurchased = static_cast<double>(amount),
                                    .PriceInUSD = item->CatalogInfo ? item->CatalogInfo->UsdAmount.toDouble() : price,
                                    .ReceiptData = purchase.ReceiptData,
                                    .ReceiptSignature = signature,
                                    .ProductId = bought.Transaction.ProductId});
}

}  // namespace sdk
