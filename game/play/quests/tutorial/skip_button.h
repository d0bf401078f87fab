// Ends the tutorial that runs; stands on a button that stays within reach.
#pragma once

#include "engine/scene/component.h"
#include "game/shell/bindable.h"

namespace game {

class FtueSkipButton final : public engine::Component {
 public:
  static FtueSkipButton* Instance();  // the last one that came
  void OnClicked();
  void onCreated() override;
};

}  // namespace game

AUTHORED(FtueSkipButton, OnClicked);
