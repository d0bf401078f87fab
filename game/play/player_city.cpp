/*
 * Brings the player's city onto the screen and registers the types this needs. Show builds the
 * board first, because life and markers hang below its root, then connects the scene's screen and
 * camera, and finally input and the waiting lists.
 */
#include "game/play/player_city.h"

#include "engine/scene/world.h"
#include "game/city/traffic/route_shapes.h"
#include "game/data/definitions/proto_database.h"
#include "game/input/input_module.h"
#include "game/input/input_system.h"
#include "game/play/city_hand.h"
#include "game/play/city_life.h"
#include "game/shell/model_root.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/game_sounds.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/life/mover.h"
#include "game/view/markers/building_markers.h"

namespace game {

void PlayerCity::Show(ModelRoot& root, const GameTexts& texts) {
  const BoardModels models{*root.ProtoDB, *root.GameboardModel, *root.BuildModeModel, *root.LandSubdivisionSystem,
                           root.TransactionProcessor};
  board_.emplace(showBoard(models, &object()));
  auto& life = engine::makeObject("Life", &board_->root).add<CityLife>();
  life.follow(root);
  auto& markers = engine::makeObject("Markers", &board_->root).add<BuildingMarkers>();
  markers.follow(models, board_->city);
  auto* screen = engine::World::current().first<CityScreen>();
  auto* eye = engine::World::current().first<GameboardCameraController>();
  // The board, its life and its markers already exist when this throws.
  if (!screen || !eye) throw base::NotFound("The scene of the city lacks its screen or its camera.");
  screen->Show(root, texts);
  // The hand is optional; without one the city is still shown. It needs the screen, camera, board,
  // markers and life, so it begins after all of them.
  if (auto* hand = object().get<CityHand>()) hand->Begin(*screen, *eye, *board_, models, markers, life);
  InputModule::Install();
  InputSystem::Instance().CatchAllObject = engine::Ref<engine::SceneObject>(&object());  // what no button takes
  root.UIContext->add(LocatorType::CITY_CAMERA, eye->object());
  // Enabled only after the screen is shown and input is installed, since waiting entries may use
  // both.
  root.OuterToDoList->Enable();  // there is an interface now for whatever has waited
  root.InnerToDoList->Enable();
  root.GameSounds->Apply();
}

// Registers the types of the views, screens, camera, markers and life along with the city's own
// components.
void registerPlayTypes() {
  registerViewTypes();
  registerScreens();
  engine::registerAsset<RouteShapesAsset>();
  engine::registerComponent<PlayerCity>();
  registerCameraTypes();
  registerMarkerTypes();
  registerLifeTypes();
  engine::registerComponent<CityLife>();
  engine::registerComponent<CityHand>();
}

}  // namespace game
