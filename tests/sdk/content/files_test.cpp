// The places where content files are stored.
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "base/io/files.h"
#include "base/io/zip.h"
#include "base/tasks/clock.h"
#include "sdk/content/bulk_file_deleter.h"
#include "sdk/content/crash_counter.h"
#include "sdk/content/hash_util.h"
#include "sdk/content/http_file_system.h"
#include "sdk/content/pipeline.h"
#include "sdk/content/write_only_streams.h"
#include "sdk/content/zip_file_system.h"
#include "sdk/forms/ram_file_system.h"
#include "tests/kit/error_message.h"
#include "tests/kit/tls_proxy.h"
#include "tests/kit/web_server.h"

namespace sdk::content {
namespace {

// However busy the machine, no answer comes too late.
struct StillClock {
  // The manual clock is tied to this hold, so a test needs the struct as a named local. It stands
  // first there, which makes it the last to be destroyed, after the servers that ran under it.
  const base::Hold usesClock = base::useClock(std::make_shared<base::ManualClock>());
};

TEST(ContentFiles, NoPathLeavesItsFolder) {
  const base::TempFolder folder;
  const auto files = std::make_shared<StandardFileSystem>(folder.file("DLC"), true);
  EXPECT_GT(files->GetFreeDiskSpace(), 0);  // even before the folder exists
  // Neither DLC nor sub exists yet, so this write has to create both.
  files->ReplaceFile("sub/x.bin", "abc");
  FileRef(files, "sub/x.bin").CopyTo(FileRef(files, "a.bin"));
  ASSERT_EQ(files->ListAllFiles().size(), 2u);
  EXPECT_EQ(files->ListAllFiles()[1].Path(), "sub/x.bin");
  // The FileRef constructor itself throws, before anything is opened. The path sub/../../x goes
  // one folder down and two up, so it ends beside the root. Backslashes and drive letters are
  // refused on every platform.
  for (const char* outside : {"../x", "sub/../../x", "/etc/passwd", "..\\x", "C:\\x", ""}) {
    EXPECT_THROW(FileRef(files, outside), base::BadArgument) << outside;
  }
  // Built without the flag, this one may not create its missing folder, so even FileMode::Create
  // fails with an IoError.
  const auto strict = std::make_shared<StandardFileSystem>(folder.file("none"));
  EXPECT_THROW(strict->Open("sub/x", FileMode::Create, FileAccess::Write, FileShare::None), base::IoError);
  EXPECT_THROW(files->Open("none", FileMode::Open, FileAccess::ReadWrite, FileShare::None), base::IoError);

  BulkFileDeleter sweep(nullptr, files);
  sweep.Keep(FileRef(files, "a.bin"));
  sweep.DeleteAllFilesNotInFilesToKeep();
  EXPECT_EQ(files->ListAllFiles().size(), 1u);
}

TEST(ContentFiles, AHostOfTheListNeedsNoAuthority) {
  const StillClock clock;
  kit::WebServer server;
  server.on("a.bytes", {200, "abc"});
  // The front presents a certificate from an unknown authority, so a read can succeed only through
  // the validator's list of hashes.
  const kit::TlsProxy front(server.loop(), server.port(), kit::Certificate::UnknownAuthority);
  const auto host = std::make_shared<HttpFileSystem>(nullptr, front.url(), 2000, 1000);
  const auto read = [&](const LoggerPtr& log, std::set<std::string> trusted) {
    host->CertificateValidator = std::make_shared<SslCertificateValidator>(log, std::move(trusted));
    return FileRef(host, "a.bytes").ReadAll();
  };
  const auto log = std::make_shared<RamLogger>();
  EXPECT_THROW(read(log, {"00"}), base::HttpFailure);
  // The refused read logs the certificate's hash as its last word. Everything after the last space
  // therefore goes into the list unchanged, and the second read succeeds.
  const std::string line = log->GetAllLinesAsOneString();
  EXPECT_EQ(read(nullptr, {line.substr(line.rfind(' ') + 1)}), "abc");
}

TEST(ContentFiles, AnArchiveCanBeReadAsAFolder) {
  const base::TempFolder folder;
  base::MemoryStream bytes;
  base::ZipWriter archive;
  archive.add("streets/first.txt", "Oak Street");
  archive.finish(bytes);
  base::writeFile(folder.file("city.zip"), bytes.bytes());
  const auto disk = std::make_shared<StandardFileSystem>(folder.path());
  const auto city = std::make_shared<ZipFileSystem_FileRef>(FileRef(disk, "city.zip"));
  EXPECT_EQ(FileRef(city, "streets/first.txt").ReadAll(), "Oak Street");
  EXPECT_FALSE(FileRef(city, "streets/second.txt").Exists());

  const auto nowhere = std::make_shared<NonFunctionalFileSystem>("page");
  EXPECT_TRUE(FileRef(nowhere, "a").Exists());
  EXPECT_THROW(FileRef(nowhere, "a").ReadAll(), base::Error);
}

TEST(ContentFiles, AFileCanBeCheckedWithoutStoringIt) {
  // The expected length of 10 is the 4 bytes of "Oak " plus the 6 of "Street", so the check stays
  // negative after the first write.
  VerifyOnlyPipeline check(HashUtil::ComputeSHA1HashString("Oak Street"), 10);
  check.write("Oak ");
  EXPECT_FALSE(check.HasValidHash());
  check.write("Street");
  EXPECT_TRUE(check.HasValidHash());
  check.Reset();
  // This text also has 10 bytes, so only the hash can tell it apart.
  check.write("Elm Street");
  EXPECT_FALSE(check.HasValidHash());
}

TEST(ContentFiles, AnArchiveIsReadByOneAtATime) {
  base::ZipWriter writer;
  writer.add("assets/a.bytes", "first");
  writer.add("assets/b/c.bytes", "second");
  const base::TempFolder folder;
  auto bytes = std::make_shared<base::MemoryStream>();
  writer.finish(*bytes);
  base::writeFile(folder.file("base.apk"), bytes->bytes());

  const auto archive = std::make_shared<ZipFileSystem_Stream>(bytes);
  EXPECT_TRUE(archive->FileExists("assets/a.bytes"));
  EXPECT_FALSE(archive->FileExists("assets/A.bytes"));
  EXPECT_THROW(FileRef(archive, "assets/A.bytes").ReadAll(), base::IoError) << "as on a disk";
  // Both readers share one stream, so a reader must give it back when it ends. Reading the later
  // entry first also shows that each read finds its own position.
  EXPECT_EQ(FileRef(archive, "assets/b/c.bytes").ReadAll(), "second");
  EXPECT_EQ(FileRef(archive, "assets/a.bytes").ReadAll(), "first");  // the other reader has returned the stream

  // As installed on a phone, whatever part of the installation the path names.
  const auto installed =
      std::make_shared<StreamingAssetsFileSystem>("jar:file://" + folder.file("other.apk") + "!/assets");
  // No other.apk was ever written. The entry comes from base.apk in the same folder, and the part
  // after the exclamation mark turns b/c.bytes into assets/b/c.bytes.
  EXPECT_EQ(FileRef(installed, "b/c.bytes").ReadAll(), "second");
  EXPECT_EQ(FileRef(installed, "b/c.bytes").Length(), 6);
  EXPECT_THROW(installed->Open("a.bytes", FileMode::Open, FileAccess::ReadWrite, FileShare::None), base::BadOperation);
}

TEST(ContentFiles, AHostIsAskedWhetherAFileExists) {
  const StillClock clock;
  kit::WebServer server;
  for (const int status : {200, 204, 404, 410, 500}) server.on(std::to_string(status), {status, ""});
  const auto log = std::make_shared<RamLogger>();
  HttpFileSystem host(log, server.url() + "//", 1000, 1000);
  EXPECT_EQ(host.GetFullPath("a/b"), server.url("a/b"));
  EXPECT_TRUE(host.FileExists("200"));
  // 204 is a success code but brings no file, so it counts as absent like 404 and 410. A 500 says
  // nothing about the file and must throw instead of returning false.
  for (const char* status : {"204", "404", "410"}) EXPECT_FALSE(host.FileExists(status)) << status;
  EXPECT_THROW(host.FileExists("500"), base::HttpFailure);
  host.Open("200", FileMode::Open, FileAccess::Read, FileShare::None);
  EXPECT_THROW(host.GetFileLength("404"), base::HttpFailure);
  for (const std::string& line :
       {"HttpFileStream(HEAD " + server.url("200") + "): Got response: HttpStatusCode.OK (200)",
        "GetFileLength(HEAD " + server.url("404") + "): Got response: HttpStatusCode.NotFound (404)"})
    EXPECT_THAT(log->GetAllLinesAsOneString(), testing::HasSubstr(line));
  server.setUnreachable(true);
  EXPECT_THROW(host.FileExists("200"), base::HttpFailure);
  // BadOperation rather than HttpFailure, although the server cannot be reached: the sharing mode
  // is refused before any request is made.
  EXPECT_THROW(host.Open("200", FileMode::Open, FileAccess::Read, FileShare::Read), base::BadOperation);
}

TEST(ContentFiles, StartsThatNeverEndedAreCounted) {
  const auto files = std::make_shared<RamFileSystem>("n");
  const CrashCounter counter(FileRef(files, "crashCount.bin"));
  EXPECT_EQ(counter.Increment(), 1);
  EXPECT_EQ(counter.Increment(), 2);
  // The count is four bytes, lowest first. The explicit length is needed since the literal holds
  // zero bytes, and a plain C string would end at the first one.
  EXPECT_EQ(counter.File().ReadAll(), std::string("\2\0\0\0", 4));
  counter.Clear();
  counter.Clear();
  EXPECT_EQ(counter.Increment(), 1);
  files->ReplaceFile("crashCount.bin", "xy");
  EXPECT_THROW(counter.Increment(), base::BadFormat);
}

TEST(ContentFiles, AStreamIsAskedBeforeWorkBegins) {
  const base::TempFolder folder;
  const auto files = std::make_shared<StandardFileSystem>(folder.path());
  base::ZipWriter writer;
  writer.add("a", "first");
  writer.finish(*files->Open("a.zip", FileMode::Create, FileAccess::Write, FileShare::None));
  const auto archive = std::make_shared<ZipFileSystem_FileRef>(FileRef(files, "a.zip"));
  files->ReplaceFile("plain", "plain");
  const auto open = [&](FileAccess access) { return files->Open("plain", FileMode::Open, access, FileShare::None); };
  struct Line final : base::MemoryStream {
    bool canSeek() const override { return false; }
  };

  const std::string reading = "upport reading.", writing = "upport writing.", seeking = "upport seeking.";
  struct Case {
    const char* name;
    StreamPtr stream;
    std::string copy, shift, unpack;  // what each function complains about; empty: nothing
  };
  // The unpacked entry can neither write nor seek, and the shift complains about writing, so
  // writing is checked before seeking.
  for (const Case& test : {
           Case{"to read", open(FileAccess::Read), "", writing, ""},
           Case{"to write", open(FileAccess::Write), reading, reading, reading},
           Case{"both", open(FileAccess::ReadWrite), "", "", ""},
           Case{"unpacked", FileRef(archive, "a").Open(FileMode::Open, FileAccess::Read, FileShare::None), "", writing,
                seeking},
           Case{"a line", std::make_shared<Line>(), "", seeking, seeking},
           Case{"a fork", std::make_shared<ForkStream>(std::vector<base::Stream*>()), reading, reading, reading},
       }) {
    base::MemoryStream other;
    const auto misses = [&](const std::string& complaint, auto&& work) {
      // An empty complaint needs its own branch, because every string ends with the empty one and
      // a thrown error would pass unnoticed.
      const std::string message = kit::errorMessageOf(work);
      EXPECT_TRUE(complaint.empty() ? message.empty() : message.ends_with(complaint)) << test.name << ": " << message;
    };
    misses(test.copy, [&] { StreamUtil::Copy(*test.stream, other); });
    misses(test.shift, [&] { StreamUtil::ShiftAndTruncate(*test.stream, 0, 0); });
    // None of these streams holds an archive, yet two are accepted: the constructor looks at what
    // a stream can do, not at what it contains.
    misses(test.unpack, [&] { ZipFileSystem_Stream{test.stream}; });
  }
}

TEST(ContentFiles, StreamsCheckTheirHashAndCanBeStopped) {
  Sha1VerifierStream verifier("a9993e364706816aba3e25717850c26c9cd0d89d", 3);  // of "abc"
  verifier.write("ab"), verifier.write("c");
  EXPECT_TRUE(verifier.HasValidHash());
  verifier.write("d");
  EXPECT_FALSE(verifier.HasValidHash());
  verifier.Reset();
  verifier.write("abc");
  EXPECT_TRUE(verifier.HasValidHash());

  EXPECT_TRUE(Sha1VerifierStream("da39a3ee5e6b4b0d3255bfef95601890afd80709", 0).HasValidHash()) << "an empty file";

  AsyncControlHandle control;
  base::MemoryStream source("0123456789"), target;
  // The buffer's size sets the pieces: 0123, 4567, 89. The callback runs after each piece and
  // suspends at the second, so the exception leaves 8 bytes in the target.
  char buffer[4];
  int pieces = 0;
  const std::function<void()> copied = [&] {
    if (++pieces == 2) control.State = AsyncControlState::Suspend;
  };
  EXPECT_THROW(StreamUtil::Copy(source, target, {buffer, &control, &copied}), AsyncControlException);
  EXPECT_EQ(target.bytes(), "01234567");
  // Keeps 4 bytes from offset 3: of 01234567 that is 3456, moved to the front, and the rest is cut
  // off.
  StreamUtil::ShiftAndTruncate(target, 3, 4, buffer);
  EXPECT_EQ(target.bytes(), "3456");
}

}  // namespace
}  // namespace sdk::content
