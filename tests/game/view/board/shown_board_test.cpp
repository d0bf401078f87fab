/*
 * Builds small cities from rows of characters, shows them through the board's views and checks
 * what can be seen, touched, planned and offered there. A test calls showMap first, which creates
 * the city with its records, loads the assets and fills the views that the test then queries.
 * Changes go in through transactions, the plan or the board, and the views catch up when frames
 * pass. The arguments of frames are a count and the seconds per frame, so 620 frames of 0.1 are 62
 * seconds, enough for a one-minute offer to expire.
 */
#include "game/view/board/shown_board.h"
#include "engine/scene/layers.h"
#include "game/play/city/subdivision_sign.h"
#include "game/view/colors/mesh_painter.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "base/data/per_run.h"
#include "base/io/files.h"
#include "engine/draw/camera.h"
#include "engine/draw/gl/device.h"
#include "engine/draw/light.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/draw/quality.h"
#include "engine/draw/visible.h"
#include "engine/scene/faults.h"
#include "game/data/records/building.h"
#include "game/data/records/presentation.h"
#include "game/data/records/project.h"
#include "game/entry/entry_types.h"
#include "game/shell/sound.h"
#include "game/transactions/actions/complete_project.h"
#include "game/transactions/actions/merge_tiles.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/unlock_land_subdivision.h"
#include "game/view/animation/sway.h"
#include "game/view/board/board_touch.h"
#include "game/view/buildings/combined_scale.h"
#include "game/view/buildings/placement_animation.h"
#include "game/view/colors/color_palette.h"
#include "game/view/life/bounce.h"
#include "game/view/tween/tween.h"
#include "tests/kit/changed_save.h"
#include "tests/kit/district/district.h"
#include "tests/kit/pictures/golden.h"

namespace game {
namespace {

using kit::District;

// Holds one city and the views that show it. Tests work on open land from column 3 on, because
// showMap puts the columns 0 to 2 into a locked area.
class ShownCity : public testing::Test {
 protected:
  void SetUp() override {
    // The link leads to the running test program. Two steps up from it lies the folder that
    // contains the content, so the tests do not depend on the working directory.
    buildFolder_ = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
    base::endRun();  // forgets what earlier tests looked up
  }
  // The handler that showMap installs captures this fixture, so it must be gone before the fixture
  // is destroyed.
  void TearDown() override { engine::sendFaultsTo({}); }

  // Each string is a row of the map: the string's index is y and the character's index is x. With
  // "....HH...." as the fourth string, homes stand at (4, 3) and (5, 3). A second call in the same
  // test replaces the city and its views.
  void showMap(const District::Map& map) {
    city.emplace(map, [](ContentMaker& content) {
      // Returns the new record by reference, so that a caller can add further fields, as the two
      // homes do to become steps of one upgrade.
      const auto addBuilding = [&](const char* id, ZoneType zone, const char* asset,
                                   int32_t size = 1) -> ProtoBuilding& {
        auto& building = content.add<ProtoBuilding>(id);
        building.ZoneData.emplace().Type = zone;
        building.ConstructionData.X = building.ConstructionData.Z = size;
        building.ConstructionData.ConstructionSeconds = 10;
        building.ConstructionData.BuildingAssetPath = asset;
        return building;
      };
      addBuilding("BuildingHome", ZoneType::HOME, "Buildings/BuildingHomeBasic_0").ConstructionData.UpgradeTo =
          "BuildingHome2";
      addBuilding("BuildingHome2", ZoneType::HOME, "Buildings/BuildingHomeBasic_1").ConstructionData.UpgradeFrom =
          "BuildingHome";
      addBuilding("BuildingShop", ZoneType::SHOP, "Buildings/BuildingShop_1");
      addBuilding("BuildingPark", ZoneType::FROSTING, "Buildings/BuildingPark_0");
      // No asset has this path. FollowsEveryTile needs such a building to see what a missing look
      // leaves on the board and how often it is reported.
      addBuilding("BuildingFactory", ZoneType::FACTORY, "Buildings/Nowhere");
      // The only building here that covers 2 x 2 tiles. The tests use it to tell a building's
      // first tile from the others.
      addBuilding("BuildingBlock", ZoneType::OFFICE, "Buildings/BuildingTownSquare", 2);
      auto& plan = content.add<ProtoCity>("city_0");
      // The meadow takes x from 0 to 2 and y from 0 to 11, with its sign at (2, 5). On smaller
      // maps only a part of it is on the board.
      ProtoSubdivision area{"meadow", 500, SubdivisionType::LockedCityScore};
      for (int32_t x = 0; x < 3; ++x) {
        for (int32_t y = 0; y < 12; ++y) area.Tiles.push_back({x, y});
      }
      area.SignCoordinate = ProtoTileCoordinate{2, 5};
      plan.Subdivisions.push_back(area);
      // Three more areas of a single tile each, at x = 12, 13 and 14 in row 5, with the scores
      // 912, 913 and 914. They matter only to a map that is wide enough, such as the one for the
      // growing sign.
      for (int32_t x = 12; x < 15; ++x) {
        ProtoSubdivision later{"hill" + std::to_string(x), 900 + x, SubdivisionType::LockedCityScore};
        later.Tiles = {{x, 5}};
        later.SignCoordinate = later.Tiles.front();
        plan.Subdivisions.push_back(later);
      }
      content.add<ProtoColorPalette>("violet").PaletteAssetPath = "Palettes/home_violet";
      addBuilding("BuildingHomeBasic_1", ZoneType::HOME, "Buildings/BuildingHomeBasic_1");
      content.add<ProtoProject>("ProjectWindowBoxes");
      content.add<ProtoProjectSchedule>("leaves").ProjectChoices = {{.Project1 = "ProjectWindowBoxes"}};
      content.add<ProtoProject>("ProjectMarketDay");
      content.add<ProtoProjectSchedule>("books").ProjectChoices = {{.Project1 = "ProjectMarketDay"}};
    });
    // Collects the reported faults, so that a test can count them or demand that there are none.
    engine::sendFaultsTo({[this](const std::string& text, std::exception_ptr) { faults.push_back(text); }});
    RegisterGameTypes();
    city->stage.app->assets().addFolder(buildFolder_ + "/content/built-in");
    city->stage.app->assets().addFolder(buildFolder_ + "/content/delivered");
    // The board is loaded again once types and asset folders are known, and only then shown. The
    // frame at the end lets the views settle before a test asks them anything.
    city->reloadBoard();
    shown.emplace(ShowBoard(city->systems));
    city->stage.frame();
  }

  // What is on a tile, as "look" of the city or "- look" of bare land.
  std::string describeTile(int32_t x, int32_t y) const {
    // Keeps what follows the first underscore. Without one, find returns npos, and npos + 1 wraps
    // to 0, so that a name like "Model" stays whole.
    const auto lookOf = [](const std::string& name) { return name.substr(name.find('_') + 1); };
    const engine::SceneObject* building = shown->buildings.GetBuilding({x, y});
    const GameboardView::Data* land = shown->land.Find({x, y});
    // The land's part is left out where the land has no object, as under a road. That is why a
    // road reads "Model" while a bare plot reads "- lawn_dark".
    return (building ? lookOf(building->name()) : "-") +
           (land && land->object ? " " + lookOf(land->object->name()) : "");
  }

  std::string buildFolder_;
  std::vector<std::string> faults;
  // Members are destroyed in reverse order, so the views go before the city whose systems they
  // were made from. Keep this order.
  std::optional<District> city;
  std::optional<ShownBoard> shown;
};

// A house fills only part of its box: what is visible behind a corner of the box gets the touch.
TEST_F(ShownCity, TakesTouchesWhereItIsDrawn) {
  showMap({"..........", "..........", "....##....", "....HH....", ".........."});
  // Measures a building in world space from the vertices of its meshes. The box starts inside out,
  // at 1e9 and -1e9, so that the first point sets both ends.
  const auto boxOf = [&](TileCoordinates tile) {
    std::pair box{glm::vec3(1e9f), glm::vec3(-1e9f)};
    shown->buildings.GetBuilding(tile)->each<engine::MeshFilter>([&](const engine::MeshFilter& part) {
      for (const engine::Vertex& corner : part.mesh()->vertices()) {
        const glm::vec3 point = part.transform().toWorld(corner.position);
        box = {glm::min(box.first, point), glm::max(box.second, point)};
      }
    });
    return box;
  };
  const auto [low, high] = boxOf({4, 3});
  const auto boxBehind = boxOf({5, 3});
  // A point barely inside the box of the house at (4, 3), at its upper end. A ray through it
  // enters this box first, but goes on to the middle of the box of the next house.
  const glm::vec3 corner = high - glm::vec3(0.02f, 0.02f, 0.02f), target = (boxBehind.first + boxBehind.second) * 0.5f;
  const glm::vec3 direction = glm::normalize(target - corner);
  const auto touches = [&](const engine::Ray& ray) { return TappedTile(ray, *shown, city->systems); };
  // The ray starts 5 units before the corner. A test against boxes alone would find the nearer
  // house, while the faces let the ray pass to (5, 3).
  EXPECT_EQ(touches({corner - direction * 5.0f, direction}), TileCoordinates(5, 3));
  const engine::Ray onRoof{(low + high) * 0.5f + glm::vec3(0, 5, 0), {0, -1, 0}};
  EXPECT_EQ(touches(onRoof), TileCoordinates(4, 3));

  // Clearing takes what is visible: the house of that roof, or the street where it is seen beside the house.
  EXPECT_EQ(TouchedTile(onRoof, *shown), TileCoordinates(4, 3));
  // Straight down onto the middle of the street tile in front of the house, where no roof is in
  // the way.
  EXPECT_EQ(TouchedTile({TileCentre(shown->root.transform(), {4, 2}) + glm::vec3(0, 5, 0), {0, -1, 0}}, *shown),
            TileCoordinates(4, 2));
}

// A treetop covers part of the street behind it, which clearing must not take then.
TEST_F(ShownCity, ClearingTakesTheTreeThatIsSeen) {
  showMap({"..........", "..........", "....##....", "..........", ".........."});
  // Looks down and along positive z, at a slant, so that a treetop is seen in front of the ground
  // of another tile.
  const glm::vec3 direction = glm::normalize(glm::vec3(0, -0.6f, 1));
  int trees = 0;
  shown->land.ForEach([&](TileCoordinates tile, const GameboardView::Data& land) {
    if (!land.object) return;
    land.object->each<Sway>([&](const Sway& plant) {
      // Aims at a point 0.4 above the plant's foot and starts only 0.3 before it, which keeps
      // other plants and houses out of the way.
      const engine::Ray finger{plant.transform().position() + glm::vec3(0, 0.4f, 0) - direction * 0.3f, direction};
      // Plants differ in shape, and the ray may pass between the leaves. Such a plant says nothing
      // about the touch and is left out.
      if (!DistanceToFaces(finger, plant.object())) return;
      ++trees;
      EXPECT_EQ(TouchedTile(finger, *shown), tile);
    });
  });
  // Without this, a board on which no ray met a plant would pass unnoticed.
  EXPECT_GT(trees, 0);
}

// Its roof covers the next plot, which a touch on the ground would mean.
TEST_F(ShownCity, AnOfferedHouseTakesTouchesWhereItIsDrawn) {
  showMap({"..........", "..........", "....##....", "..........", ".........."});
  city->device.blob().Flags.Set("MaxCaps", 3);  // room for some
  city->systems.OfferedHouses->Offer({4, 3}, ProtoBuilding::Find(city->db, "BuildingHome"), 0, {}, OfferExpiry::Never);
  // One second in small steps, so that the offered house has appeared before its place is read.
  city->stage.frames(10, 0.1);
  // Stays empty if no offer is shown, which the assertion below turns into a failure instead of a
  // wrong ray.
  std::optional<glm::vec3> middle;
  shown->offers.ForEach(
      [&](TileCoordinates, const engine::SceneObject& house) { middle = house.transform().position(); });
  ASSERT_TRUE(middle);
  const glm::vec3 roof = *middle + glm::vec3(0, 0.3f, 0), way = glm::normalize(glm::vec3(0, -0.4f, 1));
  EXPECT_EQ(TouchedOffer({roof - way * 5.0f, way}, *shown), TileCoordinates(4, 3));
  // The same ray moved by one tile along x passes beside the house, so it must not mean the offer.
  EXPECT_EQ(TouchedOffer({roof + glm::vec3(1, 0, 0) - way * 5.0f, way}, *shown), std::nullopt);
}

TEST_F(ShownCity, FollowsEveryTile) {
  // The B block is one building on four tiles, and the two F tiles share the asset that does not
  // exist. Two such tiles but one reported fault show that the report is not repeated for each of
  // them.
  showMap({"..........", "..........", "....##....", "....BB..FF", "....BB...."});
  EXPECT_EQ(describeTile(4, 2), "Model");
  EXPECT_EQ(describeTile(4, 3), "town_square");
  EXPECT_EQ(describeTile(5, 4), "-") << "only a building's first tile shows a model";
  EXPECT_EQ(describeTile(1, 1), "- paper");
  EXPECT_EQ(describeTile(3, 0), "- lawn_dark");
  EXPECT_EQ(describeTile(8, 3), "lawn_dark") << "a building without a look leaves an empty plot";
  EXPECT_EQ(faults.size(), 1u) << "a missing look must be reported only once";

  const engine::SceneObject* square = shown->buildings.GetBuilding({4, 3});
  // The road at (4, 2) ends here with a neighbour on one side only. The new road at (4, 1) gives
  // it a second one, which needs a differently turned model.
  const float before = shown->buildings.GetBuilding({4, 2})->transform().localEuler().y;
  city->build(4, 1, '#');
  city->build(7, 2, 'H');
  city->stage.frame();
  EXPECT_NE(shown->buildings.GetBuilding({4, 2})->transform().localEuler().y, before) << "the roads must connect";
  EXPECT_TRUE(describeTile(7, 2).starts_with("house_1")) << describeTile(7, 2);
  EXPECT_EQ(shown->buildings.GetBuilding({4, 3}), square) << "unchanged buildings must keep their object";
  city->build(7, 2, '.');
  city->stage.frame();
  EXPECT_TRUE(describeTile(7, 2).starts_with("- lawn")) << describeTile(7, 2);
  // This reference becomes empty when the object is destroyed. A plain pointer could not show that
  // the square has gone after the visit to an empty city began.
  const engine::Ref<engine::SceneObject> shownSquare(shown->buildings.GetBuilding({4, 3}));
  city->board.Visit(sdk::Pid(7), city->board.Blob(), "0", std::make_shared<CityData>());
  city->stage.frame();
  EXPECT_FALSE(shownSquare);
  EXPECT_EQ(describeTile(4, 3), "-") << "it stands in the player's city, not in the neighbour's";
}

// One frame has to be enough for the palette, the animal and the rotation together, although they
// arrive by different ways.
TEST_F(ShownCity, NewPaintATurnAndNewAnimalsAreSeenAtOnce) {
  showMap({"......", "......", "......", "...##H", "......"});
  std::string arrived;
  const auto subscription =
      shown->buildings.AnimalChanged.on([&](TileCoordinates, const std::string& animal) { arrived += animal; });
  city->plan.ChangeBuildingPalette({5, 3}, "violet");
  city->plan.ChangeBuildingCritter({5, 3}, "duck");
  // Changes a copy and hands it to the transaction, so that the board's own tile is not altered
  // behind the views' back.
  const auto tile = city->board.Get({5, 3})->Clone();
  tile->Rotation = 2;
  city->device.run<ModifyCity>("0", std::vector{ModifyCityAction{5, 3, tile}});
  city->stage.frame();
  const PaletteRef violet = GetPaletteByProtoId(city->db, "violet");
  ASSERT_TRUE(violet);
  EXPECT_EQ(shown->buildings.GetBuilding({5, 3})->get<MeshPainter>()->Palette.Value(), violet);
  EXPECT_EQ(arrived, "duck");
  // A Rotation of 2 must be seen as 90 degrees about the vertical axis.
  EXPECT_NEAR(shown->buildings.GetBuilding({5, 3})->transform().localEuler().y, 90, 0.01f);
}

// The merge view bends a building and adds objects of its own. Reset has to undo both, or the
// traces would stay on the board after the merge.
TEST_F(ShownCity, NothingOfAMergeStaysOnTheBoard) {
  showMap({"......", "......", "......", "...##H", "......"});
  // Reads the bend from the values of the renderer itself, where 0 in the fourth component means
  // that the house stands straight.
  const auto bend = [&] {
    engine::ValueBlock values;
    shown->buildings.GetBuilding({5, 3})->below<engine::MeshRenderer>()->read(values);
    return values.getVector(engine::propertyId("_Bend")).w;
  };
  shown->merge.SetBend({5, 3}, 0.2f);
  EXPECT_NE(bend(), 0);
  shown->merge.SpawnMergeHighlight({5, 3});
  EXPECT_EQ(TileAt(shown->root.transform(), shown->merge.object().children()[0]->transform().position()),
            TileCoordinates(5, 3));
  shown->merge.SpawnMoveGhost({4, 2}, TileData("BuildingHome", 1));
  // The highlight and the ghost are separate children, so a count of 2 shows that spawning one did
  // not replace the other.
  EXPECT_EQ(shown->merge.object().children().size(), 2u);
  shown->merge.Reset();
  // Reset may take a moment to bring the house back and to remove the objects, so a second passes
  // before the checks.
  city->stage.frames(10, 0.1);
  EXPECT_EQ(bend(), 0);
  EXPECT_TRUE(shown->merge.object().children().empty());
}

TEST_F(ShownCity, OnlyTheLandOfTheTouchedSignIsLifted) {
  showMap({"....", "....", "....", "....", "....", "...."});
  // The sign reports the touch twice before it ends. The second report must not add another sheet,
  // so the expected counts are 1, 1 and 0.
  for (const auto& [entered, lifted] : {std::pair(true, 1), {true, 1}, {false, 0}}) {
    city->land.OnInspect({2, 5}, entered);
    city->stage.frames(10, 0.1);
    EXPECT_EQ(std::ranges::count(shown->root.find("InspectedLand")->children(), std::string("Sheet"),
                                 &engine::SceneObject::name),
              lifted);
  }
}

// Stalls on both sides of the street where the town began, as long as it exists.
TEST_F(ShownCity, TheSightsOfAProjectStandAlongAStreet) {
  // Row 1 is the long street from x = 1 to 8, crossed at x = 1 by a side street. Only the long one
  // has enough tiles for the market of three or more.
  showMap({".#........", ".########.", ".#........", ".#........"});
  // A tile whose road has been removed has no building, which counts as 0 stalls.
  const auto stalls = [&](TileCoordinates tile) {
    const engine::SceneObject* street = shown->buildings.GetBuilding(tile);
    return street ? std::ranges::count(street->children(), TileModels::kSightName, &engine::SceneObject::name) : 0;
  };
  EXPECT_EQ(stalls({4, 1}), 0);
  city->device.run<CompleteProject>("books", "ProjectMarketDay", base::offsetNow());
  city->stage.frames(2);
  const std::vector<TileCoordinates> market = shown->sights.TilesOf("ProjectMarketDay");
  ASSERT_GE(market.size(), 3u);
  for (const TileCoordinates tile : market) {
    EXPECT_EQ(tile.y, 1) << "all stalls must be in the same street";
    EXPECT_EQ(stalls(tile), 2) << tile.ToString();
  }
  // Takes away one tile of the market. Its stalls must go with it, while the tiles that the view
  // then names must have both of theirs.
  city->build(market[0].x, market[0].y, '.');
  city->stage.frames(2);
  EXPECT_EQ(stalls(market[0]), 0);
  // Asks for the tiles again, because the list from before still contains the removed one.
  for (const TileCoordinates tile : shown->sights.TilesOf("ProjectMarketDay"))
    EXPECT_EQ(stalls(tile), 2) << tile.ToString();
  EXPECT_EQ(faults, std::vector<std::string>());
}

// People walk along the pavements and around the corner of the side street; cars come through the gates in the middle.
TEST_F(ShownCity, PeopleWalkAroundStalls) {
  // kWalker is 0.414, the distance from the middle of the street that people need, including half
  // their width. Stalls have to begin beyond it.
  constexpr float kWalker = 0.365f + 0.049f, kHead = 0.24f, kGate = 0.1f;  // from the middle of the street or tile
  showMap({".#........", ".########.", ".#........", ".#........"});
  city->device.run<CompleteProject>("books", "ProjectMarketDay", base::offsetNow());
  city->stage.frames(2);
  int stallCount = 0;
  for (const TileCoordinates tile : shown->sights.TilesOf("ProjectMarketDay")) {
    for (const engine::SceneObject* stall : shown->buildings.GetBuilding(tile)->children()) {
      if (stall->name() != TileModels::kSightName) continue;
      // Each starts at 9, more than a tile's stall can be away from its own tile's middle, so that
      // the vertices determine the smallest distance.
      float toCorner = 9, toGate = 9, toKerb = 9;
      stall->each<engine::MeshFilter>(
          [&](const engine::MeshFilter& part) {
            for (const engine::Vertex& vertex : part.mesh()->vertices()) {
              // Only what lies between the ground and a walker's head can be in the way. Flat
              // parts on the pavement and roofs above 0.24 do not count.
              if (vertex.position.y < 0.01f || vertex.position.y > kHead) continue;
              const glm::vec3 point = part.transform().toWorld(vertex.position);
              // x = 1.5 is the middle of the side street in column 1, and z = 1.5 below is the
              // middle of the long street in row 1. The half is there because a tile's middle lies
              // 0.5 from its edge.
              toCorner = std::min(toCorner, std::abs(point.x - 1.5f));
              toGate = std::min(toGate, std::abs(point.x - static_cast<float>(tile.x) - 0.5f));
              toKerb = std::min(toKerb, std::abs(point.z - 1.5f));
            }
          },
          engine::Search::All);
      EXPECT_GT(toCorner, kWalker) << tile.ToString();
      EXPECT_GT(toGate, kGate) << tile.ToString();
      EXPECT_GT(toKerb, kWalker) << tile.ToString();
      ++stallCount;
    }
  }
  // Three tiles with two stalls each are the least the market may have. It also proves that the
  // loops found something to measure.
  EXPECT_GE(stallCount, 6);
}

// At existing homes and at later ones, but not at a building site.
TEST_F(ShownCity, AProjectBringsFlowersToAllHomes) {
  showMap({"######", "......", "......"});
  // Places a building in the row below the street. With 0 seconds it is finished at once, with 60
  // it stays a site for the whole test.
  const auto build = [&](int32_t x, const char* id, int seconds) {
    city->device.place({x, 1}, id, seconds);
    city->stage.frames(2);
  };
  const auto blooms = [&](int32_t x) {
    return std::ranges::count(shown->buildings.GetBuilding({x, 1})->children(), TileModels::kSightName,
                              &engine::SceneObject::name);
  };
  build(0, "BuildingHomeBasic_1", 0);
  build(1, "BuildingHomeBasic_1", 60);
  build(2, "BuildingShop", 0);
  EXPECT_EQ(blooms(0), 0);
  city->device.run<CompleteProject>("leaves", "ProjectWindowBoxes", base::offsetNow());
  city->stage.frames(3);
  // This home is placed after the project was completed and has to receive flowers too, which a
  // single pass over the existing homes would miss.
  build(3, "BuildingHomeBasic_1", 0);
  // A finished home, a site, a shop and a later home, in this order. Only the first and the last
  // may bloom.
  for (const auto& [x, flowers] : {std::pair(0, 1), std::pair(1, 0), std::pair(2, 0), std::pair(3, 1)})
    EXPECT_EQ(blooms(x), flowers) << x;
}

// Follows a house from site to home: 9 seconds into its 10 it cannot be popped, after 12 it is
// finished but held back by MayUnwrap, and once that allows it, it unwraps without a tap.
TEST_F(ShownCity, UnwrapsWhatIsFinished) {
  showMap({".....", ".....", ".....", ".....", "....."});
  city->device.place({4, 4}, "BuildingHome", 10);
  city->stage.frames(9, 1);
  EXPECT_TRUE(describeTile(4, 4).starts_with("site_")) << describeTile(4, 4);
  EXPECT_TRUE(shown->buildings.GetBuilding({4, 4})->child("Walls").active()) << "the site must have grown by now";
  EXPECT_FALSE(shown->buildings.HandlePop({4, 4})) << "a tap must not finish it early";
  std::vector<std::string> unwrapped;
  const auto unwrapSubscription = shown->buildings.Unwrapped.on([&](const GameboardViewCity::Unwrapping& news) {
    // Puts the flags into the text, so that one comparison checks the building, that it is the
    // first of its kind and that no tap was involved.
    unwrapped.push_back(news.building.id + (news.isFirst ? " is new" : "") + (news.byHand ? ", by hand" : ""));
  });
  std::set<std::string> sounds;
  const auto audioSubscription = AudioRaised().on([&](const AudioRequest& sound) { sounds.emplace(sound.id); });
  bool isStoryTold = true;
  // Captures the variable by reference, so that the assignment further down releases the house
  // without setting the function again.
  shown->buildings.MayUnwrap = [&] { return !isStoryTold; };
  city->stage.frames(3, 1);
  EXPECT_TRUE(unwrapped.empty());
  // A home that is held back is not offered to a tap, unlike the park in the test of the wrapped
  // gift.
  EXPECT_FALSE(shown->buildings.WaitsForTap({4, 4}));
  isStoryTold = false;
  // The swap happens while the site still stands. The house that replaces it is a new object and
  // must take over the bright look.
  shown->buildings.SwapMaterials({4, 4}, MaterialMapType::BRIGHT);  // the player inspects something nearby
  city->stage.frames(3, 1);
  EXPECT_EQ(unwrapped, std::vector<std::string>{"BuildingHome is new"});
  EXPECT_TRUE(sounds.contains("ConstructionPop"));
  EXPECT_TRUE(describeTile(4, 4).starts_with("house_1")) << describeTile(4, 4);
  EXPECT_TRUE(IsBuilt(*city->board.Get({4, 4}))) << "the save must be updated as well";
  // Remembers the object, since a house rebuilt on confirmation would look the same but lose its
  // animation and materials.
  const engine::SceneObject* home = shown->buildings.GetBuilding({4, 4});
  EXPECT_TRUE(home->below<engine::MeshRenderer>()->materials()[0]->enabled("_VARIANT_BRIGHT"))
      << "it must be highlighted like the others";
  city->stage.frames(9, 1);
  EXPECT_EQ(shown->buildings.GetBuilding({4, 4}), home) << "the server's confirmation must not change anything";
  EXPECT_EQ(home->transform().localScale(), glm::vec3(1)) << "the house must be at full size";
}

TEST_F(ShownCity, ATapUnwrapsWhatIsFinished) {
  showMap({".....", ".....", ".....", ".....", "....."});
  city->device.place({4, 4}, "BuildingHome", 0);
  // Forbids unwrapping by itself. A tap must work nevertheless, which is the difference from the
  // test above.
  shown->buildings.MayUnwrap = [] { return false; };
  city->stage.frames(3, 1);
  bool byHand = false, cheers = false;
  const auto unwraps =
      shown->buildings.Unwrapped.on([&](const GameboardViewCity::Unwrapping& news) { byHand |= news.byHand; });
  const auto audioSubscription =
      AudioRaised().on([&](const AudioRequest& sound) { cheers |= sound.id == "FireworkCheer"; });
  EXPECT_TRUE(shown->buildings.HandlePop({4, 4}));
  EXPECT_TRUE(byHand);
  EXPECT_TRUE(cheers);
  // The second tap finds nothing to open and must report that, so that the touch can mean
  // something else.
  EXPECT_FALSE(shown->buildings.HandlePop({4, 4})) << "it is open";
}

// A neighbour builds a home on the same tile, which will unwrap itself.
TEST_F(ShownCity, AWrappedGiftStillWaitsForATapAfterAVisit) {
  showMap({".....", ".....", ".....", ".....", "....."});
  const auto neighbour = std::make_shared<CityData>();
  const int32_t tileIndex = TileCoordinates(4, 4).index;
  const auto site = std::make_shared<TileData>("BuildingHome", tileIndex);
  // An hour from now, so the neighbour's site stays a site during the few seconds of the visit.
  site->ConstructionTime = base::offsetNow().plusSeconds(3600);
  neighbour->TileDict.Set(tileIndex, site);
  city->device.place({4, 4}, "BuildingPark", 0);
  city->stage.frames(3, 1);
  // The premise of the test: the finished park waits for a tap before the visit begins.
  ASSERT_TRUE(shown->buildings.WaitsForTap({4, 4}));
  city->board.Visit(sdk::Pid(7), city->board.Blob(), "0", neighbour);
  city->stage.frames(3, 1);
  EXPECT_TRUE(describeTile(4, 4).starts_with("site_")) << describeTile(4, 4);
  // The tile has shown another city's site in between. What the player's own building was waiting
  // for must have survived that.
  city->board.EndVisit();
  city->stage.frames(3, 1);
  EXPECT_TRUE(shown->buildings.WaitsForTap({4, 4}));
}

TEST_F(ShownCity, ANewSiteRisesFromTheGround) {
  showMap({".....", ".....", ".....", ".....", "....."});
  // The growth runs through the tween object, which the fixture does not create. Tests that look
  // at sizes on the way add it themselves.
  engine::makeObject("Motions").add<QTween>();
  city->device.place({4, 4}, "BuildingHome", 10);
  city->stage.frame(0.016);
  const engine::SceneObject* site = shown->buildings.GetBuilding({4, 4});
  ASSERT_TRUE(site);
  EXPECT_LT(site->transform().localScale().y, 0.3f);
  // 30 frames of 0.016 are 0.48 seconds, by which time the scale must be exactly 1 and not merely
  // close to it.
  city->stage.frames(30, 0.016);
  EXPECT_EQ(site->transform().localScale(), glm::vec3(1));
}

// Otherwise it would pop up again in each frame.
TEST_F(ShownCity, ABuildingThatTheSaveRefusesWaitsForAnotherTry) {
  showMap({".....", ".....", ".....", ".....", "....."});
  city->device.place({4, 4}, "BuildingHome", 1);
  int unwrapped = 0;
  const auto subscription = shown->buildings.Unwrapped.on([&](const GameboardViewCity::Unwrapping&) { ++unwrapped; });
  // No city has this id, so the save cannot take the finished house. The unwrapping is announced
  // once, and the tile has to return to its site.
  city->board.CityId.SetValue("nowhere");
  city->stage.frames(10, 1);
  // Ten seconds pass, yet there may be one attempt only. Trying again in each frame would give a
  // count near 9.
  EXPECT_EQ(unwrapped, 1);
  EXPECT_TRUE(describeTile(4, 4).starts_with("site_")) << describeTile(4, 4);
  city->board.CityId.SetValue("0");
  city->stage.frames(30, 1);
  // With the right id back, the next attempt succeeds. The count of 2 shows that no further ones
  // follow it.
  EXPECT_EQ(unwrapped, 2);
  EXPECT_TRUE(IsBuilt(*city->board.Get({4, 4})));
}

TEST_F(ShownCity, TheGiftOfALargeMergeGleamsForAMoment) {
  showMap({"........", "...HHHHH", "...#####"});
  // Writes one character for each x from 3 to 7, with a star where the first material has the
  // sheen. "..*.." therefore means the home at x = 5.
  const auto gleams = [&] {
    std::string marks;
    for (int32_t x = 3; x < 8; ++x) {
      const engine::SceneObject* home = shown->buildings.GetBuilding({x, 1});
      // After the merge some of these tiles have no building, and reading its materials would
      // fail. An empty list gives a dot instead.
      const auto parts = home ? home->all<engine::MeshRenderer>() : std::vector<engine::MeshRenderer*>();
      marks += !parts.empty() && parts[0]->materials()[0]->enabled("_VARIANT_SHEEN") ? '*' : '.';
    }
    return marks;
  };
  std::vector<int32_t> homes;
  for (int32_t x = 3; x < 8; ++x) homes.push_back(TileCoordinates(x, 1).index);
  city->device.run<MergeTiles>("0", "BuildingHome", homes);
  city->stage.frames(2, 0.1);
  EXPECT_EQ(gleams(), "..*..");
  // Swaps the material while the sheen is on. Restoring it later must not bring back the gleaming
  // material that was in place at this moment.
  shown->buildings.SwapMaterials({5, 1}, MaterialMapType::BRIGHT);
  city->stage.frames(50, 0.1);
  shown->buildings.RestoreAllMaterials();
  EXPECT_EQ(gleams(), ".....") << "even if the player looked at it in between";
}

// Folding, placement and bounce change the same scale. They have to combine while they overlap and
// leave exactly 1 behind when they are over.
TEST_F(ShownCity, ATouchedBuildingReturnsToItsSize) {
  showMap({"......", "......", "......", "...##H", "......"});
  engine::SceneObject& home = *shown->buildings.GetBuilding({5, 3});
  CombinedScale::Set(home, CombinedScale::Cause::Folding, {1, 0.1f, 1});  // folded, as it blocks the view
  Bounce::Begin(home);
  city->stage.frames(5);
  // Less than the 0.1 of the fold: the bounce has to press the folded house down further instead
  // of replacing the fold by its own scale.
  EXPECT_LT(home.transform().localScale().y, 0.1f) << "the house must stay folded";
  // Without a scale, this ends the folding. The exact full size at the end depends on it.
  CombinedScale::Set(home, CombinedScale::Cause::Folding);
  // The bounce begins three frames into the placement, while the house is not at full size. It
  // must not take that size for the final one.
  PlacementAnimation::Begin(home);
  city->stage.frames(3);
  Bounce::Begin(home);
  city->stage.frames(90);
  EXPECT_EQ(home.transform().localScale(), glm::vec3(1));
}

// The plan adds a road at (4, 2), lifts the house and removes a road. The plan's view must show
// substitutes, and the real objects beneath are hidden rather than destroyed, so that clearing the
// plan brings them back.
TEST_F(ShownCity, ShowsThePlanInPlaceOfWhatItChanges) {
  showMap({"......", "......", "......", "...##H", "......"});
  const auto road = [&] { return shown->buildings.GetBuilding({4, 3}); };
  city->plan.Set({4, 2}, std::make_shared<TileData>("BuildingRoad", 1));
  city->plan.Erase({5, 3}, false);
  city->plan.Erase({3, 3});
  city->stage.frame();
  EXPECT_TRUE(shown->plan.Find({3, 3})->object) << "a hole would be where the road was";
  EXPECT_TRUE(shown->plan.Find({4, 2})->object);
  // This road is not in the plan itself, but it loses the neighbour at (3, 3) and gains the one at
  // (4, 2).
  EXPECT_TRUE(shown->plan.Find({4, 3})->object) << "the next road must get a new connection";
  EXPECT_FALSE(road()->activeSelf());
  EXPECT_FALSE(shown->land.Find({4, 2})->object->activeSelf());
  EXPECT_FALSE(shown->buildings.GetBuilding({5, 3})->activeSelf());
  EXPECT_TRUE(shown->plan.Find({5, 3})->object) << "the new building's place must show bare land";
  city->plan.ClearPlanning();
  city->stage.frame();
  EXPECT_FALSE(shown->plan.Find({4, 3})->object);
  EXPECT_TRUE(road()->activeSelf());
  EXPECT_TRUE(shown->land.Find({4, 2})->object->activeSelf());
  EXPECT_TRUE(shown->buildings.GetBuilding({5, 3})->activeSelf());
}

// The material swap belongs to the tile in the plan's layer, not to the object. Planning another
// building creates a new object, which must be bright as well until the layer restores its
// materials.
TEST_F(ShownCity, EachLayerKeepsTheLookOfATileWhileItIsPlannedAgain) {
  showMap({"......", "......", "......", "...##.", "......"});
  const TileCoordinates plot(5, 3);
  const auto pales = [&] {
    return shown->plan.Find(plot)->object->below<engine::MeshRenderer>()->materials()[0]->enabled("_VARIANT_BRIGHT");
  };
  const auto plan = [&](const char* building) {
    city->plan.Set(plot, std::make_shared<TileData>(building, 1));
    city->stage.frame();
  };
  plan("BuildingHome");
  EXPECT_FALSE(pales());
  shown->plan.SwapMaterials(plot, MaterialMapType::BRIGHT);
  plan("BuildingHome2");
  EXPECT_TRUE(pales());
  shown->plan.RestoreAllMaterials();
  EXPECT_FALSE(pales());
}

TEST_F(ShownCity, ALiftedBuildingLeavesLandOnAllItsTiles) {
  showMap({"......", "......", "......", "...#BB", "...#BB"});
  // Names only the building's first tile. The other three must get bare land too, or there would
  // be holes in the board.
  city->plan.Erase({4, 3}, false);
  city->stage.frame();
  for (const TileCoordinates tile : {TileCoordinates(4, 3), {5, 3}, {4, 4}, {5, 4}})
    EXPECT_TRUE(shown->plan.Find(tile)->object) << tile.ToString();
}

TEST_F(ShownCity, MarksWhatTheToolActsOn) {
  showMap({"......", "......", "...###", "...H..", "......"});
  // Draws the rows 2 to 4 and the columns 2 to 5 as text, with a bar after each row. A star is a
  // tile in the overlay layer.
  const auto marked = [&] {
    std::string marks;
    for (int32_t y = 2; y < 5; ++y) {
      for (int32_t x = 2; x < 6; ++x) {
        const TilePtr tile = city->plan.ITileGetter::Get(TileCoordinates(x, y));
        marks += shown->land.GetLayer({x, y}, *tile) == engine::Layer::Overlay ? '*' : '.';
      }
      marks += '|';
    }
    return marks;
  };
  // Roads are marked for the road tool, free plots for zones, roads and homes for erasing, and the
  // home alone for merging. In zone mode row 3 reads "..**", as x = 2 is locked and x = 3 has the
  // home.
  const struct {
    BuildModeType mode;
    const char* tiles;  // the first column is locked
  } cases[] = {{BuildModeType::NONE, "....|....|....|"},   {BuildModeType::ROAD, ".***|....|....|"},
               {BuildModeType::ZONE, "....|..**|.***|"},   {BuildModeType::ERASE, ".***|.*..|....|"},
               {BuildModeType::UNDO, "....|....|....|"},   {BuildModeType::MERGE, "....|.*..|....|"},
               {BuildModeType::STORAGE, "....|....|....|"}};
  // The target for merging and the zone to build are fixed before the loop, since what a mode
  // marks may depend on them.
  city->plan.LastTargetBuildingId = "BuildingHome";
  city->plan.BuildZone.SetValue(ZoneType::HOME);
  for (const auto& [mode, tiles] : cases) {
    city->plan.BuildMode.SetValue(mode);
    EXPECT_EQ(marked(), tiles) << base::nameOf(mode);
  }
  city->plan.BuildMode.SetValue(BuildModeType::ZONE);
  // GetLayer above only computes the answer. These two check that the objects have moved to it,
  // without a frame in between.
  EXPECT_EQ(shown->land.Find({4, 3})->object->layer(), engine::Layer::Overlay);
  EXPECT_EQ(shown->land.Find({2, 4})->object->layer(), engine::Layer::Board);
}

TEST_F(ShownCity, PaintsByPalettes) {
  showMap({"......", "......", "......", "...##H", "......"});
  // The colours lie in two matrices, one row for each, so element number color is the red of that
  // row. Red 40 comes back as 40 / 255 * 256 = 40.16 and is cut to 40; a factor of 255 could end
  // just below it.
  const auto row = [&](int set, int color) {
    engine::ValueBlock values;
    shown->buildings.GetBuilding({5, 3})->child("Model").get<engine::MeshRenderer>()->read(values);
    const float* matrix = values.find(engine::propertyId(set ? "_ColorSetB" : "_ColorSetA"), engine::ValueKind::Matrix);
    // Without such a matrix the answer is -1, which no colour can give.
    return matrix ? static_cast<int>(matrix[color] * 256) : -1;  // the red value
  };
  BuildingColorPalette six;
  // Six colours with the red values 10 to 60. The first set takes four of them and the second the
  // remaining two.
  for (uint8_t i = 1; i <= 6; ++i) six.Colors.push_back({{static_cast<uint8_t>(10 * i), 0, 0, 255}, ColorId::Main});
  PaintModel(*shown->buildings.GetBuilding({5, 3}), PaletteRef(&six));
  EXPECT_EQ(row(0, 3), 40);
  // Index 1 of the second set is the sixth colour. Index 2 is past the end and repeats the colour
  // at the same place in the first set, 30, not the palette's first one, 10.
  EXPECT_EQ(row(1, 1), 60);
  EXPECT_EQ(row(1, 2), 30) << "colours beyond the palette's end must repeat it";
  EXPECT_TRUE(city->plan.IsDefaultPalette);
}

TEST_F(ShownCity, WallsThatDifferByTheirPatternShareAMaterial) {
  showMap({"......", "......", "......", "...##H", "......"});
  engine::MaterialAsset shared;
  shared.onLoaded();
  const auto wall = [&]() -> engine::MeshRenderer& {
    return *shown->buildings.GetBuilding({5, 3})->child("Model").get<engine::MeshRenderer>();
  };
  // Gives the wall's present material a pattern of its own. When the house is shown again, these
  // numbers have to move from the material to the renderer.
  wall().materials().front()->values.set(engine::propertyId("_DesignerTilingData"), glm::vec4(1, 2, 3, 4));
  engine::load<BoardLook>("board/look")->TilingMaterial = engine::Ref<engine::MaterialAsset>(&shared);
  // Replaces the house on the same tile so that its walls are set up again, now with the shared
  // material in the look.
  city->device.run<ModifyCity>("0", std::vector{ModifyCityAction{5, 3, std::make_shared<TileData>("BuildingHome", 9)}});
  city->stage.frame();
  EXPECT_EQ(wall().materials().front(), shared.material());
  engine::ValueBlock values;
  // Reads the values for the first material only. Here the pattern must have arrived, as the
  // shared material cannot hold a different one for each wall.
  wall().read(0, values);
  EXPECT_EQ(values.getVector(engine::propertyId("_Tiling")), glm::vec4(1, 2, 3, 4));
}

// The land turns tile by tile, starting at the sign at (2, 5). After 0.6 seconds the sign's tile
// is lawn while (0, 0) is still paper; after 2.6 seconds the turning is over.
TEST_F(ShownCity, TurnsOpenedLandOverAwayFromItsSign) {
  showMap({"....", "....", "....", "....", "....", "...."});
  ASSERT_TRUE(shown->land.SignAt({2, 5}));
  city->device.run<UnlockLandSubdivision>("0", "meadow");
  city->stage.frames(6, 0.1);
  EXPECT_TRUE(describeTile(2, 5).starts_with("- lawn")) << describeTile(2, 5);
  EXPECT_EQ(describeTile(0, 0), "- paper") << "the farthest corner must come last";
  city->stage.frames(20, 0.1);
  EXPECT_TRUE(describeTile(0, 0).starts_with("- lawn")) << describeTile(0, 0);
  EXPECT_FALSE(shown->land.IsFlipping());
  // A tile leaves its height while it turns, so it must be back at 0, level with its neighbours.
  EXPECT_EQ(shown->land.Find({0, 0})->object->transform().localPosition().y, 0);
}

// The sign of the next land is drawn at 1.3, those after it at 1. Opening the meadow makes the
// sign at (12, 5) the next, so it has to grow in place and keep its new size.
TEST_F(ShownCity, TheNextSignGrowsAndKeepsItsSizeWhenTapped) {
  showMap({"...............", "...............", "...............", "...............", "...............",
           "..............."});
  engine::makeObject("Motions").add<QTween>();
  const engine::Ref<engine::SceneObject> sign(shown->land.SignAt({12, 5}));
  ASSERT_TRUE(sign);
  const auto size = [&sign] { return sign->transform().localScale().x; };
  EXPECT_EQ(size(), 1);
  // It is the fourth locked area at this point. Once the meadow is open it is the third, and its
  // sign appears.
  EXPECT_FALSE(shown->land.SignAt({14, 5}));
  EXPECT_FLOAT_EQ(shown->land.SignAt({2, 5})->transform().localScale().x, 1.3f);
  std::string price;
  const auto& digits = engine::load<BoardLook>("board/look")->Digits;
  sign->each<engine::MeshFilter>([&](const engine::MeshFilter& part) {
    // The price is built from one mesh for each digit, and the position in Digits is the digit.
    // Comparing the meshes spells out 912, the score of this area.
    for (size_t i = 0; i < digits.size(); ++i)
      if (part.mesh() == digits[i]->get<engine::MeshFilter>()->mesh()) price += std::to_string(i);
  });
  EXPECT_EQ(price, "912");
  city->device.run<UnlockLandSubdivision>("0", "meadow");
  city->stage.frames(40, 0.1);
  ASSERT_TRUE(sign) << "it must not be replaced";
  EXPECT_FLOAT_EQ(size(), 1.3f);
  EXPECT_TRUE(shown->land.SignAt({14, 5})) << "this land is offered now";
  // A bounce has to return to 1.3. One that ends at a fixed scale of 1 would shrink the sign.
  Bounce::Begin(*sign);
  city->stage.frames(10, 0.1);
  EXPECT_FLOAT_EQ(size(), 1.3f);

  // Locks the land again without a transaction. Loading the board must then bring the sign back at
  // 1, without the larger size from before.
  city->board.City()->UnlockedSubdivisions.Clear();  // as in another save
  city->reloadBoard();
  city->stage.frame();
  EXPECT_EQ(shown->land.SignAt({12, 5})->transform().localScale().x, 1) << "there, the meadow is next";
}

// After 0.2 seconds the land is still turning. Opening the build panel must finish it within one
// frame, so that the player does not build on land that looks closed.
TEST_F(ShownCity, ShowsAllOfTheNewLandWhenTheToolsOpen) {
  showMap({"....", "....", "...."});
  city->device.run<UnlockLandSubdivision>("0", "meadow");
  city->stage.frames(2, 0.1);
  city->plan.IsBuildPanel.SetValue(true);
  city->stage.frame();
  EXPECT_TRUE(describeTile(0, 0).starts_with("- lawn")) << describeTile(0, 0);
}

// New land is announced before it unfolds, even if the player is building. A neighbour's land does not wait.
TEST_F(ShownCity, LandOpensOnlyAfterItsAnnouncement) {
  // Two runs with a new city each. One starts the flips as the announcement does, the other leaves
  // for a visit.
  for (const bool leaves : {false, true}) {
    showMap({"....", "....", "...."});
    shown->land.IsAnnouncementPending = [](const std::string&) { return true; };
    city->device.run<UnlockLandSubdivision>("0", "meadow");
    city->plan.IsBuildPanel.SetValue(true);
    // Neither this call nor the open build panel may get past the pending announcement. Five
    // seconds later the land must still be closed.
    shown->land.FinishUnlocks();  // called when a minigame starts, too
    city->stage.frames(50, 0.1);
    EXPECT_FALSE(describeTile(0, 0).starts_with("- lawn")) << describeTile(0, 0);
    // The player's own city serves as the neighbour's, so the meadow is unlocked in it. It has to
    // be shown open, although the announcement is still pending.
    if (leaves)
      city->board.Visit(sdk::Pid(7), city->board.Blob(), "0", city->board.City());
    else
      shown->land.StartFlips(*city->land.GetSubdivision(std::string_view("meadow")));
    city->stage.frames(50, 0.1);
    EXPECT_TRUE(describeTile(0, 0).starts_with("- lawn")) << describeTile(0, 0);
  }
}

TEST_F(ShownCity, ClearsThePlotOfAnOfferedHouse) {
  showMap({".....", ".....", ".....", "..###", "....."});
  city->device.blob().Flags.Set("MaxCaps", 3);  // room for some
  const auto plants = [&](TileCoordinates tile) { return shown->land.Find(tile)->object->children().size(); };
  // How much grows on a plot differs between tiles. The fuller of the two is taken, as a plot
  // without plants could not lose any.
  const TileCoordinates wild = plants({4, 4}) > plants({4, 2}) ? TileCoordinates{4, 4} : TileCoordinates{4, 2};
  const size_t before = plants(wild);
  city->systems.OfferedHouses->Offer(wild, ProtoBuilding::Find(city->db, "BuildingHome"), 1, {},
                                     OfferExpiry::OneMinute);
  ASSERT_TRUE(city->systems.OfferedHouses->IsOffered(wild));
  city->stage.frames(2, 0.1);
  EXPECT_LT(plants(wild), before) << "trees must not overlap the offered house";
  // 62 seconds are past the offer's minute, and the same number of plants must have come back.
  city->stage.frames(620, 0.1);
  EXPECT_EQ(plants(wild), before) << "the offer has expired";
}

TEST_F(ShownCity, AnOfferedHouseMakesRoomForAPlan) {
  showMap({".....", ".....", ".....", "..###", "....."});
  city->device.blob().Flags.Set("MaxCaps", 3);  // room for some
  city->systems.OfferedHouses->Offer({4, 4}, ProtoBuilding::Find(city->db, "BuildingHome"), 1, {}, OfferExpiry::Never);
  // No size is -1, so the first round fails if no offer is shown.
  float size = -1;
  // The middle round plans a house on the offer's plot and expects the offer to shrink to 0. The
  // last one shows that it returns to 1 when the plan is cleared.
  for (const bool planned : {false, true, false}) {
    city->plan.ClearPlanning();
    if (planned) city->plan.Set({4, 4}, std::make_shared<TileData>("BuildingHome", 1));
    city->stage.frames(10, 0.05);
    shown->offers.ForEach(
        [&](TileCoordinates, engine::SceneObject& offer) { size = offer.transform().localScale().x; });
    EXPECT_EQ(size, planned ? 0 : 1);
  }
}

TEST_F(ShownCity, PlantsGrowWhereAHouseHasBeen) {
  showMap({".....", ".....", ".....", "..###", "....."});
  engine::makeObject("Motions").add<QTween>();
  // Adds up the scale of what stands on the plot, because the number and kind of plants are not
  // known here.
  const auto sizes = [&] {
    float sum = 0;
    for (const engine::SceneObject* part : shown->land.Find({4, 4})->object->children())
      sum += part->transform().localScale().x;
    return sum;
  };
  // A house comes and goes again, with a frame after each step so that the view sees both. The
  // plants that follow must start small and not simply be there.
  for (const char* next : {"BuildingHome", "BuildingEmpty"}) {
    city->device.run<ModifyCity>("0", std::vector{ModifyCityAction{4, 4, std::make_shared<TileData>(next, 9)}});
    city->stage.frame();
  }
  const float first = sizes();
  city->stage.frames(10, 0.1);
  EXPECT_GT(sizes(), first + 0.5f);
}

// Takes offers through their life: repeated, refused, expired, accepted, kept during a visit,
// overtaken by a road and cut down to the room that is left.
TEST_F(ShownCity, OffersHousesThatATapBuilds) {
  showMap({".....", ".....", ".....", "..###", "....."});
  city->device.blob().Flags.Set("MaxCaps", 3);  // room for some
  kit::acceptSave(city->device.processor());
  const ProtoBuilding& home = ProtoBuilding::Find(city->db, "BuildingHome");
  city->systems.OfferedHouses->Offer({4, 2}, home, 1, {}, OfferExpiry::OneMinute);
  // The second offer has no expiry, and the third must not give it one again. The three share a
  // tile, so with the one at (4, 2) the list has two entries.
  for (const auto expiry : {OfferExpiry::OneMinute, OfferExpiry::Never, OfferExpiry::OneMinute})
    city->systems.OfferedHouses->Offer({4, 4}, home, 1, "blue", expiry);  // a quest needs it from the second offer on
  city->systems.OfferedHouses->Offer({3, 3}, home, 1, {}, OfferExpiry::Never);
  EXPECT_FALSE(city->systems.OfferedHouses->IsOffered({3, 3})) << "there is already a road";
  EXPECT_EQ(city->board.GhostTileList().size(), 2u);
  // After 62 seconds only the offer at (4, 2) is gone.
  city->stage.frames(620, 0.1);
  EXPECT_FALSE(city->systems.OfferedHouses->IsOffered({4, 2})) << "the offer has expired";
  ASSERT_TRUE(city->systems.OfferedHouses->Accept({4, 4}));
  // Accepting ends the offer, so a second tap must not build another house.
  EXPECT_FALSE(city->systems.OfferedHouses->Accept({4, 4}));
  city->stage.frames(10, 0.05);
  // The rotation and the palette of the offer must reach the built tile, not only the building's
  // id.
  const TilePtr built = city->board.Get({4, 4});
  EXPECT_EQ(built->Id, "BuildingHome");
  EXPECT_EQ(built->Rotation, 1);
  EXPECT_EQ(built->PaletteId, "blue");

  city->systems.OfferedHouses->Offer({4, 2}, home, 1, {}, OfferExpiry::OneMinute);
  city->board.Visit(sdk::Pid(7), city->board.Blob(), "0", city->board.City());
  EXPECT_FALSE(city->systems.OfferedHouses->IsOffered({4, 2})) << "no house may be offered in another player's city";
  shown->offers.ForEach([](TileCoordinates, const engine::SceneObject& house) { EXPECT_FALSE(house.active()); });
  // More than the offer's minute passes during the visit. That time must not count against it.
  city->stage.frames(620, 0.1);
  city->board.EndVisit();
  city->stage.frame();
  ASSERT_TRUE(city->systems.OfferedHouses->Accept({4, 2})) << "the offer must still be there after the visit";
  // The road is built after the offer was accepted but before the house appears. The house must
  // then give way.
  city->build(4, 2, '#');
  city->stage.frames(10, 0.05);
  EXPECT_EQ(city->board.Get({4, 2})->Id.value_or(""), "BuildingRoad") << "the road that was built first must stay";

  city->device.blob().Flags.Set("MaxCaps", 1);  // room for one more
  // Runs over the 25 tiles of the map: tile 7 is x = 7 % 5 = 2 and y = 7 / 5 = 1.
  for (int32_t tile = 0; tile < 25; ++tile)
    city->systems.OfferedHouses->Offer({tile % 5, tile / 5}, home, 1, {}, OfferExpiry::Never);
  // The limit is applied in the next frame and not by Offer itself, so the list may be too long
  // for a moment.
  EXPECT_GT(city->board.GhostTileList().size(), 1u);
  city->stage.frame();
  EXPECT_EQ(city->board.GhostTileList().size(), 1u);
}

TEST_F(ShownCity, BuildingOverAnOfferKeepsTheOlderOne) {
  showMap({".....", ".....", ".....", "..###", "....."});
  city->device.blob().Flags.Set("MaxCaps", 1);  // room for two
  kit::acceptSave(city->device.processor());
  const ProtoBuilding& home = ProtoBuilding::Find(city->db, "BuildingHome");
  // The offer at (4, 2) is made first and is the older one. If the check for room came before the
  // covered offer was dropped, three houses would compete for two places.
  for (const int32_t y : {2, 4}) city->systems.OfferedHouses->Offer({4, y}, home, 1, {}, OfferExpiry::Never);
  city->device.run<ModifyCity>("0", std::vector{ModifyCityAction{4, 4, std::make_shared<TileData>("BuildingHome", 9)}});
  city->stage.frame();
  EXPECT_TRUE(city->systems.OfferedHouses->IsOffered({4, 2})) << "there is still room for it";
  EXPECT_FALSE(city->systems.OfferedHouses->IsOffered({4, 4}));
}

TEST_F(ShownCity, LightsTheStreets) {
  showMap({".....", ".....", ".....", "..###", "....."});
  // Each lit piece is a renderer of its own, so their number tells how many centres and arms there
  // are.
  const auto ribbons = [&] { return shown->glow.object().all<engine::MeshRenderer>().size(); };
  for (const int32_t x : {2, 3, 4}) shown->glow.SetRoadGlow({x, 3}, 5);
  // The three roads lie in a line. The outer ones have one neighbour each and the middle one has
  // two, so there are 1 + 2 + 1 = 4 arms.
  EXPECT_EQ(ribbons(), 3u + 4u) << "a centre for each road, and an arm for each neighbour";
  shown->glow.SetRoadGlow({4, 4}, 5);
  EXPECT_EQ(shown->glow.LevelOf({4, 4}), 0) << "this tile is not a road";
  city->build(3, 3, '.');
  city->stage.frame();
  EXPECT_EQ(shown->glow.LevelOf({3, 3}), 0) << "the light must disappear with its road";
  // The end piece belongs to the first tile, (4, 3), though it points to (4, 4), which is not a
  // road.
  shown->glow.SpawnRoadGlowTerminator({4, 3}, {4, 4}, false, 5);
  EXPECT_EQ(TileAt(shown->root.transform(), shown->glow.object().children().back()->transform().position()),
            TileCoordinates(4, 3));
  city->reloadBoard();  // as after a visit
  city->stage.frames(5, 0.05);
  EXPECT_EQ(ribbons(), 0u);
}

TEST_F(ShownCity, FindsTheTileUnderAPoint) {
  showMap({"#"});
  // Moves the board away from the origin, so that both directions of the conversion have to go
  // through its transform.
  shown->root.transform().setLocalPosition({10, 1, -3});
  // Includes tiles outside the map. The middle of tile -1 is at -0.5, which cutting off the
  // fraction would turn into tile 0; it must be rounded down.
  for (const TileCoordinates tile : {TileCoordinates(0, 0), {-1, -1}, {5, -7}})
    EXPECT_EQ(TileAt(shown->root.transform(), TileCentre(shown->root.transform(), tile)), tile);
}

TEST_F(ShownCity, LooksAsApproved) {
  showMap({"............", "............", "...HHH#HHS..", "...H.H#H.H..", "...HSS#SPH..", "...#########",
           "...HSH#BBHS.", "...H.P#BBSH.", "...HHH#HSHH.", "...#######..", "............", "............"});
  engine::Camera& camera = engine::makeObject("Camera").add<engine::Camera>();
  camera.fieldOfView = 27.5f, camera.nearest = 3, camera.shadowDistance = 60;
  camera.background = {0.74f, 0.73f, 0.91f, 1};
  camera.transform().setEuler({51, 60, 0});
  // Steps back 30 units against the view direction from the middle of the map, so the camera looks
  // at that point whatever its angles are.
  camera.transform().setPosition(glm::vec3(6.5f, 0, 6) - camera.transform().forward() * 30.0f);
  engine::setScreenSize({600, 600});
  // Other tests may have changed it.
  engine::graphicsQuality() = {};
  // Must exist before the device, which needs a current context for its calls.
  const engine::gl::Offscreen context;
  engine::gl::Device device;
  engine::Frame frame;
  engine::setEveningLight(engine::globalValues());
  engine::globalValues().set(engine::propertyId("_HazeRange"), glm::vec4(100, 200, 0, 0));
  // Gathers what the camera sees, so the camera, the screen size and the lights have to be set by
  // now.
  engine::collectVisible(frame);
  const engine::DrawCost cost = device.draw(frame, 600, 600);
  // A budget for draw calls. It fails when parts that used to be drawn together no longer are,
  // even if the picture stays the same.
  EXPECT_LT(cost.calls, 80);
  EXPECT_EQ(tests::differenceFromGolden(device.picture(), "board_of_a_city"), "");
}

TEST_F(ShownCity, PlantsShrinkAwayForAPlanAndGrowAgainAfterIt) {
  showMap({"..........", "..........", "....##....", "....HH....", ".........."});
  engine::makeObject("Motions").add<QTween>();
  // Finds a plant among the children of the land: it has a renderer and is not the ground, which
  // is named "Model". The reference turns empty when the plant is destroyed.
  const auto plantOn = [&](TileCoordinates tile) {
    engine::Ref<engine::SceneObject> plant;
    for (engine::SceneObject* child : shown->land.Find(tile)->object->children()) {
      if (child->name() != "Model" && child->below<engine::MeshRenderer>()) plant = engine::Ref(child);
    }
    return plant;
  };
  // Searches row 1 from the first open column, as not each plot has a plant.
  TileCoordinates tile(3, 1);
  while (tile.x < 9 && !plantOn(tile)) tile = {tile.x + 1, tile.y};
  const engine::Ref<engine::SceneObject> plant = plantOn(tile);
  ASSERT_TRUE(plant);
  const float size = plant->transform().localScale().y;
  city->plan.Set(tile, std::make_shared<TileData>("BuildingHome", 1));
  city->stage.frame(0.02);
  // The land is hidden at once, but the plant must still be visible and shrink for a while, so it
  // cannot simply vanish with its ground.
  EXPECT_FALSE(shown->land.Find(tile)->object->active());
  ASSERT_TRUE(plant && plant->active());
  EXPECT_GT(plant->transform().localScale().y, 0.5f * size);
  city->stage.frames(20, 0.02);
  // 0.4 seconds later the plant is not just small but destroyed.
  EXPECT_FALSE(plant);
  city->plan.ClearPlanning();
  city->stage.frames(40, 0.02);
  // Looks the plant up again, since the one that grows now is a new object. It must reach the
  // height that the old one had.
  ASSERT_TRUE(plantOn(tile));
  EXPECT_TRUE(plantOn(tile)->active());
  EXPECT_NEAR(plantOn(tile)->transform().localScale().y, size, 1e-3f);
}

}  // namespace
}  // namespace game
