#include "game/city/traffic/traffic_system.h"

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>

#include "game/city/traffic/plane.h"

namespace game {

namespace {
constexpr int32_t kTiles = TileCoordinates::maxSize * TileCoordinates::maxSize;
constexpr float kParallelRods = 1e-4f;
constexpr float kLookAgain = 0.1f;  // seconds

float square(const glm::vec2& way) { return glm::dot(way, way); }

// Squared distance from a point to a capsule's axis.
float distanceSqr(const glm::vec2& point, const TrafficCapsule& rod) {
  const glm::vec2 way = rod.dir * -2.0f, from = rod.center + rod.dir;
  const float length = square(way);
  const float part = length > 0 ? std::clamp(glm::dot(point - from, way) / length, 0.0f, 1.0f) : 0;
  return square(point - (from + way * part));
}
}  // namespace

TrafficCapsule::TrafficCapsule(const Trip::Pose& pose, float length, float radius)
    : center(pose.position), dir(glm::normalize(pose.heading) * (length * 0.5f)), radius(radius) {}

bool TrafficCapsule::Collide(const TrafficCapsule& a, const TrafficCapsule& b) {
  const float sine = cross(a.dir, b.dir);
  if (std::abs(sine) >= kParallelRods) {
    const glm::vec2 way = b.center - a.center;
    if (std::abs(cross(way, b.dir) / sine) <= 1 && std::abs(cross(way, a.dir) / sine) <= 1) return true;
  }
  const float nearest = std::min({distanceSqr(a.center + a.dir, b), distanceSqr(a.center - a.dir, b),
                                  distanceSqr(b.center + b.dir, a), distanceSqr(b.center - b.dir, a)});
  return nearest < (a.radius + b.radius) * (a.radius + b.radius);
}

bool TrafficCapsuleChain::Collide(const Ptr& a, float ageOfA, const Ptr& b, float ageOfB) {
  const auto firstA = static_cast<size_t>(ageOfA / dt), firstB = static_cast<size_t>(ageOfB / dt);
  float clockA = ageOfA - static_cast<float>(firstA) * dt, clockB = ageOfB - static_cast<float>(firstB) * dt;
  bool colliding = false;
  for (size_t i = firstA, j = firstB; i < a->data.size() && j < b->data.size();) {
    const TrafficCapsule &one = a->data[i], &other = b->data[j];
    const float reach = one.radius + other.radius + a->length + b->length;
    const bool overlap = square(one.center - other.center) <= reach * reach && TrafficCapsule::Collide(one, other);
    if (overlap != colliding) {
      if (!b->collisionHandler) return true;
      colliding = overlap;
      if (b->priority <= a->priority)
        b->collisionHandler(static_cast<float>(j - firstB) * dt, a, overlap);
      else if (a->collisionHandler)
        a->collisionHandler(static_cast<float>(i - firstA) * dt, b, overlap);
    }
    // Advance the sample that is earlier in time.
    if (clockA < clockB)
      ++i, clockA += dt;
    else
      ++j, clockB += dt;
  }
  return false;
}

void TrafficSystem::Add(TrafficPriority priority, float ttl, EntityPtr entity, float length, float radius) {
  const auto chain = std::make_shared<TrafficCapsuleChain>();
  chain->length = length;
  chain->priority = priority;
  const Trip& trip = entity->Plan();
  for (float time = 0; time < trip.Seconds(); time += TrafficCapsuleChain::dt)
    chain->data.emplace_back(trip.Sample(time), length, radius);
  const auto behind = std::ranges::find_if(queue_, [&](const Item& item) { return item.priority < priority; });
  queue_.insert(behind, {priority, 0, ttl, radius, std::move(entity), chain});
}

void TrafficSystem::Reroute(TrafficPriority priority, float ttl, const EntityPtr& entity) {
  const auto held = spawned_.find(entity.get());
  if (held == spawned_.end()) return;  // it has not started yet, or has left
  const float length = held->second.chain->length, radius = held->second.radius;
  Remove(*entity);
  Add(priority, ttl, entity, length, radius);
}

void TrafficSystem::Remove(const ITrafficEntity& entity) {
  std::erase_if(queue_, [&](const Item& item) { return item.entity.get() == &entity; });
  const auto held = spawned_.find(&entity);
  if (held == spawned_.end()) return;
  const TrafficCapsuleChain::Ptr chain = held->second.chain;
  spawned_.erase(held);
  chain->dead = true;
  chain->collisionHandler = nullptr;
  for (const int32_t tile : entity.TileMask()) {
    const auto trips = map_.find(tile);
    if (trips == map_.end()) continue;
    std::erase(trips->second, chain);
    if (trips->second.empty()) map_.erase(trips);
  }
}

void TrafficSystem::Reset() {
  queue_.clear();
  for (const auto& [entity, held] : spawned_) held.chain->dead = true, held.chain->collisionHandler = nullptr;
  spawned_.clear();
  map_.clear();
}

std::vector<TrafficSystem::EntityPtr> TrafficSystem::Waiting() const {
  std::vector<EntityPtr> waiting;
  for (const Item& item : queue_) waiting.push_back(item.entity);
  return waiting;
}

bool TrafficSystem::overlapsUsed(const Item& item) const {
  return std::ranges::any_of(item.entity->TileMask(),
                             [&](int32_t tile) { return usedIn_[static_cast<size_t>(tile)] == pass_; });
}

void TrafficSystem::use(const Item& item) {
  for (const int32_t tile : item.entity->TileMask()) usedIn_[static_cast<size_t>(tile)] = pass_;
}

void TrafficSystem::gatherNear(const Item& item) {
  near_.clear();
  for (const int32_t tile : item.entity->TileMask()) {
    const auto trips = map_.find(tile);
    if (trips == map_.end()) continue;
    for (const auto& chain : trips->second) {
      if (std::ranges::find(near_, chain) == near_.end()) near_.push_back(chain);
    }
  }
}

void TrafficSystem::Update(float dt) {
  now_ += dt;
  if (queue_.empty()) return;
  usedIn_.resize(kTiles);
  ++pass_;
  for (size_t i = 0; i < queue_.size();) {
    Item& item = queue_[i];
    if ((item.age += dt) > item.ttl) {
      item.priority = TrafficPriority::MAX;
      if (item.entity->ShouldCull()) {
        const EntityPtr entity = item.entity;
        queue_.erase(queue_.begin() + static_cast<std::ptrdiff_t>(i));
        entity->Cull();
        continue;
      }
    }
    ++i;
  }
  for (size_t i = 0; i < queue_.size();) {
    if (trySpawn(queue_[i]))
      enter(i);
    else
      ++i;
  }
}

// True if it can start now. If not, it reserves its tiles against later ones.
bool TrafficSystem::trySpawn(Item& item) {
  if (overlapsUsed(item)) return use(item), false;
  if (item.entity->ShouldDelaySpawn()) return false;
  if (item.age <= item.ttl && item.age < item.blockedUntil) return use(item), false;
  gatherNear(item);
  const auto meets = [&](const TrafficCapsuleChain::Ptr& other) {
    return TrafficCapsuleChain::Collide(other, static_cast<float>(now_ - other->started), item.chain);
  };
  if (item.age <= item.ttl) {
    if (std::ranges::none_of(near_, meets)) return true;
    item.blockedUntil = item.age + kLookAgain;
    return use(item), false;
  }
  item.chain->collisionHandler = [entity = item.entity.get()](float time, const auto& other, bool isColliding) {
    entity->Collide(time, other, isColliding);
  };
  for (const auto& other : near_) meets(other);
  return true;
}

void TrafficSystem::enter(size_t place) {
  const Item item = std::move(queue_[place]);
  queue_.erase(queue_.begin() + static_cast<std::ptrdiff_t>(place));
  item.chain->started = now_;
  item.chain->collisionHandler = [entity = item.entity.get()](float time, const auto& other, bool isColliding) {
    entity->Collide(time, other, isColliding);
  };
  spawned_[item.entity.get()] = {item.chain, item.radius};
  for (const int32_t tile : item.entity->TileMask()) map_[tile].push_back(item.chain);
  item.entity->Spawn();
}

}  // namespace game
