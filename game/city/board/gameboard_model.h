// The current city: the player's own, or one that they visit. What the rest of the game asks about it is in the base
// classes, each with a header of its own. This class switches all of them from one city to another, and banks what the
// city has earned while the player was away (offline.cpp). It changes the save only through actions.
#pragma once

#include "base/tasks/life.h"
#include "game/city/board/board_residents.h"
#include "game/city/board/board_tiles.h"
#include "game/city/board/board_wallet.h"
#include "game/city/board/building_places.h"
#include "game/city/board/city_session.h"
#include "game/city/board/gameboard_random.h"
#include "game/city/board/unlocked_features.h"

namespace game {

// A statistics event for a player's action, with its categories.
struct GameCount {
  std::string Counter, Kingdom, Phylum, Class, Family, Genus;
  int32_t Value = 0;
};

class GameboardModel : public BoardTiles,
                       public BoardResidents,
                       public BoardWallet,
                       public BuildingPlaces,
                       public UnlockedFeatures {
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
  void ConstrainTapCoord(float& x, float& z) const;  // moves a position into the city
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

  // Random numbers by tile, the same on each run; without an argument, for buildings that are not on the board.
  GameboardRandom GetRNG(int32_t tile) const;
  GameboardRandom GetRNG(const TileData& building) const;  // by building, independent of its place
  static GameboardRandom GetRNG();

  // ---- copied from the save, for screens ----
  ObservableDictionary<int32_t, TileVisits> VisitData;
  Observable<base::OptText> DynamicQuestId;

  // ---- earnings and visits while away ----
  base::Event<> Banking;   // raised before a banking, so that pending earnings can be added first
  void BankGoldOffline();  // called at each binding and when the game returns to the foreground
  base::Task<> CollectBankAction(std::string cityId, base::OffsetDate timestamp);
  // True while the player is asked to collect the offline earnings. Until then nothing else may be banked: each banking
  // would restart the time for which the bank still owes them.
  bool AreOfflineEarningsWaiting() const { return areOfflineEarningsWaiting_; }
  void EndOfflineWait() { areOfflineEarningsWaiting_ = false; }  // call if the question is dropped
  base::Event<const base::OrderedMap<std::string, int32_t>&> OfflineEarningsBanked;

  // ---- for the systems that work with the board ----
  std::function<int32_t(int32_t tile)> ActiveCars;  // cars of a building on the road; empty: none
  base::Event<TileCoordinates> OutingWanted;        // start an outing from here, as after a tap
  void TriggerOutings();
  void TryTriggerOuting(TileCoordinates tile);
  // Building ids by tile that the view offers but that are not built yet; empty: none.
  std::function<base::OrderedMap<int32_t, std::string>()> GhostTileList;
  // Sends a like to the city's owner; empty in the player's own city.
  std::function<void(TileCoordinates, std::string data)> SendLike;
  bool ShortLikeCooldown = false;  // likes wait a minute instead of an hour

 private:
  struct Arrival {
    bool wasVisiting = false, initialLoad = false;
  };
  void bind(std::shared_ptr<PlayerBlob> blob, const std::string& cityId, std::shared_ptr<CityData> city,
            Arrival arrival);
  void unbind();
  void subscribe();
  void afterBinding(Arrival arrival);
  base::Task<> createCity(std::string cityId, bool initialLoad);
  std::shared_ptr<PlayerBlob> localBlob() const;

  // Called by both base classes that count the score: of buildings, and of citizens.
  void reportScore(std::string phylum, std::string buildingClass, int32_t change) override;

  base::Task<> bankGoldOffline(std::string cityId);
  base::Task<> bankThenStartSocialFeatures(std::string cityId);
  base::Task<> consumeVisitActions(std::string cityId);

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

}  // namespace game
