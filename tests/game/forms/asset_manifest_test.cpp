/*
 * Checks that a manifest survives being parsed, written and parsed again, and that several
 * manifests merge into one. ParseOrNull turns text into a manifest and gives no value when the end
 * of the text is missing. Merge and MergeLists then compare file names with their 32-character
 * hash left out.
 */
#include "game/forms/asset_manifest.h"

#include <gtest/gtest.h>

namespace game {
namespace {

const std::string kOld(32, 'a'), kNew(32, 'b'), kGone(32, '0');

TEST(AssetManifest, ReadsWhatItWritesAndRefusesWhatIsCutOff) {
  // The spaces around en.json, the carriage returns and the blank line are dropped, "a:b" is
  // listed as "a", and the Bundle without a name adds nothing.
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
  // Merge skips the empty entry. The town bundle of set 2 replaces that of set 1, while park
  // survives from set 1. Set 3 asks for an app version and contributes nothing, so "other" is
  // missing from the result.
  const std::optional<JXAssetManifest> sets[] = {set(1, "Bundle:town_" + kOld + "\nBundle:park\n"), std::nullopt,
                                                 set(2, "Bundle:town_" + kNew + "\n"),
                                                 set(3, "AppVersionRequiredByDLC:9\nBundle:other\n")};
  EXPECT_EQ(JXAssetManifest::Merge(sets)->AllAssetBundles, (JXAssetManifest::Names{"town_" + kNew, "park"}));
  EXPECT_FALSE(JXAssetManifest::Merge({}));

  std::vector<std::pair<std::string, int>> sizes = {{"town_" + kNew, 2}};
  // What is already in the list wins: town keeps its size 2, and park is appended.
  JXAssetManifest::MergeLists(sizes, {{"town_" + kOld, 1}, {"park", 3}}, [](const auto& one) { return one.first; });
  EXPECT_EQ(sizes, (std::vector<std::pair<std::string, int>>{{"town_" + kNew, 2}, {"park", 3}}));
}

}  // namespace
}  // namespace game
