// Brings the player's save into a usable state at the start, and keeps it the same as the server's for the session.
#pragma once

#include "base/tasks/life.h"
#include "game/transactions/processor/client_transaction_processor.h"

namespace game {

class ClientPackages;
class Scheduler;
struct ModelRoot;

class Synchronisation {
 public:
  // All of them outlive this.
  Synchronisation(ModelRoot& root, PlayerSave& save, ClientPackages& packages, ClientTransactionProcessor& processor,
                  Scheduler& scheduler);
  ~Synchronisation();

  // Loads the save, mends it or begins a new one, and lets its city be shown. While the device cannot read it, or a
  // damaged save can be had neither here nor from the server, `tryAgain` asks the player; when he would rather play, he
  // begins a new city, which makes way for his own as soon as the server sends that.
  base::Task<> PerformStartupBlobCheckAsync(std::function<base::Task<>()> showCity,
                                            std::function<base::Task<bool>()> tryAgain);

  base::Event<> NeedsUpgrade;  // the server's save is of a newer game; again with every round
  base::Event<> SaveMended;    // it was damaged, and the last good one has taken its place
  base::Event<> SaveLost;      // damaged, and nobody has another: a new city begins
  base::Event<> AccountLost;   // the services do not know the city's account any more
  base::Event<> ProgressLost;  // the server has refused much of what the player had done

 private:
  void lookAfterFiles();
  void tell(SaveTrouble trouble);
  base::Task<> readFiles(std::function<base::Task<bool>()> tryAgain);
  base::Task<> newPlayer(bool freshBlobsOnly);
  base::Task<> onLoggedIn();
  base::Task<> scheduledSync();
  base::Task<> scheduledPull();
  void schedulePull(const PullResult* last);
  void checkForMissingBlobsDeadlock(const SyncResult& result);
  void checkForVersionAndLoss(const SyncResult& result);

  ModelRoot& root_;
  PlayerSave& save_;
  ClientPackages& packages_;
  ClientTransactionProcessor& processor_;
  Scheduler& scheduler_;
  base::Subscription loggedIn_, playerChanged_;
  bool rebuilt_ = true;          // save and pending work fit together
  base::TimeSpan tellAgain_[3];  // by trouble
  bool accountLostTold_ = false;
  base::Life life_;
};

}  // namespace game
