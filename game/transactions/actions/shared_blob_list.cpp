/*
 * Builds the ids of the shared saves, checks their names and describes the list of them as text.
 * All these ids have the same owner, so the name alone tells the saves apart.
 */
#include "game/transactions/actions/shared_blob_list.h"

namespace game {

std::string SharedBlobList::ToString() const {
  std::string text;
  // The comma depends on the text so far, so nameless blobs at the start leave none behind.
  for (const SharedBlobInfo& blob : Blobs) text += (text.empty() ? "" : ", ") + blob.BlobName.value_or("");
  return text;
}

std::string GetSharedBlobListTransactionResult::ToString() const {
  return base::format("GetSharedBlobListTransactionResult(TransactionResultType.{0}, {1})", base::nameOf(ResultType),
                      SharedBlobList ? SharedBlobList->ToString() : "");
}

// The list lies among the saves that it names, so a save called "SharedBlobList" would share its
// id.
sdk::BlobId SharedBlobHelpers::ListBlobId() { return BlobId("SharedBlobList"); }

sdk::BlobId SharedBlobHelpers::BlobId(const std::string& blobName) { return sdk::BlobId(SharedPid, blobName); }

bool SharedBlobHelpers::IsLegalName(const std::string& blobName) {
  // An empty name passes.
  return blobName.find_first_of(IllegalCharacters) == std::string::npos;
}

std::string SharedBlobHelpers::AssertNoIllegalCharacters(std::string blobName) {
  if (!IsLegalName(blobName)) throw base::BadArgument("blobName cannot contain: /");
  return blobName;
}

}  // namespace game

CITY_TABLE(SharedBlobInfo, field<&T::BlobName>("BlobName").wire(1));
CITY_TABLE(SharedBlobList, field<&T::Blobs>("Blobs").wire(1));
CITY_TABLE(GetSharedBlobListTransactionResult, field<&T::SharedBlobList>("SharedBlobList").wire(1));
