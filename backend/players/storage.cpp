/*
 * Answers the game's storage calls from the players' files. The public calls do their work before
 * they return and hand back tasks that are already finished. Ids that name the save or its summary
 * are read from the stored save, and cannot be written or erased here; all others are separate
 * blobs. Each blob has a Cas that grows by one with every write or append, so that a caller can
 * notice a change made by somebody else. Lists of visits are blobs that other players append to,
 * and have limits of their own.
 */
#include "backend/players/storage.h"

#include "base/data/json.h"
#include "base/tasks/clock.h"
#include "game/transactions/actions/visit_text.h"

namespace backend {

using sdk::BlobType;
using sdk::StorageError;

namespace {
constexpr size_t kMaxTextBytes = 4u << 20;
constexpr size_t kMaxVisitsBytes = 200'000;  // the host's game reads all of it, and each visit writes it again

// The type matters too: a private text named "user" is an ordinary blob.
bool isSave(const sdk::BlobId& id, BlobType type) {
  return type == BlobType::Regular && (id.BlobName == "user" || id.BlobName == "summary");
}
int64_t expiry(int64_t ttl) {
  // The cap of 100 years keeps a huge ttl from overflowing the sum. A ttl of 0 or less gives 0,
  // which means never.
  constexpr int64_t kMaxSeconds = 100LL * 366 * 86400;
  return ttl > 0 ? secondsNow() + std::min(ttl, kMaxSeconds) : 0;
}

// The id of a visitor: "~1|7|3|42|4,-2,like" was left by player 42.
std::string_view visitorIn(std::string_view visit) {
  // Each round drops one field with its bar: "~1|7|3|42|4" becomes "7|3|42|4", "3|42|4" and then
  // "42|4". Without a bar the whole rest goes, so "~1|7" ends empty. On an empty text both values
  // of `min` are the largest number, and adding 1 wraps to 0, so nothing more is removed.
  for (int i = 0; i < 3; ++i) visit.remove_prefix(std::min(visit.find('|'), visit.size() - 1) + 1);
  return visit.substr(0, visit.find('|'));
}
std::vector<std::string_view> visitsIn(std::string_view list) {
  std::vector<std::string_view> visits;
  while (!list.empty()) {
    // Searching from 1 skips the visit's own "~", so each round takes at least one character:
    // "~a~b" gives "~a" and "~b". The views point into the caller's text, which must outlive them.
    visits.push_back(list.substr(0, list.find('~', 1)));
    list.remove_prefix(visits.back().size());
  }
  return visits;
}
}  // namespace

sdk::BlobDataResult Storage::read(const sdk::BlobId& id, BlobType type) const {
  if (isSave(id, type)) {
    const StoredSave save = players_.readSave(id.UserId);
    const base::OptText& text = id.BlobName == "user" ? save.BlobText : save.Summary;
    // A forgotten player's texts count as missing, even if the stored save still has some.
    if (text && !save.IsForgotten) return sdk::BlobDataResult::Success({text, sdk::Cas{save.Cas}});
  } else if (const auto blob = players_.readBlob(id.UserId, type, id.BlobName)) {
    return sdk::BlobDataResult::Success({blob->Text, sdk::Cas{blob->Cas}});
  }
  return sdk::BlobDataResult::Error(StorageError::DoesNotExist, "No data.");
}

sdk::CasResult Storage::write(const sdk::BlobId& id, BlobType type, std::string text, std::optional<sdk::Cas> cas,
                              int64_t ttl, Missing missing) {
  if (isSave(id, type) || text.size() > kMaxTextBytes)
    return sdk::CasResult::Error(StorageError::InternalError, "Not allowed.");
  const auto old = players_.readBlob(id.UserId, type, id.BlobName);
  // With an old text, only a given Cas that differs is refused: at Cas 4, a write with 4 or with
  // none makes it 5, and one with 3 fails. Without an old text, `missing` alone decides, and a
  // given Cas is not compared.
  if (old ? cas && cas->Value != old->Cas : missing == Missing::Refuse)
    return sdk::CasResult::Error(StorageError::CasMismatch, "Post save.Cannot create.Data present.");
  // An expired text was read as missing, so its Cas starts at 1 again.
  const StoredBlob blob{id.BlobName, std::move(text), old ? old->Cas + 1 : 1, expiry(ttl)};
  players_.writeBlob(id.UserId, type, blob);
  return sdk::CasResult::Success({blob.Cas});
}

// Only lists of this week or a neighbouring one, and of a city that exists; others would only fill the disk.
bool Storage::isReadByHost(const sdk::BlobId& list) const {
  // The city is what stands between the first and last underscore, so it may contain some itself:
  // "a_b_c_9" gives city "b_c" and week 9. With fewer than two underscores both positions are
  // equal, and the name is refused below.
  const size_t first = list.BlobName.find('_'), last = list.BlobName.rfind('_');
  const auto week = numberIn(std::string_view(list.BlobName).substr(last + 1));
  if (first == last || !week || std::abs(*week - game::VisitText::Week(base::offsetNow())) > 1) return false;
  const std::string city = list.BlobName.substr(first + 1, last - first - 1);
  // Building the name again refuses every spelling that the game would not use itself, so one list
  // cannot be stored under several names.
  if (game::VisitText::BlobName(city, static_cast<int32_t>(*week)) != list.BlobName) return false;
  const base::OptText blobText = players_.readSave(list.UserId).BlobText;
  return blobText && !base::parseJson(*blobText)["Cities"][city].isNull();
}

// Lists of past weeks are no longer read.
void Storage::dropOldVisits(const sdk::BlobId& list) {
  const size_t last = list.BlobName.rfind('_') + 1;
  const int64_t week = numberIn(std::string_view(list.BlobName).substr(last)).value_or(0);
  // For a list of week 100 this removes weeks 40 to 97. The list may be for next week, so 98 and
  // 99 must stay: they would then be last week and this one.
  for (int64_t old = week - 60; old < week - 2; ++old)
    players_.removeBlob(list.UserId, BlobType::Append, list.BlobName.substr(0, last) + std::to_string(old));
}

sdk::AppendResult Storage::append(const sdk::BlobId& id, const std::string& text, int64_t ttl) {
  using Result = sdk::AppendResult;
  const auto old = players_.readBlob(id.UserId, BlobType::Append, id.BlobName);
  // Checked only when a list is begun, as it means reading and parsing the host's whole save.
  // Later visits to the same list skip this.
  if (!old && id.BlobName.starts_with("visit")) {
    if (!isReadByHost(id)) return Result::Error(StorageError::DoesNotExist, "No city can receive these visits.");
    dropOldVisits(id);
  }
  StoredBlob blob = old.value_or(StoredBlob{id.BlobName});
  // Counts the text already there, so the limit holds for the whole list and not for one visit.
  if (blob.Text.size() + text.size() > kMaxVisitsBytes) return Result::Error(StorageError::InternalError, "Too long.");
  blob.Text += text;
  ++blob.Cas;
  const int64_t newExpiry = expiry(ttl);  // must not shorten the life of what others added
  // A new blob also has 0 here, but not because it lasts forever, hence the check of `old`. With
  // an old expiry of 500, a new one of 300 leaves 500, and 800 makes it 800. If either is 0, the
  // list never expires.
  blob.Expires = newExpiry == 0 || (old && old->Expires == 0) ? 0 : std::max(blob.Expires, newExpiry);
  players_.writeBlob(id.UserId, BlobType::Append, blob);
  return sdk::AppendResult::Success(static_cast<int64_t>(blob.Text.size()));
}

// The list keeps its length, as the host's game remembers how far it has read.
void Storage::forgetVisitor(sdk::Pid host, const std::string& visitor) {
  for (StoredBlob& list : players_.readBlobs(host, BlobType::Append)) {
    bool isNamed = false;
    for (const std::string_view visit : visitsIn(list.Text)) {
      const std::string_view found = visitorIn(visit);
      // Compares the whole field, so forgetting player 4 leaves the visits of player 42 alone.
      if (found != visitor) continue;
      // The view points into `list.Text`, so the difference of the pointers is its position there.
      // Overwriting in place, "42" with "--", keeps the remaining views valid.
      std::fill_n(list.Text.begin() + (found.data() - list.Text.data()), found.size(), '-');
      isNamed = true;
    }
    // Written directly, so the Cas and the expiry stay as they were.
    if (isNamed) players_.writeBlob(host, BlobType::Append, list);
  }
}

sdk::Result<StorageError> Storage::erase(const sdk::BlobId& id, BlobType type, std::optional<sdk::Cas> cas) {
  using Done = sdk::Result<StorageError>;
  // Saves count as missing here, so this way does not delete them.
  const auto old = isSave(id, type) ? std::nullopt : players_.readBlob(id.UserId, type, id.BlobName);
  if (!old) return Done::Error(StorageError::DoesNotExist, "No data.");
  if (cas && cas->Value != old->Cas) return Done::Error(StorageError::CasMismatch, "Incorrect CAS");
  players_.removeBlob(id.UserId, type, id.BlobName);
  return Done::Success();
}

base::Task<sdk::MultiBlobDataResult> Storage::GetBlobs(std::vector<sdk::BlobId> blobIds, bool isAppend,
                                                       bool deleteOnGet) {
  const BlobType type = isAppend ? BlobType::Append : BlobType::Regular;
  sdk::BlobDataResults results;
  for (const sdk::BlobId& id : blobIds) {
    results.set(id, read(id, type));
    // Erased only after it was read. Errors are dropped, as an id without data, or one that names
    // the save, is no reason to fail the others.
    if (deleteOnGet) sdk::ResultHelper::DropErrors(erase(id, type, std::nullopt));
  }
  return base::finished(sdk::MultiBlobDataResult::Success(std::move(results)));
}
base::Task<sdk::BlobDataResult> Storage::GetBlob(sdk::BlobId blobId, BlobType type,
                                                 std::optional<sdk::Cas> ifCasDiffer) {
  sdk::BlobDataResult found = read(blobId, type);
  // The caller already has this version, so only its Cas is sent back, without the text.
  if (found.IsSuccessful() && ifCasDiffer && found.SuccessValue().Cas == ifCasDiffer) {
    found = sdk::BlobDataResult::Success({"", ifCasDiffer, false});
  }
  return base::finished(std::move(found));
}
base::Task<sdk::CasResult> Storage::SaveBlob(sdk::BlobId blobId, std::string blobData, std::optional<sdk::Cas> cas,
                                             bool isPrivate, std::optional<int64_t> ttl, bool createOnNull) {
  // Without a ttl, 0 is passed on, and the text does not expire.
  return base::finished(write(blobId, isPrivate ? BlobType::Private : BlobType::Regular, std::move(blobData), cas,
                              ttl.value_or(0), createOnNull ? Missing::Create : Missing::Refuse));
}
base::Task<sdk::AppendResult> Storage::AppendToBlob(sdk::BlobId blobId, std::string text, std::optional<int64_t> ttl) {
  return base::finished(append(blobId, text, ttl.value_or(0)));
}
base::Task<sdk::Result<StorageError>> Storage::DeleteBlob(sdk::BlobId blobId, BlobType type,
                                                          std::optional<sdk::Cas> cas) {
  return base::finished(erase(blobId, type, cas));
}

}  // namespace backend
