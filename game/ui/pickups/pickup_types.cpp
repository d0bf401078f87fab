/*
 * Registers the motion asset and the pickup components with the engine in one call.
 */
#include "game/ui/pickups/pickup_types.h"

#include "game/ui/pickups/doober.h"
#include "game/ui/pickups/flag_disabler.h"
#include "game/ui/pickups/flyoff.h"

namespace game {

void RegisterPickupTypes() {
  engine::registerAsset<DooberMotionParameters>();
  // Lists the concrete flyoffs, not their base class.
  engine::registerComponents<DooberParamContainer, UIDoober, FlyoffTextSimple, FlyoffTextLocToken, FlyoffTextVisitor,
                             FlyOffProgressBar, FlagDisabler>();
}

}  // namespace game
