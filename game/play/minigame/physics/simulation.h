// Balls that fall, bounce and roll. Time runs in steps of 1/60 second, each cut where something is touched, so the same
// throw ends in the same pocket on every machine and at every frame rate.
#pragma once

#include <deque>
#include <vector>

#include "game/play/minigame/physics/shapes.h"

namespace game::MinigamePhysics {

class Simulation {
 public:
  static constexpr float timestep = 1.0f / 60;

  // Filled once; they keep their places.
  std::deque<Sphere> points;
  std::deque<WorldPlane> worldPlanes;
  std::deque<WorldSphere> worldSpheres;
  std::deque<WorldLineSweptSphere> worldLineSweptSpheres;
  std::deque<TriggerCylinder> triggers;
  glm::vec3 gravity{0};
  float time = 0;  // owed to the balls

  void Update(float dt);  // once a frame; a long one is made up for in those that follow

 private:
  // What a ball can reach before it has gone `kMargin` from here; searched anew when it has.
  struct Near {
    glm::vec3 from{0};
    bool known = false;
    std::vector<WorldSphere*> spheres;
    std::vector<WorldLineSweptSphere*> rails;
  };
  void step();
  bool Test(float t);
  float freeTime(float remaining);
  Near& around(size_t body, const glm::vec3& place);
  void Collide(Sphere& body, Near& near, float step);
  void Impulse(Sphere& body, float elastic, float friction, const glm::vec3& normal, float step);
  std::vector<Near> near_;
};

}  // namespace game::MinigamePhysics
