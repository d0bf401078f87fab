// Actions of developers. They run only where the session allows them, which the device never does.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

class CheatAction : public ActionBase {
 public:
  base::Task<TransactionResultPtr> ProcessAsync(OperationContext& operation) final;

 protected:
  // Runs after the permission was checked; by default the rules in `Process`.
  virtual base::Task<TransactionResultPtr> ProcessCheatAsync(OperationContext& operation);
  Outcome Process(Turn&) override { return TransactionResultType::Success; }
};

template <Loss severity>
class Cheat : public CheatAction {
 public:
  ProgressLossInfo GetProgressLossInfo(const TransactionResult&) const override { return ProgressLossInfo(severity); }
};

}  // namespace game
