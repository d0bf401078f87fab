// The way into a city: clouds rise, behind which it takes its place, and part again. What else was on the screen leaves
// as they come: the name of a loading screen upwards, its road and words downwards.
//
//   ThroughClouds(root, [] { showTheOther(); });
#pragma once

#include <functional>

#include "engine/scene/component.h"
#include "engine/ui/rect.h"

namespace game {

class Arrival final : public engine::Component {
 public:
  engine::Ref<engine::SceneObject> Clouds;  // each child where it hides the most; they lie beside what they hide
  engine::Ref<engine::Rect> Name, Road, Words;

  void Begin(std::function<void()> hidden);        // called when nothing but clouds is seen
  void onUpdate() override;                        // destroys its object in the end
  bool Hides() const { return begun_ && !done_; }  // it does, or will soon

 private:
  struct Place {
    engine::Ref<engine::Rect> rect;
    glm::vec2 at;
  };
  void drift();  // all stand where they are by now
  void hideStreet();
  std::function<void()> hidden_;
  std::vector<Place> clouds_, leaving_;
  float time_ = 0;
  bool begun_ = false, done_ = false;
};

// Below `root`, on which nothing can be touched until they hide everything. Whoever asks on the way waits in vain.
void ThroughClouds(engine::SceneObject& root, std::function<void()> hidden);

}  // namespace game

template <>
struct base::Fields<game::Arrival> {
  using A = game::Arrival;
  static constexpr Entry list[] = {field<&A::Clouds>("Clouds"), field<&A::Name>("Name"), field<&A::Road>("Road"),
                                   field<&A::Words>("Words")};
};
