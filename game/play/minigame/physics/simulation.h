// Simulates falling, bouncing and rolling balls. It runs in steps of 1/60 second, split at each contact, so the same
// drop ends in the same pocket on every machine and at every frame rate.
#pragma once

#include <deque>
#include <vector>

#include "game/play/minigame/physics/shapes.h"

namespace game::MinigamePhysics {

class Simulation {
 public:
  static constexpr float timestep = 1.0f / 60;

  // Filled once; pointers to elements stay valid.
  std::deque<Sphere> points;
  std::deque<WorldPlane> worldPlanes;
  std::deque<WorldSphere> worldSpheres;
  std::deque<WorldLineSweptSphere> worldLineSweptSpheres;
  std::deque<TriggerCylinder> triggers;
  glm::vec3 gravity{0};
  float time = 0;  // time not simulated yet

  void Update(float dt);  // call once per frame; a long frame is caught up in the following ones

 private:
  // The shapes a ball can reach before it has moved `kSearchMargin` from here; searched again after that.
  struct NearbyShapes {
    glm::vec3 searchCentre{0};
    bool isValid = false;
    std::vector<WorldSphere*> spheres;
    std::vector<WorldLineSweptSphere*> rails;
  };
  void step();
  bool touchesAnythingAt(float t);
  float timeToContact(float remaining);
  NearbyShapes& shapesNear(size_t body, const glm::vec3& position);
  void collide(Sphere& body, NearbyShapes& nearby, float step);
  void applyImpulse(Sphere& body, float elastic, float friction, const glm::vec3& normal, float step);
  std::vector<NearbyShapes> nearbyShapes_;
};

}  // namespace game::MinigamePhysics
