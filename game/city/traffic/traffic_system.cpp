#include "game/city/traffic/traffic_system.h"

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <optional>
#include <queue>
#include <ranges>

#include "game/city/traffic/plane.h"

namespace game {

namespace {
constexpr int32_t kBoardTiles = TileCoordinates::maxSize * TileCoordinates::maxSize;
constexpr float kParallelSine = 1e-4f;
constexpr float kBlockedRetrySeconds = 0.1f;
constexpr int kMaxChecksPerFrame = 4000;  // of whether a waiting agent would touch others

// The most that two agents move between two samples, and leave the straight line.
constexpr float kMaxMovedTiles = 0.8f, kMaxBendTiles = 0.05f;

float squaredLength(const glm::vec2& vector) { return glm::dot(vector, vector); }

float reachOf(const TrafficCapsule& a, float lengthOfA, const TrafficCapsule& b, float lengthOfB) {
  return (lengthOfA + lengthOfB) / 2 + a.radius + b.radius + kMaxBendTiles;
}

// Squared distance from a point to a capsule's axis.
float squaredDistanceTo(const glm::vec2& point, const TrafficCapsule& capsule) {
  const glm::vec2 axis = capsule.dir * -2.0f, from = capsule.center + capsule.dir;
  const float length = squaredLength(axis);
  const float part = length > 0 ? std::clamp(glm::dot(point - from, axis) / length, 0.0f, 1.0f) : 0;
  return squaredLength(point - (from + axis * part));
}

// The agent's own shape, without the space that is kept free around it. Empty inside buildings and after its trip.
std::optional<TrafficCapsule> bodyAt(const TrafficCapsuleChain& chain, float age, float widthShare) {
  const float exactSample = age / TrafficCapsuleChain::kSampleSeconds;
  const auto before = static_cast<size_t>(std::max(exactSample, 0.0f));
  if (before + 1 >= chain.data.size() || !chain.data[before].isVisible) return std::nullopt;
  TrafficCapsule body = chain.data[before];
  const TrafficCapsule& next = chain.data[before + 1];
  const float part = exactSample - static_cast<float>(before);
  body.center = glm::mix(body.center, next.center, part);
  body.radius = std::min(body.radius, chain.length / 2) * widthShare;
  const glm::vec2 heading = glm::mix(body.dir, next.dir, part);
  if (squaredLength(heading) > 0) body.dir = glm::normalize(heading) * (chain.length / 2);
  return body;
}

// Cars have lower priorities.
bool isOnFoot(const TrafficCapsuleChain& chain) { return chain.priority == TrafficPriority::HIGH; }

glm::vec2 centreAt(const TrafficCapsuleChain& chain, float age) {
  const float exactSample =
      std::clamp(age / TrafficCapsuleChain::kSampleSeconds, 0.0f, static_cast<float>(chain.data.size() - 1));
  const auto before = static_cast<size_t>(exactSample);
  const size_t next = std::min(before + 1, chain.data.size() - 1);
  return glm::mix(chain.data[before].center, chain.data[next].center, exactSample - static_cast<float>(before));
}

// For how many samples two agents at this distance cannot touch, whatever their routes.
int samplesApart(float distance, const TrafficCapsuleChain& a, const TrafficCapsuleChain& b) {
  constexpr float kRounding = 1e-4f;
  return static_cast<int>(std::min(distance / (a.longestStep + b.longestStep + kRounding), 1e6f));
}

// Whether two agents touch within the next quarter of a second. The samples alone are too far apart to tell. If `a`
// waits, it stays at its place for that time.
bool touchSoon(const TrafficCapsuleChain& a, float ageOfA, const TrafficCapsuleChain& b, float ageOfB,
               bool isWaiting = false) {
  constexpr int kSteps = 5;
  constexpr float stepSeconds = TrafficCapsuleChain::kSampleSeconds;
  const auto first = static_cast<size_t>(ageOfA / stepSeconds), second = static_cast<size_t>(ageOfB / stepSeconds);
  if (first >= a.data.size() || second >= b.data.size()) return false;
  const float reach = reachOf(a.data[first], a.length, b.data[second], b.length);
  if (squaredLength(a.data[first].center - b.data[second].center) > (reach + kMaxMovedTiles) * (reach + kMaxMovedTiles))
    return false;
  const glm::vec2 startOffset = centreAt(a, ageOfA) - centreAt(b, ageOfB),
                  endOffset = centreAt(a, ageOfA + (isWaiting ? 0 : stepSeconds)) - centreAt(b, ageOfB + stepSeconds);
  const float squaredMovement = squaredLength(endOffset - startOffset),
              part = squaredMovement > 0
                         ? std::clamp(-glm::dot(startOffset, endOffset - startOffset) / squaredMovement, 0.0f, 1.0f)
                         : 0;
  if (squaredLength(glm::mix(startOffset, endOffset, part)) > reach * reach) return false;
  // Two people, or two cars, may brush past each other.
  constexpr float kSameKindWidthShare = 0.85f;
  const float widthShare = isOnFoot(a) == isOnFoot(b) ? kSameKindWidthShare : 1;
  for (int i = 0; i < kSteps; ++i) {
    const float later = static_cast<float>(i) * stepSeconds / kSteps;
    const auto one = bodyAt(a, ageOfA + (isWaiting ? 0 : later), widthShare),
               two = bodyAt(b, ageOfB + later, widthShare);
    if (one && two && TrafficCapsule::Collide(*one, *two)) return true;
  }
  return false;
}

// The agents near a trip that has not started yet, to find out whether its agent would touch one of them.
class Surroundings {
 public:
  Surroundings(const TrafficCapsuleChain& trip, const std::vector<TrafficCapsuleChain::Ptr>& agents, double now)
      : trip_(trip) {
    for (const auto& agent : agents) others_.push_back({agent.get(), static_cast<float>(now - agent->startedAt)});
  }

  // True if it would touch another one when it is at this sample of the trip, `delaySamples` late. While it waits, it
  // stays there.
  bool wouldTouch(size_t sample, size_t delaySamples, bool isWaiting) {
    if (isWaiting && sample == 0) return false;  // it has not set out yet
    const int ownSample = static_cast<int>(sample), samplesFromNow = static_cast<int>(sample + delaySamples);
    const float age = static_cast<float>(ownSample) * TrafficCapsuleChain::kSampleSeconds;
    return std::ranges::any_of(others_, [&](Other& other) {
      if (std::abs(ownSample - other.ownSample) <= other.samplesApart &&
          std::abs(samplesFromNow - other.samplesFromNow) <= other.samplesApart)
        return false;
      const float otherAge = other.age + static_cast<float>(samplesFromNow) * TrafficCapsuleChain::kSampleSeconds;
      const auto otherSample = static_cast<size_t>(otherAge / TrafficCapsuleChain::kSampleSeconds);
      if (otherSample >= other.chain->data.size()) return false;
      const TrafficCapsule &here = trip_.data[sample], &there = other.chain->data[otherSample];
      const float reach = reachOf(here, trip_.length, there, other.chain->length) + kMaxMovedTiles,
                  away = glm::distance(here.center, there.center);
      other.ownSample = ownSample;
      other.samplesFromNow = samplesFromNow;
      other.samplesApart = away > reach ? samplesApart(away - reach, trip_, *other.chain) : -1;
      return away <= reach && touchSoon(trip_, age, *other.chain, otherAge, isWaiting);
    });
  }

 private:
  // Once compared, two agents are known to stay apart for some samples before and after.
  struct Other {
    const TrafficCapsuleChain* chain;
    float age;
    int ownSample = 0, samplesFromNow = 0, samplesApart = -1;
  };
  const TrafficCapsuleChain& trip_;
  std::vector<Other> others_;
};

// How a search has reached the samples of a trip, each with all delays that an agent may have collected by then.
class ReachedSamples {
 public:
  enum class By : uint8_t { Nothing, Moving, Waiting };
  static constexpr size_t kLongestDelaySamples = 80;

  explicit ReachedSamples(size_t length) : steps_(length * (kLongestDelaySamples + 1)), length_(length) {}
  By& at(size_t sample, size_t delaySamples) { return steps_[sample * (kLongestDelaySamples + 1) + delaySamples]; }

  // Goes back to the start. Returns for each sample of the trip how many samples the agent has waited there.
  std::vector<size_t> waitsUntil(size_t sample, size_t delaySamples) {
    std::vector<size_t> waits(length_);
    while (sample > 0 || delaySamples > 0) {
      if (at(sample, delaySamples) == By::Waiting) {
        ++waits[sample];
        --delaySamples;
      } else {
        --sample;
      }
    }
    return waits;
  }

 private:
  std::vector<By> steps_;
  size_t length_;
};
}  // namespace

TrafficCapsule::TrafficCapsule(const Trip::Pose& pose, float length, float radius)
    : center(pose.position), dir(glm::normalize(pose.heading) * (length * 0.5f)), radius(radius) {}

bool TrafficCapsule::Collide(const TrafficCapsule& a, const TrafficCapsule& b) {
  const float sine = Cross(a.dir, b.dir);
  if (std::abs(sine) >= kParallelSine) {
    const glm::vec2 offset = b.center - a.center;
    if (std::abs(Cross(offset, b.dir) / sine) <= 1 && std::abs(Cross(offset, a.dir) / sine) <= 1) return true;
  }
  const float nearest = std::min({squaredDistanceTo(a.center + a.dir, b), squaredDistanceTo(a.center - a.dir, b),
                                  squaredDistanceTo(b.center + b.dir, a), squaredDistanceTo(b.center - b.dir, a)});
  return nearest < (a.radius + b.radius) * (a.radius + b.radius);
}

// Compares the samples of two trips in the order of time; `a` has been under way for `ageOfA` seconds, `b` starts now.
// Calls `changed` when the agents begin or cease to overlap, with the number of samples that each has gone from now on,
// until it returns false.
template <class Changed>
static void compareTrips(const TrafficCapsuleChain& a, float ageOfA, const TrafficCapsuleChain& b, Changed changed) {
  const auto firstA = static_cast<size_t>(ageOfA / TrafficCapsuleChain::kSampleSeconds);
  bool wereOverlapping = false;
  for (size_t i = 0, j = 0; firstA + i < a.data.size() && j < b.data.size();) {
    const TrafficCapsule &capsule = a.data[firstA + i], &other = b.data[j];
    const float reach = capsule.radius + other.radius + a.length + b.length;
    const float squaredDistance = squaredLength(capsule.center - other.center);
    const bool isNear = squaredDistance <= reach * reach;
    const bool areOverlapping =
        isNear && capsule.isVisible && other.isVisible && TrafficCapsule::Collide(capsule, other);
    if (std::exchange(wereOverlapping, areOverlapping) != areOverlapping && !changed(i, j, areOverlapping)) return;
    // Advance the sample that is earlier in time, or both to where the agents may be near each other.
    if (const int samples = isNear ? 0 : samplesApart(std::sqrt(squaredDistance) - reach, a, b); samples > 0) {
      i += static_cast<size_t>(samples);
      j += static_cast<size_t>(samples);
    } else {
      ++(i < j ? i : j);
    }
  }
}

bool TrafficCapsuleChain::Collide(const Ptr& a, float ageOfA, const Ptr& b) {
  bool areColliding = false;
  compareTrips(*a, ageOfA, *b, [&](size_t, size_t, bool) {
    areColliding = true;
    return false;
  });
  return areColliding;
}

void TrafficCapsuleChain::ReportCollisions(const Ptr& a, float ageOfA, const Ptr& b) {
  compareTrips(*a, ageOfA, *b, [&](size_t i, size_t j, bool areOverlapping) {
    if (b->priority <= a->priority)
      b->collisionHandler(static_cast<float>(j) * kSampleSeconds, a, areOverlapping);
    else if (a->collisionHandler)
      a->collisionHandler(static_cast<float>(i) * kSampleSeconds, b, areOverlapping);
    return true;
  });
}

void TrafficCapsuleChain::Sample(const ITrafficEntity& entity, float radius) {
  data.clear();
  longestStep = 0;
  const float end = entity.PlannedTrip().Seconds();
  bool isSeen = !entity.IsOutOfSight(0);
  for (float time = 0; time < end; time += kSampleSeconds) {
    const bool wasSeen = std::exchange(isSeen, !entity.IsOutOfSight(time + kSampleSeconds));
    data.emplace_back(entity.PoseAt(time), length, radius).isVisible = wasSeen || isSeen;
    if (data.size() > 1)
      longestStep = std::max(longestStep, glm::distance(data.back().center, data[data.size() - 2].center));
  }
}

void TrafficSystem::Add(TrafficPriority priority, float maxWaitSeconds, EntityPtr entity, float length, float radius) {
  const auto chain = std::make_shared<TrafficCapsuleChain>();
  chain->length = length;
  chain->priority = priority;
  const auto found = std::ranges::find_if(queue_, [&](const QueuedAgent& item) { return item.priority < priority; });
  queue_.insert(found, {priority, 0, maxWaitSeconds, radius, std::move(entity), chain});
}

void TrafficSystem::Reroute(TrafficPriority priority, float maxWaitSeconds, const EntityPtr& entity) {
  const auto started = startedAgents_.find(entity.get());
  if (started == startedAgents_.end()) return;  // it has not started yet, or has left
  const float length = started->second.chain->length, radius = started->second.radius;
  Remove(*entity);
  Add(priority, maxWaitSeconds, entity, length, radius);
}

void TrafficSystem::Remove(const ITrafficEntity& entity) {
  std::erase_if(queue_, [&](const QueuedAgent& item) { return item.entity.get() == &entity; });
  const auto started = startedAgents_.find(&entity);
  if (started == startedAgents_.end()) return;
  const TrafficCapsuleChain::Ptr chain = started->second.chain;
  startedAgents_.erase(started);
  chain->dead = true;
  chain->collisionHandler = nullptr;
  for (const int32_t tileIndex : entity.TileMask()) std::erase(agentsByTile_[static_cast<size_t>(tileIndex)], chain);
}

void TrafficSystem::Reset() {
  queue_.clear();
  for (const auto& [entity, started] : startedAgents_) {
    started.chain->dead = true;
    started.chain->collisionHandler = nullptr;
  }
  startedAgents_.clear();
  for (auto& trips : agentsByTile_) trips.clear();
}

std::vector<TrafficSystem::EntityPtr> TrafficSystem::Waiting() const {
  std::vector<EntityPtr> waiting;
  for (const QueuedAgent& item : queue_) waiting.push_back(item.entity);
  return waiting;
}

bool TrafficSystem::AnyWaiting(const std::function<bool(const ITrafficEntity&)>& test) const {
  return std::ranges::any_of(queue_, [&test](const QueuedAgent& item) { return test(*item.entity); });
}

bool TrafficSystem::overlapsReserved(const QueuedAgent& item) const {
  return std::ranges::any_of(item.entity->TileMask(), [&](int32_t tileIndex) {
    return reservedInUpdate_[static_cast<size_t>(tileIndex)] == updateNumber_;
  });
}

void TrafficSystem::reserveTiles(const QueuedAgent& item) {
  for (const int32_t tileIndex : item.entity->TileMask())
    reservedInUpdate_[static_cast<size_t>(tileIndex)] = updateNumber_;
}

void TrafficSystem::gatherNear(const QueuedAgent& item) {
  nearbyAgents_.clear();
  ++gatherings_;
  for (const int32_t tileIndex : item.entity->TileMask()) {
    for (const auto& chain : agentsByTile_[static_cast<size_t>(tileIndex)]) {
      if (std::exchange(chain->gatheredIn, gatherings_) != gatherings_) nearbyAgents_.push_back(chain);
    }
  }
}

void TrafficSystem::Update(float stepSeconds) {
  now_ += stepSeconds;
  if (queue_.empty()) return;
  reservedInUpdate_.resize(kBoardTiles);
  agentsByTile_.resize(kBoardTiles);
  ++updateNumber_;
  for (size_t i = 0; i < queue_.size();) {
    QueuedAgent& item = queue_[i];
    if ((item.age += stepSeconds) > item.maxWaitSeconds) {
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
  checksThisFrame_ = 0;
  // Agents beyond the limit of checks wait for the next update.
  for (size_t i = 0; i < queue_.size() && checksThisFrame_ < kMaxChecksPerFrame;) {
    if (trySpawn(queue_[i]))
      start(i);
    else
      ++i;
  }
}

// Finds where on its trip an agent has to wait, and how long, so that it touches others as briefly as possible, and
// among these ways the one whose waits cost the least. It compares with all agents near the trip, as somebody may step
// aside from the tiles of their route.
//
// For example, somebody crosses the street at sample 3 of a car's trip, and is there 3 and 4 samples from now. Without
// a wait, the car would touch them, which costs 1000. Two samples of waiting on the street cost 2 * 2, at home only 2 *
// 1: so the car sets out two samples late, and the result is {2, 0, 0, 0, …}. But after `startsWithin` seconds, waiting
// at home costs 2 * 20: then it waits right before the crossing, and the result is {0, 0, 2, 0, …}.
TrafficSystem::Waits TrafficSystem::planWaits(const TrafficCapsuleChain& chain, float startsWithin) {
  constexpr uint32_t kTouchCost = 1000, kLateStartCost = 20, kWaitCost = 2, kIndoorWaitCost = 1;  // of each sample
  const size_t length = chain.data.size();
  if (length == 0) return {};
  Surroundings surroundings(chain, nearbyAgents_, now_);
  size_t clear = 0;
  while (clear + 1 < length && !surroundings.wouldTouch(clear, 0, false)) ++clear;
  if (clear + 1 == length) {
    checksThisFrame_ += static_cast<int>(length);
    return {std::vector<size_t>(length), true};
  }
  // The cheapest way to each place of the trip, for each delay. Of equally cheap ways, the one that has come farthest
  // is continued first, so that an agent waits right before what blocks it. Whether a step touches others is only
  // computed once it would be the cheapest: most trips need few waits.
  ReachedSamples reached(length);
  struct Step {
    uint32_t cost;
    size_t samplesLeft, delaySamples;
    bool isWait = false, isCostKnown = false;
    auto operator<=>(const Step&) const = default;
  };
  std::priority_queue<Step, std::vector<Step>, std::greater<>> openSteps;
  openSteps.push({.cost = 0, .samplesLeft = length - 1, .delaySamples = 0, .isCostKnown = true});
  const auto firstSeen =
      static_cast<size_t>(std::ranges::find_if(chain.data, &TrafficCapsule::isVisible) - chain.data.begin());
  const auto inTime = static_cast<size_t>(startsWithin / TrafficCapsuleChain::kSampleSeconds);
  std::pair<size_t, size_t> farthest;  // place and delay
  bool isFree = false;
  // If the checks run out, the next try starts with the waits found so far.
  for (const int last = checksThisFrame_ + kMaxChecksPerFrame; checksThisFrame_ < last;) {
    Step step = openSteps.top();
    openSteps.pop();
    const size_t sample = length - 1 - step.samplesLeft;
    ReachedSamples::By& reachedBy = reached.at(sample, step.delaySamples);
    if (reachedBy != ReachedSamples::By::Nothing) continue;
    if (!std::exchange(step.isCostKnown, true) && ++checksThisFrame_ &&
        surroundings.wouldTouch(step.isWait ? sample : sample - 1, step.delaySamples - step.isWait, step.isWait)) {
      step.cost += kTouchCost;
      openSteps.push(step);
      continue;
    }
    reachedBy = step.isWait ? ReachedSamples::By::Waiting : ReachedSamples::By::Moving;
    if (sample > farthest.first) farthest = {sample, step.delaySamples};
    if (step.samplesLeft == 0) {
      isFree = step.cost < kTouchCost;
      break;
    }
    openSteps.push({.cost = step.cost, .samplesLeft = step.samplesLeft - 1, .delaySamples = step.delaySamples});
    const uint32_t waitCost = sample <= firstSeen && step.delaySamples >= inTime ? kLateStartCost
                              : sample > 0 && chain.data[sample].isVisible       ? kWaitCost
                                                                                 : kIndoorWaitCost;
    if (step.delaySamples < ReachedSamples::kLongestDelaySamples)
      openSteps.push({.cost = step.cost + waitCost,
                      .samplesLeft = step.samplesLeft,
                      .delaySamples = step.delaySamples + 1,
                      .isWait = true});
  }
  return {reached.waitsUntil(farthest.first, farthest.second), isFree};
}

// An agent that has waited too long for a free street gives way to all who are there already. Even if the street seemed
// free, two may touch between the samples. False if it has to set out later, as it would still touch another agent.
bool TrafficSystem::giveWay(QueuedAgent& item) {
  constexpr int kTries = 6;  // braking changes the trip a little, so look again
  constexpr float kDistanceTiles = 0.2f;
  constexpr float kRetrySeconds = 2;
  for (int i = 0; item.entity->GivesWay() && i < kTries; ++i) {
    TrafficCapsuleChain trip = *item.chain;
    trip.length += kDistanceTiles;
    const float overdue = item.age - item.maxWaitSeconds, latest = item.entity->LongestDelay();
    const auto [waits, isFree] = planWaits(trip, latest);
    if (!isFree && overdue < latest) {
      // Less and less often, as looking takes time.
      item.blockedUntil = std::min(item.age + std::max(kRetrySeconds, overdue), item.maxWaitSeconds + latest);
      return false;
    }
    size_t delaySamples = 0;
    for (size_t sample = 0; sample < waits.size(); ++sample) {
      if (waits[sample] == 0) continue;
      item.entity->AddPause(static_cast<float>(sample + delaySamples) * TrafficCapsuleChain::kSampleSeconds,
                            static_cast<float>(waits[sample]) * TrafficCapsuleChain::kSampleSeconds);
      delaySamples += waits[sample];
    }
    if (delaySamples == 0) break;
    item.chain->Sample(*item.entity, item.radius);
  }
  return true;
}

// Tells the agent when to fade. If two agents only pass closely, neither needs to.
void TrafficSystem::reportMeetings(const QueuedAgent& item) {
  item.chain->collisionHandler = [this, entity = item.entity.get(), own = item.chain.get()](
                                     float time, const TrafficCapsuleChain::Ptr& other, bool isColliding) {
    constexpr float kReappearsWithinSeconds = 5;
    const auto age = [&](const TrafficCapsuleChain& chain) { return static_cast<float>(now_ - chain.startedAt); };
    bool touches = !isColliding;
    for (float later = std::max(time - TrafficCapsuleChain::kSampleSeconds, 0.0f);
         !touches && later < time + kReappearsWithinSeconds; later += TrafficCapsuleChain::kSampleSeconds)
      touches = touchSoon(*own, age(*own) + later, *other, age(*other) + later);
    if (touches) entity->Collide(time, other, isColliding);
  };
}

// True if it can start now. If not, it reserves its tiles against later ones, unless it has waited too long: then it
// must not hold up any others.
bool TrafficSystem::trySpawn(QueuedAgent& item) {
  if (overlapsReserved(item)) {
    reserveTiles(item);
    return false;
  }
  if (item.entity->ShouldDelaySpawn()) return false;
  const bool isOverdue = item.age > item.maxWaitSeconds;
  if (item.age < item.blockedUntil) {
    if (!isOverdue) reserveTiles(item);
    return false;
  }
  if (item.chain->data.empty()) item.chain->Sample(*item.entity, item.radius);
  const auto ageOf = [&](const TrafficCapsuleChain::Ptr& other) { return static_cast<float>(now_ - other->startedAt); };
  const auto meets = [&](const TrafficCapsuleChain::Ptr& other) {
    return TrafficCapsuleChain::Collide(other, ageOf(other), item.chain);
  };
  const auto isBlocked = [&] {
    if (item.blockedBy && !item.blockedBy->dead && meets(item.blockedBy)) return true;
    gatherNear(item);
    const auto found = std::ranges::find_if(nearbyAgents_, meets);
    item.blockedBy = found == nearbyAgents_.end() ? nullptr : *found;
    return found != nearbyAgents_.end();
  };
  if (isOverdue) {
    gatherNear(item);
  } else if (isBlocked()) {
    item.blockedUntil = std::min(item.age + kBlockedRetrySeconds, item.maxWaitSeconds);
    reserveTiles(item);
    return false;
  }
  const size_t before = item.chain->data.size();
  if (!giveWay(item)) return false;
  item.chain->startedAt = now_;
  reportMeetings(item);
  if (!isOverdue && item.chain->data.size() == before) return true;  // the trip is unchanged: still no meetings
  for (const auto& other : nearbyAgents_) TrafficCapsuleChain::ReportCollisions(other, ageOf(other), item.chain);
  return true;
}

void TrafficSystem::start(size_t index) {
  const QueuedAgent item = std::move(queue_[index]);
  queue_.erase(queue_.begin() + static_cast<std::ptrdiff_t>(index));
  startedAgents_[item.entity.get()] = {item.chain, item.radius};
  for (const int32_t tileIndex : item.entity->TileMask()) agentsByTile_[tileIndex].push_back(item.chain);
  item.entity->Spawn();
}

}  // namespace game
