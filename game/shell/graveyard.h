// Where objects go that play has no time to destroy: they are switched off and lie here until there are a hundred, or
// until a loading screen hides the work.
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
  static void Bury(engine::SceneObject& object);  // in that of the running game; without one it is destroyed

  void Kill(const engine::Ref<engine::SceneObject>& object, float delay = 0, bool counts = true);
  void Update(float seconds);
  void Create();  // a fresh one; what lay in the old one goes
  void Dump();    // from now on objects are destroyed at once

 private:
  static constexpr int kLimit = 100;
  struct Waiting {
    engine::Ref<engine::SceneObject> object;
    float delay;
    bool counts;
  };
  engine::Ref<engine::SceneObject> place_;
  std::vector<Waiting> waiting_;
  int count_ = 0;
};

}  // namespace game
