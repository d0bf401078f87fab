/*
 * Makes the view models and cells of the building tools known to the engine as components, then
 * calls three more registration functions for the planning button, the store button and the land
 * purchase.
 */
#include "game/play/tools/tool_types.h"

#include "game/play/tools/build_cost.h"
#include "game/play/tools/build_mode_view_model.h"
#include "game/play/tools/build_panel_scrim.h"
#include "game/play/tools/build_tip.h"
#include "game/play/tools/merge_compass.h"
#include "game/play/tools/merge_handle.h"
#include "game/play/tools/merge_mode.h"
#include "game/play/tools/storage_cell.h"
#include "game/play/tools/tool_callouts.h"

namespace game {

// These are declared here and not through a header, so a changed parameter list in a definition
// shows up only when linking.
void RegisterPlanningButton();
void RegisterStoreButton();
void RegisterSubdivisionPurchase();

void RegisterToolTypes() {
  engine::registerComponents<BuildModeViewModel, BuildToolCell, BuildCostViewModel, BuildCostBinder, BuildTipViewModel,
                             BuildPanelScrim, BuildEnabled, ZoningToolViewModel, CakeToolViewModel,
                             FrostingToolViewModel, MergePanelViewModel, MergingToolViewModel, MergeModeViewModel,
                             MergeCompassViewModel, MergeHandleViewModel, StorageCellViewModel>();
  RegisterPlanningButton();
  RegisterStoreButton();
  RegisterSubdivisionPurchase();
}

}  // namespace game
