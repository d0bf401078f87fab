#include "game/transactions/actions/action.h"

#include "game/transactions/actions/currency_change_event.h"
#include "game/transactions/actions/turn.h"

namespace game {

namespace {

// Reports only what the server has confirmed, so that each change is reported once.
void track(OperationContext& operation, const TransactionResult& result) {
  const auto* changes = dynamic_cast<const CurrencyResult*>(&result);
  if (!changes || result.ResultType != TransactionResultType::Success) return;
  for (const CurrencyChangeEvent& event : changes->Events()) event.Track(operation);
}

}  // namespace

base::Task<TransactionResultPtr> PlainAction::ProcessAsync(OperationContext& operation) {
  if (needsDefinitions()) operation.TransactionContext().EnsureProtoDBIsLoadedOrThrow();
  Turn turn(*this, operation);
  co_return Process(turn).AsResult();
}

base::Task<> PlainAction::HandleServerResultAsync(OperationContext& operation, const TransactionResult& result) {
  track(operation, result);
  co_return;
}

base::Task<TransactionResultPtr> ClockedAction::ProcessWithTimestampAsync(OperationContext& operation) {
  if (needsDefinitions()) operation.TransactionContext().EnsureProtoDBIsLoadedOrThrow();
  Turn turn(*this, operation);
  co_return Process(turn).AsResult();
}

base::Task<> ClockedAction::HandleServerResultAsync(OperationContext& operation, const TransactionResult& result) {
  track(operation, result);
  co_return;
}

std::string DescribeResult(const char* name, const TransactionResult& result) {
  return std::string(name) + "(TransactionResultType." + base::nameOf(result.ResultType) +
         (result.Message ? ", Message: " + *result.Message : "") + ")";
}

}  // namespace game
