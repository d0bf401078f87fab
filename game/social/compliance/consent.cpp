/*
 * Compares the terms version flag in the save with the version that the settings ask for, commits
 * an acceptance as a transaction, and lets an observer repeat the comparison whenever the flags
 * change.
 */
#include "game/social/compliance/consent.h"

#include "engine/scene/safely.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/actions/accept_terms_of_service.h"
#include "game/transactions/processor/client_transaction_processor.h"

namespace game {

int32_t AcceptedTerms(const PlayerBlob& blob) { return blob.GetFlag(PlayerBlob::kTermsOfServiceVersion); }

bool HasAcceptedTerms(const PlayerBlob& blob, const IProtoDatabase& db) {
  // Greater is enough: with 3 accepted and 2 required, the player isn't asked again.
  return AcceptedTerms(blob) >= db.SettingAsInt("terms_of_service_version");
}

base::Task<bool> AcceptTerms(ClientTransactionProcessor& processor) {
  const auto committing = processor.CommitAsync(std::make_shared<AcceptTermsOfService>());
  const TransactionResultPtr accepted = co_await committing;
  co_return accepted->IsSuccess();
}

bool& AcceptsTermsUnasked() {
  static bool agrees = false;
  return agrees;
}

ConsentObserver::ConsentObserver(const PlayerBlob& blob, const IProtoDatabase& db, std::function<void(bool)> changed) {
  // Keeps references to the save and the database, so both have to outlive the subscription.
  const auto report = [&blob, &db, changed = std::move(changed)] { changed(HasAcceptedTerms(blob, db)); };
  flagsSubscription_ = blob.Flags.CollectionModified.on(engine::safely([report](const auto&) { report(); }));
  report();
}

}  // namespace game
