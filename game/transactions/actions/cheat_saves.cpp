/*
 * Replaces the player's save from JSON, and keeps named copies of saves along with a list of their
 * names. RequestData asks for the blobs, and ProcessCheatAsync then fetches them with calls that
 * throw if one is absent, so both must name the same blobs. Off the server, the processing of
 * save, load and delete only reports success. Names are checked in the constructors and again in
 * both steps, as an action may be filled in without its checking constructor.
 */
#include "game/transactions/actions/cheat_saves.h"

#include "game/data/progress/quest_helper.h"
#include "game/transactions/actions/ensure_ftue_flags_set.h"
#include "game/transactions/actions/shared_blob_list.h"
#include "game/transactions/actions/turn.h"

namespace game {

namespace {

using Helpers = SharedBlobHelpers;

// The lambda makes a new list blob, so that the first shared save does not need an existing list.
std::shared_ptr<SharedBlobListBlob> requestList(OperationContext& operation) {
  return operation.BlobContext().RequestRegularBlob<SharedBlobListBlob>(
      Helpers::ListBlobId(), [] { return std::make_shared<SharedBlobListBlob>(true); });
}

// Needs a requestList in RequestData before it; an absent list throws here and is not treated as
// empty.
SharedBlobListBlob& listOf(OperationContext& operation) {
  return operation.BlobContext().GetRegularBlobOrThrow<SharedBlobListBlob>(Helpers::ListBlobId());
}

// Needs a requestShared with the same name before it.
PlayerBlob& sharedBlob(OperationContext& operation, const std::string& name) {
  return operation.BlobContext().GetRegularBlobOrThrow<PlayerBlob>(Helpers::BlobId(name));
}

// Names from the network are unchecked. For an invalid one nothing is read, and the action is refused.
bool requestShared(OperationContext& operation, const std::string& name) {
  if (!Helpers::IsLegalName(name)) return false;
  operation.BlobContext().RequestOtherPlayerBlob(Helpers::BlobId(name));
  return true;
}

TransactionResultPtr success() { return Outcome(TransactionResultType::Success).AsResult(); }
TransactionResultPtr illegalName() {
  return Outcome(TransactionResultType::UnrecoverableError, "blobName cannot contain: /").AsResult();
}

}  // namespace

Outcome CheatSetBlob::Process(Turn& turn) {
  turn.Checkpoint();
  turn.Blob.Deserialize(Json);
  return turn.Done();
}

// Spaces become underscores, so "my save" is stored as "my_save". Loading and deleting do not
// convert names and must be given the stored form.
CheatSaveSharedBlob::CheatSaveSharedBlob(std::string blobName)
    : BlobName(base::replaceAll(Helpers::AssertNoIllegalCharacters(std::move(blobName)), " ", "_")) {}

base::Task<> CheatSaveSharedBlob::RequestData(OperationContext& operation) {
  // The server check comes first, so a device requests nothing at all, and an illegal name stops
  // the remaining requests too.
  if (operation.TransactionContext().IsServer() && requestShared(operation, BlobName)) {
    operation.BlobContext().RequestPrimaryPlayerBlob();
    requestList(operation);
  }
  return base::finished();
}

base::Task<TransactionResultPtr> CheatSaveSharedBlob::ProcessCheatAsync(OperationContext& operation) {
  if (!operation.TransactionContext().IsServer()) co_return success();
  if (!Helpers::IsLegalName(BlobName)) co_return illegalName();
  Turn turn(*this, operation);
  PlayerBlob& shared = sharedBlob(operation, BlobName);
  turn.Checkpoint();
  // Copies through the serialized form, so the shared save does not share objects with the
  // player's, and later changes to one do not reach the other.
  shared.Deserialize(turn.Blob.Serialize());
  // The changed blob is not turn.Blob, so it is marked directly, and this action ends without
  // turn.Done.
  shared.IsDirty = true;
  SharedBlobListBlob& list = listOf(operation);
  // Saving again under a listed name overwrites the copy but adds no second entry and leaves the
  // list unmarked.
  if (list.Contents.find(BlobName) == list.Contents.Blobs.end()) {
    list.Contents.Blobs.push_back({BlobName});
    list.SetChanged(true);
  }
  co_return success();
}

CheatLoadSharedBlob::CheatLoadSharedBlob(std::string blobName)
    : BlobName(Helpers::AssertNoIllegalCharacters(std::move(blobName))) {}

base::Task<> CheatLoadSharedBlob::RequestData(OperationContext& operation) {
  operation.BlobContext().RequestPrimaryPlayerBlob();
  requestShared(operation, BlobName);
  return base::finished();
}

base::Task<TransactionResultPtr> CheatLoadSharedBlob::ProcessCheatAsync(OperationContext& operation) {
  if (!operation.TransactionContext().IsServer()) co_return success();
  if (!Helpers::IsLegalName(BlobName)) co_return illegalName();
  Turn turn(*this, operation);
  const PlayerBlob& shared = sharedBlob(operation, BlobName);
  turn.Checkpoint();
  turn.Blob.Deserialize(shared.Serialize());
  // Must follow Deserialize, as the flags belong in the loaded save and not in the one it
  // replaces.
  EnsureFTUEFlagsSet::SetCompletedFTUEFlags(turn.ProtoDB, turn.Blob);
  co_return Outcome(turn.Done()).AsResult();
}

CheatDeleteSharedBlob::CheatDeleteSharedBlob(std::string blobName)
    : BlobName(Helpers::AssertNoIllegalCharacters(std::move(blobName))) {}

base::Task<> CheatDeleteSharedBlob::RequestData(OperationContext& operation) {
  if (operation.TransactionContext().IsServer() && requestShared(operation, BlobName)) requestList(operation);
  return base::finished();
}

base::Task<TransactionResultPtr> CheatDeleteSharedBlob::ProcessCheatAsync(OperationContext& operation) {
  if (!operation.TransactionContext().IsServer()) co_return success();
  if (!Helpers::IsLegalName(BlobName)) co_return illegalName();
  OperationLog& log = operation.OperationLog();
  // The Cas of the loaded blob goes along with the deletion, so that the storage can refuse it if
  // the blob has changed since.
  const std::optional<sdk::Cas> cas = sharedBlob(operation, BlobName).Cas();
  base::OptText failure;
  // An error result and an exception both end up as text in failure. Neither stops the action: the
  // text is logged, the list entry is still removed, and the result is success.
  try {
    auto deletion = operation.TransactionContext().ServiceLocator().Storage().DeleteBlob(Helpers::BlobId(BlobName),
                                                                                         sdk::BlobType::Regular, cas);
    const auto deleted = co_await base::within(operation.Life(), deletion);
    if (!deleted.IsSuccessful()) failure = base::nameOf(deleted.ErrorValue());
  } catch (...) {
    failure = base::messageOf(std::current_exception());
  }
  if (!failure) {
    log.AppendLineFormat(sdk::LogLevel::Info, "Deleted shared blob: {0}", BlobName);
  } else {
    log.AppendLineFormat(sdk::LogLevel::Warn, "Failed to delete shared blob: {0}, {1}", BlobName, *failure);
  }
  SharedBlobListBlob& list = listOf(operation);
  // The number of removed entries decides whether the list is marked as changed; a name that is
  // not listed only gives a warning.
  if (std::erase_if(list.Contents.Blobs, [this](const SharedBlobInfo& blob) { return blob.BlobName == BlobName; }) >
      0) {
    log.AppendLineFormat(sdk::LogLevel::Info, "Removed {0} from list blob.", BlobName);
    list.SetChanged(true);
  } else {
    log.AppendLineFormat(sdk::LogLevel::Warn, "{0} was not found in list blob.", BlobName);
  }
  co_return success();
}

base::Task<> CheatGetSharedBlobList::RequestData(OperationContext& operation) {
  // Requested without a server check, unlike in the actions above, because processing reads the
  // list wherever it runs.
  requestList(operation);
  return base::finished();
}

base::Task<TransactionResultPtr> CheatGetSharedBlobList::ProcessCheatAsync(OperationContext& operation) {
  const auto result = std::make_shared<GetSharedBlobListTransactionResult>();
  // The result gets the contents of the list, so the caller does not need the blob itself.
  result->SharedBlobList = listOf(operation).Contents;
  co_return result;
}

}  // namespace game

CITY_TABLE(CheatSetBlob, field<&T::Json>("Json").wire(1));

CITY_TABLE(CheatSaveSharedBlob, field<&T::BlobName>("BlobName").wire(1));

CITY_TABLE(CheatLoadSharedBlob, field<&T::BlobName>("BlobName").wire(1));

CITY_TABLE(CheatDeleteSharedBlob, field<&T::BlobName>("BlobName").wire(1));

CITY_TABLE(CheatGetSharedBlobList);
