// Gives players what they have paid for in a store. The store is told that a purchase is finished only when the game
// server has agreed; until then it reports the purchase again at every start. So the player gets it exactly once,
// whatever fails in between.
//
// The goods come in a chest, which is opened as soon as the server has agreed.
#pragma once

#include <set>
#include <string>

#include "base/data/event.h"
#include "base/tasks/life.h"
#include "base/tasks/lock.h"

namespace sdk::payments {
class InAppPurchaser;
}  // namespace sdk::payments

namespace game {

class ClientTransactionProcessor;
class Transaction;
class TransactionResult;

class PurchasedGoods {
 public:
  PurchasedGoods(sdk::payments::InAppPurchaser& purchaser, ClientTransactionProcessor& processor);

  // Call when the save is loaded. Also opens what an earlier run of the game left closed.
  base::Task<> OpenChests();

 private:
  enum class Outcome {
    Confirmed,     // the server agrees
    Unconfirmed,   // granted on this device, but the server hasn't agreed yet
    AnswerMissed,  // taken back, but another purchase has received the reason
    Refused
  };
  struct Attempt {
    Outcome outcome;
    std::shared_ptr<TransactionResult> refusal = nullptr;
  };
  base::Task<> grant(std::string purchase, std::string productCode);
  base::Task<Attempt> tryToGrant(std::string purchase, std::string productCode);
  base::Task<std::shared_ptr<TransactionResult>> commit(std::shared_ptr<Transaction> grant);
  base::Task<> openPurchasedChests();

  sdk::payments::InAppPurchaser& purchaser_;
  ClientTransactionProcessor& processor_;
  std::set<std::string> purchasesUnderWay_;
  base::AsyncLock chestLock_;
  base::AsyncLock retryLock_;  // one purchase at a time, as several would receive each other's answers
  base::Subscription purchaseSubscription_;
  base::Life life_;
};

}  // namespace game
