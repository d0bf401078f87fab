// One row for each file of this room that has names for templates.
#include "game/play/quests/types.h"

#define ROOM(ROW)   \
  ROW(QuestCard)    \
  ROW(QuestHints)   \
  ROW(QuestCursor)  \
  ROW(Advisor)      \
  ROW(QuestRadial)  \
  ROW(DailyButton)  \
  ROW(DailyTasks)   \
  ROW(ProjectBooks) \
  ROW(ProjectOffer) \
  ROW(ProjectCard)  \
  ROW(ProjectComplete)

namespace game {

#define FILE_ROW(name) void register##name();
ROOM(FILE_ROW)
#undef FILE_ROW

void registerQuestTypes() {
#define FILE_ROW(name) register##name();
  ROOM(FILE_ROW)
#undef FILE_ROW
}

}  // namespace game
