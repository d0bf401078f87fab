/*
 * Gathers the registration of the quest and task components into one call. The registering
 * functions are declared by hand here, so a new component needs both a declaration above and a
 * call inside RegisterQuestTypes.
 */
#include "game/play/quests/types.h"

namespace game {

// Their classes are private to their .cpp files.
void RegisterAdvisor();
void RegisterDailyButton();
void RegisterDailyTasks();
void RegisterProjectBooks();
void RegisterProjectCard();
void RegisterAnnouncer();
void RegisterProjectComplete();
void RegisterProjectOffer();
void RegisterQuestCard();
void RegisterQuestCursor();
void RegisterQuestHints();
void RegisterQuestRadial();

void RegisterQuestTypes() {
  RegisterAdvisor();
  RegisterDailyButton();
  RegisterDailyTasks();
  RegisterProjectBooks();
  RegisterProjectCard();
  RegisterAnnouncer();
  RegisterProjectComplete();
  RegisterProjectOffer();
  RegisterQuestCard();
  RegisterQuestCursor();
  RegisterQuestHints();
  RegisterQuestRadial();
}

}  // namespace game
