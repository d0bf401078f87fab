#include "game/play/city/gates.h"

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>

#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/view/board_touch.h"

namespace game {

namespace {
constexpr float kWide = 0.27f, kHigh = 0.22f;  // of the model
constexpr float kSeconds = 0.35f;              // to open

// Distance from the plot's edge to a gate: at the wall, or close to the kerb if there is no wall, or if something
// stands before it.
float placeOf(const Agent::Passage& way, const engine::SceneObject* building, const engine::SceneObject& parent) {
  constexpr float kFarthest = 0.36f, kDeep = 0.1f,
                  kBefore = 0.005f;  // of the model; how far it is before what it covers
  constexpr float kNearest = 0.03f, kKerb = 0.1f;
  const glm::vec2 aside(way.inside.y, -way.inside.x);
  float wall = 0, first = kFarthest;
  for (const float height : {0.09f, 0.16f}) {
    for (const float side : {-0.09f, -0.045f, 0.0f, 0.045f, 0.09f}) {
      const glm::vec2 from = way.edge + aside * side;
      const glm::vec3 start = parent.transform().toWorld({from.x, height, from.y}),
                      ahead = parent.transform().vectorToWorld({way.inside.x, 0, way.inside.y});
      const float away = building ? meetsFaces({start, ahead}, *building).value_or(1) : 1;
      wall = std::max(wall, away), first = std::min(first, away);
    }
  }
  const bool isWall = wall <= kFarthest && wall - first < kDeep;
  return isWall ? first - kBefore : std::clamp(first - kBefore, kNearest, kKerb);
}
}  // namespace

float Gates::Open(const Agent::Passage& way, glm::vec2 size, const GameboardModel& board, const ShownBoard& shown,
                  engine::SceneObject& parent) {
  const auto half = [](float place) { return static_cast<int32_t>(std::lround(place * 2)); };
  Gate& gate = gates_[{half(way.edge.x), half(way.edge.y), half(way.inside.x), half(way.inside.y)}];
  gate.needed = true;
  gate.size = glm::max(gate.size, size);
  if (gate.shown) return gate.away;
  const TileCoordinates plot = board.GetOriginTile(tileUnder(way.edge + way.inside * 0.5f));
  gate.away = placeOf(way, shown.city.GetBuilding(plot), parent);
  const auto original = engine::load<engine::SceneObject>("city/gate");
  if (!original) return gate.away;
  engine::SceneObject& made = engine::copy(*original, &parent);
  const glm::vec2 place = way.edge + way.inside * gate.away;
  made.transform().setLocalPosition({place.x, 0.02f, place.y});
  made.transform().setLocalEuler({0, std::atan2(way.inside.x, way.inside.y) * 57.29578f, 0});
  gate.shown = engine::Ref<engine::SceneObject>(&made);
  return gate.away;
}

void Gates::Update() {
  const float step = static_cast<float>(engine::frameTime().delta) / kSeconds;
  for (auto one = gates_.begin(); one != gates_.end();) {
    Gate& gate = one->second;
    gate.open = std::clamp(gate.open + (std::exchange(gate.needed, false) ? step : -step), 0.0f, 1.0f);
    if (gate.shown)
      gate.shown->transform().setLocalScale({gate.size.x / kWide, std::max(gate.open, 0.01f) * gate.size.y / kHigh, 1});
    if (gate.open <= 0 && gate.shown) engine::destroy(*gate.shown);
    one = gate.open > 0 ? std::next(one) : gates_.erase(one);
  }
}

}  // namespace game
