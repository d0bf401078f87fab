/*
 * Registers the component types that the screens are built from. Those of the UI context come
 * first, then the three that dialogs share, then one call for each screen whose class is hidden in
 * its own .cpp file.
 */
#include "game/ui/screens/screen_types.h"

#include "game/ui/context/ui_context.h"
#include "game/ui/screens/dialog_base.h"
#include "game/ui/screens/scrim.h"

namespace game {

// The classes are local to these .cpp files.
void RegisterDiagram();
void RegisterForcedDialog();
void RegisterLoadingCover();
void RegisterMinigameConfirm();
void RegisterOffline();
void RegisterOutOfCurrency();
void RegisterSettings();
void RegisterSimpleDialog();

void RegisterScreenTypes() {
  RegisterContextTypes();
  engine::registerComponents<DialogSimple, DialogTween, DialogScrim>();
  RegisterDiagram();
  RegisterForcedDialog();
  RegisterLoadingCover();
  RegisterMinigameConfirm();
  RegisterOffline();
  RegisterOutOfCurrency();
  RegisterSettings();
  RegisterSimpleDialog();
}

}  // namespace game
