// Keeps agents from driving through each other without comparing them while they move: as each trip is known in
// advance, an agent waits to start until its trip would meet no other. An agent that has waited too long gives way to
// the others on its trip instead. If even that is impossible, it starts later. Only where two meet in the end, one of
// them is told when to fade.
#pragma once

#include <functional>
#include <memory>
#include <unordered_map>
#include <vector>

#include "game/city/traffic/trip.h"

namespace game {

enum class TrafficPriority : int32_t { LOW, NORMAL, HIGH, MAX };

// An agent's shape at one moment: a capsule along its heading.
struct TrafficCapsule {
  glm::vec2 center{0}, dir{0};  // `dir` is half as long as the agent
  float radius = 0;
  bool isVisible = true;  // false inside a building, where agents do not collide

  TrafficCapsule(const Trip::Pose& pose, float length, float radius);
  static bool Collide(const TrafficCapsule& a, const TrafficCapsule& b);
};

class ITrafficEntity;

// A whole trip, sampled every quarter of a second.
struct TrafficCapsuleChain {
  static constexpr float kSampleSeconds = 0.25f;

  std::vector<TrafficCapsule> data;
  float length = 0, longestStep = 0;  // `longestStep`: the longest way between two samples
  TrafficPriority priority = TrafficPriority::LOW;
  double startedAt = 0;  // in the traffic system's time
  // Called with the seconds until the agent starts or stops overlapping another. Empty until the agent has started.
  std::function<void(float time, const std::shared_ptr<TrafficCapsuleChain>& other, bool isColliding)> collisionHandler;
  bool dead = false;        // the agent has left
  uint64_t gatheredIn = 0;  // the last search for agents nearby that found it

  void Sample(const ITrafficEntity& entity, float radius);

  using Ptr = std::shared_ptr<TrafficCapsuleChain>;
  // Whether an agent that has been on its way for `ageOfA` seconds will ever meet one that starts now.
  static bool Collide(const Ptr& a, float ageOfA, const Ptr& b);
  // Tells the one with the lower priority when they will meet and part.
  static void ReportCollisions(const Ptr& a, float ageOfA, const Ptr& b);
};

class ITrafficEntity {
 public:
  virtual ~ITrafficEntity() = default;
  virtual bool ShouldDelaySpawn() const = 0;  // true: must not start yet, even if the way is free
  virtual void Spawn() = 0;                   // starts the trip
  // Asked once it has waited too long. If true, it leaves the queue, and `Cull` replaces the trip: a car earns its
  // money without driving.
  virtual bool ShouldCull() const = 0;
  virtual void Cull() = 0;
  virtual void Collide(float time, const TrafficCapsuleChain::Ptr& other, bool isColliding) = 0;
  virtual const std::vector<int32_t>& TileMask() const = 0;  // all tiles of the trip, without duplicates
  virtual const Trip& PlannedTrip() const = 0;
  virtual Trip::Pose PoseAt(float time) const { return PlannedTrip().Sample(time); }
  virtual bool IsOutOfSight(float /*time*/) const { return false; }
  virtual bool GivesWay() const { return false; }    // true: it may wait for others on its trip
  virtual float LongestDelay() const { return 60; }  // seconds beyond its `maxWaitSeconds`; then it starts in any case
  virtual void AddPause(float /*time*/, float /*seconds*/) {}  // at that time of its trip
};

class ITrafficSystem {
 public:
  using EntityPtr = std::shared_ptr<ITrafficEntity>;
  virtual ~ITrafficSystem() = default;

  // `maxWaitSeconds`: for how many seconds it may wait.
  virtual void Add(TrafficPriority priority, float maxWaitSeconds, EntityPtr entity, float length, float radius) = 0;
  // Call when its trip has changed. It stays where it is until the new one starts.
  virtual void Reroute(TrafficPriority priority, float maxWaitSeconds, const EntityPtr& entity) = 0;
  virtual void Update(float stepSeconds) = 0;
  virtual void Remove(const ITrafficEntity& entity) = 0;  // works for waiting agents, too
  virtual void Reset() = 0;
  virtual std::vector<EntityPtr> Waiting() const { return {}; }  // agents that have not started yet
  virtual bool AnyWaiting(const std::function<bool(const ITrafficEntity&)>&) const { return false; }
};

// Lets every agent start at once and drive through others, for a city without a view.
class TrafficSystemHeadless final : public ITrafficSystem {
 public:
  void Add(TrafficPriority, float, EntityPtr entity, float, float) override { entity->Spawn(); }
  void Reroute(TrafficPriority, float, const EntityPtr& entity) override { entity->Spawn(); }
  void Update(float) override {}
  void Remove(const ITrafficEntity&) override {}
  void Reset() override {}
};

class TrafficSystem final : public ITrafficSystem {
 public:
  void Add(TrafficPriority priority, float maxWaitSeconds, EntityPtr entity, float length, float radius) override;
  void Reroute(TrafficPriority priority, float maxWaitSeconds, const EntityPtr& entity) override;
  void Update(float stepSeconds) override;
  void Remove(const ITrafficEntity& entity) override;
  void Reset() override;
  std::vector<EntityPtr> Waiting() const override;
  bool AnyWaiting(const std::function<bool(const ITrafficEntity&)>& test) const override;

 private:
  struct QueuedAgent {
    TrafficPriority priority;
    float age, maxWaitSeconds, radius;
    EntityPtr entity;
    TrafficCapsuleChain::Ptr chain;
    float blockedUntil = 0;              // age until which a blocked way is not checked again
    TrafficCapsuleChain::Ptr blockedBy;  // checked first then
  };
  bool overlapsReserved(const QueuedAgent& item) const;
  void reserveTiles(const QueuedAgent& item);
  void gatherNear(const QueuedAgent& item);
  struct Waits {
    std::vector<size_t> at;  // for each sample of the trip: how many samples to wait there
    bool isFree = false;     // with these waits, it touches no other agent
  };
  Waits planWaits(const TrafficCapsuleChain& chain, float startsWithin);
  bool giveWay(QueuedAgent& item);
  void reportMeetings(const QueuedAgent& item);
  bool trySpawn(QueuedAgent& item);
  void start(size_t index);

  double now_ = 0;
  std::vector<QueuedAgent> queue_;  // in starting order
  struct StartedAgent {
    TrafficCapsuleChain::Ptr chain;
    float radius;
  };
  std::unordered_map<const ITrafficEntity*, StartedAgent> startedAgents_;
  // By tile: the trips that cross it, and the last update in which an agent waited for it.
  std::vector<std::vector<TrafficCapsuleChain::Ptr>> agentsByTile_;
  std::vector<uint32_t> reservedInUpdate_;
  uint32_t updateNumber_ = 0;
  std::vector<TrafficCapsuleChain::Ptr> nearbyAgents_;
  uint64_t gatherings_ = 0;
  int checksThisFrame_ = 0;  // of whether a waiting agent would touch others
};

}  // namespace game
