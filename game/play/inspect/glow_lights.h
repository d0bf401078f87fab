// Turns on the lights of glow.h over the board, with a face over each building that becomes happy. Faces never cover a
// card or a sign.
#pragma once

#include "engine/scene/object.h"
#include "game/play/inspect/glow.h"
#include "game/ui/context/overlay_place.h"

namespace game {

class GameController;
class GuitarPick;
struct CityRoot;

class GlowLights {
 public:
  GlowLights(CityRoot& root, const GameController& screen) : root_(root), screen_(screen) {}
  ~GlowLights() { End(); }

  void Begin(std::vector<Glow> lights, float waitSeconds = 0);  // replaces earlier lights
  void End();

 private:
  engine::Routine showLights(std::vector<Glow> lights, float waitSeconds);
  void lightTile(const Glow& glow);
  bool hasRoom(const GuitarPick& face) const;

  CityRoot& root_;
  const GameController& screen_;
  engine::RoutineRef lightsRoutine_;
  std::vector<engine::Ref<GuitarPick>> faces_;
  OverlayPlace overlayPlace_;  // only avoids others, reserves nothing
};

}  // namespace game
