/*
 * Checks small interface components that pass touches on or hold them back, the picture that draws
 * one cell of a sheet, and the scale at which the board is shown. Bell and Door only count what
 * reaches them: Bell is called through a method name written in a tap entry, Door through the
 * click interface.
 */
#include "game/ui/widgets/taps.h"

#include <gtest/gtest.h>

#include "engine/scene/layers.h"
#include "game/ui/widgets/city_picture.h"
#include "game/ui/widgets/sheet_picture.h"
#include "tests/kit/screens/screens.h"

namespace game {

struct Bell final : engine::Component {
  int32_t rung = 0;
  void Ring() { ++rung; }
};

}  // namespace game
AUTHORED(Bell, Ring);

namespace game {
namespace {

struct Door : engine::Component, engine::IClickHandler {
  int rung = 0;
  void OnPointerClicked(engine::PointerEvent&) override { ++rung; }
};

TEST(Taps, ArePassedOnToTheNextObjectThatTakesThem) {
  kit::Screens screens;
  Door& door = engine::makeObject("Door", screens.canvas).add<Door>();
  auto& forwarder = engine::makeObject("Around", screens.canvas).add<TapForwarder>();
  engine::PointerEvent finger;
  // Without a target the click must simply be dropped. Only the second one counts, so the door has
  // rung once.
  forwarder.OnPointerClicked(finger);
  forwarder._target = &door;
  forwarder.OnPointerClicked(finger);
  EXPECT_EQ(door.rung, 1);
}

TEST(Taps, OnCardsLetTheListBeDragged) {
  kit::Screens screens;
  auto& bell = engine::makeObject("Bell", screens.canvas).add<Bell>();
  auto& card = engine::makeObject("Card", screens.canvas).add<TapReceiver>();
  card.OnTap = {{engine::Ref<engine::SceneObject>(&bell.object()), "Ring"}};
  engine::PointerEvent finger;
  card.OnPointerClicked(finger);
  EXPECT_EQ(bell.rung, 1);
  EXPECT_TRUE(card.object().get<engine::IAllowsDragInput>());

  const auto& wall = engine::makeObject("Wall", screens.canvas).add<InputBlocker>();
  EXPECT_EQ(wall.object().layer(), engine::Layer::InputBlocker);
  EXPECT_FALSE(wall.object().get<engine::IAllowsDragInput>()) << "nothing behind the wall may receive drags";
}

TEST(Taps, TheScrimShowsThatTheCameraIsLocked) {
  kit::Screens screens;
  const auto& scrim = engine::makeObject("Scrim", screens.canvas).add<CameraLockScrim>();
  screens.stage.frames(1);
  EXPECT_EQ(scrim.GetState(), CameraLockSystem::LockState::FREE);
  const base::Hold held = CameraLockSystem::GetHandle();
  // No frame runs after the lock is taken, so GetState must follow the lock at once. The hold is
  // kept in a local so that it still exists when the state is read.
  EXPECT_EQ(scrim.GetState(), CameraLockSystem::LockState::LOCKED);
}

TEST(Sheets, ShowThePictureWithTheirNumber) {
  kit::Screens screens;
  auto& picture = engine::makeObject("Sign", screens.canvas).add<ImageMaterialTextureArray>();
  picture.rect().setSizeDelta({40, 40});
  picture.sheet = engine::load<engine::SharedAsset<engine::Texture>>("textures/shop_signs");
  picture.SetIndex(7);
  const auto& corners = picture.paintIfStale().vertices;
  ASSERT_EQ(corners.size(), 4u);
  // Counted from 0 in rows of four, number 7 is column 3 of row 1, and column 3 begins at 3 / 4 =
  // 0.75.
  EXPECT_EQ(corners[0].uv, glm::vec2(0.75f, 0.5f)) << "the last sign in the second row from the top";
  const uint32_t version = picture.version();
  // Setting the same number again must not make the picture stale, or it would be painted anew
  // with a higher version.
  picture.SetIndex(7);
  picture.paintIfStale();
  EXPECT_EQ(picture.version(), version);
}

// Ten tiles, with the margins of a large screen.
TEST(MainLayout, ShowsTheRightNumberOfTiles) {
  kit::Stage stage;
  // In both cases 11.4 tiles fit along the shorter side. The upright screen is therefore 11.4 * 16
  // / 9, about 20.3 tiles high, and a tile has the same size on both: 900 / 11.4 and 1600 / 20.27
  // are both about 79 pixels.
  for (const auto& [screen, tilesHigh] : {std::pair(glm::ivec2(1600, 900), 11.4f), {{900, 1600}, 11.4f * 16 / 9}}) {
    engine::setScreenSize(screen);
    auto& camera = engine::makeObject("Eye").add<engine::Camera>();
    MainLayout layout;
    layout.SetGameOrthoCamera(&camera);
    EXPECT_TRUE(camera.parallel);
    EXPECT_NEAR(camera.height, tilesHigh * MainLayout::ViewScaleForBoard, 1e-4f);
    EXPECT_NEAR(layout.TileSize, static_cast<float>(screen.y) / tilesHigh, 1e-3f);
  }
}

}  // namespace
}  // namespace game
