/*
 * Checks how a tapped building, car or person is inspected, from the planning of a turn to the
 * panel, its lights and the camera. The first tests plan rotations and glows on tiny maps drawn as
 * text, while the fixture's tests run a whole played town. There a test calls the input system or
 * a view model directly, runs stage frames so that screens and animations can catch up, and then
 * reads the panel, the board and the camera. The screen list, the panels and the UI context are
 * reached through global accessors, so a check depends on the frames that have run before it.
 */
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include <map>

#include "engine/device/screen.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/ui/label.h"
#include "game/city/agents/car.h"
#include "game/city/agents/city_sim.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/data/records/agents.h"
#include "game/data/records/loot.h"
#include "game/data/save/player_blob.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/city/city_life.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/inspect/building_bubble.h"
#include "game/play/inspect/citizen_card.h"
#include "game/play/inspect/glow.h"
#include "game/play/inspect/inspect_panel.h"
#include "game/play/inspect/inspect_screen.h"
#include "game/play/inspect/inspect_screens.h"
#include "game/play/inspect/rotation.h"
#include "game/play/markers/guitar_pick.h"
#include "game/shell/local_player_info.h"
#include "game/ui/context/ui_context.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/life/mood.h"
#include "tests/kit/changed_save.h"
#include "tests/kit/district/district.h"
#include "tests/kit/editable.h"
#include "tests/kit/scene/fingers.h"
#include "tests/kit/screens/empty_screen.h"
#include "tests/kit/screens/played_city.h"

namespace game {
namespace {

using kit::District;

// ---- turning -------------------------------------------------------------------------------------------------------

// "A" is two tiles long, along x from (1, 0).
struct Turning {
  // One string for each row of tiles, so the character at index x of row y is the tile (x, y).
  std::vector<std::string> map;
  // The expected plan in its exact order, one string for each action. "1,1 BuildingLong 2 0" is
  // tile (1, 1), with the part's offset as a number, then its rotation.
  std::vector<std::string> changes;  // tile, building, part, rotation
};

// A quarter turn is planned if the second half fits on (1, 1), otherwise a half turn on the same
// two tiles. In the first map (1, 1) is free, so (2, 0) is emptied, the origin gets rotation 1 and
// the other part goes to (1, 1). In the second map a "#" occupies (1, 1), and in the third there
// is no such row, so one action with rotation 2 is enough.
TEST(Inspect, TurnsABuildingWhereThereIsRoom) {
  const auto longHouse = [](ContentMaker& content) {
    auto& house = content.add<ProtoBuilding>("BuildingLong");
    house.ZoneData.emplace().Type = ZoneType::HOME;
    // One tile by two: a square house would cover the same tiles after a quarter turn and could
    // not test the search for room.
    house.ConstructionData.X = 1, house.ConstructionData.Z = 2;
  };
  for (const auto& [map, changes] : std::vector<Turning>{
           {{"....", "...."}, {"2,0 BuildingEmpty 0 0", "1,0 BuildingLong 0 1", "1,1 BuildingLong 2 0"}},
           {{"....", ".#.."}, {"1,0 BuildingLong 0 2"}},
           {{"...."}, {"1,0 BuildingLong 0 2"}}}) {
    District city(map, longHouse);
    const auto tile = std::make_shared<TileData>("BuildingLong", 0);
    // Both halves go into one transaction, so the board holds the origin at (1, 0) and its part at
    // (2, 0) before a turn is planned.
    city.device.processor()
        .CommitAsync(std::make_shared<ModifyCity>(
            city.board.CityId.Value(),
            std::vector<ModifyCityAction>{{1, 0, tile},
                                          {2, 0, std::make_shared<TileData>("BuildingLong", TileReference::X)}}))
        .value();
    std::vector<std::string> found;
    // The plan is only read here and not committed, so the second call below starts from the same
    // position.
    for (const ModifyCityAction& action : PlanRotation(city.db, city.board, {1, 0}))
      found.push_back(std::to_string(action.X) + "," + std::to_string(action.Z) + " " + action.Data->Id.value_or("") +
                      " " + std::to_string(static_cast<int>(action.Data->Offset)) + " " +
                      std::to_string(action.Data->Rotation));
    EXPECT_EQ(found, changes) << map.back();
    // With (1, 1) locked, the first map has to fall back to the half turn as well: its three
    // actions shrink to one. The other two maps had one already.
    city.board.IsUnlocked = [](int32_t tile) { return tile != District::at(1, 1); };
    EXPECT_EQ(PlanRotation(city.db, city.board, {1, 0}).size(), 1u) << "no part may be on locked land";
  }
}

// ---- how happiness spreads -----------------------------------------------------------------------------------------

std::vector<std::string> describeGlow(const std::vector<Glow>& lights) {
  // Turns lights into short lines that can be compared as text: the delay in hundredths of a
  // second, the kind, the tile, for an arm also the tile it points to, and the level. "50 arm 1,0
  // 1,1 5" lights after half a second.
  std::vector<std::string> result;
  for (const Glow& light : lights) {
    // Indexed by the number of the kind, so the order of these words must follow the order of the
    // enumerators.
    constexpr const char* kKinds[] = {"road", "arm", "house"};
    const auto tileText = [](TileCoordinates tile) {
      return " " + std::to_string(tile.x) + "," + std::to_string(tile.y);
    };
    result.push_back(std::to_string(static_cast<int>(light.delaySeconds * 100)) + " " +
                     kKinds[static_cast<size_t>(light.kind)] + tileText(light.at) +
                     (light.kind == Glow::Kind::Arm ? tileText(light.towards) : "") + " " +
                     std::to_string(light.level));
  }
  // Sorted as text, so that the expected lists don't depend on the order in which lights are
  // found.
  std::ranges::sort(result);
  return result;
}

// The park is at (0, 0), the road runs over (1, 0) and (2, 0), and the door is at (1, 1). Light
// enters the first road tile from the park at once, fills it after 0.25 s and reaches both the
// house and the next tile after 0.5 s.
TEST(Inspect, LightsTheWayFromAParkToTheDoors) {
  District city({"P##", ".H."});
  // The glow takes its levels from the happiness system, so these must be spread before the lights
  // are asked for.
  city.happiness.FloodHappiness();
  const std::vector<std::string> lights{"0 arm 1,0 0,0 5", "0 road 2,0 0",  // tiles beyond the reach stay dark
                                        "25 road 1,0 5",   "50 arm 1,0 1,1 5", "50 arm 2,0 1,0 5", "50 house 1,1 0"};
  EXPECT_EQ(describeGlow(GlowOfAllParks(city.board, city.happiness)), lights);
  // With a single park on the map, its own glow and that of all parks must be the same list.
  EXPECT_EQ(describeGlow(GlowOfPark(city.board, city.happiness, {0, 0})), lights);
}

// ---- the screen ----------------------------------------------------------------------------------------------------

class Inspecting : public testing::Test {
 protected:
  // Opens the inspection as a tap on the tile would, and runs enough frames for the panel to
  // arrive. It doesn't check that a screen opened, because some tests expect a refusal.
  void inspectTile(TileCoordinates tile) {
    root.GameboardInputSystem->Inspect(tile);
    stage.frames(70);
  }
  // Leaves through the back button of the screen on top, then lets the panel slide out and the
  // lights and camera settle. Tests that look at the moments in between press the button
  // themselves.
  void closeScreen() {
    ToDoList::Instance().Controller()->OnBackButton();
    stage.frames(60);
  }
  InspectPanelViewModel& panel() {
    return *HUDPanels::Instance()->Find("InspectPanel")->object().get<InspectPanelViewModel>();
  }
  // Runs the town until a car with a job is on its way, and returns null if none appears within
  // 9000 frames of 0.05 s, which is 450 seconds of town time. Callers must therefore check the
  // result.
  std::shared_ptr<Car> waitForCar() {
    for (const char* flag : {"cars", "recalculating"}) root.LocalPlayerInfo->Blob.Flags.Set(flag, 1);
    std::shared_ptr<Car> car;
    for (int i = 0; i < 9000 && !car; ++i) {
      stage.frame(0.05);
      // Agents can be other things than cars, and a car may have an empty job key, so both are
      // tested before one is taken.
      for (const CitySim::AgentPtr& agent : root.CitySim->Agents())
        if (const auto candidate = std::dynamic_pointer_cast<Car>(agent);
            candidate && !candidate->CurrentJob().key.empty())
          car = candidate;
    }
    // So much town time may have brought up dialogs, which would stand in the way of the
    // inspection that follows.
    city.skipDialogs();
    return car;
  }
  // Finds an empty, unlocked plot whose neighbour at y + 1 is a road, so that a building placed
  // there can send cars.
  TileCoordinates plotAtStreet() {
    for (const int32_t plot : root.GameboardModel->empty) {
      const TileCoordinates tile(plot);
      if (root.LandSubdivisionSystem->IsUnlocked(plot) && root.GameboardModel->IsRoad(tile + TileCoordinates(0, 1)))
        return tile;
    }
    return {};
  }
  // Reads the saved tile and not the shown building, so a paint that is only being tried on
  // doesn't appear here.
  base::OptText paintOf(TileCoordinates tile) { return root.GameboardModel->Get(tile)->PaletteId; }

  // Must be declared before the two references below, since members are initialised in this order
  // and both refer into the city.
  kit::PlayedCity city;
  kit::Stage& stage = city.stage;
  ModelRoot& root = *city.root;
  const TileCoordinates shop{-8, -2};
};

TEST_F(Inspecting, ChangesNothingInTheCity) {
  const GameboardCameraSystem& camera = *root.GameboardCameraSystem;
  // Zoom and focus are noted before the inspection, because the camera must come back to just
  // these values.
  const float zoom = camera.Zoom.Value();
  const glm::vec2 focus = camera.FocusPoint.Value();
  inspectTile(shop);
  ASSERT_EQ(city.top(), "BuildingInspect");
  EXPECT_EQ(HUDPanels::Instance()->GetTopId(), "InspectPanel");
  EXPECT_GT(camera.ExtraZoom.Value(), 0);
  engine::PointerEvent finger;
  // The first drag of 2 pixels leaves the screen open, and the next one of 3 closes it. That is
  // why the expected busy state differs between the two rounds.
  for (const float pixels : {2.0f, 3.0f}) {  // a slight tremble is ignored
    finger.delta = {pixels, 0};
    root.GameboardInputSystem->OnDrag.raise(shop, finger);
    stage.frames(30);
    EXPECT_EQ(ToDoList::Busy(), pixels == 2) << pixels;
  }
  stage.frames(60);
  EXPECT_FALSE(root.GameboardInputSystem->IsInspecting());
  EXPECT_FALSE(panel().object().active());
  EXPECT_NEAR(glm::distance(camera.FocusPoint.Value(), focus), 0, 1e-3) << "the camera must return to its place";
  EXPECT_EQ(camera.Zoom.Value(), zoom);
  EXPECT_EQ(camera.ExtraZoom.Value(), 0);
  EXPECT_NEAR(camera.MinPitch.Value(), 0, 1e-3);
  EXPECT_NEAR(glm::length(camera.Offset.Value()), 0, 1e-5);
}

TEST_F(Inspecting, AParkLightsItsStreetsAndTheyGoDarkAgain) {
  constexpr TileCoordinates kPark(-5, 0), kBeside(-5, 1), kHome(-5, 2);
  // The home is sad while one of its pieces shows the first level without the second. This reads
  // the shown building, so it also proves that the mood has reached the view.
  const auto looksSad = [&] {
    return std::ranges::any_of(root.ShownBoard->buildings.GetBuilding(kHome)->all<HappinessSettings>(),
                               [](const HappinessSettings* piece) { return piece->Level1 && !piece->Level2; });
  };
  EXPECT_TRUE(looksSad());
  city.place(kPark, "BuildingPark_0");
  stage.frames(300);
  EXPECT_FALSE(looksSad());
  const RoadGlow& lights = root.ShownBoard->glow;
  root.GameboardInputSystem->Inspect(kPark);
  int frames = 0;
  // Steps of 0.01 s turn the frame count into hundredths of a second: about 100 frames mean that
  // the street lights up after one second.
  for (; frames < 200 && lights.LevelOf(kBeside) == 0; ++frames) stage.frame(0.01);
  EXPECT_NEAR(frames, 100, 4);  // the wait, the first tile, and the step to the next one
  auto& bubble = *engine::World::current().first<InspectBuildingViewModel>();
  EXPECT_EQ(bubble.SliderText(), "<sprite name=\"xpcritter\"> 0/8");
  EXPECT_EQ(bubble.SliderFill(), 0);
  EXPECT_EQ(bubble.CityScore(), 2);
  closeScreen();
  EXPECT_EQ(lights.LevelOf(kBeside), 0);

  root.GameboardInputSystem->Inspect(kPark);
  for (int i = 0; i < 50; ++i) stage.frame(0.01);
  ToDoList::Instance().Controller()->OnBackButton();
  // The screen stays busy until the lights have faded, so counting frames until it is free
  // measures the fade. closeScreen would run past that moment.
  for (frames = 0; frames < 100 && ToDoList::Busy(); ++frames) stage.frame(0.01);
  EXPECT_NEAR(frames, 5, 2);  // half lit, so it needs half the time to fade

  inspectTile(kPark);
  panel().OnViewHappinessClick();  // the happiness of all parks
  stage.frames(120);
  EXPECT_EQ(std::pair(panel().GetHappy(), panel().GetGloomy()), std::pair(4, 0));
  EXPECT_GT(lights.LevelOf(kBeside), 0);
  // Counts only bubbles with visible content. The check below counts the bubbles themselves,
  // hidden or not, and compares them with the number of homes.
  const auto faces = [] {
    return std::ranges::count_if(engine::World::current().all<GuitarPick>(), [](const GuitarPick* bubble) {
      return bubble->object().name() == "InspectForPark" && bubble->Content->activeSelf();
    });
  };
  EXPECT_GT(faces(), 0);
  EXPECT_EQ(std::ranges::count(engine::World::current().all<GuitarPick>(), "InspectForPark",
                               [](const GuitarPick* bubble) { return bubble->object().name(); }),
            root.GameboardModel->happinessTargets.size())
      << "every home without a park must show its bad mood";
  OverlayPlace hand;
  for (int frame = 0; frame < 20; ++frame) {  // they shrink first
    // The rectangle reaches 10000 units to each side and so covers the whole screen, which leaves
    // no place where a face could stay.
    hand.Take(OverlayKind::Hand, {glm::vec2(-1e4f), glm::vec2(1e4f)});
    stage.frame();
  }
  EXPECT_EQ(faces(), 0) << "no face may cover the hand of a lesson";
  closeScreen();
  EXPECT_EQ(lights.LevelOf(kBeside), 0);
}

// Showing the mood of the town must bring all homes into the picture, and closing it must leave
// the town in the middle instead of returning to the old focus.
TEST_F(Inspecting, TheTownIsInTheMiddleAfterItsMoodWasShown) {
  // Starts close up and away from the homes, so the test can't pass with a camera that never
  // moves.
  root.GameboardCameraSystem->Zoom.SetValue(0.55f);
  root.GameboardCameraSystem->LookAtMe({4, -10}, 0.1f);
  stage.frames(30);
  ShowHappinessInspect();
  stage.frames(120);
  EXPECT_EQ(std::pair(panel().GetHappy(), panel().GetGloomy()), std::pair(0, 4)) << "there is no park";
  for (const int32_t home : root.GameboardModel->happinessTargets) {
    const TileCoordinates tile(home);
    // In viewport coordinates the picture runs from 0 to 1 on both axes. The added half aims at
    // the middle of the tile.
    const glm::vec2 seen(UIContext::Instance().CityCamera->worldToViewport({tile.x + 0.5f, 0, tile.y + 0.5f}));
    EXPECT_TRUE(seen.x > 0 && seen.x < 1 && seen.y > 0 && seen.y < 1) << seen.x << " " << seen.y;
  }
  closeScreen();
  EXPECT_EQ(root.GameboardCameraSystem->ExtraZoom.Value(), 0);
  glm::vec2 middle(0);
  for (const int32_t home : root.GameboardModel->happinessTargets) {
    const TileCoordinates tile(home);
    // Each home adds its share of the average: with four homes, a quarter of its position. The
    // result must lie within 0.06 of the centre (0.5, 0.5).
    middle += glm::vec2(UIContext::Instance().CityCamera->worldToViewport({tile.x + 0.5f, 0, tile.y + 0.5f})) /
              static_cast<float>(root.GameboardModel->happinessTargets.size());
  }
  EXPECT_LT(glm::distance(middle, glm::vec2(0.5f)), 0.06f) << middle.x << " " << middle.y;
}

TEST_F(Inspecting, ADoubleTapOpensTheCardAndAnotherClosesIt) {
  city.skipDialogs();
  root.GameboardCameraSystem->LookAtMe({shop.x, shop.y}, 0.1f);
  stage.frames(30);
  // Worked out once, before the card opens. The second double tap hits the same spot on the glass,
  // whatever the camera shows there by then.
  const glm::vec2 place = UIContext::Instance().CityCamera->worldToScreen({shop.x + 0.5f, 0.2f, shop.y + 0.5f});
  kit::Fingers fingers(stage);
  for (const bool opens : {true, false}) {
    // Five frames between the taps are short enough for the pair to count as a double tap.
    for (int taps = 0; taps < 2; ++taps) fingers.tap(place), stage.frames(5);
    stage.frames(60);
    EXPECT_EQ(root.GameboardInputSystem->IsInspecting(), opens);
  }
}

// An inspection that was refused must leave nothing behind that would block the next one.
TEST_F(Inspecting, CanLookAgainAfterALessonKeptItAway) {
  const auto lesson = std::make_shared<kit::EmptyScreen>("Lesson", GameController::HIGH);
  // The lesson goes into the outer list, which Busy doesn't count. That is why the next check can
  // expect false while the lesson is still open.
  ToDoList::OuterInstance().Add(lesson);
  inspectTile(shop);
  EXPECT_FALSE(ToDoList::Busy());
  lesson->Exit();
  inspectTile(shop);
  EXPECT_TRUE(ToDoList::Busy());
}

TEST_F(Inspecting, EndsWhenOfflineEarningsAreWaiting) {
  inspectTile(shop);
  ASSERT_EQ(city.top(), "BuildingInspect");
  // Raised by hand with the id of the shown city, so the test needs no time away from the game.
  root.GameboardModel->OfflineEarningsFound.raise(root.GameboardModel->CityId.Value());
  stage.frames(60);
  EXPECT_FALSE(root.GameboardInputSystem->IsInspecting());
}

// A tried paint is shown first and saved later: by turning the building, by pausing the app or by
// closing the screen. Each of these ways is taken once, with a different paint than the one saved
// before.
TEST_F(Inspecting, KeepsThePaintThatWasChosenLast) {
  inspectTile(shop);
  auto& paints = *panel().object().below<InspectCakeViewModel>(engine::Search::All);
  ASSERT_TRUE(paints.Show(root, shop));  // as if the player had won the paint
  const std::string chosen = paints.GetPalettes().back();
  // If the shop already had this paint, the checks below would prove nothing.
  ASSERT_NE(paintOf(shop), chosen);
  paints.OnPaintSelect(chosen);
  EXPECT_NE(paintOf(shop), chosen);  // not applied yet: another one may be chosen
  panel().OnRotateButton();
  EXPECT_EQ(paintOf(shop), chosen);  // turning it rebuilds it with the paint
  paints.OnPaintSelect(paints.GetPalettes().front());
  paints.onPaused(true);  // the player may never come back
  EXPECT_EQ(paintOf(shop), paints.GetPalettes().front());
  paints.OnPaintSelect(chosen);
  const TileCoordinates other(-8, 2);
  const base::OptText before = paintOf(other);
  ToDoList::Instance().Controller()->OnBackButton();
  // Waits only until the screen has gone, not for the 60 frames of closeScreen, so the next
  // building is opened while the panel still slides out. The pending paint must then go to the
  // shop and not to the new tile.
  city.until([] { return !ToDoList::Busy(); });
  inspectTile(other);  // while the panel is still leaving
  EXPECT_EQ(paintOf(shop), chosen);
  closeScreen();
  EXPECT_EQ(paintOf(other), before);
}

// A house without a stored palette has its own colours as one of the choices, under the name
// "palette_own". After another paint was saved, choosing that entry must store this name and not
// an empty value.
TEST_F(Inspecting, AHouseInItsFirstColoursGetsThemBack) {
  std::optional<TileCoordinates> house;
  for (const auto& [tile, data] : root.GameboardModel->City()->TileDict.Items()) {
    // A missing palette and an empty one both count as unpainted.
    if (data->ZoneType(*root.ProtoDB) == ZoneType::HOME && data->PaletteId.value_or("").empty())
      house = TileCoordinates(tile);
  }
  ASSERT_TRUE(house);
  inspectTile(*house);
  auto& paints = *panel().object().below<InspectCakeViewModel>(engine::Search::All);
  ASSERT_TRUE(paints.Show(root, *house));
  const std::string ownPalette = paints.SelectedPalette();
  EXPECT_EQ(ownPalette, "palette_own");
  paints.OnPaintSelect(paints.GetPalettes().front());
  // Saves at once instead of on closing, so that the way back to the first colours starts from a
  // house that really is painted.
  paints.SaveChoice();
  EXPECT_NE(paintOf(*house), std::nullopt);
  paints.OnPaintSelect(ownPalette);
  closeScreen();
  EXPECT_EQ(paintOf(*house), ownPalette);
}

TEST_F(Inspecting, AShopTriesAnotherSign) {
  inspectTile(shop);
  auto& choices = *panel().object().below<InspectCakeViewModel>(engine::Search::All);
  ASSERT_TRUE(choices.Show(root, shop));
  const auto paints = choices.GetPalettes();
  choices.OnIconTabPressed();
  EXPECT_EQ(choices.GetIcons().size(), 16u);
  // Icons and paints share one view, so the palettes must be gone while the icon tab is open and
  // come back unchanged later.
  EXPECT_TRUE(choices.GetPalettes().empty());
  const engine::SceneObject& object = *root.ShownBoard->buildings.GetBuilding(shop);
  auto* sign = object.find("Sign icon")->get<engine::MeshRenderer>();
  const auto shownIcon = [&] {
    engine::ValueBlock values;
    sign->read(0, values);
    // Reads what the renderer would draw. The default of -1 makes a missing property fail the
    // test, since no icon in the loop has that number.
    return values.getFloat(engine::propertyId("_Index"), -1);
  };
  // No frame runs between choosing and reading, so the sign must change at once.
  for (const int32_t icon : {3, 11}) {
    choices.OnIconSelect(icon);
    EXPECT_EQ(shownIcon(), static_cast<float>(icon));
  }
  choices.OnPaintTabPressed();
  EXPECT_EQ(choices.GetPalettes(), paints);
  // The last icon, 11, must not remain selected among the paints.
  EXPECT_EQ(choices.SelectedIndex(), -1);
}

TEST_F(Inspecting, AFactorySaysIfNoDeliveryIsOnTheRoad) {
  constexpr TileCoordinates kFactory(-5, 0);
  const std::shared_ptr<Car> car = waitForCar();
  ASSERT_TRUE(car);
  kit::acceptSave(*root.TransactionProcessor);
  city.place(kFactory, "BuildingFactory_0");
  inspectTile(kFactory);
  // The panel listens for new agents and must ignore a car that doesn't belong to the inspected
  // factory.
  root.CitySim->OnAgentCreated.raise(*car);  // from another building
  EXPECT_FALSE(panel().ShouldShowFindCar());
  EXPECT_EQ(panel().GetWords(), "No deliveries on the road just now.");
  std::string liked;  // as on a visit
  // Catches the like instead of sending it, and notes its text and the x of the tile: "like -5"
  // for the factory at (-5, 0).
  root.GameboardModel->SendLike = [&](TileCoordinates tile, const std::string& data) {
    liked = data + " " + std::to_string(tile.x);
  };
  panel().OnLikeClick();
  // The handler refers to a local string, so it must be removed before the test ends and the
  // string is gone.
  root.GameboardModel->SendLike = nullptr;
  EXPECT_EQ(liked, "like -5");
}

// The explanation for each tapped row, in their order.
TEST_F(Inspecting, ATappedNumberExplainsItsCalculation) {
  inspectTile(shop);
  stage.frames(200);  // the town's rates are computed by then
  const auto& bubble = *engine::World::current().first<InspectBuildingViewModel>();
  const BuildingRates& rates = bubble.Rates();
  ASSERT_FALSE(rates.fromGuests.empty());
  // Both maps use the row's key, which lets the checks below name a row without knowing its place.
  std::map<std::string, std::string> tooltips, shown;
  for (InspectRowViewModel* row : engine::World::current().all<InspectRowViewModel>()) {
    shown[row->GetLocKey()] = row->GetValue();
    engine::PointerEvent tap;
    row->object().get<TooltipButton>()->OnPointerClicked(tap);
    // Some rows may have no explanation, in which case no tooltip is shown and the row is left out
    // of the map.
    const auto* words = Tooltip::Shown() ? Tooltip::Shown()->get<InspectTooltipViewModel>() : nullptr;
    if (words) {
      tooltips[row->GetLocKey()] = words->GetLines() + "|" + words->GetAdvice() + "|" + words->GetCar();
      const auto corners = panel().object().get<engine::Rect>()->corners();
      // Corners 0 and 2 lie opposite each other, so together they span the whole sheet.
      const engine::Box sheet{glm::vec2(corners[0]), glm::vec2(corners[2])};
      EXPECT_TRUE(sheet.contains(glm::vec2(words->transform().position()))) << "it must not cover another row";
    }
    // Without this, a row that shows no tooltip would be credited with the words of the row before
    // it.
    Tooltip::Hide();
  }
  EXPECT_THAT(tooltips["InfoRates"], testing::HasSubstr("level 1<br>"));
  EXPECT_THAT(tooltips["InfoRates"], testing::HasSubstr(" = "));
  EXPECT_THAT(tooltips["InfoRates"],
              testing::HasSubstr("|Guests are shared all over town. More homes bring more.|CarSedan"));
  // Found at position 0, so the explanation begins with the number. It is rounded for display in
  // the same way as in the row: a rate of 2.1 would read 3 in both places.
  EXPECT_EQ(tooltips["InfoCarsArrive"].find(std::to_string(RoundRateForDisplay(rates.guests)) + " shopper"), 0u)
      << tooltips["InfoCarsArrive"];
  EXPECT_EQ(shown["InfoCarsArrive"], std::to_string(RoundRateForDisplay(rates.guests)));
  EXPECT_THAT(bubble.GetPoints(), testing::Not(testing::HasSubstr("coin"))) << "coins have a row of their own";
}

// While the rates are computed anew, the old text stays and is only paler. It regains full opacity
// when the calculation is done.
TEST_F(Inspecting, TheEarningsStayWhileNewOnesAreCalculated) {
  inspectTile(shop);
  stage.frames(200);
  // Looked up again at each use, so the test doesn't rely on the same row object surviving an
  // update. It gives null when there is no such row.
  const auto earnings = []() -> const engine::Label* {
    for (const InspectRowViewModel* row : engine::World::current().all<InspectRowViewModel>())
      if (row->GetLocKey() == "InfoRates") return row->object().find("Value")->get<engine::Label>();
    return nullptr;
  };
  ASSERT_TRUE(earnings());
  const std::string knownText = earnings()->text();
  ASSERT_TRUE(!knownText.empty() && knownText != "…") << knownText;
  EXPECT_EQ(earnings()->alpha(), 1);
  root.CitySimFast->Recalculate();  // as after a turn
  stage.frames(15);
  // If the calculation had finished already, the two checks below would look at new earnings and
  // say nothing about the waiting time.
  ASSERT_TRUE(root.CitySimFast->Simulating());
  EXPECT_EQ(earnings()->text(), knownText);
  EXPECT_LT(earnings()->alpha(), 1);
  while (root.CitySimFast->Simulating()) stage.frame();
  stage.frames(15);
  EXPECT_EQ(earnings()->alpha(), 1);
}

// It earns one coin with each trip.
TEST_F(Inspecting, AHomeShowsItsTripsOnlyAsEarnings) {
  const auto& homes = root.GameboardModel->happinessTargets;
  ASSERT_FALSE(homes.empty());
  inspectTile(TileCoordinates(*homes.begin()));
  stage.frames(200);
  // A multiset keeps duplicates, so a row that is shown twice would be noticed.
  std::multiset<std::string> rows;
  for (const InspectRowViewModel* row : engine::World::current().all<InspectRowViewModel>())
    rows.insert(row->GetLocKey());
  EXPECT_EQ(rows.count("InfoRates"), 1u);
  EXPECT_EQ(rows.count("InfoCarsSent"), 0u);
}

// If trips earned nothing, a home would tell how many there are, apart from those that the park adds.
TEST_F(Inspecting, EachNumberStandsBesideItsName) {
  constexpr TileCoordinates kHome(-5, 2), kPark(-5, 0), kStadium(-5, -2), kSign(4, 1);
  city.place(kPark, "BuildingPark_0");
  city.place(kStadium, "BuildingStadiumSoccer");
  // With no drops left, a trip earns nothing and the home has to show its number of trips as a row
  // of its own.
  kit::editable<ProtoCityLootTable>(*root.ProtoDB, "CarSentLoot")->FixedDrops.clear();
  std::string reason;  // the home is as happy as it is
  // Returns each row as key, icon and value with a bar after it. An empty icon leaves two spaces,
  // as in "InfoCarsSent  24|".
  const auto rowsOf = [&](TileCoordinates tile) {
    // The buildings and the loot have changed since the last calculation, so the rates must be
    // complete again before the panel is read.
    root.CitySimFast->Recalculate();
    city.until([&] { return !root.CitySimFast->Simulating(); });
    inspectTile(tile);
    std::string rows;
    for (const InspectRowViewModel* row : engine::World::current().all<InspectRowViewModel>()) {
      rows += row->GetLocKey() + " " + row->GetIcon() + " " + row->GetValue() + "|";
      // Only the mood's explanation is kept, and the latest call replaces it. It must be checked
      // before rowsOf is used for another home.
      if (row->GetLocKey() != "InfoHappiness") continue;
      engine::PointerEvent tap;
      row->object().get<TooltipButton>()->OnPointerClicked(tap);
      reason = Tooltip::Shown()->need<InspectTooltipViewModel>().GetLines();
      Tooltip::Hide();
    }
    closeScreen();
    return rows;
  };
  EXPECT_EQ(rowsOf(kHome),
            "InfoCarsSent  24|InfoHappiness happy <sprite name=\"park\"> 1  <sprite name=\"car\"> +2|"
            "InfoPopulation citizen 4|InfoCityScore star 1|");
  EXPECT_TRUE(reason.starts_with("1 nice spot nearby<br>")) << reason;
  EXPECT_EQ(rowsOf(kStadium),
            "InfoMinigame icon_minigame now|InfoRates icon_coin 0|InfoCarsArrive ui_icon_inspectpop_homes 0|"
            "InfoCityScore star 15|");
  EXPECT_EQ(rowsOf(kSign), "InfoSubdivision star 100|");
  // Surrounds the home with factories on each free side, which must outweigh the one park nearby.
  for (const int32_t step : TileCoordinates::CardinalNeighborIndices) {
    const TileCoordinates neighbour(kHome.index + step);
    if (root.GameboardModel->empty.contains(neighbour.index)) city.place(neighbour, "BuildingFactory_0");
  }
  EXPECT_THAT(rowsOf(kHome), testing::HasSubstr("InfoHappiness sad sooty"));
}

TEST_F(Inspecting, ANeighboursHouseCannotBeTurned) {
  GameboardModel& board = *root.GameboardModel;
  // Visits the same city under another player's id, so the shop is still on its tile and only the
  // ownership differs.
  board.Visit(sdk::Pid(int64_t{42}), board.Blob(), "0", board.City());
  stage.frames(60);
  inspectTile(shop);
  ASSERT_EQ(city.top(), "BuildingInspect");
  EXPECT_FALSE(panel().ShouldShowRotate());
  const int32_t rotation = board.Get(shop)->Rotation;
  // Calls the handler although the button is hidden, because the building must stay as it is even
  // then.
  panel().OnRotateButton();
  EXPECT_EQ(board.Get(shop)->Rotation, rotation);
}

TEST_F(Inspecting, AFireStationSaysIfNoRoadLeadsThere) {
  // The tile (-5, -2) has no road beside it, while (-5, 0) borders the street at (-5, 1). The same
  // building must therefore give two different answers.
  for (const auto& [tile, words] : {std::pair(TileCoordinates(-5, -2), "No road leads here."),
                                    std::pair(TileCoordinates(-5, 0), "The cat is safe.")}) {
    city.place(tile, "BuildingFireStation");
    stage.frames(2);
    inspectTile(tile);
    EXPECT_EQ(panel().GetWords(), words);
    closeScreen();
  }
}

TEST_F(Inspecting, AHomeThatCannotBeReachedSaysWhy) {
  const GameboardModel& board = *root.GameboardModel;
  const auto isFree = [&](TileCoordinates tile) {
    return board.empty.contains(tile.index) && root.LandSubdivisionSystem->IsUnlocked(tile.index);
  };
  const auto roads = [&](TileCoordinates tile, const auto& steps) {
    // Counts roads among the given neighbours by adding each step to the tile's index, so one
    // function serves both sides and corners.
    return std::ranges::count_if(steps, [&](int32_t step) { return board.IsRoad(tile.index + step); });
  };
  const auto& sides = TileCoordinates::CardinalNeighborIndices;
  const auto& corners = TileCoordinates::CornerNeighborIndices;
  // One plot touches a road only at a corner. The other touches none at its sides or corners and
  // has a free plot beside it for a piece of street that leads nowhere.
  std::optional<TileCoordinates> atCorner, apart;
  constexpr TileCoordinates kBeside(1, 0);
  for (const int32_t plot : board.empty) {
    const TileCoordinates tile(plot), beside = tile + kBeside;
    // A road at a side would connect the home at once, which neither case can use.
    if (!isFree(tile) || roads(tile, sides) > 0) continue;
    if (roads(tile, corners) > 0) {
      atCorner = tile;
    } else if (isFree(beside) && roads(beside, sides) == 0) {
      apart = tile;
    }
  }
  ASSERT_TRUE(atCorner && apart);
  city.place(*atCorner, "BuildingHomeBasic_0");
  city.place(*apart, "BuildingHomeBasic_0");
  // This road touches the home but not the town's streets, so the home has a street and still
  // can't be reached.
  city.place(*apart + kBeside, "BuildingRoad_0");
  stage.frames(2);
  inspectTile(*apart);
  EXPECT_EQ(panel().GetWords(), "This street doesn't reach the town. Join them with a road.");
  closeScreen();
  inspectTile(*atCorner);
  EXPECT_EQ(panel().GetWords(), "Small, warm and full of people.") << "cars turn in across the corner";
}

TEST_F(Inspecting, AnInspectedCarStaysInSightAndTheSheetShrinksWithItsLastButton) {
  const std::shared_ptr<Car> car = waitForCar();
  ASSERT_TRUE(car);
  ShowCarInspect(car);
  // The button and the room kept for it in the sheet are separate objects and must be switched on
  // and off together.
  const engine::SceneObject &button = *panel().object().find("Deeds/Follow"),
                            &room = *panel().object().find("Low/WithDeeds");
  // Stops a second before the planned arrival, or after 600 frames, which are 30 seconds.
  for (int i = 0; i < 600 && car->SecondsUnderWay() < car->PlannedTrip().Seconds() - 1; ++i) {
    stage.frame(0.05);
    ASSERT_EQ(button.activeSelf(), room.activeSelf()) << "the button would cover the text";
    const glm::vec2 position = car->Sample().position,
                    seen(UIContext::Instance().CityCamera->worldToViewport({position.x, 0, position.y}));
    // After one second the camera is pushed away from the car. The check starts again at frame 60,
    // so it has 40 frames, or two seconds, to find the car.
    if (i == 20) root.GameboardCameraSystem->LookAtMe(position + glm::vec2(9, 9), 0.1f);
    ASSERT_TRUE(i < 60 || (seen.x > 0 && seen.x < 1 && seen.y > 0 && seen.y < 1)) << "the car has left the picture";
  }
}

TEST_F(Inspecting, ACarsTripCanStillBeReadAfterItHasArrived) {
  const std::shared_ptr<Car> car = waitForCar();
  ASSERT_TRUE(car);
  const glm::ivec2 phone = engine::screenSize();
  engine::setScreenSize({1920, 1080});  // there the camera has to come closer
  stage.frame();
  // Noted after the frame with the new screen size, so it is the place to which the camera has to
  // return.
  const glm::vec2 focus = root.GameboardCameraSystem->FocusTarget();
  engine::World::current().first<CityLife>()->Tap(*car);
  EXPECT_EQ(root.GameboardInputSystem->inspectCar.Value(), car);
  stage.frames(10);
  const std::string words = panel().GetWords();
  EXPECT_NE(words, "");
  const auto isNamed = [] {
    return std::ranges::any_of(engine::World::current().all<GuitarPick>(), [](const GuitarPick* bubble) {
      return bubble->object().name() == "InspectGuitarPickCar";
    });
  };
  EXPECT_TRUE(isNamed());
  kit::acceptSave(*root.TransactionProcessor);
  // Clears both ends of the trip. The text must not be read again from these tiles, or it would
  // change.
  for (const int32_t index : {car->CurrentJob().from, car->CurrentJob().to})
    city.place(TileCoordinates(index), "BuildingEmpty");
  EXPECT_EQ(panel().GetWords(), words) << "the buildings have been cleared meanwhile";
  // Announces the departure by hand, so the test doesn't have to wait for the end of the trip.
  root.CitySim->OnAgentGone.raise(*car);  // it arrived at home
  stage.frames(60);
  EXPECT_EQ(panel().GetWords(), words);
  EXPECT_FALSE(isNamed()) << "the person has left";
  EXPECT_TRUE(ToDoList::Busy());
  EXPECT_GT(root.GameboardCameraSystem->ExtraZoomTarget(), 0);
  // Nobody presses a button here: some time after the car has gone, the screen must close by
  // itself.
  city.until([] { return !ToDoList::Busy(); });
  EXPECT_FALSE(root.GameboardInputSystem->IsInspecting());
  EXPECT_EQ(root.GameboardCameraSystem->ExtraZoomTarget(), 0);
  EXPECT_EQ(root.GameboardCameraSystem->FocusTarget(), focus) << "the camera returns";
  // The screen size is global and would otherwise carry over into later tests.
  engine::setScreenSize(phone);
}

// At a neighbour's, where the player cannot let the people out.
TEST_F(Inspecting, ARemovalVanSaysWhoIsInIt) {
  const std::shared_ptr<Car> car = waitForCar();
  ASSERT_TRUE(car);
  std::shared_ptr<Car> van;
  // Catches the van at the moment it is created, because sending it gives nothing here to hold on
  // to.
  const auto coming = root.CitySim->OnAgentCreated.on([&](Agent& agent) {
    if (agent.Kind() == AgentKind::MovingTruck) van = std::static_pointer_cast<Car>(agent.shared_from_this());
  });
  // Borrows the route of a car that is already driving, which saves the test from finding a valid
  // one.
  Car::Send(*root.CitySim, Car::Purpose::TAXI, {car->Route().data, {}, {}});
  for (int i = 0; i < 600 && !van; ++i) stage.frame(0.05);
  ASSERT_TRUE(van);
  auto& life = *engine::World::current().first<CityLife>();
  life.Tap(*van);
  stage.frames(10);
  EXPECT_EQ(panel().GetWords(), "Full of people who are looking for a home");
  panel().FollowCar();
  // The camera must follow the object that shows this van, not just any car on the road.
  EXPECT_EQ(root.GameboardCameraSystem->followTransform.get(), life.ViewOf(*van));
}

TEST_F(Inspecting, TheCameraComesCloseToTheCarThatItFollows) {
  for (const char* flag : {"camera", "cars", "recalculating"}) root.LocalPlayerInfo->Blob.Flags.Set(flag, 1);
  const TileCoordinates factory = plotAtStreet();
  root.GameboardModel->City()->TileDict.Set(factory.index, std::make_shared<TileData>("BuildingFactory_0", 5));
  // The trip must have more than 6 seconds left, so that the lorry doesn't arrive while the camera
  // is still coming closer.
  const auto sends = [&] {
    const auto lorry = root.CitySim->FindAgentByHomeCoord(factory.index);
    return lorry && lorry->PlannedTrip().Seconds() - lorry->SecondsUnderWay() > 6;
  };
  inspectTile(factory);
  EXPECT_FALSE(panel().HasCar());
  // The panel was opened before a lorry existed, so it must notice the new one while it is open.
  city.until([&] { return panel().HasCar(); });  // its first lorry has just left
  closeScreen();
  for (int i = 0; i < 9000 && !sends(); ++i) stage.frame(0.05);
  ASSERT_TRUE(sends());
  city.skipDialogs();
  const Observable<float>& zoom = root.GameboardCameraSystem->Zoom;
  // Starts well below the 0.5 that is expected later, so only following can bring the zoom up
  // there.
  root.GameboardCameraSystem->Zoom.SetValue(0.2f);
  inspectTile(factory);
  ASSERT_TRUE(panel().HasCar());
  panel().FollowCar();
  city.until([&] { return zoom.Value() > 0.5f; });
  EXPECT_TRUE(root.GameboardCameraSystem->followTransform);
  // Nobody stops the following: it must end by itself once the car is gone.
  city.until([&] { return !root.GameboardCameraSystem->followTransform; });  // the car has gone
}

// The player has continued with the city on another device.
TEST_F(Inspecting, PaintsNothingInAnotherCityThatReplacesThisOne) {
  inspectTile(shop);
  auto& paints = *panel().object().below<InspectCakeViewModel>(engine::Search::All);
  ASSERT_TRUE(paints.Show(root, shop));
  const base::OptText before = paintOf(shop);
  paints.OnPaintSelect(paints.GetPalettes().back());
  auto& cities = root.LocalPlayerInfo->Blob.Cities;
  const std::string id = root.GameboardModel->CityId.Value();
  // Puts a copy under the same id, so the id alone can't tell the two cities apart. The screen
  // must close, and the paint that was only tried on must not be written into the copy.
  cities.Set(id, std::make_shared<CityData>(*cities[id]));
  stage.frames(120);
  EXPECT_FALSE(ToDoList::Busy());
  EXPECT_EQ(paintOf(shop), before);
}

TEST_F(Inspecting, AHeroWaitsUntilSentOrLeftAlone) {
  const auto data = std::make_shared<CitizenData>();
  data->Id = "CitizenGardener", data->Number = 1, data->Level = 2;
  // At level 2 the reward is 4, the third amount, so the list is counted from level 0. No other
  // entry is 4, so a wrong index would be noticed.
  kit::editable<ProtoCitizenAction>(*root.ProtoDB, "GardenerWaters")->LootAmounts = "1,1,4,7,7,7,7";
  root.LocalPlayerInfo->Blob.Citizens.Add(data);
  Heroes& heroes = root.CitySim->Heroes;
  heroes.PickAllCitizens = true;
  // Gives a hero only when he is visible, has errands to offer and no screen is open, since
  // otherwise he couldn't be inspected. It gives null while there is none.
  const auto out = [&]() -> std::shared_ptr<Citizen> {
    for (const auto& [number, hero] : heroes.Wandering()) {
      if (hero->OffersErrands() && !hero->IsHidden() && !ToDoList::Busy()) return hero;
    }
    return nullptr;
  };
  for (int i = 0; i < 8000 && !out(); ++i) {
    // Asks for heroes again every 100 frames, which is every 5 seconds of town time.
    if (i % 100 == 0) heroes.CheckSoon();
    stage.frame(0.05);
  }
  const std::shared_ptr<Citizen> hero = out();
  ASSERT_TRUE(hero);
  const glm::vec2 position = hero->Sample().position;
  // The person stands in the world and his place on the card belongs to the UI, so each goes
  // through its own camera before they are compared on the screen.
  const auto besideCard = [&] {  // the hero's distance from his place there, in pixels
    const UIContext& context = UIContext::Instance();
    return glm::distance(
        glm::vec2(context.CityCamera->worldToScreen({position.x, 0, position.y})),
        glm::vec2(context.UICamera->worldToScreen(context.InspectCitizenFoot->transform().position())));
  };
  root.GameboardInputSystem->InspectCitizen(hero);
  // A frame of one millisecond shows the panel practically at its start, before its movement can
  // hide a wrong first place.
  stage.frame(0.001);
  EXPECT_LT(besideCard(), 5) << "the panel must start at the person";
  stage.frames(70);
  EXPECT_LT(besideCard(), 5) << "the person must stand on the panel";
  // Only the picture moves with the panel: in the simulation the hero stands still while he is
  // inspected.
  EXPECT_EQ(hero->Sample().position, position);
  const auto wishOnCard = [] {
    engine::SceneObject* card =
        UIContext::Instance().DialogRoot->below<InspectCitizenViewModel>()->object().find("Actions");
    return card->below<InspectCitizenActionCell>();
  };
  InspectCitizenActionCell* wish = wishOnCard();
  ASSERT_TRUE(wish);
  EXPECT_EQ(wish->GetRewardAmount(), 4) << "what it pays at this level";
  // The errand can't be done, so the button must show what is missing instead of sending the hero
  // away.
  wish->OnButtonPressed();  // the town has no park
  EXPECT_TRUE(wish->ShouldShowRequirements());
  EXPECT_EQ(wish->GetTypeRequirement(), "RoutingTag_PARK");
  closeScreen();
  EXPECT_FALSE(root.GameboardInputSystem->IsInspecting());
  // Left alone, he walks on during the frames of closing.
  EXPECT_NE(hero->Sample().position, position);

  hero->SetErrands({"PainterSketches"});  // needs no building
  root.GameboardInputSystem->InspectCitizen(hero);
  stage.frames(70);
  // This errand can start at once, so the same button now sends him off and the screen closes
  // without the back button.
  wishOnCard()->OnButtonPressed();
  stage.frames(60);
  EXPECT_FALSE(root.GameboardInputSystem->IsInspecting()) << "the hero has gone to work";
  EXPECT_FALSE(hero->OffersErrands());
}

}  // namespace
}  // namespace game
