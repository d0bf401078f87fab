/*
 * Starts an action and leaves the rest to a handler that reports errors or a refusal before it
 * calls `ended`.
 */
#include "game/transactions/processor/detached.h"

#include "game/transactions/processor/client_transaction_processor.h"
#include "sdk/tasks/logging/log.h"

namespace game {

void CommitDetached(ClientTransactionProcessor* processor, TransactionPtr action, std::function<void()> ended) {
  if (!processor) return ended ? ended() : void();
  const auto committing = processor->CommitAsync(action);
  // The handler holds its own copies of the task, the action and `ended`, as this function may
  // return long before it runs.
  committing.onEnd([committing, action, ended = std::move(ended)] {
    using Log = sdk::Log<ClientTransactionProcessor>;
    for (const std::exception_ptr& error : committing.errors())
      Log::Error(error, "{0} has failed.", action->ToString());
    if (committing.succeeded() && !committing.value()->IsSuccess())
      Log::Warn("{0} was refused: {1}", action->ToString(), committing.value()->ToString());
    if (ended) ended();
  });
}

}  // namespace game
