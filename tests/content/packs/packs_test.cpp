/*
 * Packs a small invented content tree twice by the same rules and checks where a file ends up: in
 * the program, in a bundle, in a group on its own, or in neither bundle nor group. Apart from the
 * build info, each file at first holds its own path as content, so the test can tell which bytes
 * were shipped. The files of a group keep the order of the rules, and the checks rely on this when
 * they pick files by index and compare the two runs.
 */
#include "content/packs/packs.h"

#include <gtest/gtest.h>

#include "base/data/json.h"
#include "base/io/files.h"
#include "engine/scene/assets.h"

namespace content {
namespace {

TEST(Packs, SortTheContentAndNameWhatIsLeftOver) {
  const base::TempFolder built, kept;
  for (const char* path :
       {"made/looks/house_1.mesh", "made/looks/house_drawn.mesh", "made/looks/tree.mesh", "made/ui/theme.json",
        "made/entry/logo.json", "made/Song.wav", "clips/Song.wav", "made/videos/signs.video", "data/game.protodb",
        "text/en_US/game.bytes", "text/fr_FR/game.bytes"}) {
    base::makeFolder(std::string(base::folderOf(built.file(path))));
    base::writeFile(built.file(path), path);
  }
  base::writeFile(built.file("made/entry/build_info.json"), R"({"DlcAppVersion": "3"})");
  // A bundle takes the files that its texts fit, and the first fitting bundle wins. The empty text
  // fits any file, so town.bundle must stand last, or it would empty the others.
  const std::string rules = R"({"assets": ["made", "clips"], "program": ["ui/", "entry/"], "start": ["entry/"],
    "drawn": ["looks/house_drawn"],
    "bundles": {"homes.bundle": ["looks/house"], "sounds.bundle": [".wav"], "town.bundle": [""]},
    "groups": {"Baseline": {"files": ["homes.bundle", "data/game.protodb", "sounds.bundle", "town.bundle", "text/"]},
               "video": {"files": ["videos/signs.video"]}}})";
  const auto run = [&](const std::string& text) { return pack(built.path(), base::parseJson(text), kept.path()); };
  const Packed first = run(rules);
  EXPECT_EQ(first.release.appVersion, "3");
  // The two files in entry/ and the theme in ui/.
  EXPECT_EQ(first.program.size(), 3u);
  // Four names plus two languages, as "text/" stands for both files below it.
  ASSERT_EQ(first.release.groups[0].files.size(), 6u);
  EXPECT_EQ(first.release.groups[0].files[5].path, "text/fr_FR/game.bytes") << "every language is shipped";
  EXPECT_TRUE(first.release.groups[0].files[1].meta["serverVersionInfo"].isText());
  const auto& film = first.release.groups[1].files.at(0);  // a file named on its own is shipped unchanged
  EXPECT_EQ(film.bytes, "made/videos/signs.video");
  EXPECT_TRUE(film.isReadInPlace && !film.isCompressed);
  base::writeFile(kept.file("bundle"), first.release.groups[0].files[0].bytes);
  const auto homes = engine::openBundle(kept.file("bundle"));
  EXPECT_TRUE(homes->contains("looks/house_1"));
  EXPECT_FALSE(homes->contains("looks/tree"));
  EXPECT_FALSE(homes->contains("looks/house_drawn")) << "the game does not need it";
  base::writeFile(kept.file("rest"), first.release.groups[0].files[3].bytes);
  const auto town = engine::openBundle(kept.file("rest"));
  EXPECT_TRUE(town->contains("looks/tree"));
  EXPECT_TRUE(town->contains("ui/theme")) << "installed games may have an older one";
  EXPECT_FALSE(town->contains("entry/logo")) << "only the start shows it";
  EXPECT_FALSE(town->contains("looks/house_1")) << "it belongs to the first bundle that takes it";

  // One changed house changes one bundle. If two folders have a file of the same name, only the first one's is packed.
  base::writeFile(built.file("made/looks/house_1.mesh"), "another roof");
  base::writeFile(built.file("clips/Song.wav"), "another tune");
  const Packed second = run(rules);
  for (size_t i = 0; i < 4; ++i) {
    EXPECT_EQ(second.release.groups[0].files[i].bytes == first.release.groups[0].files[i].bytes, i != 0)
        << first.release.groups[0].files[i].path;
  }
  // First no group ships homes.bundle any more, then the texts with looks/barn fit no file. Both
  // are refused instead of leaving something out in silence.
  EXPECT_THROW(run(base::replaceAll(rules, "\"homes.bundle\", \"data", "\"data")), base::BadArgument);
  EXPECT_THROW(run(base::replaceAll(rules, "looks/house", "looks/barn")), base::BadArgument);
}

}  // namespace
}  // namespace content
