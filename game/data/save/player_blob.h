// The player's entire saved state. Only actions change it; screens and views subscribe to its observables. The same
// class holds the player's own save, the server's copy, and the summaries of other players.
//
// Loading and copying change the values of the fields, never the fields themselves, so subscriptions stay valid.
// blob_fields.cpp lists every field with its stored name; a new field needs one line there, and a higher `kVersion`.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "game/data/observable/observable_list.h"
#include "game/data/records/currencies.h"
#include "game/data/save/city_data.h"
#include "game/data/save/player_records.h"
#include "game/data/save/regular_blob.h"

namespace game {

class IProtoDatabase;
class OperationLog;

enum class BlobLoadState : int32_t { NotLoaded, LoadedExisting, CreatedNew, Corrupted };
enum class PlayerBlobType : int32_t { Full, Summary };

// Disables checks of an action's time; only allowed with cheats.
enum class TimestampCheckingMode : int32_t {
  EnableAll = 0,
  DisableUpdateMRT = 1,
  DisableEarliestPossibleTimeCheck = 2,
  DisableAfterGraceWindowCheck = 4,
  DisableNotAfterMostRecentTimestampCheck = 8,
  DisableAll = -1
};

class PlayerBlob final : public IRegularBlob {
 public:
  static constexpr int64_t kVersion = 4;
  static constexpr const char* kBlobName = "user";
  static constexpr const char* kSummaryBlobName = "summary";
  static constexpr const char* kHardCostCurrency = "HardCostCurrency";
  static constexpr const char* kTermsOfServiceVersion = "TermsOfServiceVersion";
  static constexpr const char* kHasPurchasedStarterPack = "HasPurchasedStarterPack";
  // The currencies, as external callers know them.
  static constexpr const char* Inventory_Gold_ID = kCoin;
  static constexpr const char* Inventory_EP_TravelTrade_ID = "EPYellow";
  static constexpr const char* Inventory_EP_RestRec_ID = "EPGreen";
  static constexpr const char* Inventory_EP_CultureEd_ID = "EPViolet";
  static constexpr const char* Inventory_EP_HealthSafety_ID = "EPPink";
  static constexpr const char* Inventory_EP_IndustryTech_ID = "EPWhite";

  explicit PlayerBlob(int32_t chestSeed = 0, const IProtoDatabase* db = nullptr,
                      std::shared_ptr<const IPatcher> patcher = nullptr);
  PlayerBlob(sdk::Pid playerId, const IProtoDatabase* db, std::shared_ptr<const IPatcher> patcher);
  PlayerBlob(const PlayerBlob&) = delete;
  PlayerBlob& operator=(const PlayerBlob&) = delete;

  static const char* GetBlobNameForBlobType(PlayerBlobType mode);

  int64_t Version = 0;  // of the text it was read from
  bool IsDirty = false;
  bool Initialized = false;  // a new player's state has been set up

  // Player
  Observable<base::OptText> PlayerName, Locale;
  ObservableHashSet<base::OptText> CompletedFTUEs;  // here and below: old saves contain null texts
  ObservableHashSet<base::OptText> DiscoveredIds;
  ObservableDictionary<std::string, int32_t> Flags, PlayerStats;
  game::SessionInfo SessionInfo;
  ObservableDictionary<std::string, AppRatingData> AppRatingHistory;  // by platform
  Observable<int32_t> GDPRFlag;

  // Cities and what belongs to them
  ObservableDictionary<std::string, std::shared_ptr<CityData>> Cities;
  ObservableDictionary<std::string, int32_t> Storage;    // gifts that the player owns, placed or not
  ObservableDictionary<std::string, int32_t> MaxPlaced;  // highest number ever placed, by building
  ObservableList<std::shared_ptr<CitizenData>> Citizens;
  std::vector<int32_t> CitizenNumberHoles;
  ObservableList<std::shared_ptr<CitizenActionData>> CitizenActions;
  int32_t CitizenActionNumber = 0;
  Observable<int32_t> PopulationMilestoneIndex;

  // Belongings
  SafeObservableDictionary<std::string, int32_t> Inventory;
  ObservableDictionary<std::string, int32_t> PaidInventory;  // the paid part of Inventory
  SafeObservableDictionary<std::string, int32_t> ChestTypeOpenCounts;
  Observable<int32_t> ChestSeed;
  ObservableList<base::OptText> GrantedChests;
  ObservableList<base::OptText> PurchaseHistory;

  // Goals
  Observable<base::OptText> CompletedQuest;
  Observable<int32_t> QuestProgress;
  ObservableDictionary<std::string, int32_t> ProjectScheduleProgress;
  ObservableDictionary<std::string, base::OptText> ProjectChoiceNext;
  base::OrderedMap<std::string, base::OffsetDate> NewProjects;
  Observable<base::OffsetDate> DailyTaskStartTime;
  std::vector<std::shared_ptr<DailyTaskData>> DailyTasks;
  Observable<bool> DailyTasksRewardCollected;
  SafeObservableDictionary<std::string, int32_t> DynamicQuestInventory;
  Observable<base::OptText> DynamicQuestId;
  std::vector<base::OptText> CompletedDynamicQuests;
  int32_t DynamicQuestSeed = 0;

  // Minigames and social play
  ObservableDictionary<std::string, std::shared_ptr<MinigameWinnings>> Minigames;
  base::OrderedMap<std::string, base::OffsetDate> LastMinigameTimes;
  SafeObservableDictionary<int32_t, int32_t> Rep, LastSeenRank;  // by contest period
  int32_t ContestAck = 0;
  int32_t VisitWeek = 0, VisitNum = 0;
  base::OrderedMap<int64_t, base::OffsetDate> LastVisitTimes;

  // Bookkeeping
  ObservableDictionary<int64_t, base::OffsetDate> MostRecentTransactionMap;  // by device
  Observable<game::TimestampCheckingMode> TimestampCheckingMode;
  ObservableList<base::OptText> UsedValiditySignatures;
  ObservableList<int64_t> UsedValiditySignatureTimestamps;
  Observable<BlobLoadState> LoadState;
  base::Event<const sdk::BlobDataResult&> HandledFetchResult;

  const IProtoDatabase* ProtoDB() const { return db_; }

  // ---- the stored text ----
  std::string Serialize(PlayerBlobType type = PlayerBlobType::Full) const;
  // Replaces everything. Malformed text throws, or clears the save and logs it, depending on `throwIfBadJson`.
  void Deserialize(const base::OptText& blobAsString, bool throwIfBadJson = true);
  void CopyFrom(const PlayerBlob& source);  // nested records are shared
  // The same on the device and the server while both copies are equal.
  int32_t ComputeChecksum(OperationLog* log = nullptr) const;

  // ---- small changes, for actions ----
  int32_t GetInventoryAmount(std::string_view key) const { return Inventory[key]; }
  int32_t GetPaidInventoryAmount(std::string_view key) const { return PaidInventory.Items().valueOr(key, 0); }
  // How many the player owns in all, with those that stand in the city.
  int32_t GetStorageAmount(std::string_view id) const { return Storage.Items().valueOr(id, 0); }
  void SetInventoryAmount(const std::string& key, int32_t amount);
  // Limited to the item's cap and to 0; an amount already above the cap is kept. Spending also reduces the paid part.
  int32_t AddInventoryAmount(const std::string& key, int32_t amountToAdd, bool isPaid);
  int32_t AddPaidInventoryAmount(const std::string& key, int32_t amountToAdd);
  static base::OptText GetHardCostCurrencyName(const IProtoDatabase& db);
  int32_t GetHardCostCurrency(const IProtoDatabase& db) const;
  int32_t GetFlag(std::string_view flag) const { return Flags.Items().valueOr(flag, 0); }
  void SetFlag(const std::string& flag, int32_t value);
  void AddGrantedChestIfNotPresent(const std::string& chestId);
  void SetAppRatingHistory(const std::string& platform, const AppRatingData& appRating);
  // For example "free_credit".
  static std::string GetCurrencyFlow(int32_t paidAmount, int32_t freeAmount, bool isInflow);

  // ---- server storage ----
  bool Changed() const override { return IsDirty; }
  void SetChanged(bool changed) override { IsDirty = changed; }
  std::optional<sdk::Cas> Cas() const override { return cas_; }
  void SetCas(std::optional<sdk::Cas> cas) override { cas_ = cas; }
  bool ShouldFetch(ClientServerType side, const PlayerBlob* primary) const override;
  // Malformed text changes nothing and leaves the save "not loaded"; a cleared save would be written back.
  void HandleFetchResult(const sdk::BlobDataResult& result) override;
  base::Task<sdk::CasResult> WriteToStorage(sdk::BlobId blobId, sdk::IStorageService& service) override;

 private:
  void read(const base::Value& json);

  const IProtoDatabase* db_;
  std::shared_ptr<const IPatcher> patcher_;
  std::optional<sdk::Cas> cas_;
};

}  // namespace game

template <>
struct base::Names<game::BlobLoadState> {
  using enum game::BlobLoadState;
  static constexpr EnumName list[] = {{"NotLoaded", NotLoaded},
                                      {"LoadedExisting", LoadedExisting},
                                      {"CreatedNew", CreatedNew},
                                      {"Corrupted", Corrupted}};
};
template <>
struct base::Names<game::TimestampCheckingMode> {
  using enum game::TimestampCheckingMode;
  static constexpr EnumName list[] = {
      {"EnableAll", EnableAll},
      {"DisableUpdateMRT", DisableUpdateMRT},
      {"DisableEarliestPossibleTimeCheck", DisableEarliestPossibleTimeCheck},
      {"DisableAfterGraceWindowCheck", DisableAfterGraceWindowCheck},
      {"DisableNotAfterMostRecentTimestampCheck", DisableNotAfterMostRecentTimestampCheck},
      {"DisableAll", DisableAll}};
};
