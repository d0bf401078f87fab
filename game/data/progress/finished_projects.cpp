/*
 * Walks the player's progress through each project schedule and gathers pointers to the project
 * records in the content. A schedule that the content lacks is skipped with a warning, a missing
 * project silently.
 */
#include "game/data/progress/finished_projects.h"

#include <algorithm>

#include "game/data/records/i_proto_database.h"
#include "game/data/save/player_blob.h"
#include "sdk/tasks/logging/log.h"

namespace game {

// All projects of completed steps; of the current step, all but the next project.
std::vector<const ProtoProject*> FinishedProjects(const IProtoDatabase& db, const PlayerBlob& blob) {
  std::vector<const ProtoProject*> finished;
  for (const auto& [scheduleId, progress] : blob.ProjectScheduleProgress) {
    const auto* schedule = db.GetDataByTypeAndId<ProtoProjectSchedule>(scheduleId);
    if (!schedule) {
      sdk::Log<ProtoProject>::Warn("The content has no project schedule {0}.", scheduleId);
      continue;
    }
    const base::OptText* next = blob.ProjectChoiceNext.TryGetValue(scheduleId);
    const auto count = static_cast<int32_t>(schedule->ProjectChoices.size());
    // With 5 steps, progress 3 gives lastIndex 2: steps 0 and 1 count in full, step 2 without the
    // next project. Progress 6 gives 5, which no step has, so the last step counts in full too.
    // Progress 0 gives -1 and skips the loop.
    const int32_t lastIndex = std::min(progress - 1, count);
    for (int32_t i = 0; i <= lastIndex && i < count; ++i) {
      const ProtoProjectChoice& choice = schedule->ProjectChoices[static_cast<size_t>(i)];
      for (const std::string* id : {&choice.Project1, &choice.Project2}) {
        if (id->empty() || (i == lastIndex && next && *id == *next)) continue;
        if (const auto* project = db.GetDataByTypeAndId<ProtoProject>(*id)) finished.push_back(project);
      }
    }
  }
  return finished;
}

}  // namespace game
