/*
 * Sets up one run of an action and compares the state it depends on with the text stored by the
 * first run.
 */
#include "game/transactions/actions/turn.h"

namespace game {

Turn::Turn(Transaction& action, OperationContext& operation)
    : Operation(operation),
      Context(operation.TransactionContext()),
      ProtoDB(Context.ProtoDB()),
      Blob(operation.BlobContext().GetPrimaryPlayerBlobOrThrow()),
      action_(action),
      recordsFound_(!Context.IsServer() && !action.Found),
      hasRunBefore_(action.ChecksumAtEnd != 0) {
  // Filled even if the action never records anything, so that later runs see it as accepted.
  if (recordsFound_) action_.Found.emplace();
}

bool Turn::RecordOrCheckLate(const std::string& now) {
  if (recordsFound_) action_.Found = now;
  // False on the recording run, and also when no text is stored.
  return action_.Found && action_.Found != now;
}

std::shared_ptr<CityData> Turn::City(std::string_view id) const {
  const auto* cityData = Blob.Cities.TryGetValue(id);
  return cityData ? *cityData : nullptr;
}

}  // namespace game
