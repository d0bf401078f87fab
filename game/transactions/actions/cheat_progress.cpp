/*
 * Sets progress directly in the save: quests, lessons, project books, land, visits and the mode of
 * the time checks. Actions aimed at a city or a project book look up their target first and return
 * an error code if it is unknown, before they change anything. Constructors with rules for their
 * arguments throw instead.
 */
#include "game/transactions/actions/cheat_progress.h"

#include "game/data/progress/quest_helper.h"
#include "game/data/records/city.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/transactions/actions/turn.h"

namespace game {

Outcome CheatSkipQuests::Process(Turn& turn) {
  // Set here because the loop below runs on turn.Quest and stops once it is null. With 40 quests
  // defined, ForceComplete is called at most 40 times.
  turn.Quest = QuestHelper::GetQuest(turn.Blob, turn.ProtoDB);
  if (!turn.Quest) return TransactionResultType::Success;
  // Limited, so that a loop in the content cannot hang the game.
  for (size_t left = turn.ProtoDB.GetDataByType<ProtoQuest>().size(); turn.Quest && left > 0; --left)
    QuestHelper::ForceComplete(turn.Blob, turn.ProtoDB, turn.Quest);
  return turn.Done();
}

CheatResetFTUEs::CheatResetFTUEs(std::string id, bool allFTUEs) : Id(std::move(id)), AllFTUEs(allFTUEs) {
  if (Id.empty() && !AllFTUEs) throw base::BadArgument("Must specify valid FTUE Id!");
  if (!Id.empty() && AllFTUEs) throw base::BadArgument("Must not specify FTUE Id!");
}

Outcome CheatResetFTUEs::Process(Turn& turn) {
  auto& completed = turn.Blob.CompletedFTUEs;
  // Removing a lesson that was not completed changes nothing, so it reports success without Done.
  if (!AllFTUEs) return completed.Remove(Id) ? turn.Done() : TransactionResultType::Success;
  completed.Clear();
  return turn.Done();
}

CheatSetProjectScheduleProgress::CheatSetProjectScheduleProgress(std::string projectScheduleId, int32_t targetIndex)
    : ProjectScheduleId(Required(std::move(projectScheduleId), "ProjectScheduleId is invalid!")),
      TargetIndex(targetIndex) {
  if (targetIndex < 0) throw base::BadArgument("TargetIndex is invalid!");
}

Outcome CheatSetProjectScheduleProgress::Process(Turn& turn) {
  const auto* schedule = turn.ProtoDB.GetDataByTypeAndId<ProtoProjectSchedule>(ProjectScheduleId);
  if (!schedule) return TransactionResultType::UnknownProtoDataID;
  // An index equal to the number of choices is allowed: with 4 choices, 0 to 4 pass and 5 is
  // refused.
  if (TargetIndex > static_cast<int32_t>(schedule->ProjectChoices.size())) {
    return TransactionResultType::InvalidEnhancementIndex;
  }
  turn.Checkpoint();
  turn.Blob.ProjectScheduleProgress.Set(ProjectScheduleId, TargetIndex);
  return turn.Done();
}

Outcome CheatUnlockAllLandSubdivisions::Process(Turn& turn) {
  const auto cityData = turn.City(CityId);
  if (!cityData) return TransactionResultType::UnknownCity;
  // CityId names the player's city, while the land is listed in the city's definition, so the id
  // is converted before the lookup.
  const auto* record = turn.ProtoDB.GetDataByTypeAndId<ProtoCity>(CityData::GetCityProtoDataIdFromCityId(CityId));
  if (!record) return TransactionResultType::UnknownProtoDataID;
  turn.Checkpoint();
  // Goes through all land in the definition, whether or not it is already unlocked.
  for (const ProtoSubdivision& land : record->Subdivisions) cityData->UnlockedSubdivisions.Add(land.SubdivisionId);
  return turn.Done();
}

Outcome CheatClearVisitData::Process(Turn& turn) {
  const auto cityData = turn.City(CityId);
  if (!cityData) return TransactionResultType::UnknownCity;
  cityData->VisitData.Clear();
  return turn.Done();
}

Outcome CheatSetTimestampCheckingMode::Process(Turn& turn) {
  turn.Checkpoint();
  // The mode is kept in the save, so it stays in force after this action until it is set again.
  turn.Blob.TimestampCheckingMode.SetValue(Mode);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(CheatSkipQuests);

CITY_TABLE(CheatResetFTUEs, field<&T::Id>("Id").wire(3), field<&T::AllFTUEs>("AllFTUEs").wire(4));

CITY_TABLE(CheatSetProjectScheduleProgress, field<&T::ProjectScheduleId>("ProjectScheduleId").wire(2),
           field<&T::TargetIndex>("TargetIndex").wire(3));

CITY_TABLE(CheatUnlockAllLandSubdivisions, field<&T::CityId>("CityId").wire(1));

CITY_TABLE(CheatClearVisitData, field<&T::CityId>("CityId").wire(2));

CITY_TABLE(CheatSetTimestampCheckingMode, field<&T::Mode>("Mode").wire(1));
