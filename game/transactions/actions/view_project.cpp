/*
 * Takes a schedule's entry out of the save's new projects once its definition is found, unless the
 * view turns out to be late, and then informs the quests.
 */
#include "game/transactions/actions/view_project.h"

#include "game/data/progress/quest_helper.h"
#include "game/data/records/project.h"
#include "game/transactions/actions/turn.h"

namespace game {

Outcome ViewProject::Process(Turn& turn) {
  if (!turn.ProtoDB.GetDataByTypeAndId<ProtoProjectSchedule>(ProjectScheduleId)) {
    return TransactionResultType::UnknownProtoDataID;
  }
  const auto* since = turn.Blob.NewProjects.find(ProjectScheduleId);
  const bool isLate =
      turn.RecordOrCheckLate(since ? base::toText(*since, "o") : "");  // another page has come on another device
  turn.Checkpoint();
  // A late view leaves the entry in place, as it now stands for a newer page. The quest call below
  // runs either way.
  if (!isLate) turn.Blob.NewProjects.remove(ProjectScheduleId);
  QuestHelper::ViewProject(turn.Blob, turn.ProtoDB, turn.Quest);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(ViewProject, field<&T::ProjectScheduleId>("ProjectScheduleId").wire(1));
