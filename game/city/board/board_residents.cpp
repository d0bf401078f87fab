#include "game/city/board/board_residents.h"

#include <algorithm>

#include "game/data/records/agents.h"
#include "game/data/records/city.h"
#include "game/data/save/player_blob.h"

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
      return copy.RemoveAt(change.Index);
    case ListModification::Clear:
      return copy.Clear();
  }
}

}  // namespace

BoardResidents::BoardResidents(const IProtoDatabase& db, const PlayerBlob& localBlob, const BoardTiles& tiles)
    : db_(db), localBlob_(localBlob), tiles_(tiles) {
  tiles.cityScoreBuildingTotal.Changed.add(base::handler<&BoardResidents::scoreChanged>(this));
  cityScoreCitizensTotal.Changed.add(base::handler<&BoardResidents::scoreChanged>(this));
}

void BoardResidents::follow(std::shared_ptr<const PlayerBlob> blob) {
  blob_ = std::move(blob);
  Population.SetValue(tiles_.People());  // not new people, so no goal is reached by this
  Citizens.Clear();
  for (const auto& citizen : blob_->Citizens) Citizens.Add(citizen);
  int32_t score = 0;
  for (const auto& citizen : Citizens) score += scoreOf(*citizen);
  cityScoreCitizensTotal.SetValue(score);
  following_ += blob_->Citizens.CollectionModified.on([this](const auto& change) { onCitizensChanged(change); });
  CitizenActions.Clear();
  for (const auto& action : blob_->CitizenActions) CitizenActions.Add(action);
  following_ +=
      blob_->CitizenActions.CollectionModified.on([this](const auto& change) { applyChange(CitizenActions, change); });
}

int32_t BoardResidents::scoreOf(const CitizenData& citizen) const {
  const auto* kind = db_.GetDataByTypeAndId<ProtoCitizen>(citizen.Id.value_or(""));
  const auto* rarity = kind ? db_.GetDataByTypeAndId<ProtoCitizenRarity>(kind->RarityId) : nullptr;
  const auto level = static_cast<size_t>(citizen.Level);  // another player's save may hold any value
  return rarity && level < rarity->CityScore.size() ? rarity->CityScore[level] : 0;
}

void BoardResidents::onCitizensChanged(const ObservableList<std::shared_ptr<CitizenData>>::ModifiedEventArgs& change) {
  // `WanderCitizen` moves a citizen to the end of the list: it adds them there before it removes them from their old
  // place. That changes no score.
  const auto places = std::ranges::count(Citizens.Items(), change.SingleItem);
  const bool onlyChangesPlace = change.Modification == ListModification::Add      ? places == 1
                                : change.Modification == ListModification::Remove ? places == 2
                                                                                  : false;
  if (onlyChangesPlace) return applyChange(Citizens, change);

  int32_t score = 0;
  switch (change.Modification) {
    case ListModification::Set:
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
      cityScoreCitizensTotal.SetValue(0);
      break;
  }
  applyChange(Citizens, change);
  cityScoreCitizensTotal.SetValue(cityScoreCitizensTotal.Value() + score);
  reportScore("citizens", "", score);
}

void BoardResidents::RecalculatePopulation() {
  if (!blob_) return;
  const int32_t before = Population.Value();
  const int32_t population = tiles_.People();
  Population.SetValue(population);

  const auto* milestones = db_.GetDataByTypeAndId<ProtoPopulationMilestones>("city1_population");
  if (!milestones) return;
  const auto next = static_cast<size_t>(localBlob_.PopulationMilestoneIndex.Value()) + 1;
  if (next >= milestones->Milestones.size()) return;
  const int32_t goal = milestones->Milestones[next].Population;
  const bool isVisiting = blob_.get() != &localBlob_;
  if (!isVisiting && before < goal && population >= goal) MilestoneReached.raise();
}

}  // namespace game
