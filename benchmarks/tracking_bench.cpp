// The cost of reporting events. Players must never notice it, however many have piled up.
#include <sys/resource.h>

#include <chrono>

#include "backend/services/table.h"
#include "base/io/files.h"
#include "base/io/idle.h"
#include "benchmarks/bench.h"
#include "sdk/services/track/package.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/connection/connection.h"

namespace {

using namespace sdk;
using namespace sdk::track;

// Measures what event tracking costs the main thread: the price of one logged event, and the
// longest frame after a start with a large stored backlog. Device bundles a tracking package with
// its connection, and the code steps it by hand, one step for each frame. The first measurement
// stays offline, while the second logs in to services in this process and runs until the backlog
// is dealt with. Both keep the log quiet throughout.
struct Device {
  Device(const std::string& url, const std::string& folder) : line(url) {
    Settings settings;
    settings.StoragePath = folder;
    package.emplace(
        Service::Needs{line.client, [this] { return online; }, line.dispatcher->GenerateHeartBeat(), line.dispatcher},
        preferences, settings);
    service().SetAgreed(true);
  }
  Service& service() { return *package->Service(); }

  kit::Connection line;
  // Asked anew through the lambda given to the package, so setting it later takes effect. That
  // lambda holds the address of the Device, which therefore must not move.
  bool online = false;
  InMemoryPreferences preferences;
  // Declared last, so it is destroyed first, while the connection and the preferences it uses
  // still exist.
  std::optional<Package> package;
};

// Logging the requests would cost more than the requests.
base::Hold withoutLog() {
  // The returned Hold carries the step that puts the former config back, so the caller has to keep
  // it in a variable for as long as the quiet should last.
  const auto before = Config::Current();
  Config::SetCurrent(std::make_shared<Config>(std::vector<Config::Rule>()));
  return base::Hold([before] { Config::SetCurrent(before); });
}

// The factor picks the unit: 1e6 gives microseconds and 1e3 milliseconds, so 0.002 s with 1e3
// becomes 2.
double elapsedSince(std::chrono::steady_clock::time_point start, double perSecond) {
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() * perSecond;
}

// As the game does it: some in each frame, each stored on the device before the call returns.
double oneEvent() {
  constexpr int frames = 100, inFrame = 10;
  double best = 1e9;
  const base::Hold silence = withoutLog();
  for (int round = 0; round < 5; ++round) {
    const base::TempFolder folder;
    Device device("http://127.0.0.1:1", folder.path());
    device.service().InitializeAppLoadId("OnAppStarted", kByAnalytics);
    // These steps let the work of starting up run off before the first event is timed.
    for (int i = 0; i < 100; ++i) device.line.step();
    double sum = 0;
    for (int frame = 0; frame < frames; ++frame) {
      const auto start = std::chrono::steady_clock::now();
      for (int i = 0; i < inFrame; ++i) {
        device.service().Log(Count{.Counter = "game_action",
                                   .Value = i,
                                   .Levels = {"home", "BuildingHomeBasic_0", "click", "collect", "1234"}});
      }
      // Only the ten calls to Log are summed up. The step that follows is left out of the time.
      sum += elapsedSince(start, 1e6);
      device.line.step();
    }
    // Each round logs 100 * 10 = 1,000 events, so a sum of 3,000 µs means 3 µs for one.
    best = std::min(best, sum / (frames * inFrame));
  }
  return best;
}
const bench::Figure event("tracking: one event on the main thread", oneEvent, 5, "µs");

// Frames in which the system gave the thread's processor to another program do not count.
double longestFrame() {
  constexpr size_t files = 100, inFile = 1000;
  const base::Hold silence = withoutLog();
  const base::TempFolder folder;
  // The files must lie in place before the Device opens this folder, as they play the part of
  // events left by an earlier run.
  base::makeFolder(folder.file("trackCallsNormal/trackCalls"));
  StoredForm form;
  for (size_t file = 0; file < files; ++file) {
    std::string lines;
    for (size_t i = 0; i < inFile; ++i) {
      const EventPtr newEvent =
          MakeEvent(Count{.Counter = "game_action", .Value = 1, .Levels = {"home", "Building", "click"}});
      // Each file forms one batch: its number is the uuid, and the index runs from 0 to 999 within
      // it.
      newEvent->BatchUuid = std::to_string(file);
      newEvent->BatchIndex = static_cast<int32_t>(i);
      lines += form.Serialize(newEvent) + "\n";
    }
    base::writeFile(folder.file("trackCallsNormal/trackCalls/TrackCalls" + std::to_string(file) + ".txt"), lines);
  }
  backend::Backend backend{backend::Options{}, backend::allServices()};
  backend.loop().call([&] { backend.tokens().allow("mine", "20000000001"); });
  base::Date now = TimeUtil::CurrentDateTime();
  // Ends the override of the clock however this function is left, so later benchmarks see the real
  // time again.
  const base::Hold clock([] { TimeUtil::SetOverrideDateTimeUtc({}); });
  double longest = 0;
  const auto timed = [&](const auto& work) {
    rusage before{}, after{};
    getrusage(RUSAGE_THREAD, &before);
    const auto start = std::chrono::steady_clock::now();
    work();
    const double took = elapsedSince(start, 1e3);
    getrusage(RUSAGE_THREAD, &after);
    // ru_nivcsw counts forced switches alone. A frame that waits of its own accord, say for the
    // disk, still counts in full.
    if (after.ru_nivcsw == before.ru_nivcsw) longest = std::max(longest, took);
  };
  std::optional<Device> device;
  // Opening the package on the full folder is timed as a frame too.
  timed([&] { device.emplace(backend.url(), folder.path()); });
  size_t sentCount = 0;
  // Subscribed before the login and before going online, so no sent batch is missed.
  const auto subscription =
      device->service().AfterSent.on([&](const std::vector<EventPtr>& events, bool) { sentCount += events.size(); });
  device->line.login("mine", Pid(20000000001));
  device->online = true;
  // Both tests are needed: the service might be idle before it has sent anything, and after the
  // first batch others may still be waiting.
  while (sentCount == 0 || !device->service().IsIdle()) {  // most are dropped, as no game reports so many
    base::waitUntilIdle();
    // The clock moves by a sixtieth of a second for each step, so the service sees steady frames
    // however long the untimed waiting takes.
    now = now.plus(base::TimeSpan::seconds(1.0 / 60));
    TimeUtil::SetOverrideDateTimeUtc(now);
    timed([&] { device->line.step(); });
  }
  return longest;
}
const bench::Figure stored("tracking: longest frame after a start with 100,000 stored events", longestFrame, 8, "ms");

}  // namespace
