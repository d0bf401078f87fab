/*
 * Answers whether a named screen is on top of the current session's inner to-do list, or anywhere
 * in it. The outer list isn't consulted. Without a `ModelRoot`, or without an inner list in it,
 * the answer is false, so a caller needn't check for a session first.
 */
#include "game/ui/screens/open_screens.h"

#include "game/shell/model_root.h"
#include "game/ui/screens/to_do_list.h"

namespace game {

static const ToDoList* currentList() {
  const ModelRoot* root = ModelRoot::Current();
  return root ? root->InnerToDoList : nullptr;
}
static bool isOnTop(const char* screen) { return currentList() && currentList()->IsOnTop(screen); }
static bool isPending(const char* screen) { return currentList() && currentList()->Contains(screen); }

bool AreToolsOnTop() { return isOnTop(screens::kTools); }
bool IsMergeScreenOnTop() { return isOnTop(screens::kMerge); }
bool IsVisitOnTop() { return isOnTop(screens::kVisit); }
bool IsBuildingCardOnTop() { return isOnTop(screens::kBuilding); }
bool AreProjectBooksOnTop() { return isOnTop(screens::kBooks); }
bool IsAdvisorOnTop() { return isOnTop(screens::kAdvisor) || isOnTop(screens::kCelebration); }

bool IsAdvisorPending() { return isPending(screens::kAdvisor); }
bool IsCelebrationPending() { return isPending(screens::kCelebration); }
bool IsFirstLookPending() { return isPending(screens::kFirstLook); }

}  // namespace game
