// Somebody on his way through the city: a car, a moving truck, a hero or one of the people it brings. His whole trip is
// known before he sets out; what will happen on it stands on his own timeline, and he is gone when that is empty.
//
// Views hear of him by CitySim::OnAgentCreated and OnAgentGone, and ask in between:
//
//   place(look, agent.Sample());
//   fade(look, agent.IsHidden());
#pragma once

#include "game/city/traffic/traffic_system.h"
#include "game/data/schedule/timeline.h"

namespace game {

class CitySim;

enum class AgentKind : uint8_t { Car, MovingTruck, Hero, Walker };

class Agent : public ITrafficEntity, public std::enable_shared_from_this<Agent> {
 public:
  virtual AgentKind Kind() const = 0;
  virtual const std::string& TemplatePath() const = 0;  // of the object that shows it
  virtual const std::string& TapSound() const = 0;      // none: that of its look
  virtual void OnTap() {}

  float OnTheWay() const { return time_; }  // seconds since it set out
  Trip::Pose Sample() const;
  RouteEvaluator::Edge GetControlPoints() const { return Sample().edge; }
  // Not to be seen: in a building, or while it passes through somebody else, who `watched` does not lose sight of.
  // Fading takes TrafficSettings::FadeSeconds().
  bool IsHidden(bool watched = false) const;

  int32_t HomeCoord() const { return route_.data.front().index; }  // where the trip begins
  const game::Route& Route() const { return route_; }
  game::Timeline Timeline;  // views may add to it what belongs to this trip

  void Update(float seconds) {
    Timeline.Update(seconds);
    if (underWay_) time_ += seconds;  // who is sent elsewhere stands until that way is free
  }

  // ---- for the traffic ----
  void Collide(float time, const TrafficCapsuleChain::Ptr& other, bool isColliding) override;
  const std::vector<int32_t>& TileMask() const override { return tileMask_; }
  const Trip& Plan() const override { return *trip_; }

 protected:
  // How far one sees him: a car by its length, between the kerbs and up to the wall; people on the way to their door,
  // too, until so far beyond the road.
  struct Outdoors {
    float length = 0, toDoor = 0;
  };
  Agent(CitySim& sim, game::Route route, Outdoors outdoors)
      : sim_(sim), route_(std::move(route)), outdoors_(outdoors) {}
  // Works the trip out; again for a new route.
  void plan(const std::string& curves, const Motion& motion);
  // On the timeline: everything that happens between now and the end of the trip.
  void schedule();
  virtual void scheduleEvents() = 0;

  CitySim& sim_;
  game::Route route_;

 private:
  using Other = TrafficCapsuleChain::Ptr;
  void meet(float time, const Other& other, bool isColliding);
  bool isIndoors(float time) const;

  const Outdoors outdoors_;
  std::shared_ptr<const Trip> trip_;
  std::vector<int32_t> tileMask_;
  float time_ = 0;
  glm::vec2 aside_{0};  // from the beginning of a new way to where he stood when he was sent there
  int32_t fades_ = 1;   // until he sets out
  bool underWay_ = false;
  std::vector<std::function<void()>> toSchedule_;  // meetings that were found before it set out
  std::vector<Other> hiddenFor_;                   // once for each meeting that is not over
};

}  // namespace game
