/*
 * Finds out by casting rays where a building has a flat wall, and opens gates there. Measured
 * walls are kept per side of a plot and measured again when the building's object or pose changes.
 * Open marks a gate as needed for the current frame, and Update uses up that mark to raise or
 * lower the gate, so Update must follow the agents in each frame.
 */
#include "game/play/city/gates.h"

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <glm/trigonometric.hpp>

#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/city/agents/gated_way.h"
#include "game/city/board/board_tiles.h"
#include "game/view/board/board_touch.h"
#include "game/view/board/gameboard_view_city.h"
#include "game/view/buildings/roof_height.h"

namespace game {

namespace {
constexpr float kModelWidth = 0.27f, kModelHeight = 0.22f;
constexpr float kCarGateWidth = 0.27f, kPeopleGateWidth = 0.14f;
constexpr float kGateOpensSeconds = 0.35f;

glm::vec2 middleOfTile(TileCoordinates tile) { return glm::vec2(tile.x, tile.y) + 0.5f; }
}  // namespace

Gates::Gates(const BoardTiles& board, const GameboardViewCity& buildings, engine::SceneObject& parent)
    : board_(board), buildings_(buildings), parent_(parent) {}

Gates::Key Gates::keyOf(const Side& side) {
  // Edges lie on half tiles, so doubling gives whole numbers, and rounding hides float noise.
  // Between tiles 3, 5 and 4, 5 the edge is 4, 5.5 and inwards is 1, 0, which gives the key 8, 11,
  // 2, 0.
  const auto inHalves = [](float coordinate) { return static_cast<int32_t>(std::lround(coordinate * 2)); };
  return {inHalves(side.edge.x), inHalves(side.edge.y), inHalves(side.inside.x), inHalves(side.inside.y)};
}

bool Gates::FitsBetween(TileCoordinates road, TileCoordinates plot, bool drives) {
  if (road.x != plot.x && road.y != plot.y) return false;  // across a corner
  const TileCoordinates origin = board_.GetOriginTile(plot);
  if (!buildings_.GetBuilding(origin)) return IsHomeOrWorkplace(board_.ZoneAt(origin.index));  // the city is loading
  const glm::vec2 from = middleOfTile(road), to = middleOfTile(plot);
  const Wall& wall = wallAt({(from + to) / 2.0f, to - from});
  return (drives ? wall.forCars : wall.forPeople).has_value();
}

const Gates::Wall& Gates::wallAt(const Side& side) {
  // Half a tile inwards from the edge is the middle of the plot's outermost tile, which leads to
  // the origin of a larger building.
  const TileCoordinates plot = board_.GetOriginTile(TileUnder(side.edge + side.inside * 0.5f));
  engine::SceneObject* shown = buildings_.GetBuilding(plot);
  const bool isHidden = shown && !shown->active();  // the player plans to clear the plot
  const engine::Ref<engine::SceneObject> object(isHidden ? nullptr : shown);
  // Turning changes the horizontal part of this vector, and folding its height.
  const glm::vec3 pose = object ? object->transform().vectorToWorld({0, 1, 1}) : glm::vec3(0);
  Wall& wall = walls_[keyOf(side)];
  if (wall.object == object && wall.pose == pose) return wall;
  // Stored before the checks, so that the lack of a wall is remembered too.
  wall = {object, pose, {}, {}};
  if (!object || !IsBuilding(*object) || board_.constructing.contains(plot.index)) return wall;
  measure(side, wall);
  return wall;
}

// A wall is flat over the width of those who pass, and nothing stands before it.
void Gates::measure(const Side& side, Wall& wall) const {
  constexpr float kDeepestRelief = 0.1f, kGapBeforeWall = 0.005f;
  constexpr float kHalfPersonWidth = 0.045f, kHalfCarWidth = 0.09f;
  const glm::vec2 alongWall(side.inside.y, -side.inside.x);
  // Nearest and farthest carry over from the first call to the second, so a car's wall must be
  // flat over all five positions, the person's three included.
  const auto wallDistance = [&](std::initializer_list<float> sides, float& nearest, float& farthest) {
    for (const float height : {0.09f, 0.16f}) {
      for (const float away : sides) {
        const glm::vec2 from = side.edge + alongWall * away;
        const glm::vec3 start = parent_.transform().toWorld({from.x, height, from.y}),
                        ahead = parent_.transform().vectorToWorld({side.inside.x, 0, side.inside.y});
        // A ray that hits nothing counts as 1, so a gap beside a face at 0.2 differs by 0.8 and
        // rules the wall out.
        const float face = DistanceToFaces({start, ahead}, *wall.object).value_or(1);
        nearest = std::min(nearest, face);
        farthest = std::max(farthest, face);
      }
    }
    // Faces from 0.20 to 0.26 give a gate at 0.195, if they are near enough; from 0.20 to 0.32 the
    // relief is too deep.
    return farthest <= kFarthestWallTiles && farthest - nearest < kDeepestRelief
               ? std::optional(nearest - kGapBeforeWall)
               : std::nullopt;
  };
  float nearest = 1, farthest = 0;
  wall.forPeople = wallDistance({-kHalfPersonWidth, 0, kHalfPersonWidth}, nearest, farthest);
  if (wall.forPeople) wall.forCars = wallDistance({-kHalfCarWidth, kHalfCarWidth}, nearest, farthest);
}

std::optional<float> Gates::Open(const Agent::GatePassage& passage, bool drives, float height) {
  const Side side{passage.edge, passage.inside};
  const Wall& wall = wallAt(side);
  const std::optional<float> wallDistance = drives ? wall.forCars : wall.forPeople;
  if (!wallDistance) return std::nullopt;
  Gate& gate = gates_[keyOf(side)];
  gate.isNeeded = true;
  // The size only grows while the gate exists, so a person following a car does not narrow it.
  gate.size = glm::max(gate.size, {drives ? kCarGateWidth : kPeopleGateWidth, height});
  if (gate.model) return wallDistance;
  gate.model = engine::spawn("city/gate", &parent_);
  // Without a model the agent still gets its distance, and the next call tries again.
  if (!gate.model) return wallDistance;
  const glm::vec2 position = passage.edge + passage.inside * *wallDistance;
  gate.model->transform().setLocalPosition({position.x, 0.02f, position.y});
  // Inwards along z gives 0 degrees, along x 90.
  gate.model->transform().setLocalEuler({0, glm::degrees(std::atan2(passage.inside.x, passage.inside.y)), 0});
  return wallDistance;
}

void Gates::Update() {
  const float step = engine::frameSeconds() / kGateOpensSeconds;
  for (auto it = gates_.begin(); it != gates_.end();) {
    Gate& gate = it->second;
    // Reads the mark and clears it. At 0.035 seconds a frame the step is 0.1, so a gate opens in
    // ten frames, and one closing halfway turns back from where it is.
    gate.openShare = std::clamp(gate.openShare + (std::exchange(gate.isNeeded, false) ? step : -step), 0.0f, 1.0f);
    if (gate.model)
      gate.model->transform().setLocalScale(
          {gate.size.x / kModelWidth, std::max(gate.openShare, 0.01f) * gate.size.y / kModelHeight, 1});
    if (gate.openShare <= 0 && gate.model) engine::destroy(*gate.model);
    it = gate.openShare > 0 ? std::next(it) : gates_.erase(it);
  }
}

}  // namespace game
