// What analytics sees of the game, and who may listen: the player's way through it, how well it runs, how its own work
// fares. Listeners are called on the main thread.
//
//   seen += analytics.Hooks.LevelUp.on([](const std::string& level) { … });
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

// A length of time that was measured, or given up because nobody ended it. Phase and user data are those of the game
// when it began.
struct RecordedEvent {
  analytics::GamePhase GamePhase;
  std::string UserData, EventName, EventUserData;
  base::TimeSpan Duration;
  bool Discarded = false;
};
// Some work with an outcome; without one after some minutes it is missing.
struct CodeFlow {
  analytics::GamePhase GamePhase;
  std::string UserData, CodeFlowName, CodeFlowUserData;
  CodeFlowState State = CodeFlowState::Success;
  std::string CodeFlowInfo;
};
struct Counted {
  std::string Name;
  int32_t Value = 1;
  analytics::Parameters Parameters = {};
};
struct LocalNotification {
  enum Step { Scheduled, Canceled, Clicked } What;
  std::string TemplateName, NotificationId;
  base::Date UtcDeliveryTime = {};  // of a scheduled one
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
  base::Event<bool> RenewSession;  // is the player offline?
  base::Event<const std::string&> SetGameLanguage, StartInteractive, Crash, LevelUp, TutorialCompleted,
      PushNotificationClicked;
  base::Event<GamePhase, const std::string&, double> TrackFrameTime;  // user data, milliseconds
  base::Event<const analytics::RecordedEvent&> RecordedEvent;
  base::Event<const analytics::CodeFlow&> CodeFlow;
  base::Event<const analytics::SuccessfulPurchase&> SuccessfulPurchase;
  base::Event<const Counted&> Count, GameAction;
  base::Event<const analytics::LocalNotification&> LocalNotification;
  base::Event<const EconomyAction&> GameEconomyAction;

  // A listener that fails is logged; everybody else hears of it all the same.
  template <class... A, class... V>
  static void Tell(const char* name, const base::Event<A...>& event, V&&... args) {
    event.raiseEach([name](std::exception_ptr error) { Log<Hooks>::Error(error, "{0}() failed", name); },
                    std::forward<V>(args)...);
  }
};

// Whether a fact that is not essential is told to the tracking service. Listeners may decide each case.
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
struct Question {
  Fact What;
  const std::string& Name;  // of the counter, template, currency …; of a frame its user data
  const analytics::Parameters& Parameters;
  bool Tracked;
  analytics::GamePhase GamePhase = GamePhase::InGame;  // of a frame or a recorded event
};
struct Sampler {
  bool DefaultTrackNonCritical = true;
  base::Event<Question&> Asked;
  bool ShouldTrack(Fact fact, const std::string& name = {}, const Parameters& parameters = {},
                   GamePhase phase = GamePhase::InGame) const {
    Question question{fact, name, parameters, DefaultTrackNonCritical, phase};
    Asked.raise(question);
    return question.Tracked;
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
