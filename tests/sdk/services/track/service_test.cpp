// Events on their whole way: from a device that loses its network, its process and its disk, to the real service.
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>

#include <filesystem>

#include "backend/services/table.h"
#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "sdk/services/track/package.h"
#include "sdk/services/track/typed_events.h"
#include "tests/kit/connection/connection.h"

namespace sdk::track {
namespace {

// One run of the game's program.
struct ProgramRun {
  // Settings are taken by value, so the version set here stays within this run. The lambda holds
  // this pointer and reads online at each call, so a later change takes effect at once, and the
  // object must stay where it was built.
  ProgramRun(const std::string& url, PreferencesBase& preferences, Settings settings) : connection(url) {
    settings.AppVersion = "1.2";
    package.emplace(Service::Needs{connection.client, [this] { return online; },
                                   connection.dispatcher->GenerateHeartBeat(), connection.dispatcher},
                    preferences, settings);
    // The tests start with consent given; the one about agreement takes it back before it logs in.
    service().SetAgreed(true);
  }
  // Valid as long as package holds a value, so it must not be called after package.reset().
  Service& service() { return *package->Service(); }
  // The fixture has allowed this token for this player. Being online is set after the login, and a
  // second call simply logs in again.
  void login() {
    connection.login("mine", Pid(20000000001));
    online = true;
  }
  template <class Until>
  void run(Until until, kit::Place place = kit::Place::current()) {
    // Pending events are offered in every step instead of waiting for the batch interval, which
    // would not pass by itself because the clock stands still.
    const auto step = [&] {
      service().SendImmediately();
      connection.step();
    };
    kit::waitUntil(until, step, place);
  }

  // Members are destroyed in reverse order, so the package goes first, while the client and
  // dispatcher it was given still exist.
  kit::Connection connection;
  bool online = false;
  // Optional for two reasons: it is built after the connection it needs, and a test can end the
  // service early with reset().
  std::optional<Package> package;
};

// The backend, folder and preferences belong to the test and not to a ProgramRun. A second run in
// the same test therefore finds what the first one left, both on the device and on the server.
class Tracking : public testing::Test {
 protected:
  Tracking() {
    // The token is registered through the backend's own loop, and before any run can log in with
    // it.
    backend.loop().call([&] { backend.tokens().allow("mine", "20000000001"); });
    settings.StoragePath = folder.path();
  }
  // A destructor's body runs before its members are destroyed, so the manual clock is still in use
  // and the backend still there when the time jumps two hours.
  ~Tracking() override { time->advance(7200); }  // pending requests time out
  // What the server received under a name, in order.
  std::vector<base::Value> received(const std::string& event) {
    // Names must match in full, so "count" does not include "count.cold_app_load_id.1.0.0".
    // Repeated records are all returned, which lets the tests notice an event that arrived twice.
    std::vector<base::Value> found;
    for (const base::Value& record : backend.received("tracking")) {
      if (record["qtrackEvent"].asText() == event) found.push_back(record);
    }
    return found;
  }

  // The clock stands still: however busy the machine, no answer comes too late.
  const std::shared_ptr<base::ManualClock> time = std::make_shared<base::ManualClock>();
  // Declared before the backend, so that the backend is built under this clock and is gone before
  // the clock is given back.
  const base::Hold clock = base::useClock(time);
  backend::Backend backend{backend::Options{}, backend::allServices()};
  base::TempFolder folder;
  InMemoryPreferences preferences;
  Settings settings;
};

// Frames are faster here than on a screen, and pending events are offered in each.
void disableFloodLimits(Settings& settings) {
  // With the usual limits, offering events in every step could look like a flood, and the tests
  // would lose events for a reason they don't examine.
  settings.MaxBatchesSentBeforeFlood = settings.MaxCallsSentBeforeFlood = std::numeric_limits<int32_t>::max();
}

// The first run stays offline until its events are in files, and the folder is copied while it
// still runs. The second run starts from the copy, so nothing that the first one does while ending
// can help it.
TEST_F(Tracking, KeepsEverythingWhenTheProgramIsKilledOffline) {
  base::TempFolder left;  // what a killed program leaves
  disableFloodLimits(settings);
  {
    // There is no login in this run, so online stays false and the events can go nowhere but to
    // the disk.
    ProgramRun run(backend.url(), preferences, settings);
    for (int i = 0; i < 60; ++i) run.service().Log(Count{.Counter = "tap" + std::to_string(i), .Value = i});
    run.service().Log(Level{.Reached = 4});
    // Splitting a text that ends with a line break gives one piece more than it has lines, hence
    // the minus one. A file not yet written counts as zero lines, so the wait simply goes on.
    const auto lines = [&](const char* name) {
      const std::string file = folder.file(std::string(name) + "/trackCalls/TrackCalls0.txt");
      return base::fileExists(file) ? base::split(base::readText(file), "\n").size() - 1 : 0;
    };
    // The normal file gets the 60 taps and the 19 events the device logs about itself, which makes
    // 79. The level goes to the high file alone.
    run.run([&] { return lines("trackCallsNormal") == 79 && lines("trackCallsHigh") == 1; });
    std::filesystem::copy(folder.path(), left.path(), std::filesystem::copy_options::recursive);
    EXPECT_TRUE(backend.received("tracking").empty());
  }
  settings.StoragePath = left.path();
  ProgramRun nextRun(backend.url(), preferences, settings);
  nextRun.login();
  nextRun.run([&] { return received("count").size() == 60 && received("level").size() == 1; });
  const auto taps = received("count");
  for (int i = 0; i < 60; ++i) {
    // Order matters as well as number: the taps must arrive as they were logged.
    EXPECT_EQ(taps[i]["counter"].asText(), "tap" + std::to_string(i));
    // The device has sent 19 events about itself before.
    EXPECT_EQ(taps[i]["index"].asInt(), (i + 19) % 50);
    EXPECT_EQ(taps[i]["appLoadId"].asText(), taps[0]["appLoadId"].asText());
  }
  // Each run reports its own cold start, so two reports show that the one from the first run also
  // survived.
  nextRun.run([&] { return received("count.cold_app_load_counter.1.0.0").size() == 2; });
  const auto cold = received("count.cold_app_load_id.1.0.0");
  EXPECT_EQ(cold[0]["value"].asInt(), cold[1]["value"].asInt()) << "both must report the first run's id";
  nextRun.run([&] {  // nothing is left on the device
    // The folder is listed anew in every step, because files come and go until the last events are
    // confirmed.
    const auto highFiles = base::listFiles(left.file("trackCallsHigh/trackCalls"));
    // With an error code, file_size does not throw when the file has just vanished. It then
    // returns the largest number, not 0, so the condition fails and is tried again in the next
    // step.
    std::error_code error;  // another thread renames and removes them
    return !highFiles.empty() &&
           std::filesystem::file_size(left.file("trackCallsHigh/trackCalls/" + highFiles.front()), error) == 0 &&
           base::listFiles(left.file("trackCallsNormal/trackCalls")).size() == 1;
  });
}

// They are then stored in the preferences.
TEST_F(Tracking, KeepsEventsWithoutAFolder) {
  // Without a path there is no file to write to, so the preferences, which outlive both runs, are
  // the one place that can carry the events over.
  settings.StoragePath.clear();
  {
    // This run ends normally at the closing brace, unlike the killed ones.
    ProgramRun run(backend.url(), preferences, settings);
    run.service().Log(Count{.Counter = "tap"});
    run.service().Log(Level{.Reached = 4});
  }
  // Events stored under the first run's strategy must still arrive when the next run uses another.
  settings.StandardPropsStrategy = WriteQis;
  ProgramRun nextRun(backend.url(), preferences, settings);
  nextRun.login();
  nextRun.run([&] { return received("count").size() == 1 && received("level").size() == 1; });
}

// A child process logs 300 taps and kills itself at once, so no destructor runs and nothing gets a
// last chance to be written. The parent then starts on the same folder and must deliver every tap
// in order.
TEST_F(Tracking, LosesNothingWhenTheProgramIsKilledInTheMiddleOfIt) {
  // In this style the child starts the test program anew and runs this test again from its
  // beginning up to EXPECT_EXIT. Its fixture therefore makes a folder of its own, and the parent's
  // folder has to be handed over through the environment.
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // the killed program has its own process
  constexpr const char* kFolder = "CITY_KILLED_TRACKING";
  constexpr int taps = 300;
  // The last argument 0 keeps a value that already exists. The child passes this line too, and
  // with 1 it would replace the parent's folder with its own.
  setenv(kFolder, folder.path().c_str(), 0);
  const base::Hold forgotten([] { unsetenv(kFolder); });
  EXPECT_EXIT(
      {
        settings.StoragePath = getenv(kFolder);
        ProgramRun run(backend.url(), preferences, settings);
        for (int i = 0; i < taps; ++i) run.service().Log(Count{.Counter = "tap", .Value = i});
        kill(getpid(), SIGKILL);
      },
      testing::KilledBySignal(SIGKILL), "");
  ProgramRun nextRun(backend.url(), preferences, settings);
  nextRun.login();
  // Waiting for at least this many and then asserting the exact number makes a repeated event fail
  // the test clearly instead of letting the wait run on.
  nextRun.run([&] { return received("count").size() >= taps; });
  const auto found = received("count");
  // ASSERT, because the loop below reads found by index.
  ASSERT_EQ(found.size(), taps);
  for (int i = 0; i < taps; ++i) EXPECT_EQ(found[i]["value"].asInt(), i);
}

// Much more than fits in memory.
TEST_F(Tracking, SendsHoweverMuchAnEarlierRunHasLeft) {
  constexpr int taps = 3000;
  // The path must be the one the normal queue reads, since the files are written here by hand in
  // place of an earlier run.
  const std::string files = folder.file("trackCallsNormal/trackCalls");
  base::makeFolder(files);
  StoredForm form;
  for (int i = 0; i < taps; ++i) {
    const EventPtr tap = MakeEvent(Count{.Counter = "tap", .Value = i});
    // Events are numbered as if sent in batches of 50 and stored 1000 to a file. Tap 1234 gets
    // uuid24 and index 34 and goes to TrackCalls1.txt.
    tap->BatchUuid = "uuid" + std::to_string(i / 50);
    tap->BatchIndex = i % 50;
    base::appendFile(base::joinPath(files, "TrackCalls" + std::to_string(i / 1000) + ".txt"),
                     form.Serialize(tap) + "\n");
  }
  // The queue holds 1000 jobs and a batch 200, so the 3000 stored events cannot be queued together
  // and must be read in portions as earlier ones leave.
  settings.Normal = BatcherSettings(1000, 1, 200, 5, 0);
  ProgramRun run(backend.url(), preferences, settings);
  run.login();
  run.run([&] { return received("count").size() >= taps; });
  const auto found = received("count");
  ASSERT_EQ(found.size(), taps);
  for (int i = 0; i < taps; ++i) EXPECT_EQ(found[i]["value"].asInt(), i);
  // Files whose events were sent must be deleted, which leaves one of the three or a newer one.
  run.run([&] { return base::listFiles(files).size() == 1; });
}

// A disk of this size that only this program sees.
struct SmallDisk {
  explicit SmallDisk(const char* size) {
    // The order is essential. The process first gets its own view of the mounts, then that view is
    // made private so that nothing spreads to the rest of the system, and then the small disk is
    // mounted. The first failure stops the chain and leaves isMounted false. A new view applies to
    // the calling thread and those it starts later, so the disk must exist before the ProgramRun.
    isMounted = unshare(CLONE_NEWNS) == 0 && mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
                mount("small", place.path().c_str(), "tmpfs", 0, (std::string("size=") + size).c_str()) == 0;
  }
  ~SmallDisk() {
    // Detaching works even while files are open. It happens in the destructor's body, before place
    // removes its folder.
    if (isMounted) umount2(place.path().c_str(), MNT_DETACH);
  }
  base::TempFolder place;
  bool isMounted;
};

// Fills the disk while offline, then logs in and expects every tap, including those that found no
// space and remained in memory. Afterwards storing must work again.
TEST_F(Tracking, ContinuesWhenTheDiskIsFull) {
  const SmallDisk disk("64k");
  if (!disk.isMounted) GTEST_SKIP() << "only an administrator may mount a disk";
  settings.StoragePath = disk.place.path();
  disableFloodLimits(settings);
  ProgramRun run(backend.url(), preferences, settings);
  constexpr int taps = 900;  // several times what fits
  for (int i = 0; i < taps; ++i) {
    run.service().Log(Count{.Counter = "tap", .Value = i});
    // A step after each tap gives the writing a chance to keep up, so the disk fills during the
    // logging.
    run.connection.step();
  }
  // Makes sure that the disk really was full before the login; otherwise the test would pass
  // without having tried anything.
  run.run([&] { return base::freeSpace(disk.place.path()) < 1024; });
  run.login();
  // Waiting for idle too means that no batch is still on its way when the free space is examined.
  run.run([&] { return received("count").size() >= taps && run.service().IsIdle(); });
  const auto found = received("count");
  ASSERT_EQ(found.size(), taps);
  for (int i = 0; i < taps; ++i) EXPECT_EQ(found[i]["value"].asInt(), i);
  // Sent events have freed space, and new ones are stored again.
  run.online = false;
  run.run([&] { return base::freeSpace(disk.place.path()) > 0; });  // a file that is being read would keep its space
  // The run is offline again, so this event has to stay in a file where storedText can find it.
  run.service().Log(Count{.Counter = "after"});
  const auto storedText = [&] {
    std::string text;
    const std::string files = disk.place.file("trackCallsNormal/trackCalls");
    for (const std::string& name : base::listFiles(files)) {
      // A file can disappear between listing and reading. The next step of the wait lists the
      // folder again, so skipping it loses nothing.
      try {
        text += base::readFile(base::joinPath(files, name));
      } catch (const base::IoError&) {  // sent and deleted just now
      }
    }
    return text;
  };
  run.run([&] { return storedText().find("after") != std::string::npos; });
}

// Both queues meet a server that answers 503. The normal one gives its event up for this run but
// keeps it stored, while the high one goes on trying. Then one answer is cut off after the server
// has accepted the batch, and the repeated batch must not be counted twice.
TEST_F(Tracking, SendsAgainWhatTheServerCouldNotTakeAndOnlyOnce) {
  ProgramRun run(backend.url(), preferences, settings);
  run.login();
  run.service().InitializeAppLoadId("OnAppStarted", true);
  // Waiting for this event means the start is over and the server has taken it before the faults
  // begin.
  run.run([&] { return received("demographic.player_demographics.1.0.0").size() == 1; });
  std::vector<DropCause> dropped;
  const base::Subscription subscription =
      run.service().EventDropped.on([&](const Service::Dropped& drop) { dropped.push_back(drop.Cause); });
  // The high queue tries again; the other one waits for the next start.
  backend.fault("tracking", "503", -1);
  run.service().Log(Count{.Counter = "later"});
  // The count must be given up before the level is logged, so that the failures counted below come
  // after it.
  run.run([&] { return !dropped.empty(); });
  int failures = 0;
  const base::Subscription flushes = run.service().BatchFlush.on([&](bool success, bool) { failures += !success; });
  run.service().Log(Level{.Reached = 4});
  // Two failed flushes show that the level was tried again and not dropped after its first
  // failure.
  run.run([&] { return failures >= 2; });
  // One entry, for the count; the level has caused none although it failed as well.
  EXPECT_EQ(dropped, std::vector{DropCause::MaxRetriesReached});
  backend.fault("tracking", "503", 0);
  backend.fault("tracking", "cut");  // accepted, but the device gets no answer
  run.run([&] { return run.service().IsIdle(); });
  // The server got the level at least twice, once with the lost answer and once again, and yet
  // lists it once.
  EXPECT_EQ(received("level").size(), 1u);
  EXPECT_EQ(received("count").size(), 0u);
  // The first service must be gone before another one opens the same folder and preferences.
  run.package.reset();
  ProgramRun nextRun(backend.url(), preferences, settings);
  nextRun.login();
  nextRun.run([&] { return received("count").size() == 1; });
}

TEST_F(Tracking, ADamagedEventDoesNotSpoilTheOthers) {
  ProgramRun run(backend.url(), preferences, settings);
  run.login();
  // None of these can become part of a JSON object: a bare letter, a comma with nothing after it,
  // and nan, which JSON does not have. They are added directly as Event, past the typed events
  // that would not produce them.
  for (const char* data : {"x", R"("a":1,)", R"("a":nan)"})
    run.service().Add(std::make_shared<Event>(Event{.Name = "damaged", .Version = "1", .Data = data}));
  // A batch id that is a quotation mark would end its text early if it were written without
  // escaping, and spoil the whole request.
  auto quoted = std::make_shared<Event>(Event{.Name = "quoted", .Version = "1", .BatchUuid = "\"", .BatchIndex = 0});
  run.service().Add(quoted, /*isNew=*/false, true);
  run.service().Log(Level{.Reached = 4});
  run.run([&] { return received("level").size() == 1 && received("quoted.1").size() == 1; });
  EXPECT_EQ(received("damaged.1").size(), 0u);
}

// The limit is 25 calls and the device's own 19 come first, so 6 of the 10 taps pass and 4 are
// dropped. Once the flood time is over, a single event reports that number.
TEST_F(Tracking, DropsAFloodAndTellsHowMuch) {
  settings.MaxCallsSentBeforeFlood = 25;
  settings.FloodTime = base::TimeSpan::exactSeconds(3600);
  ProgramRun run(backend.url(), preferences, settings);
  run.login();
  for (int i = 0; i < 10; ++i) run.service().Log(Count{.Counter = "tap"});
  run.run([&] { return !received("count").empty() && run.service().IsIdle(); });
  EXPECT_EQ(received("count").size(), 6u) << "19 other events were sent before";
  // Far beyond the hour of flood time. The test's manual clock stands still, so the period would
  // not end without this.
  TimeUtil::SetOverrideDateTimeUtc(base::Date::fromUnixSeconds(5e9));
  // The override is global and would reach later tests, so it is cleared on every way out, a
  // failed assertion included.
  const base::Hold clock([] { TimeUtil::SetOverrideDateTimeUtc({}); });
  // The 6 taps and the report, which is itself a count.
  run.run([&] { return received("count").size() == 7; });
  const base::Value last = received("count").back();
  EXPECT_EQ(last["counter"].asText(), "track_dropped");
  EXPECT_EQ(last["kingdom"].asText(), "CallsSentMaxFloodControl");
  EXPECT_EQ(last["value"].asInt(), 4);
}

TEST_F(Tracking, MayBeGivenOtherLimitsWhileItRuns) {
  ProgramRun run(backend.url(), preferences, settings);
  int changes = 0, dropped = 0;
  const auto changed = run.service().SettingsChanged.on([&] { ++changes; });
  const auto lost = run.service().EventDropped.on([&](const Service::Dropped&) { ++dropped; });
  run.service().Log(Count{.Counter = "tap"});
  // Starts from the limits the run already has, so that one value alone differs.
  FloodLimits limits = settings;
  limits.MaxCallsQueuedBeforeFlood = 1;
  // The second call brings the same limits again and must not be announced as a change.
  for (int twice = 0; twice < 2; ++twice) run.service().SetLimits(limits);
  // Earlier events are still queued because nobody has logged in, so with a limit of 1 this one is
  // dropped.
  run.service().Log(Count{.Counter = "tap"});
  EXPECT_EQ(changes, 1);
  EXPECT_EQ(dropped, 1);

  // With a subscription for dropped calls, the general one no longer gets them.
  int calls = 0;
  const auto lostCalls = run.service().CallDropped.on([&](const Service::Dropped&) { ++calls; });
  run.service().Log(Count{.Counter = "tap"});
  // Not a plain call like Count, so its loss still goes to the general subscription: calls stays
  // at 1 and dropped rises from 1 to 2.
  run.service().Log(GameLocaleEvent{.LocaleType = "game_ui_lang", .Locale = "de"});
  EXPECT_EQ(calls, 1);
  EXPECT_EQ(dropped, 2);
}

// With room for 20, the device's own 19 events and 20 taps make 39, so 19 are dropped. This run
// never logs in and can't report it, so the number has to be kept for the next one.
TEST_F(Tracking, TellsTheNextRunHowMuchWasDroppedOffline) {
  settings.Normal.MaxQueuedJobs = 20;
  {
    ProgramRun run(backend.url(), preferences, settings);
    for (int i = 0; i < 20; ++i) run.service().Log(Count{.Counter = "tap"});  // 19 were sent before
  }
  // Raised again so that the later runs drop nothing themselves and the number stays 19.
  settings.Normal.MaxQueuedJobs = 2000;
  for (int later = 0; later < 2; ++later) {  // sent only once
    ProgramRun nextRun(backend.url(), preferences, settings);
    nextRun.login();
    nextRun.service().Log(Count{.Counter = "end"});
    nextRun.run([&] { return nextRun.service().IsIdle(); });
    // Reports are gathered over both later runs, since the server keeps its records. A report sent
    // twice would give 19 twice.
    std::vector<int64_t> counts;
    for (const base::Value& count : received("count")) {
      if (count["counter"].asText() == "track_dropped") counts.push_back(count["value"].asInt());
    }
    EXPECT_EQ(counts, std::vector<int64_t>{19});
  }
}

TEST_F(Tracking, KeepsWhatIsRefusedBecauseTheLoginIsOver) {
  ProgramRun run(backend.url(), preferences, settings);
  run.login();
  run.service().InitializeAppLoadId("OnAppStarted", true);
  run.run([&] { return received("demographic.player_demographics.1.0.0").size() == 1; });
  backend.fault("tracking", "expired", -1);
  int failures = 0;
  const base::Subscription flushes = run.service().BatchFlush.on([&](bool success, bool) { failures += !success; });
  run.service().Log(Count{.Counter = "tap"});
  // At least two refusals, so the event has been through a retry and was not thrown away after the
  // first.
  run.run([&] { return failures >= 2; });
  EXPECT_TRUE(received("count").empty());
  backend.fault("tracking", "expired", 0);
  // A new login replaces the one that was refused, and the waiting event must go out without being
  // logged again.
  run.login();
  run.run([&] { return run.service().IsIdle(); });
  EXPECT_EQ(received("count").size(), 1u);
}

TEST_F(Tracking, SendsNothingUntilThePlayerAgrees) {
  ProgramRun run(backend.url(), preferences, settings);
  // Taken back before the login, so there is no moment in which the run is both online and agreed.
  run.service().SetAgreed(false);
  run.login();
  int batches = 0;
  const auto subscription = run.service().BeforeSend.on([&](const auto&, bool) { ++batches; });
  run.service().Log(Count{.Counter = "tap"});
  // Plain steps instead of run(), which would ask for immediate sending and hide whether the
  // service waits by itself.
  for (int frame = 0; frame < 3; ++frame) run.connection.step();
  EXPECT_EQ(batches, 0);
  run.service().SetAgreed(true);
  // One step is enough: what had been waiting leaves without another event to trigger it.
  run.connection.step();
  EXPECT_EQ(batches, 1);
}

TEST_F(Tracking, MessagesWaitForTheLoginThatNamesTheirPlayer) {
  ProgramRun run(backend.url(), preferences, settings);
  // Logged before the login, when the sender is not yet known. The event has to wait and take the
  // player from the login that follows.
  run.service().Log(Message{.ToQidList = {{Qid(7)}}, .Channel = "local_notif", .Status = "scheduled"});
  run.login();
  run.run([&] { return !received("message").empty(); });
  const base::Value message = received("message").front();
  EXPECT_EQ(message["fromPlayerId"].asText(), "20000000001");
  // The player is named as the sender, and playerId must stay empty.
  EXPECT_TRUE(message["playerId"].isNull());
}

}  // namespace
}  // namespace sdk::track
