// The transition into a city: clouds rise, the city appears behind them, and they part again. The rest of the screen
// leaves as they come: the title of a loading screen moves up, its road and words move down.
//
//   ChangeBehindClouds(root, [] { showTheOther(); });
#pragma once

#include <functional>

#include "engine/scene/component.h"
#include "engine/ui/rect.h"

namespace game {

class Arrival final : public engine::Component {
 public:
  engine::Ref<engine::SceneObject> Clouds;  // its children start where they cover the most; its siblings get hidden
  engine::Ref<engine::Rect> Name, Road, Words;

  void Begin(std::function<void()> hidden);                         // `hidden` is called once only clouds are visible
  void onUpdate() override;                                         // destroys its object at the end
  bool CoversScreen() const { return hasBegun_ && !isRevealing_; }  // covers the screen, or will soon

 private:
  struct Place {
    engine::Ref<engine::Rect> rect;
    glm::vec2 at;
  };
  void placePieces();  // moves everything to its current place
  void hideSiblings();
  std::function<void()> onHidden_;
  std::vector<Place> clouds_, leavingTexts_;
  float elapsedSeconds_ = 0;
  bool hasBegun_ = false, isRevealing_ = false;
};

// Adds the clouds below `root` and blocks touches until they cover everything. Ignored while earlier clouds are
// closing.
void ChangeBehindClouds(engine::SceneObject& root, std::function<void()> hidden);

}  // namespace game

template <>
struct base::Fields<game::Arrival> {
  using A = game::Arrival;
  static constexpr Entry list[] = {field<&A::Clouds>("Clouds"), field<&A::Name>("Name"), field<&A::Road>("Road"),
                                   field<&A::Words>("Words")};
};
