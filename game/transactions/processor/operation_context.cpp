/*
 * Gathers the data that the actions of one operation need and writes changed blobs back. Requests
 * only note what is wanted; `FetchRequestedData` then reads blobs and conversations in parallel,
 * so requests come before it and lookups after it. Blobs already read are remembered, and a
 * further fetch asks only for new ones. On the device the primary blob is handed in, while on the
 * server it has to be requested like the others.
 */
#include "game/transactions/processor/operation_context.h"

#include "base/error/demangled.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/processor/conversation_context.h"
#include "game/transactions/processor/transaction_result.h"

namespace game {

namespace {
// The first attempt is included.
constexpr int kWriteAttempts = 10;

std::vector<sdk::BlobId> idsOf(const auto& blobs) {
  std::vector<sdk::BlobId> ids;
  for (const auto& [id, blob] : blobs) ids.push_back(id);
  return ids;
}
}  // namespace

base::BadOperation BlobContext::OtherType(const sdk::BlobId& blobId, const std::type_info& was,
                                          const std::type_info& now) {
  return base::BadOperation(blobId.ToString() + " is being requested with a different type.  Was: " +
                            base::shortName(was) + ", Now: " + base::shortName(now));
}

void BlobContext::RequestPrimaryPlayerBlob() {
  if (GetPrimaryPlayerBlobOrNull()) return;
  const sdk::Pid player = context_.PrimaryPid();
  fetchedBlob_ = std::make_shared<PlayerBlob>(player, &context_.ProtoDB(), context_.Patcher());
  RequestOtherPlayerBlob({player, PlayerBlob::kSummaryBlobName});
  // The map and `fetchedBlob_` share one object, so what the fetch reads into the map's entry is
  // also there for the primary blob.
  regularBlobs_.set(sdk::BlobId(player, PlayerBlob::kBlobName), fetchedBlob_);
}

void BlobContext::RequestOtherPlayerBlob(const sdk::BlobId& blobId) {
  // A repeated request must keep the existing object, which may already hold fetched data or
  // changes.
  if (regularBlobs_.contains(blobId)) return;
  regularBlobs_.set(blobId, std::make_shared<PlayerBlob>(blobId.UserId, &context_.ProtoDB(), context_.Patcher()));
}

void BlobContext::RequestAppendBlob(const sdk::BlobId& blobId, Need need) {
  appendTexts_.add(blobId, base::OptText());
  // On the server every append blob is needed. On the device a single strict request is enough,
  // even if others for the same id are not strict.
  if (need == Need::Strict || context_.IsServer()) neededAppendIds_.add(blobId);
}

PlayerBlob& BlobContext::GetPrimaryPlayerBlobOrThrow() const {
  if (PlayerBlob* blob = GetPrimaryPlayerBlobOrNull()) return *blob;
  throw TransactionResultException(TransactionResultType::MissingPrimaryBlob);
}

// True with a null text means that the blob was requested but has brought no text. False means
// that it was not requested or was dropped after a failed fetch; `text` is then left alone.
bool BlobContext::TryGetAppendBlob(const sdk::BlobId& blobId, base::OptText& text) const {
  const base::OptText* found = appendTexts_.find(blobId);
  if (found) text = *found;
  return found != nullptr;
}

base::Task<> BlobContext::FetchRequestedData() {
  const auto regular = fetchRegularBlobs();  // both run in parallel
  const auto append = fetchAppendBlobs();
  co_await base::within(life_, regular);
  co_await base::within(life_, append);
}

base::Task<> BlobContext::fetchRegularBlobs() {
  std::vector<sdk::BlobId> wantedIds;
  for (const auto& [id, blob] : regularBlobs_) {
    if (!readRegularIds_.contains(id) && blob->ShouldFetch(context_.ClientServer(), GetPrimaryPlayerBlobOrNull()))
      wantedIds.push_back(id);
  }
  if (wantedIds.empty()) co_return;
  const auto reading = context_.ServiceLocator().Storage().GetBlobs(wantedIds);
  const sdk::MultiBlobDataResult read = co_await base::within(life_, reading);
  if (!read.IsSuccessful()) throw base::Error("Failed to fetch blobs");
  // Noted only after a success, so a later fetch asks for these ids again if this one has failed.
  for (sdk::BlobId& id : wantedIds) readRegularIds_.add(std::move(id));
  for (const auto& [id, result] : read.SuccessValue()) {
    if (const auto* blob = regularBlobs_.find(id)) (*blob)->HandleFetchResult(result);
  }
}

base::Task<> BlobContext::fetchAppendBlobs() {
  std::vector<sdk::BlobId> wantedIds = idsOf(appendTexts_);
  std::erase_if(wantedIds, [&](const sdk::BlobId& id) { return readAppendIds_.contains(id); });
  if (wantedIds.empty()) co_return;
  constexpr bool isAppend = true;
  const auto reading = context_.ServiceLocator().Storage().GetBlobs(wantedIds, isAppend);
  const sdk::MultiBlobDataResult read = co_await base::within(life_, reading);
  if (!read.IsSuccessful()) {
    // The ids are read with one call and fail together, so one needed id among them makes the
    // failure an error.
    if (std::ranges::none_of(wantedIds, [&](const sdk::BlobId& id) { return neededAppendIds_.contains(id); })) {
      // Removing them makes `TryGetAppendBlob` return false, so that a text that could not be read
      // is not taken for an empty one.
      for (const sdk::BlobId& id : wantedIds) appendTexts_.remove(id);
      co_return log_.Warn("Failed to fetch append blobs; the server will read them");
    }
    log_.AppendLine(sdk::LogLevel::Error, "Failed to fetch append blobs");
    throw base::Error("Failed to fetch append blobs");
  }
  for (sdk::BlobId& id : wantedIds) readAppendIds_.add(std::move(id));
  for (const auto& [id, result] : read.SuccessValue()) {
    // An id without a usable result keeps its null text but still counts as read.
    if (result.IsSuccessful() && result.SuccessValue().Blob) appendTexts_.set(id, result.SuccessValue().Blob);
  }
}

// The action has to repeat its change on the freshly read blob. It is matched by the object
// itself, so `blob` must be the one that was requested.
void BlobContext::AddBlobRetryAction(std::shared_ptr<IRegularBlob> blob, std::function<void()> action) {
  retries_.emplace_back(std::move(blob), std::move(action));
}

// Writes the changed blobs in rounds, and each round takes only those that failed in the one
// before. If two are changed and the second fails, round one writes both, then the second is read
// again, its actions are repeated, and round two writes it alone.
base::Task<bool> BlobContext::WriteOtherBlobs(sdk::IStorageService& storage) {
  Blobs unsaved;
  for (const auto& [id, blob] : regularBlobs_) {
    if (blob->Changed()) unsaved.emplace_back(id, blob);
  }
  for (int attempt = 0; attempt < kWriteAttempts; ++attempt) {
    std::vector<base::Task<sdk::CasResult>> saving;
    // All writes are started before the first is awaited. Their order is that of `unsaved`, which
    // is why the loop below can match results by index.
    for (const auto& [id, blob] : unsaved) saving.push_back(blob->WriteToStorage(id, storage));
    Blobs failed;
    for (size_t i = 0; i < saving.size(); ++i) {
      const sdk::CasResult result = co_await base::within(life_, saving[i]);
      if (!result.IsSuccessful()) failed.push_back(unsaved[i]);
    }
    unsaved = std::move(failed);
    if (unsaved.empty()) co_return true;
    // Without retry actions a change could not be repeated on newer data, so the first failure is
    // final.
    if (retries_.empty()) co_return false;

    const auto reading = storage.GetBlobs(idsOf(unsaved));
    const sdk::MultiBlobDataResult read = co_await base::within(life_, reading);
    if (!read.IsSuccessful()) {
      log_.AppendLine(sdk::LogLevel::Error, "WriteOtherBlobs CAS failure failed to re-fetch blobs");
      throw base::Error("Failed to fetch blobs");
    }
    // The new content must be in place before the actions run, as they build on it.
    for (const auto& [id, blob] : unsaved) {
      if (const auto* result = read.SuccessValue().find(id)) blob->HandleFetchResult(*result);
    }
    for (const auto& [blob, action] : retries_) {
      if (std::ranges::any_of(unsaved, [&, blob = blob](const auto& entry) { return entry.second == blob; })) action();
    }
    // A blob that its actions have left unchanged this time needs no further write.
    std::erase_if(unsaved, [](const auto& entry) { return !entry.second->Changed(); });
  }
  co_return false;
}

OperationContext::OperationContext(game::OperationLog& log, const game::TransactionContext& context,
                                   PlayerBlob& primary)
    : log_(log),
      context_(context),
      blobs_(context, log, &primary),
      conversations_(std::make_unique<game::ConversationContext>(context, log)) {
  if (context.IsServer()) throw base::BadArgument("Only use this constructor on the client.");
}

// The primary blob starts as null here, so `RequestPrimaryPlayerBlob` has to be called before the
// fetch if an action needs it.
OperationContext::OperationContext(game::OperationLog& log, const game::TransactionContext& context)
    : log_(log),
      context_(context),
      blobs_(context, log, nullptr),
      conversations_(std::make_unique<game::ConversationContext>(context, log)) {
  if (!context.IsServer()) throw base::BadArgument("Only use this constructor on the server.");
}

// Defined here, where ConversationContext is a complete type, because the unique_ptr must be able
// to delete it.
OperationContext::~OperationContext() = default;

base::Task<> OperationContext::FetchRequestedData() {
  const auto blobs = blobs_.FetchRequestedData();  // both run in parallel
  const auto conversations = conversations_->FetchRequestedData();
  co_await base::within(life_, blobs);
  co_await base::within(life_, conversations);
}

}  // namespace game
