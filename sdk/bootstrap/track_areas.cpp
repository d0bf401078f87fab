// The typed events of what other services have done, for games that want them.
#include "sdk/bootstrap/packages.h"

namespace sdk {

// Role says who acted, and ByLeader alone decides it, so anybody but the leader is reported as a
// member. The role in action.Role goes to TargetPlayerRole instead.
static track::GuildEvent eventOf(const GuildAction& action) {
  const track::GuildActivity activity = track::GuildActivityOf(action.Name);
  return {.Activity = activity,
          .Id = action.Guild.Value(),
          .Role = action.ByLeader ? track::GuildEvent::RoleLeader : track::GuildEvent::RoleMember,
          .Action = std::string(action.Name),
          .InviteStatus = action.InviteStatus,
          .RollUpStatus = "nonRoll-up",
          .TargetPlayer = action.Target,
          .MemberCount = action.MemberCount,
          .TargetPlayerRole = action.Role};
}

// A purchase without a request or an item is still reported, with its product and transaction id;
// currency and prices then keep the event's defaults.
static track::InAppPurchaseEvent eventOf(const payments::PurchaseEventArgs& bought, const std::string& store) {
  track::InAppPurchaseEvent event{.PaymentProvider = store,
                                  .AmountPurchased = 1,
                                  .IAPName = bought.Transaction.ProductId,
                                  .ProviderTransactionId = bought.Transaction.TransactionId(),
                                  .Status = "success"};
  const auto item = bought.Request ? bought.Request->PurchasableItem : nullptr;
  if (!item) return event;
  event.LocalCurrencyCode = item->Currency;
  // Each event counts one unit, so the price of the package is also the amount paid: an item at
  // 4.99 sets both fields to 4.99.
  event.PackagePrice = event.LocalAmount = item->PriceAmount.toDouble();
  if (item->CatalogInfo) event.EstimatedUSDAmount = item->CatalogInfo->UsdAmount.toDouble();
  return event;
}

// Guilds and payments are looked at once, here: if either is null now, its events are not tracked
// later, so both must be built before this step. servicesCommon_ is used without a check and must
// exist as well.
void ZarediVireve::buildTrackAreas() {
  if (!Preconditions::NotNull(track_, "trackPackage")) return;
  trackAreas_ = std::make_shared<track::Areas>(
      track::AreaState{.Settings = {.AppId = settings_->AppId, .AppVersion = settings_->AppVersion},
                       .TrackService = track_->Service(),
                       .Preferences = preferences_.get(),
                       .Client = servicesCommon_->Client()});
  // The handlers read trackAreas_ when an event arrives, so these subscriptions have to end before
  // it is reset.
  trackAreasSubscriptions_ += AppStarted.on([this] { trackAreas_->OnAppStarted(); });
  trackAreasSubscriptions_ += AppShutdown.on([this] { trackAreas_->OnAppShutdown(); });
  trackAreasSubscriptions_ += Paused.on([this](bool paused) {
    if (paused)
      trackAreas_->OnAppPaused();
    else
      trackAreas_->OnAppResumed();
  });
  WhenLoggedIn([this](const ServiceSession&) { trackAreas_->OnUserAuthenticated(); });
  if (guilds_)
    trackAreasSubscriptions_ += guilds_->Service()->ActionAccepted.on(
        [this](const GuildAction& action) { trackAreas_->Guilds.LogEvent(eventOf(action)); });
  if (payments_) {
    const auto& purchaser = payments_->InAppPurchaser();
    trackAreasSubscriptions_ +=
        purchaser->PurchaseFinished.on([this, purchaser](const payments::PurchaseEventArgs& bought) {
          // The store is asked for at each purchase, so the event names the one active at that
          // moment.
          trackAreas_->InAppPurchase.LogEvent(eventOf(bought, purchaser->GetDiagnosticInfo().ActiveStoreName));
        });
  }
}

}  // namespace sdk
