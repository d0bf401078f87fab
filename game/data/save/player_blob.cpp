/*
 * Saves, loads, copies and compares the player's state by walking the table `BlobFields()`, whose
 * entries write, read, copy and sum one field each. A load goes from `HandleFetchResult` to
 * `Deserialize`, which reads into a temporary save, patches it and hands it to `CopyFrom` to
 * change the live fields. Setters such as `SetFlag` mark the save as dirty, and a successful
 * `WriteToStorage` clears the mark. The Cas of the last load or write goes along with the next
 * write.
 */
#include "game/data/save/player_blob.h"

#include <algorithm>
#include <limits>

#include "game/data/records/i_proto_database.h"
#include "game/data/records/loot.h"
#include "game/data/save/blob_fields.h"
#include "game/data/save/newer_save.h"
#include "game/data/save/save_values.h"

namespace game {
namespace {

using Log = sdk::Log<PlayerBlob>;

// The order in which differences between checksums are searched.
constexpr std::string_view kChecksumOrder =
    " PlayerName Initialized Locale MostRecentTransactionMap CompletedFTUEs DiscoveredIds Inventory PaidInventory "
    "GrantedChests ChestTypeOpenCounts ChestSeed Flags PurchaseHistory GDPRFlag AppRatingHistory PlayerStats "
    "SessionInfo UsedValiditySignatures UsedValiditySignatureTimestamps Cities Storage Minigames LastMinigameTimes "
    "ProjectScheduleProgress ProjectChoiceNext NewProjects CompletedQuest QuestProgress MaxPlaced DailyTaskStartTime "
    "DailyTasks DailyTasksRewardCollected DynamicQuestInventory DynamicQuestId CompletedDynamicQuests DynamicQuestSeed "
    "Rep LastSeenRank ContestAck Citizens CitizenNumberHoles CitizenActions CitizenActionNumber VisitWeek VisitNum "
    "LastVisitTimes PopulationMilestoneIndex ";

// The order in which subscribers are notified of a new save: goods come before their cities, and the quest after
// everything it counts.
constexpr std::string_view kCopyOrder =
    " Initialized PlayerName Locale PlayerStats Inventory PaidInventory CompletedFTUEs DiscoveredIds "
    "MostRecentTransactionMap ChestTypeOpenCounts ChestSeed GrantedChests Flags PurchaseHistory AppRatingHistory "
    "Cities Storage Minigames LastMinigameTimes NewProjects ProjectScheduleProgress ProjectChoiceNext "
    "DailyTaskStartTime DailyTasks DailyTasksRewardCollected DynamicQuestInventory DynamicQuestId "
    "CompletedDynamicQuests DynamicQuestSeed Rep LastSeenRank ContestAck MaxPlaced CompletedQuest QuestProgress "
    "PopulationMilestoneIndex VisitWeek VisitNum LastVisitTimes Citizens CitizenNumberHoles CitizenActions "
    "CitizenActionNumber SessionInfo GDPRFlag UsedValiditySignatures UsedValiditySignatureTimestamps "
    "TimestampCheckingMode ";

// The fields that have this part; those missing in `order` come last. Throws if a name in `order` has no field.
template <class Part>
std::vector<const BlobField*> fieldsInOrder(std::string_view order, Part BlobField::*part) {
  // Without this check, a misspelt name would go unnoticed and its field would just move to the
  // end.
  for (const std::string& name : base::split(base::trim(order), " ")) {
    if (std::ranges::find(BlobFields(), name, &BlobField::name) == BlobFields().end())
      throw base::NotFound("The save has no field " + name + ".");
  }
  std::vector<const BlobField*> fields;
  for (const BlobField& field : BlobFields())
    if (field.*part) fields.push_back(&field);
  // A name that is not in `order` gives `npos`, the largest position, so it sorts last; the stable
  // sort leaves such fields in table order. The spaces keep "Inventory" from being found inside
  // "PaidInventory", which is why both lists begin and end with one.
  std::ranges::stable_sort(fields, {},
                           [&](const BlobField* field) { return order.find(" " + std::string(field->name) + " "); });
  return fields;
}

}  // namespace

PlayerBlob::PlayerBlob(int32_t chestSeed, const IProtoDatabase* db, std::shared_ptr<const IPatcher> patcher)
    : ChestSeed(chestSeed), db_(db), patcher_(std::move(patcher)) {}

// The player's id, cut to 32 bits, becomes the chest seed, so the same player starts with the same
// seed on each side.
PlayerBlob::PlayerBlob(sdk::Pid playerId, const IProtoDatabase* db, std::shared_ptr<const IPatcher> patcher)
    : PlayerBlob(static_cast<int32_t>(playerId.Value()), db, std::move(patcher)) {}

const char* PlayerBlob::GetBlobNameForBlobType(PlayerBlobType mode) {
  switch (mode) {
    case PlayerBlobType::Full:
      return kBlobName;
    case PlayerBlobType::Summary:
      return kSummaryBlobName;
  }
  throw base::BadArgument("Unknown format of a player's data.");
}

std::string PlayerBlob::Serialize(PlayerBlobType type) const {
  struct Text {
    const PlayerBlob& blob;
    PlayerBlobType type;
    void Serialize(sdk::JsonObject& out) const {
      for (const BlobField& field : BlobFields()) {
        if (type != PlayerBlobType::Full && !field.isInSummary) continue;
        // The version has its place right before this field. As the skip above comes first, a
        // summary gets the version and the session time only if this field belongs to summaries.
        if (field.key == "UsedValiditySignatures") {
          if (type == PlayerBlobType::Summary)
            out.Member("SessionTimestamp", DateText(blob.SessionInfo.SessionTimestamp.Value()));
          out.Member("Ver", kVersion);
        }
        field.write(blob, out, field.key);
      }
    }
  };
  return sdk::Json::Serialize(Text{*this, type});
}

void PlayerBlob::Deserialize(const base::OptText& blobAsString, bool throwIfBadJson) {
  base::Value json;
  if (blobAsString) {
    try {
      json = sdk::Json::Deserialize(*blobAsString);
    } catch (const base::Error&) {
      if (throwIfBadJson) throw;
      Log::Error(std::current_exception(), "Error deserializing blob; clearing contents.");
    }
    // Catches text that is valid JSON but no object, such as "[1]". A missing text does not get
    // here: it is no error, whatever `throwIfBadJson` says.
    if (!json.isMap() && throwIfBadJson) throw base::BadFormat("Malformed JSON");
  }
  PlayerBlob blob(ChestSeed.Value(), db_);  // on any failure, the current save stays unchanged
  // Stands outside the `try`, so a `NewerSave` gets through even when malformed JSON is tolerated.
  blob.read(json);
  // Patches the temporary save, so subscribers of this one see only patched values, and a patch
  // that throws changes nothing here.
  if (patcher_) patcher_->PatchBlob(blob);
  CopyFrom(blob);
}

void PlayerBlob::read(const base::Value& json) {
  // A save without a version counts as 0 and is accepted. The check comes before any field is
  // read: with `kVersion` 4, a 5 is refused, while 4 and lower are read.
  Version = SaveValues::ExtractLong(json, "Ver").value_or(0);
  if (Version > kVersion) throw NewerSave(Version);
  for (const BlobField& field : BlobFields()) {
    if (field.name == "AppRatingHistory") {  // unused, but a malformed one invalidates the save
      std::vector<base::OptText> dropped;
      SaveValues::PopulateList(json, dropped, "StarterPackReminderViews", SaveValues::ChangeType<base::OptText>);
    }
    field.read(*this, json, field.key);
  }
}

void PlayerBlob::CopyFrom(const PlayerBlob& source) {
  // Sorted once, at the first call. Subscribers are told field by field, so they can meet a
  // half-copied save; the order ensures that what they look up is already new.
  static const auto fields = fieldsInOrder(kCopyOrder, &BlobField::copy);
  Version = source.Version;
  for (const BlobField* field : fields) field->copy(*this, source);
}

int32_t PlayerBlob::ComputeChecksum(OperationLog* log) const {
  static const auto fields = fieldsInOrder(kChecksumOrder, &BlobField::sum);
  int32_t sum = 0;
  // XOR gives the same sum in any order, so `kChecksumOrder` affects only the order in which the
  // fields reach the log.
  for (const BlobField* field : fields) sum ^= field->sum(*this, field->name, log);
  return sum;
}

void PlayerBlob::SetInventoryAmount(const std::string& key, int32_t amount) {
  const int32_t* before = Inventory.TryGetValue(key);
  // An equal amount neither notifies subscribers nor causes a write. A missing key is not the same
  // as 0: setting it to 0 adds an entry.
  if (before && *before == amount) return;
  Inventory.Set(key, amount);
  IsDirty = true;
}

int32_t PlayerBlob::AddInventoryAmount(const std::string& key, int32_t amountToAdd, bool isPaid) {
  const auto* item = db_ ? db_->GetDataByTypeAndId<ProtoInventoryItem>(key) : nullptr;
  // Without a database, a record of the item or a positive maximum, only the range of the integer
  // limits the amount.
  const int32_t cap =
      item && item->MaxInventoryCount > 0 ? item->MaxInventoryCount : std::numeric_limits<int32_t>::max();
  const int32_t current = GetInventoryAmount(key);
  // With a cap of 100, 95 plus 10 gives 100. An amount of 120 stays 120 when 5 are added, and
  // falls to 90 when 30 are spent.
  const int64_t limit = std::max(cap, current);
  const auto amount =
      static_cast<int32_t>(std::clamp<int64_t>(int64_t{current} + amountToAdd, 0, std::max<int64_t>(limit, 0)));
  SetInventoryAmount(key, amount);
  // Spending comes out of the paid part first: with 100 owned, 20 of them paid, spending 30 leaves
  // 70 owned and none paid.
  if (isPaid || amountToAdd < 0) AddPaidInventoryAmount(key, amountToAdd);
  return amount;
}

int32_t PlayerBlob::AddPaidInventoryAmount(const std::string& key, int32_t amountToAdd) {
  // Added in 64 bits, so that the sum cannot overflow before it is limited. The item's cap plays
  // no part here.
  const auto amount = static_cast<int32_t>(
      std::clamp<int64_t>(int64_t{GetPaidInventoryAmount(key)} + amountToAdd, 0, std::numeric_limits<int32_t>::max()));
  PaidInventory.Set(key, amount);
  return amount;
}

base::OptText PlayerBlob::GetHardCostCurrencyName(const IProtoDatabase& db) {
  return db.SettingAsText(kHardCostCurrency);
}
int32_t PlayerBlob::GetHardCostCurrency(const IProtoDatabase& db) const {
  return GetInventoryAmount(GetHardCostCurrencyName(db).value_or(""));
}

void PlayerBlob::SetFlag(const std::string& flag, int32_t value) {
  if (flag.empty()) throw base::BadArgument("flag");
  const int32_t* before = Flags.TryGetValue(flag);
  // As with the inventory, setting a missing flag to 0 stores it, although `GetFlag` returns 0
  // either way.
  if (before && *before == value) return;
  Flags.Set(flag, value);
  IsDirty = true;
}

void PlayerBlob::AddGrantedChestIfNotPresent(const std::string& chestId) {
  // The list itself would accept duplicates; this check keeps each chest to one entry.
  if (GrantedChests.Contains(chestId)) return;
  GrantedChests.Add(chestId);
  IsDirty = true;
}

void PlayerBlob::SetAppRatingHistory(const std::string& platform, const AppRatingData& appRating) {
  AppRatingHistory.Set(platform, appRating);
  IsDirty = true;
}

std::string PlayerBlob::GetCurrencyFlow(int32_t paidAmount, int32_t freeAmount, bool isInflow) {
  // Amounts of 0 paid and 5 free give "free", 3 and 0 "paid", 3 and 2 "mixed". If both are 0, the
  // result is "free".
  return std::string(paidAmount < 1 ? "free" : freeAmount < 1 ? "paid" : "mixed") + (isInflow ? "_credit" : "_spend");
}

bool PlayerBlob::ShouldFetch(ClientServerType side, const PlayerBlob* primary) const {
  // The server fetches every save; a client leaves out only the one that is itself the primary.
  return side == ClientServerType::Server || primary != this;
}

void PlayerBlob::HandleFetchResult(const sdk::BlobDataResult& result) {
  if (result.IsSuccessful()) {
    const sdk::BlobData& data = result.SuccessValue();
    try {
      Deserialize(data.Blob);
      // Taken over only after the text was read, so the Cas always belongs to the state held here.
      cas_ = data.Cas;
      LoadState.SetValue(BlobLoadState::LoadedExisting);
    } catch (const NewerSave& newer) {
      // This handler has to stand before the general one, since `NewerSave` is a `base::Error`
      // too. `Deserialize` left the fields alone, so the newer number is noted here for callers to
      // see.
      Version = newer.Version;
      LoadState.SetValue(BlobLoadState::NotLoaded);
    } catch (const base::Error&) {
      Log::Error(std::current_exception(), "The stored data of a player is damaged.");
      LoadState.SetValue(BlobLoadState::NotLoaded);
    }
  } else {
    // Only a save that surely does not exist makes a new player. Any other error leaves it not
    // loaded, so that an outage is not mistaken for an empty account.
    const bool isMissing = result.ErrorValue() == sdk::StorageError::DoesNotExist;
    LoadState.SetValue(isMissing ? BlobLoadState::CreatedNew : BlobLoadState::NotLoaded);
  }
  // Cleared before the event, so changes made by its handlers still count as unsaved.
  IsDirty = false;
  HandledFetchResult.raise(result);
}

base::Task<sdk::CasResult> PlayerBlob::WriteToStorage(sdk::BlobId blobId, sdk::IStorageService& service) {
  auto saving = service.SaveBlob(std::move(blobId), Serialize(), cas_, false, std::nullopt, true);
  const sdk::CasResult result = co_await saving;
  // After a failure, the Cas and the dirty mark stay as they were, so the save still counts as
  // changed and can be written again.
  if (result.IsSuccessful()) {
    cas_ = result.SuccessValue();
    IsDirty = false;
  }
  co_return result;
}

}  // namespace game
