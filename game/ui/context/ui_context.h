// Where the parts of the interface and the cameras of the running game are. Screens put their objects below these
// roots; each root registers itself through its `Locator`.
#pragma once

#include "engine/draw/camera.h"
#include "engine/scene/object.h"

namespace game {

enum class LocatorType : int32_t {
  PANEL_ROOT,
  DIALOG_ROOT,
  DOOBER_ROOT,
  TOOLTIP_ROOT,
  UI_CAMERA,
  CITY_CAMERA,
  BOTTOM_BAR,
  TOP_BAR,
  PLANNING_CAMERA,
  SILHOUETTE_CAMERA,
  FROSTING_CAMERA,
  CITY_PLANNING,
  HUD_ROOT,
  GUITAR_PICK_ROOT,
  TRAFFIC_ROOT,
  VISIT_BAR,
  CRITTER_ROOT,
  BUILDING_ROOT,
  BUILD_BUTTON,
  FLYOFF_ROOT,
  DYNAMIC_QUEST_BUTTON,
  COMPASS_ROOT,
  CITIZEN_INSPECT_HEAD,
  CITIZEN_INSPECT_FOOT,
};

class UIContext {
 public:
  using Object = engine::Ref<engine::SceneObject>;
  using Camera = engine::Ref<engine::Camera>;

  static UIContext& Instance();  // `ModelRoot::UIContext`, for code that isn't given a `CityRoot`

  Object HUDRoot, PanelRoot, DialogRoot, TooltipRoot;
  Object DooberRoot;      // rewards that fly to their counter
  Object FlyoffRoot;      // numbers and bars that rise from things in the city
  Object GuitarPickRoot;  // bubbles that point at things in the city
  Object TopBar, BottomBar, VisitBar, BuildButton, DynamicQuestButton;
  Object TrafficRoot, CritterRoot, BuildingRoot, CityPlanning, CompassRoot;
  Object InspectCitizenHead, InspectCitizenFoot;
  Camera UICamera, CityCamera, PlanningCamera, FrostingCamera, SilhouetteCamera;
  bool QISLearnMore = false;  // the player asked what an account is good for

  void Add(LocatorType type, engine::SceneObject& object);
};

// Tells the context where its own object is, or the camera on it.
class Locator final : public engine::Component {
 public:
  LocatorType type = LocatorType::PANEL_ROOT;
  void onCreated() override;
  void onEnabled() override;
  void onStarted() override;

 private:
  void storeInContext();
};

}  // namespace game
