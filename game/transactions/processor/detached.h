// Runs an action without waiting for it. Its changes show in the save; errors are logged.
//
//   CommitDetached(processor, std::make_shared<CollectCritter>(…), [this] { close(); });
#pragma once

#include <functional>
#include <memory>

namespace game {

class ClientTransactionProcessor;
class Transaction;

// `ended` is called whatever the outcome, and at once if `processor` is null.
void CommitDetached(ClientTransactionProcessor* processor, std::shared_ptr<Transaction> action,
                    std::function<void()> ended = {});

}  // namespace game
