/*
 * Reads and writes server blobs, sending the `Cas` of the last fetch or write along with each
 * save.
 */
#include "game/transactions/processor/stored_blobs.h"

#include "sdk/core/json.h"

namespace game {

void StoredBlob::HandleFetchResult(const sdk::BlobDataResult& result) {
  // A failed fetch clears the `Cas` but leaves the contents as they were.
  cas_ = result.IsSuccessful() ? result.SuccessValue().Cas : std::nullopt;
  if (result.IsSuccessful() && result.SuccessValue().Blob) read(*result.SuccessValue().Blob);
}

base::Task<sdk::CasResult> StoredBlob::WriteToStorage(sdk::BlobId blobId, sdk::IStorageService& service) {
  auto saving = service.SaveBlob(std::move(blobId), serialized(), cas_, false, std::nullopt, true);
  const sdk::CasResult result = co_await saving;
  // After a failure the blob still counts as changed, and the old `Cas` stays.
  if (result.IsSuccessful()) {
    cas_ = result.SuccessValue();
    hasChanged_ = false;
  }
  co_return result;
}

void RawRegularBlob::read(const std::string& text) {
  Contents = sdk::Json::Deserialize(text);
  // Any JSON other than an object is dropped, which keeps `Contents` an object or nothing.
  if (!Contents.isMap()) Contents = {};
}

std::string RawRegularBlob::serialized() const { return sdk::Json::Serialize(Contents); }

}  // namespace game
