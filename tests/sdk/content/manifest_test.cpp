/*
 * Follows a manifest from text to a chosen release: it is written and read back as JSON, stored
 * raw or zipped, then picked by a loader from several files. The loader's tests share a fixture
 * that writes small zipped manifests into a temporary folder and builds a fresh loader for each
 * call. The saved manifest.zip carries over from one call to the next, and a successful load may
 * replace it. So the order of steps matters, and some tests write that file again before the next
 * load. The last test publishes releases and checks which files stay.
 */
#include <gtest/gtest.h>

#include "base/io/files.h"
#include "base/io/zip.h"
#include "base/tasks/clock.h"
#include "content/release/release.h"
#include "sdk/content/batch.h"
#include "sdk/content/hash_util.h"
#include "sdk/content/manifest_json.h"
#include "sdk/content/manifest_loader.h"
#include "sdk/content/work_queue.h"

namespace sdk::content {
namespace {

const std::string kHash(40, 'A');

Manifest sampleManifest() {
  Manifest manifest;
  manifest.BuildTime = 5;
  manifest.AppVersion = "1";
  ManifestGroup& data = manifest.GetOrCreateGroup("ProtoDB");
  ManifestFile file;
  file.Path = "data/game.protodb";
  file.Meta = base::Value::map({{"serverVersionInfo", "7"}});
  file.PublishLocation = PublishLocation::Download;
  file.Compress = true;
  file.Hash = kHash;
  file.Size = 9;
  file.CompressedHash = std::string(40, 'B');
  file.CompressedSize = 5;
  data.Files.push_back(file);
  // Shared is created here and found again by the calls below. Groups refer to each other by
  // pointer, so creating one must not move another: data is still used afterwards.
  data.Groups.push_back(&manifest.GetOrCreateGroup("Shared"));  // described further below
  manifest.Groups = {&data, &manifest.GetOrCreateGroup("Shared")};
  manifest.GetOrCreateGroup("Shared").Groups.push_back(&data);
  return manifest;
}

TEST(ContentManifest, ReadsWhatItWrote) {
  std::string hash;
  const std::string text = ManifestSerializer::Serialize(sampleManifest(), false, &hash);
  // The two groups need each other, so they are written as names. Lists that were never filled are
  // left out: Shared has no files key.
  EXPECT_EQ(text, R"({"buildTime":5,"appVersion":"1","hash":")" + hash +
                      R"(","groups":[{"name":"ProtoDB","files":[{"path":"data/game.protodb",)"
                      R"("meta":{"serverVersionInfo":"7"},"publishLocation":"download","compress":true,"hash":")" +
                      kHash + R"(","size":9,"chash":")" + std::string(40, 'B') +
                      R"(","csize":5}],"groups":["Shared"]},{"name":"Shared","groups":["ProtoDB"]}]})");
  const auto manifest = ManifestDeserializer::Deserialize(text, true);
  EXPECT_EQ(manifest->Hash, hash);
  EXPECT_EQ(ManifestDeserializer::Deserialize("\xEF\xBB\xBF" + text, true)->Hash, hash)
      << "some editors add this mark at the start";
  const ManifestGroup* data = manifest->GetGroupByName("protodb");
  ASSERT_TRUE(data);
  ASSERT_TRUE(data->GetFileByPath("DATA/game.protodb")->IsEqualTo(sampleManifest().Groups[0]->Files[0]));
  base::OrderedSet<const ManifestGroup*> needed;
  data->GetRecursiveDependencies(needed);  // a cycle: the group itself comes last
  EXPECT_EQ(needed.size(), 2u);
  EXPECT_EQ((*needed.begin())->Name, "Shared");
}

TEST(ContentManifest, KeepsEmptyListsAndNamesDuplicates) {
  const std::string text = R"({"hash":"##HASH_PLACEHOLDER##","groups":[{"name":"A","files":[],"groups":[]},)"
                           R"({"name":"","files":[{"path":"","publishLocation":"client"}]}]})";
  // The placeholder is no real hash, so the check is switched off here. Empty lists and empty
  // names must come out as they went in, since an empty list is not the same as a missing one.
  EXPECT_EQ(ManifestSerializer::Serialize(*ManifestDeserializer::Deserialize(text, false)), text);
  Manifest manifest;
  for (const char* name : {"c", "b", "A", "A", "b"}) manifest.Groups.push_back(&manifest.GetOrCreateGroup(name));
  try {
    manifest.AssertNoDuplicateGroupNames();
    FAIL();
  } catch (const base::BadOperation& error) {
    // The names come in the order of their first appearance: b stands before A in the list,
    // although the second A comes before the second b.
    EXPECT_EQ(error.message(), "Manifest contains groups with the same name: \"b\" \"A\"");
  }
}

TEST(ContentManifest, NoticesEveryChange) {
  std::string hash;
  const std::string text = ManifestSerializer::Serialize(sampleManifest(), false, &hash);
  // The hash is compared with its case, unlike in HashUtil::HashesAreEquivalent, so the same
  // digits in small letters are refused.
  std::string lower = hash;
  for (char& c : lower) c = static_cast<char>(std::tolower(c));
  const std::string cases[] = {
      base::replaceAll(text, "\"size\":9", "\"size\":8"),
      base::replaceAll(text, hash, lower),
      base::replaceAll(text, hash, ""),
      base::replaceAll(text, "\"" + hash + "\"", "null"),
      base::replaceAll(text, "\"" + hash + "\"", "5"),
      base::replaceAll(text, "\"publishLocation\":\"download\"", "\"publishLocation\":\"moon\""),
      ManifestSerializer::Serialize(sampleManifest()),  // without its hash
      text.substr(0, text.size() / 2),
      "<html>502</html>",
      "",
  };
  for (const std::string& broken : cases) {
    EXPECT_THROW(ManifestDeserializer::Deserialize(broken, true), base::Error) << broken;
  }
}

TEST(ContentManifest, CanBeStoredInTwoForms) {
  const base::TempFolder folder;
  Manifest manifest;
  manifest.BuildTime = 7;
  manifest.Groups.push_back(&manifest.GetOrCreateGroup("Baseline"));
  ManifestUtil::SaveToDiskZipped(manifest, folder.file("a/manifest.zip"));
  EXPECT_EQ(ManifestUtil::LoadFromDiskZipped(folder.file("a/manifest.zip"), true)->BuildTime, 7);
  for (const bool readable : {false, true}) {
    const std::string file = folder.file(readable ? "readable.json" : "plain.json");
    ManifestUtil::SaveToDiskRaw(manifest, file, readable, true);
    EXPECT_TRUE(ManifestUtil::LoadFromDiskRaw(file, true)->GetGroupByName("baseline"));
    EXPECT_THROW(ManifestUtil::SaveToDiskRaw(manifest, file, readable, true), base::Error)
        << "existing files must not be overwritten";
  }
  EXPECT_THROW(ManifestUtil::LoadFromDiskZipped(folder.file("plain.json"), true), base::Error);
}

TEST(ContentManifest, PutsTheHashIntoTheName) {
  // The hash goes before the last dot of the file name only. In a.b/c the dot belongs to the
  // folder, so the hash is appended, and in .hidden it comes before the leading dot.
  const std::pair<std::string, std::string> cases[] = {
      {"bundles/city.bundle", "bundles/city_AB.bundle"}, {"data/defs", "data/defs_AB"}, {"a.b/c", "a.b/c_AB"},
      {"x/archive.tar.gz", "x/archive.tar_AB.gz"},       {".hidden", "_AB.hidden"},     {"", "_AB"}};
  for (const auto& [path, name] : cases) EXPECT_EQ(ManifestFile::MakeHashedPath(path, "AB"), name);
  // The first argument is hexadecimal text, the second raw bytes: aB stands for the one byte AB. G
  // is no such digit, and aBc has an odd number of them.
  EXPECT_TRUE(HashUtil::HashesAreEquivalent("aB", "\xAB"));
  EXPECT_FALSE(HashUtil::HashesAreEquivalent("aG", "\xAB"));
  EXPECT_FALSE(HashUtil::HashesAreEquivalent("aBc", "\xAB"));
}

class Manifests : public testing::Test {
 protected:
  // The defaults describe a manifest that loadManifest accepts, so a test changes only the
  // property it is about.
  FileRef writeManifest(const std::string& name, int64_t buildTime, const std::string& path = "a.bytes",
                        const std::string& hash = kHash, const std::string& version = "1", int64_t size = 0) {
    Manifest manifest;
    manifest.BuildTime = buildTime;
    manifest.AppVersion = version;
    ManifestGroup& group = manifest.GetOrCreateGroup("Baseline");
    ManifestFile file;
    file.Path = path;
    if (!hash.empty()) file.Hash = hash;
    file.Size = size;
    group.Files.push_back(file);
    manifest.Groups.push_back(&group);
    base::MemoryStream archive;
    ManifestUtil::SaveToZip(manifest, archive);
    files->ReplaceFile(name, archive.bytes());
    return FileRef(files, name);
  }
  ManifestPtr loadManifest(std::vector<FileRef> candidates, std::vector<FileRef> fallbacks = {}) {
    ManifestLoader_Zip loader(config, savedManifest);
    for (const FileRef& file : candidates) loader.PrimaryFileRefs.push_back(file);
    loader.FallbackFileRefs = std::move(fallbacks);
    loader.RequireManifestAppVersion = "1";
    const ManifestPtr manifest = loader.Load(true, &loadedFrom);
    rejectedCount = loader.Exceptions.size();
    return manifest;
  }

  base::TempFolder folder;
  const std::shared_ptr<StandardFileSystem> files = std::make_shared<StandardFileSystem>(folder.path(), true);
  const DlcFrameworkConfigPtr config = std::make_shared<DlcFrameworkConfig>();
  const FileRef savedManifest{files, "manifest.zip"};
  std::optional<FileRef> loadedFrom;
  size_t rejectedCount = 0;
};

TEST_F(Manifests, TheNewestReadableOneIsKept) {
  EXPECT_FALSE(loadManifest({}));
  EXPECT_FALSE(loadedFrom);
  const FileRef old = writeManifest("old.zip", 3), fresh = writeManifest("fresh.zip", 9);
  // The build time decides, not the order: 3, 9 and 5 give 9. The winner is then copied over the
  // saved manifest byte for byte, which the next load relies on.
  EXPECT_EQ(loadManifest({old, fresh, writeManifest("mid.zip", 5)})->BuildTime, 9);
  EXPECT_EQ(*loadedFrom, fresh);
  EXPECT_EQ(savedManifest.ReadAll(), fresh.ReadAll());
  EXPECT_EQ(loadManifest({old})->BuildTime, 9);  // the saved one
  EXPECT_EQ(*loadedFrom, savedManifest);
  // The comma operator loads first and reads loadedFrom afterwards. At equal times the offered
  // file wins over the saved one.
  EXPECT_EQ(*(loadManifest({writeManifest("equal.zip", 9)}), loadedFrom), FileRef(files, "equal.zip"));
}

TEST_F(Manifests, ADateInTheFarFutureDoesNotBlockOthers) {
  const FileRef fresh = writeManifest("fresh.zip", 9);
  // About three years ahead of the clock: such a saved manifest gives way to one with the time 9.
  // That load overwrites it, so it is written again below.
  writeManifest("manifest.zip", static_cast<int64_t>(base::utcNow().unixSeconds()) + 3 * 366 * 24 * 3600);
  EXPECT_EQ(loadManifest({fresh})->BuildTime, 9);
  const int64_t futureTime = static_cast<int64_t>(base::utcNow().unixSeconds()) + 3 * 366 * 24 * 3600;
  writeManifest("manifest.zip", futureTime);
  EXPECT_EQ(loadManifest({writeManifest("next.zip", futureTime + 60)})->BuildTime, futureTime + 60)
      << "the device's clock is years behind";
  writeManifest("manifest.zip", INT64_MAX);
  EXPECT_EQ(loadManifest({})->BuildTime, INT64_MAX);
  EXPECT_EQ(loadManifest({fresh})->BuildTime, 9);
  // The saved one has the time 9 since the load before, and a misdated offer does not displace it.
  EXPECT_EQ(loadManifest({writeManifest("misdated.zip", INT64_MAX)})->BuildTime, 9);
  writeManifest("manifest.zip", INT64_MAX);
  ::content::writeRelease({.appVersion = "1"}, folder.path());  // the next release of the same publisher
  // The release went to the folder of manifest.zip, so the saved manifest is now the new one. No
  // time can exceed INT64_MAX, so the publisher has to go back to a smaller one.
  EXPECT_LT(loadManifest({})->BuildTime, INT64_MAX);
}

// Otherwise, such a device would open an old release, or never get a new one.
TEST_F(Manifests, TheNewestIsKeptWhateverTheClockSays) {
  const int64_t installed = 1'750'000'000, next = installed + 86400 * 500;
  writeManifest("manifest.zip", installed);
  const FileRef fresh = writeManifest("fresh.zip", next);
  // The first two years lie before both manifests, August 2025 lies between installed and next,
  // and 2090 after both.
  for (const int year : {1970, 2000, 2025, 2090}) {
    const base::Hold clock = base::useClock(
        std::make_shared<base::ManualClock>(base::Date::of(year, 8, 1, 0, 0, 0, 0, base::DateKind::Utc)));
    writeManifest("manifest.zip", installed);
    EXPECT_EQ(loadManifest({fresh})->BuildTime, next) << year;
  }
}

// A tiny archive must not fill the memory, and a list of groups must not take minutes or the whole stack.
TEST_F(Manifests, EndlessOnesAreSkipped) {
  writeManifest("manifest.zip", 3);
  Manifest chain;
  chain.BuildTime = 9;
  chain.AppVersion = "1";
  for (int i = 0; i < 6000; ++i) {
    chain.Groups.push_back(&chain.GetOrCreateGroup(std::to_string(i)));
    // Each group needs the next, which makes a chain 6000 deep: a walk that called itself for each
    // link could use up the stack.
    if (i > 0) chain.Groups[static_cast<size_t>(i) - 1]->Groups.push_back(chain.Groups.back());
  }
  Manifest large;
  large.BuildTime = 9;
  large.AppVersion = "1";
  large.Meta = std::string(20 << 20, ' ');
  for (const Manifest* manifest : {&chain, &large}) {
    base::MemoryStream archive;
    ManifestUtil::SaveToZip(*manifest, archive);
    files->ReplaceFile("vast.zip", archive.bytes());
    EXPECT_EQ(loadManifest({FileRef(files, "vast.zip")})->BuildTime, 3);
    EXPECT_EQ(rejectedCount, 1u);
  }
}

TEST_F(Manifests, NeedAConfiguration) {
  EXPECT_THROW(ManifestLoader_Zip(nullptr, FileRef(files, "manifest.zip")), base::NoObject);
  EXPECT_THROW(Batch(nullptr, "startup"), base::NoObject);
  EXPECT_THROW(SingleBatchWorkQueue(nullptr, nullptr), base::NoObject);
}

TEST_F(Manifests, UnplayableOnesAreSkipped) {
  writeManifest("manifest.zip", 3);
  files->ReplaceFile("page.zip", "<html>Bad gateway</html>");
  const std::string whole = writeManifest("whole.zip", 9).ReadAll();
  // A zip ends with its directory, so without the last 40 bytes its entries cannot be found.
  files->ReplaceFile("cut.zip", whole.substr(0, whole.size() - 40));
  // Those that can be read carry the time 9 and would beat the saved 3 if they were accepted. The
  // hash becomes part of a hashed file name, so it matters like a path. In inside.zip the path
  // wants a folder where the saved manifest is a file.
  const FileRef cases[] = {
      FileRef(files, "page.zip"),
      FileRef(files, "cut.zip"),
      writeManifest("up.zip", 9, "../../.bashrc"),
      writeManifest("rooted.zip", 9, "/etc/passwd"),
      writeManifest("hash.zip", 9, "a.bytes", "/../../x"),
      writeManifest("backslash.zip", 9, "a\\..\\..\\b.bytes"),
      writeManifest("none.zip", 9, "a.bytes", ""),
      writeManifest("inside.zip", 9, "manifest.zip/a.bytes"),
      writeManifest("texts.zip", 9, "a.bytes", kHash, "1", 20 << 20),  // they are read as a whole
      writeManifest("vast.zip", 9, "a.bundle", kHash, "1", INT64_MAX),
      writeManifest("negative.zip", 9, "a.bundle", kHash, "1", -1),  // it would unpack without a limit
  };
  for (const FileRef& file : cases) {
    EXPECT_EQ(loadManifest({file})->BuildTime, 3) << file.Path();
    EXPECT_EQ(rejectedCount, 1u) << file.Path();
  }
  EXPECT_EQ(loadManifest({writeManifest("later.zip", 9, "a.bytes", kHash, "2")})->BuildTime, 3);  // for another program
  // With the saved one gone, the load has to pass a broken candidate and a broken fallback to
  // reach whole.zip.
  savedManifest.Delete();
  EXPECT_EQ(loadManifest({cases[0]}, {cases[1], FileRef(files, "whole.zip")})->BuildTime, 9);
}

TEST(Releases, KeepWhatIsBeingFetchedAndNoMore) {
  const base::TempFolder folder;
  const auto names = [&] {
    std::vector<std::string> found = base::listFiles(folder.path());
    return found.size();
  };
  ::content::Release release{.appVersion = "1"};
  release.groups.push_back({.name = "Baseline", .files = {{.path = "a.bytes", .bytes = "one", .isCompressed = true}}});
  const auto publish = [&](const std::string& bytes) {
    release.groups[0].files[0].bytes = bytes;
    ::content::writeRelease(release, folder.path());
    return ManifestUtil::LoadFromDiskZipped(folder.file("manifest.zip"));
  };
  const auto first = publish("one"), again = publish("one"), second = publish("two");
  EXPECT_EQ(first->BuildTime, again->BuildTime);  // nothing changed: no new release
  EXPECT_GT(second->BuildTime, first->BuildTime);
  // These are manifest.zip and the files for one and two: the previous release stays, since
  // someone may still be fetching it. After three, the file for one is gone, so the count is 3
  // again.
  EXPECT_EQ(names(), 3u);
  publish("three");
  EXPECT_EQ(names(), 3u);
  release.groups[0].files[0].path = "../a.bytes";
  EXPECT_THROW(::content::writeRelease(release, folder.path()), base::BadArgument);
  release.groups[0].files[0] = {.path = "a.bytes"};
  EXPECT_THROW(::content::writeRelease(release, folder.path()), base::BadArgument);
}

}  // namespace
}  // namespace sdk::content
