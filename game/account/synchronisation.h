// Makes the player's save usable at the start, and keeps it in step with the server's during the session.
#pragma once

#include "base/tasks/life.h"
#include "game/transactions/processor/client_transaction_processor.h"

namespace game {

class ClientPackages;
class LoadingReport;
class Scheduler;

class Synchronisation {
 public:
  // All arguments must outlive this. `report` times the first pull; it may be null.
  Synchronisation(PlayerSave& save, ClientPackages& packages, ClientTransactionProcessor& processor,
                  Scheduler& scheduler, LoadingReport* report);
  ~Synchronisation();

  // Loads the save, repairs it or creates a new one, and has its city shown. While the device cannot read it, or a
  // damaged save can be restored neither here nor from the server, `askToTryAgain` asks the player. False starts a new
  // city, which the old one replaces as soon as the server sends it.
  base::Task<> PerformStartupBlobCheckAsync(std::function<base::Task<>()> showCity,
                                            std::function<base::Task<bool>()> askToTryAgain);

  // Call when the game leaves the foreground or ends: sends what the player has done, so that another device has it.
  // Waits up to a second, as the system may stop the game right after.
  void SendNow();
  // Call when the game returns to the foreground: the player may have continued on another device meanwhile. During a
  // lesson, it first waits for its end.
  void CatchUp();
  bool IsCatchingUp() const { return catchUpTask_ && !catchUpTask_.ended(); }

  base::Event<> NeedsUpgrade;  // the server's save is from a newer game; raised again every round
  base::Event<> SaveCreated;   // for a new player; their city is not shown yet
  base::Event<> SaveMended;    // it was damaged; the last good one has replaced it
  base::Event<> SaveLost;      // damaged, and no copy exists: a new city begins
  base::Event<> AccountLost;   // the services do not know the city's account any more
  base::Event<> ProgressLost;  // the server has refused much of the player's progress

 private:
  void retryWritesAndReportTrouble();
  void report(SaveTrouble trouble);
  base::Task<> readFiles(std::function<base::Task<bool>()> askToTryAgain);
  base::Task<> recoverSave(bool belongsToOther, std::function<base::Task<bool>()> askToTryAgain);
  base::Task<> matchPendingActions();
  enum class Existing : uint8_t { Keep, Replace };  // a save that is in use
  base::Task<> createSave(Existing existing);
  base::Task<> onLoggedIn();
  base::Task<> syncAndCheckResult();
  base::Task<> scheduledPull();
  base::Task<PullResult> pullAfterLesson();
  void schedulePull(const PullResult* last);
  void checkForMissingBlobsDeadlock(const SyncResult& result);
  void checkForVersionAndLoss(const SyncResult& result);

  PlayerSave& save_;
  ClientPackages& packages_;
  ClientTransactionProcessor& processor_;
  Scheduler& scheduler_;
  LoadingReport* const report_;
  base::Subscription loginSubscription_, ownerSubscription_;
  base::Task<PullResult> catchUpTask_;
  bool serverHasAnswered_ = false;  // since the start
  bool isConsistent_ = true;        // save and pending actions match
  base::TimeSpan nextReport_[3];    // earliest time to report again, by trouble
  bool hasReportedAccountLoss_ = false;
  base::Life life_;
};

}  // namespace game
