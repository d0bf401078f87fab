// The life of a street: cars that keep their lane, wait at crossings and for each other, and people on the pavement.
#pragma once

#include <set>
#include <utility>
#include <vector>

#include "engine/draw/camera.h"
#include "engine/scene/object.h"

namespace game::proof {

// Where roads lie, by tile.
class RoadMap {
 public:
  void add(const glm::vec3& tile, bool crossing);
  bool road(const glm::vec3& place) const { return roads_.count(tile(place)) > 0; }
  bool crossing(const glm::vec3& place) const { return crossings_.count(tile(place)) > 0; }
  bool empty() const { return roads_.empty(); }
  // The first place of the street that leads here, coming from behind.
  glm::vec3 beginning(glm::vec3 place, const glm::vec3& ahead) const;

 private:
  static std::pair<int, int> tile(const glm::vec3& place);
  std::set<std::pair<int, int>> roads_, crossings_;
};

// Stands on a stage and moves what lies under "Cars" and "People".
class StreetLife : public engine::Component {
 public:
  float speed = 0.9f;      // tiles a second
  float lightSeconds = 5;  // each direction has the crossings so long
  int cars = 40;           // on the road with full traffic

  float traffic() const { return traffic_; }
  void setTraffic(float share);  // 0 to 1
  int moving() const;

  void onStarted() override;
  void onUpdate() override;

 private:
  struct Car {
    engine::Ref<engine::SceneObject> object;
    glm::vec3 ahead{0};
    float speed = 0;
  };
  struct Person {
    engine::Ref<engine::SceneObject> object;
    glm::vec3 ahead{0};
    float height = 0, step = 0;
  };
  void gatherCars(engine::SceneObject& group);
  void gatherPeople(engine::SceneObject& group);
  float roomAhead(const Car& car) const;
  bool mayCross(const Car& car) const;

  RoadMap map_;
  engine::Ref<engine::SceneObject> balloon_;
  float balloonHeight_ = 0;
  std::vector<Car> cars_;
  std::vector<Person> people_;
  float traffic_ = 0.8f;
  double time_ = 0;
};

// Smoke over the roofs of a stage: each kind of house says where its chimney ends.
class Chimneys : public engine::Component {
 public:
  engine::Ref<engine::SceneObject> smoke;
  base::OrderedMap<std::string, glm::vec3> tops;  // by the beginning of the look's name
  int every = 3;                                  // not all are at home
  void onStarted() override;
};

// A camera that looks at a place and slowly swings around it.
class SwingingCamera : public engine::Component {
 public:
  glm::vec3 focus{0};
  float yaw = 60, pitch = 20, distance = 12;
  float swing = 8, seconds = 24;  // so many degrees to both sides, in that time
  void lookAt(const glm::vec3& place) { wished_ = place; }
  void onStarted() override { wished_ = focus; }
  void onLateUpdate() override;

 private:
  glm::vec3 wished_{0};
};

void registerStreetTypes();

}  // namespace game::proof

template <>
struct base::Fields<game::proof::StreetLife> {
  using S = game::proof::StreetLife;
  static constexpr Entry list[] = {field<&S::speed>("speed"), field<&S::lightSeconds>("lightSeconds"),
                                   field<&S::cars>("cars")};
};
template <>
struct base::Fields<game::proof::Chimneys> {
  using C = game::proof::Chimneys;
  static constexpr Entry list[] = {field<&C::smoke>("smoke"), field<&C::tops>("tops"), field<&C::every>("every")};
};
template <>
struct base::Fields<game::proof::SwingingCamera> {
  using S = game::proof::SwingingCamera;
  static constexpr Entry list[] = {field<&S::focus>("focus"), field<&S::yaw>("yaw"),
                                   field<&S::pitch>("pitch"), field<&S::distance>("distance"),
                                   field<&S::swing>("swing"), field<&S::seconds>("seconds")};
};
