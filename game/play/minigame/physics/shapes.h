// The shapes of the minigame's physics: moving balls, and what they hit. Directions and units are those of the board.
#pragma once

#include <functional>
#include <glm/gtc/quaternion.hpp>
#include <glm/vec3.hpp>
#include <string>

namespace game::MinigamePhysics {

struct CollisionShape;
using CollideDelegate = std::function<void(CollisionShape& other, const glm::vec3& direction)>;
using TriggerDelegate = std::function<void(CollisionShape& other)>;

struct CollisionShape {
  std::string id;  // its id in the game; may be empty
  // Called before the bounce is calculated, so the handler may still change it. The direction points from `other` to
  // this.
  CollideDelegate OnCollide;
  TriggerDelegate OnTrigger;  // in each step in which they overlap
};

struct Sphere : CollisionShape {
  float radius = 1, mass = 1;
  float elastic = 0, friction = 0;  // averaged with those of the other shape
  float I = 1;                      // moment of inertia

  glm::vec3 previous{0}, position{0};
  glm::quat rotation{1, 0, 0, 0};
  glm::vec3 previousVelocity{0};  // moves it in the next step
  glm::vec3 velocity{0};
  glm::vec3 avel{0};  // angular velocity: the axis; its length is in degrees per 1/60 second
  glm::vec3 force{0}, torque{0};

  float maxSpeed = 0, maxAvel = 0;  // 0: no limit
  glm::vec3 velocityDamp{1};
  float avelDamp = 1;

  void Integrate(float step);
  glm::vec3 Sample(float t) const { return position + previousVelocity * t + (0.5f * force / mass) * t * t; }
};

// An infinite wall; balls stay on the side to which the normal points.
struct WorldPlane : CollisionShape {
  glm::vec3 normal{0, 1, 0};
  float w = 0;  // distance from the origin along the normal
  float elastic = 0, friction = 0;
};

struct WorldSphere : CollisionShape {
  float radius = 1, elastic = 0, friction = 0;
  glm::vec3 position{0};
};

// A rail with round ends.
struct WorldLineSweptSphere : CollisionShape {
  glm::vec3 a{0}, b{0};
  float radius = 1, elastic = 0, friction = 0;
};

// Balls pass through it.
struct TriggerCylinder : CollisionShape {
  glm::vec3 a{0}, b{0};
  float radius = 1;
};

}  // namespace game::MinigamePhysics
