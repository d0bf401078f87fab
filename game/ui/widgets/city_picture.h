// Pictures of the city on the interface: as the player sees it at this moment, or all of it from above.
#pragma once

#include "engine/draw/camera.h"
#include "engine/ui/picture.h"
#include "game/shell/bindable.h"

namespace game {

// How much a camera without perspective has to show for so many tiles across the screen.
struct MainLayout {
  static constexpr float ViewScaleForBoard = 0.75f;
  float ScreenWidthInTiles = 10, ScreenHeightInTiles = 10;
  float TileSize = 0;                               // pixels
  void SetGameOrthoCamera(engine::Camera* camera);  // none: only reckons
};

// Its picture shows the city as it was when this was switched on: whatever covers the city need not wait for it.
class CityStill final : public engine::Component {
 public:
  void onEnabled() override;
};

// The open land from above, with room for what lies around it.
class CityMap final : public engine::Component {
 public:
  int32_t pixels = 256;  // across
  void onEnabled() override;
  void onDisabled() override;

 private:
  engine::Ref<engine::SceneObject> eye_;
};

}  // namespace game

AUTHORED(CityStill);
AUTHORED(CityMap, pixels);
