// Shows its object only while a flag of the player is set, for example for features not unlocked yet.
#pragma once

#include "engine/scene/object.h"
#include "game/shell/bindable.h"

namespace game {

class FlagDisabler final : public engine::Component {
 public:
  std::string flag;
  void onCreated() override;

 private:
  void showIfSet();
};

}  // namespace game

AUTHORED(FlagDisabler, flag);
