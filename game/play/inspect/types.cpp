/*
 * Registers the view models and cells of the inspect screens with the engine, one call for each
 * type, after the car's own registration. That function is declared by hand below and must keep
 * the same signature as its definition.
 */
#include "game/play/inspect/types.h"

#include "game/play/inspect/building_bubble.h"
#include "game/play/inspect/citizen_card.h"
#include "game/play/inspect/inspect_panel.h"

namespace game {

void registerInspectCar();

void registerInspectTypes() {
  registerInspectCar();
  engine::registerComponent<InspectPanelViewModel>();
  engine::registerComponent<InspectCakeViewModel>();
  engine::registerComponent<InspectPaintCell>();
  engine::registerComponent<InspectIconCell>();
  engine::registerComponent<InspectBuildingViewModel>();
  engine::registerComponent<InspectRowViewModel>();
  engine::registerComponent<InspectTooltipViewModel>();
  engine::registerComponent<InspectCitizenViewModel>();
  engine::registerComponent<InspectCitizenActionCell>();
}

}  // namespace game
