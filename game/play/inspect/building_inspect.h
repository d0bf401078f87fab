// The player looks at a building of the city, or at land that waits to be opened.
#pragma once

#include "game/data/records/tile_coordinates.h"
#include "game/play/inspect/glow_lights.h"
#include "game/play/inspect/inspect_screen.h"
#include "game/play/markers/guitar_pick.h"

namespace game {

class BuildingInspectController final : public InspectScreen {
 public:
  BuildingInspectController(ModelRoot& root, TileCoordinates tile);  // where it begins

 private:
  void Open() override;
  void Leave() override;
  void Cleanup() override;
  Light Lit() override;
  void highlight();

  const TileCoordinates tile_;
  const bool locked_;
  GlowLights lights_;
  bool changed_ = false;  // the happiness of somebody, in this frame
  base::Subscription happiness_;
  engine::Ref<engine::SceneObject> place_;  // the bubble points there
};

}  // namespace game
