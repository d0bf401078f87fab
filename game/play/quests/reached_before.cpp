#include "game/play/quests/reached_before.h"

#include "game/city/board/gameboard_model.h"
#include "game/city/rates/city_sim_fast.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/view_project.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/transactions/processor/detached.h"

namespace game {

// Goals reached before the quest began count, too, and so does a score that grew by itself; but only an action can
// complete a quest. This commits one that changes nothing: it writes an empty plot as it is.
void CompleteReachedQuest(const ModelRoot& root) {
  const ProtoQuest* quest = QuestHelper::GetQuest(root.LocalPlayerInfo->Blob, *root.ProtoDB);
  if (!quest || !QuestHelper::IsReached(root.LocalPlayerInfo->Blob, *root.ProtoDB, *quest)) return;
  const auto& city = root.GameboardModel->City();
  if (!city || root.GameboardModel->IsVisiting()) return;
  for (const auto& [index, tile] : city->TileDict) {
    if (!tile->IsEmptyPlot()) continue;
    const TileCoordinates coordinates(index);
    CommitDetached(
        root.TransactionProcessor,
        std::make_shared<ModifyCity>(root.GameboardModel->CityId.Value(),
                                     std::vector{ModifyCityAction{coordinates.x, coordinates.y, tile->Clone()}}));
    return;
  }
}

// That may already complete the new quest.
void CreditEarlierProgress(const ModelRoot& root, const ProtoQuest& quest) {
  CompleteReachedQuest(root);
  if (quest.goalType == QuestGoalType::COINS_PER_HOUR) root.CitySimFast->Recalculate();
  if (quest.goalType != QuestGoalType::PROJECT_COMPLETE || root.GameboardModel->IsVisiting()) return;
  if (QuestHelper::OffersProject(root.LocalPlayerInfo->Blob, *root.ProtoDB)) return;
  for (const ProtoProjectSchedule& book : root.ProtoDB->GetDataByType<ProtoProjectSchedule>())
    return CommitDetached(root.TransactionProcessor, std::make_shared<ViewProject>(book.id));
}

}  // namespace game
