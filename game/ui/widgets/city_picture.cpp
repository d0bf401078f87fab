/*
 * Takes a picture of the city from above and shows it as a sprite. On enabling, a camera is made
 * over the middle of the land, `MainLayout` sets how much it sees, and the picture is taken; on
 * disabling, the camera object is destroyed. Without a picture, a board model or the city camera,
 * enabling does nothing.
 */
#include "game/ui/widgets/city_picture.h"

#include "engine/draw/snapshot.h"
#include "engine/scene/layers.h"
#include "engine/scene/world.h"
#include "game/city/board/gameboard_model.h"
#include "game/shell/model_root.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/widgets/screen_metrics.h"

namespace game {

using engine::Camera;
using engine::Picture;

void MainLayout::SetGameOrthoCamera(Camera* camera) {
  constexpr float kPhoneMarginTiles = 0.15f, kTabletMarginTiles = 0.7f;  // on each side
  const glm::vec2 screen(engine::screenSize());
  const float tilesAcross = ScreenWidthInTiles + 2 * (IsTablet() ? kTabletMarginTiles : kPhoneMarginTiles);
  // A phone screen of 1000 x 2000 with 10 tiles shows 10.3 across and 20.6 down. On a wide screen
  // the count applies to the height, so the shorter side holds the tiles.
  ScreenHeightInTiles = screen.y > screen.x ? tilesAcross * screen.y / screen.x : tilesAcross;
  TileSize = screen.y / ScreenHeightInTiles;
  if (!camera) return;
  camera->parallel = true;
  camera->height = ScreenHeightInTiles * ViewScaleForBoard;
}

void CityMap::onEnabled() {
  constexpr float kCameraHeight = 40;
  auto* picture = object().get<Picture>();
  const ModelRoot* root = ModelRoot::Current();
  if (!picture || !root || !root->GameboardModel || !UIContext::Instance().CityCamera) return;
  const CityDimensions& border = root->GameboardModel->CityDimensions;
  engine::SceneObject& cameraObject = engine::makeObject("Above");
  camera_ = engine::Ref<engine::SceneObject>(&cameraObject);
  // The borders are inclusive, hence the 1: tiles 0 to 9 have their middle at 5.
  cameraObject.transform().setPosition({static_cast<float>(border.MinX + border.MaxX + 1) / 2, kCameraHeight,
                                        static_cast<float>(border.MinZ + border.MaxZ + 1) / 2});
  cameraObject.transform().setEuler({90, 60, 0});  // the street runs as in the normal view
  auto& camera = cameraObject.add<Camera>();
  camera.setEnabled(false);
  camera.mask = UIContext::Instance().CityCamera->mask;
  camera.background = UIContext::Instance().CityCamera->background;
  const glm::vec2 screen(engine::screenSize());  // the picture has the screen's shape
  camera.target = engine::Texture::target(pixels, static_cast<int>(static_cast<float>(pixels) * screen.y / screen.x));
  MainLayout layout;
  // Divided here because `SetGameOrthoCamera` multiplies by the same scale: 30 tiles become 40
  // and, margins aside, 30 again.
  layout.ScreenWidthInTiles = static_cast<float>(std::max(border.MaxX - border.MinX, border.MaxZ - border.MinZ) + 1) /
                              MainLayout::ViewScaleForBoard;
  layout.SetGameOrthoCamera(&camera);
  picture->setSprite(engine::makeSprite(engine::takePicture(camera)));
}

void CityMap::onDisabled() { engine::destroy(camera_); }

}  // namespace game
