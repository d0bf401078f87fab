/*
 * Puts the permission check in front of the cheats: ProcessAsync is final, so a cheat customises
 * ProcessCheatAsync, which is reached only if the check has not thrown.
 */
#include "game/transactions/actions/cheat.h"

#include "game/transactions/processor/operation_context.h"

namespace game {

base::Task<TransactionResultPtr> CheatAction::ProcessAsync(OperationContext& operation) {
  operation.TransactionContext().EnsureCheatsAllowedOrThrow();
  auto running = ProcessCheatAsync(operation);
  const TransactionResultPtr result = co_await running;
  co_return result;
}

base::Task<TransactionResultPtr> CheatAction::ProcessCheatAsync(OperationContext& operation) {
  // The qualified name matters: a plain ProcessAsync call would come back here without end.
  return ActionBase::ProcessAsync(operation);
}

}  // namespace game
