#include "game/transactions/actions/shared_blob_list.h"

#include "base/data/hash.h"
#include "game/data/wire/generated_serializer.h"

namespace game {

std::string SharedBlobList::ToString() const {
  std::string text;
  for (const SharedBlobInfo& blob : Blobs) text += (text.empty() ? "" : ", ") + blob.BlobName.value_or("");
  return text;
}

std::string GetSharedBlobListTransactionResult::ToString() const {
  return base::format("GetSharedBlobListTransactionResult(TransactionResultType.{0}, {1})", base::nameOf(ResultType),
                      SharedBlobList ? SharedBlobList->ToString() : "");
}

void SharedBlobListBlob::HandleFetchResult(const sdk::BlobDataResult& result) {
  cas_ = result.IsSuccessful() ? result.SuccessValue().Cas : std::nullopt;
  if (result.IsSuccessful() && result.SuccessValue().Blob) {
    Contents = GeneratedSerializer::Deserialize<SharedBlobList>(base::fromBase64(*result.SuccessValue().Blob));
  }
}

base::Task<sdk::CasResult> SharedBlobListBlob::WriteToStorage(sdk::BlobId blobId, sdk::IStorageService& service) {
  const std::string text = base::base64(GeneratedSerializer::Serialize(Contents));
  auto saving = service.SaveBlob(std::move(blobId), text, cas_, false, std::nullopt, true);
  const sdk::CasResult result = co_await saving;
  if (result.IsSuccessful()) {
    cas_ = result.SuccessValue();
    changed_ = false;
  }
  co_return result;
}

sdk::BlobId SharedBlobHelpers::ListBlobId() { return BlobId("SharedBlobList"); }

sdk::BlobId SharedBlobHelpers::BlobId(const std::string& blobName) {
  return sdk::BlobId(sdk::Pid(int64_t{1}), blobName);  // the first player owns what is shared
}

bool SharedBlobHelpers::IsLegalName(const std::string& blobName) { return blobName.find('/') == std::string::npos; }

std::string SharedBlobHelpers::AssertNoIllegalCharacters(std::string blobName) {
  if (!IsLegalName(blobName)) throw base::BadArgument("blobName cannot contain: /");
  return blobName;
}

}  // namespace game

CITY_TABLE(SharedBlobInfo, field<&T::BlobName>("BlobName").wire(1));
CITY_TABLE(SharedBlobList, field<&T::Blobs>("Blobs").wire(1));
CITY_TABLE(GetSharedBlobListTransactionResult, field<&T::SharedBlobList>("SharedBlobList").wire(1));
