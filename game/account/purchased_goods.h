// Gives the player what he has paid for in a store. The store hears that a purchase is finished only when the game
// server has agreed; until then it tells of it again with every start. So the player gets it once, whatever comes
// between.
#pragma once

#include <set>
#include <string>

#include "base/data/event.h"
#include "base/tasks/life.h"

namespace sdk::payments {
class InAppPurchaser;
struct PurchaseEventArgs;
}  // namespace sdk::payments

namespace game {

class ClientTransactionProcessor;

class PurchasedGoods {
 public:
  PurchasedGoods(sdk::payments::InAppPurchaser& purchaser, ClientTransactionProcessor& processor);

 private:
  base::Task<> grant(std::string purchase, std::string productCode);

  sdk::payments::InAppPurchaser& purchaser_;
  ClientTransactionProcessor& processor_;
  std::set<std::string> underWay_;
  base::Subscription bought_;
  base::Life life_;
};

}  // namespace game
