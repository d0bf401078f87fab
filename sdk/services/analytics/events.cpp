// What the player does.
#include <set>

#include "sdk/core/time_util.h"
#include "sdk/services/analytics/service.h"
#include "sdk/services/track/typed_events.h"

namespace sdk::analytics {

namespace {

// Blank parameters are none.
base::OptText at(const Parameters& parameters, size_t index) {
  const std::string text(index < parameters.size() && parameters[index] ? base::trim(*parameters[index]) : "");
  return text.empty() ? std::nullopt : base::OptText(text);
}

bool isCurrency(const std::string& code) {
  static constexpr std::string_view all =
      "AED AFN ALL AMD ANG AOA ARS AUD AWG AZN BAM BBD BDT BGN BHD BIF BMD BND BOB BOV BRL BSD BTN BWP BYR BZD CAD CDF "
      "CHE CHF CHW CLF CLP CNY COP COU CRC CUC CUP CVE CZK DJF DKK DOP DZD EGP ERN ETB EUR FJD FKP GBP GEL GHS GIP GMD "
      "GNF GTQ GYD HKD HNL HRK HTG HUF IDR ILS INR IQD IRR ISK JMD JOD JPY KES KGS KHR KMF KPW KRW KWD KYD KZT LAK LBP "
      "LKR LRD LSL LYD MAD MDL MGA MKD MMK MNT MOP MRO MUR MVR MWK MXN MXV MYR MZN NAD NGN NIO NOK NPR NZD OMR PAB PEN "
      "PGK PHP PKR PLN PYG QAR RON RSD RUB RWF SAR SBD SCR SDG SEK SGD SHP SLL SOS SRD SSP STD SYP SZL THB TJS TMT TND "
      "TOP TRY TTD TWD TZS UAH UGX USD USN USS UYI UYU UZS VEF VND VUV WST XAF XAG XAU XBA XBB XBC XBD XCD XDR XFU XOF "
      "XPD XPF XPT XSU XTS XUA XXX YER ZAR ZMW CNH CNT GGP JEP IMP KID SLS PRB TVD BTC XBT";
  return code.size() == 3 && code.find(' ') == std::string::npos && all.find(code) % 4 == 0;
}

int64_t whole(double value) { return static_cast<int64_t>(std::min(std::max(value, -9e18), 9e18)); }

// "kingdom/phylum/class/family@feature"; none when it has no first level or more than one feature.
std::optional<track::Taxonomy> levelsOf(std::string_view path) {
  const size_t feature = path.find('@');
  if (path.find('@', feature == std::string_view::npos ? path.size() : feature + 1) != std::string_view::npos ||
      path.find('\\') != std::string_view::npos)
    return std::nullopt;
  track::Taxonomy levels;
  if (feature != std::string_view::npos) levels.Genus = std::string(path.substr(feature));
  Parameters parts;
  for (std::string_view rest = path.substr(0, feature);;) {
    const size_t slash = rest.find('/');
    parts.emplace_back(std::string(rest.substr(0, slash)));
    if (slash == std::string_view::npos) break;
    rest.remove_prefix(slash + 1);
  }
  levels.Kingdom = at(parts, 0);
  levels.Phylum = at(parts, 1);
  levels.Class = at(parts, 2);
  levels.Family = at(parts, 3);
  return levels.Kingdom ? std::optional(levels) : std::nullopt;
}

}  // namespace

bool Service::Count(const Counted& what) {
  if (!started("Count") || !Preconditions::NotNullOrEmpty(what.Name, "There is no counter.")) return false;
  const Parameters& p = what.Parameters;
  if (Sampler.ShouldTrack(Fact::Count, what.Name, p))
    counted(what.Name.c_str(), what.Value, {at(p, 0), at(p, 1), at(p, 2), at(p, 3), at(p, 4)}, SessionId());
  tell(Hooks.Count, what);
  beat();
  return true;
}

bool Service::OnGameAction(const Counted& what) {
  if (!started("OnGameAction") || !Preconditions::NotNullOrEmpty(what.Name, "There is no action.")) return false;
  const Parameters& p = what.Parameters;
  if (Sampler.ShouldTrack(Fact::GameAction, what.Name, p))
    counted("game_actions", what.Value, {what.Name, at(p, 0), at(p, 1), at(p, 2), at(p, 3)}, SessionId());
  tell(Hooks.GameAction, what);
  beat();
  return true;
}

bool Service::OnLevelUp(const std::string& level) {
  if (!started("OnLevelUp") || !Preconditions::NotNullOrEmpty(level, "There is no level.")) return false;
  if (Sampler.ShouldTrack(Fact::LevelUp, level)) {
    int32_t reached = 0;
    if (base::parse(level, reached) != base::Parse::Ok) reached = -1;
    needs_.Tracker->Log(track::Level{.Reached = reached});
  }
  tell(Hooks.LevelUp, level);
  beat();
  return true;
}

bool Service::OnFtueCompleted() {
  if (!started("OnFtueCompleted")) return false;
  if (Sampler.ShouldTrack(Fact::FtueCompleted)) counted("game_actions", 1, {}, "FTUEComplete");
  tell(Hooks.FtueCompleted);
  beat();
  return true;
}

bool Service::OnTutorialCompleted(const std::string& name) {
  if (!started("OnTutorialCompleted")) return false;
  if (Sampler.ShouldTrack(Fact::TutorialCompleted, name)) counted("game_actions", 1, {name}, "TutorialComplete");
  tell(Hooks.TutorialCompleted, name);
  beat();
  return true;
}

bool Service::OnUserRegistered(Snid network) {
  if (!started("OnUserRegistered")) return false;
  counted("game_actions", 1, {base::nameOf(network)}, "Registration");
  tell(Hooks.UserRegistered, network);
  beat();
  return true;
}

bool Service::OnSuccessfulPurchase(const SuccessfulPurchase& purchase) {
  MultiPreconditions checks;
  checks.True(started_, "OnSuccessfulPurchase() has been called before OnAppStarted().");
  checks.NotNullOrEmpty(purchase.TransactionId, "There is no transaction.");
  checks.True(isCurrency(purchase.LocalCurrency), "Currency '{0}' is not correct.", purchase.LocalCurrency);
  checks.NotNullOrEmpty(purchase.GameCurrency, "Game currency has not been set.");
  checks.True(
      purchase.PriceInLocalCurrency > 0 && purchase.PriceInUSD > 0 && purchase.AmountOfGameCurrencyPurchased > 0,
      "Prices and amounts must be strictly positive.");
  if (!checks.IsSuccessful()) return false;
  needs_.Tracker->Log(track::Payment{.Amount1 = static_cast<int32_t>(whole(purchase.AmountOfGameCurrencyPurchased)),
                                     .Currency1 = purchase.GameCurrency,
                                     .TransId = purchase.TransactionId,
                                     .Amount2 = whole(purchase.PriceInLocalCurrency)});
  tell(Hooks.SuccessfulPurchase, purchase);
  beat();
  return true;
}

bool Service::OnLocalNotification(const LocalNotification& notification) {
  MultiPreconditions checks;
  checks.True(started_, "OnLocalNotification() has been called before OnAppStarted().");
  checks.NotNullOrEmpty(notification.TemplateName, "The notification has no template.");
  checks.NotNullOrEmpty(notification.NotificationId, "The notification has no id.");
  const bool scheduled = notification.What == LocalNotification::Scheduled;
  checks.True(!scheduled || notification.UtcDeliveryTime > TimeUtil::CurrentDateTime(),
              "Its time is not in the future.");
  if (!checks.IsSuccessful()) return false;
  if (Sampler.ShouldTrack(Fact::LocalNotification, notification.TemplateName)) {
    const ServiceSessionPtr session = needs_.Client->Session();
    const track::Taxonomy levels{.Kingdom = "game_client",
                                 .Family = notification.TemplateName + "|" + notification.NotificationId};
    if (notification.What == LocalNotification::Clicked) {
      needs_.Tracker->Log(
          track::MessageClick{.OverrideChannel = "local_notif", .ClickTypes = {"click"}, .Overrides = levels});
    } else {
      needs_.Tracker->Log(track::Message{.ToQidList = session ? std::vector{session->Qid()} : std::vector<Qid>(),
                                         .Channel = "local_notif",
                                         .Overrides = levels,
                                         .Status = scheduled ? "c:scheduled" : "d:canceled"},
                          scheduled ? std::optional(notification.UtcDeliveryTime) : std::nullopt);
    }
    static constexpr const char* steps[] = {"scheduled", "canceled", "clicked"};
    needs_.Tracker->Log(track::ScheduledNotificationAction{
        .Sender = session ? session->PlayerId() : Pid(),
        .SourceChannel = session ? base::OptText(base::nameOf(session->Snid())) : std::nullopt,
        .Status = steps[notification.What],
        .TemplateId = notification.NotificationId,
        .TemplateName = notification.TemplateName});
  }
  tell(Hooks.LocalNotification, notification);
  beat();
  return true;
}

bool Service::OnPushNotificationClicked(const std::string& sendKey) {
  if (!started("OnPushNotificationClicked") || !Preconditions::NotNullOrEmpty(sendKey, "There is no send key."))
    return false;
  if (Sampler.ShouldTrack(Fact::PushNotification, sendKey))
    needs_.Tracker->Log(track::MessageClickSendKey{.SendKey = sendKey, .ClickTypes = {"click"}});
  tell(Hooks.PushNotificationClicked, sendKey);
  beat();
  return true;
}

bool Service::OnGameEconomyAction(const EconomyAction& action) {
  const bool mixed = action.Economy == GameEconomy::MixedSpend;
  const std::string path(base::trim(action.CategoryAndFeaturePath));
  const std::optional<track::Taxonomy> levels = levelsOf(path);
  MultiPreconditions checks;
  checks.True(started_, "OnGameEconomyAction() has been called before OnAppStarted().");
  checks.True(action.BalanceAfter >= 0, "balanceAfter >= 0");
  checks.NotNullOrEmpty(action.Currency, "Currency can't be null or empty.");
  checks.True(levels.has_value(), "\"{0}\" is no category.", path);
  checks.True(mixed == action.PaidAmountIfMixedSpend.has_value(), "Only mixed spending has a paid part.");
  if (!checks.IsSuccessful()) return false;

  if (Sampler.ShouldTrack(Fact::GameEconomyAction, action.Currency, {path})) {
    const bool paid = action.Economy == GameEconomy::Paid;
    const double paidPart = mixed ? *action.PaidAmountIfMixedSpend : paid ? action.Amount : 0;
    const std::string flow =
        mixed ? "mixed_spend" : std::string(paid ? "paid" : "free") + (action.Amount < 0 ? "_spend" : "_credit");
    needs_.Tracker->Log(track::Economy{.Amount1 = std::trunc(action.Amount),
                                       .Currency1 = action.Currency,
                                       .Levels = *levels,
                                       .CurrencyFlow = flow,
                                       .Amount2 = paidPart,
                                       .Amount3 = action.Amount - paidPart,
                                       .TotalAmount = action.BalanceAfter});

    const int64_t balance = whole(action.BalanceAfter), amount = whole(action.Amount), part = whole(paidPart);
    const int64_t paidStart = paid ? balance - amount : mixed && part <= 0 ? -part : 0, paidEnd = paid ? balance : 0;
    const int64_t freeStart = paid ? 0 : balance - amount + (mixed ? part : 0), freeEnd = paid ? 0 : balance;
    needs_.Tracker->Log(track::GameEconomyAction{.Currency = action.Currency,
                                                 .Amount = amount,
                                                 .Action = levels->Kingdom,
                                                 .SourceType = levels->Phylum,
                                                 .SourceId = levels->Class,
                                                 .CurrencyFlow = mixed  ? track::GameEconomyAction::CurrencyFlowMixed
                                                                 : paid ? track::GameEconomyAction::CurrencyFlowPaid
                                                                        : track::GameEconomyAction::CurrencyFlowFree,
                                                 .PaidStartingBalance = paidStart,
                                                 .PaidEndingBalance = paidEnd,
                                                 .FreeStartingBalance = freeStart,
                                                 .FreeEndingBalance = freeEnd,
                                                 .GameCurrencyCategory = base::nameOf(action.Economy),
                                                 .PaidAmountIfMixedSpend = mixed ? part : 0,
                                                 .TotalStartingBalance = paidStart + freeStart,
                                                 .TotalEndingBalance = paidEnd + freeEnd});
  }
  tell(Hooks.GameEconomyAction, action);
  beat();
  return true;
}

}  // namespace sdk::analytics
