#include "game/play/quests/quest_types.h"

namespace game {

// Their classes are private to their .cpp files.
void RegisterAdvisor();
void RegisterAnnouncer();
void RegisterCelebration();
void RegisterQuestCard();
void RegisterQuestCursor();
void RegisterQuestHints();

void RegisterQuestTypes() {
  RegisterAdvisor();
  RegisterAnnouncer();
  RegisterCelebration();
  RegisterQuestCard();
  RegisterQuestCursor();
  RegisterQuestHints();
}

}  // namespace game
