/*
 * Makes the pickup types known to the engine in one call: the doober motion parameters as an
 * asset, the doobers, flyoffs and the flag disabler as components.
 */
#include "game/ui/pickups/types.h"

#include "game/ui/pickups/doober.h"
#include "game/ui/pickups/flag_disabler.h"
#include "game/ui/pickups/flyoff.h"

namespace game {

void registerPickupTypes() {
  engine::registerAsset<DooberMotionParameters>();
  engine::registerComponent<DooberParamContainer>();
  engine::registerComponent<UIDoober>();
  engine::registerComponent<FlyoffTextSimple>();
  engine::registerComponent<FlyoffTextLocToken>();
  engine::registerComponent<FlyoffTextVisitor>();
  engine::registerComponent<FlyOffProgressBar>();
  engine::registerComponent<FlagDisabler>();
}

}  // namespace game
