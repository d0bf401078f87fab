#include "game/ui/screens/loading_transitions.h"
#include "tests/kit/screens/screens.h"

namespace game {
namespace {

TEST(Transitions, ScenesChangeOneAfterTheOtherBehindACover) {
  kit::Screens shown;
  LoadingScreenSystem& cover = shown.systems->LoadingScreen;
  std::string told;
  bool flickered = false;
  const auto hold =
      cover.Showing.Changed.on([&] { flickered |= !told.empty() && !cover.Showing.Value() && told.back() != '.'; });
  for (const char* name : {"a", "b"}) {
    cover.ShowLoadingScreen(
        [&, name] {
          told += name + std::to_string(static_cast<int>(cover.Ratio.Value()));
          cover.HideLoadingScreen();
        },
        [&, name] { told += std::string(name) == "b" ? "." : ","; });
  }
  for (int i = 0; i < 60 && (i == 0 || cover.Showing.Value()); ++i) shown.stage.frame(0.1);
  EXPECT_EQ(told, "a1,b1.");
  EXPECT_FALSE(flickered);
  EXPECT_EQ(cover.Ratio.Value(), 0);
}

TEST(Transitions, ASceneIsListedFromItsLoadToItsEnd) {
  kit::Screens shown;
  engine::SceneObject& host = engine::makeObject("Host");
  SceneTransitionHelper scenes(host, nullptr);
  std::string told;
  const auto note = [&](const char* what) {
    return [&, what] { told += what + std::to_string(scenes.LoadedScenes.size()) + " "; };
  };
  scenes.LoadScene({.Scene = "Valley", .Before = note("before"), .After = note("after"), .Finished = note("loaded")});
  shown.stage.frames(8);
  scenes.UnloadScene({.Scene = "Valley", .After = note("gone"), .Finished = note("unloaded")});
  shown.stage.frames(8);
  EXPECT_EQ(told, "before1 after1 loaded1 gone0 unloaded0 ");
  EXPECT_FALSE(scenes.AnyScene.Value());
}

}  // namespace
}  // namespace game
