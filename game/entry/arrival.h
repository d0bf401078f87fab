// The way from the street of the loading screen into the player's own: its name goes up, its road goes down, and clouds
// rise, behind which the city takes its place.
#pragma once

#include <functional>

#include "engine/scene/component.h"
#include "engine/ui/rect.h"

namespace game {

class Arrival final : public engine::Component {
 public:
  engine::Ref<engine::SceneObject> Clouds;  // each child where it hides the most; they lie beside what they hide
  engine::Ref<engine::Rect> Name, Road, Words;

  void Begin(std::function<void()> hidden);  // called when nothing but clouds is seen
  void onUpdate() override;                  // destroys its object in the end

 private:
  struct Place {
    engine::Ref<engine::Rect> rect;
    glm::vec2 at;
  };
  void hideStreet();
  std::function<void()> hidden_;
  std::vector<Place> clouds_, leaving_;
  float time_ = 0;
  bool begun_ = false, done_ = false;
};

}  // namespace game

template <>
struct base::Fields<game::Arrival> {
  using A = game::Arrival;
  static constexpr Entry list[] = {field<&A::Clouds>("Clouds"), field<&A::Name>("Name"), field<&A::Road>("Road"),
                                   field<&A::Words>("Words")};
};
