// Who lives in the current city, and the city's score, to which its buildings and the player's citizens add.
#pragma once

#include "game/city/board/board_tiles.h"
#include "game/city/board/city_session.h"
#include "game/data/observable/observable_list.h"
#include "game/data/save/player_records.h"

namespace game {

class BoardResidents {
 public:
  BoardResidents(const CitySession& session, const CurrentCity& current, BoardTiles& tiles);

  Observable<int32_t> CityScore, cityScoreCitizensTotal, Population;
  Observable<int32_t> HappinessTotal;  // for external callers
  ObservableList<std::shared_ptr<CitizenData>> Citizens;
  ObservableList<std::shared_ptr<CitizenActionData>> CitizenActions;
  void RecalculatePopulation();
  base::Event<> MilestoneReached;  // enough people live here now for the next reward

 protected:
  void follow();
  void unfollow() { saveSubscriptions_.end(); }

 private:
  void scoreChanged() { CityScore.SetValue(tiles_.cityScoreBuildingTotal.Value() + cityScoreCitizensTotal.Value()); }
  int32_t scoreOf(const CitizenData& citizen) const;
  void trackScore(const std::string& phylum, const std::string& buildingClass, int32_t change) const;
  void onCitizensChanged(const ObservableList<std::shared_ptr<CitizenData>>::ModifiedEventArgs& change);

  const CitySession& session_;
  const CurrentCity& current_;
  const BoardTiles& tiles_;
  base::Subscriptions tileSubscriptions_, saveSubscriptions_;
};

}  // namespace game
