// Starts of the game with a real content host and older files on the device, over an unreliable connection.
#include <gtest/gtest.h>

#include <filesystem>
#include <random>

#include "backend/services/table.h"
#include "base/io/files.h"
#include "content/release/release.h"
#include "game/reports/debug_log.h"
#include "game/shell/asset_manager.h"
#include "game/shell/content/content_dialog.h"
#include "game/shell/statistics.h"
#include "sdk/content/http_file_system.h"
#include "sdk/content/manifest_json.h"
#include "sdk/forms/ram_file_system.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/content_faults.h"
#include "tests/kit/wait.h"

namespace game {
namespace {

using sdk::content::FileRef;
using sdk::content::ManifestFile;

// The release number seeds the generator, so equal arguments always give equal bytes and tests can
// compare or rebuild a file without keeping it. The text starts with "release N ", and loaders
// keep its first 9 characters, "release N". This works for one digit only: "release 10" would be
// cut to "release 1".
std::string releaseText(int release, size_t size) {
  std::mt19937 random(release);
  std::string bytes = "release " + std::to_string(release) + " ";
  while (bytes.size() < size) bytes += static_cast<char>('a' + random() % 26);
  return bytes;
}

// What the running game has loaded: path and first words of every file.
struct Game {
  // Static because a test sets it before the Game of the next start exists. The destructor of the
  // fixture empties it for the test after.
  static inline std::string unloadableWords;  // the words of a release that cannot be loaded
  struct Loader final : DlcFileLoader {
    Loader(std::string ending, Game& game) : DlcFileLoader(std::move(ending)), game(game) {}
    // The words are noted before the exception, so `loaded` also shows a file that failed, while
    // `loadOrder` holds only files that were loaded to the end.
    base::Task<> LoadFile(FileRef file, const ManifestFile& entry) override {
      const std::string words = game.loaded[entry.Path] = file.ReadAll().substr(0, 9);
      if (words == unloadableWords) throw RestartRequiredException("It cannot be loaded.");
      game.loadOrder.push_back(entry.Path);
      return base::finished();
    }
    // The stored file has another name than the manifest's path but begins alike, so the first
    // four letters decide. They suffice to tell "game", "city", "late" and "text" apart; a new
    // test file needs a beginning of its own.
    void UnloadFile(const FileRef& file) override {
      std::erase_if(game.loaded, [&](const auto& entry) { return file.Path().starts_with(entry.first.substr(0, 4)); });
    }
    Game& game;
  };
  std::map<std::string, std::string> loaded;
  std::vector<std::string> loadOrder;
};

class ContentStarts : public testing::Test {
 protected:
  // Continuations run on the main thread's queue, so the test's thread has to take that role
  // first. The game's package and the host both begin with release 1, which means that a start
  // finds nothing new until a test publishes something.
  ContentStarts() {
    base::MainThread::adopt();
    sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
    publish(packaged.path(), 1);
    publish(served.path(), 1);
  }
  // The queue outlives the fixture, and tasks left in it may refer to members that are about to be
  // destroyed.
  ~ContentStarts() override {
    base::MainThread::queue()->clear();
    Game::unloadableWords.clear();
  }

  // Writes a whole release into the folder. The number serves as build time, which orders the
  // releases, and also decides the bytes. `required` is a Value instead of a bool so that a test
  // can publish an unclear one such as "yes".
  static void publish(const std::string& folder, int number, const base::Value& required = false) {
    content::Release release{.appVersion = "1", .buildTime = number};
    // The sizes matter to the progress test: between two releases 30000 + 50000 + 500 = 80500
    // bytes change, while the 400 of "text.bytes" stay the same. "late.bundle" belongs to a later
    // part of the game and is not loaded by a first start.
    release.groups = {
        {.name = "ProtoDB",
         .files = {{.path = "game.protodb", .bytes = releaseText(number, 30000), .isCompressed = true}}},
        {.name = "Baseline",
         .meta = base::Value::map({{"requiredUpdate", required}}),
         .files = {{.path = "city.bundle", .bytes = releaseText(number, 50000), .isReadInPlace = true}},
         .needs = {"Shared"}},
        {.name = "SceneProgression1", .files = {{.path = "late.bundle", .bytes = releaseText(number, 500)}}},
        {.name = "Shared",
         .files = {{.path = "text.bytes", .bytes = releaseText(1, 400)}}}};  // the same in each release
    content::writeRelease(release, folder);
  }

  // The loaders inside `content` hold a reference to `game`, so `game` is declared first and
  // destroyed last. For the same reason a Start lives on the heap and is not moved.
  struct Start {
    Game game;
    std::unique_ptr<DLCSystemCoordinator> content;
    std::string failure;  // the name of the error that ended the start
    std::vector<std::string> messages;
  };
  // Drives the main thread until the condition holds. Tasks of the content continue only while
  // this queue is run, so a test must wait through this method and not block on a task.
  template <class Until>
  static void run(Until isDone, kit::Place place = kit::Place::current()) {
    const auto step = [] {
      base::MainThread::queue()->wait(0.002);
      base::MainThread::queue()->run();
    };
    kit::waitUntil(isDone, step, place);
  }
  // Starts on these folders like a new process.
  std::unique_ptr<Start> makeStart(const std::string& device) {
    // Nothing is loaded yet: the test or runStartup has to call the tiers. State passes from one
    // start to the next only through the folder, or through `disk` where it is set.
    auto start = std::make_unique<Start>();
    const auto config = std::make_shared<TavrinMatchDlcConfig>(
        TavrinMatchDlcConfig::Locations{device, packaged.path(), host.url() + "content/1/linux"});
    config->AppVersion = "1";
    if (disk) config->PersistentDataFileSystem = disk;
    // Asked once for each check for a new release, which makes it a counter of checks. The comma
    // counts first and then returns the state.
    config->IsOnline = [this] { return ++checkCount, isOnline; };
    start->content = std::make_unique<DLCSystemCoordinator>(config);
    start->content->RegisterDLCSystem(std::make_unique<GlobalDataDLCSystem>());
    start->content->RegisterDLCSystem(std::make_unique<SceneProgressionDLCSystem>());
    start->content->RegisterDLCSystem(std::make_unique<LanguageDLCSystem>());
    // One loader for each ending, all writing into the same Game, so the order across kinds of
    // files is visible.
    for (const char* ending : {".bundle", ".protodb", ".bytes"}) {
      start->content->RegisterFileLoader(std::make_unique<Game::Loader>(ending, start->game));
    }
    return start;
  }
  // Runs both tiers in order and stops at the first that fails, keeping the name of its error. A
  // failed start therefore does not reach OnGameDidLoad and counts as a crash for the next one.
  // Null messages are kept as "-".
  void runStartup(Start& start) {
    const auto tier0 = start.content->DoTier0Startup(
        [&](const base::OptText& message) { start.messages.push_back(message.value_or("-")); });
    run([&] { return tier0.ended(); });
    if (!tier0.succeeded()) return void(start.failure = base::nameOf(tier0.errors()[0]));
    const auto tier1 = start.content->DoTier1Startup();
    run([&] { return tier1.ended(); });
    if (!tier1.succeeded()) return void(start.failure = base::nameOf(tier1.errors()[0]));
    start.content->CrashRecovery.OnGameDidLoad();
  }
  // A whole start up to the loaded game. The session ends when the returned pointer goes, so tests
  // put it in a block of its own if the next start must not overlap with it.
  std::unique_ptr<Start> start() {
    auto session = makeStart(device.path());
    runStartup(*session);
    return session;
  }
  // All files of a start belong to one release.
  static void expectRelease(const Start& start, int number) {
    // Both large files must carry the number, so a mixture of two releases fails. "text.bytes" has
    // the same bytes in each release, and only its presence can be checked.
    EXPECT_EQ(start.failure, "");
    const std::string words = "release " + std::to_string(number);
    for (const char* path : {"game.protodb", "city.bundle"}) {
      const auto found = start.game.loaded.find(path);
      ASSERT_NE(found, start.game.loaded.end()) << path;
      EXPECT_EQ(found->second, words) << path;
    }
    EXPECT_TRUE(start.game.loaded.contains("text.bytes"));
  }
  // Waits until a new release has come in the background; the next start uses it.
  void waitUntilReady() {
    // `isReady` stays true once it is set. A test that waits again, or expects that nothing comes,
    // has to reset it first.
    run([&] { return isReady; });
  }

  // The folders stand above the host, which is built with the path of `served`.
  base::TempFolder device, packaged, served;
  backend::Backend host{backend::Options{.content = served.path()}, backend::allServices()};
  sdk::content::FileSystemPtr disk;  // in place of the device's folder
  bool isOnline = true, isReady = false;
  int checkCount = 0;  // checks for a new release; each ends before the next begins
  // This statistic is sent when the background fetch of a release is complete. Declared last, the
  // subscription ends before the members that its callback changes.
  const base::Subscription trackedSubscription = CountTracked().on([this](const CountStat& stat) {
    if (stat.kingdom == "DLC_manifest" && stat.class_ == "background") isReady = true;
  });
};

TEST_F(ContentStarts, NeedNoNetworkWithWhatCameWithTheGame) {
  host.setUnreachable(true);
  const auto first = makeStart(device.path());
  const auto tier0 = first->content->DoTier0Startup();
  run([&] { return tier0.ended(); });
  // The count is a four-byte number, lowest byte first. It is raised while the game loads and the
  // file is removed by OnGameDidLoad, so a process that dies in between leaves it behind. The
  // explicit length keeps the zero bytes.
  EXPECT_EQ(base::readFile(device.file("crashCount.bin")), std::string("\1\0\0\0", 4));
  EXPECT_EQ(first->game.loadOrder, (std::vector<std::string>{"game.protodb", "city.bundle", "text.bytes"}));
  const auto tier1 = first->content->DoTier1Startup();
  run([&] { return tier1.ended(); });
  EXPECT_TRUE(tier1.succeeded());
  first->content->CrashRecovery.OnGameDidLoad();
  EXPECT_FALSE(base::fileExists(device.file("crashCount.bin")));
  // The packaged manifest is recorded on the device although nothing came from the host.
  EXPECT_TRUE(base::fileExists(device.file("manifest.zip")));
  expectRelease(*first, 1);
}

TEST_F(ContentStarts, AfterCrashesSayThatThereIsNoCorrectedRelease) {
  // Three crashes are enough to make the start look for a corrected release before it loads.
  base::writeFile(device.file("crashCount.bin"), std::string("\3\0\0\0", 4));
  host.setUnreachable(true);
  std::vector<std::string> errorTypes;
  const base::Subscription logSubscription =
      JXDebugLog::Logged().on([&](const std::string&, const JXDebugLog::Fields& entry) {
        if (entry.at("msg").value_or("").starts_with("Emergency"))
          errorTypes.push_back(entry.at("errorType").value_or(""));
      });
  expectRelease(*start(), 1);
  // Two entries, both of the type "debugLog": an unreachable host is noted but not reported as an
  // error.
  EXPECT_EQ(errorTypes, std::vector<std::string>(2, "debugLog"));
}

// Its definitions may demand a newer game by mistake, and only a corrected release can take that back.
TEST_F(ContentStarts, ANewReleaseIsFetchedWhereTheStartIsStopped) {
  publish(served.path(), 2);
  {
    const auto stopped = makeStart(device.path());
    const auto tier0 = stopped->content->DoTier0Startup();
    run([&] { return tier0.ended(); });
    // Tier 1 does not run in this session, so the fetch has to be requested explicitly. The
    // blocked start itself keeps release 1.
    stopped->content->CrashRecovery.OnGameLoadBlocked();
    stopped->content->FetchNewReleases();
    waitUntilReady();
  }
  expectRelease(*start(), 2);
}

// With the usual timeouts, the player would look at the loading screen for minutes, at every start.
TEST_F(ContentStarts, AfterCrashesDoNotWaitLongForASilentHost) {
  base::writeFile(device.file("crashCount.bin"), std::string("\3\0\0\0", 4));
  const auto start = makeStart(device.path());
  const auto fileSystem =
      std::dynamic_pointer_cast<sdk::content::HttpFileSystem>(start->content->Config().CdnFileSystem);
  const int32_t usualTimeout = fileSystem->TimeoutForRequestsInMilliseconds;
  const auto tier0 = start->content->DoTier0Startup([](const base::OptText&) {});
  // Checked before the queue runs, so the shorter limit must be set within the call itself, before
  // the first request goes out. Once tier 0 has ended the usual value is back, and large downloads
  // keep their time.
  EXPECT_LE(fileSystem->TimeoutForRequestsInMilliseconds, 10000);
  run([&] { return tier0.ended(); });
  EXPECT_EQ(fileSystem->TimeoutForRequestsInMilliseconds, usualTimeout);
}

TEST_F(ContentStarts, ANewReleaseIsFetchedDuringPlayAndUsedByTheNextStart) {
  publish(served.path(), 2);
  {
    const auto session = start();
    expectRelease(*session, 1);
    // A check that throws gives no verdict, in contrast to one that returns a text. The release
    // must still arrive.
    session->content->FindReleaseFault = [](const auto&, bool, const auto&) -> base::OptText {
      throw base::IoError(base::IoKind::Other, "The disk fails for a moment.");
    };
    waitUntilReady();
    expectRelease(*session, 1);
  }
  // Without the host, the next start can only succeed if the background fetch has stored every
  // file it needs.
  host.setUnreachable(true);
  const auto next = start();
  expectRelease(*next, 2);
  EXPECT_TRUE(next->game.loaded.contains("late.bundle"));  // already on the device, so it is loaded
  // Half of the 500 bytes, with the right beginning: the loader would accept the words, so only
  // the size shows that the file is incomplete. The rest of the release must start without it.
  for (const std::string& name : base::listFiles(device.path()))
    if (name.starts_with("late")) base::writeFile(device.file(name), releaseText(2, 250));
  const auto later = start();
  expectRelease(*later, 2);
  EXPECT_FALSE(later->game.loaded.contains("late.bundle")) << "an incomplete bundle must not be loaded";
}

TEST_F(ContentStarts, ARequiredReleaseIsUsedAtOnceIfItIsAvailable) {
  publish(served.path(), 2, true);
  sdk::content::TransferProgress last;
  {
    const auto updating = makeStart(device.path());
    const base::Subscription progressSubscription =
        updating->content->DownloadProgressUpdated.on([&](sdk::content::TransferProgress now) { last = now; });
    // The transfer breaks off after 5000 bytes. The progress below must still end at exactly
    // 80500, so bytes received before the break may neither be lost nor counted twice.
    kit::cutNextFile(host, 5000);  // continues by itself
    runStartup(*updating);
    expectRelease(*updating, 2);
    // 30000 + 50000 + 500: "text.bytes" is the same as in release 1 and is not fetched again.
    EXPECT_EQ(last, (sdk::content::TransferProgress{80500, 80500}));
    EXPECT_EQ(updating->game.loaded["late.bundle"], "release 2") << "the old one is no longer loaded";
  }
  publish(served.path(), 3, true);
  for (const std::string& name : base::listFiles(served.path())) {
    // The size is right and the bytes are wrong, so only a check of the content can refuse the
    // file. The start then falls back to release 2 although release 3 is required, and release 4
    // is taken normally afterwards.
    if (name.starts_with("city")) base::writeFile(served.file(name), std::string(50000, 'x'));
  }
  expectRelease(*start(), 2);
  publish(served.path(), 4, true);
  expectRelease(*start(), 4);

  // Files of earlier releases go; those of the player, who may have chosen this folder, stay.
  base::writeFile(device.file("city_hall.bundle"), "");
  start()->content->CrashRecovery.OnGameDidLoad();
  expectRelease(*start(), 4);
  const auto names = base::listFiles(device.path());
  // One bundle of release 4 and the player's "city_hall.bundle". A third would be left over from
  // an earlier release.
  EXPECT_EQ(std::ranges::count_if(names, [](const std::string& name) { return name.starts_with("city_"); }), 2);
  EXPECT_TRUE(base::fileExists(device.file("city_hall.bundle")));
}

TEST_F(ContentStarts, GiveUpAtTheFirstMissingFile) {
  publish(served.path(), 2, true);
  for (const std::string& name : base::listFiles(served.path())) {
    // Spoils only the definitions. The bundle on the host is intact, so a "city" file on the
    // device would mean that the download went on although the release was lost already. Release 1
    // reads its bundle from the package and leaves none either.
    if (name.starts_with("game")) base::writeFile(served.file(name), "x");
  }
  expectRelease(*start(), 1);
  for (const std::string& name : base::listFiles(device.path())) EXPECT_FALSE(name.starts_with("city")) << name;
}

TEST_F(ContentStarts, SucceedEvenIfTheirFilesWereReplacedByFoldersOrLinks) {
  publish(served.path(), 2, true);
  expectRelease(*start(), 2);
  host.setUnreachable(true);
  // Checks only that the start succeeds, not which release it opens: without the host a destroyed
  // file cannot be replaced, and falling back to the package is allowed.
  const auto expectStart = [&] { EXPECT_EQ(start()->failure, ""); };
  for (const std::string& name : base::listFiles(device.path())) {
    SCOPED_TRACE(name);
    base::removeFile(device.file(name));
    // The inner folder makes this one non-empty, so simply removing the name does not clear the
    // way for a new file.
    base::makeFolder(device.file(name + "/inner"));
    expectStart();
    // After the start the name may be a folder still or a file written anew, so both ways of
    // removing are used.
    base::removeFolder(device.file(name));
    base::removeFile(device.file(name));
    // Reading "/dev/zero" does not come to an end, so the start would hang if it read the link
    // without checking what it is or how much it gives.
    std::filesystem::create_symlink("/dev/zero", device.file(name));
    expectStart();
  }
}

TEST_F(ContentStarts, KeepTheContentWhateverTheHostServes) {
  const auto garbage = [&](const std::string& bytes) { base::writeFile(served.file("manifest.zip"), bytes); };
  // The package is newer than what the host serves in the first case. Release 2 is marked as
  // required there and must still lose, because the build time decides before the requirement
  // does.
  publish(packaged.path(), 5);
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"an older release", [&] { publish(served.path(), 2, true); }},
      {"an unclear requirement", [&] { publish(served.path(), 5, "yes"); }},
      {"an error page", [&] { garbage("<html>502 Bad Gateway</html>"); }},
      {"nothing", [&] { garbage(""); }},
      {"half", [&] { garbage(base::readFile(packaged.file("manifest.zip")).substr(0, 300)); }},
      {"an error", [&] { host.fault("content", "503", -1); }},
      {"silence", [&] { host.setUnreachable(true); }},
  };
  // All cases share one device folder, so anything harmful that one of them stored would show in
  // the following starts as well.
  for (const auto& [name, happen] : cases) {
    SCOPED_TRACE(name);
    happen();
    expectRelease(*start(), 5);
  }
}

// Caches between the host and the player may still have the manifest before.
TEST_F(ContentStarts, KeepTheNewestReleaseIfAnOlderOneArrivesLater) {
  publish(served.path(), 2);
  const std::string older = base::readFile(served.file("manifest.zip"));
  publish(served.path(), 3);
  const auto session = start();
  waitUntilReady();
  // Release 3 has set it; from here on it would show a wrongly accepted older release.
  isReady = false;
  base::writeFile(served.file("manifest.zip"), older);
  const int before = checkCount;
  // A check is counted when it begins and ends before the next begins. At before + 3 at least two
  // whole checks have therefore seen the older manifest; stopping at the first would prove
  // nothing, as it may still be running.
  run([&] {
    session->content->DebugForceManifestCheck();
    return checkCount > before + 2;
  });
  EXPECT_FALSE(isReady);
  // Moves the running session to the newest release that is ready, which must still be 3.
  const auto checkpoint = session->content->DoDlcCheckpoint();
  run([&] { return checkpoint.ended(); });
  expectRelease(*session, 3);
  expectRelease(*start(), 3);
}

// An incomplete release is ignored: the next start uses the last complete one.
TEST_F(ContentStarts, IgnoreAReleaseThatArrivedIncomplete) {
  publish(served.path(), 5);
  {
    const auto session = start();
    waitUntilReady();
  }
  expectRelease(*start(), 5);
  // The bundle keeps its size of 50000 and has wrong bytes, while the definitions have a wrong
  // size too. Both ways of being incomplete must be noticed.
  const std::pair<const char*, size_t> spoilt[] = {{"city", 50000}, {"game", 300}};
  int release = 6;
  for (const auto& [file, size] : spoilt) {
    SCOPED_TRACE(file);
    isReady = false;
    publish(served.path(), release++);
    for (const std::string& name : base::listFiles(served.path()))
      if (name.starts_with(file)) base::writeFile(served.file(name), std::string(size, 'x'));
    {
      const auto session = start();
      const int before = checkCount;
      // Two more checks have begun, so the first of them is over and had its chance to accept the
      // release.
      run([&] {
        session->content->DebugForceManifestCheck();
        return checkCount > before + 1;
      });
      EXPECT_FALSE(isReady);
    }
  }
  host.setUnreachable(true);
  // Releases 6 and 7 were both spoilt, so the last complete one is 5, and it must be whole on the
  // device.
  expectRelease(*start(), 5);
}

// The folder may come from a computer with a newer build, the host may have withdrawn a release, and the recovery after
// several crashes fetches a manifest first.
TEST_F(ContentStarts, OpenTheNewestReleaseWhoseFilesAreAvailable) {
  publish(served.path(), 2, true);
  expectRelease(*start(), 2);
  const base::TempFolder elsewhere;
  // Only the manifest of release 9 is used below. Its files stay in this folder, where neither the
  // device nor the host can find them.
  publish(elsewhere.path(), 9, true);
  const std::string newer = base::readFile(elsewhere.file("manifest.zip")),
                    offered = base::readFile(served.file("manifest.zip"));
  // Each case puts that manifest, or the need to fetch it, in another place. The last relies on
  // the case before it: the host still offers release 9 when the recovery asks.
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"known here", [&] { base::writeFile(device.file("manifest.zip"), newer); }},
      {"known as the newest", [&] { base::writeFile(device.file("newManifest.zip"), newer); }},
      {"offered without its files", [&] { base::writeFile(served.file("manifest.zip"), newer); }},
      {"fetched after crashes", [&] { base::writeFile(device.file("crashCount.bin"), std::string("\3\0\0\0", 4)); }}};
  for (const auto& [name, happen] : cases) {
    SCOPED_TRACE(name);
    happen();
    expectRelease(*start(), 2);
    // The second start shows that the first has not recorded release 9 or removed files of release
    // 2.
    host.setUnreachable(true);
    expectRelease(*start(), 2);
    host.setUnreachable(false);
  }
  base::writeFile(served.file("manifest.zip"), offered);
  base::writeFile(device.file("manifest.zip"), newer);
  // Release 2 loses its bundle and release 9 had no files at all, so nothing but the package is
  // left.
  for (const std::string& name : base::listFiles(device.path()))
    if (name.starts_with("city")) std::filesystem::remove(device.file(name));
  host.setUnreachable(true);
  expectRelease(*start(), 1);  // only what came with the game is whole
}

TEST_F(ContentStarts, PutAReleaseAsideThatFailsTwice) {
  publish(served.path(), 2, true);
  expectRelease(*start(), 2);
  publish(served.path(), 3);
  {
    const auto session = start();
    waitUntilReady();
  }
  // A start that is left on purpose removes its count. Otherwise these two would already use up
  // the attempts of release 3.
  for (int i = 0; i < 2; ++i) {  // the player closes the game while it loads
    const auto left = makeStart(device.path());
    const auto tier0 = left->content->DoTier0Startup();
    run([&] { return tier0.ended(); });
    left->content->CrashRecovery.OnGameLeft();
    EXPECT_FALSE(base::fileExists(device.file("crashCount.bin")));
  }
  Game::unloadableWords = "release 3";
  // The first failure may be chance, so release 3 is tried once more; after the second it is put
  // aside.
  for (int failures = 0; failures < 2; ++failures) EXPECT_EQ(start()->failure, "RestartRequiredException");
  const auto files = makeStart(device.path())->content->Config().PersistentDataFileSystem;
  // Looks at the stored record as if that many days had passed. The clock is replaced only while
  // `later` lives. The record holds after one day and has lapsed after four.
  const auto isPutAside = [&](double days) {
    const auto clock =
        std::make_shared<base::ManualClock>(base::utcNow().plus(base::TimeSpan::exactSeconds(days * 86400)));
    const base::Hold later = base::useClock(clock);
    return !ReleaseTrials(files).RefusedReleases().empty();
  };
  EXPECT_TRUE(isPutAside(1));
  EXPECT_FALSE(isPutAside(4)) << "the fault may have been the device's";
  // Online the host still offers release 3, offline its files are still on the device. Neither may
  // bring it back.
  for (const bool isOnline : {true, false}) {
    host.setUnreachable(!isOnline);
    expectRelease(*start(), 2);
  }
  host.setUnreachable(false);
  isReady = false;
  {
    const auto session = start();
    const int before = checkCount;
    run([&] {
      session->content->DebugForceManifestCheck();
      return checkCount > before + 2;
    });
    EXPECT_FALSE(isReady) << "the same release must not be offered again";
    // The refusal concerns release 3 alone, so a newer one is accepted in the same session.
    publish(served.path(), 4);
    session->content->DebugForceManifestCheck();
    waitUntilReady();
  }
  expectRelease(*start(), 4);
  Game::unloadableWords = "release 4";
  // One failure more than release 3 was allowed. Release 4 is kept nevertheless, because the start
  // above has completed with it.
  for (int failures = 0; failures < 3; ++failures) EXPECT_EQ(start()->failure, "RestartRequiredException");
  Game::unloadableWords.clear();
  expectRelease(*start(), 4);  // it has worked before, so the fault was elsewhere
}

// The newest may be broken, and the others may have failed for another reason.
TEST_F(ContentStarts, OpenTheReleaseWithTheFewestFailuresIfAllHaveFailed) {
  publish(served.path(), 2, true);
  expectRelease(*start(), 2);
  ReleaseTrials trials(makeStart(device.path())->content->Config().PersistentDataFileSystem);
  // One failure for release 1 and two for release 2. The count outweighs the age, so the older
  // release is opened.
  for (const auto* folder : {&packaged, &served, &served})
    trials.Refuse(*sdk::content::ManifestUtil::LoadFromDiskZipped(folder->file("manifest.zip")));
  expectRelease(*start(), 1);
}

TEST_F(ContentStarts, ReturnToTheLastGoodReleaseWithoutANetwork) {
  publish(served.path(), 2, true);
  expectRelease(*start(), 2);
  publish(served.path(), 3);
  {
    const auto session = start();
    waitUntilReady();
  }
  // Both tiers succeed, but OnGameDidLoad is not called, as if the game had died just after
  // loading. Both attempts still open release 3; the third start goes back to 2, whose files must
  // have been kept for this.
  for (int crashes = 0; crashes < 2; ++crashes) {  // after its files have been loaded
    const auto crashing = makeStart(device.path());
    const auto tier0 = crashing->content->DoTier0Startup();
    run([&] { return tier0.ended(); });
    const auto tier1 = crashing->content->DoTier1Startup();
    run([&] { return tier1.ended(); });
    expectRelease(*crashing, 3);
  }
  host.setUnreachable(true);
  expectRelease(*start(), 2);
}

TEST_F(ContentStarts, ClosingTheGameWhileItLoadsIsNoFurtherCrash) {
  const std::string crashes("\2\0\0\0", 4);
  base::writeFile(device.file("crashCount.bin"), crashes);
  const auto left = makeStart(device.path());
  const auto tier0 = left->content->DoTier0Startup();
  run([&] { return tier0.ended(); });
  // Takes back only what this start has added: the two earlier crashes remain, whereas a first
  // start that is left removes the file.
  left->content->CrashRecovery.OnGameLeft();
  EXPECT_EQ(base::readFile(device.file("crashCount.bin")), crashes);
}

TEST_F(ContentStarts, IgnoreWithdrawnFiles) {
  publish(served.path(), 2, true);
  const auto manifest = sdk::content::ManifestUtil::LoadFromDiskZipped(served.file("manifest.zip"));
  // The entry names a file that exists nowhere. If it were looked for, the release would count as
  // incomplete and the start would fall back to release 1.
  for (sdk::content::ManifestGroup* group : manifest->Groups)
    group->Files.push_back({.Path = "old.bundle", .PublishLocation = sdk::content::PublishLocation::Obsolete});
  std::filesystem::remove(served.file("manifest.zip"));
  sdk::content::ManifestUtil::SaveToDiskZipped(*manifest, served.file("manifest.zip"));
  // Once with the host and once from the device alone, since the entry is read again from the
  // stored manifest.
  expectRelease(*start(), 2);
  host.setUnreachable(true);
  expectRelease(*start(), 2);
}

TEST_F(ContentStarts, KeepTheFilesThatTheNextStartReads) {
  // A stream that refuses to be truncated while `stuck` is set, and throws before it changes
  // anything. Only "manifest.zip" gets one, so other files can still be written.
  struct Note : base::MemoryStream {
    explicit Note(std::shared_ptr<const std::atomic<bool>> stuck) : stuck(std::move(stuck)) {}
    void truncate(int64_t length) override {
      if (*stuck) throw base::IoError(base::IoKind::NoSpace, "full");
      MemoryStream::truncate(length);
    }
    const std::shared_ptr<const std::atomic<bool>> stuck;
  };
  const auto stuck = std::make_shared<std::atomic<bool>>(false);
  const auto files = std::make_shared<sdk::content::RamFileSystem>("disk");
  files->CreateStreamHandler = [stuck](const std::string& path) -> std::shared_ptr<base::MemoryStream> {
    if (path == "manifest.zip") return std::make_shared<Note>(stuck);
    return std::make_shared<base::MemoryStream>();
  };
  disk = files;
  publish(served.path(), 5);
  {
    const auto session = start();
    waitUntilReady();
  }
  *stuck = true;  // the newer release can't be recorded
  publish(served.path(), 6, true);
  // Release 6 can be fetched and played, but the manifest on the device goes on naming release 5.
  expectRelease(*start(), 6);
  host.setUnreachable(true);
  const auto next = makeStart(device.path());
  const auto tier0 = next->content->DoTier0Startup();
  run([&] { return tier0.ended(); });
  // Cleaning up after release 6 must therefore spare the files of release 5, or this start would
  // find its recorded release without them.
  EXPECT_EQ(next->game.loaded["city.bundle"], "release 5") << "the next start begins with the recorded release";
}

TEST_F(ContentStarts, ContinueWithAFullDisk) {
  // Every write fails while `full` is set; reading goes on as before.
  struct Disk : base::MemoryStream {
    explicit Disk(std::shared_ptr<const std::atomic<bool>> full) : full(std::move(full)) {}
    void write(std::string_view bytes) override {
      if (*full) throw base::IoError(base::IoKind::NoSpace, "full");
      MemoryStream::write(bytes);
    }
    const std::shared_ptr<const std::atomic<bool>> full;
  };
  const auto full = std::make_shared<std::atomic<bool>>(false);  // pending reads outlive the test
  const auto files = std::make_shared<sdk::content::RamFileSystem>("disk");
  files->CreateStreamHandler = [full](const std::string&) { return std::make_shared<Disk>(full); };
  disk = files;
  expectRelease(*start(), 1);
  *full = true;
  publish(served.path(), 2);
  // Release 2 is not required, so failing to store it in the background must not disturb the game.
  expectRelease(*start(), 1);
  // The changed requirement gives another manifest for files that are the same. The start may want
  // to record it and must go on when it cannot.
  publish(packaged.path(), 1, true);  // the game was shipped with another manifest of the same files
  expectRelease(*start(), 1);
}

TEST_F(ContentStarts, SayWhenNothingCanBeWritten) {
  const std::pair<base::IoKind, const char*> cases[] = {{base::IoKind::Denied, "IoError"},
                                                        {base::IoKind::NoSpace, "OutOfStorageException"}};
  for (const auto& [kind, failure] : cases) {
    const auto files = std::make_shared<sdk::content::RamFileSystem>("disk");
    // Not even an empty file can be created. A full disk gets an error type of its own, which can
    // tell the player about space; a denied one stays an IoError.
    files->CreateStreamHandler = [kind = kind](const std::string&) -> sdk::content::StreamPtr {
      throw base::IoError(kind, "nothing can be written");
    };
    disk = files;
    EXPECT_EQ(start()->failure, failure) << "a better connection would not help";
  }
}

// The folder as a killed program would leave it, at many moments of an update.
TEST_F(ContentStarts, SurviveAKillAtAnyMoment) {
  // Brings the device to a complete release 1 first, so that the moments below belong to an update
  // and not to a first start.
  start().reset();
  publish(served.path(), 2);
  const base::TempFolder moments;
  int count = 0;
  std::string last;
  // Copies the folder whenever a name or a size has changed since the last copy. Changes that
  // leave both alike do not make a new moment.
  const auto keep = [&] {
    std::string now;
    std::error_code error;  // files may disappear during the search
    for (const auto& file : std::filesystem::recursive_directory_iterator(device.path(), error)) {
      now += file.path().filename().string() + std::to_string(file.file_size(error)) + " ";
    }
    if (now == last) return;
    last = now;
    const std::string copy = moments.file(std::to_string(count++));
    std::filesystem::copy(device.path(), copy, std::filesystem::copy_options::recursive, error);
  };
  {
    const auto updating = makeStart(device.path());
    const auto tier0 = updating->content->DoTier0Startup();
    // The comma takes a look at each step of waiting, before the condition is tested.
    run([&] { return keep(), tier0.ended(); });
    const auto tier1 = updating->content->DoTier1Startup();
    run([&] { return keep(), tier1.ended(); });
    run([&] { return keep(), isReady; });
    keep();
  }
  EXPECT_GT(count, 3);
  host.setUnreachable(true);
  // Indexed by release number, so element 0 stays unused.
  int releases[3] = {};
  for (int i = 0; i < count; ++i) {
    SCOPED_TRACE(i);
    const auto session = makeStart(moments.file(std::to_string(i)));
    runStartup(*session);
    // Either release is acceptable. expectRelease then demands that the definitions belong to the
    // same one as the bundle.
    const int release = session->game.loaded["city.bundle"] == "release 2" ? 2 : 1;
    expectRelease(*session, release);
    ++releases[release];
  }
  // Both results must occur. Otherwise the copies would all lie on one side of the change and say
  // little about the moment between.
  EXPECT_GT(releases[1], 0);
  EXPECT_GT(releases[2], 0);
}

TEST_F(ContentStarts, CheckTheFilesAndTheHostAfterCrashes) {
  publish(served.path(), 2, true);
  start().reset();
  const auto bundle = [&] {
    for (const std::string& name : base::listFiles(device.path())) {
      if (name.starts_with("city")) return device.file(name);
    }
    return std::string();
  };
  // Runs only tier 0 and drops the session without OnGameDidLoad or OnGameLeft, so every round
  // leaves one more crash on the count.
  const auto crash = [&](int starts) {
    std::unique_ptr<Start> last;
    for (int i = 0; i < starts; ++i) {
      last = makeStart(device.path());
      const auto tier0 = last->content->DoTier0Startup(
          [&, &last = *last](const base::OptText& message) { last.messages.push_back(message.value_or("-")); });
      run([&] { return tier0.ended(); });
    }
    return last;
  };
  std::string bytes = base::readFile(bundle());
  // Turns "release 2" into "relXase 2", which only a look at the content can find.
  bytes[3] = 'X';
  base::writeFile(bundle(), bytes);  // the size stays the same
  // No crash came before this start, so the damage passes unnoticed. After one crash the files are
  // checked and the bundle is replaced. After two there is still no message; after three the host
  // is asked for a newer release before loading.
  EXPECT_EQ(crash(1)->game.loaded["city.bundle"], "relXase 2");
  EXPECT_EQ(crash(1)->game.loaded["city.bundle"], "release 2");
  EXPECT_TRUE(crash(1)->messages.empty());
  publish(served.path(), 3);
  const auto fourth = crash(1);
  // The message is shown during the check, and the null after it, kept as "-", takes it away
  // again.
  EXPECT_EQ(fourth->messages, (std::vector<std::string>{"CheckingForCriticalUpdates", "-"}));
  EXPECT_EQ(fourth->game.loaded["city.bundle"], "release 3");
  host.setUnreachable(true);
  EXPECT_EQ(crash(1)->game.loaded["city.bundle"], "release 3");
}

TEST_F(ContentStarts, ChangeTheirContentWhilePlaying) {
  const auto session = start();
  publish(served.path(), 2);
  session->content->DebugForceManifestCheck();
  waitUntilReady();
  publish(served.path(), 3);
  // Release 3 is known by its manifest only. The checkpoint must move to release 2, whose files
  // are complete, and not wait for the newer one.
  base::writeFile(device.file("newManifest.zip"), base::readFile(served.file("manifest.zip")));  // from a later check
  DLCUICoordinator dialog(*session->content);
  const auto checkpoint = session->content->DoDlcCheckpoint();
  run([&] { return checkpoint.ended(); });
  EXPECT_TRUE(checkpoint.succeeded());
  expectRelease(*session, 2);
  // The dialog follows the checkpoint and must not be left in its downloading state.
  EXPECT_FALSE(dialog.Downloading.Value());
  host.setUnreachable(true);
  expectRelease(*start(), 2);
}

TEST_F(ContentStarts, KeepTheirContentIfANewReleaseCannotBeUsedDuringPlay) {
  // In the first round the bundle is spoilt and the release cannot be completed. In the second it
  // arrives whole, and FindReleaseFault refuses it. The result must be the same.
  for (const bool arrives : {false, true}) {
    SCOPED_TRACE(arrives);
    publish(served.path(), 1);
    const auto session = start();
    const std::string before = session->content->GetManifestHash();
    session->content->FindReleaseFault = [](const auto&, bool, const auto&) { return "It lacks a house."; };
    // Gives release 2 in the first round and 3 in the second, so the second is new to the device
    // in any case.
    publish(served.path(), 2 + arrives, true);
    for (const std::string& name : base::listFiles(served.path()))
      if (name.starts_with("city") && !arrives) base::writeFile(served.file(name), "x");
    const int checks = checkCount;
    // Waits for the end of one whole check, so the session has met the new release before the
    // checkpoint.
    run([&] {
      session->content->DebugForceManifestCheck();
      return checkCount > checks + 1;
    });
    DLCUICoordinator dialog(*session->content);
    const auto checkpoint = session->content->DoDlcCheckpoint();
    run([&] { return checkpoint.ended(); });
    EXPECT_FALSE(checkpoint.succeeded());
    EXPECT_FALSE(dialog.Downloading.Value());
    // The hash shows that the session has not switched even for a moment that lasted; the next
    // line checks the loaded files.
    EXPECT_EQ(session->content->GetManifestHash(), before);
    expectRelease(*session, 1);
  }
}

TEST_F(ContentStarts, TellThePlayerHowMuchSpaceIsMissing) {
  const auto session = makeStart(device.path());
  DLCUICoordinator dialog(*session->content);
  std::string events;
  base::Subscriptions subscriptions;
  subscriptions += dialog.Opened.on([&] { events += "opened "; });
  subscriptions += dialog.Closed.on([&] { events += "closed "; });
  subscriptions += dialog.RestartAccepted.on([&] { events += "accepted "; });
  // 5 << 20 is 5242880 bytes, which the dialog shows as 5 MB.
  dialog.HandleException(std::make_exception_ptr(OutOfStorageException(5 << 20)), false);
  dialog.OpenDLCDialog(DLCDialogState::OutOfStorage);
  EXPECT_FLOAT_EQ(dialog.Model().StorageRequiredMB, 5);
  EXPECT_STREQ(dialog.Model().ContinueOrRestartButtonLocKey(), "DLC_Dialog_Generic_Ok");
  // The dialog is open already, so only its model changes. That is why "opened" occurs once in the
  // events although three calls ask for it.
  dialog.HandleException(std::make_exception_ptr(RestartRequiredException("damaged")), true);
  EXPECT_STREQ(dialog.Model().ContinueOrRestartButtonLocKey(), "DLC_Dialog_Generic_Restart");
  dialog.RestartGame();
  // The dialog closes before the restart is announced.
  EXPECT_EQ(events, "opened closed accepted ");
}

// The file of the old texts is deleted later, and without it no texts could be read.
TEST(LocalizationLoader, ForgetsTheTextsOfTheOldRelease) {
  const auto files = std::make_shared<sdk::content::RamFileSystem>("disk");
  const FileRef before(files, "en_US/game_1.bytes"), now(files, "en_US/game_2.bytes");
  JXAssetManager assets("");
  LocalizationLoader loader(assets, nullptr);
  loader.LoadFile(before, {}).value();
  // Has to come before the new file is loaded. Without it the assets would go on listing the old
  // path next to the new one.
  loader.UnloadFile(before);
  loader.LoadFile(now, {}).value();
  EXPECT_EQ(assets.DeliveredFiles(), std::vector{now.FullPath()});
}

TEST(ContentConfig, TrustsOnlyTheGivenCertificates) {
  // The scheme in capitals must still be recognised as a web address.
  TavrinMatchDlcConfig config({"cache", "packaged", "HTTPS://host.example/content/"});
  // Asks anew each time, because SetCDNLocation may replace the file system.
  const auto host = [&] { return std::dynamic_pointer_cast<sdk::content::HttpFileSystem>(config.CdnFileSystem); };
  ASSERT_TRUE(host());
  EXPECT_FALSE(host()->CertificateValidator);
  config.TrustedCertificateHashes.insert("AB12");
  // Setting the location again builds a file system with the hash added above. Without any hash
  // there is no validator, as checked before.
  config.SetCDNLocation("https://host.example/content");
  ASSERT_TRUE(host()->CertificateValidator);
  EXPECT_TRUE(host()->CertificateValidator->ValidateCertificate("AB12"));
  EXPECT_FALSE(host()->CertificateValidator->ValidateCertificate("CD34"));
  // A location without a scheme is an ordinary folder, so the cast gives null.
  config.SetCDNLocation("/a/folder");
  EXPECT_FALSE(host());
}

TEST(ContentDialog, RoundsTheSizeOfADownload) {
  // Zero is shown as the smallest step, 0.01. Other sizes are divided by 1048576 and rounded to
  // two places: 5000000 gives 4.768, shown as 4.77.
  EXPECT_FLOAT_EQ(DLCUICoordinator::ConvertToMB(0), 0.01f);
  EXPECT_FLOAT_EQ(DLCUICoordinator::ConvertToMB(1048576), 1);
  EXPECT_FLOAT_EQ(DLCUICoordinator::ConvertToMB(5000000), 4.77f);
}

}  // namespace
}  // namespace game
