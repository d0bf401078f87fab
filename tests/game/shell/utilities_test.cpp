// Small tools of the shell: lists of content, other servers for developers.
#include <gtest/gtest.h>

#include "base/io/files.h"
#include "game/shell/asset_manifest.h"
#include "game/shell/build_info.h"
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

}  // namespace
}  // namespace game
