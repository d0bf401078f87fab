/*
 * Raises the accepted version in the save's flags to the one in the settings, and never lowers it.
 */
#include "game/transactions/actions/accept_terms_of_service.h"

#include "game/transactions/actions/turn.h"

namespace game {

Outcome AcceptTermsOfService::Process(Turn& turn) {
  turn.Checkpoint();
  PlayerBlob& blob = turn.Blob;
  const int32_t version = turn.ProtoDB.SettingAsInt("terms_of_service_version");
  const int32_t* accepted = blob.Flags.TryGetValue(PlayerBlob::kTermsOfServiceVersion);
  // A missing flag counts as not accepted. With 3 stored and 2 in the settings, nothing is
  // written.
  if (!accepted || *accepted < version) blob.SetFlag(PlayerBlob::kTermsOfServiceVersion, version);
  return TransactionResultType::Success;
}

}  // namespace game

CITY_TABLE(AcceptTermsOfService);
