/*
 * Turns sync results into log text and finds what became of single actions. A sync is a list of
 * iterations, each with a push and perhaps a pull after it, and the same action can have a result
 * in several of them. Both lookups let the latest result count, and the mask chooses which sides
 * are considered.
 */
#include "game/transactions/processor/sync_results.h"

namespace game {

namespace {
template <class E>
std::string resultText(const char* type, const char* enumeration, E value, const base::OptText& message) {
  return std::string(type) + "(" + enumeration + "." + base::nameOf(value) + ", " +
         (message ? "\"" + *message + "\"" : "null") + ")";
}

// One shared bit is enough, so a combined mask matches each of its parts.
bool hasOperation(SyncOperationMask mask, SyncOperationMask operation) {
  return (static_cast<int32_t>(mask) & static_cast<int32_t>(operation)) != 0;
}
// Pending actions run again during a pull.
bool hasRebase(SyncOperationMask mask) {
  return hasOperation(mask, SyncOperationMask::Pull) || hasOperation(mask, SyncOperationMask::Rebase);
}
void requireOperation(SyncOperationMask mask) {
  if (!hasOperation(mask, SyncOperationMask::Push) && !hasRebase(mask))
    throw base::BadArgument("operationMask must include Push, Pull, Rebase, or a combination.");
}
}  // namespace

std::string PushResult::ToString() const { return resultText("PushResult", "PushResultType", ResultType, Message); }
std::string PullResult::ToString() const { return resultText("PullResult", "PullResultType", ResultType, Message); }
std::string HardSyncResult::ToString() const {
  return resultText("HardSyncResult", "HardSyncResultType", ResultType, Message);
}

std::string SyncResult::ToString() const {
  std::string text = "SyncResult(";
  for (const auto& iteration : Iterations) {
    // Every entry ends with a closing bracket, so an opening one at the end means that nothing has
    // been added yet.
    if (text.back() != '(') text += ", ";
    text += iteration.Push.ToString();
    if (iteration.Pull) text += ", " + iteration.Pull->ToString();
  }
  return text + ")";
}

TransactionResultPtr SyncResult::GetTransactionResult(const TransactionPtr& transaction, SyncOperationMask mask) const {
  requireOperation(mask);
  // Goes from the newest iteration to the oldest, and looks at the pull before the push, as the
  // pull came later. If an action failed in the push of iteration 0 and succeeded in the pull of
  // iteration 1, the success is returned. Null means that no chosen side has a result for it.
  for (size_t i = Iterations.size(); i-- > 0;) {
    const auto& [push, pull] = Iterations[i];
    if (hasRebase(mask) && pull && pull->RebaseResult) {
      if (const auto* result = pull->RebaseResult->TransactionResults.find(transaction)) return *result;
    }
    if (hasOperation(mask, SyncOperationMask::Push)) {
      if (const auto* result = push.TransactionResults.find(transaction)) return *result;
    }
  }
  return nullptr;
}

TransactionResults SyncResult::GetTransactionResults(SyncOperationMask mask) const {
  requireOperation(mask);
  TransactionResults latest;
  const auto take = [&](const TransactionResults& results) {
    for (const auto& [transaction, result] : results) latest.set(transaction, result);
  };
  // Runs in the opposite direction to the single lookup, oldest first and push before pull, so the
  // result written last for an action is the newest.
  for (const auto& [push, pull] : Iterations) {
    if (hasOperation(mask, SyncOperationMask::Push)) take(push.TransactionResults);
    if (hasRebase(mask) && pull && pull->RebaseResult) take(pull->RebaseResult->TransactionResults);
  }
  return latest;
}

}  // namespace game
