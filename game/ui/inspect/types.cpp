/*
 * Registers the component types of the inspect panels with the engine. Most are named directly
 * from their headers; registerInspectCar is declared by hand, so its signature has to follow its
 * definition in another source file.
 */
#include "game/ui/inspect/types.h"

#include "game/ui/inspect/building_bubble.h"
#include "game/ui/inspect/citizen_card.h"
#include "game/ui/inspect/inspect_panel.h"

namespace game {

void registerInspectCar();

void registerInspectTypes() {
  registerInspectCar();
  engine::registerComponent<InspectPanelViewModel>();
  engine::registerComponent<InspectCakeViewModel>();
  engine::registerComponent<InspectPaintCell>();
  engine::registerComponent<InspectBuildingViewModel>();
  engine::registerComponent<InspectRowViewModel>();
  engine::registerComponent<InspectTooltipViewModel>();
  engine::registerComponent<InspectCitizenViewModel>();
  engine::registerComponent<InspectCitizenActionCell>();
}

}  // namespace game
