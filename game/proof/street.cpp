/*
 * Brings a street to life. At the start the road pieces are entered in a map by tile, and then
 * cars and people are gathered, since both ask that map where they stand. Each frame a car works
 * out its free room from the cars ahead and the lights, turns that into a speed and moves on,
 * while people walk along the pavement. Smoke is placed once over some roofs, and the camera
 * follows its target after the other updates.
 */
#include "game/proof/street.h"

#include <algorithm>
#include <cmath>

#include "engine/draw/light.h"
#include "engine/scene/app.h"

namespace game::proof {

using engine::SceneObject;

// ---- roads --------------------------------------------------------------------------------------------------------

std::pair<int, int> RoadMap::tile(const glm::vec3& place) {
  // Tiles are centred on whole numbers: x from 2.5 up to 3.5 belongs to tile 3. Height is ignored.
  return {static_cast<int>(std::lround(place.x)), static_cast<int>(std::lround(place.z))};
}

void RoadMap::add(const glm::vec3& place, bool crossing) {
  roads_.insert(tile(place));
  if (crossing) crossings_.insert(tile(place));
}

// Steps back one tile at a time while there is road behind. With road on x 0 to 5 and ahead (1, 0,
// 0), a place at 5 leads to 0. A zero direction on a road would never end.
glm::vec3 RoadMap::beginning(glm::vec3 place, const glm::vec3& ahead) const {
  while (road(place - ahead)) place -= ahead;
  return place;
}

// ---- cars ---------------------------------------------------------------------------------------------------------

static glm::vec3 straight(const glm::vec3& direction) {
  // Snaps to the stronger axis, so (0.9, 0, -0.3) becomes (1, 0, 0); later code relies on
  // directions of length 1 along x or z.
  return std::abs(direction.x) > std::abs(direction.z) ? glm::vec3(std::copysign(1.0f, direction.x), 0, 0)
                                                       : glm::vec3(0, 0, std::copysign(1.0f, direction.z));
}

void StreetLife::onStarted() {
  if (SceneObject* ground = object().find("Ground")) {
    for (const SceneObject* piece : ground->children()) {
      // Local positions are compared across groups, so "Ground", "Cars" and "People" must share
      // one origin and scale.
      if (piece->name().starts_with("road_"))
        map_.add(piece->transform().localPosition(), piece->name() == "road_x" || piece->name() == "road_t");
    }
  }
  if (SceneObject* group = object().find("Cars")) gatherCars(*group);
  if (SceneObject* group = object().find("People")) gatherPeople(*group);
  if (SceneObject* balloon = object().find("balloon")) {
    balloon_ = balloon;
    balloonHeight_ = balloon->transform().localPosition().y;
  }
  setTraffic(traffic_);
}

void StreetLife::gatherCars(SceneObject& group) {
  // The children are copied to a list of their own because the loop adds new cars to the same
  // group.
  const std::vector<SceneObject*> given(group.children().begin(), group.children().end());
  if (given.empty() || map_.empty()) return;
  // Those that were parked by hand first, then more of them in gaps further along.
  for (int i = 0; static_cast<int>(cars_.size()) < cars && i < cars * 4; ++i) {
    const size_t which = static_cast<size_t>(i) % given.size();
    // Round 0 takes the given cars where they stand; each later round tries 2 tiles further ahead.
    // With 5 given cars, attempt 12 copies car 2 and puts it 4 tiles on. The limit of four
    // attempts per wanted car ends the loop on a short street.
    const int round = i / static_cast<int>(given.size());
    SceneObject* car = given[which];
    const glm::vec3 ahead = straight(car->transform().forward());
    glm::vec3 at = car->transform().localPosition() + ahead * (static_cast<float>(round) * 2.0f);
    if (!map_.road(at)) continue;
    if (round > 0) {
      const bool free = std::none_of(cars_.begin(), cars_.end(), [&](const Car& other) {
        return glm::distance(other.object->transform().localPosition(), at) < 0.8f;
      });
      if (!free) continue;
      car = &engine::copy(*car, &group);
      car->transform().setLocalPosition(at);
    }
    cars_.push_back({car, ahead, speed});
  }
}

void StreetLife::setTraffic(float share) {
  traffic_ = std::clamp(share, 0.0f, 1.0f);
  // With 40 cars a share of 0.8 shows the first 32. The given cars come first in the list, so they
  // are the last to vanish.
  const auto shown = static_cast<size_t>(std::lround(traffic_ * static_cast<float>(cars_.size())));
  for (size_t i = 0; i < cars_.size(); ++i) cars_[i].object->setActive(i < shown);
}

// Counts the cars that are shown, including those waiting at a light.
int StreetLife::moving() const {
  return static_cast<int>(
      std::count_if(cars_.begin(), cars_.end(), [](const Car& car) { return car.object->activeSelf(); }));
}

float StreetLife::roomAhead(const Car& car) const {
  const glm::vec3 at = car.object->transform().localPosition();
  float room = 9;
  for (const Car& other : cars_) {
    if (&other == &car || !other.object->activeSelf()) continue;
    const glm::vec3 away = other.object->transform().localPosition() - at;
    // Splits the way to the other car into a part along the lane and a part across it; only cars
    // in front and less than 0.14 to the side count. One that is 1.5 ahead leaves 0.82 of room,
    // and a closer one than 0.68 makes the room negative.
    const float along = glm::dot(away, car.ahead), aside = glm::length(away - car.ahead * along);
    if (along > 0 && aside < 0.14f) room = std::min(room, along - 0.68f);
  }
  return room;
}

bool StreetLife::mayCross(const Car& car) const {
  // With 5 seconds per direction the cycle lasts 10: cars along x may enter from 0 to 3.8, those
  // along z from 5 to 8.8.
  const double turn = std::fmod(time_, lightSeconds * 2.0);
  const bool along = std::abs(car.ahead.x) > 0.5f;
  // A moment of red for everybody lets those inside get out.
  return along ? turn < lightSeconds - 1.2 : turn >= lightSeconds && turn < lightSeconds * 2 - 1.2;
}

void StreetLife::onUpdate() {
  const auto seconds = static_cast<float>(engine::frameTime().delta);
  time_ += seconds;
  if (balloon_) {
    glm::vec3 at = balloon_->transform().localPosition();
    // Swings 0.1 up and down every 4 seconds, measured from the stored height so that the balloon
    // does not drift.
    at.y = balloonHeight_ + 0.1f * static_cast<float>(std::sin(time_ * M_PI / 2));
    balloon_->transform().setLocalPosition(at);
  }
  for (Car& car : cars_) {
    if (!car.object || !car.object->activeSelf()) continue;
    engine::Transform& place = car.object->transform();
    glm::vec3 at = place.localPosition();
    float room = roomAhead(car);
    // The line where cars wait lies half a tile before the crossing.
    const glm::vec3 next = at + car.ahead * 0.75f;
    // A car already on a crossing is not stopped by the light, so it clears the tiles for the
    // other direction.
    if (map_.crossing(next) && !map_.crossing(at) && !mayCross(car)) {
      // Measured along the direction of travel: a car at x 2.1 heading for a crossing on tile 3
      // may go up to 2.28, so its room is 0.18.
      const float tileEnd = std::round(glm::dot(at, car.ahead)) + 0.28f;
      room = std::min(room, tileEnd - glm::dot(at, car.ahead));
    }
    // Below about 0.41 of room the wished speed of 0.9 starts to fall, which gives a soft stop.
    // Braking is quicker than gathering speed, at 3 against 0.9 a second.
    const float wished = std::clamp(room * 2.2f, 0.0f, speed);
    car.speed += std::clamp(wished - car.speed, -3.0f * seconds, 0.9f * seconds);
    // The braking limit alone would let the car roll on past its place.
    if (room <= 0.02f) car.speed = 0;
    at += car.ahead * (car.speed * seconds);
    if (!map_.road(at)) {
      const float lane = std::abs(car.ahead.x) > 0.5f ? at.z : at.x;
      at = map_.beginning(at - car.ahead * 0.6f, car.ahead) - car.ahead * 0.45f;
      (std::abs(car.ahead.x) > 0.5f ? at.z : at.x) = lane;
    }
    place.setLocalPosition(at);
  }
  for (Person& person : people_) {
    if (!person.object) continue;
    engine::Transform& place = person.object->transform();
    glm::vec3 at = place.localPosition();
    person.step += seconds * 4;
    at += person.ahead * (0.16f * seconds);
    // Those who stand have a zero direction, which must not reach lookRotation.
    if (person.ahead != glm::vec3(0) && !map_.road(at)) {
      person.ahead = -person.ahead;
      place.setLocalRotation(engine::lookRotation(person.ahead));
    }
    // Two small hops a second while walking, none while standing.
    at.y = person.height + 0.03f * std::abs(std::sin(person.step * static_cast<float>(M_PI) / 2)) *
                               (person.ahead == glm::vec3(0) ? 0.0f : 1.0f);
    place.setLocalPosition(at);
  }
}

void StreetLife::gatherPeople(SceneObject& group) {
  for (SceneObject* person : group.children()) {
    const glm::vec3 at = person->transform().localPosition();
    // The different starting steps keep people from bobbing in time with each other.
    Person one{person, glm::vec3(0), at.y, static_cast<float>(people_.size()) * 0.37f};
    if (map_.road(at) && people_.size() % 3 != 0) {  // every third one stands and looks
      // Along the pavement on which it stands.
      const glm::vec3 off = at - glm::round(at);
      one.ahead = std::abs(off.x) > std::abs(off.z) ? glm::vec3(0, 0, 1) : glm::vec3(1, 0, 0);
      if (people_.size() % 2) one.ahead = -one.ahead;
      person->transform().setLocalRotation(engine::lookRotation(one.ahead));
    }
    people_.push_back(one);
  }
}

// ---- smoke --------------------------------------------------------------------------------------------------------

void Chimneys::onStarted() {
  const SceneObject* buildings = object().find("Buildings");
  if (!buildings || !smoke) return;
  int count = 0;
  for (SceneObject* building : buildings->children()) {
    for (const auto& [look, top] : tops) {
      if (!building->name().starts_with(look)) continue;
      // Only buildings with a matching look are counted; with every at 3 the first, fourth and
      // seventh get smoke. The position is relative to the building, the parent of the copy.
      if (count++ % std::max(every, 1) == 0) engine::copy(*smoke, building).transform().setLocalPosition(top);
      break;
    }
  }
}

// ---- camera -------------------------------------------------------------------------------------------------------

void SwingingCamera::onLateUpdate() {
  const engine::FrameTime& time = engine::frameTime();
  // Covers about 95% of the way in a second at any frame rate. The target is wished_, so a focus
  // set from outside after the start is pulled back; lookAt is the way to move it.
  focus += (wished_ - focus) * (1 - std::exp(-3 * static_cast<float>(time.delta)));
  const float phase = static_cast<float>(std::sin(time.now / std::max(seconds, 0.1f) * 2 * M_PI));
  // The rotation has to be set before the position, which is found by going back along the new
  // forward direction. With the defaults the yaw runs between 52 and 68.
  transform().setLocalEuler({pitch, yaw + swing * phase, 0});
  transform().setPosition(focus - transform().forward() * distance);
  // The range grows with the distance, 16.8 and 50.4 at 12, so the haze keeps its place in the
  // picture when the camera is set further away.
  engine::globalValues().set(engine::propertyId("_HazeRange"), glm::vec4(distance * 1.4f, distance * 4.2f, 0.9f, 0));
}

void registerStreetTypes() {
  engine::registerComponent<StreetLife>();
  engine::registerComponent<SwingingCamera>();
  engine::registerComponent<Chimneys>();
}

}  // namespace game::proof
