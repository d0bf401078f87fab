// Cheats that test the server.
#pragma once

#include "game/transactions/actions/cheat.h"

namespace game {

// Logs in as another player. Does nothing on the device.
struct CheatImpersonate final : Cheat<Loss::DevCheat> {
  int64_t PlayerId = 0;

  base::Task<> RequestData(OperationContext& operation) override;
  base::Task<TransactionResultPtr> ProcessCheatAsync(OperationContext& operation) override;
  std::string ToString() const override { return DescribeAction("CheatImpersonate", PlayerId); }
};

// Its message is another player's token, which must not be logged.
struct ImpersonationResult final : TransactionResult {
  using TransactionResult::TransactionResult;
  std::string ToString() const override { return "ImpersonationResult(TransactionResultType.Success)"; }
};

// Makes the server fail permanently, to test how the game reacts. The only cheat that needs no permission.
struct CheatUnrecoverableServerError final : Transaction {
  base::Task<> RequestData(OperationContext& operation) override;
  base::Task<TransactionResultPtr> ProcessAsync(OperationContext& operation) override;
  ProgressLossInfo GetProgressLossInfo(const TransactionResult&) const override {
    return ProgressLossInfo(Loss::Major);
  }
  std::string ToString() const override { return "CheatUnrecoverableServerError"; }
};

}  // namespace game

CITY_FIELDS_DERIVED(CheatImpersonate, Transaction, 451);
CITY_FIELDS_DERIVED(CheatUnrecoverableServerError, Transaction, 462);
