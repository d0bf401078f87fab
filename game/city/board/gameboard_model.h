// The city on show: the player's own, or one that he visits. It follows one city of one save and keeps at hand what the
// rest of the game asks about it; it changes the save only through actions.
//
// binding.cpp points it at a city, people.cpp counts citizens and population, offline.cpp brings what was earned and
// left while the player was away, placement.cpp finds places for buildings.
#pragma once

#include "base/tasks/life.h"
#include "game/city/board/board_tiles.h"
#include "game/city/board/board_wallet.h"
#include "game/city/board/city_session.h"
#include "game/city/board/gameboard_random.h"
#include "game/data/progress/buff_helper.h"

namespace game {

// A step of the player that the statistics count, with what it belongs to.
struct GameCount {
  std::string Counter, Kingdom, Phylum, Class, Family, Genus;
  int32_t Value = 0;
};

class GameboardModel : public BoardTiles, public BoardWallet {
 public:
  static constexpr base::TimeSpan OfflineCollectMinimumDuration{5 * base::TimeSpan::kMinute};

  explicit GameboardModel(const CitySession& session);  // which outlives it

  // ---- which city ----
  base::Task<> Start();  // the local player's own; ends when it stands, or with what kept it from being founded
  base::Task<> Init(std::shared_ptr<PlayerBlob> blob, const std::string& cityId, bool wasVisiting, bool initialLoad);
  void Visit(sdk::Pid hostPlayerId, std::shared_ptr<PlayerBlob> hostBlob, const std::string& cityId,
             std::shared_ptr<CityData> city);
  void EndVisit();
  bool visiting() const { return visiting_; }
  sdk::Pid visitHost() const { return visitHost_; }
  const std::shared_ptr<PlayerBlob>& Blob() const { return blob_; }
  const std::shared_ptr<CityData>& City() const { return city_; }
  Observable<std::string> CityId;
  std::string CityProtoDataId;
  game::CityDimensions CityDimensions{0, 0};
  base::Event<> Bound;                   // for the systems: another city, which nobody has seen yet
  base::Event<> OnGameboardInitialized;  // for all others
  base::Event<const std::string&> SubdivisionUnlocked;
  base::Event<> CheckForNewContestRank;

  // ---- what screens, sounds and statistics should know ----
  base::Event<sdk::Pid, const std::string&, const std::string&> VisitFound;  // host, city and the game to play there
  base::Event<> ContestResultsDue, ScoreReported;                            // the latter: friends may see it
  base::Event<const std::string&> OfflineEarningsFound;                      // in this city; nothing is banked yet
  base::Event<> SocialLifeBegins;                                            // after them, where people play together
  base::Event<float, float> LookAtAsked;                                     // a place that the player should see
  base::Event<const GameCount&> Counted;

  // The same for every tile on each run, and for buildings that stand nowhere.
  GameboardRandom GetRNG(int32_t tile) const;
  GameboardRandom GetRNG(const TileData& building) const;  // wherever it stands
  static GameboardRandom GetRNG();

  // ---- who lives here ----
  Observable<int32_t> CityScore, cityScoreCitizensTotal, Population, HappinessTotal;
  ObservableList<std::shared_ptr<CitizenData>> Citizens;
  ObservableList<std::shared_ptr<CitizenActionData>> CitizenActions;
  ObservableDictionary<int32_t, TileVisits> VisitData;
  Observable<base::OptText> DynamicQuestId;
  void RecalculatePopulation();

  // ---- what was earned and left meanwhile ----
  base::Event<> Banking;   // what has been earned so far must be told before the bank pays
  void BankGoldOffline();  // at each binding, and when the game comes back to the front
  base::Task<> CollectBankAction(std::string cityId, base::OffsetDate timestamp);
  // The player is being asked to collect them. Until he has, nothing else may be banked: each banking begins the time
  // anew for which the bank still owes him.
  bool OfflineEarningsWait() const { return offlineEarningsWait_; }
  void EndOfflineWait() { offlineEarningsWait_ = false; }  // nobody will ask him any more
  base::Event<const base::OrderedMap<std::string, int32_t>&> OfflineEarningsBanked;

  // ---- what the player may do ----
  bool AreCarsEnabled() const { return flag("cars") > 0; }
  bool AreJobsEnabled() const { return flag("work") > 0; }
  bool AreComplaintsEnabled() const;
  bool AreCarTapsEnabled() const { return buffed(BuffType::CAR_TAPS) > 0; }
  bool AreCarEPTapsEnabled() const { return buffed(BuffType::CAR_EP) > 0; }
  bool AreCarTaxisEnabled() const { return buffed(BuffType::CAR_POPULATION) > 0; }
  bool IsAutoCollectEnabled(std::string_view currencyId) const;
  bool IsSocialEnabled() const { return SocialEnabled; }
  bool SocialEnabled = false;                 // playing together; this game does without
  int32_t GetZoneLimit(ZoneType type) const;  // -1: none
  int32_t MergeCap() const { return buffed(BuffType::MERGE_CAP); }

  // ---- places ----
  std::function<bool(int32_t tile)> IsUnlocked;                     // asked for land to build on; none: all of it
  std::function<void(TileCoordinates, std::string data)> SendLike;  // to its owner; none: it is the player's own city
  bool ShortLikeCooldown = false;                                   // the next smile waits a minute, not an hour
  std::function<int32_t(int32_t tile)> ActiveCars;                  // of a building; none: no car drives
  base::Event<TileCoordinates> OutingWanted;                        // from here, as if the player had tapped it
  // Buildings that the view offers but that do not stand yet, by tile; none: it offers none.
  std::function<base::OrderedMap<int32_t, std::string>()> GhostTileList;
  void TriggerOutings();
  void TryTriggerOuting(TileCoordinates tile);
  std::optional<TileCoordinates> TryFindBuilding(std::string_view id) const;
  std::optional<TileCoordinates> TryFindBuildingByZoneType(int32_t zoneBits) const;
  // Beside a road, as near to the focus as there is one.
  std::optional<TileCoordinates> FindOpenPlacementForBuilding(const ProtoBuilding& building, float focusX,
                                                              float focusY) const;
  // The same; where the city is full, the player's own ground that is nearest to the focus.
  TileCoordinates PlaceToOffer(const ProtoBuilding& building, float focusX, float focusY) const;
  void ConstrainTapCoord(float& x, float& z) const;  // into the city

 private:
  void bind(std::shared_ptr<PlayerBlob> blob, const std::string& cityId, std::shared_ptr<CityData> city,
            bool wasVisiting, bool initialLoad);
  void unbind();
  void subscribe();
  void welcome(bool wasVisiting, bool initialLoad);
  base::Task<> createCity(std::string cityId, bool initialLoad);
  std::shared_ptr<PlayerBlob> localBlob() const;

  void tellScore(std::string phylum, std::string buildingClass, int32_t change) override;
  void scoreChanged() { CityScore.SetValue(cityScoreBuildingTotal.Value() + cityScoreCitizensTotal.Value()); }
  int32_t scoreOf(const CitizenData& citizen) const;
  void onCitizensChanged(const ObservableList<std::shared_ptr<CitizenData>>::ModifiedEventArgs& change);

  base::Task<> bankGoldOffline(std::string cityId);
  base::Task<> comeBack(std::string cityId);
  base::Task<> consumeVisitActions(std::string cityId);

  int32_t flag(std::string_view name) const { return blob_ ? blob_->Flags.Items().valueOr(name, 0) : 0; }
  int32_t buffed(BuffType type, BuffHelper::Zone zone = {}) const {
    return blob_ ? BuffHelper::Apply(protoDB_, *blob_, type, 0, zone) : 0;
  }
  std::optional<TileCoordinates> openArea(TileCoordinates corner, TileCoordinates fromRoad, int32_t sizeX,
                                          int32_t sizeY) const;

  const IProtoDatabase& protoDB_;
  const CitySession& session_;
  std::shared_ptr<PlayerBlob> blob_;
  std::shared_ptr<CityData> city_;
  bool visiting_ = false, offlineEarningsWait_ = false;
  sdk::Pid visitHost_;
  std::vector<int32_t> randomData_;
  base::Subscriptions ofPlayer_, ofCity_;
  base::Life life_;
};

// Applies the change of one list to another that holds the same.
template <class T>
void applyChange(ObservableList<T>& copy, const typename ObservableList<T>::ModifiedEventArgs& change) {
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
