#include "game/city/agents/agent.h"

#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>

#include "game/city/agents/agent_context.h"
#include "game/city/agents/gated_way.h"
#include "game/city/board/board_tiles.h"
#include "game/city/traffic/crossings.h"
#include "game/city/traffic/route_shapes.h"
#include "game/city/traffic/traffic_settings.h"

namespace game {

namespace {
constexpr float kRerouteBlendSeconds = 0.35f;  // from the old position to the new route; as long as a jump
constexpr float kRouteSampleSeconds = 0.05f;

// How far an agent moves from the plot's edge until it is inside the building. It goes straight on, even if its route
// turns back before the door.
float distanceThroughGate(float length) {
  constexpr float kBumperGap = 0.12f;  // between the wall and the agent's end
  return kFarthestWallTiles + length / 2 + kBumperGap;
}

// Seconds since it passed the plot's edge inwards, or until it passes it outwards; negative if it is not between the
// edge and the inside.
float secondsInGate(const Agent::GatePassage& gate, float time) {
  const float seconds = gate.enters ? time - gate.time : gate.time - time;
  return seconds <= gate.throughSeconds ? seconds : -1;
}
}  // namespace

Trip::Pose Agent::Sample() const {
  Trip::Pose pose = PoseAt(secondsUnderWay_);
  if (secondsUnderWay_ < kRerouteBlendSeconds)
    pose.position += rerouteOffset_ * (1 - secondsUnderWay_ / kRerouteBlendSeconds);
  return pose;
}

Trip::Pose Agent::PoseAt(float time) const {
  Trip::Pose pose = trip().Sample(time);
  for (const GatePassage& gate : gatePassages()) {
    const float seconds = secondsInGate(gate, time);
    if (seconds < 0) continue;
    constexpr float kTurnFactor = 4;  // it faces the gate after a quarter of the way
    const float share = seconds / gate.throughSeconds,
                extraDistance = distanceThroughGate(length_) - gate.speed * gate.throughSeconds;
    pose.position = gate.edge + gate.inside * (gate.speed * seconds + extraDistance * share * share);
    pose.heading =
        glm::mix(gate.heading, gate.enters ? gate.inside : -gate.inside, std::min(share * kTurnFactor, 1.0f));
  }
  return pose;
}

void Agent::plan(const std::string& curves, const Motion& motion) {
  const auto oldPosition = trip_ ? std::optional(Sample().position) : std::nullopt;
  game::Route route = route_;
  const bool drives = Kind() == AgentKind::Car || Kind() == AgentKind::MovingTruck;
  if (context_.HasGate) LeadThroughGates(context_.Board, context_.HasGate, drives, route);
  makeTrip_ = [this, route, curves, motion] {
    return std::make_unique<Trip>(context_.Board, RouteShapesAsset::Find(curves), route, motion);
  };
  gatePassages_.reset();
  secondsUnderWay_ = 0;  // start at the beginning of the new route
  isUnderWay_ = false;
  departureDelaySeconds_ = 0;
  if (oldPosition) rerouteOffset_ = *oldPosition - trip().PositionAt(0);
  // Keep the old tiles: the agent may still have traffic data on the routes it has left.
  for (const TileCoordinates& tile : route.data) tileMask_.push_back(tile.index);
  std::ranges::sort(tileMask_);
  tileMask_.erase(std::unique(tileMask_.begin(), tileMask_.end()), tileMask_.end());
}

Trip& Agent::trip() const {
  if (makeTrip_) trip_ = std::exchange(makeTrip_, {})();
  return *trip_;
}

void Agent::schedule() {
  Timeline.Reset();
  secondsUnderWay_ = 0;
  isOut_ = true;
  // When the trip ends, the agent is inside a building, or has faded on the road.
  const auto& gates = gatePassages();
  const float end = !gates.empty() && gates.back().enters ? gates.back().time + gates.back().throughSeconds
                                                          : trip().Seconds() - TrafficSettings::FadeSeconds();
  Timeline.Insert(end, "FadeTraffic", [this] { isOut_ = false; });
  agentsHiddenFrom_.clear();
  fadeTimes_.clear();
  isUnderWay_ = true;
  for (const auto& meeting : std::exchange(pendingMeetings_, {})) meeting();
  scheduleEvents();
}

// The agent crosses the plot's edge between these two moments.
Agent::GatePassage Agent::passageBetween(float before, float after, bool enters) const {
  constexpr float kShortestSeconds = 0.25f, kLongestSeconds = 0.9f, kOnLineTiles = 0.1f;
  const Trip::Pose pose = trip().Sample(after);
  const float onRoad = enters ? before : after, onPlot = enters ? after : before;
  GatePassage gate{.time = onRoad, .heading = glm::normalize(pose.heading), .enters = enters};
  // Through the middle of the building's side, which may be between two tiles, or across its corner.
  const TileCoordinates road = TileUnder(trip().PositionAt(onRoad)), plot = TileUnder(trip().PositionAt(onPlot));
  const auto isSame = [&](int32_t x, int32_t y) {
    return context_.OriginOf(TileCoordinates(x, y).index) == context_.OriginOf(plot.index);
  };
  gate.inside = {plot.x - road.x, plot.y - road.y};
  if (gate.inside.x != 0 && gate.inside.y != 0) {
    if (isSame(road.x, plot.y))
      gate.inside.x = 0;
    else if (isSame(plot.x, road.y))
      gate.inside.y = 0;
  }
  gate.inside = glm::normalize(gate.inside);
  const glm::vec2 line = glm::round(pose.position);
  for (int axis = 0; axis < 2; ++axis) {
    const bool isOnLine = std::abs(pose.position[axis] - line[axis]) < kOnLineTiles;
    gate.edge[axis] = isOnLine ? line[axis] : std::floor(pose.position[axis]) + 0.5f;
  }
  gate.speed =
      glm::distance(trip().PositionAt(after + kRouteSampleSeconds), trip().PositionAt(after - kRouteSampleSeconds)) /
      (2 * kRouteSampleSeconds);
  gate.throughSeconds =
      std::clamp(distanceThroughGate(length_) / std::max(gate.speed, 0.1f), kShortestSeconds, kLongestSeconds);
  return gate;
}

const std::vector<Agent::GatePassage>& Agent::gatePassages() const {
  if (gatePassages_) return *gatePassages_;
  gatePassages_.emplace();
  constexpr int kHalvings = 8;
  const auto isRoad = [this](float time) { return context_.Board.IsRoad(TileUnder(trip().PositionAt(time))); };
  bool wasOnRoad = isRoad(0);
  for (float time = kRouteSampleSeconds; time < trip().Seconds(); time += kRouteSampleSeconds) {
    const bool isOnRoad = isRoad(time);
    if (std::exchange(wasOnRoad, isOnRoad) == isOnRoad) continue;
    float from = time - kRouteSampleSeconds, to = time;
    for (int i = 0; i < kHalvings; ++i) {
      const float middle = (from + to) / 2;
      (isRoad(middle) == isOnRoad ? to : from) = middle;
    }
    GatePassage gate = passageBetween(from, to, !isOnRoad);
    if (!gate.enters) {  // it comes from the building's middle, or has just entered
      const float previousTime = gatePassages_->empty() ? 0 : gatePassages_->back().time,
                  half = (gate.time - previousTime) / 2;
      if (!gatePassages_->empty())
        gatePassages_->back().throughSeconds = std::min(gatePassages_->back().throughSeconds, half);
      gate.throughSeconds = std::min(gate.throughSeconds, gatePassages_->empty() ? gate.time : half);
    }
    gatePassages_->push_back(gate);
  }
  return *gatePassages_;
}

const Agent::GatePassage* Agent::CurrentGate() const {
  constexpr float kOpensBeforeSeconds = 0.55f, kClearsBehindTiles = 0.1f;
  const GatePassage* nearGate = nullptr;
  for (const GatePassage& gate : gatePassages()) {
    const float secondsSinceEdge = secondsUnderWay_ - gate.time;
    if (secondsInGate(gate, secondsUnderWay_) >= 0) return &gate;
    // Not the way out of a building that it has yet to enter.
    const bool isNext = !nearGate || nearGate->time <= secondsUnderWay_;
    if (secondsSinceEdge < 0 && isNext &&
        secondsSinceEdge > (gate.enters ? 0 : -gate.throughSeconds) - kOpensBeforeSeconds)
      nearGate = &gate;
    if (secondsSinceEdge < 0 || gate.enters) continue;
    const Trip::Pose pose = PoseAt(secondsUnderWay_);
    const bool headsOut = glm::dot(pose.heading, gate.inside) < 0;  // it may have come back to the same gate
    nearGate = headsOut && glm::distance(pose.position, gate.edge) < length_ / 2 + kClearsBehindTiles ? &gate : nullptr;
  }
  return nearGate;
}

// A long car that only turns beside a building stays visible.
bool Agent::isIndoors(float time) const {
  return time < departureDelaySeconds_ || (!context_.Board.IsRoad(TileUnder(trip().PositionAt(time))) &&
                                           std::ranges::none_of(gatePassages(), [time](const GatePassage& gate) {
                                             return secondsInGate(gate, time) >= 0;
                                           }));
}

// Nothing appears in the middle of a crossing, right before another car.
float Agent::secondsToLeaveCrossing(float time) const {
  constexpr float kStepSeconds = 0.05f;
  float wait = 0;
  while (time + wait < trip().Seconds() && IsCrossing(context_.Board, TileUnder(trip().PositionAt(time + wait))))
    wait += kStepSeconds;
  return wait;
}

void Agent::Collide(float time, const Other& other, bool isColliding) {
  if (isUnderWay_) return scheduleMeeting(time, other, isColliding);
  pendingMeetings_.push_back([this, time, other, isColliding] { scheduleMeeting(time, other, isColliding); });
}

void Agent::scheduleMeeting(float time, const Other& other, bool isColliding) {
  // Do not hide from an agent that has left meanwhile. An agent that did hide must reappear, whatever happened to the
  // other.
  if (isColliding) {
    constexpr float kSoonSeconds = 2, kSampleSeconds = 0.1f;
    const float fadeDelay = time - TrafficSettings::FadeSeconds();
    fadeTimes_.push_back(secondsUnderWay_ + fadeDelay);
    float lead = 0;  // it does not come out of a building only to fade before the door
    while (lead <= kSoonSeconds && !isIndoors(std::max(secondsUnderWay_ + fadeDelay - lead, 0.0f)))
      lead += kSampleSeconds;
    Timeline.Insert(lead <= kSoonSeconds ? fadeDelay - lead : fadeDelay, "FadeTraffic", [this, other] {
      if (!other->dead) agentsHiddenFrom_.push_back(other);
    });
  } else {
    const float wait = time + secondsToLeaveCrossing(secondsUnderWay_ + time);
    Timeline.Insert(wait, "FadeTraffic", [this, other, at = secondsUnderWay_ + wait] { reappear(other, at); });
  }
}

// If it would soon hide again or enter a building, it stays hidden until then, so that it does not blink. Use `now`,
// not `secondsUnderWay_`: that stands still while a whole trip runs at once.
void Agent::reappear(const Other& other, float now) {
  constexpr float kSoonSeconds = 2, kSampleSeconds = 0.25f, kAfterSeconds = 0.05f;
  const auto hidden = std::ranges::find(agentsHiddenFrom_, other);
  if (hidden == agentsHiddenFrom_.end()) return;
  const auto isHiddenAfter = [&](float wait) {
    const auto fadesThen = [&](float time) { return time > now + wait - kSampleSeconds && time <= now + wait; };
    return isIndoors(now + wait) || std::ranges::any_of(fadeTimes_, fadesThen);
  };
  for (float wait = kSampleSeconds; wait <= kSoonSeconds; wait += kSampleSeconds) {
    if (now + wait >= trip().Seconds()) return;
    if (isHiddenAfter(wait))
      return Timeline.Insert(wait + kAfterSeconds, "FadeTraffic",
                             [=, this] { reappear(other, now + wait + kAfterSeconds); });
  }
  agentsHiddenFrom_.erase(hidden);
}

}  // namespace game
