#include "game/play/quests/earlier_progress.h"

#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/city/rates/city_sim_fast.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/view_project.h"
#include "game/transactions/processor/detached.h"

namespace game {

// Goals reached before the quest began count, too, and so does a score that grew by itself; but only an action can
// complete a quest. This commits one that changes nothing: it writes an empty plot as it is.
void CompleteReachedQuest(const CitySystems& systems) {
  const CitySession& session = systems.Session;
  const GameboardModel& board = *systems.GameboardModel;
  const ProtoQuest* quest = QuestHelper::GetQuest(session.LocalBlob, session.ProtoDB);
  if (!quest || !QuestHelper::IsReached(session.LocalBlob, session.ProtoDB, *quest)) return;
  if (!board.City() || board.IsVisiting()) return;
  for (const auto& [index, tileData] : board.City()->TileDict) {
    if (!tileData->IsEmptyPlot()) continue;
    const TileCoordinates coordinates(index);
    CommitDetached(
        session.Processor,
        std::make_shared<ModifyCity>(board.CityId.Value(),
                                     std::vector{ModifyCityAction{coordinates.x, coordinates.y, tileData->Clone()}}));
    return;
  }
}

// That may already complete the new quest.
void CreditEarlierProgress(const CitySystems& systems, const ProtoQuest& quest) {
  CompleteReachedQuest(systems);
  const CitySession& session = systems.Session;
  if (quest.goalType == QuestGoalType::COINS_PER_HOUR) systems.CitySimFast->Recalculate();
  if (quest.goalType != QuestGoalType::PROJECT_COMPLETE || systems.GameboardModel->IsVisiting()) return;
  if (QuestHelper::OffersProject(session.LocalBlob, session.ProtoDB)) return;
  for (const ProtoProjectSchedule& book : session.ProtoDB.GetDataByType<ProtoProjectSchedule>())
    return CommitDetached(session.Processor, std::make_shared<ViewProject>(book.id));
}

}  // namespace game
