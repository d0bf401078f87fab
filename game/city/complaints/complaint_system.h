// Buildings with a reason to complain. As long as there are any, one of them complains every now and then.
//
// Reasons: the residents are unhappy, all targets are full, there is no target, or no road leads to the building.
#pragma once

#include <map>

#include "game/city/rates/city_sim_fast.h"

namespace game {

class ComplaintSystem {
 public:
  virtual ~ComplaintSystem() { complainRoutine_.stop(); }
  base::Event<int32_t> SpawnComplaint;  // tile of the building that complains
  base::Event<int32_t> CloseComplaint;  // the reason is gone
  bool IsComplaining(int32_t tileIndex) const { return complainingBuildings_.contains(tileIndex); }
  size_t Count() const { return complainingBuildings_.size(); }

 protected:
  enum class First : uint8_t { AtOnce, AfterPause };  // when the first building complains
  ComplaintSystem(const CitySession& session, BoardTiles& board, First first);
  void add(int32_t tileIndex, float carsSent = 0);
  void remove(int32_t tileIndex);
  void clear();

  const CitySession& session_;
  std::map<int32_t, float> complainingBuildings_;  // tile → hourly cars at the time of the complaint
  base::Subscriptions subscriptions_;

 private:
  engine::Routine complainRepeatedly();
  void startOrStop();
  const First first_;
  bool isRunning_ = false;
  engine::RoutineRef complainRoutine_;
};

class ComplaintSystemHappiness final : public ComplaintSystem {
 public:
  ComplaintSystemHappiness(const CitySession& session, GameboardModel& board, HappinessSystem& happiness);
  void HandleTileChanged(int32_t tileIndex);  // checks the happiness of a new building

 private:
  void handleHappinessChanged(int32_t tileIndex, int32_t happiness);
  const BoardTiles& board_;
  const HappinessSystem& happiness_;
};

// Complaints of buildings that send cars: all targets full, or none reachable. They end once the building sends fewer
// cars than when it complained, as these may find a place. If they don't, the next car complains again.
class ComplaintSystemCars final : public ComplaintSystem {
 public:
  ComplaintSystemCars(const CitySession& session, BoardTiles& board, CitySimFast& rates, base::Event<int32_t>& trouble);

 private:
  void updateFromRates();
  const CitySimFast& rates_;
};

// True if no road touches the building at this tile, though it needs one. The second form is for a building that is not
// there yet.
bool IsCutOff(const IProtoDatabase& db, const BoardTiles& board, TileCoordinates tile);
bool IsCutOff(const BoardTiles& board, const ProtoBuilding& building, TileCoordinates tile, int32_t rotation);

// True if the roads beside the building do not lead to the town.
bool IsOnSeparateStreet(const IProtoDatabase& db, const BoardTiles& board, TileCoordinates tile);

// Complaints of cut-off landmarks, which send no cars that could find out.
class ComplaintSystemCutOff final : public ComplaintSystem {
 public:
  ComplaintSystemCutOff(const CitySession& session, BoardTiles& board, CitySimFast& rates);

 private:
  void checkLandmarks();
  const BoardTiles& board_;
};

}  // namespace game
