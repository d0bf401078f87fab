// What the interface itself sounds like: ids of sounds, in "GameAudioSettings" among the templates.
#pragma once

#include <string>

#include "engine/scene/asset.h"
#include "game/shell/bindable.h"

namespace game {

class GameAudioSettings final : public engine::Asset {
 public:
  static const GameAudioSettings& GetSettings();  // read once; without the file these hold

  std::string dialogSlideIn = "sndUISidebarIn", dialogSlideOut = "sndUISidebarOut", dialogAlert = "sndUIAlert";
  std::string buttonClick = "ButtonClick", buttonBackClick = "ButtonBackClick";
  std::string waitingMusic = "WaitingMusic";
};

}  // namespace game

AUTHORED(GameAudioSettings, dialogSlideIn, dialogSlideOut, dialogAlert, buttonClick, buttonBackClick, waitingMusic);
