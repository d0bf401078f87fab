// A button that ends the running lesson; it stays usable during lessons.
#pragma once

#include "engine/scene/component.h"
#include "game/shell/bindable.h"

namespace game {

class FtueSkipButton final : public engine::Component {
 public:
  static FtueSkipButton* Instance();  // the latest one
  void OnClicked();
  void onCreated() override;
};

}  // namespace game

AUTHORED(FtueSkipButton, OnClicked);
