// The current city: the player's own, or one that they visit. It follows one city of one save and holds what the rest
// of the game asks about it; it changes the save only through actions.
//
// binding.cpp switches it to a city, people.cpp counts citizens and population, offline.cpp adds what was earned and
// left while the player was away, placement.cpp finds places for buildings.
#pragma once

#include "base/tasks/life.h"
#include "game/city/board/board_tiles.h"
#include "game/city/board/board_wallet.h"
#include "game/city/board/city_session.h"
#include "game/city/board/gameboard_random.h"
#include "game/data/progress/buff_helper.h"

namespace game {

// A statistics event for a player's action, with its categories.
struct GameCount {
  std::string Counter, Kingdom, Phylum, Class, Family, Genus;
  int32_t Value = 0;
};

class GameboardModel : public BoardTiles, public BoardWallet {
 public:
  static constexpr base::TimeSpan OfflineCollectMinimumDuration{5 * base::TimeSpan::kMinute};

  explicit GameboardModel(const CitySession& session);  // must outlive this

  // ---- the current city ----
  base::Task<> Start();  // loads the local player's city, or founds it; throws if that fails
  base::Task<> Init(std::shared_ptr<PlayerBlob> blob, const std::string& cityId, bool wasVisiting, bool initialLoad);
  void Visit(sdk::Pid hostPlayerId, std::shared_ptr<PlayerBlob> hostBlob, const std::string& cityId,
             std::shared_ptr<CityData> city);
  void EndVisit();
  bool IsVisiting() const { return visiting_; }
  sdk::Pid VisitHost() const { return visitHost_; }
  const std::shared_ptr<PlayerBlob>& Blob() const { return blob_; }
  const std::shared_ptr<CityData>& City() const { return city_; }
  Observable<std::string> CityId;
  std::string CityProtoDataId;
  game::CityDimensions CityDimensions{0, 0};
  base::Event<> Bound;                   // for the city's systems: another city was bound and is not shown yet
  base::Event<> OnGameboardInitialized;  // for everything else, after `Bound`
  base::Event<const std::string&> SubdivisionUnlocked;
  base::Event<> CheckForNewContestRank;

  // ---- for screens, sounds and statistics ----
  // Host, city, and a minigame to play there.
  base::Event<sdk::Pid, const std::string&, const std::string&> UnfinishedVisitFound;
  base::Event<> ContestResultsDue, ScoreReported;        // the latter: friends may see the score
  base::Event<const std::string&> OfflineEarningsFound;  // city id; nothing is banked yet
  base::Event<> SocialFeaturesStart;                     // after the offline earnings, if social features are on
  base::Event<float, float> LookAtRequested;             // position to show to the player
  base::Event<const GameCount&> CountRequested;
  base::Event<> MilestoneReached;  // enough people live here now for the next reward

  // Random numbers by tile, the same on each run; without an argument, for buildings that are not on the board.
  GameboardRandom GetRNG(int32_t tile) const;
  GameboardRandom GetRNG(const TileData& building) const;  // by building, independent of its place
  static GameboardRandom GetRNG();

  // ---- residents ----
  Observable<int32_t> CityScore, cityScoreCitizensTotal, Population;
  Observable<int32_t> HappinessTotal;  // for external callers
  ObservableList<std::shared_ptr<CitizenData>> Citizens;
  ObservableList<std::shared_ptr<CitizenActionData>> CitizenActions;
  ObservableDictionary<int32_t, TileVisits> VisitData;
  Observable<base::OptText> DynamicQuestId;
  void RecalculatePopulation();

  // ---- earnings and visits while away ----
  base::Event<> Banking;   // raised before a banking, so that pending earnings can be added first
  void BankGoldOffline();  // called at each binding and when the game returns to the foreground
  base::Task<> CollectBankAction(std::string cityId, base::OffsetDate timestamp);
  // True while the player is asked to collect the offline earnings. Until then nothing else may be banked: each banking
  // would restart the time for which the bank still owes them.
  bool AreOfflineEarningsWaiting() const { return areOfflineEarningsWaiting_; }
  void EndOfflineWait() { areOfflineEarningsWaiting_ = false; }  // call if the question is dropped
  base::Event<const base::OrderedMap<std::string, int32_t>&> OfflineEarningsBanked;

  // ---- unlocked features ----
  std::string WithheldItem;  // no building gives this item for now, as a quest wants it so; empty: none
  bool AreCarsEnabled() const { return flag("cars") > 0; }
  bool AreJobsEnabled() const { return flag("work") > 0; }
  bool AreComplaintsEnabled() const;
  bool AreCarTapsEnabled() const { return valueWithBuffs(BuffType::CAR_TAPS) > 0; }
  bool AreCarEPTapsEnabled() const { return valueWithBuffs(BuffType::CAR_EP) > 0; }
  bool AreCarTaxisEnabled() const { return valueWithBuffs(BuffType::CAR_POPULATION) > 0; }
  bool IsAutoCollectEnabled(std::string_view currencyId) const;
  bool IsSocialEnabled() const { return SocialEnabled; }
  bool SocialEnabled = false;                 // social features; off in this game
  int32_t GetZoneLimit(ZoneType type) const;  // -1: no limit
  int32_t MergeCap() const { return valueWithBuffs(BuffType::MERGE_CAP); }

  // ---- places ----
  std::function<bool(int32_t tile)> IsUnlocked;                     // whether land may be built on; empty: all of it
  std::function<void(TileCoordinates, std::string data)> SendLike;  // sends a like to the city's owner; empty in the
                                                                    // player's own city
  bool ShortLikeCooldown = false;                                   // likes wait a minute instead of an hour
  std::function<int32_t(int32_t tile)> ActiveCars;                  // cars of a building on the road; empty: none
  base::Event<TileCoordinates> OutingWanted;                        // start an outing from here, as after a tap
  // Building ids by tile that the view offers but that are not built yet; empty: none.
  std::function<base::OrderedMap<int32_t, std::string>()> GhostTileList;
  void TriggerOutings();
  void TryTriggerOuting(TileCoordinates tile);
  std::optional<TileCoordinates> TryFindBuilding(std::string_view id) const;
  std::optional<TileCoordinates> TryFindBuildingByZoneType(int32_t zoneBits) const;
  // The place beside a road that is nearest to the focus.
  std::optional<TileCoordinates> FindOpenPlacementForBuilding(const ProtoBuilding& building, float focusX,
                                                              float focusY) const;
  // The same; if the city is full, the player's own land nearest to the focus.
  TileCoordinates PlaceToOffer(const ProtoBuilding& building, float focusX, float focusY) const;
  void ConstrainTapCoord(float& x, float& z) const;  // moves a position into the city

 private:
  void bind(std::shared_ptr<PlayerBlob> blob, const std::string& cityId, std::shared_ptr<CityData> city,
            bool wasVisiting, bool initialLoad);
  void unbind();
  void subscribe();
  void afterBinding(bool wasVisiting, bool initialLoad);
  base::Task<> createCity(std::string cityId, bool initialLoad);
  std::shared_ptr<PlayerBlob> localBlob() const;

  void reportScore(std::string phylum, std::string buildingClass, int32_t change) override;
  void scoreChanged() { CityScore.SetValue(cityScoreBuildingTotal.Value() + cityScoreCitizensTotal.Value()); }
  int32_t scoreOf(const CitizenData& citizen) const;
  void onCitizensChanged(const ObservableList<std::shared_ptr<CitizenData>>::ModifiedEventArgs& change);

  base::Task<> bankGoldOffline(std::string cityId);
  base::Task<> bankThenStartSocialFeatures(std::string cityId);
  base::Task<> consumeVisitActions(std::string cityId);

  int32_t flag(std::string_view name) const { return blob_ ? blob_->Flags.Items().valueOr(name, 0) : 0; }
  int32_t valueWithBuffs(BuffType type, BuffHelper::Zone zone = {}) const {
    return blob_ ? BuffHelper::Apply(protoDB_, *blob_, type, 0, zone) : 0;
  }
  std::optional<TileCoordinates> openArea(TileCoordinates corner, TileCoordinates fromRoad, int32_t sizeX,
                                          int32_t sizeY) const;

  const IProtoDatabase& protoDB_;
  const CitySession& session_;
  std::shared_ptr<PlayerBlob> blob_;
  std::shared_ptr<CityData> city_;
  bool visiting_ = false, areOfflineEarningsWaiting_ = false;
  sdk::Pid visitHost_;
  std::vector<int32_t> randomData_;
  base::Subscriptions playerEvents_, cityEvents_;
  base::Life life_;
};

// Applies a change of one list to its copy.
template <class T>
void ApplyChange(ObservableList<T>& copy, const typename ObservableList<T>::ModifiedEventArgs& change) {
  switch (change.Modification) {
    case ListModification::Set:
      return copy.Set(change.Index, change.SingleItem);
    case ListModification::Add:
      return copy.Add(change.SingleItem);
    case ListModification::AddRange:
      return copy.AddRange(change.MultipleItems);
    case ListModification::Insert:
      return copy.Insert(change.Index, change.SingleItem);
    case ListModification::Remove:
      return copy.RemoveAt(change.Index);
    case ListModification::Clear:
      return copy.Clear();
  }
}

}  // namespace game
