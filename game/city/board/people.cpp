// The residents, and what they add to the city's score.
#include <algorithm>

#include "game/city/board/gameboard_model.h"
#include "game/data/records/agents.h"
#include "game/transactions/processor/client_transaction_processor.h"

namespace game {

void GameboardModel::reportScore(std::string phylum, std::string buildingClass, int32_t change) {
  if (session_.Processor->IsRerunningActions()) return;  // a repeated action was counted when it first ran
  CountRequested.raise({"game_action", "city_score", std::move(phylum), std::move(buildingClass), "",
                        std::to_string(CityScore.Value()), change});
}

// Looks up the citizen's kind, then its rarity, whose table holds a score for each level. An
// unknown kind, an unknown rarity or a level outside the table scores 0; a negative level turns
// into a huge index here and fails the same check.
int32_t GameboardModel::scoreOf(const CitizenData& citizen) const {
  const auto* kind = protoDB_.GetDataByTypeAndId<ProtoCitizen>(citizen.Id.value_or(""));
  const auto* rarity = kind ? protoDB_.GetDataByTypeAndId<ProtoCitizenRarity>(kind->RarityId) : nullptr;
  const auto level = static_cast<size_t>(citizen.Level);  // another player's save may hold any value
  return rarity && level < rarity->CityScore.size() ? rarity->CityScore[level] : 0;
}

void GameboardModel::onCitizensChanged(const ObservableList<std::shared_ptr<CitizenData>>::ModifiedEventArgs& change) {
  // `WanderCitizen` moves a citizen to the end of the list: it adds them there before it removes them from their old
  // place. That changes no score.
  const auto places = std::ranges::count(Citizens.Items(), change.SingleItem);
  // `Citizens` still has the state before this change. One match on an add means that the citizen
  // is already there, and two on a remove mean that one entry will remain.
  const bool onlyChangesPlace = change.Modification == ListModification::Add      ? places == 1
                                : change.Modification == ListModification::Remove ? places == 2
                                                                                  : false;
  if (onlyChangesPlace) return ApplyChange(Citizens, change);

  int32_t score = 0;
  switch (change.Modification) {
    case ListModification::Set:
      // Only the difference counts: a citizen who goes from 10 to 25 points adds 15.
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
      // The total is emptied here and `score` stays 0, so the sum below leaves it at 0.
      cityScoreCitizensTotal.SetValue(0);
      break;
  }
  // Applied only after the count of places above, which needs the old list.
  ApplyChange(Citizens, change);
  cityScoreCitizensTotal.SetValue(cityScoreCitizensTotal.Value() + score);
  reportScore("citizens", "", score);
}

void GameboardModel::RecalculatePopulation() {
  if (!city_) return;
  const int32_t before = Population.Value();
  const int32_t population = peopleTotal_;
  Population.SetValue(population);

  const auto* milestones = protoDB_.GetDataByTypeAndId<ProtoPopulationMilestones>("city1_population");
  if (!milestones) return;
  // The index is that of the last milestone reached, so the goal is the one after it. Past the end
  // of the list there is no goal left.
  const auto next = static_cast<size_t>(session_.LocalBlob.PopulationMilestoneIndex.Value()) + 1;
  if (next >= milestones->Milestones.size()) return;
  const int32_t goal = milestones->Milestones[next].Population;
  // Raised only by the update that crosses the goal: with a goal of 100, going from 90 to 110
  // raises it, but 110 to 120 does not. The milestones belong to the local player's save, so
  // another player's city must not trigger them.
  if (!visiting_ && before < goal && population >= goal) MilestoneReached.raise();
}

}  // namespace game
