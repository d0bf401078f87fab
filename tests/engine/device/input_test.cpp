/*
 * Checks how the engine deals with the device: input, screen, identity, browser, other programs
 * and the native bridge. Input events are queued when they are posted and dealt out frame by
 * frame, so a quick press and release are both seen, if need be over several frames. Messages from
 * the native side wait in the same way until the stage runs a frame. The remaining tests call the
 * device functions directly and look at what comes out.
 */
#include "engine/device/input.h"

#include <gtest/gtest.h>
#include <poll.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include "base/io/files.h"
#include "engine/device/browser.h"
#include "engine/device/facts.h"
#include "engine/device/program.h"
#include "engine/device/screen.h"
#include "tests/kit/browser.h"
#include "tests/kit/scene/fingers.h"
#include "tests/kit/scene/recording_bridge.h"

namespace engine {
namespace {

std::string describeTouches() {
  std::string text;
  for (const Touch& touch : input().touches()) {
    // Indexed with the value of the phase, so the order must be that of the enum.
    constexpr const char* kPhases[] = {"began", "moved", "still", "ended", "cancelled"};
    text += std::to_string(touch.finger) + kPhases[static_cast<int>(touch.phase)] + "@" +
            std::to_string(int(touch.position.x)) + " ";
  }
  return text;
}

TEST(Touches, HaveOnePhaseAFrame) {
  kit::Stage stage;
  kit::Fingers fingers(stage);
  // Four events arrive before the first frame. The press gets a frame of its own, the move to 20
  // is swallowed by the release at 30, and the second tap waits for the third frame. Without the
  // queue the first tap would be lost.
  fingers.down({10, 0});
  fingers.move({20, 0});
  fingers.up({30, 0});
  fingers.down({40, 0});  // a quick second tap of the same finger
  const char* frames[] = {"0began@10 ", "0ended@30 ", "0began@40 ", "0still@40 "};
  for (const char* expected : frames) {
    stage.frame();
    EXPECT_EQ(describeTouches(), expected);
  }
  fingers.down({5, 0}, 1);
  // This is finger 0, which is still down. It is listed first although finger 1 was posted before
  // it.
  fingers.move({41, 0});
  stage.frame();
  EXPECT_EQ(describeTouches(), "0moved@41 1began@5 ");
}

TEST(Keys, GoDownInOneFrame) {
  Input keys;
  keys.post({.kind = InputEvent::Kind::KeyDown, .key = Key::Back});
  keys.post({.kind = InputEvent::Kind::KeyUp, .key = Key::Back});
  keys.nextFrame();
  // The key was pressed and released within one frame: it went down, yet it is no longer held.
  EXPECT_TRUE(keys.wentDown(Key::Back));
  EXPECT_FALSE(keys.isDown(Key::Back));
  // A held key that repeats is no new press, or holding it would trigger its action again and
  // again.
  keys.post({.kind = InputEvent::Kind::KeyDown, .key = Key::Left, .repeated = true});
  keys.nextFrame();
  EXPECT_FALSE(keys.wentDown(Key::Back) || keys.wentDown(Key::Left));
  EXPECT_EQ(keys.typing().size(), 1u) << "repeated key events move the cursor in text fields";
  keys.post({.kind = InputEvent::Kind::Wheel, .wheel = 2});
  for (const float expected : {2.0f, 0.0f}) {
    keys.nextFrame();
    EXPECT_EQ(keys.mouse().wheel, expected) << "a list must not scroll on without the wheel";
  }
}

TEST(Mouse, ClicksWhereItsButtonWentDownAndUp) {
  using Kind = InputEvent::Kind;
  Input input;
  const Mouse& mouse = input.mouse();
  float x = 0;
  // The positions count up from 1 to 4, so each frame shows how many events it took.
  for (const Kind kind : {Kind::MouseDown, Kind::MouseMove, Kind::MouseUp, Kind::MouseMove})
    input.post({.kind = kind, .position = {++x, 0}});
  // The first frame stops at the press, so the position is still 1 and not where the mouse went
  // later. The second takes the move and the release together at 3, and the last move comes alone.
  const std::tuple<bool, bool, float> frames[] = {{true, false, 1}, {false, true, 3}, {false, false, 4}};
  for (const auto& expected : frames) {
    input.nextFrame();
    EXPECT_EQ(std::tuple(mouse.down[0], mouse.wentUp[0], mouse.position.x), expected);
  }
}

TEST(Keys, AShortcutTypesNoLetters) {
  using Kind = InputEvent::Kind;
  Input keys;
  // Says whether the letter came through as the last thing typed. The held key is released again,
  // so that it does not affect the next call. The letter is Cyrillic: the keys held decide, not
  // the letter that arrives.
  const auto written = [&](Key held, Key pressed) {
    keys.post({.kind = Kind::KeyDown, .key = held});
    keys.post({.kind = Kind::KeyDown, .key = pressed});
    keys.post({.kind = Kind::Text, .text = "ф"});
    keys.post({.kind = Kind::KeyUp, .key = held});
    keys.nextFrame();
    return keys.typing().back().kind == Kind::Text;
  };
  EXPECT_FALSE(written(Key::Control, Key::A));
  EXPECT_TRUE(written(Key::Shift, Key::A));
  EXPECT_TRUE(written(Key::Control, Key::Control)) << "an input method completes a word";
  // Both keys stay down here, so Control is held together with Alt when the letter arrives, and it
  // must be typed.
  keys.post({.kind = Kind::KeyDown, .key = Key::Control});
  keys.post({.kind = Kind::KeyDown, .key = Key::Alt});
  EXPECT_TRUE(written(Key::Control, Key::Other)) << "some systems report AltGr so, which types the @ of an address";
}

TEST(ScreenSize, FollowsRequestAndTurn) {
  Screen device;
  device.setNative({1080, 2340});
  device.setInsets({0, 60, 0, 120});
  device.request({540, 1170});
  // The requested size is half the native one, so the insets are halved too: 60 becomes 30 and 120
  // becomes 60. The height left is 1170 - 30 - 60 = 1080.
  EXPECT_EQ(device.safeArea(), glm::vec4(0, 30, 540, 1080));
  device.setNative({2340, 1080});
  // The request was upright. After the turn its sides are swapped, without a new request.
  EXPECT_EQ(device.size(), glm::ivec2(1170, 540));
}

TEST(DeviceFacts, TheIdOfAnInstallationStaysTheSame) {
  const base::TempFolder player;
  // Keeps a copy of the facts, which the whole process shares, and puts it back at the end.
  const base::Hold restores([before = deviceFacts()] { deviceFacts() = before; });
  gatherDeviceFacts(player.file("city"), "content");
  const std::string id = deviceFacts().uniqueId;
  EXPECT_EQ(id.size(), 36u);
  // The second call gets the same folder and must find the id there instead of making a new one.
  gatherDeviceFacts(player.file("city"), "content");
  EXPECT_EQ(deviceFacts().uniqueId, id);
  EXPECT_EQ(deviceFacts().contentFolder, "content");
}

TEST(Addresses, OpenOnlyInTheBrowser) {
  const kit::Browser browser;
  // Other schemes, an address without a host, one with a space, one that a command would take for
  // an option, an empty one and one with a line break.
  for (const char* address :
       {"file:///etc/passwd", "javascript:alert(1)", "https://", "http://a b", "-x", "", "market://x\n"}) {
    EXPECT_FALSE(openAddress(address)) << address;
  }
  EXPECT_TRUE(openAddress("https://example.org/a?b=1"));
  // Waits for the browser, which gets its address from outside this process. The single line also
  // shows that none of the refused ones arrived.
  EXPECT_EQ(browser.waitForAddresses(), "https://example.org/a?b=1\n");
}

TEST(Programs, KeepNoConnectionOfTheGameOpen) {
  int ends[2];
  ASSERT_EQ(::pipe(ends), 0);
  // The program outlives the check, so a pipe end that it had inherited would still be open.
  const auto program = startProgram({"sleep", "60"});
  ASSERT_TRUE(program);
  ::close(ends[1]);
  pollfd other{.fd = ends[0], .events = POLLIN, .revents = 0};
  // With the last writer gone, poll reports the hang-up at once and returns 1. If the program also
  // held the writing end, it would return 0.
  EXPECT_EQ(::poll(&other, 1, 0), 1) << "it still seems open";
  ::close(ends[0]);
  ::kill(*program, SIGKILL);
  ::waitpid(*program, nullptr, 0);
}

// Collects the messages that reach it, so that a test can see which came through and when.
class Receiver : public Component {
 public:
  std::vector<std::string> receivedTexts;
  void InvokeCallback(std::string text) { receivedTexts.push_back(std::move(text)); }
};

}  // namespace
}  // namespace engine

template <>
struct base::Fields<engine::Receiver> {
  // Makes the method callable by its name, which is how messages from the native side address it.
  // A specialization cannot stand inside the engine namespace, so that is closed above and opened
  // again below.
  static constexpr Entry list[] = {call<&engine::Receiver::InvokeCallback>("InvokeCallback")};
};

namespace engine {
namespace {

TEST(Bridge, CallsOutAndSendsMessagesBack) {
  kit::Stage stage;
  const Receiver& receiver = makeObject("Bridge").add<Receiver>();
  kit::RecordingBridge recording("com.example.Store");
  recording.setResult("buy", 3);
  const NativeObject store = NativeBridge::current().make("com.example.Store", {std::string("key")});
  EXPECT_EQ(store.call<int>("buy", {std::string("coins"), 2}), 3);
  EXPECT_EQ(recording.takeCalls(), std::vector<std::string>({"new(key)", "buy(coins, 2)"}));
  // A class that does not exist gives an object all the same, and its calls answer with false.
  EXPECT_FALSE(NativeBridge::current().make("com.example.Absent").call<bool>("ready"));

  // Native code may send from a thread of its own. The join makes sure that the message is under
  // way before the checks.
  std::thread([] { kit::RecordingBridge::send("Bridge", "InvokeCallback", "{}"); }).join();
  // An unknown object and an unknown method must be passed over without an error.
  kit::RecordingBridge::send("Nobody", "InvokeCallback", "{}");
  kit::RecordingBridge::send("Bridge", "Unknown", "{}");
  // Nothing may arrive before a frame runs, or the component would be called from the sending
  // thread, in the middle of other work.
  EXPECT_TRUE(receiver.receivedTexts.empty());
  stage.frames(2);
  EXPECT_EQ(receiver.receivedTexts, std::vector<std::string>({"{}"}));
}

}  // namespace
}  // namespace engine
