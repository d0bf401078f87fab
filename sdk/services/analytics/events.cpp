// Events for what the player does.

#include "sdk/core/time_util.h"
#include "sdk/services/analytics/service.h"
#include "sdk/services/track/typed_events.h"

namespace sdk::analytics {

namespace {

// Blank parameters count as missing.
base::OptText parameterAt(const Parameters& parameters, size_t index) {
  // An index past the end gives the same result as a blank entry, so callers can ask for a fixed
  // number of slots without looking at the size. With {"a", " "}, slot 0 is "a", and slots 1 and 2
  // are missing.
  const std::string text(index < parameters.size() && parameters[index] ? base::trim(*parameters[index]) : "");
  return text.empty() ? std::nullopt : base::OptText(text);
}

bool isCurrency(const std::string& code) {
  // Codes are three letters with one space between them, also across the line breaks, so each
  // starts at a multiple of 4: AED at 0, AFN at 4. A new code must keep this spacing, or those
  // after it are no longer recognised.
  static constexpr std::string_view currencies =
      "AED AFN ALL AMD ANG AOA ARS AUD AWG AZN BAM BBD BDT BGN BHD BIF BMD BND BOB BOV BRL BSD BTN BWP BYR BZD CAD CDF "
      "CHE CHF CHW CLF CLP CNY COP COU CRC CUC CUP CVE CZK DJF DKK DOP DZD EGP ERN ETB EUR FJD FKP GBP GEL GHS GIP GMD "
      "GNF GTQ GYD HKD HNL HRK HTG HUF IDR ILS INR IQD IRR ISK JMD JOD JPY KES KGS KHR KMF KPW KRW KWD KYD KZT LAK LBP "
      "LKR LRD LSL LYD MAD MDL MGA MKD MMK MNT MOP MRO MUR MVR MWK MXN MXV MYR MZN NAD NGN NIO NOK NPR NZD OMR PAB PEN "
      "PGK PHP PKR PLN PYG QAR RON RSD RUB RWF SAR SBD SCR SDG SEK SGD SHP SLL SOS SRD SSP STD SYP SZL THB TJS TMT TND "
      "TOP TRY TTD TWD TZS UAH UGX USD USN USS UYI UYU UZS VEF VND VUV WST XAF XAG XAU XBA XBB XBC XBD XCD XDR XFU XOF "
      "XPD XPF XPT XSU XTS XUA XXX YER ZAR ZMW CNH CNT GGP JEP IMP KID SLS PRB TVD BTC XBT";
  // Without a space in it, a text of three characters can only match a whole code. If nothing
  // matches, find returns npos, whose remainder by 4 is 3, so no separate test is needed. Case
  // matters: "usd" is refused.
  return code.size() == 3 && code.find(' ') == std::string::npos && currencies.find(code) % 4 == 0;
}

int64_t toWholeNumber(double value) { return static_cast<int64_t>(std::min(std::max(value, -9e18), 9e18)); }

// Parses "kingdom/phylum/class/family@feature". Empty for an invalid path; the log says why.
std::optional<track::Taxonomy> levelsOf(std::string_view path) {
  const size_t feature = path.find('@');
  const std::string_view category = path.substr(0, feature);
  Parameters parts;
  for (const auto& part : base::split(category, "/")) parts.emplace_back(std::string(part));
  const base::OptText top = parameterAt(parts, 0);
  // The first fault that applies is the one reported, so the order matters: "@speedup" also has an
  // empty category, but gets the more specific message. Without an '@' both searches return npos,
  // so the second test passes.
  const std::pair<bool, const char*> faults[] = {
      {feature == 0, "Category should be set, even if there is an @feature name."},
      {feature != path.rfind('@'), "Category can contain only at most one '@featureName'."},
      {category.empty(), "Non empty category should be provided."},
      {category.find('\\') != std::string_view::npos, "Category should be using '/' and not '\\'."},
      {!top, "Non empty top category should be provided."}};
  for (const auto& [wrong, message] : faults) {
    if (!Preconditions::False(wrong, message)) return std::nullopt;
  }
  // The feature keeps its '@'. "building/upgrade@speedup" gives the levels "building" and
  // "upgrade", two missing levels and the feature "@speedup".
  return track::Taxonomy{
      top, parameterAt(parts, 1), parameterAt(parts, 2), parameterAt(parts, 3),
      feature == std::string_view::npos ? std::nullopt : base::OptText(std::string(path.substr(feature)))};
}

}  // namespace

// The other reports follow this pattern: check the input, send to the tracker, raise the hook,
// call beat(). The try block encloses the whole body, so an exception from the sampler's listeners
// or the tracker ends in logFailure and does not reach the game.
bool Service::Count(const CountedEvent& what) try {
  if (!checkStarted("Count") ||
      !Preconditions::NotNullOrEmpty(what.Name, "Count() has been called with an empty or null counter."))
    return false;
  const Parameters& p = what.Parameters;
  // The sampler only decides about sending. Hooks are raised and true is returned even if it
  // declines, so true means that the report was accepted, not that it was sent. At most five
  // parameters are sent, while the listeners get them all.
  if (Sampler.ShouldTrack(Fact::Count, what.Name, p))
    sendCount(what.Name.c_str(), what.Value,
              {parameterAt(p, 0), parameterAt(p, 1), parameterAt(p, 2), parameterAt(p, 3), parameterAt(p, 4)},
              SessionId());
  Hooks::Raise("Count", Hooks.Count, what);
  beat();
  return true;
} catch (...) {
  return logFailure("OnCount");
}

// Unlike the reports of game facts, this hands over a finished event: there is no check for the
// start, no sampling, no hook and no beat.
Result<track::EventError> Service::LogEvent(const track::EventPtr& event) {
  // The cause travels inside the error, so a caller can tell a refused event from one that was
  // lost to an exception.
  const auto dropped = [](track::DropCause cause, const char* reason) {
    return Result<track::EventError>::Error({}, reason, std::make_shared<ErrorInfo<>>(base::Any(cause)));
  };
  try {
    // A null event never reaches the tracker, as && stops at the failed check. It gives the same
    // cause as an event that the tracker does not take.
    const bool wasTaken = Preconditions::NotNull(event, "trackEvent") && needs_.Tracker->Add(event);
    return wasTaken ? Result<track::EventError>::Success()
                    : dropped(track::DropCause::PreconditionFailed, "Precondition Failed.");
  } catch (const std::exception& error) {
    Log<Service>::Error(std::current_exception(), "LogEvent failed");
    return dropped(track::DropCause::Canceled, error.what());
  }
}

bool Service::OnGameAction(const CountedEvent& what) try {
  if (!checkStarted("OnGameAction") ||
      !Preconditions::NotNullOrEmpty(what.Name, "OnGameAction() has been called with an empty or null gameAction."))
    return false;
  const Parameters& p = what.Parameters;
  // All actions share one counter, and the action's name takes the first of the five slots, which
  // leaves four for parameters. "build" with {"house", "2"} is sent as "build", "house", "2" and
  // two missing ones.
  if (Sampler.ShouldTrack(Fact::GameAction, what.Name, p))
    sendCount("game_actions", what.Value,
              {what.Name, parameterAt(p, 0), parameterAt(p, 1), parameterAt(p, 2), parameterAt(p, 3)}, SessionId());
  Hooks::Raise("GameAction", Hooks.GameAction, what);
  beat();
  return true;
} catch (...) {
  return logFailure("OnGameAction");
}

bool Service::OnLevelUp(const std::string& level) try {
  if (!checkStarted("OnLevelUp") ||
      !Preconditions::NotNullOrEmpty(level, "OnLevelUp() has been called with an empty or null level."))
    return false;
  if (Sampler.ShouldTrack(Fact::LevelUp, level)) {
    int32_t reached = 0;
    // The tracker takes a number, so a level that is not one is sent as -1: "12" gives 12, "boss"
    // gives -1. Listeners still get the original text.
    if (base::parse(level, reached) != base::Parse::Ok) reached = -1;
    needs_.Tracker->Log(track::Level{.Reached = reached});
  }
  Hooks::Raise("LevelUp", Hooks.LevelUp, level);
  beat();
  return true;
} catch (...) {
  return logFailure("OnLevelUp");
}

bool Service::OnFtueCompleted() try {
  if (!checkStarted("OnFtueCompleted")) return false;
  // The last argument, which holds the session id for ordinary counts and actions, holds a fixed
  // word for milestones like this one.
  if (Sampler.ShouldTrack(Fact::FtueCompleted)) sendCount("game_actions", 1, {}, "FTUEComplete");
  Hooks::Raise("FtueCompleted", Hooks.FtueCompleted);
  beat();
  return true;
} catch (...) {
  return logFailure("OnFtueCompleted");
}

bool Service::OnTutorialCompleted(const std::string& name) try {
  if (!checkStarted("OnTutorialCompleted")) return false;
  if (Sampler.ShouldTrack(Fact::TutorialCompleted, name)) sendCount("game_actions", 1, {name}, "TutorialComplete");
  Hooks::Raise("TutorialCompleted", Hooks.TutorialCompleted, name);
  beat();
  return true;
} catch (...) {
  return logFailure("OnTutorialCompleted");
}

bool Service::OnUserRegistered(Snid network) try {
  if (!checkStarted("OnUserRegistered")) return false;
  // There is no Fact for registrations, so the sampler is not asked and they are sent whatever it
  // would decide.
  sendCount("game_actions", 1, {base::nameOf(network)}, "Registration");
  Hooks::Raise("UserRegistered", Hooks.UserRegistered, network);
  beat();
  return true;
} catch (...) {
  return logFailure("OnUserRegistered");
}

bool Service::OnSuccessfulPurchase(const SuccessfulPurchase& purchase) try {
  // All checks run before the result is asked for, so one failure does not keep the later ones
  // from being tested. Nothing is sent or raised unless all of them pass.
  MultiPreconditions checks;
  checks.True(hasStarted_, "OnSuccessfulPurchase() has been called before OnAppStarted().");
  checks.NotNullOrEmpty(purchase.TransactionId,
                        "Transaction info or transaction Id has not been set during OnSuccessfulPurchase() call.");
  checks.True(isCurrency(purchase.LocalCurrency), "Currency '{0}' is not correct during OnSuccessfulPurchase() call.",
              purchase.LocalCurrency);
  checks.NotNullOrEmpty(purchase.GameCurrency, "Game currency has not been set during OnSuccessfulPurchase() call.");
  checks.True(purchase.PriceInLocalCurrency > 0, "Local currency price '{0}' must be strictly positive.",
              purchase.PriceInLocalCurrency);
  checks.True(purchase.AmountOfGameCurrencyPurchased > 0, "Amount of game currency '{0}' must be strictly positive.",
              purchase.AmountOfGameCurrencyPurchased);
  checks.True(purchase.PriceInUSD > 0, "Product price '{0}' must be strictly positive.", purchase.PriceInUSD);
  if (!checks.IsSuccessful()) return false;
  // Payments are not sampled either.
  needs_.Tracker->Log(
      track::Payment{.Amount1 = static_cast<int32_t>(toWholeNumber(purchase.AmountOfGameCurrencyPurchased)),
                     .Currency1 = purchase.GameCurrency,
                     .TransId = purchase.TransactionId,
                     .Amount2 = toWholeNumber(purchase.PriceInLocalCurrency)});
  // Listeners get the whole purchase, including the USD price, the receipt and the product id,
  // which are not part of the payment above.
  Hooks::Raise("SuccessfulPurchase", Hooks.SuccessfulPurchase, purchase);
  beat();
  return true;
} catch (...) {
  return logFailure("OnSuccessfulPurchase");
}

// The names are found by the number of the step, so they must stay in the order of
// LocalNotification::Step.
static const char* operationOf(const LocalNotification& notification) {
  static constexpr const char* names[] = {"OnLocalNotificationScheduled", "OnLocalNotificationCanceled",
                                          "OnLocalNotificationClicked"};
  return names[notification.What];
}

bool Service::OnLocalNotification(const LocalNotification& notification) try {
  const char* operation = operationOf(notification);
  MultiPreconditions checks;
  checks.True(hasStarted_, "{0}() has been called before OnAppStarted().", operation);
  checks.True(!notification.TemplateName.empty() && !notification.NotificationId.empty(),
              "{0}() has been called with an empty or null templateName or notificationId.", operation);
  const bool isScheduled = notification.What == LocalNotification::Scheduled;
  // Only scheduling needs a delivery time. Cancellations and clicks pass with the default one.
  checks.True(!isScheduled || notification.UtcDeliveryTime > TimeUtil::CurrentDateTime(),
              "{0}() has been called with a deliveryTime not in the future or not UTC.", operation);
  if (!checks.IsSuccessful()) return false;
  if (Sampler.ShouldTrack(Fact::LocalNotification, notification.TemplateName)) {
    // There may be no session. The events are then still sent, with no recipient, a default player
    // id and no source channel.
    const ServiceSessionPtr session = needs_.Client->Session();
    // Template and id share one level: "daily" and "42" become "daily|42".
    const track::Taxonomy levels{.Kingdom = "game_client",
                                 .Family = notification.TemplateName + "|" + notification.NotificationId};
    if (notification.What == LocalNotification::Clicked) {
      needs_.Tracker->Log(
          track::MessageClick{.OverrideChannel = "local_notif", .ClickTypes = {"click"}, .Overrides = levels});
    } else {
      // The delivery time goes along as the second argument for a scheduled message only; a
      // cancellation passes none.
      needs_.Tracker->Log(track::Message{.ToQidList = session ? std::vector{session->Qid()} : std::vector<Qid>(),
                                         .Channel = "local_notif",
                                         .Overrides = levels,
                                         .Status = isScheduled ? "c:scheduled" : "d:canceled"},
                          isScheduled ? std::optional(notification.UtcDeliveryTime) : std::nullopt);
    }
    // This second event is sent for all three steps, after the click or message above. Its texts
    // too are in the order of the enum.
    static constexpr const char* steps[] = {"scheduled", "canceled", "clicked"};
    needs_.Tracker->Log(track::ScheduledNotificationAction{
        .Sender = session ? session->PlayerId() : Pid(),
        .SourceChannel = session ? base::OptText(base::nameOf(session->Snid())) : std::nullopt,
        .Status = steps[notification.What],
        .TemplateId = notification.NotificationId,
        .TemplateName = notification.TemplateName});
  }
  Hooks::Raise("LocalNotification", Hooks.LocalNotification, notification);
  beat();
  return true;
} catch (...) {
  // The handler of a function try block cannot see the body's variables, so the name is looked up
  // again from the parameter.
  return logFailure(operationOf(notification));
}

bool Service::OnPushNotificationClicked(const std::string& sendKey) try {
  if (!checkStarted("OnPushNotificationClicked") ||
      !Preconditions::NotNullOrEmpty(sendKey,
                                     "OnPushNotificationClicked() has been called with an empty or null sendKey."))
    return false;
  // The key serves as the sampler's name and is all that identifies the message in the event.
  if (Sampler.ShouldTrack(Fact::PushNotification, sendKey))
    needs_.Tracker->Log(track::MessageClickSendKey{.SendKey = sendKey, .ClickTypes = {"click"}});
  Hooks::Raise("PushNotificationClicked", Hooks.PushNotificationClicked, sendKey);
  beat();
  return true;
} catch (...) {
  return logFailure("OnPushNotificationClicked");
}

// Works out the balances before and after the action, as only the one after it is given. Amounts
// become whole numbers before the arithmetic, so for free and paid actions the start plus the
// amount is exactly the end.
static track::GameEconomyAction balancesOf(const EconomyAction& action, const track::Taxonomy& levels,
                                           double paidPart) {
  using Event = track::GameEconomyAction;
  const bool isMixed = action.Economy == GameEconomy::MixedSpend, isPaid = action.Economy == GameEconomy::Paid;
  const int64_t balance = toWholeNumber(action.BalanceAfter), amount = toWholeNumber(action.Amount),
                part = toWholeNumber(paidPart);
  // A paid action puts everything on the paid side: a balance of 80 after -20 gives 100 to 80.
  // Mixed spending takes the paid money as used up. With an amount of -100, a paid part of -30 and
  // 50 left, paid goes from 30 to 0, free from 120 to 50, and the total from 150 to 50.
  const int64_t paidStart = isPaid                 ? balance - amount
                            : isMixed && part <= 0 ? -part
                                                   : 0,
                paidEnd = isPaid ? balance : 0;
  const int64_t freeStart = isPaid ? 0 : balance - amount + (isMixed ? part : 0), freeEnd = isPaid ? 0 : balance;
  // Only the first three levels fit in here. The fourth and the feature are sent with the Economy
  // event alone.
  return {.Currency = action.Currency,
          .Amount = amount,
          .Action = levels.Kingdom,
          .SourceType = levels.Phylum,
          .SourceId = levels.Class,
          .CurrencyFlow = isMixed  ? Event::CurrencyFlowMixed
                          : isPaid ? Event::CurrencyFlowPaid
                                   : Event::CurrencyFlowFree,
          .PaidStartingBalance = paidStart,
          .PaidEndingBalance = paidEnd,
          .FreeStartingBalance = freeStart,
          .FreeEndingBalance = freeEnd,
          .GameCurrencyCategory = base::nameOf(action.Economy),
          .PaidAmountIfMixedSpend = isMixed ? part : 0,
          .TotalStartingBalance = paidStart + freeStart,
          .TotalEndingBalance = paidEnd + freeEnd};
}

bool Service::OnGameEconomyAction(const EconomyAction& given) try {
  MultiPreconditions checks;
  checks.True(given.BalanceAfter >= 0, "balanceAfter >= 0");
  checks.True(hasStarted_, "OnGameEconomyAction() has been called before OnAppStarted().");
  checks.NotNullOrEmpty(given.Currency, "Currency can't be null or empty.");
  checks.NotNullOrEmpty(given.CategoryAndFeaturePath, "Category can't be null or empty.");
  if (!checks.IsSuccessful()) return false;
  EconomyAction action = given;
  // The trimmed path is stored in the copy, so the sampler, the tracker and the listeners all see
  // the same text. `path` refers into `action`. A path with nothing left after the trim is refused
  // by levelsOf.
  const std::string& path = action.CategoryAndFeaturePath = base::trim(given.CategoryAndFeaturePath);
  const std::optional<track::Taxonomy> levels = levelsOf(path);
  const bool isMixed = action.Economy == GameEconomy::MixedSpend;
  // The paid part must be given for mixed spending and for nothing else. The test is for presence,
  // so an explicit 0 counts as given.
  if (!levels ||
      !Preconditions::True(isMixed || !action.PaidAmountIfMixedSpend,
                           "paidAmountIfMixed can only be set for GameEconomy.MixedSpend.") ||
      !Preconditions::True(!isMixed || action.PaidAmountIfMixedSpend,
                           "paidAmountIfMixed should be set for GameEconomy.MixedSpend."))
    return false;

  if (Sampler.ShouldTrack(Fact::GameEconomyAction, action.Currency, {path})) {
    const bool isPaid = action.Economy == GameEconomy::Paid;
    // Splits the amount for the event below: a mixed action of -100 with a paid part of -30 gives
    // -30 paid and -70 free. Otherwise the whole amount falls on one side.
    const double paidPart = isMixed ? *action.PaidAmountIfMixedSpend : isPaid ? action.Amount : 0;
    // The sign picks the ending, and 0 counts as a credit: -20 paid is "paid_spend", 5 free is
    // "free_credit". Mixed actions have a single name, whatever the sign.
    const std::string flow =
        isMixed ? "mixed_spend" : std::string(isPaid ? "paid" : "free") + (action.Amount < 0 ? "_spend" : "_credit");
    // Only Amount1 loses its fraction, so -2.5 is sent as -2 there, while the other amounts keep
    // theirs.
    needs_.Tracker->Log(track::Economy{.Amount1 = std::trunc(action.Amount),
                                       .Currency1 = action.Currency,
                                       .Levels = *levels,
                                       .CurrencyFlow = flow,
                                       .Amount2 = paidPart,
                                       .Amount3 = action.Amount - paidPart,
                                       .TotalAmount = action.BalanceAfter});
    needs_.Tracker->Log(balancesOf(action, *levels, paidPart));
  }
  // Listeners get the copy with the trimmed path, not the caller's action.
  Hooks::Raise("GameEconomyAction", Hooks.GameEconomyAction, action);
  beat();
  return true;
} catch (...) {
  return logFailure("OnGameEconomyAction");
}

}  // namespace sdk::analytics
