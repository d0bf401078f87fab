// What analytics observes in the game, and the events for listeners: the player's progress, the performance, and the
// program's own tasks. Listeners are called on the main thread.
//
//   levelSubscriptions += analytics.Hooks.LevelUp.on([](const std::string& level) { … });
#pragma once

#include "base/data/event.h"
#include "base/data/names.h"
#include "base/text/date.h"
#include "base/text/text.h"
#include "sdk/net/player_ids.h"
#include "sdk/tasks/logging/log.h"

namespace sdk::analytics {

enum class GamePhase {
  InGame,
  InMainMenu,
  InLevelSelection,
  InLoading,
  InDialog,
  InCoreLoop,
  InAppStartLoading,
  InAppResumeLoading,
  InStoreDialog,
  InChatDialog,
  InTradeDialog,
  InLeagueDialog,
  InLeaderboardDialog,
  InMatchmakingDialog,
  InEndOfGameDialog,
  InPvPLoop
};
enum class GameEconomy { Free, Paid, MixedSpend };
enum class CodeFlowState { Success, Failure, Missing };

using Parameters = std::vector<base::OptText>;

// A measured duration, discarded if it was never ended. Phase and user data are those of the game at the start.
struct RecordedEvent {
  analytics::GamePhase GamePhase;
  std::string UserData, EventName, EventUserData;
  base::TimeSpan Duration;
  bool Discarded = false;
};
// A task with an outcome; counts as missing if there is none after some minutes.
struct CodeFlow {
  analytics::GamePhase GamePhase;
  std::string UserData, CodeFlowName, CodeFlowUserData;
  CodeFlowState State = CodeFlowState::Success;
  std::string CodeFlowInfo;
};
struct CountedEvent {
  std::string Name;
  int32_t Value = 1;
  analytics::Parameters Parameters = {};
};
struct LocalNotification {
  enum Step { Scheduled, Canceled, Clicked } What;
  std::string TemplateName, NotificationId;
  base::Date UtcDeliveryTime = {};  // for scheduled ones
};
struct SuccessfulPurchase {
  std::string TransactionId, LocalCurrency;
  double PriceInLocalCurrency = 0;
  std::string GameCurrency;
  double AmountOfGameCurrencyPurchased = 0, PriceInUSD = 0;
  std::string ReceiptData = {}, ReceiptSignature = {}, ProductId = {};
};
struct EconomyAction {
  std::string Currency;
  std::string CategoryAndFeaturePath;  // "building/upgrade@speedup": up to four levels, and a feature
  GameEconomy Economy = GameEconomy::Free;
  double Amount = 0;  // below 0: spent
  double BalanceAfter = 0;
  std::optional<double> PaidAmountIfMixedSpend = {};
};

struct Hooks {
  static constexpr std::string_view FullName = "Qorvane.Metrics.Analytics.AnalyticsHooks";
  base::Event<> AppStarted, AppShutdown, AppPaused, AppResumed, StopInteractive, HeartBeat, FtueCompleted;
  base::Event<Snid> UserAuthenticated, UserRegistered;
  base::Event<bool> RenewSession;  // whether the player is offline
  base::Event<const std::string&> SetGameLanguage, StartInteractive, Crash, LevelUp, TutorialCompleted,
      PushNotificationClicked;
  base::Event<GamePhase, const std::string&, double> TrackFrameTime;  // user data, milliseconds
  base::Event<const analytics::RecordedEvent&> RecordedEvent;
  base::Event<const analytics::CodeFlow&> CodeFlow;
  base::Event<const analytics::SuccessfulPurchase&> SuccessfulPurchase;
  base::Event<const CountedEvent&> Count, GameAction;
  base::Event<const analytics::LocalNotification&> LocalNotification;
  base::Event<const EconomyAction&> GameEconomyAction;

  // Exceptions of listeners are logged; the others are still called.
  template <class... A, class... V>
  static void Raise(const char* name, const base::Event<A...>& event, V&&... args) {
    event.raiseGuarded(
        [name](std::exception_ptr error, const auto&) { Log<Hooks>::Error(error, "{0}() failed", name); },
        std::forward<V>(args)...);
  }
};

// Non-essential facts. Listeners may decide for each case whether it is sent to the tracking service.
enum class Fact {
  GameLanguage,
  LevelUp,
  FtueCompleted,
  TutorialCompleted,
  Count,
  GameAction,
  LocalNotification,
  PushNotification,
  GameEconomyAction,
  TrackFrameTime,
  RecordedEvent
};
struct TrackingDecision {
  Fact What;
  const std::string& Name;  // of the counter, template, currency and so on; for a frame, its user data
  const analytics::Parameters& Parameters;
  bool Tracked;
  analytics::GamePhase GamePhase = GamePhase::InGame;  // for frames and recorded events
};
struct Sampler {
  bool DefaultTrackNonCritical = true;
  base::Event<TrackingDecision&> Deciding;
  bool ShouldTrack(Fact fact, const std::string& name = {}, const Parameters& parameters = {},
                   GamePhase phase = GamePhase::InGame) const {
    TrackingDecision decision{fact, name, parameters, DefaultTrackNonCritical, phase};
    Deciding.raise(decision);
    return decision.Tracked;
  }
};

}  // namespace sdk::analytics

template <>
struct base::Names<sdk::analytics::GamePhase> {
  using enum sdk::analytics::GamePhase;
  static constexpr EnumName list[] = {{"InGame", InGame},
                                      {"InMainMenu", InMainMenu},
                                      {"InLevelSelection", InLevelSelection},
                                      {"InLoading", InLoading},
                                      {"InDialog", InDialog},
                                      {"InCoreLoop", InCoreLoop},
                                      {"InAppStartLoading", InAppStartLoading},
                                      {"InAppResumeLoading", InAppResumeLoading},
                                      {"InStoreDialog", InStoreDialog},
                                      {"InChatDialog", InChatDialog},
                                      {"InTradeDialog", InTradeDialog},
                                      {"InLeagueDialog", InLeagueDialog},
                                      {"InLeaderboardDialog", InLeaderboardDialog},
                                      {"InMatchmakingDialog", InMatchmakingDialog},
                                      {"InEndOfGameDialog", InEndOfGameDialog},
                                      {"InPvPLoop", InPvPLoop}};
};
template <>
struct base::Names<sdk::analytics::GameEconomy> {
  using enum sdk::analytics::GameEconomy;
  static constexpr EnumName list[] = {{"Free", Free}, {"Paid", Paid}, {"MixedSpend", MixedSpend}};
};
template <>
struct base::Names<sdk::analytics::CodeFlowState> {
  using enum sdk::analytics::CodeFlowState;
  static constexpr EnumName list[] = {{"Success", Success}, {"Failure", Failure}, {"Missing", Missing}};
};
