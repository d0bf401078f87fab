// Developers try out what the server does.
#pragma once

#include "game/transactions/actions/cheat.h"

namespace game {

// Takes over the account of another player. On the device nothing happens.
struct CheatImpersonate final : Cheat<Loss::DevCheat> {
  int64_t PlayerId = 0;

  base::Task<> RequestData(OperationContext& operation) override;
  base::Task<TransactionResultPtr> ProcessCheatAsync(OperationContext& operation) override;
  std::string ToString() const override { return shown("CheatImpersonate", PlayerId); }
};

// Carries another player's token as its message, which must not reach a log.
struct ImpersonationResult final : TransactionResult {
  using TransactionResult::TransactionResult;
  std::string ToString() const override { return "ImpersonationResult(TransactionResultType.Success)"; }
};

// Makes the server refuse for good, to see what the game does then. The only one that needs no permission.
struct CheatUnrecoverableServerError final : Transaction {
  base::Task<> RequestData(OperationContext& operation) override;
  base::Task<TransactionResultPtr> ProcessAsync(OperationContext& operation) override;
  ProgressLossInfo GetProgressLossInfo(const TransactionResult&) const override {
    return ProgressLossInfo(Loss::Major);
  }
  std::string ToString() const override { return "CheatUnrecoverableServerError"; }
};

}  // namespace game

CITY_FIELDS_BELOW(CheatImpersonate, Transaction, 451);
CITY_FIELDS_BELOW(CheatUnrecoverableServerError, Transaction, 462);
