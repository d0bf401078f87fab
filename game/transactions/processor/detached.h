// An action that nobody waits for. What it changes is seen in the save; what goes wrong stands in the log.
//
//   CommitDetached(processor, std::make_shared<CollectCritter>(…), [this] { close(); });
#pragma once

#include <functional>
#include <memory>

namespace game {

class ClientTransactionProcessor;
class Transaction;

// `ended` comes whatever the outcome, and at once without a processor.
void CommitDetached(ClientTransactionProcessor* processor, std::shared_ptr<Transaction> action,
                    std::function<void()> ended = {});

}  // namespace game
