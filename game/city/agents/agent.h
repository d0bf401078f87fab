// An agent on its way through the city: a car, a moving truck, a hero or one of the people from a truck. Its whole trip
// is computed before it starts. All events of the trip are on its own timeline, and the agent is removed when that is
// empty.
//
// Views learn of agents through CitySim::OnAgentCreated and OnAgentGone, and ask for their state in between:
//
//   place(look, agent.Sample());
//   fade(look, agent.IsHidden());
#pragma once

#include <optional>

#include "game/city/traffic/traffic_system.h"
#include "game/data/schedule/timeline.h"

namespace game {

class AgentContext;

enum class AgentKind : uint8_t { Car, MovingTruck, Hero, Walker };

class Agent : public ITrafficEntity, public std::enable_shared_from_this<Agent> {
 public:
  virtual AgentKind Kind() const = 0;
  virtual const std::string& TemplatePath() const = 0;  // of its visible object
  virtual const std::string& TapSound() const = 0;      // empty: the sound of its object
  virtual void OnTap() {}
  virtual void Abandon() {}  // cancels a trip that has not started

  // Where it crosses the edge of a plot, on its way into a building or out of it.
  struct GatePassage {
    float time = 0;                       // when its centre is there, in seconds since the start
    glm::vec2 edge{0}, inside{0};         // the middle of the building's side, and the direction from there inwards
    glm::vec2 heading{0};                 // at that time
    float speed = 0, throughSeconds = 0;  // `throughSeconds`: between the edge and the inside
    bool enters = false;
  };
  const GatePassage* CurrentGate() const;  // while a gate has to be open for it; else null

  float SecondsUnderWay() const { return secondsUnderWay_; }
  Trip::Pose Sample() const;
  RouteEvaluator::Edge GetControlPoints() const { return Sample().edge; }  // for external callers
  // True in a building, and before and after its trip.
  bool IsInside() const { return !isOut_ || isIndoors(secondsUnderWay_); }
  // Also while it passes through another agent. Fading takes TrafficSettings::FadeSeconds().
  bool IsHidden() const { return IsInside() || !agentsHiddenFrom_.empty(); }

  int32_t HomeCoord() const { return route_.data.front().index; }  // the trip's first tile
  const game::Route& Route() const { return route_; }
  game::Timeline Timeline;  // views may add events for this trip

  void Update(float seconds) {
    Timeline.Update(seconds);
    if (isUnderWay_) secondsUnderWay_ += seconds;  // a rerouted agent waits until its new route is free
  }

  // ---- for the traffic system ----
  void Collide(float time, const TrafficCapsuleChain::Ptr& other, bool isColliding) override;
  const std::vector<int32_t>& TileMask() const override { return tileMask_; }
  const Trip& PlannedTrip() const override { return trip(); }
  Trip::Pose PoseAt(float time) const override;
  bool IsOutOfSight(float time) const override { return isIndoors(time); }
  bool GivesWay() const override { return !hurries_ || Kind() == AgentKind::Car; }  // nobody stops a running hero
  float LongestDelay() const override {
    constexpr float kHurriedSeconds = 0.5f;
    return hurries_ ? kHurriedSeconds : ITrafficEntity::LongestDelay();
  }
  void AddPause(float time, float seconds) override {
    trip().AddPause(time, seconds);
    if (time <= 0) departureDelaySeconds_ += seconds;
    gatePassages_.reset();
  }

 protected:
  Agent(AgentContext& context, game::Route route, float length)
      : context_(context), route_(std::move(route)), length_(length) {}
  // Plans the trip; call it again for a new route. It is only computed once it is needed, as many cars never start.
  void plan(const std::string& curves, const Motion& motion);
  // Puts all events of the trip on the timeline.
  void schedule();
  virtual void scheduleEvents() = 0;

  AgentContext& context_;
  game::Route route_;
  bool hurries_ = false;  // the player is waiting for it

 private:
  using Other = TrafficCapsuleChain::Ptr;
  Trip& trip() const;
  void scheduleMeeting(float time, const Other& other, bool isColliding);
  void reappear(const Other& other, float now);
  bool isIndoors(float time) const;
  GatePassage passageBetween(float before, float after, bool enters) const;
  const std::vector<GatePassage>& gatePassages() const;
  float secondsToLeaveCrossing(float time) const;

  const float length_;
  mutable std::unique_ptr<Trip> trip_;
  mutable std::function<std::unique_ptr<Trip>()> makeTrip_;       // until it is needed
  mutable std::optional<std::vector<GatePassage>> gatePassages_;  // of the current trip; empty until someone asks
  std::vector<int32_t> tileMask_;
  float secondsUnderWay_ = 0;
  glm::vec2 rerouteOffset_{0};  // offset from the start of a new route to the position when it was rerouted
  bool isOut_ = false;          // from its start to the end of its trip
  bool isUnderWay_ = false;
  float departureDelaySeconds_ = 0;  // after its start; until then it is still inside, also if it comes from a truck
  std::vector<std::function<void()>> pendingMeetings_;  // meetings found before the start
  std::vector<Other> agentsHiddenFrom_;                 // one entry per current meeting
  std::vector<float> fadeTimes_;                        // when it must hide from others, in seconds since the start
};

}  // namespace game
