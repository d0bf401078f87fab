// The board's promised API: one table for each group of calls.
#include "game/play/forms/board_forms.h"

#include <gtest/gtest.h>

#include "engine/motion/particles.h"
#include "game/city/city_systems.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/entry/entry_types.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/forms/board_parts.h"
#include "game/play/forms/build_parts.h"
#include "game/play/forms/screen_calls.h"
#include "game/play/forms/screen_names.h"
#include "game/play/forms/sheet_forms.h"
#include "game/play/forms/tile_layer.h"
#include "game/play/forms/view_forms.h"
#include "game/play/hud/hud_root.h"
#include "game/play/quests/quest_story.h"
#include "game/play/tools/build_cost.h"
#include "game/shell/local_player_info.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/animation/procedural_motion.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "tests/kit/interface/interface.h"
#include "tests/kit/screens/played_city.h"

namespace game {
namespace {

using engine::makeObject;
using engine::SceneObject;

TEST(BoardParts, OldPartsGiveTheirTemplatesTheValuesToShow) {
  kit::Stage stage;
  RegisterBoardParts();
  auto& road = makeObject("Road").add<RoadViewModel>();
  // A level of zero ends the glow but does not overwrite the stored level: after 3 and then 0 the
  // state is NORMAL and GetGlowLevel still gives 3. The board test below expects the same with 4
  // and 0.
  for (const int32_t level : {3, 0}) road.SetGlowLevel(level);
  EXPECT_EQ(road.GetState(), RoadViewModel::State::NORMAL);
  EXPECT_EQ(road.GetGlowLevel(), 3) << "the level is remembered";
  auto& arrows = makeObject("Arrows").add<RoadArrowsViewModel>();
  // No RoadArrows tool exists yet, so the state set by hand is simply kept.
  arrows.SetState(RoadArrows::State::X);
  EXPECT_EQ(arrows.GetState(), RoadArrows::State::X);
  auto& tool = makeObject("Tool").add<RoadArrows>();
  tool.SetState(RoadArrows::State::Z);
  // The arrows take over the tool's state during a frame, so the new state cannot be expected
  // right after SetState on the tool.
  stage.frame();
  EXPECT_EQ(arrows.GetState(), RoadArrows::State::Z);
  // A state set by hand survives the next frame although the tool still says Z. The arrows follow
  // changes of the tool, not its current value on each frame.
  arrows.SetState(RoadArrows::State::ALL);
  stage.frame();
  EXPECT_EQ(arrows.GetState(), RoadArrows::State::ALL) << "the tool has not changed";
  // Losing the tool counts as a change too: within two frames the arrows fall back from ALL to
  // NONE.
  engine::destroy(engine::Ref<engine::SceneObject>(tool.object()));
  stage.frames(2);
  EXPECT_EQ(arrows.GetState(), RoadArrows::State::NONE) << "the tool was put away";
  auto& land = makeObject("Land").add<WildernessViewModel>();
  // This is the value before any distance is set. It equals the one for far land, so land with an
  // unknown distance looks far from the city.
  EXPECT_EQ(land.GetCityProximity(), 2);
  // The shown number is not the distance itself: 0 gives 3, 1 gives 0, 2 gives 1, and 3 gives 2.
  // The value for 7 is also 2, so larger distances share the last look.
  for (const auto& [distance, shown] : {std::pair{0, 3}, {1, 0}, {2, 1}, {3, 2}, {7, 2}}) {
    land.SetCityProximityNumber(distance);
    EXPECT_EQ(land.GetCityProximity(), shown) << distance;
  }
}

TEST(BoardParts, FlyingCoinsSpreadLikeAFan) {
  kit::Stage stage;
  RegisterBoardParts();
  // The first piece flies straight and the others take alternate sides, odd ones negative and even
  // ones positive. Each new pair lies 0.25 further out: index 1 gives -0.25, 2 gives 0.25 and 3
  // gives -0.5.
  for (const auto& [index, bend] : {std::pair{0, 0.0f}, {1, -0.25f}, {2, 0.25f}, {3, -0.5f}}) {
    auto& end = makeObject("Coin").add<SelfDestruct>();
    auto& piece = end.object().add<BlipBend>();
    // SetBend also changes the SelfDestruct on the same object, which is why that part is added
    // first. With a step of 0.5 seconds the lifetimes are 1, 1.5, 2 and 2.5 seconds.
    piece.SetBend(index, index, 4, 0.5f, 2);
    EXPECT_EQ(piece.Bend(), bend) << index;
    EXPECT_EQ(end.seconds, 1 + 0.5f * static_cast<float>(index)) << "each piece ends a little later";
  }
  auto& alone = makeObject("Coin").add<BlipBend>();
  // A lone piece has no bend, so the height measured below comes from SetExtraHeight. Five frames
  // of 0.05 seconds put it at 0.25 seconds, where the full extra height of 2 is reached.
  alone.SetBend(0, 0, 1, 0.5f, 1);
  alone.SetExtraHeight(2);
  stage.frames(5, 0.05);
  EXPECT_NEAR(alone.transform().position().y, 2, 1e-4f) << "the highest point is after a quarter of its life";
}

TEST(BoardParts, APressReachesTheNearestObject) {
  kit::Stage stage;
  RegisterBoardParts();
  // Both handlers count their own clicks, so a touch that reaches the wrong one, or both, shows in
  // the pair that touch returns.
  struct Counts final : engine::IClickHandler {
    int clicks = 0;
    void OnPointerClicked(engine::PointerEvent&) override { ++clicks; }
  } near, far;
  auto& camera = makeObject("Eye").add<engine::Camera>();
  auto& membrane = makeObject("Membrane").add<CityMembrane>();
  // The instance is available as soon as the part is added, before any frame has run.
  ASSERT_EQ(CityMembrane::Instance(), &membrane);
  membrane.tapRadius = 0.3f;
  // AddHandler wants a transform beside the handler, because the handler itself has no position. A
  // handler can therefore be registered again at another object, as is done with the leaves below.
  const auto place = [](const glm::vec3& at) -> engine::Transform& {
    SceneObject& object = makeObject("Car");
    object.transform().setPosition(at);
    return object.transform();
  };
  membrane.AddHandler(far, place({1, 0, 10}));
  membrane.AddHandler(near, place({0.2f, 0, 10}));
  engine::PointerEvent event;
  // Sends a press and then a click at the same screen point, the order in which real input
  // arrives. The counts keep growing from call to call, so each expectation below includes the
  // earlier touches.
  const auto touch = [&](const glm::vec3& at) {
    event.position = event.pressPosition = glm::vec2(camera.worldToScreen(at));
    membrane.OnPointerPressed(event);
    membrane.OnPointerClicked(event);
    return std::pair(near.clicks, far.clicks);
  };
  EXPECT_EQ(touch({0, 0, 10}), std::pair(1, 0));
  EXPECT_EQ(touch({100, 0, 10}), std::pair(1, 0)) << "there is no one at this point";
  // With the nearer handler gone, the same touch goes to the far one, although that one stands a
  // full unit away. The nearest handler wins, and the others get nothing while it is there.
  membrane.RemoveHandler(near);
  EXPECT_EQ(touch({0, 0, 10}), std::pair(1, 1));
  SceneObject& leaves = place({0, 0, 10}).object();
  membrane.AddHandler(near, leaves.transform());
  // Only the press position needs to be set: the last touch was at the same point, so
  // event.position already matches it.
  event.pressPosition = glm::vec2(camera.worldToScreen({0, 0, 10}));
  membrane.OnPointerPressed(event);
  // The object dies between the press and the click, and the frame completes its removal. The
  // click must then neither use the dead transform nor go to the far handler in its place.
  engine::destroy(leaves);
  stage.frame();
  membrane.OnPointerClicked(event);
  EXPECT_EQ(near.clicks, 1) << "the person disappeared between the press and the click";
  // A screen point cannot be turned into a place in the city without a camera, so the press has to
  // end quietly.
  engine::destroy(camera.object());
  stage.frame();
  EXPECT_NO_FATAL_FAILURE(membrane.OnPointerPressed(event)) << "there is no camera";
}

TEST(BuildParts, TheTrayPlacesItsCellsAndThePriceIsFormatted) {
  kit::Interface shown;
  RegisterGameTypes();
  RegisterBuildParts();
  // The tray sets its own width from its cells: 45 + 3 * (140 + 45) = 600, with a gap of 45 at
  // both ends and between cells. The centres are therefore 185 apart, around zero. The authored
  // width of 10 is replaced, while the height of 160 and the first cell's y of 7 are kept.
  const SceneObject& tray = shown.show(R"({"Rect": {"size": [10, 160]}, "StorageTrayLayout": {}, "children": [
    {"Rect": {"size": [140, 140], "place": [0, 7]}}, {"Rect": {"size": [140, 140]}}, {"Rect": {"size": [140, 140]}}]})");
  // Without cells one gap of 45 is left, as the same sum gives for zero cells.
  const SceneObject& empty = shown.show(R"({"Rect": {"size": [10, 160]}, "StorageTrayLayout": {}})");
  // The label gets its text through the binder, which names the getter to read. The number loses
  // its fraction and gains a thousands separator: 1234.4 becomes 1,234.
  const SceneObject& plan = shown.show(R"({"Rect": {}, "BuildCostViewModel": {"highlightSize": 1234.4}, "children": [
    {"name": "Price", "Rect": {}, "Label": {}, "BuildCostLabelBinder": {"bindProperty": "GetHighlightSize"}}]})");
  // Both the layout and the bound text are read only after this frame.
  shown.frame();
  std::vector<float> places;
  for (const SceneObject* cell : tray.children()) places.push_back(cell->get<engine::Rect>()->anchored().x);
  EXPECT_EQ(places, (std::vector<float>{-185, 0, 185}));
  EXPECT_EQ(tray.children()[0]->get<engine::Rect>()->anchored().y, 7);
  EXPECT_EQ(tray.get<engine::Rect>()->size(), glm::vec2(600, 160));
  EXPECT_EQ(empty.get<engine::Rect>()->size().x, 45);
  EXPECT_EQ(plan.find("Price")->get<engine::Label>()->text(), "1,234");
}

TEST(BuildParts, ThePriceRollsToItsNewValueAndHighlightsRefunds) {
  struct Case {
    float cost, rolls, shines;  // seconds
  };
  // A negative cost is a refund: it is shown without its sign, so -50 rolls to 50, and it alone is
  // highlighted. The roll takes 1 second for 100 but half a second for both 5 and 50.
  for (const Case& one : {Case{100, 1, 0}, {5, 0.5f, 0}, {-50, 0.5f, 1.5f}}) {
    kit::Stage stage;
    auto& label = makeObject("Cost").add<BuildCostViewModel>();
    stage.frame();
    label.SetCost(one.cost, 1);
    float rolls = 0, shines = 0;
    // The times are measured by sampling: 300 frames of 0.01 seconds cover 3 seconds, longer than
    // any roll or highlight in the table. Each sample taken before the end adds one frame's time,
    // and the tolerance of 0.03 allows for three frames.
    for (int frame = 0; frame < 300; ++frame) {
      if (label.GetCost() != std::abs(one.cost)) rolls += 0.01f;
      // A highlight time of 1 means finished. Costs that are not refunds must stay there from the
      // start, or the sum for them would not be zero.
      if (label.GetHighlightTime() < 1) shines += 0.01f;
      stage.frames(1, 0.01);
    }
    EXPECT_NEAR(rolls, one.rolls, 0.03f) << one.cost;
    EXPECT_NEAR(shines, one.shines, 0.03f) << one.cost;
  }
}

TEST(BuildParts, AChangedIconIsShown) {
  kit::Interface shown;
  RegisterGameTypes();
  RegisterBuildParts();
  const SceneObject& tip = shown.show(R"({"Rect": {}, "InspectInfoTooltipViewModel": {}, "children": [
    {"name": "Which", "Rect": {}, "Label": {}, "UILabelBinder": {"bindProperties": "GetIcon"}}]})");
  shown.frame();
  auto& model = tip.need<forms::InspectInfoTooltipViewModel>();
  model.Initialize();
  int32_t told = 0;
  // Listening starts after Initialize, so the count covers the SetIcon calls alone.
  const base::Subscription heard = model.OnProperty("GetIcon", [&] { ++told; });
  // Setting the same icon again still notifies the listeners: the second "star" raises the count
  // to 2. The bound label is right at once, with no frame in between.
  for (const auto& [icon, times] : {std::pair{"star", 1}, {"star", 2}, {"coin", 3}}) {
    model.SetIcon(icon);
    EXPECT_EQ(told, times) << icon;
    EXPECT_EQ(tip.find("Which")->get<engine::Label>()->text(), icon);
  }
}

TEST(BoardForms, MaterialsAreReplacedOnlyOnModelsThatStillExist) {
  kit::Stage stage;
  const auto brick = std::make_shared<engine::Material>(), glass = std::make_shared<engine::Material>();
  auto& wall = makeObject("Wall").add<engine::MeshRenderer>();
  wall.setMaterials({brick, brick});
  {
    // The object holds a copy of the material list and writes it back when it goes out of scope.
    // Inside the block the wall therefore still has brick in its second slot, and glass appears
    // there only after the closing brace.
    forms::SharedMaterialGetterSetter edit(&wall);
    edit.sharedMaterials[1] = glass;
    EXPECT_EQ(wall.materials()[1], brick);
  }
  EXPECT_EQ(forms::SharedMaterialGetter(&wall).sharedMaterials, (std::vector{brick, glass}));
  // This one is created while the wall exists and disposed of after the wall is gone. The write
  // back has to notice that, since the pointer it was given no longer leads to a model.
  forms::SharedMaterialGetterSetter late(&wall);
  engine::destroy(wall.object());
  stage.frame();
  late.Dispose();
  EXPECT_TRUE(forms::SharedMaterialGetterSetter(nullptr).sharedMaterials.empty());
}

TEST(BoardForms, APlaceBelongsToTheTileBelowIt) {
  // Coordinates are rounded down, not towards zero: -0.5 belongs to tile -1, where a plain cast
  // would give 0. The upper end 0.999 still belongs to tile 0, and the height 9 plays no part.
  EXPECT_EQ(forms::TileCoordinatesExtensions::ToTileCoordinates(-0.5f, 9, 0.999f), TileCoordinates(-1, 0));
}

TEST(BoardForms, ATimelineRunsItsActionsInOrderAndSkipsKilledOnes) {
  // The type's name and the text from DebugDetails both appear in the timeline's debug string, so
  // renaming this struct changes the expected text below.
  struct Building final : forms::KillableTimelineAction {
    using KillableTimelineAction::KillableTimelineAction;
    int ran = 0;
    void Run() override { ++ran; }
    std::string DebugDetails() const override { return "sends cars"; }
  };
  forms::Timeline timeline;
  const auto bakery = std::make_shared<Building>(timeline, TileCoordinates(2, -1).index);
  const auto closed = std::make_shared<Building>(timeline, TileCoordinates(3, 0).index);
  int arrived = 0;
  timeline.Insert(1, bakery);
  timeline.Insert(1, closed);
  // A null action keeps its place in the timeline. It is listed as "something" and must be passed
  // over when the timeline runs.
  timeline.Insert(2, std::shared_ptr<forms::ITimelineAction>());
  forms::ArriveTarget::Schedule(
      timeline, [&] { ++arrived; }, 3);
  // Scheduling without a function adds no event: the expected text has one line at time 4, which
  // belongs to the next call.
  forms::GenericTimelineAction::Schedule(timeline, nullptr, 4);
  forms::GenericTimelineAction::Schedule(
      timeline, [&] { ++arrived; }, 4);
  for (const auto& event : timeline.GetEvents()) {
    // The cast gives null for the other kinds of action and for the empty one. The comparison with
    // closed, which is never null, therefore also guards the call to Kill.
    if (auto* building = dynamic_cast<Building*>(forms::Timeline::ActionOf(event)); building == closed.get()) {
      // Killing does not remove the event. It stays in the list, marked as killed in place of its
      // details, and its Run is not called.
      building->Kill();
    }
  }
  EXPECT_EQ(timeline.DebugString(),
            "1 2,-1 Building sends cars\n1 3,0 Building killed\n2 something\n3 ArriveTarget\n"
            "4 GenericTimelineAction\n");
  timeline.RunToEnd();
  // The two arrivals are the ArriveTarget at 3 and the generic action at 4.
  EXPECT_TRUE(bakery->ran == 1 && closed->ran == 0 && arrived == 2);
}

TEST(BoardForms, TheTargetOfFlyingRewardsCanBeReplacedForAWhile) {
  kit::Stage stage;
  SceneObject &purse = makeObject("Purse"), &button = makeObject("Button");
  DooberParams authored;
  authored.EndTarget = purse;
  authored.TriggerNameToSendToEndTarget = "open";
  forms::DooberParams params(authored);
  for (const bool replaced : {true, false}) {
    if (replaced) {
      // An empty argument means that the authored value stays. Only the end target is replaced
      // here, so the trigger name is still "open" in both rounds.
      params.OverrideTargetingParameters({}, button, {}, {});
      params.OverrideSpawnParameters(6);
    } else {
      // Clearing brings back the authored values, not empty ones: the target is the purse again
      // and the number of pieces is 1.
      params.ClearTargetingParameterOverrides();
      params.ClearSpawnParameterOverrides();
    }
    EXPECT_EQ(params.EndTarget.get(), replaced ? &button : &purse);
    EXPECT_EQ(params.NumDoobersToSpawn, replaced ? 6 : 1);
    EXPECT_EQ(params.TriggerNameToSendToEndTarget, "open");
    EXPECT_EQ(params.DelayBetweenSpawns, authored.DelayBetweenSpawns);
  }
  EXPECT_EQ(params.GetStartTargetPosition(), glm::vec3(0)) << "it has no start";
}

TEST(BoardForms, TheCityIsDrawnWithAsManyPixelsAsItsLimitsAllow) {
  using RT = CameraRTController;
  kit::Stage stage;
  const auto& camera = makeObject("Eye").add<engine::Camera>();
  // The screen size and the graphics quality are shared by the whole program, so they are saved
  // here and put back at the end. Otherwise later tests would run with the last values set here.
  const glm::ivec2 before = engine::screenSize();
  const engine::GraphicsQuality quality = engine::graphicsQuality();
  engine::takeWantedViews();  // drops the views that other tests requested
  struct Case {
    glm::ivec2 screen;
    float scale;
    int least, most;
    bool off;
    glm::vec2 drawn;
    glm::ivec2 snapshot;
  };
  // The scale applies first, then the limits on the short side, where 0 means no limit. 1080 * 0.5
  // = 540 is raised to 600, and 1440 is lowered to 1280. The long side follows in proportion and
  // is rounded up: 3040 * 1280 / 1440 = 2702.2 becomes 2703. A snapshot ignores the scale and
  // takes the full screen, but 8192 by 5000 is halved to 4096 by 2500.
  for (const Case& one : {Case{{1080, 2340}, 0.5f, 0, 0, false, {540, 1170}, {1080, 2340}},
                          {{1080, 2340}, 0.5f, 600, 1280, false, {600, 1301}, {1080, 2340}},
                          {{1440, 3040}, 1, 600, 1280, false, {1280, 2703}, {1440, 3040}},
                          {{1440, 3040}, 0.5f, 0, 0, true, {1440, 3040}, {1440, 3040}},
                          {{8192, 5000}, 0.5f, 0, 0, false, {4096, 2500}, {4096, 2500}}}) {
    engine::setScreenSize(one.screen);
    RT::ResolutionScale() = one.scale, RT::tempDisableRT() = one.off;
    RT::minShortSide() = one.least, RT::maxShortSide() = one.most;
    EXPECT_EQ(RT::GetRenderTargetOrScreenSize(), one.drawn);
    EXPECT_EQ(RT::GetMainGameViewSize(), glm::vec2(one.screen));
    // Making the picture only requests a view that is drawn later. Taking the requests empties the
    // list, so each round sees just its own.
    const auto picture = forms::RenderTextureUtils::CreateRenderTexture(camera);
    EXPECT_EQ(glm::ivec2(picture->width(), picture->height()), one.snapshot);
    const auto views = engine::takeWantedViews();
    EXPECT_TRUE(views.size() == 1 && views[0].target == picture) << "the next frame draws it once";
  }
  // These limits bound the scale itself: 0.5 is raised to 0.7, 0.75 passes, and 1.0 is lowered to
  // 0.8. The last scale stays set, which is why 0.8 is expected again further down.
  RT::minScale() = 0.7f, RT::maxScale() = 0.8f;
  for (const auto& [scale, used] : {std::pair(0.5f, 0.7f), {0.75f, 0.75f}, {1.0f, 0.8f}}) {
    RT::ResolutionScale() = scale;
    EXPECT_FLOAT_EQ(RT::ClampedResolutionScale(), used);
  }
  auto& first = makeObject("Pixels").add<RT>();
  makeObject("Others").add<RT>();
  // One object that asks for full resolution is enough, even with a second one that does not. The
  // result is then 1, above the maximum of 0.8.
  first.debugDisableRT = true;
  stage.frame();
  EXPECT_EQ(RT::ClampedResolutionScale(), 1);
  engine::destroy(engine::Ref<SceneObject>(&first.object()));
  stage.frame();
  EXPECT_FLOAT_EQ(RT::ClampedResolutionScale(), 0.8f) << "the object that needed full resolution is gone";
  engine::graphicsQuality() = quality;
  engine::setScreenSize(before);
}

TEST(BoardForms, ARestartedEffectLooksTheSameEachTime) {
  kit::Stage stage;
  SceneObject& stand = makeObject("Stand");
  auto& sparks = makeObject("Sparks", &stand).add<engine::ParticleSystem>();
  EXPECT_EQ(forms::RenderTextureUtils::FindByName(stand, "Sparks"), &sparks.object());
  EXPECT_EQ(forms::RenderTextureUtils::FindByName(stand, "Smoke"), nullptr);
  std::vector<glm::vec3> first;
  for (int i = 0; i < 2; ++i) {
    // The restart also moves the effect half a second ahead, so particles exist at once, without a
    // frame.
    forms::RenderTextureUtils::RestartParticleSystems(stand, 0.5f);
    ASSERT_GT(sparks.count(), 0);
    if (i == 0) first.push_back(sparks.particles()[0].position);
    EXPECT_EQ(sparks.particles()[0].position, first[0]);
    // These frames let the particles move on before the second restart. Equal positions then show
    // that the effect really began again with the same random values.
    stage.frames(7);
  }
}

TEST(BoardForms, OldCallsReachTheCityThatIsPlayed) {
  kit::PlayedCity city;
  RegisterBoardParts();
  GameboardModel& board = *city.root->GameboardModel;
  const LandSubdivisionSystem& land = *city.root->LandSubdivisionSystem;
  ASSERT_FALSE(land.GetActiveSignSubdivisions().empty());
  const TileCoordinates plot = land.GetActiveSignSubdivisions()[0]->SignCoordinate->ToTileCoordinates(), sea(90, 90);
  const std::vector<int32_t> plots = board.empty.items();
  // The first empty tile on land that is already open. The city must have one, because the result
  // of the search is used unchecked.
  const TileCoordinates free(*std::ranges::find_if(plots, [&](int32_t tile) { return land.IsUnlocked(tile); }));
  SceneObject& plate = makeObject("Plate");
  RegisterBuildParts();
  // The plate stands near a corner of the tile, at 0.9 and 0.1. Rounding to the nearest tile
  // instead of down would report a neighbour.
  plate.transform().setPosition({static_cast<float>(free.x) + 0.9f, 0, static_cast<float>(free.y) + 0.1f});
  std::vector<TileCoordinates> heard;
  const auto hears = city.root->GameboardInputSystem->OnClick.on([&](TileCoordinates tile) { heard.push_back(tile); });
  engine::PointerEvent tap;
  // The event is left at its defaults: the reported tile comes from where the token stands, not
  // from the pointer.
  plate.add<BuildToken>().OnPointerClicked(tap);
  EXPECT_EQ(heard, std::vector{free});
  EXPECT_FALSE(plate.add<TapUnlockSubdivision>().HandleTap(plot)) << "the score is too low";
  EXPECT_FALSE(plate.add<TapShowSubdivisionPurchaseDialog>().HandleTap(sea)) << "the sea cannot be bought";
  EXPECT_FALSE(plate.add<TapUpgradeXp>().HandleTap(free));

  OfferedHouses& offers = *city.root->Systems->OfferedHouses;
  offers.Offer(free, *ProtoBuilding::GetCake2(*city.root->ProtoDB, ZoneType::HOME, 0), 0, {}, OfferExpiry::Never);
  SceneObject& hint = makeObject("Hint");
  hint.add<FTUECupcakeMonitor>();
  // The hint looks at the offers when the economy changes, so the event is raised by hand here
  // instead of waiting for a real change.
  board.EconomyChanged.raise(BoardTiles::EconomyChange::Rates);
  EXPECT_TRUE(hint.active());
  ASSERT_TRUE(offers.Accept(free));
  city.until([&] { return !hint.active(); });  // the last house has left the list

  const forms::GameboardHelper helper{board, *city.root->ProtoDB};
  const TileCoordinates shop(-8, -2);
  // A reach of 0 in both directions still includes the tile itself. ExistsOther leaves that tile
  // out, so with the same reach it has nothing to search, and with a reach of 2 it has to find a
  // different shop.
  EXPECT_TRUE(helper.Exists(shop, 0, 0, ZoneType::SHOP));
  EXPECT_FALSE(helper.ExistsOther(shop, 0, 0, ZoneType::EMPTY)) << "only the neighbours are searched";
  EXPECT_TRUE(helper.ExistsOther(shop, 2, 2, ZoneType::SHOP));
  // Places outside the board do not count as EMPTY, so a search out at sea finds nothing.
  EXPECT_FALSE(helper.Exists(sea, 3, 3, ZoneType::EMPTY));
  for (const auto& [item, unlocked] : {std::pair{"Coin", true}, {"", false}, {"Nothing", false}})
    EXPECT_EQ(forms::GameboardHelper::CheckItemUnlocked(item), unlocked) << item;

  forms::TileLayer& layer = forms::TileLayer::Make(engine::makeObject("Mine"));
  GameboardRandom random = GameboardModel::GetRNG();
  const TileCoordinates road(board.roads.items().front());
  SceneObject& street = makeObject("Street");
  // The street is placed in the middle of a road tile, and its position is what ties it to that
  // road: the glow below is set by tile, without naming this object.
  street.transform().setPosition({static_cast<float>(road.x) + 0.5f, 0, static_cast<float>(road.y) + 0.5f});
  const auto& glows = street.add<RoadViewModel>();
  city.stage.frame();
  for (const int32_t level : {4, 0}) {
    city.root->ShownBoard->glow.SetRoadGlow(road, level);
    EXPECT_EQ(glows.GetState(), level > 0 ? RoadViewModel::State::GLOW : RoadViewModel::State::NORMAL);
  }
  EXPECT_EQ(glows.GetGlowLevel(), 4);
  const ProtoSubdivision& next = *city.root->LandSubdivisionSystem->GetActiveSignSubdivisions()[0];
  // The entries of a braced list are evaluated from first to last, so the calls draw from the
  // shared random numbers in the written order.
  const std::pair<const char*, engine::SceneObject*> spawned[] = {
      {"lawn", helper.SpawnEmpty(layer, random, shop)},
      {"a hole", helper.SpawnHole(layer, random, shop)},
      {"a site", helper.SpawnConstruction(layer, random, shop, *board.Get(shop))},
      {"a bakery", helper.SpawnBuilding(layer, random, shop, *board.Get(shop))},
      {"a road", helper.SpawnRoad(layer, road)},
      {"closed land", helper.SpawnEmptyLocked(layer, next.Tiles[0].ToTileCoordinates())}};
  for (const auto& [what, object] : spawned) EXPECT_TRUE(object && object->parent() == &layer.object()) << what;

  const forms::BuildingViewModel bakery{*city.root->ShownBoard->buildings.GetBuilding(shop)};
  EXPECT_EQ(bakery.buildingData().id, board.Get(shop)->Id);
  // Three people moving in make one rising text, not three.
  bakery.OnCitizenMovedIn(3);
  EXPECT_EQ(engine::World::current().all<FlyoffTextSimple>().size(), 1u);
  bakery.OnPointerClicked();
  EXPECT_TRUE(city.root->GameboardInputSystem->IsInspecting());

  auto& plaque = makeObject("Sign").add<SubdivisionSign>();
  const forms::SubdivisionSign sign{plaque};
  using State = SubdivisionSign::SignState;
  // The order matters, because each call starts from the state the last one left. An open plot is
  // Unlocked when the sign starts that way, but Newly_Unlocked when it was Locked just before.
  const std::pair<std::function<void()>, State> calls[] = {{[&] { sign.StartForGameboard(true); }, State::Unlocked},
                                                           {[&] { sign.UpdateState(false); }, State::Locked},
                                                           {[&] { sign.UpdateState(true); }, State::Newly_Unlocked},
                                                           {[&] { sign.Purchase(); }, State::Purchase}};
  for (const auto& [call, state] : calls) {
    call();
    EXPECT_EQ(plaque.GetState(), state);
  }

  const forms::ColorPaletteManager palettes{*city.root->ProtoDB};
  EXPECT_FALSE(palettes.GetPalettesForBuilding(ZoneType::HOME).empty());
  EXPECT_TRUE(palettes.GetPalettesForBuilding(ZoneType::ROAD).empty());
}

TEST(ScreenCalls, OpenTheScreenOfTheirName) {
  kit::PlayedCity city;
  const IProtoDatabase& db = *city.root->ProtoDB;
  const ProtoQuest& quest = *db.GetDataByTypeAndId<ProtoQuest>("Quest002");
  const ProtoProjectSchedule& book = *db.GetDataByType<ProtoProjectSchedule>().begin();
  const ProtoSubdivision& land = *city.root->LandSubdivisionSystem->GetActiveSignSubdivisions()[0];
  using Announcement = forms::ProjectCompleteDialogController;
  // Each name is the controller expected on top after its call. The empty name stands for no
  // screen at all: an announcement without a type opens nothing.
  const std::pair<const char*, std::function<void()>> calls[] = {
      {"", [] { Announcement::Show(nullptr); }},
      {"ProjectCompleteDialog", [] { Announcement::Show(Announcement::AnnouncementType::TownSquare); }},
      {"AdvisorScene", [&] { forms::AdvisorSceneController::Show(quest, "intro"); }},
      {"DynamicQuestDialog", [] { forms::DynamicQuestDialogController::Show(); }},
      {"EnhancementDialog", [&] { forms::EnhancementDialogController::Show(&book); }},
      {"SubdivisionPurchaseDialog", [&] { forms::SubdivisionPurchaseDialogController::Show(land); }},
      {"StorePanel", [] { forms::StorePanelController::Show(); }},
      {"BuildingInspect",
       [] {
         forms::BuildingInspectController::Show({-8, -2});
       }},
      {"HappinessInspect", [] { forms::HappinessInspectController::Show(); }}};
  for (const auto& [name, show] : calls) {
    show();
    city.stage.frames(60);
    GameController* top = ToDoList::Instance().Controller();
    EXPECT_EQ(top ? top->Name() : "", name);
    // Going back closes the screen, and the frames after it let the list empty, so every call
    // starts with nothing open.
    if (top) top->OnBackButton();
    city.stage.frames(60);
    EXPECT_FALSE(ToDoList::Busy()) << name;
  }

  // Without a book, their place is only cleared until a book is asked for, or the city is touched.
  using Books = forms::EnhancementDialogController;
  const auto isPageShown = [] { return engine::World::current().first<EnhancementDialogViewModel>() != nullptr; };
  for (const bool opensBook : {false, true}) {
    Books::Show(nullptr);
    city.stage.frames(2);
    // The place in the list is taken at once under the screen's ID, but no page exists yet.
    EXPECT_TRUE(ToDoList::Instance().IsOnTop(Books::ID) && !isPageShown());
    // The second call fills the place that is already held.
    if (opensBook) Books::Show(&book);
    city.stage.frames(60);
    EXPECT_EQ(isPageShown(), opensBook);
    // The touch is used up by closing, whether a page is open or only its place is held, so the
    // result is true in both rounds.
    EXPECT_TRUE(GameboardInputSystem::Instance().PointerClicked({0, 0}));
    city.stage.frames(60);
    EXPECT_FALSE(ToDoList::Busy() || isPageShown());
  }
}

TEST(ViewForms, OldViewModelsDescribeTheInspectedAndTheHeldBuilding) {
  kit::PlayedCity city;
  ModelRoot& root = *city.root;
  const TileCoordinates shop(-8, -2);
  ShowBuildingInspect(shop);
  city.stage.frames(200);  // the town's rates are computed by then
  const engine::World& world = engine::World::current();
  ASSERT_TRUE(world.first<InspectBuildingViewModel>() && world.first<InspectPanelViewModel>());
  // The old view models are thin wrappers around the live ones, so those must outlive them.
  const forms::InspectBuildingViewModel bubble{*world.first<InspectBuildingViewModel>()};
  const forms::InspectPanelViewModel panel{*world.first<InspectPanelViewModel>()};
  EXPECT_EQ(bubble.GetTypeNameLocKey(), "InspectTitle");
  EXPECT_EQ(bubble.GetCurrencyPerHour("CarArrive", true), RoundRateForDisplay(bubble.bubble.Rates().guests));
  EXPECT_TRUE(bubble.ShowRotate());
  EXPECT_NE(panel.ShouldShowTabbedContent(), panel.ShouldShowFlavor()) << "either the colours or the description";
  EXPECT_FALSE(panel.ShouldShowSubdivision());
  EXPECT_EQ(panel.GetDescKey(), panel.GetInspectData()->Id.value_or("") + "_desc");
  EXPECT_EQ(panel.GetSubdivisionName(), "");
  EXPECT_EQ(panel.GetZoneType(), ZoneType::SHOP);
  EXPECT_EQ(panel.ShouldShowColorPicker(), forms::InspectPanelViewModel::PickersUnlocked())
      << "there is no premium shop";
  EXPECT_FALSE(panel.HasDeliveryRoute() || panel.IsPremium());
  EXPECT_EQ(bubble.GetBuildingKey(), "Shop");
  EXPECT_EQ(bubble.GetTooltipKey("CarsArrive"), "TooltipInspectCarsArrive");
  ASSERT_TRUE(bubble.GetVehicleData());
  EXPECT_EQ(bubble.GetVehicleData()->Type, CarType::HOME);
  const forms::InspectHappinessViewModel mood{bubble.bubble};
  // The state for extra cars and a number above zero have to go together, whichever of the two
  // this town produces.
  EXPECT_EQ(mood.GetState() == forms::InspectHappinessViewModel::State::NORMAL_EXTRA_CARS, mood.GetExtraCars() > 0);
  // The amount is multiplied by the factor: 3 * 12 = 36. An item that the database does not know
  // gives an empty icon instead of an error.
  const forms::InspectRevenueTooltipCellViewModel coins{bubble.bubble, "Coin", 3, 12};
  EXPECT_EQ(coins.GetMultiplied(), 36);
  EXPECT_EQ(coins.GetLevel(), 1);
  EXPECT_EQ(coins.GetCurrencyIcon(), root.ProtoDB->GetDataByTypeAndId<ProtoCityItem>("Coin")->Icon);
  EXPECT_EQ((forms::InspectRevenueTooltipCellViewModel{bubble.bubble, "gone"}.GetCurrencyIcon()), "");
  EXPECT_EQ((forms::InspectRevenueTooltipViewModel{bubble.bubble}.GetDescriptionKey()),
            "InspectRevenueTooltipTipDescription");
  const forms::InspectRevenueViewModel cars{bubble.bubble, 2};
  EXPECT_FALSE(cars.GetCarName()->IsSingular());
  EXPECT_FALSE((forms::InspectRevenueCellViewModel{bubble.bubble, "", 3}.GetRecalulating()))
      << "the calculation finished long ago";
  const forms::InspectOutingsTooltipViewModel trips{bubble.bubble};
  // The two parts must add up to the rounded total. Rounding each part by itself could make the
  // tooltip differ by one from the number in the bubble.
  EXPECT_EQ(trips.GetBaseCars() + trips.GetExtraCars(), RoundRateForDisplay(bubble.bubble.Rates().cars));
  EXPECT_EQ((forms::InspectArrivalsTooltipViewModel{bubble.bubble}.GetAmount()),
            bubble.GetCurrencyPerHour("CarArrive", true));
  const int32_t before = root.GameboardModel->Get(shop)->Rotation;
  bubble.OnRotateButton();
  city.stage.frames(30);
  EXPECT_EQ(root.GameboardModel->Get(shop)->Rotation, before + 1);
  // This call closes the screen only for an inspected car. A building is being inspected, so it
  // stays open until the bubble's own call.
  forms::InspectCarViewModel::OnInspectClose();
  city.stage.frames(60);
  EXPECT_TRUE(ToDoList::Busy()) << "the player is not looking at a car";
  bubble.OnInspectClose();
  city.stage.frames(60);
  EXPECT_FALSE(ToDoList::Busy());

  HoldBuilding({shop, nullptr});
  city.stage.frames(30);
  ASSERT_TRUE(forms::MergeHandleViewModel::activeHandle());
  const forms::MergeHandleViewModel handle{*forms::MergeHandleViewModel::activeHandle()};
  EXPECT_TRUE(handle.CheckFootprints(false, false));
  EXPECT_FALSE(handle.CheckFootprints(true, false) || handle.CheckFootprints(false, true))
      << "there is no other building";
  // The change goes into the build mode's plan: the planned tile is marked as moved, while the
  // board still has the building under the same Id.
  handle.AddChange();
  const TilePtr planned = root.BuildModeModel->GetInternal(shop.index);
  EXPECT_TRUE(planned && planned->Moved && planned->Id == root.GameboardModel->Get(shop)->Id);
  // An empty set differs from no set. The empty set allows no tile at all, so even a fitting place
  // is refused, and reset lifts the restriction again.
  root.BuildModeModel->EnabledTiles.emplace();
  EXPECT_FALSE(handle.CheckFootprints(false, false)) << "a lesson requires another place";
  root.BuildModeModel->EnabledTiles.reset();
  const glm::vec2 seen = root.GameboardCameraSystem->FocusPoint.Value();
  const glm::vec3 here(seen.x, 0, seen.y), aside = UIContext::Instance().CityCamera->transform().right() * 60.0f;
  // One target lies at the camera's focus and two lie 60 and 66 units to its right. The first is
  // in view and counts for no edge, and the other two share the right edge, so the remaining three
  // edges stay at zero.
  const glm::vec3 twins[] = {here, here + aside, here + 1.1f * aside};
  const auto edges = forms::MergeCompassViewModel::BucketTargets(twins);
  EXPECT_EQ(edges[static_cast<size_t>(MergeCompassViewModel::Direction::RIGHT)].numTargets, 2);
  EXPECT_EQ(edges[0].numTargets + edges[1].numTargets + edges[2].numTargets, 0);
}

TEST(SheetForms, TheHoldRingFillsAndOldCallsSetTheLocksOfTheStory) {
  // The ring is invisible at both ends of the hold and does not fill evenly: halfway through, the
  // fill is 0.4 and the alpha 0.8.
  for (const auto& [held, fill, alpha] : {std::tuple{0.0f, 0.0f, 0.0f}, {0.5f, 0.4f, 0.8f}, {1.0f, 1.0f, 0.0f}}) {
    const forms::BuildModeViewModel sheet{held};
    EXPECT_FLOAT_EQ(sheet.GetHoldFill(), fill);
    EXPECT_FLOAT_EQ(sheet.GetHoldAlpha(), alpha);
  }
  kit::PlayedCity city;
  // The played city may already show rising texts, so the test compares with the count from
  // before.
  const size_t rising = engine::World::current().all<FlyoffTextSimple>().size();
  forms::BuildModeViewModel::ShowFlyOff({0, 0, 0}, "AtZoneLimit");
  EXPECT_EQ(engine::World::current().all<FlyoffTextSimple>().size(), rising + 1);

  using Card = forms::QuestViewModel;
  PlayerBlob& blob = city.root->LocalPlayerInfo->Blob;
  // A stored building is needed here, since HasStorageBuilding would be false without one, blocked
  // or not. It also makes the tray NORMAL at the end, until the storage is cleared.
  blob.Storage.Set("BuildingPark_0", 9);
  for (const bool on : {true, false}) {
    // The commas put all three calls into one statement. Both values are tried, so a setter that
    // can only turn its lock on would fail in the second round.
    Card::SetBlockYellowEP(on), Card::SetBlockStorage(on), Card::SetBlockHints(on);
    EXPECT_TRUE(Card::BlockYellowEP() == on && Card::BlockStorage() == on && Card::BlockHints() == on);
    EXPECT_EQ(UIRootViewModel::Instance()->HasStorageBuilding(), !on);
  }
  QuestStory::Instance()->SetCameraLocked(true);
  EXPECT_TRUE(Card::IsCameraLockedForFTUE());
  EXPECT_FALSE(Card::IsCompletePending());

  ShowStorage();
  city.stage.frames(60);
  const forms::StorageTrayViewModel tray{*engine::World::current().first<MergeModeViewModel>()};
  EXPECT_EQ(tray.GetState(), forms::StorageTrayViewModel::State::NORMAL);
  blob.Storage.Clear();
  tray.Refresh();
  EXPECT_EQ(tray.GetState(), forms::StorageTrayViewModel::State::EMPTY);
}

}  // namespace
}  // namespace game
