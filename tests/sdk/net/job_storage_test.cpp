/*
 * Checks that jobs outlive the program that stored them, with FileJobStorage on a temporary folder
 * and PreferencesJobStorage on preferences in memory. A test lays out what an earlier run left,
 * starts a storage and gets the jobs back through OnJobLoaded, where the handler usually stores
 * them again. FileJobStorage delivers these events through a dispatcher that the test itself must
 * run with ProcessQueue, while its file work goes on beside the test. So the tests wait for files
 * and events, then read the folder to see what the next run would find.
 */
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <thread>

#include "base/io/files.h"
#include "sdk/net/file_job_storage.h"
#include "sdk/net/preferences_job_storage.h"
#include "tests/kit/wait.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace sdk {
namespace {

using Texts = std::vector<std::string>;

// A stored job is one line, its text followed by ",1". The split is at the last comma: "b,b,1"
// arrives here as "b,b" and "1", so a job may contain commas. Any other ending throws BadFormat,
// which is how a test makes a line that is no job.
struct TextJobs : IJobSerializer<std::string> {
  std::string Serialize(const std::string& job) override { return job + ",1"; }
  std::string Deserialize(std::string_view data, std::string_view additional) override {
    if (additional != "1") throw base::BadFormat("no job");
    return std::string(data);
  }
};

// One run of a program that stores its jobs, as the batching clients do.
struct Launch {
  explicit Launch(const base::TempFolder& folder,
                  std::shared_ptr<BatcherSettings> settings = std::make_shared<BatcherSettings>())
      : storage(main, "trackCalls", folder.path(), "TrackCalls", settings, std::make_shared<TextJobs>()) {
    // Subscribed before any Init, so no loaded job is missed. Storing it again is what moves a job
    // from an old file to the current one.
    heard = storage.OnJobLoaded.on([this](const std::string& job) {
      loaded.push_back(job);
      storage.Store(job);
    });
  }
  // Must stand before storage: members are initialised in the order of their declaration, and
  // storage takes this dispatcher.
  std::shared_ptr<ManualThreadDispatcher> main = std::make_shared<ManualThreadDispatcher>(false);
  FileJobStorage<std::string> storage;
  Texts loaded;
  base::Subscription heard;
};

class FileJobs : public testing::Test {
 protected:
  LogRecorder log;
  base::TempFolder folder;
  const std::string files = folder.file("trackCalls");
  std::string file(const std::string& name) { return base::joinPath(files, name); }
  // Loaded jobs wait in main until ProcessQueue runs here, on the test's own thread, so loaded
  // needs no lock. The wait ends when at least that many jobs came and TrackCalls0.txt exists;
  // with 0 only the file counts.
  void start(Launch& run, size_t jobs = 0, kit::Place place = kit::Place::current()) {
    run.storage.Init();
    kit::waitUntil([&] { return run.loaded.size() >= jobs && base::fileExists(file("TrackCalls0.txt")); },
                   [&] { run.main->ProcessQueue(); }, place);
  }
};

TEST_F(FileJobs, ComeBackAfterARestart) {
  base::makeFolder(files);
  // Five of these seven lines come back. "no job" fails in Deserialize and must not stop "c"
  // behind it; "torn,1" has no line break at its end, as after a write cut short.
  base::writeFile(file("TrackCalls0.txt"), "a,1\nb,b,1\nno job\nc,1\n");
  base::writeFile(file("TrackCalls3.txt"), "d,1\ne,1\ntorn,1");
  base::writeFile(file("notes.txt"), "x,1\n");
  {
    Launch run(folder);
    start(run, 5);
    EXPECT_EQ(run.loaded, (Texts{"a", "b,b", "c", "d", "e"}));
    run.storage.Dispose();
    run.main->ProcessQueue();
  }
  // Ended at once: every job is still there, whether the old files were deleted already or not.
  Launch relaunch(folder);
  start(relaunch, 5);
  // Searched one by one, not compared as a list: if the old files were not yet deleted, a job may
  // come back twice. A repeat is allowed, a loss is not.
  for (const std::string job : {"a", "b,b", "c", "d", "e"}) {
    EXPECT_NE(std::find(relaunch.loaded.begin(), relaunch.loaded.end(), job), relaunch.loaded.end()) << job;
  }
  EXPECT_TRUE(base::fileExists(file("notes.txt")));
}

TEST_F(FileJobs, SurviveAKillAtAnyMoment) {
  base::makeFolder(files);
  base::writeFile(file("TrackCalls0.txt"), "a,1\nb,1\n");
  const auto everything = [&] {
    std::string contents;
    try {
      for (const auto& name : base::listFiles(files)) contents += base::readFile(file(name));
    } catch (const base::IoError&) {
      contents.clear();  // a file disappeared between listing and reading
    }
    return contents;
  };
  Launch run(folder);
  run.storage.Init();
  // Ends when both jobs were loaded and TrackCalls0.txt is the only file again. Until then each
  // snapshot with contents must hold "a", whichever file it is in. An empty snapshot means the
  // files changed during the reading, so it proves nothing and is taken again.
  while (base::listFiles(files) != Texts{"TrackCalls0.txt"} || run.loaded.size() < 2) {
    const std::string now = everything();  // what a killed program would leave
    if (now.empty()) continue;
    EXPECT_THAT(now, testing::HasSubstr("a,1\n"));
    run.main->ProcessQueue();
  }
  EXPECT_EQ(everything(), "a,1\nb,1\n");
}

// A reader beside the program finds what a killed one leaves.
TEST_F(FileJobs, AreSafeAsSoonAsTheyAreStored) {
  Launch run(folder);
  start(run);
  const std::string safe = folder.file("trackCalls.safe");
  for (int i = 0; i < 60; ++i) {
    if (i % 10 == 9) run.storage.BeginBatch();
    const std::string job = "job" + std::to_string(i);
    run.storage.Store(job);
    std::string found = base::readFile(safe);  // first, as a job may move from it to another file meanwhile
    for (const auto& name : base::listFiles(files)) found += base::readFile(file(name));
    // No wait and no ProcessQueue since Store: the job must be in a file when Store returns. The
    // ending keeps "job1" from being found in "job10".
    ASSERT_THAT(found, testing::HasSubstr(job + ",1\n"));
  }
}

TEST_F(FileJobs, StayUntilAnotherStorageHasWrittenThem) {
  struct SlowJobs : TextJobs {  // its storage is busy with old files for a long time
    // Atomic, because the test sets it while another thread spins on it in Deserialize.
    std::atomic<bool> may{false};
    std::string Deserialize(std::string_view data, std::string_view additional) override {
      while (!may) std::this_thread::yield();
      return TextJobs::Deserialize(data, additional);
    }
  };
  base::makeFolder(files);
  base::writeFile(file("TrackCalls0.txt"), "a,1\n");
  base::makeFolder(folder.file("next"));
  base::writeFile(folder.file("next/Next0.txt"), "old,1\n");
  const auto slow = std::make_shared<SlowJobs>();
  const auto main = std::make_shared<ManualThreadDispatcher>(false);
  const auto settings = std::make_shared<BatcherSettings>();
  FileJobStorage<std::string> next(main, "next", folder.path(), "Next", settings, slow);
  next.Init();
  FileJobStorage<std::string> first(main, "trackCalls", folder.path(), "TrackCalls", settings,
                                    std::make_shared<TextJobs>());
  bool heard = false;
  const base::Subscription loaded = first.OnJobLoaded.on([&](const std::string& job) {
    next.Store(job);
    heard = true;
  });
  first.Init();
  kit::waitUntil([&] { return heard && base::fileExists(file("TrackCalls0.txt")); }, [&] { main->ProcessQueue(); });
  main->ProcessQueue();
  first.Dispose();  // its own work is done; the only other copy is in the memory of the other storage
  EXPECT_TRUE(base::fileExists(file("TrackCalls0.txt.old")));
  // Must come before next.Dispose, which has to finish the work that spins on this flag before the
  // old file may go.
  slow->may = true;
  next.Dispose();
  EXPECT_FALSE(base::fileExists(file("TrackCalls0.txt.old")));
}

TEST_F(FileJobs, StayIfTheyCannotBeStoredAgain) {
  struct NoRoom : TextJobs {
    // Only storing fails, as on a full disk. Deserialize is inherited, so the job is still loaded
    // and reaches the handler.
    std::string Serialize(const std::string&) override { throw base::IoError(base::IoKind::NoSpace, "full"); }
  };
  base::makeFolder(files);
  base::writeFile(file("TrackCalls0.txt"), "a,1\n");
  const auto main = std::make_shared<ManualThreadDispatcher>(false);
  FileJobStorage<std::string> storage(main, "trackCalls", folder.path(), "TrackCalls",
                                      std::make_shared<BatcherSettings>(), std::make_shared<NoRoom>());
  bool heard = false;
  const base::Subscription loaded = storage.OnJobLoaded.on([&](const std::string& job) {
    storage.Store(job);
    heard = true;
  });
  storage.Init();
  while (!heard) {
    main->ProcessQueue();
    std::this_thread::yield();
  }
  main->ProcessQueue();
  storage.Dispose();
  EXPECT_EQ(base::readFile(file("TrackCalls0.txt.old")), "a,1\n");
}

TEST_F(FileJobs, BelongToTheirBatchUntilItHasEnded) {
  Launch run(folder);
  start(run);
  Texts ids;
  // A job belongs to the batch begun after it was stored: job3 is stored, BeginBatch returns 3,
  // and the job lies in TrackCalls3.txt. Numbers run from 0 to 16 and then start again, so the
  // eighteenth batch gets 0, which has ended by then.
  for (int i = 0; i < 18; ++i) {
    run.storage.Store("job" + std::to_string(i));
    const int id = run.storage.BeginBatch();
    ids.push_back(std::to_string(id));
    if (id != 3) run.storage.EndBatch(id);  // one is slow to be sent
  }
  EXPECT_EQ(base::join(ids, " "), "0 1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 0");
  // Twenty rounds are more than the seventeen numbers, so the count comes past 3 again while that
  // batch is open. It must be skipped, or job3 would be mixed with other jobs or deleted.
  for (int i = 0; i < 20; ++i) run.storage.EndBatch(run.storage.BeginBatch());
  run.storage.Store("last");
  run.storage.Dispose();
  EXPECT_EQ(base::readFile(file("TrackCalls3.txt")), "job3,1\n");
  EXPECT_EQ(base::listFiles(files).size(), 2u);
}

// After weeks offline, the newest megabyte is kept.
TEST_F(FileJobs, TakeUpLittleRoomHoweverOftenTheGameStarts) {
  base::makeFolder(files);
  const std::string line = std::string(999, 'x') + ",1\n";
  // A line has 999 + 3 = 1002 bytes, a file 7 + 300 * 1002 = 300,607. Three files make 901,821
  // bytes and fit into a megabyte; a fourth would make 1,202,428. So files 5, 6 and 7 are loaded,
  // with 301 jobs each.
  for (int i = 0; i < 8; ++i) {
    std::string jobs = "job" + std::to_string(i) + ",1\n";
    for (int k = 0; k < 300; ++k) jobs += line;
    const std::string name = file("TrackCalls0.txt." + std::to_string(i + 2) + ".old");
    base::writeFile(name, jobs);
    std::filesystem::last_write_time(name, std::filesystem::file_time_type::clock::now() - std::chrono::hours(8 - i));
  }
  Launch run(folder);
  start(run, 3 * 301);
  EXPECT_EQ(run.loaded.front(), "job5");
  EXPECT_EQ(run.loaded.size(), 3 * 301u);
}

TEST_F(FileJobs, ComeBackFromALongFile) {
  base::makeFolder(files);
  std::string jobs;
  // 1300 * 1002 = 1,302,600 bytes, more than the megabyte beyond which the test above loses its
  // older files. A single file still comes back whole.
  for (int i = 0; i < 1300; ++i) jobs += std::string(999, 'x') + ",1\n";
  base::writeFile(file("TrackCalls0.txt"), jobs);
  Launch run(folder);
  start(run, 1300);
  EXPECT_EQ(run.loaded.size(), 1300u);
}

// Each killed game leaves a file with much unused space, which must not count towards the limit.
TEST_F(FileJobs, SurviveThatTheGameIsKilledManyTimes) {
  base::makeFolder(files);
  for (int i = 2; i < 8; ++i) {
    // Four bytes of job, then null bytes up to 256 KiB. The six files take 1.5 MiB but hold only
    // 24 bytes of jobs.
    std::string backup = "a,1\n";
    backup.resize(256 * 1024);
    base::writeFile(file("TrackCalls.safe." + std::to_string(i) + ".old"), backup);
  }
  Launch run(folder);
  run.storage.Init();
  // main is not processed, so no job is handed over and stored again, and the six old files stay
  // beside the new one.
  kit::waitUntil([&] { return base::fileExists(file("TrackCalls0.txt")); }, [] { std::this_thread::yield(); });
  EXPECT_EQ(base::listFiles(files).size(), 6u + 1);
}

// Each killed start without a network leaves what was being written to a file: mostly nothing, now and then a job.
TEST_F(FileJobs, AreFewFilesHoweverOftenTheGameIsKilled) {
  base::makeFolder(files);
  const auto leave = [&](const std::string& name, const std::string& jobs, int hoursAgo) {
    base::writeFile(file(name), jobs);
    std::filesystem::last_write_time(file(name),
                                     std::filesystem::file_time_type::clock::now() - std::chrono::hours(hoursAgo));
  };
  // 148 files, of which the 29 with a number divisible by 5 hold a job. The next loop adds 148
  // newer ones, so with TrackCalls0.txt, the newest, the start finds 297 files.
  for (int i = 2; i < 150; ++i) leave("TrackCalls.safe." + std::to_string(i) + ".old", i % 5 ? "" : "b,1\n", 500 - i);
  for (int i = 2; i < 150; ++i) leave("TrackCalls0.txt." + std::to_string(i) + ".old", "c,1\n", 300 - i);
  leave("TrackCalls0.txt", "last,1\n", 1);
  Launch run(folder);
  run.storage.Init(true);
  kit::waitUntil([&] { return !run.loaded.empty(); }, [&] { run.main->ProcessQueue(); });
  run.storage.Dispose();
  EXPECT_LE(base::listFiles(files).size(), 101u);
  std::string left;
  for (const auto& name : base::listFiles(files)) left += base::readFile(file(name));
  EXPECT_THAT(left, testing::HasSubstr("last,1\n"));
}

TEST_F(FileJobs, LeaveNothingWhenThereIsNothing) {
  {
    Launch run(folder);
    start(run);
    run.storage.EndBatch(run.storage.BeginBatch());
  }
  // start saw TrackCalls0.txt, so the folder did exist. Destroying the storage has to remove it,
  // without a call of Dispose.
  EXPECT_FALSE(base::folderExists(files));
}

TEST_F(FileJobs, TellWhenTheyCannotBeKept) {
  base::makeFolder(files);
  Launch run(folder);
  run.storage.Init();
  start(run);
  // Each job takes one line of the file, so one with a line break inside would be read back as
  // two.
  run.storage.Store("line\nbreak");
  run.storage.Store("after");
  while (run.storage.QueuedCount() > 0) std::this_thread::yield();
  run.main->ProcessQueue();
  EXPECT_EQ(base::readFile(file("TrackCalls0.txt")), "");
  bool told = false;
  for (const auto& line : log.take()) told |= line.starts_with("ERROR Could not write job to a file for backup");
  EXPECT_TRUE(told);
}

TEST(PreferenceJobs, KeepTheLatestAndComeBack) {
  const LogRecorder log;
  const auto prefs = std::make_shared<InMemoryPreferences>();
  const auto settings = std::make_shared<BatcherSettings>();
  Texts loaded;
  const auto open = [&] {
    return std::make_unique<PreferencesJobStorage<std::string>>(prefs, settings, "P-", std::make_shared<TextJobs>());
  };
  {
    const auto storage = open();
    storage->Init();
    storage->Store("refused: nobody listens");
    const auto subscription = storage->OnJobLoaded.on([&](const std::string&) {});
    storage->Init();
    for (int i = 1; i <= 101; ++i) storage->Store("job" + std::to_string(i));
    EXPECT_EQ(prefs->GetInt("P-0-cnt"), 101);
    EXPECT_EQ(storage->BeginBatch(), 0);
    storage->Store("next");
    EXPECT_EQ(prefs->GetInt("P-MaxBatchId"), 1);
  }
  const auto storage = open();
  const auto subscription = storage->OnJobLoaded.on([&](const std::string& job) {
    loaded.push_back(job);
    storage->Store(job);
  });
  storage->Init();
  // 101 jobs in batch 0 and "next" in batch 1 make 102, one more than is kept. The oldest, job1,
  // is dropped.
  ASSERT_EQ(loaded.size(), 101u);
  EXPECT_EQ(loaded.front(), "job2");
  EXPECT_EQ(loaded.back(), "next");
  // The handler stored the loaded jobs again, so those of both batches now share batch 0.
  EXPECT_EQ(prefs->GetInt("P-0-cnt"), 101);
  EXPECT_TRUE(prefs->GetString("P-0").ends_with("\nnext,1"));
}

}  // namespace
}  // namespace sdk
