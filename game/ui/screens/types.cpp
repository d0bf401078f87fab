/*
 * Registers the component types that screens need: those of the UI context, the three that all
 * dialogs can share, and then each screen's own through a function defined beside its class, since
 * the class isn't visible here.
 */
#include "game/ui/screens/types.h"

#include "game/ui/context/ui_context.h"
#include "game/ui/screens/dialog_base.h"
#include "game/ui/screens/scrim.h"

namespace game {

// The classes are local to these .cpp files.
void registerDiagram();
void registerForcedDialog();
void registerLoadingCover();
void registerMinigameConfirm();
void registerOffline();
void registerOutOfCurrency();
void registerSettings();
void registerSimpleDialog();

void RegisterScreenTypes() {
  RegisterContextTypes();
  engine::registerComponents<DialogSimple, DialogTween, DialogScrim>();
  registerDiagram();
  registerForcedDialog();
  registerLoadingCover();
  registerMinigameConfirm();
  registerOffline();
  registerOutOfCurrency();
  registerSettings();
  registerSimpleDialog();
}

}  // namespace game
