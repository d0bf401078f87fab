// Who lives in the current city, and the city's score, to which its buildings and the player's citizens add.
#pragma once

#include "game/city/board/board_tiles.h"
#include "game/data/observable/observable_list.h"
#include "game/data/save/player_records.h"

namespace game {

class PlayerBlob;

class BoardResidents {
 public:
  BoardResidents(const IProtoDatabase& db, const PlayerBlob& localBlob, const BoardTiles& tiles);

  Observable<int32_t> CityScore, cityScoreCitizensTotal, Population;
  Observable<int32_t> HappinessTotal;  // for external callers
  ObservableList<std::shared_ptr<CitizenData>> Citizens;
  ObservableList<std::shared_ptr<CitizenActionData>> CitizenActions;
  void RecalculatePopulation();
  base::Event<> MilestoneReached;  // enough people live here now for the next reward

 protected:
  void follow(std::shared_ptr<const PlayerBlob> blob);
  void unfollow() { following_.end(); }
  virtual void reportScore(std::string phylum, std::string buildingClass, int32_t change) = 0;

 private:
  void scoreChanged() { CityScore.SetValue(tiles_.cityScoreBuildingTotal.Value() + cityScoreCitizensTotal.Value()); }
  int32_t scoreOf(const CitizenData& citizen) const;
  void onCitizensChanged(const ObservableList<std::shared_ptr<CitizenData>>::ModifiedEventArgs& change);

  const IProtoDatabase& db_;
  const PlayerBlob& localBlob_;
  const BoardTiles& tiles_;
  std::shared_ptr<const PlayerBlob> blob_;
  base::Subscriptions following_;
};

}  // namespace game
