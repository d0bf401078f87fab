/*
 * Checks how scenes and covers take turns: changes behind the loading screen, scenes loaded and
 * unloaded from a file, and clouds that hide a change. Callbacks add short marks to a string,
 * which then shows both the order of events and the state at each of them. Frames are stepped by
 * hand until the transition has ended.
 */
#include "game/ui/screens/loading_transitions.h"

#include "base/io/files.h"
#include "game/ui/motion/arrival.h"
#include "tests/kit/screens/screens.h"

namespace game {
namespace {

TEST(Transitions, ScenesChangeOneAfterTheOtherBehindACover) {
  kit::Screens screens;
  LoadingScreenSystem& cover = screens.systems->LoadingScreen;
  std::string log;
  bool hasFlickered = false;
  // Notes whether the cover went away after the first change but before the last one had finished,
  // which would show the player a half-changed city.
  const auto subscription =
      cover.Showing.Changed.on([&] { hasFlickered |= !log.empty() && !cover.Showing.Value() && log.back() != '.'; });
  for (const char* name : {"a", "b"}) {
    // Both requests come before any frame, so the second must wait for the first. The name is
    // captured by value, because the callbacks run after this loop has ended.
    cover.ShowLoadingScreen(
        [&, name] {
          // The cast cuts off the fraction, so the "1" in the log means that the cover was
          // completely closed when the change ran.
          log += name + std::to_string(static_cast<int>(cover.Ratio.Value()));
          cover.HideLoadingScreen();
        },
        [&, name] { log += std::string(name) == "b" ? "." : ","; });
  }
  // One frame passes in any case, and at most 60, so a cover that never opens again fails the test
  // instead of hanging it.
  for (int i = 0; i < 60 && (i == 0 || cover.Showing.Value()); ++i) screens.stage.frame(0.1);
  EXPECT_EQ(log, "a1,b1.");
  EXPECT_FALSE(hasFlickered);
  EXPECT_EQ(cover.Ratio.Value(), 0);
}

// For each step: the number of listed scenes, and the roots of the scene concerned.
TEST(Transitions, ASceneIsListedFromItsLoadToItsEnd) {
  kit::Screens screens;
  const base::TempFolder folder;
  base::makeFolder(folder.file("scenes"));
  // The single child gives the scene a root, which the check for "there" below needs.
  base::writeFile(folder.file("scenes/Fair.json"), R"({"children": [{"name": "Wheel"}]})");
  screens.stage.app->assets().addFolder(folder.path());
  engine::SceneObject& host = engine::makeObject("Host");
  SceneTransitionHelper scenes(host, nullptr);
  std::string log;
  engine::Scene last;
  // Loading, unloading and reloading share one signature, so a member pointer picks the change and
  // the same three callbacks record it.
  const auto step = [&](void (SceneTransitionHelper::*change)(SceneTransition)) {
    log.clear();
    const auto note = [&](const char* event) {
      // The event is captured by value because the returned function outlives this call.
      return [&, event] { log += event + std::to_string(scenes.LoadedScenes.size()) + " "; };
    };
    (scenes.*change)({.Scene = "Fair",
                      .Before = note("before"),
                      .After =
                          [&](const engine::Scene& scene) {
                            note(scene.isLoaded() && !scene.roots().empty() ? "there" : "gone")();
                            last = scene;
                          },
                      .Finished = note("end")});
    screens.stage.frames(8);
    return log;
  };
  // The scene is counted even before its load has finished.
  EXPECT_EQ(step(&SceneTransitionHelper::LoadScene), "before1 there1 end1 ");
  const engine::Scene first = last;
  // Loading the same name again adds a second copy instead of reusing the first.
  EXPECT_EQ(step(&SceneTransitionHelper::LoadScene), "before2 there2 end2 ");
  // Of two copies with the same name, the one loaded first goes.
  EXPECT_EQ(step(&SceneTransitionHelper::UnloadScene), "before2 gone1 end1 ") << "the other scene must stay loaded";
  EXPECT_FALSE(first.isLoaded());
  EXPECT_TRUE(scenes.AnyScene.Value());
  // A reload keeps the count at 1 throughout, so nobody sees a moment without a scene.
  EXPECT_EQ(step(&SceneTransitionHelper::ReloadScene), "before1 there1 end1 ");
  EXPECT_EQ(step(&SceneTransitionHelper::UnloadScene), "before1 gone0 end0 ");
  EXPECT_FALSE(scenes.AnyScene.Value());
}

TEST(Transitions, CloudsRiseFromBelowTheScreen) {
  kit::Screens screens;
  auto& arrival = engine::makeObject("Arrival").add<Arrival>();
  arrival.Clouds = &engine::makeObject("Clouds", &arrival.object());
  const auto& cloud = engine::makeObject("Cloud", arrival.Clouds.get()).add<engine::Rect>();
  // No frame follows before the check, so Begin itself must move the clouds out of sight.
  arrival.Begin({});
  EXPECT_LT(cloud.anchored().y, -2000) << "the first frame would flash white";
}

TEST(Transitions, CloudsThatAreClosingLetNoOthersBegin) {
  kit::Screens screens;
  std::string changes;
  const auto change = [&](const char* name) {
    ChangeBehindClouds(*screens.canvas, [&changes, name] { changes += name; });
  };
  change("a");
  // Comes while the clouds of the first change are still closing, so it is ignored for good and
  // not queued.
  change("b");
  // Stops at the frame in which the first change ran, when the clouds are shut and about to part.
  for (int i = 0; i < 600 && changes.empty(); ++i) screens.stage.frame();
  change("c");  // the first clouds are parting
  screens.stage.frames(600);
  EXPECT_EQ(changes, "ac");
}

}  // namespace
}  // namespace game
