// One row for each screen: it makes the names known that its template uses.
#include "game/ui/screens/table.h"

#include "game/ui/context/ui_context.h"
#include "game/ui/screens/dialog_base.h"
#include "game/ui/screens/scrim.h"

#define SCREENS(ROW)   \
  ROW(SimpleDialog)    \
  ROW(ForcedDialog)    \
  ROW(MinigameConfirm) \
  ROW(Settings)        \
  ROW(Offline)         \
  ROW(Diagram)         \
  ROW(LoadingCover)    \
  ROW(OutOfCurrency)

namespace game {

#define SCREEN(name) void register##name();
SCREENS(SCREEN)
#undef SCREEN

void registerScreenTypes() {
  registerContextTypes();
  engine::registerComponents<DialogSimple, DialogTween, DialogScrim>();
#define SCREEN(name) register##name();
  SCREENS(SCREEN)
#undef SCREEN
}

}  // namespace game
