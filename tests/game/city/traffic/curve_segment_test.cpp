#include "game/city/traffic/curve_segment.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "game/city/traffic/route_shapes.h"
#include "tests/kit/district/district.h"

namespace game {
namespace {

using kit::District;
constexpr float kNear = 1e-4f;

void expectNear(const glm::vec2& point, float x, float z) {
  EXPECT_NEAR(point.x, x, kNear);
  EXPECT_NEAR(point.y, z, kNear);
}

TEST(CurveSegment, LeadsThroughATileInEveryDirection) {
  // The road goes up along x = 0 and crosses another one at (0, 1).
  District city({" # ", "###", " # "});
  const RouteShapesAsset noShapes;
  constexpr float kSmallestRadius = 0.05f;
  CurveSegment segment(city.board, noShapes, kSmallestRadius);

  segment.Setup({5, -1}, {5, 0}, {5, 1}, 0.1f, false);  // off the road there are no lanes
  EXPECT_NEAR(segment.Length(), 1, kNear);
  expectNear(segment.Sample(0.5f), 5.5f, 0.5f);

  segment.Setup({1, -1}, {1, 0}, {1, 1}, 0.1f, false);  // onto the road: smoothly into the right lane
  EXPECT_NEAR(segment.Length(), 1, kNear);
  expectNear(segment.Sample(0.5f), 1.55f, 0.5f);
  expectNear(segment.Sample(1), 1.6f, 1);

  // A quarter of a circle around the tile's corner, with half a tile as its radius.
  constexpr float kQuarterTurn = std::numbers::pi_v<float> / 2;
  const float halfway = 0.5f * std::sin(kQuarterTurn / 2);
  segment.Setup({1, 0}, {1, 1}, {2, 1}, 0, false);
  EXPECT_NEAR(segment.Length(), 0.5f * kQuarterTurn, kNear);
  expectNear(segment.Sample(segment.Length() / 2), 2 - halfway, 1 + halfway);
  expectNear(segment.Sample(segment.Length()), 2, 1.5f);
  segment.Setup({1, 0}, {1, 1}, {0, 1}, 0, false);
  expectNear(segment.Sample(segment.Length() / 2), 1 + halfway, 1 + halfway);
  segment.Setup({1, 0}, {1, 1}, {2, 1}, 0, true);  // a safe crossing stays at the side for longer
  EXPECT_NEAR(segment.Length(), 2 * (0.5f - kSmallestRadius) + kSmallestRadius * kQuarterTurn, kNear);

  segment.Setup({1, 0}, {1, 1}, {1, 0}, 0.1f, false);  // there is no shape for a U-turn
  EXPECT_NEAR(segment.Length(), 0.1f, kNear);
  RouteShapesAsset shapes;
  shapes.OnRoadUTurn.X = engine::Curve::smooth({{0, 0}, {1, -0.1f}, {2, -0.2f}});
  shapes.OnRoadUTurn.Z = engine::Curve::smooth({{0, 0}, {1, 0.3f}, {2, 0}});
  CurveSegment uTurn(city.board, shapes, 0.05f);
  uTurn.Setup({0, 1}, {1, 1}, {0, 1}, 0.1f, false);  // comes along x: left of it is +z
  EXPECT_GT(uTurn.Length(), 0.6f);
  EXPECT_NEAR(uTurn.Sample(uTurn.Length() / 2).x, 1.3f, 0.02f);
  EXPECT_NEAR(uTurn.Sample(uTurn.Length()).y, 1.7f, 0.02f);
}

TEST(RouteShapes, PlacePointsAtTheirOwnDistance) {
  const auto lengthWith = [](float sampleDist) {
    UTurn turn;
    turn.Z = engine::Curve::smooth({{0, 0}, {1, 1}});
    turn.sampleDist = sampleDist;
    return turn.Length();
  };
  EXPECT_NEAR(lengthWith(0.3f), 0.9f, kNear) << "exactly three pieces fit";
  EXPECT_GT(lengthWith(1 / 60.0f), 0.9f);
  EXPECT_EQ(lengthWith(0), lengthWith(1 / 60.0f)) << "sample points must not coincide";
}

}  // namespace
}  // namespace game
