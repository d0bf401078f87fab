#include "game/ui/screens/open_screens.h"

#include "game/shell/model_root.h"
#include "game/ui/screens/to_do_list.h"

namespace game {

static const ToDoList* currentList() {
  const ModelRoot* root = ModelRoot::Current();
  return root ? root->InnerToDoList : nullptr;
}
static bool isOnTop(const char* screen) { return currentList() && currentList()->IsOnTop(screen); }
static bool isOpenOrWaiting(const char* screen) { return currentList() && currentList()->Contains(screen); }

bool ToolsAreOpen() { return isOnTop(screens::kTools); }
bool MergeIsOpen() { return isOnTop(screens::kMerge); }
bool VisitIsOn() { return isOnTop(screens::kVisit); }
bool BuildingIsInspected() { return isOnTop(screens::kBuilding); }
bool ProjectBooksAreOpen() { return isOnTop(screens::kBooks); }
bool AdvisorIsOpen() { return isOnTop(screens::kAdvisor) || isOnTop(screens::kCelebration); }

bool AdvisorIsExpected() { return isOpenOrWaiting(screens::kAdvisor); }
bool ProjectIsCelebrated() { return isOpenOrWaiting(screens::kCelebration); }
bool CityIsFirstShown() { return isOpenOrWaiting(screens::kFirstLook); }

}  // namespace game
