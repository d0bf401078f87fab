// The whole city on the interface, from above.
#pragma once

#include "engine/draw/camera.h"
#include "engine/ui/picture.h"
#include "game/shell/bindable.h"

namespace game {

// Computes how much an orthographic camera has to show for a number of tiles across the screen.
struct MainLayout {
  static constexpr float ViewScaleForBoard = 0.75f;
  float ScreenWidthInTiles = 10, ScreenHeightInTiles = 10;
  float TileSize = 0;                               // pixels
  void SetGameOrthoCamera(engine::Camera* camera);  // null: only computes the sizes
};

// The open land from above, with a margin around it.
class CityMap final : public engine::Component {
 public:
  int32_t pixels = 256;  // across
  void onEnabled() override;
  void onDisabled() override;

 private:
  engine::Ref<engine::SceneObject> camera_;
};

}  // namespace game

AUTHORED(CityMap, pixels);
