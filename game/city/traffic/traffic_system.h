// Keeps agents from driving through each other without ever looking at two of them together: each trip is known in
// advance, so whoever wants to set out waits until his would meet nobody else's. Who has waited for too long goes all
// the same; then one of the two is told when to fade.
#pragma once

#include <functional>
#include <memory>
#include <unordered_map>
#include <vector>

#include "game/city/traffic/trip.h"

namespace game {

enum class TrafficPriority : int32_t { LOW, NORMAL, HIGH, MAX };

// Where an agent is at one moment: a rod along its heading, with some width.
struct TrafficCapsule {
  glm::vec2 center{0}, dir{0};  // the latter is half as long as the agent
  float radius = 0;

  TrafficCapsule(const Trip::Pose& pose, float length, float radius);
  static bool Collide(const TrafficCapsule& a, const TrafficCapsule& b);
};

// A whole trip, one sample each quarter of a second.
struct TrafficCapsuleChain {
  static constexpr float dt = 0.25f;

  std::vector<TrafficCapsule> data;
  float length = 0;
  TrafficPriority priority = TrafficPriority::LOW;
  double started = 0;  // by the clock of the traffic
  // In so many seconds the agent begins or ceases to overlap another. Without one the agent has not set out.
  std::function<void(float time, const std::shared_ptr<TrafficCapsuleChain>& other, bool isColliding)> collisionHandler;
  bool dead = false;  // it has left

  using Ptr = std::shared_ptr<TrafficCapsuleChain>;
  // Do their agents ever meet? `a` has been under way for so long, and `b` too. Once `b` has a handler, every meeting
  // is told to the one of lower priority, and the answer is no.
  static bool Collide(const Ptr& a, float ageOfA, const Ptr& b, float ageOfB = 0);
};

class ITrafficEntity {
 public:
  virtual ~ITrafficEntity() = default;
  virtual bool ShouldDelaySpawn() const = 0;  // not yet, whether the way is free or not
  virtual bool ShouldCull() const = 0;        // after too long a wait: rather not at all
  virtual void Spawn() = 0;                   // sets out now
  virtual void Cull() = 0;                    // never will
  virtual void Collide(float time, const TrafficCapsuleChain::Ptr& other, bool isColliding) = 0;
  virtual const std::vector<int32_t>& TileMask() const = 0;  // all tiles of the trip, each once
  virtual const Trip& Plan() const = 0;
};

class ITrafficSystem {
 public:
  using EntityPtr = std::shared_ptr<ITrafficEntity>;
  virtual ~ITrafficSystem() = default;

  // `ttl`: for how many seconds it may wait.
  virtual void Add(TrafficPriority priority, float ttl, EntityPtr entity, float length, float radius) = 0;
  // Its trip has changed. It stays where it is until the new one begins.
  virtual void Reroute(TrafficPriority priority, float ttl, const EntityPtr& entity) = 0;
  virtual void Update(float dt) = 0;
  virtual void Remove(const ITrafficEntity& entity) = 0;  // also while it waits
  virtual void Reset() = 0;
  virtual std::vector<EntityPtr> Waiting() const { return {}; }  // those that have not set out
};

// Streets on which there is always room: whoever wants to, sets out at once and drives through the others. For a city
// that nobody looks at.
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
  void Add(TrafficPriority priority, float ttl, EntityPtr entity, float length, float radius) override;
  void Reroute(TrafficPriority priority, float ttl, const EntityPtr& entity) override;
  void Update(float dt) override;
  void Remove(const ITrafficEntity& entity) override;
  void Reset() override;
  std::vector<EntityPtr> Waiting() const override;

 private:
  struct Item {
    TrafficPriority priority;
    float age, ttl, radius;
    EntityPtr entity;
    TrafficCapsuleChain::Ptr chain;
    float blockedUntil = 0;  // by its age: a way that was not free a moment ago is not looked at again
  };
  bool overlapsUsed(const Item& item) const;
  void use(const Item& item);
  void gatherNear(const Item& item);
  bool trySpawn(Item& item);
  void enter(size_t place);

  double now_ = 0;
  std::vector<Item> queue_;  // in the order in which they may set out
  struct Spawned {
    TrafficCapsuleChain::Ptr chain;
    float radius;
  };
  std::unordered_map<const ITrafficEntity*, Spawned> spawned_;
  // By tile: the trips that lead over it, and the last pass in which somebody waited there.
  std::unordered_map<int32_t, std::vector<TrafficCapsuleChain::Ptr>> map_;
  std::vector<uint32_t> usedIn_;
  uint32_t pass_ = 0;
  std::vector<TrafficCapsuleChain::Ptr> near_;
};

}  // namespace game
