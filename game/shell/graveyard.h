// Holds objects that there is no time to destroy during play: they are switched off and kept until there are a hundred,
// or until a loading screen hides the work.
//
//   Graveyard::Bury(object());   // a coin that has landed
#pragma once

#include "engine/scene/object.h"

namespace game {

class Graveyard {
 public:
  Graveyard();
  ~Graveyard();
  Graveyard(const Graveyard&) = delete;
  // Uses the running game's graveyard; without one, destroys the object at once.
  static void Bury(engine::SceneObject& object);

  void Kill(const engine::Ref<engine::SceneObject>& object, float delay = 0, bool counts = true);
  void Update(float seconds);
  void Create();  // starts empty; destroys what an old one held
  void Dump();    // empties it; from now on objects are destroyed at once

 private:
  static constexpr int kMaxBuried = 100;
  struct Waiting {
    engine::Ref<engine::SceneObject> object;
    float secondsLeft;
    bool counts;
  };
  engine::Ref<engine::SceneObject> container_;
  std::vector<Waiting> waiting_;
  int buriedCount_ = 0;
  bool isOpen_ = false;
};

}  // namespace game
