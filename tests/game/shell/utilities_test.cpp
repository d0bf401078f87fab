// Small tools of the shell: lists of content, other servers for developers, work for the game's thread.
#include <gtest/gtest.h>

#include <thread>

#include "base/io/files.h"
#include "engine/scene/component_type.h"
#include "game/forms/other_games.h"
#include "game/shell/asset_manifest.h"
#include "game/shell/build_info.h"
#include "game/shell/game_thread.h"
#include "game/shell/wardling.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

const std::string kOld(32, 'a'), kNew(32, 'b'), kGone(32, '0');

TEST(AssetManifest, ReadsWhatItWritesAndRefusesWhatIsCutOff) {
  const auto read =
      JXAssetManifest::ParseOrNull("BuildTime:7\r\n\r\nLocale: en.json \nBundle:town_" + kGone +
                                   ".bin\nBundle:a:b\nBundle:\nMustDownloadImmediately:TRUE\nEndOfFile\n");
  ASSERT_TRUE(read);
  EXPECT_EQ(read->BuildTime, 7);
  EXPECT_TRUE(read->MustDownloadImmediately);
  EXPECT_EQ(read->AllLocales, JXAssetManifest::Names{"en.json"});
  EXPECT_EQ(read->AllLoadableFiles, (JXAssetManifest::Names{"en.json", "a"})) << "obsolete files are not loaded";
  EXPECT_EQ(read->AllFilesWithoutHashes, (JXAssetManifest::Names{"en.json", "town_.bin", "a"}));
  const std::string text = read->ToString();
  EXPECT_EQ(JXAssetManifest::ParseOrNull(text)->ToString(), text);
  EXPECT_FALSE(JXAssetManifest::ParseOrNull(text.substr(0, text.size() - 3)));
}

TEST(AssetManifest, TheNewerSetWinsForFilesThatDifferOnlyByTheirHash) {
  const auto set = [](int time, const std::string& bundles) {
    return JXAssetManifest::ParseOrNull("BuildTime:" + std::to_string(time) + "\n" + bundles + "EndOfFile");
  };
  const std::optional<JXAssetManifest> sets[] = {set(1, "Bundle:town_" + kOld + "\nBundle:park\n"), std::nullopt,
                                                 set(2, "Bundle:town_" + kNew + "\n"),
                                                 set(3, "AppVersionRequiredByDLC:9\nBundle:other\n")};
  EXPECT_EQ(JXAssetManifest::Merge(sets)->AllAssetBundles, (JXAssetManifest::Names{"town_" + kNew, "park"}));
  EXPECT_FALSE(JXAssetManifest::Merge({}));
}

TEST(Wardling, OnlyDevelopersReachAnotherServer) {
  kit::Stage stage;
  const base::TempFolder player;
  WardlingKeyChainHelper(player.file("shared"))
      .Wardling_SetOverride(true, "https://me:secret@test.example:8443/v2/city-next\n",
                            WardlingConstants::ServerOverrideKey);
  BuildInfo build;
  build.BuildConfiguration = "release";
  EXPECT_FALSE(WardlingOverrideHelper(player.path(), &build).IsServerOverrideActive());
  build.BuildConfiguration = "development";
  const WardlingOverrideHelper overrides(player.path(), &build);
  ASSERT_TRUE(overrides.IsServerOverrideActive());
  EXPECT_FALSE(overrides.IsDLCPathOverrideActive());
  const auto other = ServerOverride::Parse(overrides.GetServerOverrideValue());
  ASSERT_TRUE(other);
  EXPECT_EQ(other->ServiceUrl, "https://me:secret@test.example:8443/");
  EXPECT_EQ(other->EndpointBase, "city-next");
  EXPECT_FALSE(ServerOverride::Parse("somewhere"));
}

struct MainThread : testing::Test {
  MainThread() {
    engine::registerComponent<JXKilnThreadDispatcher>();
    engine::registerComponent<JXCompletionTimeout>();
  }
  kit::Stage stage;
};

TEST_F(MainThread, OtherThreadsGetTheirAnswersFromIt) {
  JXKilnThreadDispatcher::Initialize();
  EXPECT_EQ(JXKilnThreadDispatcher::Await([] { return 1; }), 1) << "at once on the thread itself";
  std::atomic<int> answer{0};
  const std::thread::id here = std::this_thread::get_id();
  std::thread other(
      [&] { answer = JXKilnThreadDispatcher::Await([&] { return std::this_thread::get_id() == here ? 2 : 3; }); });
  while (answer == 0) stage.frame();
  other.join();
  EXPECT_EQ(answer, 2);
}

TEST_F(MainThread, AWatchCallsBackOnce) {
  std::string heard;
  bool done = false;
  const auto hear = [&](bool whole) { heard += whole ? "done " : "late "; };
  JXCompletionTimeout::Wrap(
      0, [&] { return done; }, hear);
  JXCompletionTimeout::Wrap(
      2, [] { return false; }, hear);
  for (int i = 0; i < 5; ++i) stage.frame(1);
  EXPECT_EQ(heard, "late ");
  done = true;
  stage.frames(2);
  EXPECT_EQ(heard, "late done ");
  EXPECT_THROW(JXCompletionTimeout::Wrap(1, {}, hear), base::BadArgument);
}

TEST(AsyncChain, EachStepCounts) {
  std::string told;
  JXAsyncChain chain;
  for (const char* name : {"a", "b", "c"}) chain.Enqueue([&told, name] { told += name; });
  chain.BeginProgressReporting([&](const auto& now) { told += " " + std::to_string(now.Percent); });
  for (int i = 0; i < 4; ++i) chain.Next();
  EXPECT_EQ(told, " 33a 66b 100c 133");
}

}  // namespace
}  // namespace game
