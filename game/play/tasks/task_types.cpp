#include "game/play/tasks/task_types.h"

namespace game {

// Their classes are private to their .cpp files.
void RegisterDailyButton();
void RegisterDailyTasks();
void RegisterQuestRadial();

void RegisterTaskTypes() {
  RegisterDailyButton();
  RegisterDailyTasks();
  RegisterQuestRadial();
}

}  // namespace game
