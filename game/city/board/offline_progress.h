// What has happened in the player's city while they were away: it has earned, and other players have left likes and
// reactions.
#pragma once

#include "base/tasks/life.h"
#include "game/city/board/board_wallet.h"
#include "game/city/board/city_session.h"

namespace game {

class OfflineProgress {
 public:
  static constexpr base::TimeSpan OfflineCollectMinimumDuration{5 * base::TimeSpan::kMinute};

  OfflineProgress(const CitySession& session, const CurrentCity& current, BoardWallet& wallet)
      : session_(session), current_(current), wallet_(wallet) {}

  // Adds what the running city has earned to the save. Call it before changing buildings or paying rewards.
  void BankEarnings() { Banking.raise(); }
  base::Event<> Banking;                 // for the simulation, which knows these earnings
  void BankGoldOffline();                // called at each binding and when the game returns to the foreground
  base::Event<> OfflineEarningsSettled;  // these are banked, or the player is asked, or there were none

  // ---- if the player collects them ----
  base::Event<const std::string&> OfflineEarningsFound;  // city id; nothing is banked yet
  // True while the player is asked to collect the offline earnings. Until then nothing else may be banked: each banking
  // would restart the time for which the bank still owes them.
  bool AreOfflineEarningsWaiting() const { return areOfflineEarningsWaiting_; }
  void EndOfflineWait() { areOfflineEarningsWaiting_ = false; }  // call if the question is dropped
  base::Task<> CollectBankAction(std::string cityId, base::OffsetDate timestamp);

  // ---- if they are banked at once ----
  base::Event<const base::OrderedMap<std::string, int32_t>&> OfflineEarningsBanked;

 private:
  base::Task<> bankAndSettle(std::string cityId);
  base::Task<> bankOrAsk(std::string cityId);
  base::Task<> consumeVisitActions(std::string cityId);

  const CitySession& session_;
  const CurrentCity& current_;
  BoardWallet& wallet_;
  bool areOfflineEarningsWaiting_ = false;
  base::Life life_;
};

}  // namespace game
