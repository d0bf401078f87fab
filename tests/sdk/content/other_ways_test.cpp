// Ways to store, check and log content that this game does not use, but other users of the framework do.
#include <gtest/gtest.h>

#include "base/io/files.h"
#include "base/io/zip.h"
#include "sdk/content/hash_util.h"
#include "sdk/content/loggers.h"
#include "sdk/content/manifest_json.h"
#include "sdk/content/pipeline.h"
#include "sdk/content/zip_file_system.h"

namespace sdk::content {
namespace {

TEST(ContentForOthers, AManifestCanBeStoredInTwoForms) {
  const base::TempFolder folder;
  Manifest manifest;
  manifest.BuildTime = 7;
  manifest.Groups.push_back(&manifest.GetOrCreateGroup("Baseline"));
  // The folder a does not exist yet, so saving has to create it.
  ManifestUtil::SaveToDiskZipped(manifest, folder.file("a/manifest.zip"));
  EXPECT_EQ(ManifestUtil::LoadFromDiskZipped(folder.file("a/manifest.zip"), true)->BuildTime, 7);
  for (const bool readable : {false, true}) {
    const std::string file = folder.file(readable ? "readable.json" : "plain.json");
    ManifestUtil::SaveToDiskRaw(manifest, file, readable, true);
    EXPECT_TRUE(ManifestUtil::LoadFromDiskRaw(file, true)->GetGroupByName("baseline"));
    // The same file was saved just above, so this save finds it there and has to fail instead of
    // replacing it.
    EXPECT_THROW(ManifestUtil::SaveToDiskRaw(manifest, file, readable, true), base::Error)
        << "existing files must not be overwritten";
  }
  // The file plain.json holds bare JSON, and the zip loader reports that as an error instead of
  // reading it as text.
  EXPECT_THROW(ManifestUtil::LoadFromDiskZipped(folder.file("plain.json"), true), base::Error);
}

TEST(ContentForOthers, AnArchiveCanBeReadAsAFolder) {
  const base::TempFolder folder;
  base::MemoryStream bytes;
  base::ZipWriter archive;
  archive.add("streets/first.txt", "Oak Street");
  // A zip keeps its directory at the end, and finish writes it, so the bytes can be stored only
  // after this call.
  archive.finish(bytes);
  base::writeFile(folder.file("city.zip"), bytes.bytes());
  const auto disk = std::make_shared<StandardFileSystem>(folder.path());
  const auto city = std::make_shared<ZipFileSystem_FileRef>(FileRef(disk, "city.zip"));
  EXPECT_EQ(FileRef(city, "streets/first.txt").ReadAll(), "Oak Street");
  EXPECT_FALSE(FileRef(city, "streets/second.txt").Exists());

  const auto nowhere = std::make_shared<NonFunctionalFileSystem>("page");
  // Exists promises nothing about reading here: it says yes, yet ReadAll throws.
  EXPECT_TRUE(FileRef(nowhere, "a").Exists());
  EXPECT_THROW(FileRef(nowhere, "a").ReadAll(), base::Error);
}

TEST(ContentForOthers, AFileCanBeCheckedWithoutStoringIt) {
  VerifyOnlyPipeline check(HashUtil::ComputeSHA1HashString("Oak Street"), 10);
  check.write("Oak ");
  // Only 4 of the 10 expected bytes have come so far.
  EXPECT_FALSE(check.HasValidHash());
  check.write("Street");
  EXPECT_TRUE(check.HasValidHash());
  // Reset forgets the 10 bytes counted so far; without it, the next text would fail by its length
  // alone.
  check.Reset();
  check.write("Elm Street");
  EXPECT_FALSE(check.HasValidHash());
}

// The same name exists in loggers_test.cpp; the unnamed namespace keeps the two types apart when
// both are linked.
struct RecordingLogger final : ILogger {
  std::string lines;
  void Log(LogLevel, const std::string& message) override { lines += message + "|"; }
};

TEST(ContentForOthers, EachLogLineReachesEveryLogger) {
  const auto first = std::make_shared<RecordingLogger>(), other = std::make_shared<RecordingLogger>();
  const auto composite = std::make_shared<CompositeLogger>();
  composite->Loggers = {first, other};
  Info(composite, "{0} files", 3);
  EXPECT_EQ(first->lines + other->lines, "3 files|3 files|");
}

}  // namespace
}  // namespace sdk::content
