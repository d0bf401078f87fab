// Many small things that appear, fly and fade: smoke, stars, coins. Numbers only; renderers read `particles`.
#pragma once

#include <glm/vec3.hpp>
#include <optional>
#include <span>

#include "base/data/event.h"
#include "base/data/field_table.h"
#include "base/data/random.h"
#include "engine/motion/curve.h"
#include "engine/motion/gradient.h"
#include "engine/motion/moving.h"
#include "engine/scene/object.h"

namespace engine {

// A value chosen at random for each particle.
struct Range {
  float least = 0, most = 0;
  Range() = default;
  Range(float both) : least(both), most(both) {}
  Range(float least, float most) : least(least), most(most) {}
  friend bool operator==(const Range&, const Range&) = default;
};

// How weak devices save on particles: the share that is emitted, and the share of the maximum alive at once.
struct ParticleBudget {
  float emission = 1, count = 1;
  bool none = false;  // emits nothing, even for systems with their own budget
};
ParticleBudget& particleBudget();  // for every system without its own

struct Particle {
  glm::vec3 position{0}, velocity{0};  // in the space of the system, or in the world
  float age = 0, life = 1;
  float size = 1, turn = 0, spin = 0;  // degrees
  Color color;
  float share() const { return age / life; }
};

class ParticleSystem : public Component, public Moving {
 public:
  enum class Shape : uint8_t { Point, Cone, Sphere, Box, Hemisphere, Circle, Donut, Edge };  // Edge: a line, box.x long
  struct Burst {
    float time = 0;
    int count = 10;
  };

  // Authored, and changed at will while it runs.
  float duration = 5;  // of one round of emission
  bool loop = true, playAutomatically = true, inWorld = false;
  float startDelay = 0;
  float rate = 10, ratePerUnit = 0;             // particles per second, and per unit moved
  float rateFactor = 1, ratePerUnitFactor = 1;  // lowered to save work on weak devices
  std::vector<Burst> bursts;
  int maximum = 1000;
  bool emits = true;
  std::optional<ParticleBudget> budget;
  Range life = 1, speed = 1, size = 1, turn, spin;
  Color startColor;
  Gradient colorOverLife;  // multiplied with startColor
  Curve sizeOverLife;      // a factor for the size; without keys: constant
  glm::vec3 pull{0};       // acceleration
  float drag = 0;          // share of the speed lost each second
  Shape shape = Shape::Cone;
  float radius = 0.1f, angle = 25;  // of the cone, degrees
  float radiusSpeed = 0;            // how fast the emission point circles, in rounds per second; 0: random points
  glm::vec3 box{1}, turned{0};      // turned: of the shape, degrees

  // These also apply to the systems below this object.
  void play();
  void stop();  // stops emitting; existing particles live on
  void clear();
  void simulate(float seconds);  // from the start, at once, in small steps
  bool alive() const;
  void setSeed(uint64_t seed);  // the same seed gives the same picture

  bool playing() const { return isPlaying_; }
  int count() const { return static_cast<int>(particles_.size()); }
  std::span<const Particle> particles() const { return particles_; }
  Color colorOf(const Particle& particle) const;
  float sizeOf(const Particle& particle) const;
  base::Event<>& stopped() { return stopped_; }  // the last one has gone after `stop`, or the end of the duration

  void onEnabled() override;
  void onDisabled() override;
  void move(float seconds) override;

 private:
  template <class F>
  void withChildren(F&& apply);
  void step(float seconds);
  void emit(int count, const glm::vec3& from, const glm::vec3& to);
  int maxAlive() const;
  void emitOne(const glm::vec3& origin);
  void chooseStart(glm::vec3& place, glm::vec3& direction);
  void restart();

  std::vector<Particle> particles_;
  base::Random random_{0};
  uint64_t seed_ = 0;
  bool isSeeded_ = false, isPlaying_ = false, isRunning_ = false;  // running: until `stopped` is raised
  float playedSeconds_ = 0;
  float pendingByTime_ = 0, pendingByDistance_ = 0;  // particles still to emit, also fractions
  glm::vec3 lastPlace_{0};
  base::Event<> stopped_;
};

}  // namespace engine

template <>
struct base::Names<engine::ParticleSystem::Shape> {
  using E = engine::ParticleSystem::Shape;
  static constexpr EnumName list[] = {
      {"Point", E::Point},           {"Cone", E::Cone},     {"Sphere", E::Sphere}, {"Box", E::Box},
      {"Hemisphere", E::Hemisphere}, {"Circle", E::Circle}, {"Donut", E::Donut},   {"Edge", E::Edge}};
};
CITY_FIELDS_OF(engine, ParticleSystem::Burst);
CITY_FIELDS_OF(engine, ParticleSystem);
