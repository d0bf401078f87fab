// Downloads of releases from the content host to the device, over an unreliable connection.
#include <gtest/gtest.h>

#include <future>
#include <random>
#include <set>
#include <thread>

#include "backend/services/table.h"
#include "base/data/compress.h"
#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "base/tasks/pool.h"
#include "content/release/release.h"
#include "sdk/content/batch_prioritization_system.h"
#include "sdk/content/http_file_system.h"
#include "sdk/content/manifest_json.h"
#include "sdk/forms/ram_file_system.h"
#include "tests/kit/content_faults.h"
#include "tests/kit/wait.h"
#include "tests/kit/web_server.h"

namespace sdk::content {
namespace {

// The same seed gives the same bytes. The characters lie between 32 and 95, as the remainder is at
// most 63.
std::string seededBytes(size_t size, unsigned seed) {  // compresses badly, so packed files are long enough to cut
  std::mt19937 random(seed);
  std::string bytes(size, '\0');
  for (char& c : bytes) c = static_cast<char>(random() % 64 + 32);
  return bytes;
}

// Waits for what `thread` downloads. Fails at once if the thread has ended before: nothing more would come.
template <class Reached>
void waitFor(Reached&& reached, FetchThread& thread, kit::Place place = kit::Place::current()) {
  // Ends in one of three ways: the goal is reached, the thread has stopped, or the limit is used
  // up.
  for (const kit::WaitLimit limit(place);; limit.check()) {
    const bool ended = thread.WaitForExit(0);  // asked first, as it may reach the goal and end in between
    if (reached()) return;
    if (ended) throw base::BadOperation("The download stopped too early, at line " + std::to_string(place.line) + ".");
    std::this_thread::yield();
  }
}

// Publishes a small release to a folder that a backend serves, and downloads it to a device made
// of two more folders: what came packaged with the game, and what it has fetched. deviceConfig()
// describes the device, fetchGroup() runs one download to its end, and expectWhole() compares the
// result with the release. Calling fetchGroup() again with a new config is like starting the game
// again: only the files on the disk are left from before.
class Fetching : public testing::Test {
 protected:
  Fetching() {
    // The tests count on this order: number 0 is the packed file, which is unpacked on the device,
    // and number 1 the larger one, which is stored as it is.
    release.groups.push_back(
        {.name = "Baseline",
         .files = {{.path = "data/game.protodb", .bytes = seededBytes(9000, 1), .isCompressed = true},
                   {.path = "city.bundle", .bytes = seededBytes(20000, 2), .isReadInPlace = true}}});
    publish();
  }
  void publish() {
    ::content::writeRelease(release, hostFolder.path());
    // Read back from the published files, so its hashes and sizes are those of what the host
    // serves.
    manifest = ManifestUtil::LoadFromDiskZipped(hostFolder.file("manifest.zip"));
  }
  // Each call makes a new table of active files. A cache that is passed in takes the place of the
  // device's folder, so that a test can let the disk fail.
  DlcFrameworkConfigPtr deviceConfig(FileSystemPtr cache = nullptr) {
    auto config = std::make_shared<DlcFrameworkConfig>();
    config->PersistentDataFileSystem = cache ? cache : std::make_shared<StandardFileSystem>(deviceFolder.path(), true);
    config->StreamingAssetsFileSystem = std::make_shared<StandardFileSystem>(packagedFolder.path());
    config->CdnFileSystem = std::make_shared<HttpFileSystem>(nullptr, host.url() + "content/1/linux/", 2000, 1000);
    config->Manifest = manifest;
    config->ActiveFileTable = std::make_shared<ActiveFileTable>(nullptr);
    config->PipelineFactory = std::make_shared<PipelineFactory>(nullptr);
    config->PipelineFactory->SkipVerifyIfSizeMatches = trustsSizes;
    return config;
  }
  // Has a thread and a queue of its own, which are gone when it returns. A batch is also complete
  // when files have failed, so the caller has to look at its errors.
  BatchPtr fetchGroup(const DlcFrameworkConfigPtr& config, int retries = 3) {
    const auto thread = std::make_shared<FetchThread>(nullptr, "FetchThread1", 4096);
    // Counts the first try too: with 1, a single broken connection is enough to fail the file.
    thread->NumRetriesPerFile = retries;
    BatchPrioritizationSystem downloads(nullptr, {thread});
    downloads.Start();
    const auto batch = std::make_shared<Batch>(config, "Test");
    batch->AddGroupAndDependencies(*manifest->GetGroupByName("Baseline"));
    downloads.AddBatch(batch);
    waitFor([&] { return batch->Complete(); }, *thread);
    return batch;
  }
  // Everything is there as it was published, and nothing else.
  void expectWhole(const BatchPtr& batch) {
    EXPECT_FALSE(batch->EncounteredErrors());
    // Entries are in the order of the release's files, so the same index names the same file in
    // both.
    for (size_t i = 0; i < batch->Entries().size(); ++i) {
      const BatchEntry& entry = *batch->Entries()[i];
      EXPECT_EQ(entry.State(), BatchEntryState::Present);
      // Compared with the bytes the release was made from and not with the hosted file, which a
      // test may have spoiled.
      EXPECT_EQ(entry.LoadableFileRef()->ReadAll(), release.groups[0].files[i].bytes);
      // Once unpacked, the packed copy must be gone, or the file would take its space twice.
      EXPECT_FALSE(entry.CompressedFileRef && entry.CompressedFileRef->Exists());
      EXPECT_EQ(entry.GetProgress().ReceivedBytes, entry.File.Size);
    }
  }

  // The clock stands still: however busy the machine, no answer comes too late.
  const base::Hold clock = base::useClock(std::make_shared<base::ManualClock>());
  ::content::Release release{.appVersion = "1", .buildTime = 1};
  // Declared before the host, which serves from the first folder, so the folders outlive it.
  base::TempFolder hostFolder, deviceFolder, packagedFolder;
  backend::Backend host{backend::Options{.content = hostFolder.path()}, backend::allServices()};
  std::shared_ptr<Manifest> manifest;
  // When true, a file of the right size on the device is taken without reading it. deviceConfig()
  // copies the value, so a change counts for configs made later.
  bool trustsSizes = true;  // as at a normal start
};

TEST_F(Fetching, ContinuesWhereTheConnectionBroke) {
  // The connection breaks before the first byte, early on, after exactly one buffer of 4096 bytes,
  // and in the second one. The packed file is long enough for 6000: 9000 characters out of 64 hold
  // 6 bits each, about 6750 bytes.
  for (const int cutAfter : {0, 1, 100, 4096, 6000}) {
    base::removeFolder(deviceFolder.path());
    kit::cutNextFile(host, static_cast<size_t>(cutAfter));
    const auto first = fetchGroup(deviceConfig(), 1);
    EXPECT_TRUE(first->EncounteredErrors());
    EXPECT_EQ(first->Entries()[0]->State(), BatchEntryState::FailedToFetch);
    EXPECT_EQ(first->Entries()[1]->State(), BatchEntryState::Present);  // the others are still downloaded
    const FileRef part = *first->Entries()[0]->CompressedFileRef;
    // A connection that broke before the first byte must not leave an empty file. Otherwise the
    // part has exactly the bytes that were sent.
    ASSERT_EQ(part.Exists(), cutAfter > 0);
    EXPECT_EQ(part.Exists() ? part.Length() : 0, cutAfter);
    // The host works again, and the device still has the part from the first try.
    expectWhole(fetchGroup(deviceConfig(), 1));
  }
}

TEST_F(Fetching, SurvivesWhateverTheHostServes) {
  const std::function<void()> faults[] = {[&] { kit::damageNextFile(host); }, [&] { host.fault("content", "503"); },
                                          [&] { kit::ignoreNextRange(host); }, [&] { kit::cutNextFile(host, 50); }};
  // Every fault starts with an empty device and has to be overcome within the three tries that
  // fetchGroup() allows.
  for (const auto& causeFault : faults) {
    base::removeFolder(deviceFolder.path());
    causeFault();
    expectWhole(fetchGroup(deviceConfig()));
  }
}

// A transfer that ended with wrong bytes leaves a file of the right size.
TEST_F(Fetching, NeverAcceptsADamagedFile) {
  const ManifestFile& bundle = manifest->Groups[0]->Files[1];
  const std::string path = hostFolder.file(bundle.HashedPath()), good = base::readFile(path);
  std::string bad = good;
  // One flipped bit keeps the length, so the size gives nothing away and the content has to be
  // checked.
  bad[100] ^= 1;
  base::writeFile(path, bad);
  const auto batch = fetchGroup(deviceConfig());
  EXPECT_EQ(batch->Entries()[1]->State(), BatchEntryState::FailedToFetch);
  // The transfer itself went well, so there is no exception; the state alone tells of the failure.
  EXPECT_FALSE(batch->Entries()[1]->FetchException());
  // A damaged file left here would have the right size, and the next start would accept it.
  EXPECT_FALSE(batch->Entries()[1]->UncompressedFileRef.Exists());
  base::writeFile(path, good);
  expectWhole(fetchGroup(deviceConfig()));
}

TEST_F(Fetching, ADownloadThatNeverEndsDoesNotFillTheDisk) {
  // A file may grow to 20000 bytes, the size of the larger one in the release. A write that would
  // go beyond fails the test.
  struct Small : base::MemoryStream {
    void write(std::string_view bytes) override {
      EXPECT_LE(length() + static_cast<int64_t>(bytes.size()), 20000);
      MemoryStream::write(bytes);
    }
  };
  // The hosted files get 100000 bytes more than the manifest states, so the larger one becomes
  // 120000 bytes long.
  for (const ManifestFile& file : manifest->Groups[0]->Files) {
    const std::string path = hostFolder.file(file.HashedPath());
    base::writeFile(path, base::readFile(path) + seededBytes(100000, 3));
  }
  const auto disk = std::make_shared<RamFileSystem>("disk");
  disk->CreateStreamHandler = [](const std::string&) { return std::make_shared<Small>(); };
  const auto batch = fetchGroup(deviceConfig(disk));
  for (const auto& entry : batch->Entries()) EXPECT_EQ(entry->State(), BatchEntryState::FailedToFetch);
}

TEST_F(Fetching, AReleaseNeedNotStatePackedSizes) {
  // Zero stands for an unknown size, so the download has to find its end without it.
  for (ManifestFile& file : manifest->Groups[0]->Files) file.CompressedSize = 0;
  expectWhole(fetchGroup(deviceConfig()));
}

TEST_F(Fetching, UnusablePartsOfADownloadAreDropped) {
  const auto config = deviceConfig();
  const ManifestFile& data = manifest->Groups[0]->Files[0];
  // Tells where the device keeps the packed part of a download, so that the loop below can put its
  // own content there.
  const FileRef packed = *data.MakeCompressedFileRef(config->PersistentDataFileSystem);
  const std::string whole = base::readFile(hostFolder.file(data.HashedPath()));
  std::string damaged = whole;
  damaged[40] ^= 0x10;
  // What may lie there: a page from a network that wants a login, the file with one flipped bit,
  // the start of that one, the file with a tail, the intact file, and something too long. All must
  // end in the right file, so neither the length nor the ability to unpack may be enough.
  for (const std::string& content :
       {std::string("<html>Please log in</html>"), damaged, damaged.substr(0, 3000), whole + "more", whole,
        std::string(20000, 'x'),
        base::pack(seededBytes(9000, 3), base::Packing::Zlib, 0)}) {  // complete, but another file
    base::removeFolder(deviceFolder.path());
    packed.FileSystem()->ReplaceFile(packed.Path(), content);
    // Two tries, so at most one may be lost on the part that was found.
    expectWhole(fetchGroup(deviceConfig(), 2));
  }
}

TEST_F(Fetching, AfterACrashEveryFileIsReadAgain) {
  const auto batch = fetchGroup(deviceConfig());
  const FileRef file = batch->Entries()[1]->UncompressedFileRef;
  std::string bytes = file.ReadAll();
  // The flipped bit keeps the size. A start that trusts sizes gives the changed bytes back, and
  // one that does not must notice them and download the file again.
  bytes[7] ^= 1;
  file.FileSystem()->ReplaceFile(file.Path(), bytes);
  EXPECT_EQ(fetchGroup(deviceConfig())->Entries()[1]->UncompressedFileRef.ReadAll(), bytes);  // its size is right
  trustsSizes = false;
  expectWhole(fetchGroup(deviceConfig()));
}

TEST_F(Fetching, PackagedFilesNeedNoHost) {
  for (const auto& file : manifest->AllFiles()) {
    // The packaged files have the same names as on the host, the packed one included; that one
    // still has to be unpacked to the device.
    const std::string name = file->HashedPath(), to = packagedFolder.file(name);
    base::makeFolder(std::string(base::folderOf(to)));
    base::writeFile(to, base::readFile(hostFolder.file(name)));
  }
  host.setUnreachable(true);
  const auto batch = fetchGroup(deviceConfig());
  expectWhole(batch);
  EXPECT_EQ(*batch->Entries()[1]->LoadableFileRef(), *batch->Entries()[1]->StreamingAssetsFileRef);  // used in place
  EXPECT_FALSE(batch->Entries()[1]->UncompressedFileRef.Exists());
}

TEST_F(Fetching, AFullDiskSaysHowMuchIsMissing) {
  // Refuses to let a file grow beyond 5000 bytes, whatever the disk says about its free space.
  struct Full : base::MemoryStream {
    void write(std::string_view bytes) override {
      if (length() + static_cast<int64_t>(bytes.size()) > 5000) throw base::IoError(base::IoKind::NoSpace, "full");
      MemoryStream::write(bytes);
    }
  };
  const auto disk = std::make_shared<RamFileSystem>("disk");
  disk->CreateStreamHandler = [](const std::string&) { return std::make_shared<Full>(); };
  // A quota may be used up while the disk has free space; and the last megabyte is not for content.
  for (const int64_t free : {int64_t{10}, INT64_MAX, int64_t{1} << 20}) {
    disk->FreeDiskSpace = free;
    // In the last case writing would work, so it is the megabyte reported as free that must stop
    // the download.
    if (free == 1 << 20) disk->CreateStreamHandler = [](const auto&) { return std::make_shared<base::MemoryStream>(); };
    const auto batch = fetchGroup(deviceConfig(disk));
    // Has to end the test here, as rethrowing an empty exception pointer is undefined.
    ASSERT_TRUE(batch->Entries()[1]->FetchException());
    try {
      std::rethrow_exception(batch->Entries()[1]->FetchException());
    } catch (const OutOfDiskSpaceException& full) {
      // The whole size of the file, not the rest that did not fit.
      EXPECT_EQ(full.BytesRequired, 20000);
      EXPECT_EQ(full.BytesFree, free);
    }
    EXPECT_TRUE(disk->ListAllFiles().empty()) << "the player's city needs the space";
  }
  disk->FreeDiskSpace = INT64_MAX;
  // The same disk with enough space: the failures before must not keep the files from being
  // downloaded now. The streams have had no limit since the last case above.
  expectWhole(fetchGroup(deviceConfig(disk)));
  EXPECT_EQ(disk->GetOpenFileHandleCount(), 0);
}

TEST_F(Fetching, AFileThatTheDiskWroteWronglyIsWrittenAgain) {
  // A stream that changes one bit in the first piece written to it and may also fail at the first
  // read that gives bytes. std::exchange() clears each fault as it strikes, so it happens once.
  struct Worn : base::MemoryStream {
    Worn(bool spoils, bool fails) : spoils(spoils), fails(spoils && fails) {}
    size_t read(char* to, size_t count) override {
      const size_t bytesRead = MemoryStream::read(to, count);
      if (bytesRead > 0 && std::exchange(fails, false)) throw base::IoError(base::IoKind::Other, "a bad sector");
      return bytesRead;
    }
    void write(std::string_view bytes) override {
      std::string written(bytes);
      if (!bytes.empty() && std::exchange(spoils, false)) written.back() ^= 1;
      MemoryStream::write(written);
    }
    bool spoils, fails;
  };
  // The bad copy is noticed either by its content, when it can be read, or by the error on reading
  // it.
  for (const bool readable : {true, false}) {
    const auto disk = std::make_shared<RamFileSystem>("disk");
    std::set<std::string> openedPaths;  // the first piece of each file fails
    disk->CreateStreamHandler = [&](const std::string& path) {
      // insert() says true when a path is opened for the first time, so a second attempt at the
      // same file gets a good stream.
      return std::make_shared<Worn>(openedPaths.insert(path).second, !readable);
    };
    expectWhole(fetchGroup(deviceConfig(disk)));
  }
}

TEST_F(Fetching, UrgentBatchesInterruptTheOthers) {
  kit::WebServer slow;
  const ManifestFile& bundle = manifest->Groups[0]->Files[1];
  // Made before the handler, which looks at it from the server's thread. Its files come from the
  // normal host, not from the slow one.
  const auto urgent = std::make_shared<Batch>(deviceConfig(), "Urgent");
  std::atomic<bool> wasUrgentFirst = false;
  slow.on(bundle.HashedPath(), [&](const backend::Request& request) {
    // At a byte every 0.1 s, the 20000 bytes would take 2000 s, so the calm batch can end only by
    // being interrupted. The request that continues it names a range, and by then the urgent batch
    // must be complete.
    backend::Response reply = backend::cutToRange({200, release.groups[0].files[1].bytes}, request);
    // Sent so slowly that even a busy machine interrupts it. What is left then comes at once.
    if (request.header("range").empty())
      reply.delivery = {.pieceBytes = 1, .pieceSeconds = 0.1};
    else
      wasUrgentFirst = urgent->Complete();
    return reply;
  });
  auto config = std::make_shared<DlcFrameworkConfig>(*deviceConfig());
  constexpr int32_t kNeverMilliseconds = 600'000;  // only the urgent batch may interrupt it, not a busy machine
  config->CdnFileSystem = std::make_shared<HttpFileSystem>(nullptr, slow.url(), kNeverMilliseconds, kNeverMilliseconds);
  const auto thread = std::make_shared<FetchThread>(nullptr, "FetchThread1", 4096);
  BatchPrioritizationSystem downloads(nullptr, {thread});
  downloads.Start();
  const auto calm = std::make_shared<Batch>(config, "Calm");
  BatchEntry& large = calm->AddFile(*manifest->Groups[0], bundle);
  const BatchEntry& small = urgent->AddFile(*manifest->Groups[0], manifest->Groups[0]->Files[0]);
  // AddBatch() tells whether it interrupts a download: not here, as nothing is running yet, but
  // for the urgent batch below.
  EXPECT_FALSE(downloads.AddBatch(calm));
  // A batch that was handed over takes no more files.
  EXPECT_THROW(calm->AddFile(*manifest->Groups[0], manifest->Groups[0]->Files[0]), base::BadOperation);
  // The large file must be on its way first, or there would be nothing to interrupt.
  waitFor([&] { return large.GetProgress().ReceivedBytes > 0; }, *thread);
  urgent->SetPriorityAndReschedule(5);
  EXPECT_TRUE(downloads.AddBatch(urgent));
  waitFor([&] { return urgent->Complete(); }, *thread);
  EXPECT_EQ(small.State(), BatchEntryState::Present);
  waitFor([&] { return calm->Complete(); }, *thread);
  EXPECT_TRUE(wasUrgentFirst) << "it must not wait for the large one";
  EXPECT_EQ(large.State(), BatchEntryState::Present);
  EXPECT_FALSE(slow.requests().back().header("range").empty());  // it continued where it had stopped
}

TEST_F(Fetching, StoppingInTheMiddleLosesNothing) {
  auto config = deviceConfig();
  {
    // The small buffer makes the first progress show after a few bytes, with most of the release
    // still to come. Leaving the block then stops the download.
    const auto thread = std::make_shared<FetchThread>(nullptr, "FetchThread1", 64);
    BatchPrioritizationSystem downloads(nullptr, {thread});
    downloads.Start();
    const auto batch = std::make_shared<Batch>(config, "Test");
    batch->AddGroup(*manifest->Groups[0]);
    downloads.AddBatch(batch);
    waitFor([&] { return batch->GetProgress().ReceivedBytes > 0; }, *thread);
  }
  // Whatever the stopped download left on the disk must not spoil the next one.
  expectWhole(fetchGroup(deviceConfig()));
}

// Timers run on the pool, which has only a few threads. If silent hosts blocked them all, the game would stand still.
TEST(FetchThreads, WaitWithoutThePool) {
  // A queue that never has an answer ready: each thread that asks for work is counted and then
  // blocked until the promise is kept.
  struct Silent : IWorkQueue {
    std::promise<void> answer;
    std::shared_future<void> answered = answer.get_future().share();
    std::atomic<unsigned> asked = 0;
    WorkQueueItem DequeueWorkItem() override {
      ++asked;
      answered.wait();
      return {};
    }
    bool AreWorkItemsBusy() const override { return true; }
    bool HasWorkItemsAvailable() const override { return true; }
    void InterruptAllWorkItems() override {}
    void CancelAllWorkItems() override {}
  };
  const auto host = std::make_shared<Silent>();
  // Lets the threads go at the end of the test, also when a wait below fails.
  const base::Hold answering([&] { host->answer.set_value(); });
  // One more than the cores, and at least five: with 8 cores it is 9. Were the threads taken from
  // a pool of up to that many cores, none would be left.
  const unsigned threadCount = std::max(4u, std::thread::hardware_concurrency()) + 1;
  for (unsigned i = 0; i < threadCount; ++i) std::make_shared<FetchThread>(nullptr, "FetchThread", 64)->DoWork(host);
  // Goes on when all of them are blocked at the same time; the empty task below then shows whether
  // the pool still works.
  kit::waitUntil([&] { return host->asked == threadCount; });
  const auto timer = base::Pool::run([] {});
  kit::waitUntil([&] { return timer.ended(); });
}

TEST_F(Fetching, FilesAreLoadedByTheFirstAndUnloadedByTheLast) {
  const auto config = deviceConfig();
  ActiveFileTable& table = *config->ActiveFileTable;
  // The same file in two versions: the path is equal, the hash is not.
  ManifestFile file = manifest->Groups[0]->Files[0], newer = file;
  newer.Hash = std::string(40, 'C');
  // The count goes from 1 to 2, back to 1 and to 0. While it is above zero, the other version can
  // be neither acquired nor released; after that it can be acquired. A file that was never
  // acquired and one released too often give different answers.
  EXPECT_EQ(table.TryRelease(file), ReleaseResult::NotAcquired);
  EXPECT_EQ(table.TryAcquire(file), AcquireResult::Success_RefCountIsOne);
  EXPECT_EQ(table.TryAcquire(file), AcquireResult::Success_RefCountIsGreaterThanOne);
  EXPECT_EQ(table.TryAcquire(newer), AcquireResult::AlreadyAcquiredWithADifferentHash);
  EXPECT_EQ(table.TryRelease(newer), ReleaseResult::NotAcquiredWithThisHash);
  EXPECT_EQ(table.TryRelease(file), ReleaseResult::Success_RefCountIsGreaterThanZero);
  EXPECT_EQ(table.TryRelease(file), ReleaseResult::Success_RefCountIsZero);
  EXPECT_EQ(table.TryRelease(file), ReleaseResult::ReleasedTooManyTimes);
  EXPECT_EQ(table.TryAcquire(newer), AcquireResult::Success_RefCountIsOne);

  Batch old(config, "Old"), fresh(config, "Fresh");
  old.AddGroup(*manifest->Groups[0]);
  fresh.AddFile(*manifest->Groups[0], manifest->Groups[0]->Files[1]);
  // The old batch has both files and the fresh one the second, so the first is only on the left
  // and the second in both. With no old batch, everything is on the right.
  const BatchDiff diff(&old, &fresh), none(nullptr, &fresh);
  EXPECT_EQ(diff.LeftOnly.size(), 1u);
  EXPECT_EQ(diff.Intersection.size(), 1u);
  EXPECT_EQ(diff.RightOnly.size(), 0u);
  EXPECT_EQ(none.RightOnly.size(), 1u);
}

}  // namespace
}  // namespace sdk::content
