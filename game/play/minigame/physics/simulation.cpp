/*
 * Advances all balls in fixed time steps, each split into parts that end close to the next
 * contact. For each part, a halving search picks the length, gravity is added to the velocities,
 * contacts are turned into force and torque, and integration turns those into motion and clears
 * them. A bounce therefore changes no speed until Integrate runs, and several contacts in one part
 * add up. Planes are tested every time, while pegs and rails come from a list kept per ball.
 */
#include "game/play/minigame/physics/simulation.h"

#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <glm/gtc/constants.hpp>
#include <optional>

namespace game::MinigamePhysics {

namespace {

constexpr float kShortestStepSeconds = 0.00001f;
constexpr float kSearchMargin = 20;  // how far a ball may move before its surroundings are searched again

// Gives zero for a vector too short to have a direction, so a ball without spin or sliding causes
// no division by zero.
glm::vec3 unitVector(const glm::vec3& a) {
  const float length = glm::length(a);
  return length > 0.00001f ? a / length : glm::vec3(0);
}

// A ball that already moves away is no contact, so one that still overlaps after its bounce is not
// bounced again.
bool findContact(const WorldPlane& plane, const glm::vec3& p, const Sphere& body) {
  return glm::dot(p, plane.normal) - plane.w - body.radius < 0 && glm::dot(body.velocity, plane.normal) <= 0;
}

// From the centre of the touched shape to the ball; empty if they do not touch.
std::optional<glm::vec3> findContact(const glm::vec3& centre, float radius, const glm::vec3& p, const Sphere& body) {
  const glm::vec3 d = p - centre;
  const float square = glm::dot(d, d), reach = radius + body.radius;
  // Coinciding centres give no direction to bounce in, so they count as no contact.
  if (square > reach * reach || square < 0.0000001f || glm::dot(body.velocity, d) > 0) return std::nullopt;
  return d;
}

glm::vec3 nearestOn(const WorldLineSweptSphere& rail, const glm::vec3& p) {
  const glm::vec3 along = rail.b - rail.a;
  const float square = glm::dot(along, along);
  // The clamp keeps the point between the two ends, which makes them round; a rail without length
  // acts as a sphere at `a`.
  const float share = square > 0 ? glm::clamp(glm::dot(p - rail.a, along) / square, 0.0f, 1.0f) : 0;
  return rail.a + along * share;
}

std::optional<glm::vec3> findContact(const WorldSphere& peg, const glm::vec3& p, const Sphere& body) {
  return findContact(peg.position, peg.radius, p, body);
}
std::optional<glm::vec3> findContact(const WorldLineSweptSphere& rail, const glm::vec3& p, const Sphere& body) {
  return findContact(nearestOn(rail, p), rail.radius, p, body);
}

bool overlaps(const TriggerCylinder& pocket, const Sphere& body) {
  const glm::vec3 from = body.position - pocket.a, along = pocket.b - pocket.a;
  const float reach = body.radius * body.radius;
  if (glm::dot(from, from) <= reach) return true;
  const float square = glm::dot(along, along);
  const float share = square > 0 ? glm::dot(from, along) / square : 0;
  glm::vec3 aside = body.position - (pocket.a + along * share);
  const float length = glm::length(aside);
  // Shortened to the pocket's radius, this leads to the cylinder's nearest point. With a pocket of
  // radius 2 and a ball of radius 1 whose centre is 2.5 beside the axis, 0.5 remains, so they
  // overlap.
  if (length > pocket.radius) aside = aside * pocket.radius / length;
  const glm::vec3 away = body.position - (pocket.a + along * glm::clamp(share, 0.0f, 1.0f) + aside);
  return glm::dot(away, away) <= reach;
}

void callHandlers(CollisionShape& body, CollisionShape& shape, const glm::vec3& direction) {
  if (body.OnCollide) body.OnCollide(shape, -direction);
  if (shape.OnCollide) shape.OnCollide(body, direction);
}

}  // namespace

// The remainder is carried over and may be negative: with frames of 1/120 second, the first runs a
// step and leaves -1/120, the second reaches 0 and runs none.
void Simulation::Update(float dt) {
  time += dt;
  nearbyShapes_.resize(points.size());
  while (time >= dt) step();
}

void Simulation::step() {
  for (float elapsed = 0; elapsed < timestep;) {
    const float part = timeToContact(timestep - elapsed);
    for (Sphere& body : points) body.velocity += gravity * part;
    for (size_t i = 0; i < points.size(); ++i) collide(points[i], shapesNear(i, points[i].position), part);
    for (Sphere& body : points) body.Integrate(part);
    elapsed += part;
    time -= part;
  }
}

// The time until the first contact, found by halving; never 0.
float Simulation::timeToContact(float remaining) {
  float part = remaining;
  // Keeps the shortest tried time that still touches, so that the following part can find the
  // contact. If 1/60 and 1/120 touch but 1/240 does not, the result is 1/120.
  for (float t = remaining; touchesAnythingAt(t); t /= 2) {
    part = t;
    if (t <= kShortestStepSeconds) break;
  }
  return part;
}

// Pegs and rails must stay where they are: one that moves is not noticed until the ball itself has
// left the margin around the last search centre.
Simulation::NearbyShapes& Simulation::shapesNear(size_t body, const glm::vec3& position) {
  NearbyShapes& nearby = nearbyShapes_[body];
  const glm::vec3 offset = position - nearby.searchCentre;
  if (nearby.isValid && glm::dot(offset, offset) < kSearchMargin * kSearchMargin) return nearby;
  nearby.isValid = true;
  nearby.searchCentre = position;
  nearby.spheres.clear();
  nearby.rails.clear();
  // Reaches slightly beyond the margin, so a shape at its edge is not missed before the next
  // search.
  const float reach = points[body].radius + kSearchMargin * 1.01f;
  const auto close = [&](const glm::vec3& to, float radius) {
    const glm::vec3 d = position - to;
    return glm::dot(d, d) <= (reach + radius) * (reach + radius);
  };
  for (WorldSphere& peg : worldSpheres) {
    if (close(peg.position, peg.radius)) nearby.spheres.push_back(&peg);
  }
  for (WorldLineSweptSphere& rail : worldLineSweptSpheres) {
    if (close(nearestOn(rail, position), rail.radius)) nearby.rails.push_back(&rail);
  }
  return nearby;
}

bool Simulation::touchesAnythingAt(float t) {
  for (size_t i = 0; i < points.size(); ++i) {
    const Sphere& body = points[i];
    const glm::vec3 p = body.Sample(t);
    for (const WorldPlane& plane : worldPlanes) {
      if (findContact(plane, p, body)) return true;
    }
    const NearbyShapes& nearby = shapesNear(i, p);
    for (const WorldSphere* peg : nearby.spheres) {
      if (findContact(*peg, p, body)) return true;
    }
    for (const WorldLineSweptSphere* rail : nearby.rails) {
      if (findContact(*rail, p, body)) return true;
    }
  }
  return false;
}

void Simulation::collide(Sphere& body, NearbyShapes& nearby, float step) {
  for (WorldPlane& plane : worldPlanes) {
    if (!findContact(plane, body.position, body)) continue;
    callHandlers(body, plane, plane.normal);
    applyImpulse(body, plane.elastic, plane.friction, plane.normal, step);
  }
  const auto bounce = [&](auto& shape) {
    const auto offset = findContact(shape, body.position, body);
    if (!offset) return;
    // Handlers run before the shape's bounce and friction are read, and get the offset at its full
    // length; only the impulse needs a unit vector.
    callHandlers(body, shape, *offset);
    applyImpulse(body, shape.elastic, shape.friction, unitVector(*offset), step);
  };
  for (WorldSphere* peg : nearby.spheres) bounce(*peg);
  for (WorldLineSweptSphere* rail : nearby.rails) bounce(*rail);
  for (TriggerCylinder& pocket : triggers) {
    if (!overlaps(pocket, body)) continue;
    if (body.OnTrigger) body.OnTrigger(pocket);
    if (pocket.OnTrigger) pocket.OnTrigger(body);
  }
}

// Adds forces that the next integration turns into speed: the bounce, and friction, which can at most stop the sliding.
void Simulation::applyImpulse(Sphere& body, float elastic, float friction, const glm::vec3& normal, float step) {
  const float bounce = (body.elastic + elastic) * 0.5f, grip = (body.friction + friction) * 0.5f;
  const glm::vec3 into = glm::dot(body.velocity, -normal) * -normal, along = body.velocity - into;
  // A ball of mass 1 that hits at speed 10 with a mean bounce of 0.5 gets a push of 15: 10 to stop
  // it and 5 to send it back.
  const float push = (1 + bounce) * glm::length(into) * body.mass;
  const glm::vec3 spin = unitVector(glm::cross(body.avel, normal)) * glm::length(body.avel) * body.radius;
  const glm::vec3 sliding = along - spin;
  // With a grip of 0.2, that push allows a friction of 3, but a ball of mass 1 sliding at 2 loses
  // only 2.
  const float rub = glm::min(grip * push, glm::length(sliding) * body.mass);
  const glm::vec3 change = (push / body.mass) * normal + (-rub / body.mass) * unitVector(sliding);
  body.torque += ((rub / body.I) * unitVector(glm::cross(sliding, into)) * body.radius * body.I) / step;
  // Integrate multiplies by the same step, so the change of speed does not depend on how short the
  // part is.
  body.force += (change * body.mass) / step;
}

void Sphere::Integrate(float step) {
  previous = position;
  // Must match Sample, with which the contact search predicts this movement.
  position = position + previousVelocity * step + ((0.5f * force) / mass) * step * step;
  previousVelocity = velocity + (force / mass) * step;
  // Damping and the speed limit affect only `velocity`; the speed that moves the ball takes them
  // up at the next integration.
  velocity = previousVelocity * velocityDamp;
  force = glm::vec3(0);
  const float speed = glm::length(velocity);
  if (maxSpeed > 0 && speed > maxSpeed) velocity = (velocity / speed) * maxSpeed;
  avel += (torque / I) * step;
  torque = glm::vec3(0);
  avel *= avelDamp;
  const float turn = glm::length(avel);
  if (maxAvel > 0 && turn > maxAvel) avel = (avel / turn) * maxAvel;
  // An angular velocity of 6 turns the ball by 3 degrees in a part of 1/120 second.
  if (turn > 0.0001f)
    rotation = glm::normalize(rotation * glm::angleAxis(glm::radians(turn * step * 60), unitVector(avel)));
}

}  // namespace game::MinigamePhysics
