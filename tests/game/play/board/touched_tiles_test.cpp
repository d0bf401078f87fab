// Whether a touch takes what the player sees there.
#include <gtest/gtest.h>

#include "engine/draw/mesh_renderer.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/play/board/city_hand.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/shell/local_player_info.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "tests/game/play/play.h"

namespace game {
namespace {

// A small picture of the city, in which each building, offer and piece of locked land has a colour of its own: its
// tile. It is drawn triangle by triangle, as on a graphics card, while the game follows a ray.
class PictureOfTiles {
 public:
  // One point stands for a square of 40 by 40 pixels, so a screen of 1080 by 1920 gives 27 by 48
  // points, few enough to touch the city at each.
  static constexpr int kPixelsPerPoint = 40;
  struct Point {
    float nearness = 0;  // 1 / distance; 0 in the sky
    float height = 0;    // above the ground
    std::optional<TileCoordinates> tile;
  };

  // The picture takes its size from the screen as it is now, so the screen size must be set
  // before. The owners are gathered first, because a mesh knows its scene object but not its tile.
  PictureOfTiles(const engine::Camera& camera, const ModelRoot& root)
      : size_(engine::screenSize() / kPixelsPerPoint), points_(static_cast<size_t>(size_.x * size_.y)) {
    // Roads and unlocked land get no entry, so their points keep an empty tile.
    std::map<const engine::SceneObject*, TileCoordinates> owners;
    const ShownBoard& shown = *root.ShownBoard;
    shown.buildings.ForEach([&](TileCoordinates tile, const GameboardView::Data& building) {
      if (root.GameboardModel->ZoneAt(tile.index) > ZoneType::ROAD) owners.emplace(building.object.get(), tile);
    });
    shown.land.ForEach([&](TileCoordinates tile, const GameboardView::Data& land) {
      if (!root.LandSubdivisionSystem->IsUnlocked(tile.index)) owners.emplace(land.object.get(), tile);
    });
    shown.offers.ForEach([&](TileCoordinates tile, const engine::SceneObject& offer) { owners.emplace(&offer, tile); });

    const engine::View view = camera.view();
    engine::Frame frame;
    for (engine::MeshRenderer* renderer : engine::World::current().all<engine::MeshRenderer>()) {
      // A mesh may sit on a child of the building's object, so the nearest ancestor with a tile
      // counts. What has none is drawn all the same, since it can hide a building.
      const engine::SceneObject* owner = &renderer->object();
      while (owner && !owners.contains(owner)) owner = owner->parent();
      frame.clear();
      renderer->addTo(frame);
      for (const engine::DrawItem& item : frame.items) {
        if (view.layers >> item.layer & 1)
          draw(item, view.projection * view.view, owner ? std::optional(owners.at(owner)) : std::nullopt);
      }
    }
  }

  // Visits the centre of each square, in pixels: point (0, 0) is at (20, 20), point (1, 0) at (60,
  // 20).
  template <class F>
  void each(F&& visit) const {
    for (int y = 0; y < size_.y; ++y) {
      for (int x = 0; x < size_.x; ++x)
        visit((glm::vec2(x, y) + 0.5f) * static_cast<float>(kPixelsPerPoint), points_[y * size_.x + x]);
    }
  }

 private:
  void draw(const engine::DrawItem& item, const glm::mat4& viewProjection, std::optional<TileCoordinates> tile) {
    const engine::Mesh& mesh = *item.mesh;
    const uint32_t first = mesh.part(item.part).first, end = first + mesh.solidIndexCount(item.part);
    for (uint32_t index = first; index < end; index += 3) {
      glm::vec3 corners[3], heights;  // x and y in the picture, times the distance; the distance
      for (int i = 0; i < 3; ++i) {
        // The division by the distance is put off, because a corner level with the camera or
        // behind it would give a useless position.
        const glm::vec4 corner = item.world * glm::vec4(mesh.vertices()[mesh.indices()[index + i]].position, 1),
                        projected = viewProjection * corner;
        corners[i] = {projected.x, projected.y, projected.w};
        // The landscape counts as ground even where it rises.
        heights[i] = mesh.isLandscape() ? 0 : corner.y;
      }
      drawTriangle(corners, heights, tile);
    }
  }

  // The inverse of the three corners turns the direction (x, y, 1) of a point into one share for
  // each corner. Inside the triangle no share is negative, and their sum is 1 / distance. The
  // heights weighted by the shares, divided by that sum, give the height in true perspective.
  void drawTriangle(const glm::vec3 (&corners)[3], const glm::vec3& heights, std::optional<TileCoordinates> tile) {
    const auto& [a, b, c] = corners;
    const float volume = glm::dot(a, glm::cross(b, c));
    // A triangle seen edge-on covers nothing, and its corners have no inverse.
    if (volume == 0) return;
    const glm::mat3 edges = glm::transpose(glm::mat3(glm::cross(b, c), glm::cross(c, a), glm::cross(a, b)) / volume);
    glm::vec2 low(-1), high(1);
    // Bounds can be taken from the divided corners if all three are in front of the camera.
    // Otherwise the whole picture is searched, and the test of the shares drops what lies behind.
    if (std::min({a.z, b.z, c.z}) > 0) {
      const glm::vec2 p = glm::vec2(a) / a.z, q = glm::vec2(b) / b.z, r = glm::vec2(c) / c.z;
      low = glm::max(low, glm::min(p, glm::min(q, r)));
      high = glm::min(high, glm::max(p, glm::max(q, r)));
    }
    const glm::vec2 size(size_);
    // Finds the centres within the bounds: with 48 points, a low of -1 gives ceil(-0.5) = 0, and a
    // high of 1 gives 47.5, cut to 47.
    const glm::ivec2 from(glm::ceil((low + 1.0f) / 2.0f * size - 0.5f)), to((high + 1.0f) / 2.0f * size - 0.5f);
    for (int y = from.y; y <= std::min(to.y, size_.y - 1); ++y) {
      for (int x = from.x; x <= std::min(to.x, size_.x - 1); ++x) {
        const glm::vec3 shares = edges * glm::vec3((glm::vec2(x, y) + 0.5f) / size * 2.0f - 1.0f, 1);
        const float nearness = shares.x + shares.y + shares.z;
        Point& point = points_[y * size_.x + x];
        if (std::min({shares.x, shares.y, shares.z}) >= 0 && nearness > point.nearness)
          point = {nearness, glm::dot(shares, heights) / nearness, tile};
      }
    }
  }

  // Must stay before points_, whose length is calculated from it.
  glm::ivec2 size_;
  std::vector<Point> points_;
};

// Also of a building site, an offered house and a drawn house on locked land. Trees and lamps may let it through.
TEST_F(Play, ATouchTakesWhatIsDrawnThere) {
  constexpr const char* kBuildings[] = {"BuildingHomeBasic_9", "BuildingShop_2",   "BuildingFactory_4",
                                        "BuildingHomeBasic_0", "BuildingPark_1",   "BuildingOffice_5",
                                        "BuildingHomeBasic_3", "BuildingFactory_1"};
  root->LocalPlayerInfo->Blob.Flags.Set("MaxCaps", 100);  // room for the offered houses, too
  start.startAt("Quest012");
  root->GameboardCameraSystem->IsHeldByTutorial = {};
  GameboardModel& board = *root->GameboardModel;
  std::vector<int32_t> plots;
  for (const int32_t plot : board.empty) {
    if (root->LandSubdivisionSystem->IsUnlocked(plot)) plots.push_back(plot);
  }
  // Sorted, so that a plot gets the same building whatever the order of the set.
  std::ranges::sort(plots);
  // Indices 9, 19 and so on get an offer; of the others, the multiples of 3 stay empty. Index 5
  // becomes a site with ten hours to go, but 15 stays empty.
  for (size_t i = 0; i < plots.size(); ++i) {
    const TileCoordinates plot(plots[i]);
    const char* building = kBuildings[i % std::size(kBuildings)];
    if (i % 10 == 9)
      root->Systems->OfferedHouses->Offer(plot, ProtoBuilding::Find(*root->ProtoDB, "BuildingHomeBasic_0"), 0, {},
                                          OfferExpiry::Never);
    else if (i % 3)
      start.place(plot, building, i % 10 == 5 ? std::optional(36000) : std::nullopt);
  }
  stage.frames(300, 0.1);
  start.skipDialogs();

  int offers = 0;
  root->ShownBoard->offers.ForEach([&](TileCoordinates, const engine::SceneObject&) { ++offers; });
  ASSERT_GT(offers, 0);
  // Presses and releases at one position, so that it is a touch and no drag, and reads the tile
  // which the press left in HoldCoord.
  const auto touchedAt = [&](const glm::vec2& position) {
    TileCoordinates& touched = root->GameboardInputSystem->HoldCoord;
    touched = TileCoordinates(1000, 1000);  // stays if there is only sky
    engine::PointerEvent finger;
    finger.position = finger.pressPosition = position;
    CityHand& hand = *stage.app->world().first<CityHand>();
    hand.OnPointerPressed(finger);
    hand.OnPointerReleased(finger);
    return touched;
  };

  constexpr float kHighestGround = 0.1f;
  constexpr int kRoundedPoints = 2;  // on an edge, both ways of calculating may differ
  const glm::ivec2 phone(1080, 1920), maximised(1920, 1080);
  enum class In : uint8_t { City, NeighboursCity, ClearTool };
  struct Case {
    const char* what;
    glm::ivec2 screen;
    float zoom, pitch;  // shares of the way to the nearest and to the lowest view
    In in = In::City;
  };
  // The neighbour's city comes last, because no later step leads back from the visit. It is the
  // player's own city under another id, so the same buildings stand there.
  for (const Case& test : {Case{"usual", phone, 0.5f, 0.33f},
                           {"near", phone, 1, 0.33f},
                           {"far", phone, 0, 0.33f},
                           {"low", phone, 0.5f, 1},
                           {"maximised", maximised, 0.5f, 0.33f},
                           {"maximised, low", maximised, 0.5f, 1},
                           {"maximised, near and low", maximised, 1, 1},
                           {"Clear", maximised, 0.5f, 0.8f, In::ClearTool},
                           {"at a neighbour's", maximised, 0.5f, 0.8f, In::NeighboursCity}}) {
    engine::setScreenSize(test.screen);
    root->GameboardCameraSystem->Zoom.SetValue(test.zoom);
    root->GameboardCameraSystem->SetPitch(test.pitch);
    root->BuildModeModel->IsBuildPanel.SetValue(test.in == In::ClearTool);
    root->BuildModeModel->BuildMode.SetValue(test.in == In::ClearTool ? BuildModeType::ERASE : BuildModeType::NONE);
    if (test.in == In::NeighboursCity) board.Visit(sdk::Pid(int64_t{42}), board.Blob(), "0", board.City());
    stage.frames(60);
    int buildings = 0, missed = 0, ground = 0, wrong = 0;
    // No frame runs between the drawing and the touches, so both see the same camera and the same
    // city.
    PictureOfTiles(*camera, *root).each([&](const glm::vec2& position, const PictureOfTiles::Point& drawn) {
      const TileCoordinates touched = touchedAt(position);
      const bool isBuilding = board.Get(touched) && board.ZoneAt(touched.index) > ZoneType::ROAD;
      // A building in the city counts from its foot up, an offer or a house on locked land just
      // above the ground. Trees and lamps above the ground have no tile and count on neither side;
      // the sky, with height 0, counts as ground.
      if (drawn.tile && (drawn.height > kHighestGround || board.ZoneAt(drawn.tile->index) > ZoneType::ROAD)) {
        ++buildings;
        // A building may cover several tiles, so the touched tile is traced to its origin before
        // it is compared.
        missed += !(board.GetOriginTile(touched) == *drawn.tile);
      } else if (drawn.height < kHighestGround) {
        ++ground;
        wrong += isBuilding;
      }
    });
    // Without enough points of both sorts, the limits below would hold for an empty picture, too.
    EXPECT_GT(std::min(buildings, ground), 100) << test.what;
    EXPECT_LE(missed, kRoundedPoints) << test.what << ": touches on buildings, of " << buildings;
    EXPECT_LE(wrong, kRoundedPoints) << test.what << ": touches on the ground and the sky, of " << ground;
  }
}

}  // namespace
}  // namespace game
