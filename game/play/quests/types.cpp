#include "game/play/quests/types.h"

namespace game {

// Their classes are private to their .cpp files.
void registerAdvisor();
void registerDailyButton();
void registerDailyTasks();
void registerProjectBooks();
void registerProjectCard();
void registerProjectComplete();
void registerProjectOffer();
void registerQuestCard();
void registerQuestCursor();
void registerQuestHints();
void registerQuestRadial();

void RegisterQuestTypes() {
  registerAdvisor();
  registerDailyButton();
  registerDailyTasks();
  registerProjectBooks();
  registerProjectCard();
  registerProjectComplete();
  registerProjectOffer();
  registerQuestCard();
  registerQuestCursor();
  registerQuestHints();
  registerQuestRadial();
}

}  // namespace game
