/*
 * Answers the calls that actions make to services while they run in the backend. Reads, saves and
 * deletions go straight to the storage, whereas appends join a queue that `Publish` sends and
 * empties.
 */
#include "backend/game/services.h"

namespace backend {

void GameServices::Publish() {
  // Sends the texts in the order in which they were queued. Clearing the queue afterwards keeps a
  // second call from sending them twice.
  for (const Pending& append : appends_)
    sdk::ResultHelper::DropErrors(storage_.Append(append.id, append.text, append.ttl));
  appends_.clear();
}

base::Task<std::optional<bool>> GameServices::ContainsProfanity(std::string text, std::string) {
  // Without a filter the answer is a plain false, not an empty result. The language makes no
  // difference.
  return base::finished(std::optional(profane_ && profane_(text)));
}
// Purchases are switched off: there are no receipts.
base::Task<std::optional<game::PurchaseRecord>> GameServices::ValidateReceipt(sdk::Pid, std::string) {
  return base::finished(std::optional<game::PurchaseRecord>());
}
base::Task<sdk::Result<std::string, std::string>> GameServices::Impersonate(sdk::Pid) {
  return base::finished(sdk::Result<std::string, std::string>::Error("Not offered."));
}

// Asks the storage alone: appends that still wait in the queue are not among the results.
base::Task<sdk::MultiBlobDataResult> GameServices::GetBlobs(std::vector<sdk::BlobId> blobIds, bool isAppend,
                                                            bool deleteOnGet) {
  return storage_.GetBlobs(std::move(blobIds), isAppend, deleteOnGet);
}
base::Task<sdk::BlobDataResult> GameServices::GetBlob(sdk::BlobId blobId, sdk::BlobType type,
                                                      std::optional<sdk::Cas> ifCasDiffer) {
  return storage_.GetBlob(std::move(blobId), type, ifCasDiffer);
}
base::Task<sdk::CasResult> GameServices::SaveBlob(sdk::BlobId blobId, std::string blobData, std::optional<sdk::Cas> cas,
                                                  bool isPrivate, std::optional<int32_t> ttl, bool createOnNull) {
  return storage_.SaveBlob(std::move(blobId), std::move(blobData), cas, isPrivate, ttl, createOnNull);
}
base::Task<sdk::AppendResult> GameServices::AppendToBlob(sdk::BlobId blobId, std::string text,
                                                         std::optional<int32_t> ttl) {
  // Success is reported before anything is stored, so the 0 tells nothing about the stored text. A
  // missing lifetime is queued as 0.
  appends_.push_back({std::move(blobId), std::move(text), ttl.value_or(0)});
  return base::finished(sdk::AppendResult::Success(0));
}
base::Task<sdk::Result<sdk::StorageError>> GameServices::DeleteBlob(sdk::BlobId blobId, sdk::BlobType type,
                                                                    std::optional<sdk::Cas> cas) {
  return storage_.DeleteBlob(std::move(blobId), type, cas);
}

}  // namespace backend
