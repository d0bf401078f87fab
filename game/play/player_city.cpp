#include "game/play/player_city.h"

#include "engine/scene/world.h"
#include "game/city/traffic/route_shapes.h"
#include "game/data/definitions/proto_database.h"
#include "game/input/input_module.h"
#include "game/input/input_system.h"
#include "game/play/city_eye.h"
#include "game/play/city_hand.h"
#include "game/play/city_life.h"
#include "game/shell/model_root.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/pickups/reward_run.h"
#include "game/ui/screens/game_sounds.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/life/mover.h"

namespace game {

// The coins leave their roof for the purse, which counts them as they arrive.
static void flyToPurse(engine::SceneObject& building, int32_t coins) {
  engine::SceneObject* roof = building.find("CoinAnchor");
  engine::SceneObject& from = roof ? *roof : building;
  SpawnFlyoff<FlyoffTextSimple>("ui/flyoff", from).Initialize("CarTapFlyoff_Coin", coins);
  std::make_shared<DooberWorker>(DooberWorker::Winnings{{PlayerBlob::Inventory_Gold_ID, coins}})
      ->Run([start = engine::Ref<engine::SceneObject>(from)](const std::string&) { return start.get(); }, {}, {});
}

void PlayerCity::Show(ModelRoot& root, const GameTexts& texts) {
  const BoardModels models{*root.ProtoDB, *root.GameboardModel, *root.BuildModeModel, *root.LandSubdivisionSystem,
                           root.TransactionProcessor};
  board_.emplace(showBoard(models, &object()));
  auto& life = engine::makeObject("Life", &board_->root).add<CityLife>();
  life.follow(root, board_->city);
  auto* screen = engine::World::current().first<CityScreen>();
  auto* eye = engine::World::current().first<CityEye>();
  if (!screen || !eye) throw base::NotFound("The scene of the city lacks its screen or its camera.");
  screen->Show(root, texts);
  if (auto* hand = object().get<CityHand>()) hand->Begin(*screen, *eye, *board_, models, life);
  InputModule::Install();
  InputSystem::Instance().CatchAllObject = engine::Ref<engine::SceneObject>(&object());  // what no button takes
  root.UIContext->add(LocatorType::CITY_CAMERA, eye->object());
  collecting_ = screen->Collecting.on([this](TileCoordinates tile, int32_t coins) {
    if (engine::SceneObject* building = board_->city.GetBuilding(tile)) flyToPurse(*building, coins);
  });
  root.OuterToDoList->Enable();  // there is an interface now for whatever has waited
  root.InnerToDoList->Enable();
  root.GameSounds->Apply();
  asked_ = root.GameboardModel->LookAtAsked.on([eye](float x, float z) { eye->lookAt({x, 0, z}); });
}

void registerPlayTypes() {
  registerViewTypes();
  registerScreens();
  engine::registerAsset<RouteShapesAsset>();
  engine::registerComponent<PlayerCity>();
  engine::registerComponent<CityEye>();
  registerLifeTypes();
  engine::registerComponent<CityLife>();
  engine::registerComponent<CityHand>();
}

}  // namespace game
