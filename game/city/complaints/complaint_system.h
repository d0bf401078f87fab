// Buildings that have something to complain about. While there are any, one of them is heard every now and then.
//
// Four kinds of trouble: nobody is happy there, all places to go are full, there is no place to go, or no road on which
// guests would bring what they leave.
#pragma once

#include <map>

#include "game/city/agents/city_sim.h"

namespace game {

class ComplaintSystem {
 public:
  virtual ~ComplaintSystem() { loop_.stop(); }
  base::Event<int32_t> SpawnComplaint;  // this tile is heard
  base::Event<int32_t> CloseComplaint;  // all is well there
  bool IsSad(int32_t tile) const { return sadHouses_.contains(tile); }
  size_t Count() const { return sadHouses_.size(); }

 protected:
  ComplaintSystem(const CitySession& session, bool waitsFirst) : session_(session), waitsFirst_(waitsFirst) {}
  void add(int32_t tile, float carsSent = 0);
  void remove(int32_t tile);
  void clear();

  const CitySession& session_;
  std::map<int32_t, float> sadHouses_;  // with the cars that they sent an hour then
  base::Subscriptions following_;

 private:
  engine::Routine loop();
  void tryStart();
  const bool waitsFirst_;
  bool running_ = false;
  engine::RoutineRef loop_;
};

class ComplaintSystemHappiness final : public ComplaintSystem {
 public:
  ComplaintSystemHappiness(const CitySession& session, GameboardModel& board, HappinessSystem& happiness);
  void HandleTileChanged(int32_t tile);  // who lives there now speaks for himself

 private:
  void handleHappinessChanged(int32_t tile, int32_t happiness);
  const GameboardModel& board_;
  const HappinessSystem& happiness_;
};

// Of those who send cars: crowded out, or isolated. They are content again once they send fewer.
class ComplaintSystemCars final : public ComplaintSystem {
 public:
  ComplaintSystemCars(const CitySession& session, GameboardModel& board, CitySimFast& rates,
                      base::Event<int32_t>& trouble);

 private:
  void handleRefreshed();
  const CitySimFast& rates_;
};

// No road leads to any part of the building there, and it lives by those who come or go.
bool IsCutOff(const IProtoDatabase& db, const GameboardModel& board, TileCoordinates tile);

// Landmarks: no car sets out from there whose driver would tell.
class ComplaintSystemCutOff final : public ComplaintSystem {
 public:
  ComplaintSystemCutOff(const CitySession& session, GameboardModel& board, CitySimFast& rates);

 private:
  void look();
  const GameboardModel& board_;
};

}  // namespace game
