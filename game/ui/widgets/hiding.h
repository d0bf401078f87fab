// Pieces that hide themselves or their children.
#pragma once

#include "engine/motion/clip_player.h"
#include "game/shell/bindable.h"

namespace game {

// Hides its object some time after its clip has ended, ready to be shown again.
class SelfDisableOnComplete final : public engine::Component {
 public:
  engine::Ref<engine::ClipPlayer> ReferenceAnim;
  std::string AnimName;
  float WaitforSec = 0;
  void onUpdate() override;

 private:
  double endedAt_ = -1;
};

// Hides the direct children of its object when it is disabled.
class DisableChildrenWhenDisabled final : public engine::Component {
 public:
  void onDisabled() override;
};

}  // namespace game

AUTHORED(SelfDisableOnComplete, ReferenceAnim, AnimName, WaitforSec);
AUTHORED(DisableChildrenWhenDisabled);
