// A player's first minutes with the shipped content, played by touches.
#include "game/play/city/player_city.h"

#include <gtest/gtest.h>

#include "engine/draw/camera.h"
#include "engine/scene/assets.h"
#include "engine/scene/layers.h"
#include "engine/scene/world.h"
#include "engine/ui/rect.h"
#include "game/city/agents/car.h"
#include "game/city/agents/car_tap_reminder.h"
#include "game/city/agents/citizen.h"
#include "game/city/agents/city_sim.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/loot.h"
#include "game/input/input_system.h"
#include "game/input/locks.h"
#include "game/play/board/city_hand.h"
#include "game/play/board/clear_sight.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/board/into_picture.h"
#include "game/play/city/city_life.h"
#include "game/play/city/subdivision_sign.h"
#include "game/play/markers/building_picture.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/merge/merge_handle.h"
#include "game/play/merge/show.h"
#include "game/shell/local_player_info.h"
#include "game/shell/sound.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/free_room.h"
#include "game/ui/context/place_over_city.h"
#include "game/ui/screens/attention.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board_touch.h"
#include "game/view/building_tap.h"
#include "game/view/camera/gameboard_camera_controller.h"
#include "game/view/life/blips.h"
#include "game/view/life/bounce.h"
#include "game/view/life/car_load.h"
#include "game/view/life/mood.h"
#include "game/view/shown_board.h"
#include "game/view/springs_up.h"
#include "game/view/sway.h"
#include "tests/kit/scene/fingers.h"
#include "tests/kit/screens/played_city.h"

namespace game {
namespace {

struct OwnAnswer final : engine::Component, IBuildingAction {
  int starts = 0;
  std::vector<TileCoordinates> taps;
  void StartForGameboard() override { ++starts; }
  bool HandleTap(TileCoordinates tile) override {
    taps.push_back(tile);
    return true;
  }
};

class Play : public testing::Test {
 protected:
  Play() {
    root = start.root;
    camera = start.stage.app->world().first<GameboardCameraController>()->object().get<engine::Camera>();
  }

  void tapButton(std::string_view path) {
    start.HearOut();
    stage.frames(30);  // until it no longer moves
    engine::SceneObject* button = start.stage.app->world().find(path);
    ASSERT_TRUE(button && button->active()) << path;
    const engine::Box box = button->get<engine::Rect>()->box();
    const glm::vec3 middle = button->transform().toWorld(glm::vec3((box.low + box.high) / 2.0f, 0));
    fingers.tap(engine::Camera::forLayer(engine::Layer::Interface)->worldToScreen(middle));
  }
  glm::vec2 at(int32_t x, int32_t y) {
    return camera->worldToScreen({static_cast<float>(x) + 0.5f, 0, static_cast<float>(y) + 0.5f});
  }
  void carry(TileCoordinates from, TileCoordinates to) {
    start.HearOut();
    const glm::vec2 start = at(from.x, from.y), end = at(to.x, to.y);
    fingers.down(start);
    stage.frames(60);
    ASSERT_TRUE(MergeHandleViewModel::Active());
    for (const float share : {0.3f, 0.7f, 1.0f}) {
      fingers.move(glm::mix(start, end, share));
      stage.frame();
    }
    fingers.up(end);
    stage.frames(120);
  }
  // How far the city moves towards a touch that holds this tile at the right edge of the screen.
  float broughtAlong(TileCoordinates tile) {
    start.HearOut();
    const glm::vec2 edge = glm::vec2(engine::screenSize()) * glm::vec2(0.97f, 0.5f);
    const auto looked = [this] { return root->GameboardCameraSystem->FocusPoint.Value(); };
    const glm::vec2 before = looked();
    fingers.down(at(tile.x, tile.y));
    stage.frames(60);
    fingers.move(edge);
    stage.frames(30);
    const glm::vec2 after = looked();
    fingers.up(edge);
    stage.frames(30);
    const glm::vec3 right = camera->transform().right();  // a touch that only drags the board moves it the other way
    return glm::dot(after - before, glm::vec2(right.x, right.z));
  }
  std::string standing(int32_t x, int32_t y) { return root->GameboardModel->Get({x, y})->Id.value_or(""); }

  kit::PlayedCity start;
  kit::Stage& stage = start.stage;
  kit::Fingers fingers{stage};
  ModelRoot* root = nullptr;
  engine::Camera* camera = nullptr;
};

TEST_F(Play, ThePlayerLaysRoadsMergesHomesAndCollectsCoins) {
  tapButton("Build");
  tapButton("Tools/Road");
  fingers.tap(at(-1, 0));
  fingers.tap(at(-1, -1));
  EXPECT_EQ(standing(-1, 0), "BuildingEmpty");  // only planned
  tapButton("Tools/Apply");
  stage.frames(30);
  EXPECT_EQ(standing(-1, 0), "BuildingRoad_0");
  EXPECT_EQ(root->LocalPlayerInfo->Blob.CompletedQuest.Value(), "Quest001");

  tapButton("Build");
  tapButton("Tools/Home");
  fingers.tap(at(-5, 0));
  fingers.tap(at(-4, 0));
  tapButton("Tools/Apply");
  EXPECT_EQ(standing(-5, 0), "BuildingHomeBasic_0");

  // A long press lifts it; where the touch ends it is placed, or merged with a matching building.
  stage.frames(600, 0.1);  // while they are built
  auto* home = root->ShownBoard->city.GetBuilding({-5, 0});
  ASSERT_TRUE(home);
  EXPECT_TRUE(home->below<Mood>(engine::Search::All)) << "new residents must show their mood";
  carry({-5, 0}, {-5, -1});
  EXPECT_EQ(standing(-5, 0), "BuildingEmpty");
  EXPECT_EQ(standing(-5, -1), "BuildingHomeBasic_0");
  carry({-5, -1}, {-4, 0});
  EXPECT_EQ(standing(-5, -1), "BuildingEmpty");
  EXPECT_EQ(standing(-4, 0), "BuildingHomeBasic_1");

  // People drive to the shop; the coins they leave there wait for a tap.
  const TileCoordinates shop(-8, -2);
  const auto waiting = [&] {
    constexpr int32_t kWorthATap = 8;
    return root->GameboardModel->GetTapToCollectObservable(shop.index).Items().valueOr("Coin", 0) >= kWorthATap;
  };
  start.HearOut();
  for (int i = 0; i < 6000 && !waiting(); ++i) stage.frame(0.1);
  ASSERT_TRUE(waiting());
  start.HearOut();  // the next quest may have been told meanwhile
  stage.frames(90);
  const int32_t coins = root->LocalPlayerInfo->Blob.GetInventoryAmount("Coin");
  stage.app->world().first<CityHand>()->TapAgent = nullptr;  // a guest at the door would get the tap
  fingers.tap(at(shop.x, shop.y));
  stage.frame();
  EXPECT_GT(root->LocalPlayerInfo->Blob.GetInventoryAmount("Coin"), coins);
  EXPECT_FALSE(root->GameboardModel->City()->TapToCollect.contains(shop.index));
}

TEST_F(Play, ABuildingIsHeardUnlessItGivesItsCoins) {
  const TileCoordinates shop(-8, -2);
  std::vector<std::string> heard;
  const auto hears = AudioRaised().on([&](const AudioRequest& sound) { heard.emplace_back(sound.id); });
  for (const auto& [coins, sound] : {std::pair{3, "TapShop"}, {12, "BuildingCoinTap"}}) {
    root->GameboardModel->GetTapToCollectObservable(shop.index).Set("Coin", coins);
    stage.frames(90);
    heard.clear();
    fingers.tap(at(shop.x, shop.y));
    for (const char* one : {"TapShop", "BuildingCoinTap"})
      EXPECT_EQ(std::ranges::count(heard, one), std::string_view(one) == sound) << coins << " " << one;
    if (GameController* look = ToDoList::Instance().Controller()) look->OnBackButton();
    stage.frames(90);
  }
}

TEST_F(Play, HammersAreHeardOnlyAtSitesThatAreSoonDone) {
  int heard = 0;
  const auto hears = AudioRaised().on([&](const AudioRequest& sound) { heard += sound.id == "ConstructionWork"; });
  const auto heardAt = [&](int32_t x, int secondsToGo) {
    const auto site = std::make_shared<TileData>("BuildingHomeBasic_0", 7);
    site->ConstructionTime = base::offsetNow().plusSeconds(secondsToGo);
    root->TransactionProcessor
        ->CommitAsync(std::make_shared<ModifyCity>(root->GameboardModel->CityId.Value(),
                                                   std::vector<ModifyCityAction>{{x, 0, site}}))
        .value();
    heard = 0;
    stage.frames(200, 0.1);
    return heard;
  };
  EXPECT_EQ(heardAt(-5, 72000), 0);
  EXPECT_GE(heardAt(-4, 60), 3);
}

TEST_F(Play, TheFirstQuestUnlocksTheCamera) {
  const GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  const auto dragged = [&] {
    const glm::vec2 before = camera.FocusPoint.Value(), middle = glm::vec2(engine::screenSize()) / 2.0f;
    fingers.drag(middle, middle * 0.4f, 12);
    stage.frames(60);
    return glm::distance(camera.FocusPoint.Value(), before);
  };
  const glm::vec2 begins = camera.FocusPoint.Value();
  EXPECT_EQ(dragged(), 0);
  fingers.tap(at(-8, -2));
  stage.frames(60);
  EXPECT_GT(glm::distance(camera.FocusPoint.Value(), begins), 1) << "the game may still move the camera to a house";
  ToDoList::Instance().Controller()->OnBackButton();
  stage.frames(90);
  EXPECT_LT(glm::distance(camera.FocusPoint.Value(), begins), 0.01f) << "but the camera returns from there";
  root->LocalPlayerInfo->Blob.Flags.Set("camera", 1);
  EXPECT_GT(dragged(), 0.5f);
}

TEST_F(Play, ACameraThatIsHeldGivesWayALittleAndComesBack) {
  const glm::vec2 middle = glm::vec2(engine::screenSize()) / 2.0f, rests = at(-8, -2);
  const auto pulled = [&] { return glm::distance(at(-8, -2), rests); };
  fingers.down(middle);
  stage.frame();
  for (float way = 30; way <= 300; way += 30) {
    fingers.move(middle + glm::vec2(way, 0));
    stage.frame();
  }
  EXPECT_GT(pulled(), 5);
  EXPECT_LT(pulled(), 150) << "the board resists instead of following the finger";
  fingers.up(middle + glm::vec2(300, 0));
  stage.frames(90);
  EXPECT_LT(pulled(), 0.1f);

  for (const int finger : {0, 1}) fingers.down(middle, finger);
  stage.frame();
  fingers.move(middle + glm::vec2(0, 300), 1);
  stage.frame();
  EXPECT_GT(pulled(), 2) << "two fingers meet the same resistance";
  for (const int finger : {0, 1}) fingers.up(middle, finger);
  stage.frames(90);
  EXPECT_LT(pulled(), 0.1f);
}

// Wherever the city is dragged, and from any height: a third of the view below the counters is land.
TEST_F(Play, TheCameraCannotLoseSightOfTheLand) {
  root->LocalPlayerInfo->Blob.Flags.Set("camera", 1);
  const auto& controller = *camera->object().get<GameboardCameraController>();
  const glm::vec2 size(engine::screenSize()), middle = size / 2.0f;
  for (const float zoom : {0.4f, 0.76f, 1.0f}) {
    root->GameboardCameraSystem->Zoom.SetValue(zoom);
    for (const glm::vec2 way : {glm::vec2(1, 0), {-1, 0}, {0, 1}, {0, -1}, {1, 1}, {1, -1}, {-1, 1}, {-1, -1}}) {
      start.HearOut();
      for (int i = 0; i < 8; ++i) fingers.drag(middle - way * middle * 0.6f, middle + way * middle * 0.6f, 12);
      stage.frames(60);
      int land = 0, all = 0;
      for (float x = 0.05f; x < 1; x += 0.1f) {
        for (float y = 0.05f; y < 0.75f; y += 0.1f, ++all) {
          const auto ground = controller.GroundAt(size * glm::vec2(x, y));
          if (!ground) continue;
          const TileCoordinates tile(static_cast<int32_t>(std::floor(ground->x)),
                                     static_cast<int32_t>(std::floor(ground->z)));
          land += root->GameboardModel->Get(tile) && root->LandSubdivisionSystem->IsUnlocked(tile.index);
        }
      }
      EXPECT_GT(land * 100 / all, 30) << zoom << " " << way.x << " " << way.y;
    }
  }
}

TEST_F(Play, WhatRisesAtTheEdgeOfThePictureIsBroughtIntoIt) {
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.HeldByTutorial = {};
  const TileCoordinates shop(-8, -2);
  constexpr float kRoof = 1.5f;
  const auto fits = [&] {
    return FreeRoom::ShareFor(PictureOf(*root->ProtoDB, *root->GameboardModel, shop, kRoof)) >= 1;
  };
  const auto moves = [&] {
    const glm::vec2 rests = camera.FocusPoint.Value();
    BringIntoPicture(*root, shop, kRoof);
    stage.frames(90);
    return camera.FocusPoint.Value() != rests;
  };
  struct Case {
    glm::vec2 aside;
    bool isCut;  // else it is far below the counters, or off the screen: the player looks at something else
  };
  for (const auto& [aside, isCut] :
       {Case{{2.5f, -2.5f}, true}, {{-2.5f, 2.5f}, true}, {{-6, -6}, false}, {{-3.5f, 3.5f}, false}}) {
    start.HearOut();
    camera.LookAtMe(glm::vec2(shop.x, shop.y) + aside, 0.1f);
    stage.frames(30);
    ASSERT_FALSE(fits());
    EXPECT_EQ(moves(), isCut) << aside.x;
    EXPECT_EQ(fits(), isCut) << aside.x;
    EXPECT_FALSE(moves()) << "it is already visible, or the player is looking elsewhere";
  }
}

TEST_F(Play, AStreetGoesOnFromTheEdgeOfTheScreen) {
  root->GameboardCameraSystem->HeldByTutorial = {};
  root->LocalPlayerInfo->Blob.CompletedQuest.SetValue("Quest012");  // the first road has been built
  stage.frames(120);
  tapButton("Build");
  tapButton("Tools/Road");
  EXPECT_GT(broughtAlong({-4, 1}), 0.2f);
  EXPECT_GT(root->BuildModeModel->GetPlanningCount(), 0);
  EXPECT_EQ(CameraLockSystem::Instance().State.Value(), CameraLockSystem::LockState::FREE)
      << "the board can be moved again";
}

TEST_F(Play, AHouseIsCarriedOnFromTheEdgeOfTheScreen) {
  root->GameboardCameraSystem->HeldByTutorial = {};
  root->LocalPlayerInfo->Blob.CompletedQuest.SetValue("Quest012");  // from then on buildings can be lifted
  stage.frames(120);
  EXPECT_GT(broughtAlong({-8, -2}), 0.2f);
}

TEST_F(Play, TheBoardFollowsOnlyADeliberateDrag) {
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.HeldByTutorial = {};
  const TileCoordinates shop(-8, -2);
  camera.LookAtMe({shop.x, shop.y}, 0.1f);
  stage.frames(30);
  const glm::vec2 pressed = at(shop.x, shop.y);
  fingers.down(pressed);
  stage.frame();
  const auto follows = [&](float pixels) {
    fingers.move(pressed + glm::vec2(pixels, 0));
    stage.frame();
    return at(shop.x, shop.y).x - pressed.x;
  };
  EXPECT_NEAR(follows(10), 3.9f, 0.3f) << "a short movement may just be a trembling finger";
  EXPECT_NEAR(follows(60), 60, 0.5f);
  for (float way = 90; way < 400; way += 30) follows(way);
  const glm::vec2 left = camera.FocusPoint.Value();
  fingers.up(pressed + glm::vec2(390, 0));
  stage.frames(40);
  EXPECT_GT(glm::distance(camera.FocusPoint.Value(), left), 0.2f) << "the board keeps gliding";
  EXPECT_FALSE(root->GameboardInputSystem->Inspecting()) << "the player did not tap the shop under the finger";
  const glm::vec2 rests = camera.FocusPoint.Value();
  stage.frames(10);
  EXPECT_EQ(camera.FocusPoint.Value(), rests);
}

TEST_F(Play, WhenOneOfTwoFingersLiftsTheOtherOneContinues) {
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.HeldByTutorial = {};
  const glm::vec2 middle = glm::vec2(engine::screenSize()) / 2.0f;
  struct Case {
    const char* what;
    float from, to;  // half the distance between the fingers
  };
  for (const Case& one : {Case{"apart", 100, 200}, Case{"far apart", 50, 500}, Case{"together", 400, 60}}) {
    for (const int first : {0, 1}) {
      SCOPED_TRACE(std::string(one.what) + ", finger " + std::to_string(first) + " lifts first");
      start.HearOut();
      const auto place = [&](int finger, float way) { return middle + glm::vec2(finger == 0 ? -way : way, 0); };
      for (const int finger : {0, 1}) fingers.down(place(finger, one.from), finger);
      stage.frame();
      for (int step = 1; step <= 10; ++step) {
        const float way = glm::mix(one.from, one.to, static_cast<float>(step) / 10);
        for (const int finger : {0, 1}) fingers.move(place(finger, way), finger);
        stage.frame();
        EXPECT_GE(camera.Zoom.Value(), 0);
        EXPECT_LE(camera.Zoom.Value(), 1);
      }
      fingers.up(place(first, one.to), first);
      stage.frame();
      const int other = 1 - first;
      const glm::vec2 before = at(-8, -2);
      for (int step = 1; step <= 3; ++step) {
        fingers.move(place(other, one.to) + glm::vec2(2.0f * static_cast<float>(step), 0), other);
        stage.frame();
      }
      EXPECT_LT(glm::distance(at(-8, -2), before), 20);
      fingers.up(place(other, one.to), other);
      stage.frames(60);
    }
  }
}

TEST_F(Play, TheWheelBringsWhatThePointerShowsNearer) {
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.HeldByTutorial = {};
  const glm::vec2 size(engine::screenSize());
  for (const TileCoordinates house : {TileCoordinates(-5, 2), TileCoordinates(-1, -1), TileCoordinates(2, 3)}) {
    camera.Zoom.SetValue(0.1f);
    stage.frames(60);
    const glm::vec2 pointer = at(house.x, house.y);
    for (int step = 0; step < 10; ++step) {
      this->camera->object().need<GameboardCameraController>().OnScroll(pointer, 100);
      stage.frame();
    }
    EXPECT_EQ(camera.Zoom.Value(), 1);
    EXPECT_LT(glm::distance(at(house.x, house.y), size / 2.0f), 0.3f * size.y) << house.x;
  }
}

// The game may show a place so far out that the player could not drag there. From there the camera glides back.
TEST_F(Play, ZoomingDoesNotTearTheCameraFromTheBorder) {
  GameboardCameraSystem& system = *root->GameboardCameraSystem;
  system.HeldByTutorial = {};
  auto& controller = camera->object().need<GameboardCameraController>();
  const glm::vec2 middle = glm::vec2(engine::screenSize()) / 2.0f, border(9, -9);
  const engine::PointerEvent twist{.position = {0.01f, 300}, .pressPosition = {0, 300}};
  const std::pair<const char*, std::function<void()>> gestures[] = {
      {"a twist", [&] { controller.OnTwistPinch(twist); }}, {"the wheel", [&] { controller.OnScroll(middle, 10); }}};
  for (const auto& [what, move] : gestures) {
    system.Zoom.SetValue(0.5f);
    system.LookAtMe(border, 0.1f);
    stage.frames(30);
    move();
    stage.frame();
    EXPECT_LT(glm::distance(system.FocusPoint.Value(), border), 1.5f) << what;
  }
}

TEST_F(Play, TheCameraComesNearerAsSoonAsTheWindowIsWide) {
  GameboardCameraSystem& system = *root->GameboardCameraSystem;
  system.Zoom.SetValue(0.6f);
  stage.frames(60);
  const float before = camera->transform().position().y;
  const glm::ivec2 phone = engine::screenSize();
  engine::setScreenSize({1920, 1080});
  stage.frame();
  EXPECT_LT(camera->transform().position().y, 0.7f * before);
  engine::setScreenSize(phone);
  stage.frame();
  EXPECT_FLOAT_EQ(camera->transform().position().y, before);
}

TEST_F(Play, ADragNearTheHorizonDoesNotThrowTheCameraIntoTheHills) {
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.HeldByTutorial = {};
  const auto* settings = this->camera->object().below<GameboardCameraSettings>();
  camera.Zoom.SetValue(1);
  camera.SetPitch(1);
  stage.frames(30);
  const glm::vec2 size(engine::screenSize());
  for (const float from : {0.98f, 0.75f, 0.6f}) {  // share of the height: sky, last houses, middle of the city
    glm::vec2 finger = size * glm::vec2(0.5f, from), before = camera.FocusPoint.Value();
    fingers.down(finger);
    for (; finger.y > size.y * 0.1f; finger.y -= 20) {
      fingers.move(finger);
      stage.frame();
      const glm::vec2 now = camera.FocusPoint.Value();
      EXPECT_LT(glm::distance(now, std::exchange(before, now)), 1.5f) << from;
      EXPECT_LT(glm::distance(now, settings->ClampFocusPoint(now)), 3.1f) << from;
    }
    fingers.up(finger);
    stage.frames(60);
  }
}

// A lorry that stopped somewhere before it became visible has nothing left to drop there.
TEST_F(Play, ALorryThatIsUnderWayKeepsToItsTimes) {
  PlayerBlob& save = root->LocalPlayerInfo->Blob;
  for (const char* flag : {"cars", "recalculating"}) save.Flags.Set(flag, 1);
  for (const int32_t plot : root->GameboardModel->empty) {
    const TileCoordinates tile(plot);
    if (!root->LandSubdivisionSystem->IsUnlocked(plot) || !root->GameboardModel->IsRoad(tile + TileCoordinates(0, 1)))
      continue;
    root->GameboardModel->City()->TileDict.Set(plot, std::make_shared<TileData>("BuildingFactory_0", 5));
    break;
  }
  const Car* lorry = nullptr;
  const auto hasCalled = [&] {
    for (const CitySim::AgentPtr& agent : root->CitySim->Agents()) {
      lorry = dynamic_cast<const Car*>(&*agent);
      if (lorry && !lorry->Interactions().empty() && lorry->OnTheWay() > lorry->Interactions().back().time + 1)
        return true;
    }
    return false;
  };
  for (int i = 0; i < 9000 && !hasCalled(); ++i) stage.frame(0.05);
  ASSERT_TRUE(hasCalled());
  const size_t events = lorry->Timeline.Count();
  engine::makeObject("Late", &root->ShownBoard->root).add<CityLife>().Attach(*root);
  stage.frame();
  EXPECT_LE(lorry->Timeline.Count(), events);
}

// For each kind of ground, and also where a lesson points elsewhere: the tile moves, and there is a sound.
TEST_F(Play, EveryTapIsAnsweredWithinAFrame) {
  const TileCoordinates shop(-8, -2);
  const TileSet onlyShop{shop.index};
  const InputLimits::Roots onlyButton{engine::Ref<engine::SceneObject>(&engine::makeObject("Button"))};
  InputLimits& limits = InputSystem::Instance().Limits;
  struct Case {
    const char* what;
    glm::vec3 camera, turned;
    const TileSet* tiles;
    const InputLimits::Roots* buttons;
    const char* effect;
  };
  const glm::vec3 overStreet{-3.02f, 9, 1.5f}, overSea{-40, 9, 0}, down{89, 0, 0};
  for (const Case& one :
       {Case{"street", overStreet, down, nullptr, nullptr, "TapLand(Clone)"},
        Case{"sea", overSea, down, nullptr, nullptr, "TapWater(Clone)"},
        Case{"sky", overStreet, {-60, 0, 0}, nullptr, nullptr, "TapSky(Clone)"},
        Case{"beside the place that is shown", overStreet, down, &onlyShop, nullptr, "TapLand(Clone)"},
        Case{"beside the button that is shown", overStreet, down, nullptr, &onlyButton, "TapLand(Clone)"}}) {
    start.HearOut();
    limits.HintTiles = [&] { return one.tiles; };
    limits.HintUI = [&] { return one.buttons; };
    camera->transform().setPosition(one.camera);
    camera->transform().setEuler(one.turned);
    fingers.tap(glm::vec2(engine::screenSize()) / 2.0f);
    engine::SceneObject* answer = stage.app->world().find(one.effect);
    EXPECT_TRUE(answer) << one.what;
    if (answer) engine::destroyNow(answer);
  }
  limits.HintTiles = {}, limits.HintUI = {};
}

TEST_F(Play, ABirdOnAPondTurnsToThePlayerAndHops) {
  engine::SceneObject* land = nullptr;
  root->ShownBoard->land.ForEach([&](TileCoordinates tile, const GameboardView::Data& shown) {
    if (shown.go && root->GameboardModel->empty.contains(tile.index)) land = shown.go.get();
  });
  ASSERT_TRUE(land);
  const auto pond = engine::load<engine::SceneObject>("board/pond");
  engine::Transform& duck = engine::copy(*pond, land).child("Duck").transform();
  const glm::vec3 swims = duck.position();
  start.HearOut();
  camera->transform().setPosition(swims + glm::vec3(0, 3, -3));
  camera->transform().setEuler({45, 0, 0});
  fingers.tap(camera->worldToScreen(swims + glm::vec3(0, 0.05f, 0)));
  stage.frames(10);
  EXPECT_GT(duck.position().y, swims.y + 0.05f);
  EXPECT_LT(duck.forward().z, -0.9f);
  stage.frames(90);
  EXPECT_EQ(duck.position(), swims);
}

TEST_F(Play, ATreeInFrontOfAShopSwaysWhenTheShopIsTapped) {
  const GameboardView::Data* land = nullptr;
  root->ShownBoard->land.ForEach([&](TileCoordinates, const GameboardView::Data& shown) {
    if (shown.go) land = &shown;
  });
  ASSERT_TRUE(land);
  start.HearOut();
  const glm::vec3 shop(-7.5f, 0.3f, -1.5f), toPlayer = glm::normalize(camera->transform().position() - shop);
  const auto plant = [&](float distance) -> engine::Transform& {
    engine::SceneObject& tree = engine::copy(*engine::load<engine::SceneObject>("models/tree_street"), land->go.get());
    tree.getOrAdd<Sway>();
    tree.transform().setPosition(shop + toPlayer * distance - glm::vec3(0, 0.1f, 0));
    return tree.transform();
  };
  const engine::Transform &before = plant(1), &behind = plant(-2);
  const glm::quat rests = before.rotation();
  fingers.tap(camera->worldToScreen(shop + toPlayer));
  stage.frames(5);
  EXPECT_TRUE(root->GameboardInputSystem->Inspecting());
  EXPECT_NE(before.rotation(), rests);
  EXPECT_EQ(behind.rotation(), rests);
}

TEST_F(Play, TheFirstRichCarCarriesABubbleAndATruckJumps) {
  PlayerBlob& save = root->LocalPlayerInfo->Blob;
  save.CompletedQuest.SetValue("Quest012");  // from then on they can be tapped
  for (const char* flag : {"camera", "cars", "recalculating"}) save.Flags.Set(flag, 1);
  const auto& life = *stage.app->world().first<CityLife>();
  const auto bubbleOver = [&](const engine::SceneObject& car) {
    const auto all = stage.app->world().all<GuitarPick>();
    return std::ranges::any_of(all, [&](const GuitarPick* pick) { return pick->Owner.get() == &car; });
  };
  const auto& hint = *root->City->CarTapReminder;
  for (int i = 0; i < 9000 && !hint.TaggedCar(); ++i) stage.frame(0.05);
  ASSERT_TRUE(hint.TaggedCar());
  stage.frames(2);
  const engine::Ref<engine::SceneObject> car(life.ViewOf(*hint.TaggedCar()));
  ASSERT_TRUE(car);
  EXPECT_TRUE(bubbleOver(*car));
  root->City->CarTapReminder->ConsumeCarTapReminder();
  stage.frames(2);
  EXPECT_FALSE(bubbleOver(*car));

  for (int cars = 0; cars < 9; ++cars)
    root->CitySim->UseCar(TileCoordinates(-5, 2).index);  // after many cars, a truck comes
  CitySim::AgentPtr truck;
  const auto onRoad = [&] {
    for (const CitySim::AgentPtr& agent : root->CitySim->Agents())
      if (agent->Kind() == AgentKind::MovingTruck && !agent->IsHidden()) truck = agent;
    return truck != nullptr;
  };
  for (int i = 0; i < 9000 && !onRoad(); ++i) stage.frame(0.05);
  ASSERT_TRUE(truck);
  stage.frames(40);  // until it is fully visible
  const engine::SceneObject& shown = *life.ViewOf(*truck);
  const float stands = shown.transform().position().y;
  const auto sparkles = [&] {
    return std::ranges::any_of(stage.app->world().all<CarLoad>(),
                               [](const CarLoad* load) { return !load->coins && load->GetSparkleEmissionRate() > 0; });
  };
  EXPECT_TRUE(sparkles());
  stage.app->world().first<CityLife>()->Touch(*truck);
  stage.frame();
  EXPECT_FALSE(sparkles()) << "there is nothing left to collect";
  float highest = 0;
  for (int i = 0; i < 30; ++i) {
    stage.frame();
    EXPECT_TRUE(shown.active()) << "its passengers are out, but it must stay visible";
    highest = std::max(highest, shown.transform().position().y);
  }
  EXPECT_GT(highest, stands + 0.05f);
}

TEST_F(Play, ABubbleOverAHeroDoesNotBlink) {
  CitySim& sim = *root->CitySim;
  const auto data = std::make_shared<CitizenData>();
  data->Id = "CitizenGardener", data->Number = 7;
  data->Level = 99;  // too high for any offer but those made here
  const int32_t home = TileCoordinates(-5, 2).index, shop = TileCoordinates(-8, -2).index;
  const auto way = [&](int32_t from, int32_t to) { return sim.Routing.Route(from)->find(to)->Walk(); };
  struct Case {
    const char* what;
    float inShop, offered;  // seconds there; seconds before the end of the trip
    std::string changes;    // '+': the bubble appears, '-': it disappears
  };
  for (const Case& one : {Case{"only looks into the shop", 1.25f, 60, "+-"}, Case{"stays in the shop", 3, 60, "+-+-"},
                          Case{"is almost home when the offer comes", 0, 1.5f, ""}}) {
    start.HearOut();
    Route route{way(home, shop), {}, {}};
    route.stops.push_back({static_cast<int32_t>(route.data.size()) - 1, one.inShop});
    const auto back = way(shop, home);
    route.data.insert(route.data.end(), back.begin() + 1, back.end());
    const auto hero = Citizen::Make(sim, data, route, 0);
    const auto isOut = [&] { return sim.Heroes.IsWandering(data->Number); };
    for (int i = 0; i < 600 && !isOut(); ++i) stage.frame(0.05);
    ASSERT_TRUE(isOut());
    std::string changes;
    for (bool isShown = false; isOut(); stage.frame(0.05)) {
      if (!hero->IsPicked() && hero->OnTheWay() > hero->Plan().Seconds() - one.offered)
        hero->SetActions({"GardenerWaters"});
      const engine::SceneObject* shown = stage.app->world().first<CityLife>()->ViewOf(*hero);
      const bool isNow = shown && std::ranges::any_of(GuitarPick::OwnedBy(*shown), &GuitarPick::IsWanted);
      if (std::exchange(isShown, isNow) != isNow) changes += isNow ? '+' : '-';
    }
    EXPECT_EQ(changes, one.changes) << "the hero " << one.what;
  }
}

// The guests of a park use a neighbour's gate, so that nothing rises from its lawn.
TEST_F(Play, OnlyWallsHaveGates) {
  const GameboardModel& board = *root->GameboardModel;
  const TileCoordinates plot(board.GetTilesById("BuildingHomeBasic_0")->items().front());
  const auto road = std::ranges::find_if(TileCoordinates::CardinalNeighbors,
                                         [&](TileCoordinates step) { return board.IsRoad(plot + step); });
  ASSERT_NE(road, TileCoordinates::CardinalNeighbors.end());
  const auto hasGate = [&](bool drives) { return root->CitySim->HasGate(plot + *road, plot, drives); };
  EXPECT_TRUE(hasGate(true) && hasGate(false));
  const TilePtr park = board.Get(plot.index)->Clone();
  park->Id = "BuildingPark_0";
  root->CitySim->Commit(
      std::make_shared<ModifyCity>(board.CityId.Value(), std::vector{ModifyCityAction{plot.x, plot.y, park}}));
  stage.frames(5);
  EXPECT_FALSE(hasGate(true) || hasGate(false));
}

TEST_F(Play, WhatGuestsBringRisesOverALandmarkFromEachOfItsTiles) {
  const TileCoordinates first(-5, 0), second(-4, 0);
  const auto library = std::make_shared<TileData>("BuildingLibrary", 0),
             rest = std::make_shared<TileData>("BuildingLibrary", TileReference::X);
  root->CitySim->Commit(std::make_shared<ModifyCity>(
      root->GameboardModel->CityId.Value(),
      std::vector<ModifyCityAction>{{first.x, first.y, library}, {second.x, second.y, rest}}));
  stage.frames(5);
  engine::SceneObject* shown = root->ShownBoard->city.GetBuilding(first);
  ASSERT_TRUE(shown);
  const auto& coin = *root->ProtoDB->GetDataByTypeAndId<ProtoCityItem>("Coin");
  for (const TileCoordinates tile : {first, second})
    root->CitySim->Earnings.Earned.raise({.index = tile.index, .shownAt = tile.index}, coin, 1);
  EXPECT_EQ(BlipQueue::Of(*shown).WaitingCount(), 2u);
}

TEST_F(Play, TheCameraFollowsACarUntilTheToolsOpen) {
  for (const char* flag : {"camera", "cars", "recalculating"}) root->LocalPlayerInfo->Blob.Flags.Set(flag, 1);
  const auto& life = *stage.app->world().first<CityLife>();
  CitySim::AgentPtr car;
  const auto drives = [&] {
    for (const CitySim::AgentPtr& agent : root->CitySim->Agents())
      if (agent->Kind() == AgentKind::Car && agent->OnTheWay() < 2) car = agent;
    return car != nullptr;
  };
  for (int i = 0; i < 9000 && !drives(); ++i) stage.frame(0.05);
  ASSERT_TRUE(car);
  start.HearOut();
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.followTransform = engine::Ref<engine::SceneObject>(life.ViewOf(*car));
  stage.frames(60);
  EXPECT_TRUE(camera.followTransform);
  EXPECT_LT(glm::distance(camera.FocusPoint.Value(), camera.ClampFocusPoint(car->Sample().position)), 0.1f);
  ShowBuildTools();
  stage.frames(10);
  EXPECT_TRUE(life.ViewOf(*car)) << "the car keeps driving";
  EXPECT_FALSE(camera.followTransform);
}

TEST_F(Play, ACarBehindATreeIsNotTapped) {
  for (const char* flag : {"camera", "cars", "recalculating"}) root->LocalPlayerInfo->Blob.Flags.Set(flag, 1);
  auto& life = *stage.app->world().first<CityLife>();
  const auto middleOf = [](const engine::SceneObject& car) {
    return car.transform().position() + glm::vec3(0, 0.08f, 0);
  };
  const engine::SceneObject* car = nullptr;
  const auto isSeen = [&](const engine::SceneObject* one) {
    return one && one->active() &&
           IsOnTop(camera->ray(glm::vec2(camera->worldToScreen(middleOf(*one)))), *one, *root->ShownBoard);
  };
  for (int i = 0; i < 9000 && !car; ++i) {
    stage.frame(0.05);
    for (const CitySim::AgentPtr& agent : root->CitySim->Agents())
      if (agent->Kind() == AgentKind::Car && isSeen(life.ViewOf(*agent))) car = life.ViewOf(*agent);
  }
  ASSERT_TRUE(car);
  const glm::vec3 place = middleOf(*car), toPlayer = glm::normalize(camera->transform().position() - place);
  const glm::vec2 finger(camera->worldToScreen(place));
  engine::SceneObject& tree = engine::copy(*engine::load<engine::SceneObject>("models/tree_street"),
                                           root->ShownBoard->city.GetBuilding(TileCoordinates(-5, 2)));
  tree.transform().setPosition(place + toPlayer - glm::vec3(0, 0.12f, 0));
  EXPECT_FALSE(life.Tap(*camera, finger));
  engine::destroyNow(&tree);
  EXPECT_TRUE(life.Tap(*camera, finger));
}

TEST_F(Play, ATapOpensOnlyTheHouseThatItMeetsAndMayOpen) {
  const TileCoordinates shop(-8, -2);
  const TileSet onlyShop{shop.index}, onlyOther{TileCoordinates(-8, 2).index};
  const InputLimits::Roots city{InputSystem::Instance().CatchAllObject};
  InputLimits& limits = InputSystem::Instance().Limits;
  struct Case {
    const char* what;
    const TileSet* tiles;
    const InputLimits::Roots* screen;
    bool sky, opens;
  };
  for (const Case& one : {Case{"the sky", nullptr, nullptr, true, false},
                          Case{"another tile is shown", &onlyOther, nullptr, false, false},
                          Case{"a button is shown", nullptr, &city, false, false},
                          Case{"this tile is shown", &onlyShop, nullptr, false, true}}) {
    start.HearOut();
    limits.HintTiles = [&] { return one.tiles; };
    limits.HintUI = [&] { return one.screen; };
    const glm::vec2 finger = at(shop.x, shop.y);
    const glm::vec3 stands = camera->transform().localEuler();
    if (one.sky) camera->transform().setLocalEuler({-60, 0, 0});
    fingers.tap(finger);
    EXPECT_EQ(root->GameboardInputSystem->Inspecting(), one.opens) << one.what;
    camera->transform().setLocalEuler(stands);
  }
  limits.HintTiles = {}, limits.HintUI = {};
}

TEST_F(Play, BuildingsSignsAndLockedLandMayAnswerTapsThemselves) {
  const TileCoordinates shop(-8, -2), sign(4, 1), meadow(5, 4);
  root->GameboardCameraSystem->HeldByTutorial = {};
  const ShownBoard& board = *root->ShownBoard;
  BoardLook& look = *engine::load<BoardLook>("board/look");
  const auto original = look.EmptyLockedSign;
  look.EmptyLockedSign = engine::copy(*original);
  look.EmptyLockedSign->add<OwnAnswer>();
  root->LandSubdivisionSystem->SubdivisionVisualRefresh.raise(sign);
  stage.frames(2);
  look.EmptyLockedSign = original;
  ASSERT_TRUE(board.land.SignAt(sign)->get<OwnAnswer>());
  EXPECT_EQ(board.land.SignAt(sign)->get<OwnAnswer>()->starts, 1);
  for (const auto& [tile, shown] : {std::pair{shop, board.city.GetBuilding(shop)},
                                    {sign, board.land.SignAt(sign)},
                                    {meadow, board.land.find(meadow)->go.get()}}) {
    start.HearOut();
    root->GameboardCameraSystem->LookAtMe({tile.x, tile.y}, 0.1f);
    stage.frames(30);
    auto& answer = shown->getOrAdd<OwnAnswer>();
    fingers.tap(at(tile.x, tile.y));
    EXPECT_EQ(answer.taps, std::vector{tile});
    EXPECT_FALSE(root->GameboardInputSystem->Inspecting()) << "the tap has been answered";
  }
}

TEST_F(Play, TheSignOfNewLandGetsTheTapInsteadOfPassers) {
  constexpr TileCoordinates kSign(4, 1);
  root->GameboardCameraSystem->HeldByTutorial = {};
  start.HearOut();
  root->GameboardCameraSystem->LookAtMe({kSign.x, kSign.y}, 0.1f);
  stage.frames(30);
  stage.app->world().first<CityHand>()->TapAgent = [](const engine::Camera&, glm::vec2) { return true; };
  auto& answer = root->ShownBoard->land.SignAt(kSign)->getOrAdd<OwnAnswer>();
  fingers.tap(at(kSign.x, kSign.y));
  EXPECT_EQ(answer.taps, std::vector{kSign});
}

TEST_F(Play, LandThatIsReachedOpensWhereverItIsTapped) {
  const TileCoordinates sign(4, 1), meadow(5, 4);
  const LandSubdivisionSystem& lands = *root->LandSubdivisionSystem;
  const int32_t needed = lands.GetSubdivision(sign.index)->UnlockAmount;
  root->GameboardCameraSystem->HeldByTutorial = {};
  for (const int32_t missing : {1, 0}) {
    start.HearOut();
    root->GameboardCameraSystem->LookAtMe({meadow.x, meadow.y}, 0.1f);
    stage.frames(30);
    root->GameboardModel->CityScore.SetValue(needed - missing);  // the tap is faster than the event about the score
    fingers.tap(at(meadow.x, meadow.y));
    EXPECT_EQ(root->GameboardInputSystem->Inspecting(), missing > 0) << "the panel shows what is missing";
    EXPECT_EQ(lands.IsUnlocked(meadow.index), missing == 0);
    if (GameController* look = ToDoList::Instance().Controller()) look->OnBackButton();
    stage.frames(90);
  }
}

TEST_F(Play, ASignThatHopsWhileItMakesWayComesBackWhole) {
  start.HearOut();
  root->LocalPlayerInfo->Blob.Flags.Set("camera", 1);
  root->GameboardCameraSystem->SetCameraFocus({4.5f, 1.5f});
  for (FreeRoom* room : engine::World::current().all<FreeRoom>()) room->object().setActive(false);
  stage.frames(60);
  engine::SceneObject& sign = *root->ShownBoard->land.SignAt({4, 1});
  const auto size = [&sign] { return sign.transform().localScale().x; };
  const float whole = size();
  ASSERT_GE(whole, 1);
  PlaceOverCity speech;
  for (int frame = 0; frame < 90; ++frame) {
    speech.Take(OverCity::Answer, {glm::vec2(-1e5f), glm::vec2(1e5f)});
    if (frame == 30) Bounce::Begin(sign);
    stage.frame();
    ASSERT_TRUE(frame < 20 || size() < 0.01f) << frame;
  }
  stage.frames(60);
  EXPECT_FLOAT_EQ(size(), whole);
}

TEST_F(Play, AHouseFoldsDownWhileItHidesAWatchedAgent) {
  const TileCoordinates home(-5, 2);
  engine::SceneObject* house = root->ShownBoard->city.GetBuilding(home);
  ASSERT_TRUE(house);
  const glm::vec3 stands = house->transform().position(), ahead = camera->transform().forward();
  const glm::vec2 behind = glm::normalize(glm::vec2(ahead.x, ahead.z)) * 0.75f;
  auto& sight = *start.stage.app->world().first<ClearSight>();
  const glm::vec2 beside = glm::vec2(-behind.y, behind.x) * 1.2f;
  const auto heightWhen = [&](const glm::vec2& way, float aside = 0) {
    sight.Watched = [=] { return ClearSight::Watch{glm::vec2(stands.x, stands.z) + way, aside}; };
    stage.frames(120);  // after a while it rises again
    return house->transform().localScale().y;
  };
  const auto shownCoins = [&] {
    BlipQueue::Of(*house).AddBlip(*root->ProtoDB->GetDataByTypeAndId<ProtoCityItem>("Coin"), 2);
    stage.frames(3);
    return std::ranges::count_if(engine::World::current().all<Blip>(), [&](const Blip* coin) {
      const glm::vec3 away = coin->transform().position() - stands;
      return std::hypot(away.x, away.z) < 0.5f;
    });
  };
  EXPECT_LT(heightWhen(behind), 0.2f) << "someone is behind the house";
  EXPECT_EQ(shownCoins(), 0) << "they would float over the street";
  EXPECT_FLOAT_EQ(heightWhen(-behind), 1) << "someone is in front of the house";
  EXPECT_GE(shownCoins(), 2);
  EXPECT_FLOAT_EQ(heightWhen(behind + beside), 1) << "someone is next to the house";
  EXPECT_LT(heightWhen(behind + beside, 0.6f), 0.2f) << "a sign is half behind the house";

  sight.Watched = [=] { return ClearSight::Watch{.place = glm::vec2(stands.x, stands.z) + behind, .houses = false}; };
  stage.frames(120);
  EXPECT_FLOAT_EQ(house->transform().localScale().y, 1) << "only trees make way for a park";

  EXPECT_LT(heightWhen(behind), 0.2f);
  sight.Watched = [=] { return ClearSight::Watch{glm::vec2(stands.x, stands.z)}; };
  stage.frames(30);
  EXPECT_FLOAT_EQ(house->transform().localScale().y, 1) << "the player taps the folded house itself";

  EXPECT_LT(heightWhen(behind), 0.2f);
  sight.Watched = [] { return std::nullopt; };
  stage.frames(30);
  EXPECT_FLOAT_EQ(house->transform().localScale().y, 1) << "the house rises as soon as no one is behind it";

  EXPECT_FLOAT_EQ(heightWhen(-behind), 1);
  house->find("CoinAnchor")->transform().setLocalPosition({0, 3, 0});  // makes it a tower
  root->ShownBoard->city.Admire(stands + glm::vec3(behind.x, 0, behind.y) * 1.4f, 5);
  EXPECT_LT(heightWhen(-behind), 0.2f) << "there is a new house behind it";
  SpringsUp::Begin(*house);
  EXPECT_FLOAT_EQ(heightWhen(-behind), 1) << "the house itself is new";
  root->ShownBoard->city.Admire(stands, 0);
  EXPECT_FLOAT_EQ(heightWhen(-behind), 1);

  sight.Watched = [] { return std::nullopt; };
  engine::SceneObject* tower = nullptr;
  const auto raise = [&] {
    tower = root->ShownBoard->city.GetBuilding(home + TileCoordinates(-2, -1));  // a street, without its lamp
    if (engine::SceneObject* lamp = tower->find(GameboardView::kTree)) engine::destroyNow(lamp);
    engine::makeObject("CoinAnchor", tower).transform().setLocalPosition({0, 4, 0});
  };
  raise();
  root->GameboardModel->constructing.add(home.index);
  stage.frames(60);
  EXPECT_LT(tower->transform().localScale().y, 0.2f) << "there is a building site behind it";
  stage.frames(180);
  EXPECT_FLOAT_EQ(tower->transform().localScale().y, 1) << "building takes longer than the player watches";

  root->GameboardModel->constructing.remove(home.index);  // on a visit other building sites are shown
  stage.frame();
  root->GameboardModel->constructing.add(home.index);
  root->GameboardModel->OnGameboardInitialized.raise();
  stage.frames(2);
  raise();
  stage.frames(60);
  EXPECT_FLOAT_EQ(tower->transform().localScale().y, 1) << "nothing has been built behind it in the player's own city";
}

TEST_F(Play, ALampFoldsDownForAPersonButNotForACar) {
  engine::SceneObject* lamp = nullptr;
  root->ShownBoard->city.ForEach([&](TileCoordinates, const GameboardView::Data& shown) {
    if (shown.go && !lamp) lamp = shown.go->find(GameboardView::kTree);
  });
  ASSERT_TRUE(lamp);
  const glm::vec3 ahead = camera->transform().forward(), stands = lamp->transform().position();
  const glm::vec2 behind = glm::vec2(stands.x, stands.z) + glm::normalize(glm::vec2(ahead.x, ahead.z)) * 0.2f;
  auto& sight = *start.stage.app->world().first<ClearSight>();
  for (const bool isPerson : {false, true}) {
    sight.Watched = [=] { return ClearSight::Watch{.place = behind, .trees = isPerson}; };
    stage.frames(60);
    EXPECT_EQ(lamp->transform().localScale().y < 0.2f, isPerson);
  }
}

TEST_F(Play, LandThatBecameReadyWhileTheToolsWereOpenShinesOnceTheyClose) {
  const SubdivisionSign* sign = nullptr;
  for (const SubdivisionSign* one : engine::World::current().all<SubdivisionSign>())
    if (one->GetState() == SubdivisionSign::SignState::Locked && one->ReadyVFX) sign = one;
  ASSERT_TRUE(sign);
  ShowBuildTools();
  ASSERT_TRUE(start.until(ToolsAreOpen));
  root->GameboardModel->CityScore.SetValue(1'000'000);
  EXPECT_FALSE(sign->ReadyVFX->playing());
  ToDoList::Instance().Controller()->OnBackButton();
  EXPECT_TRUE(start.until([&] { return sign->ReadyVFX->playing(); }));
}

}  // namespace
}  // namespace game
