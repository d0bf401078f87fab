/*
 * Keeps copies of the save's citizens and their actions, and derives the city's score and
 * population. The constructor listens to the tiles for the object's whole life, while `follow`
 * listens to one save until `unfollow`. `follow` reads the people already counted by the tiles, so
 * they must have followed the city first. After that, changes to citizens adjust a running score,
 * and changes to the tiles bring a new population and perhaps a milestone.
 */
#include "game/city/board/board_residents.h"

#include <algorithm>

#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/building.h"
#include "game/data/save/player_blob.h"
#include "game/shell/statistics.h"
#include "game/transactions/processor/client_transaction_processor.h"

namespace game {

namespace {

// Applies a change of one list to its copy.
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
      // Removes by index and not by value, as a citizen who is changing place is in the list twice
      // for a moment.
      return copy.RemoveAt(change.Index);
    case ListModification::Clear:
      return copy.Clear();
  }
}

}  // namespace

BoardResidents::BoardResidents(const CitySession& session, const CurrentCity& current, BoardTiles& tiles)
    : session_(session), current_(current), tiles_(tiles) {
  tiles.cityScoreBuildingTotal.Changed.add(base::handler<&BoardResidents::scoreChanged>(this));
  cityScoreCitizensTotal.Changed.add(base::handler<&BoardResidents::scoreChanged>(this));
  // `BoardTiles` does not raise this while it loads a city, so only real changes reach the
  // statistics, not the buildings that were already there.
  tileSubscriptions_ += tiles.BuildingScored.on([this](const ProtoBuilding& building, int32_t change) {
    trackScore(building.GetZoneTrackingName(), building.id, change);
  });
  tileSubscriptions_ += tiles.EconomyChanged.on([this](auto) { RecalculatePopulation(); });
}

void BoardResidents::follow() {
  const PlayerBlob& blob = *current_.Blob();
  Population.SetValue(tiles_.People());  // not new people, so no goal is reached by this
  Citizens.Clear();
  for (const auto& citizen : blob.Citizens) Citizens.Add(citizen);
  int32_t score = 0;
  for (const auto& citizen : Citizens) score += scoreOf(*citizen);
  cityScoreCitizensTotal.SetValue(score);
  saveSubscriptions_ += blob.Citizens.CollectionModified.on([this](const auto& change) { onCitizensChanged(change); });
  CitizenActions.Clear();
  for (const auto& action : blob.CitizenActions) CitizenActions.Add(action);
  saveSubscriptions_ +=
      blob.CitizenActions.CollectionModified.on([this](const auto& change) { applyChange(CitizenActions, change); });
}

// Sends the change together with the total. Both callers rely on the total being updated first, so
// that `CityScore` already includes the change.
void BoardResidents::trackScore(const std::string& phylum, const std::string& buildingClass, int32_t change) const {
  if (session_.Processor->IsRerunningActions()) return;  // a repeated action was counted when it first ran
  TrackCount({.counter = "game_action",
              .kingdom = "city_score",
              .phylum = phylum,
              .class_ = buildingClass,
              .family = "",
              .genus = std::to_string(CityScore.Value()),
              .value = change});
}

int32_t BoardResidents::scoreOf(const CitizenData& citizen) const {
  return DailyTaskHelper::CitizenScore(session_.ProtoDB, citizen);
}

void BoardResidents::onCitizensChanged(const ObservableList<std::shared_ptr<CitizenData>>::ModifiedEventArgs& change) {
  // `WanderCitizen` moves a citizen to the end of the list: it adds them there before it removes them from their old
  // place. That changes no score.
  const auto places = std::ranges::count(Citizens.Items(), change.SingleItem);
  // The copy is examined before the change is applied. With A, B, C in it, adding A finds one
  // place and gives A, B, C, A; removing the old A then finds two. A new citizen is found in no
  // place when added, and an ordinary one in a single place when removed, so both are scored.
  const bool onlyChangesPlace = change.Modification == ListModification::Add      ? places == 1
                                : change.Modification == ListModification::Remove ? places == 2
                                                                                  : false;
  if (onlyChangesPlace) return applyChange(Citizens, change);

  int32_t score = 0;
  switch (change.Modification) {
    case ListModification::Set:
      // Only the difference counts: a citizen who goes from 10 to 15 adds 5.
      score = scoreOf(*change.SingleItem) - scoreOf(*change.OldItem);
      break;
    case ListModification::Add:
    case ListModification::Insert:
      score = scoreOf(*change.SingleItem);
      break;
    case ListModification::Remove:
      score = -scoreOf(*change.SingleItem);
      break;
    case ListModification::AddRange:
      for (const auto& citizen : change.MultipleItems) score += scoreOf(*citizen);
      break;
    case ListModification::Clear:
      // `score` stays 0 here, so the sum below leaves the total at 0.
      cityScoreCitizensTotal.SetValue(0);
      break;
  }
  // The list changes before the total, so whoever hears of the new score finds the matching
  // citizens.
  applyChange(Citizens, change);
  cityScoreCitizensTotal.SetValue(cityScoreCitizensTotal.Value() + score);
  trackScore("citizens", "", score);
}

void BoardResidents::RecalculatePopulation() {
  if (!current_.City()) return;
  // Must be read before the new value is set, as the milestone test compares the two.
  const int32_t before = Population.Value();
  const int32_t population = tiles_.People();
  Population.SetValue(population);

  const auto* milestones = session_.ProtoDB.GetDataByTypeAndId<ProtoPopulationMilestones>("city1_population");
  const auto* next = milestones ? milestones->After(session_.LocalBlob.PopulationMilestoneIndex.Value()) : nullptr;
  // Raised only when the number crosses the threshold. With a threshold of 100, going from 95 to
  // 105 raises it, and going on to 110 does not. Someone else's city never raises it.
  if (next && !current_.IsVisiting() && before < next->Population && population >= next->Population)
    MilestoneReached.raise();
}

}  // namespace game
