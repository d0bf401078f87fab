// The sounds of the interface: sound ids, read from the template "GameAudioSettings".
#pragma once

#include <string>

#include "engine/scene/asset.h"
#include "game/shell/bindable.h"

namespace game {

class GameAudioSettings final : public engine::Asset {
 public:
  static const GameAudioSettings& GetSettings();  // read once; these defaults apply without the file

  std::string dialogSlideIn = "sndUISidebarIn", dialogSlideOut = "sndUISidebarOut", dialogAlert = "sndUIAlert";
  std::string buttonClick = "ButtonClick", buttonBackClick = "ButtonBackClick";
  std::string waitingMusic = "WaitingMusic";
};

}  // namespace game

AUTHORED(GameAudioSettings, dialogSlideIn, dialogSlideOut, dialogAlert, buttonClick, buttonBackClick, waitingMusic);
