/*
 * Connects scene objects with the slots of UIContext. A Locator carries a type, and when its
 * object is created it passes that object to the context of the current ModelRoot, where Add picks
 * the slot that belongs to the type. Other code then reads the slots directly or through Instance.
 * Slots are overwritten and Locator never clears them, so the last one to register holds the slot.
 */
#include "game/ui/context/ui_context.h"

#include "game/shell/bindable.h"
#include "game/shell/model_root.h"
#include "game/ui/context/free_room.h"

// Pairs each enumerator with its own spelling. A new LocatorType needs an entry here and a slot in
// one of the two tables in Add.
template <>
struct base::Names<game::LocatorType> {
// `#name` turns the enumerator into its text, so renaming an enumerator changes the text as well.
#define GAME_LOCATOR(name) \
  { #name, game::LocatorType::name }
  static constexpr EnumName list[] = {GAME_LOCATOR(PANEL_ROOT),
                                      GAME_LOCATOR(DIALOG_ROOT),
                                      GAME_LOCATOR(DOOBER_ROOT),
                                      GAME_LOCATOR(TOOLTIP_ROOT),
                                      GAME_LOCATOR(UI_CAMERA),
                                      GAME_LOCATOR(CITY_CAMERA),
                                      GAME_LOCATOR(BOTTOM_BAR),
                                      GAME_LOCATOR(TOP_BAR),
                                      GAME_LOCATOR(PLANNING_CAMERA),
                                      GAME_LOCATOR(SILHOUETTE_CAMERA),
                                      GAME_LOCATOR(FROSTING_CAMERA),
                                      GAME_LOCATOR(CITY_PLANNING),
                                      GAME_LOCATOR(HUD_ROOT),
                                      GAME_LOCATOR(GUITAR_PICK_ROOT),
                                      GAME_LOCATOR(TRAFFIC_ROOT),
                                      GAME_LOCATOR(VISIT_BAR),
                                      GAME_LOCATOR(CRITTER_ROOT),
                                      GAME_LOCATOR(BUILDING_ROOT),
                                      GAME_LOCATOR(BUILD_BUTTON),
                                      GAME_LOCATOR(FLYOFF_ROOT),
                                      GAME_LOCATOR(DYNAMIC_QUEST_BUTTON),
                                      GAME_LOCATOR(COMPASS_ROOT),
                                      GAME_LOCATOR(CITIZEN_INSPECT_HEAD),
                                      GAME_LOCATOR(CITIZEN_INSPECT_FOOT)};
#undef GAME_LOCATOR
};
AUTHORED(Locator, type);

namespace game {

// Dereferences without a check, so the root's UIContext must exist by then; storeInContext tests
// for it instead.
UIContext& UIContext::Instance() { return *ModelRoot::Instance().UIContext; }

// Compares the type with two tables, one for slots that hold the object itself and one for slots
// that hold a camera. Each type stands in exactly one of them; a type in neither would be dropped
// silently.
void UIContext::Add(LocatorType type, engine::SceneObject& object) {
  using enum LocatorType;
  // The tables hold addresses of this context's members, so they are built anew in each call.
  const std::pair<LocatorType, Object*> objects[] = {{PANEL_ROOT, &PanelRoot},
                                                     {DIALOG_ROOT, &DialogRoot},
                                                     {DOOBER_ROOT, &DooberRoot},
                                                     {TOOLTIP_ROOT, &TooltipRoot},
                                                     {BOTTOM_BAR, &BottomBar},
                                                     {TOP_BAR, &TopBar},
                                                     {CITY_PLANNING, &CityPlanning},
                                                     {HUD_ROOT, &HUDRoot},
                                                     {GUITAR_PICK_ROOT, &GuitarPickRoot},
                                                     {TRAFFIC_ROOT, &TrafficRoot},
                                                     {VISIT_BAR, &VisitBar},
                                                     {CRITTER_ROOT, &CritterRoot},
                                                     {BUILDING_ROOT, &BuildingRoot},
                                                     {BUILD_BUTTON, &BuildButton},
                                                     {FLYOFF_ROOT, &FlyoffRoot},
                                                     {DYNAMIC_QUEST_BUTTON, &DynamicQuestButton},
                                                     {COMPASS_ROOT, &CompassRoot},
                                                     {CITIZEN_INSPECT_HEAD, &InspectCitizenHead},
                                                     {CITIZEN_INSPECT_FOOT, &InspectCitizenFoot}};
  const std::pair<LocatorType, Camera*> cameras[] = {{UI_CAMERA, &UICamera},
                                                     {CITY_CAMERA, &CityCamera},
                                                     {PLANNING_CAMERA, &PlanningCamera},
                                                     {SILHOUETTE_CAMERA, &SilhouetteCamera},
                                                     {FROSTING_CAMERA, &FrostingCamera}};
  for (const auto& [slotType, slot] : objects)
    if (slotType == type) *slot = &object;
  // Stores the Camera component, not the object. An object without one leaves the slot empty, even
  // if it held a camera before.
  for (const auto& [slotType, slot] : cameras)
    if (slotType == type) *slot = object.get<engine::Camera>();
}

void Locator::storeInContext() {
  // Without a current root or its context the locator does nothing, and nothing here tries again
  // later, except that the two citizen anchors store themselves whenever they are enabled.
  if (const ModelRoot* root = ModelRoot::Current(); root && root->UIContext) root->UIContext->Add(type, object());
}

// Registers every type once. Being enabled again doesn't win a slot back for the types that
// onEnabled leaves out.
void Locator::onCreated() { storeInContext(); }

void Locator::onEnabled() {  // the citizen panel has several anchors, one active at a time
  // The anchor enabled last has to replace the one stored before; registering at creation alone
  // would leave whichever was created last.
  if (type == LocatorType::CITIZEN_INSPECT_HEAD || type == LocatorType::CITIZEN_INSPECT_FOOT) storeInContext();
}

// Runs for the UI camera alone. The order of the two calls matters: the camera ends up enabled,
// even if it was disabled before.
void Locator::onStarted() {
  if (type != LocatorType::UI_CAMERA) return;
  if (auto* camera = object().get<engine::Camera>()) {  // makes the canvases below look for their camera again
    camera->setEnabled(false);
    camera->setEnabled(true);
  }
}

void RegisterLocator() { engine::registerComponent<Locator>(); }

}  // namespace game
