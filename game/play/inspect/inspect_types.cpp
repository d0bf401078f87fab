/*
 * Registers the component types of the inspect screens with the engine in one call, the car's
 * first. The car's function is declared by hand below, so its signature must match the definition
 * or linking fails.
 */
#include "game/play/inspect/inspect_types.h"

#include "game/play/inspect/building_bubble.h"
#include "game/play/inspect/citizen_card.h"
#include "game/play/inspect/inspect_panel.h"

namespace game {

void RegisterInspectCar();

void RegisterInspectTypes() {
  RegisterInspectCar();
  engine::registerComponents<InspectPanelViewModel, InspectCakeViewModel, InspectPaintCell, InspectIconCell,
                             InspectBuildingViewModel, InspectRowViewModel, InspectTooltipViewModel, OverInspectSheet,
                             InspectCitizenViewModel, InspectCitizenActionCell>();
}

}  // namespace game
