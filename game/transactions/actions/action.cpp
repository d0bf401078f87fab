/*
 * Runs an action in steps: request its data, build a `Turn`, let `Process` decide, and report
 * currency changes once the server's result arrives. An untimed action with a written name also
 * starts the name check while requesting data, and waits for its verdict before `Process`. Timed
 * actions have no name check.
 */
#include "game/transactions/actions/action.h"

#include "base/tasks/when_ended.h"
#include "game/transactions/actions/currency_change_event.h"
#include "game/transactions/actions/turn.h"

namespace game {

namespace {

// Reports only what the server has confirmed, so that each change is reported once.
void track(OperationContext& operation, const TransactionResult& result) {
  // Null for results that carry no currency changes; these are not reported.
  const auto* changes = dynamic_cast<const CurrencyResult*>(&result);
  if (!changes || result.ResultType != TransactionResultType::Success) return;
  for (const CurrencyChangeEvent& event : changes->Events()) event.Track(operation);
}

}  // namespace

base::Task<> ActionBase::RequestData(OperationContext& operation) {
  return nameToCheck() ? checkName(operation) : Transaction::RequestData(operation);
}

// Asks before the action runs: a slow filter must not hold up other actions.
base::Task<> ActionBase::checkName(OperationContext& operation) {
  const auto primary = Transaction::RequestData(operation);
  co_await base::within(operation.Life(), primary);
  const WrittenName written = *nameToCheck();
  // Kept in a field because `ProcessAsync` needs the verdict later. `RequestData` therefore has to
  // run first for an action with a name.
  nameCheck_ = ChangeNameHelper::ValidateName(&operation.TransactionContext(), written.Category, written.Name,
                                              written.LanguageCode, operation.Life());
  // Waits only for the end of the check; the verdict is not read here.
  const auto judged = base::whenEnded(nameCheck_);
  co_await base::within(operation.Life(), judged);
}

base::Task<TransactionResultPtr> ActionBase::ProcessAsync(OperationContext& operation) {
  if (nameToCheck()) {
    const TransactionResultPtr verdict = co_await base::within(operation.Life(), nameCheck_);
    // A refused name becomes the result of the action, and `Process` never sees the turn.
    if (!verdict->IsSuccess()) co_return verdict;
  }
  // Actions that override `needsDefinitions` with false can run before the definitions are loaded.
  if (needsDefinitions()) operation.TransactionContext().EnsureProtoDBIsLoadedOrThrow();
  Turn turn(*this, operation);
  co_return Process(turn).AsResult();
}

base::Task<> ActionBase::HandleServerResultAsync(OperationContext& operation, const TransactionResult& result) {
  track(operation, result);
  co_return;
}

base::Task<TransactionResultPtr> TimedActionBase::ProcessWithTimestampAsync(OperationContext& operation) {
  if (needsDefinitions()) operation.TransactionContext().EnsureProtoDBIsLoadedOrThrow();
  Turn turn(*this, operation);
  co_return Process(turn).AsResult();
}

// Same as in `ActionBase`; the two classes have different bases, so each needs its own override.
base::Task<> TimedActionBase::HandleServerResultAsync(OperationContext& operation, const TransactionResult& result) {
  track(operation, result);
  co_return;
}

std::string DescribeResult(const char* name, const TransactionResult& result) {
  return std::string(name) + "(TransactionResultType." + base::nameOf(result.ResultType) +
         (result.Message ? ", Message: " + *result.Message : "") + ")";
}

}  // namespace game
