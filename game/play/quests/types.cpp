#include "game/play/quests/types.h"

namespace game {

// These files keep their classes to themselves.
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

void registerQuestTypes() {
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
