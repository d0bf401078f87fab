/*
 * Pays out coins through flying icons in a played city, then checks that the top bar moves down
 * with a screen inset. The save grows by the whole reward at once while the observable count
 * catches up as icons land, so the first test follows both as it steps the stage frame by frame.
 */
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/scene/layers.h"
#include "engine/ui/label.h"
#include "game/city/board/gameboard_model.h"
#include "game/shell/local_player_info.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/hud/hud_root.h"
#include "game/ui/pickups/reward_run.h"
#include "tests/kit/screens/played_city.h"

namespace game {
namespace {

struct Hud : testing::Test {
  kit::PlayedCity city;
  const Observable<int32_t>& coins = city.root->GameboardModel->GetInventoryObservable("Coin");
  engine::SceneObject& flights = *city.root->UIContext->DooberRoot;

  // As an action does it, while the counters wait for the icons.
  std::shared_ptr<DooberWorker> earn(int32_t amount, std::function<void()> done) {
    // The run starts before the save grows, and right after both the observable count must still
    // be the old one. The tests drop the returned pointer, and the flight goes on without it.
    auto run = std::make_shared<DooberWorker>(DooberWorker::Winnings{{"Coin", amount}});
    run->Run([&](const std::string&) { return city.find("HUD"); }, {}, std::move(done));
    auto& save = city.root->LocalPlayerInfo->Blob.Inventory;
    save.Set("Coin", save["Coin"] + amount);
    return run;
  }
};

TEST_F(Hud, ARewardArrivesIconByIconAndEndsAtWhatTheSaveHolds) {
  const int32_t before = coins.Value();
  bool done = false;
  earn(1000, [&] {
    done = true;
    EXPECT_EQ(coins.Value(), before + 1000);
  });
  EXPECT_EQ(coins.Value(), before);
  size_t most = 0;
  // The bound of 400 frames turns a run that never ends into a failed check instead of a hang.
  for (int frame = 0; frame < 400 && !done; ++frame) {
    const int32_t last = coins.Value();
    city.stage.frame();
    most = std::max(most, flights.children().size());
    EXPECT_GE(coins.Value(), last);
    // The share of the lost icon must still be paid, since done expects the full 1000.
    if (frame == 40) engine::destroy(engine::Ref<engine::SceneObject>(flights.children().front()));  // one is lost
  }
  EXPECT_TRUE(done);
  EXPECT_GT(most, 5u);
  city.stage.frames(2);
  EXPECT_EQ(coins.Value(), city.root->LocalPlayerInfo->Blob.GetInventoryAmount("Coin"));

  earn(3, {});
  city.stage.frame();
  EXPECT_EQ(flights.children().size(), 1u);
}

TEST_F(Hud, CountersStayClearOfTheNotch) {
  const auto top = [&] {
    city.stage.frames(2);
    const auto& rect = *city.find("HUD/Safe/TopBar/Settings")->get<engine::Rect>();
    const glm::vec3 corner = rect.object().transform().toWorld(glm::vec3(rect.box().high, 0));
    return engine::Camera::forLayer(engine::Layer::Interface)->worldToScreen(corner).y;
  };
  const float plain = top();
  engine::screen().setInsets({0, 0, 0, 120});
  EXPECT_NEAR(plain - top(), 120, 1);
  // The screen object is shared, so the insets are put back for whatever runs next.
  engine::screen().setInsets(glm::vec4(0));
}

}  // namespace
}  // namespace game
