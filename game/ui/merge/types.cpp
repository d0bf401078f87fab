/*
 * Registers the component types of building and merging with the engine. Types that have a header
 * are named directly in registerMergeTypes; the others come in through functions of their own.
 */
#include "game/ui/merge/types.h"

#include "engine/scene/object.h"
#include "game/ui/merge/build_cost.h"
#include "game/ui/merge/build_mode_view_model.h"
#include "game/ui/merge/build_tip.h"
#include "game/ui/merge/merge_compass.h"
#include "game/ui/merge/merge_handle.h"
#include "game/ui/merge/merge_mode.h"
#include "game/ui/merge/storage_cell.h"
#include "game/ui/merge/tool_callouts.h"

namespace game {

// Both functions register a class that is defined inside its own source file, so it cannot be
// named here. Another class of that kind needs the same pair of declaration and call.
void registerPlanningButton();
void registerSubdivisionPurchase();

void registerMergeTypes() {
  engine::registerComponent<BuildModeViewModel>();
  engine::registerComponent<BuildToolCell>();
  engine::registerComponent<BuildCostViewModel>();
  engine::registerComponent<BuildCostBinder>();
  engine::registerComponent<BuildTipViewModel>();
  engine::registerComponent<ZoningToolViewModel>();
  engine::registerComponent<FrostingToolViewModel>();
  engine::registerComponent<MergingToolViewModel>();
  engine::registerComponent<MergeModeViewModel>();
  engine::registerComponent<MergeCompassViewModel>();
  engine::registerComponent<MergeHandleViewModel>();
  engine::registerComponent<StorageCellViewModel>();
  registerPlanningButton();
  registerSubdivisionPurchase();
}

}  // namespace game
