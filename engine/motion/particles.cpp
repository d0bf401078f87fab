/*
 * Simulates particles on the processor, step by step. Each step first ages, moves and removes the
 * existing particles, then emits new ones by time, by distance moved and by bursts, and at last
 * notices when everything has ended. Two flags steer this: playing means that emission goes on,
 * running that steps are still needed, which lasts until the final particle is gone. play, stop,
 * clear and simulate reach the systems below as well, while each system keeps its own clock,
 * random numbers and particles.
 */
#include "engine/motion/particles.h"

#include <algorithm>
#include <cmath>

namespace engine {

ParticleBudget& particleBudget() {
  static ParticleBudget budget;
  return budget;
}

// Never reduced below one.
int ParticleSystem::maxAlive() const {
  if (particleBudget().none) return 0;
  const float share = (budget ? *budget : particleBudget()).count;
  // With a share of 0.25, a maximum of 1000 becomes 250 and a maximum of 2 becomes 1. A maximum of
  // zero stays zero.
  return share == 1 || maximum < 1 ? maximum : std::max(1, static_cast<int>(static_cast<float>(maximum) * share));
}

template <class F>
void ParticleSystem::withChildren(F&& apply) {
  for (ParticleSystem* system : object().all<ParticleSystem>(Search::All)) apply(*system);
}

void ParticleSystem::restart() {
  playedSeconds_ = pendingByTime_ = pendingByDistance_ = 0;
  // Starting from the present place keeps an earlier move of the object from counting as distance
  // to emit along.
  lastPlace_ = transform().position();
  random_ = base::Random(isSeeded_ ? seed_ : base::random().next());
}

void ParticleSystem::play() {
  withChildren([](ParticleSystem& system) {
    // A system that is still playing keeps its clock. One that was stopped starts afresh, but its
    // remaining particles live on beside the new ones.
    if (!system.isPlaying_) system.restart();
    system.isPlaying_ = system.isRunning_ = true;
  });
}

void ParticleSystem::stop() {
  withChildren([](ParticleSystem& system) { system.isPlaying_ = false; });
}

void ParticleSystem::clear() {
  withChildren([](ParticleSystem& system) { system.particles_.clear(); });
}

// Takes effect at the next restart; the random numbers in use go on unchanged.
void ParticleSystem::setSeed(uint64_t seed) {
  seed_ = seed;
  isSeeded_ = true;
}

void ParticleSystem::simulate(float seconds) {
  withChildren([&](ParticleSystem& system) {
    system.particles_.clear();
    system.restart();
    system.isPlaying_ = system.isRunning_ = true;
    constexpr float kStepSeconds = 1.0f / 30;
    // 0.05 seconds become one step of 1/30 and a shorter one for the rest. The lower bound skips a
    // remainder left by rounding, and the cap limits the work to about 18000 steps.
    for (float left = std::min(seconds, 600.0f); left > 1e-5f; left -= kStepSeconds)
      system.step(std::min(left, kStepSeconds));
  });
}

bool ParticleSystem::alive() const {
  for (const ParticleSystem* system : object().all<ParticleSystem>(Search::All)) {
    if (system->isPlaying_ || !system->particles_.empty()) return true;
  }
  return false;
}

void ParticleSystem::onEnabled() {
  startMoving();
  if (playAutomatically && !isPlaying_) {
    restart();
    isPlaying_ = isRunning_ = true;
  }
}

void ParticleSystem::onDisabled() {
  stopMoving();
  particles_.clear();
  // Clearing both flags here ends the system without raising stopped.
  isPlaying_ = isRunning_ = false;
}

void ParticleSystem::move(float seconds) {
  if (isRunning_ && seconds > 0) step(seconds);
}

static float randomIn(base::Random& random, const Range& range) { return random.between(range.least, range.most); }

// A random place within the shape, and the direction in which a particle leaves it.
void ParticleSystem::chooseStart(glm::vec3& place, glm::vec3& direction) {
  place = {0, 0, 0};
  direction = {0, 0, 1};
  // With a radiusSpeed of 0.5, after 3 seconds 1.5 rounds are done, so the point is half way
  // round.
  const float around =
      (radiusSpeed != 0 ? std::fmod(playedSeconds_ * radiusSpeed, 1.0f) : random_.between(0.0f, 1.0f)) *
      glm::two_pi<float>();
  const glm::vec3 side(std::cos(around), std::sin(around), 0);
  if (shape == Shape::Cone) {
    // The square root spreads places evenly over the disc instead of crowding the middle. The same
    // share sets the lean: half way out in a cone of 25 degrees, a particle leaves at 12.5.
    const float share = std::sqrt(random_.between(0.0f, 1.0f)), lean = glm::radians(angle) * share;
    place = side * radius * share * box;
    direction = side * std::sin(lean) + glm::vec3(0, 0, std::cos(lean));
  } else if (shape == Shape::Sphere || shape == Shape::Hemisphere) {
    // An even choice of height spreads directions evenly over a sphere, and the cube root below
    // does the same for places within its volume.
    const float height = random_.between(-1.0f, 1.0f), width = std::sqrt(std::max(0.0f, 1 - height * height));
    direction = {std::cos(around) * width, height, std::sin(around) * width};
    if (shape == Shape::Hemisphere) direction.z = std::abs(direction.z);
    place = direction * radius * std::cbrt(random_.between(0.0f, 1.0f)) * box;
  } else if (shape == Shape::Circle) {
    direction = side;
    place = side * radius * std::sqrt(random_.between(0.0f, 1.0f)) * box;
  } else if (shape == Shape::Donut) {
    constexpr float kRingThickness = 0.2f;  // as a share of the radius
    const float tilt = random_.between(0.0f, glm::two_pi<float>());
    direction = side * std::cos(tilt) + glm::vec3(0, 0, std::sin(tilt));
    place = (side + direction * kRingThickness) * radius * box;
  } else if (shape == Shape::Edge) {
    direction = {0, 1, 0};
    place.x = random_.between(-0.5f, 0.5f) * box.x;
  } else if (shape == Shape::Box) {
    for (int axis = 0; axis < 3; ++axis) place[axis] = random_.between(-0.5f, 0.5f) * box[axis];
  }
  // Turning comes last, so box stretches the shape along its own axes. Point and Box keep the
  // direction set at the top.
  const glm::quat turning = fromEuler(turned);
  place = turning * place;
  direction = turning * direction;
}

void ParticleSystem::emitOne(const glm::vec3& origin) {
  if (count() >= maxAlive()) return;
  Particle particle;
  // The lower bound keeps share() from dividing by zero. The order of the random draws from here
  // on matters: changing it changes the picture that a seed gives.
  particle.life = std::max(randomIn(random_, life), 1e-3f);
  particle.size = randomIn(random_, size);
  particle.turn = randomIn(random_, turn);
  particle.spin = randomIn(random_, spin);
  particle.color = startColor;
  glm::vec3 place, direction;
  chooseStart(place, direction);
  const float pace = randomIn(random_, speed);
  if (inWorld) {
    // Particles in the world are placed once and do not follow the object later. The others stay
    // relative to the system and need no origin.
    particle.position = origin + transform().vectorToWorld(place);
    particle.velocity = transform().rotation() * direction * pace;
  } else {
    particle.position = place;
    particle.velocity = direction * pace;
  }
  particles_.push_back(particle);
}

void ParticleSystem::emit(int number, const glm::vec3& from, const glm::vec3& to) {
  for (int i = 0; i < number && count() < maxAlive(); ++i) {
    // Spreads births evenly along the path, so a fast object leaves a trail without clumps: 4
    // particles are born at 0.125, 0.375, 0.625 and 0.875 of the way.
    emitOne(from + (to - from) * ((static_cast<float>(i) + 0.5f) / static_cast<float>(number)));
  }
}

// Takes the whole part of the pending particles; an infinite or invalid rate gives none.
static int takeWhole(float& pending) {
  if (!std::isfinite(pending)) pending = 0;
  // 2.7 pending gives 2 and leaves 0.7 for later steps, so low rates are not lost. The upper limit
  // keeps the conversion to int in range.
  const float whole = std::floor(std::clamp(pending, 0.0f, 1e6f));
  pending -= whole;
  return static_cast<int>(whole);
}

void ParticleSystem::step(float seconds) {
  for (Particle& particle : particles_) {
    particle.age += seconds;
    particle.velocity += pull * seconds;
    // Bounded at zero, as strong drag in a long step would otherwise reverse the motion: drag 4
    // over 0.5 seconds gives a factor of -1.
    particle.velocity *= std::max(0.0f, 1 - drag * seconds);
    particle.position += particle.velocity * seconds;
    particle.turn += particle.spin * seconds;
  }
  std::erase_if(particles_, [](const Particle& particle) { return particle.age >= particle.life; });

  // Updated even while nothing is emitted, so that distance moved in the meantime is not made up
  // for later.
  const glm::vec3 position = transform().position(), before = std::exchange(lastPlace_, position);
  if (isPlaying_) {
    const float from = playedSeconds_ - startDelay;
    playedSeconds_ += seconds;
    const float to = playedSeconds_ - startDelay;
    if (emits && to > 0) {
      const ParticleBudget& allowed = budget ? *budget : particleBudget();
      // Only time after the delay counts: with a delay of 1, a step from 0.9 to 1.1 emits for 0.1
      // seconds.
      pendingByTime_ += rate * rateFactor * allowed.emission * (to - std::max(from, 0.0f));
      pendingByDistance_ += ratePerUnit * ratePerUnitFactor * allowed.emission * glm::length(position - before);
      emit(takeWhole(pendingByTime_) + takeWhole(pendingByDistance_), before, position);
      // With a duration of 5, a step that ends at 5.02 gives 0.02. Bursts before that are born
      // now, because the next step begins at 0.02 and would miss them.
      const float round = loop && to >= duration ? to - duration : -1;  // time within the next loop, or -1
      for (const Burst& burst : bursts) {
        // Weak devices still show up to three.
        const int born =
            std::max(std::min(burst.count, 3), static_cast<int>(static_cast<float>(burst.count) * allowed.count));
        if (burst.time < to && (burst.time >= from || from <= 0)) emit(born, position, position);
        if (burst.time < round) emit(born, position, position);
      }
    }
    if (to >= duration) {
      // Subtracting the duration instead of setting zero keeps the overshoot, so loops do not
      // drift. The start delay is not repeated.
      playedSeconds_ -= loop ? duration : 0;
      isPlaying_ = loop;
    }
  }
  // The flag is cleared before the event is raised, so it is raised once per run and a listener
  // may call play again.
  if (!isPlaying_ && particles_.empty() && std::exchange(isRunning_, false)) stopped_.raise();
}

// Opacity is multiplied like the other parts: 0.5 at the start and 0.5 from the gradient give
// 0.25.
Color ParticleSystem::colorOf(const Particle& particle) const {
  if (colorOverLife.empty()) return particle.color;
  const Color tint = colorOverLife.at(particle.share());
  const Color& own = particle.color;
  return {own.r * tint.r, own.g * tint.g, own.b * tint.b, own.a * tint.a};
}

float ParticleSystem::sizeOf(const Particle& particle) const {
  return particle.size * (sizeOverLife.empty() ? 1 : sizeOverLife.at(particle.share()));
}

}  // namespace engine

CITY_TABLE_OF(engine, ParticleSystem::Burst, field<&T::time>("time"), field<&T::count>("count"));
CITY_TABLE_OF(engine, ParticleSystem, field<&T::duration>("duration"), field<&T::loop>("loop"),
              field<&T::playAutomatically>("playAutomatically"), field<&T::inWorld>("inWorld"),
              field<&T::startDelay>("startDelay"), field<&T::rate>("rate"), field<&T::ratePerUnit>("ratePerUnit"),
              field<&T::rateFactor>("rateFactor"), field<&T::ratePerUnitFactor>("ratePerUnitFactor"),
              field<&T::bursts>("bursts"), field<&T::maximum>("maximum"), field<&T::emits>("emits"),
              field<&T::life>("life"), field<&T::speed>("speed"), field<&T::size>("size"), field<&T::turn>("turn"),
              field<&T::spin>("spin"), field<&T::startColor>("startColor"), field<&T::colorOverLife>("colorOverLife"),
              field<&T::sizeOverLife>("sizeOverLife"), field<&T::pull>("pull"), field<&T::drag>("drag"),
              field<&T::shape>("shape"), field<&T::radius>("radius"), field<&T::angle>("angle"),
              field<&T::radiusSpeed>("radiusSpeed"), field<&T::box>("box"), field<&T::turned>("turned"));
