// The current city: the player's own, or one that they visit. What the rest of the game asks about it is in the base
// classes, one for each subject, with a header of its own. They are no members, as callers know all of it by this one
// name. This class switches them from one city to another. The board changes the save only through actions.
#pragma once

#include "game/city/board/board_residents.h"
#include "game/city/board/board_tiles.h"
#include "game/city/board/board_wallet.h"
#include "game/city/board/building_places.h"
#include "game/city/board/current_city.h"
#include "game/city/board/offline_progress.h"
#include "game/city/board/unlocked_features.h"

namespace game {

class GameboardModel : public CurrentCity,       // which city, and whose
                       public BoardTiles,        // its buildings and streets
                       public BoardResidents,    // its people and its score
                       public BoardWallet,       // the amounts that the counters show
                       public BuildingPlaces,    // room for new buildings
                       public UnlockedFeatures,  // what the player may do there
                       public OfflineProgress {  // what has happened while the player was away
 public:
  explicit GameboardModel(const CitySession& session);  // must outlive this

  // ---- from one city to another ----
  base::Task<> Start();  // loads the local player's city, or founds it; throws if that fails
  struct Arrival {
    bool wasVisiting = false, initialLoad = false;
    std::optional<sdk::Pid> visitHost = {};
  };
  base::Task<> Init(std::shared_ptr<const PlayerBlob> blob, const std::string& cityId, Arrival arrival);
  void Visit(sdk::Pid hostPlayerId, std::shared_ptr<const PlayerBlob> hostBlob, const std::string& cityId,
             std::shared_ptr<CityData> cityData);
  void EndVisit();
  base::Event<> Bound;                   // for the city's systems: another city was bound and is not shown yet
  base::Event<> OnGameboardInitialized;  // for everything else, after `Bound`

  // ---- raised when the player comes to a city: what to show first ----
  base::Event<float, float> LookAtRequested;  // a position
  // Host, city, and a minigame to play there.
  base::Event<sdk::Pid, const std::string&, const std::string&> UnfinishedVisitFound;
  base::Event<> ContestResultsDue;

  // ---- copied from the save, for screens ----
  ObservableDictionary<int32_t, TileVisits> VisitData;
  Observable<base::OptText> DynamicQuestId;
  base::Event<> CheckForNewContestRank;
  base::Event<> ContestPointsChanged;  // friends may see the score

  // ---- outings: cars that leave at once, as after a tap ----
  void RestartBuilding(TileCoordinates tile) { OutingWanted.raise(tile); }
  base::Event<TileCoordinates> OutingWanted;  // for the simulation, which sends the car
  void TriggerOutings();
  void TryTriggerOuting(TileCoordinates tile);
  std::function<int32_t(int32_t tileIndex)> ActiveCars;  // cars of a building on the road; empty: none

  // Ids of the houses that the city offers to the player, by tile; empty: none.
  std::function<base::OrderedMap<int32_t, std::string>()> GhostTileList;

  // ---- during a visit ----
  // Sends a like to the city's owner; empty in the player's own city.
  std::function<void(TileCoordinates, std::string data)> SendLike;
  bool ShortLikeCooldown = false;  // likes wait a minute instead of an hour

 private:
  void bind(std::shared_ptr<const PlayerBlob> blob, const std::string& cityId, std::shared_ptr<CityData> cityData,
            Arrival arrival);
  void followSave();
  void welcome(Arrival arrival);
  base::Task<> createCity(std::string cityId, bool initialLoad);
  std::shared_ptr<const PlayerBlob> localBlob() const;

  const CitySession& session_;
  base::Subscription citiesSubscription_;
  base::Subscriptions saveSubscriptions_;
  base::Life life_;
};

}  // namespace game
