// Shakes the build tool with the fewest buildings while the player is idle.
#pragma once

#include <glm/vec3.hpp>

#include "engine/motion/curve.h"
#include "engine/scene/component.h"
#include "game/data/records/zones.h"
#include "game/shell/bindable.h"

namespace game {

struct CityRoot;

// How far a button is out of its place.
struct BuildToolShake {
  glm::vec3 offset{0};
  float zRot = 0, scale = 1;
  friend bool operator==(const BuildToolShake&, const BuildToolShake&) = default;
};

class ToolShake final : public engine::Component {
 public:
  static ToolShake* Instance();

  engine::Curve PosX, PosY, RotZ, Scale;  // over the times 0 to 1
  float Duration = 0.6f;                  // seconds

  void Begin(const CityRoot& root);  // starts to watch for an idle player
  void ShakeEmptiest();              // without waiting
  const BuildToolShake& Now() const { return shake_; }
  BuildToolShake Of(ZoneType zone) const { return zone == shakenZone_ ? shake_ : BuildToolShake(); }
  base::Event<> Changed;

 private:
  void updateReminder();
  engine::Routine remind();
  engine::Routine shakeOnce(ZoneType zone);

  const CityRoot* root_ = nullptr;
  BuildToolShake shake_;
  ZoneType shakenZone_ = ZoneType::EMPTY;
  double touchedAt_ = 0, shakenAt_ = -1e9;
  engine::RoutineRef reminderRoutine_;
};

}  // namespace game

AUTHORED(ToolShake);
