/*
 * Runs the device layer in a staged app: console logging, the dispatcher with its timers,
 * preferences, device facts, reachability and native answers. Work handed over by another thread
 * waits for the next stage_.frame(), so tests look once before the frame and once after it.
 * Logging setup, culture and device facts outlive a single object, so the tests put them back when
 * they have changed them.
 */
#include <thread>

#include <gmock/gmock-matchers.h>

#include "base/io/files.h"
#include "base/io/host.h"
#include "base/text/format.h"
#include "engine/device/facts.h"
#include "engine/device/native_bridge.h"
#include "engine/device/preferences.h"
#include "engine/device/screen.h"
#include "engine/scene/messages.h"
#include "engine/scene/world.h"
#include "sdk/device/console_appender.h"
#include "sdk/device/device_info_kiln.h"
#include "sdk/device/kiln_preferences.h"
#include "sdk/device/kiln_thread_dispatcher.h"
#include "sdk/device/plugin_callback_bridge.h"
#include "sdk/device/reachability.h"
#include "sdk/device/register_types.h"
#include "tests/kit/scene/stage.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;
using base::TimeSpan;
using engine::ConsoleKind;

namespace {

using Lines = std::vector<std::string>;

struct Bank {};

// Gives every test its own stage, with an app that the test may end early through
// stage_.app.reset().
class Device : public testing::Test {
 protected:
  // Joins before it returns, so the work itself is done and may capture locals by reference. What
  // it queued for the main thread is still waiting.
  void runOnWorker(const std::function<void()>& work) { std::thread(work).join(); }
  kit::Stage stage_;
};

// The console's lines, starting with the level: "Warning INFO: text".
class Console {
 public:
  Console()
      : subscription_(
            engine::consoleWritten().on([this](const std::string& text, const std::string&, ConsoleKind kind) {
              // Cuts everything up to the first "] ", so that the expected lines needn't know the
              // prefix. Text without it is kept whole.
              const size_t index = text.find("] ");
              lines_.push_back(std::to_string(static_cast<int>(kind)) + " " +
                               (index == std::string::npos ? text : text.substr(index + 2)));
            })) {}
  Lines take() { return std::exchange(lines_, {}); }

 private:
  Lines lines_;
  // Declared after lines_, so it is made later and destroyed earlier than the list its callback
  // writes to.
  base::Subscription subscription_;
};

}  // namespace

TEST_F(Device, ConsoleGetsLinesOfOtherThreadsInTheNextFrame) {
  Config::ClearAppenders();
  Config::SetCurrent(nullptr);
  RegisterDeviceTypes();
  Console console;
  LogCallbackForwarder forwarder("Engine");
  runOnWorker([] {
    Log<Bank>::Info("a");
    Log<Bank>::Warn("b");
    Log<Bank>::Debug("not wanted");
  });
  // Logged on the main thread, so it appears at once and overtakes the worker's two earlier lines.
  // The exception becomes a console line of its own, of kind 4.
  Log<Bank>::Error(std::make_exception_ptr(base::NotFound("gone")), "c");
  EXPECT_EQ(console.take(), (Lines{"0 ERROR: c - with exception:", "4 NotFound: gone"}));
  stage_.frame();
  EXPECT_EQ(console.take(), (Lines{"3 INFO: a", "2 WARN: b"}));
  engine::writeConsole(ConsoleKind::Warning, "from the engine", "Scene");
  // The forwarder passes the engine's line to the log, whose appender writes it to the console
  // again. That copy must not be forwarded once more, or the two would feed each other without
  // end.
  EXPECT_EQ(console.take().size(), 2u);  // the log repeats it, once

  runOnWorker([] { Log<Bank>::Error("last words"); });
  // The end of the app has to write out what is still queued, since no further frame will come.
  stage_.app.reset();
  EXPECT_EQ(console.take(), Lines{"0 ERROR: last words"});
  testing::internal::CaptureStdout();
  // With no app left, lines go to standard output.
  Log<Bank>::Error("afterwards");
  EXPECT_THAT(testing::internal::GetCapturedStdout(), testing::HasSubstr("ERROR: afterwards"));
  Config::ClearAppenders();
  Config::SetCurrent(nullptr);
}

TEST_F(Device, DispatcherAndItsTimersLiveInTheFrames) {
  LogRecorder log;
  auto main = KilnThreadDispatcher::Make();
  std::string ran;
  runOnWorker([&] { main->Invoke([&] { ran += "a"; }); });
  EXPECT_EQ(ran, "");
  stage_.frame();
  EXPECT_EQ(ran, "a");

  // Declared before it is started, because the callback captures it by reference to restart it.
  std::shared_ptr<ITimer> timer;
  int fired = 0;
  timer = main->StartTimer(TimeSpan::seconds(1), [&] {
    if (++fired < 3) timer->RestartWithTime(TimeSpan::seconds(1));  // from its own callback
  });
  // Replaces the first second instead of adding to it: nothing fires in 19 frames of 0.1 s, and 3
  // more reach 2.2 s. Each start fires once, so the callback's two restarts bring the count to 3,
  // where it stays.
  timer->RestartWithTime(TimeSpan::seconds(2));
  stage_.frames(19, 0.1);
  EXPECT_EQ(fired, 0);
  stage_.frames(3, 0.1);
  EXPECT_EQ(fired, 1);
  stage_.frames(40, 0.1);
  EXPECT_EQ(fired, 3);
  const auto dropped = main->StartTimer(TimeSpan::seconds(1), [&] { ran += "never"; });
  // Ends the timer that is still running; the 2 seconds of frames after it would otherwise add
  // "never".
  main->Dispose();
  stage_.frames(20, 0.1);
  EXPECT_EQ(ran, "a");
  main.reset();

  // The last owner may be on any thread.
  main = KilnThreadDispatcher::Make();
  // The object in the world can't be removed from this thread, so it is still found until the next
  // frame.
  runOnWorker([&] { main.reset(); });
  EXPECT_TRUE(stage_.app->world().find("Kiln Thread Dispatcher"));
  stage_.frame();
  EXPECT_FALSE(stage_.app->world().find("Kiln Thread Dispatcher"));

  // It also ends with the game, without an error. Work that still waits for it doesn't keep it alive.
  main = KilnThreadDispatcher::Make();
  auto busy = KilnThreadDispatcher::Make();
  const std::weak_ptr forgotten = busy;
  // The queued work holds a copy of its own dispatcher, a cycle that lasts as long as the queue.
  // The weak_ptr expires only if the end of the app empties that queue.
  runOnWorker([&] { busy->Invoke([busy] {}); });
  busy.reset();
  stage_.app.reset();
  EXPECT_TRUE(forgotten.expired());
  // Work that comes too late is dropped without a log line or an exception.
  main->Invoke([&] { ran += "late"; });
  EXPECT_EQ(ran, "a");
  EXPECT_TRUE(main->IsDisposed());  // so that nothing waits for its thread
  EXPECT_TRUE(log.take().empty());
}

TEST_F(Device, PreferencesStoreLongNumbersAsTextInEveryLanguageAlike) {
  LogRecorder log;
  engine::Preferences store;
  KilnPreferences prefs(store);
  const base::Culture before = base::Culture::current();
  // German writes a decimal comma. The stored text must still be "0.1", or it couldn't be read
  // under another culture.
  base::Culture::setCurrent(base::Culture::named("de-DE"));
  prefs.SetLong("long", -5'000'000'000);
  prefs.SetDouble("double", 0.1);
  prefs.SetBool("bool", true);
  base::Culture::setCurrent(before);
  EXPECT_EQ(store.getText("double"), "0.1");
  EXPECT_EQ(prefs.GetLong("long"), -5'000'000'000);
  EXPECT_EQ(prefs.GetDouble("double"), 0.1);
  EXPECT_TRUE(prefs.GetBool("bool"));
  EXPECT_EQ(prefs.GetInt("long", 7), 7);
  prefs.SetString("long", "text");
  // Text that isn't a number throws for a long but gives the fallback for a double.
  EXPECT_THROW(prefs.GetLong("long"), base::BadFormat);
  EXPECT_EQ(prefs.GetDouble("long", 2), 2);
  EXPECT_TRUE(log.take().empty());
  // Clears the change flag first, so the check below shows that the refused write stored nothing
  // and only logged.
  prefs.Save();
  prefs.SetInt("", 1);
  EXPECT_FALSE(prefs.IsChanged());
  EXPECT_EQ(log.take().size(), 1u);
}

TEST_F(Device, StandInAnswersForTheNativeSide) {
  LogRecorder log(LogLevel::Warn);
  base::TempFolder folder;
  engine::deviceFacts().dataFolder = folder.path();
  engine::deviceFacts().manufacturer = "Amazonia";
  RegisterDeviceTypes();
  // Drops what was read before, so that the facts set above are the ones that count.
  DeviceInfo::Reset();
  EXPECT_EQ(DeviceInfo::PersistentDataPath(), folder.path());
  EXPECT_EQ(DeviceInfo::ScreenWidth(), engine::screen().native().x);
  EXPECT_EQ(DeviceInfo::ClientId(), sdk::ClientId::Kindle);
  EXPECT_EQ(DeviceInfo::Platform(), sdk::Platform::Amazon);
  EXPECT_EQ(DeviceInfo::IsAdTrackingEnabled(), TriState::False);
  EXPECT_EQ(DeviceInfo::GoogleAdvertisingId(), "Unknown");
  const std::string id = DeviceInfo::DeviceUniqueIdentifier();
  // The length of a UUID with its hyphens.
  EXPECT_EQ(id.size(), 36u);
  DeviceInfo::Reset();
  // The id survives the reset, so it is kept somewhere other than in the values that Reset()
  // drops.
  EXPECT_EQ(DeviceInfo::DeviceUniqueIdentifier(), id);
  EXPECT_TRUE(log.take().empty());
  DeviceInfo::Reset();
  engine::deviceFacts() = {};
}

TEST(Reachability, FollowsTheNetworkInterfaces) {
  using base::AddressKind;
  // The V6 address is link-local, which doesn't count as being connected; the V4 one does.
  const std::vector<base::Address> near{{AddressKind::V6, "fe80::1"}}, far{{AddressKind::V4, "192.168.0.2"}};
  // Part of each list made by the helper below. It is up and has an address, yet it must not make
  // the device reachable.
  const base::NetworkInterface self{.name = "lo", .up = true, .loopback = true, .addresses = far};
  const auto with = [&](const char* name, bool up, const std::vector<base::Address>& addresses) {
    return ReachabilityOf({self, {.name = name, .up = up, .addresses = addresses}});
  };
  EXPECT_EQ(with("eth0", true, far), ReachabilityKind::LocalArea);
  EXPECT_EQ(with("eth0", false, far), ReachabilityKind::NotReachable);
  EXPECT_EQ(with("eth0", true, near), ReachabilityKind::NotReachable) << "the interface has no address of its own";
  EXPECT_EQ(with("rmnet0", true, far), ReachabilityKind::CarrierData);
  const base::NetworkInterface mobile{.name = "rmnet0", .up = true, .addresses = far},
      wifi{.name = "wlan0", .up = true, .addresses = far};
  // Tries both orders, as the answer must not depend on which interface is listed first.
  for (const auto& both : {std::vector{mobile, wifi}, std::vector{wifi, mobile}})
    EXPECT_EQ(ReachabilityOf(both), ReachabilityKind::LocalArea) << "phones prefer Wi-Fi";
}

TEST_F(Device, NativeAnswersReachTheBridge) {
  std::string answer;
  const std::string id = PluginCallbackBridge::RegisterPluginCallback(
      [&](const PluginCallbackResult& result) { answer = result.Data().value_or("-"); }, false);
  // Takes the path of a native plugin: the object is found by its name and the method called by
  // its name, with one receiver expected. The doubled braces are escapes of the format and come
  // out single.
  EXPECT_EQ(engine::callByName(engine::World::current().find("PluginCallbackBridge"), "InvokeCallback",
                               base::format("{{\"callbackId\":\"{0}\",\"data\":\"ok\"}}", id)),
            1);
  EXPECT_EQ(answer, "ok");
}
