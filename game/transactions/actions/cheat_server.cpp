/*
 * Carries out two cheats that act on the server. Neither has anything to request beforehand, so
 * RequestData finishes at once, and on the device both answer Success without doing anything else.
 */
#include "game/transactions/actions/cheat_server.h"

#include "game/transactions/processor/operation_context.h"

namespace game {

base::Task<> CheatImpersonate::RequestData(OperationContext&) { return base::finished(); }

base::Task<TransactionResultPtr> CheatImpersonate::ProcessCheatAsync(OperationContext& operation) {
  const TransactionContext& context = operation.TransactionContext();
  if (!context.IsServer()) co_return Outcome(TransactionResultType::Success).AsResult();
  auto question = context.ServiceLocator().Impersonate(sdk::Pid(PlayerId));
  const auto account = co_await base::within(operation.Life(), question);
  if (!account.IsSuccessful()) {
    // The service's error goes along with the result type, so the caller can see why the login
    // failed.
    co_return Outcome(TransactionResultType::ImpersonationFailed, account.ErrorValue()).AsResult();
  }
  // The result has its own type because its ToString leaves out the token that it carries.
  co_return std::make_shared<ImpersonationResult>(TransactionResultType::Success, account.SuccessValue());
}

base::Task<> CheatUnrecoverableServerError::RequestData(OperationContext&) { return base::finished(); }

// Overrides ProcessAsync directly, as this struct derives from Transaction and not from Cheat.
base::Task<TransactionResultPtr> CheatUnrecoverableServerError::ProcessAsync(OperationContext& operation) {
  const bool isOnServer = operation.TransactionContext().IsServer();
  co_return Outcome(isOnServer ? TransactionResultType::UnrecoverableError : TransactionResultType::Success).AsResult();
}

}  // namespace game

CITY_TABLE(CheatImpersonate, field<&T::PlayerId>("PlayerId").wire(1));

CITY_TABLE(CheatUnrecoverableServerError);
