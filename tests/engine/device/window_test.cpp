// Events from the system to a window, without a display.
#include "engine/device/window.h"

#include <SDL.h>
#include <gtest/gtest.h>

#include <csignal>

#include "engine/device/facts.h"
#include "engine/device/input.h"
#include "engine/device/screen.h"
#include "engine/device/window_placement.h"

namespace engine {
namespace {

// Events travel through the queue of SDL into the window and come out as callbacks and as input
// state. Polling alone is not enough to see keys, touches or buttons: the tests call
// input().nextFrame() before they look at them.
class Windows : public testing::Test {
 protected:
  // The input is shared by all tests, so a button still held in one would be seen by the next.
  Windows() { input().reset(); }
  ~Windows() override { deviceFacts().touchScreen = false; }

  // SDL_PushEvent gives 1 only if the event was queued; 0 means that a filter dropped it.
  void pushEvent(SDL_Event event) {
    ASSERT_EQ(SDL_PushEvent(&event), 1);
    window.poll();
  }
  // SDL gives finger positions as fractions of the window, so 0.5 is its middle.
  void finger(uint32_t type, SDL_FingerID id) {
    SDL_Event event{};
    event.type = type;
    event.tfinger.fingerId = id;
    event.tfinger.x = event.tfinger.y = 0.5f;
    pushEvent(event);
  }
  void changeWindowState(SDL_WindowEventID id) {
    SDL_Event event{};
    event.type = SDL_WINDOWEVENT;
    event.window.event = static_cast<uint8_t>(id);
    pushEvent(event);
  }
  void mouse(uint8_t button) {
    SDL_Event event{};
    event.type = SDL_MOUSEBUTTONDOWN;
    event.button.button = button;
    pushEvent(event);
  }

  // Declared before the window, whose callbacks append to it: it has to be built earlier and
  // destroyed later.
  std::string callbackLog;
  Window window{
      {"Test", {540, 960}, true},
      {[this](bool paused) { callbackLog += paused ? "pause " : "resume "; }, [this] { callbackLog += "quit "; }}};
};

TEST_F(Windows, KnowTheKeysOfForeignKeyboardsAndPhones) {
  struct Case {
    SDL_Keycode letter;
    SDL_Scancode place;
    Key key;
  };
  // The letter decides if it is a Latin one: C at the place of J is C. For other scripts the place
  // decides: 0x441 at the place of C is C as well. 0xE4 is neither a Latin key nor at the place of
  // a letter, so it is Other.
  for (const Case& c :
       {Case{SDLK_c, SDL_SCANCODE_J, Key::C},                 // Dvorak: the letter counts
        Case{0x441, SDL_SCANCODE_C, Key::C},                  // Cyrillic
        Case{0x3C7, SDL_SCANCODE_X, Key::X},                  // Greek
        Case{SDLK_AC_BACK, SDL_SCANCODE_AC_BACK, Key::Back},  // on a phone
        Case{SDLK_KP_ENTER, SDL_SCANCODE_KP_ENTER, Key::Enter}, Case{SDLK_KP_PLUS, SDL_SCANCODE_KP_PLUS, Key::Plus},
        Case{SDLK_KP_MINUS, SDL_SCANCODE_KP_MINUS, Key::Minus}, Case{0xE4, SDL_SCANCODE_APOSTROPHE, Key::Other},
        Case{SDLK_LEFT, SDL_SCANCODE_LEFT, Key::Left}}) {
    SDL_Event event{};
    event.type = SDL_KEYDOWN;
    event.key.keysym.sym = c.letter;
    event.key.keysym.scancode = c.place;
    pushEvent(event);
    // Starts a new frame, which shows the key just pushed and drops the one of the round before.
    // Hence the size is 1 each time.
    input().nextFrame();
    ASSERT_EQ(input().typing().size(), 1u);
    EXPECT_EQ(input().typing()[0].key, c.key) << c.letter;
  }
}

// A Japanese sentence is one composition until it is done.
TEST_F(Windows, ShowAWholeSentenceThatIsBeingComposed) {
  const std::string sentence = "わたしはきょうはとてもげんきです";
  struct Case {
    int start, length, cursor;
  };
  // The cursor is at start plus length, 3 + 2 = 5. Without a position it is at 16, the number of
  // characters; the same sentence has 48 bytes in UTF-8.
  for (const Case& c : {Case{3, 2, 5},        // after the part that is being chosen
                        Case{-1, -1, 16}}) {  // no position: at the end
    SDL_Event event{};
    event.type = SDL_TEXTEDITING_EXT;
    // Whoever receives an extended event has to free its text with SDL_free, so it must come from
    // the allocator of SDL. The plain editing event has room for only 32 bytes, too few for this
    // sentence.
    event.editExt.text = SDL_strdup(sentence.c_str());
    event.editExt.start = c.start;
    event.editExt.length = c.length;
    pushEvent(event);
    input().nextFrame();
    ASSERT_EQ(input().typing().size(), 1u);
    EXPECT_EQ(input().typing()[0].text, sentence);
    EXPECT_EQ(input().typing()[0].number, c.cursor);
  }
}

TEST_F(Windows, TakeThreeButtonsOfAMouse) {
  // SDL numbers these buttons 4 and 5, while the input has places for three. They must neither
  // land in one of those nor beyond them.
  for (const uint8_t side : {SDL_BUTTON_X1, SDL_BUTTON_X2}) mouse(side);
  input().nextFrame();
  EXPECT_FALSE(input().mouse().down[0] || input().mouse().down[1] || input().mouse().down[2]);
  mouse(SDL_BUTTON_RIGHT);
  input().nextFrame();
  // The right button has the second place here, although SDL gives it the number 3.
  EXPECT_TRUE(input().mouse().down[1]);
}

TEST_F(Windows, GiveThePictureTheirSize) {
  EXPECT_EQ(screen().native(), glm::ivec2(540, 960));
  // SDL itself reports the new size, so a poll is enough to bring it to the screen.
  SDL_SetWindowSize(SDL_GL_GetCurrentWindow(), 300, 400);
  window.poll();
  EXPECT_EQ(screen().native(), glm::ivec2(300, 400));
}

// The phone may end the program right after such an event.
TEST_F(Windows, PauseAtOnceOnAPhone) {
  // There is no poll in this test: the callbacks have to run inside SDL_PushEvent.
  for (const uint32_t type : {SDL_APP_WILLENTERBACKGROUND, SDL_APP_DIDENTERFOREGROUND}) {
    SDL_Event event{};
    event.type = type;
    SDL_PushEvent(&event);
  }
  EXPECT_EQ(callbackLog, "pause resume ");
}

TEST_F(Windows, ForgetFingersThatLeaveDuringAPause) {
  finger(SDL_FINGERDOWN, 77);
  input().nextFrame();
  // No SDL_FINGERUP follows, as for a finger that is lifted while the window is away. The pause
  // itself has to end the touch.
  changeWindowState(SDL_WINDOWEVENT_MINIMIZED);
  changeWindowState(SDL_WINDOWEVENT_RESTORED);
  EXPECT_EQ(callbackLog, "pause resume ");
  input().nextFrame();
  ASSERT_EQ(input().touches().size(), 1u);
  EXPECT_EQ(input().touches()[0].phase, TouchPhase::Cancelled);
  // SDL gives the new finger another id, but it must get number 0 again, which finger 77 had.
  finger(SDL_FINGERDOWN, 78);
  input().nextFrame();
  ASSERT_EQ(input().touches().size(), 1u);
  EXPECT_EQ(input().touches()[0].finger, 0) << "otherwise every later drag would be a pinch";
}

TEST_F(Windows, ForgetAButtonThatIsLetGoDuringAPause) {
  mouse(SDL_BUTTON_LEFT);
  input().nextFrame();
  changeWindowState(SDL_WINDOWEVENT_MINIMIZED);
  SDL_Event event{};
  event.type = SDL_WINDOWEVENT;
  event.window.event = SDL_WINDOWEVENT_RESTORED;
  // Pushed without the helper, since its poll would take the event away before wait sees it.
  ASSERT_EQ(SDL_PushEvent(&event), 1);
  window.wait(60);  // a paused game only waits for such an event
  EXPECT_EQ(callbackLog, "pause resume ");
  input().nextFrame();
  EXPECT_FALSE(input().mouse().down[0]) << "otherwise the city would keep following the mouse";
  // The button goes up and is marked as cancelled in the same frame, which tells a release by the
  // pause from a real click. The mark lasts for one frame only.
  EXPECT_TRUE(input().mouse().wentUp[0] && input().mouse().cancelled);
  input().nextFrame();
  EXPECT_FALSE(input().mouse().cancelled) << "otherwise no later click would count";
}

TEST_F(Windows, EndAHeldButtonWhenAnotherWindowIsChosen) {
  mouse(SDL_BUTTON_LEFT);
  input().nextFrame();
  changeWindowState(SDL_WINDOWEVENT_FOCUS_LOST);
  input().nextFrame();
  // Coming back must not wipe the mark before the code of this frame has seen it.
  changeWindowState(SDL_WINDOWEVENT_FOCUS_GAINED);
  EXPECT_TRUE(input().mouse().cancelled) << "otherwise the city would keep following the mouse";
}

// Some laptops have both a touch screen and a mouse.
TEST_F(Windows, LetThePlayerChangeBetweenScreenAndMouse) {
  finger(SDL_FINGERDOWN, 1);
  input().nextFrame();
  EXPECT_TRUE(deviceFacts().touchScreen);
  // The finger is lifted first, so the press of the mouse alone switches the flag back.
  finger(SDL_FINGERUP, 1);
  input().nextFrame();
  mouse(SDL_BUTTON_LEFT);
  input().nextFrame();
  EXPECT_FALSE(deviceFacts().touchScreen);
}

TEST_F(Windows, EndWhenTheGameIsLeftOnADesktop) {
  {
    // The listener is heard only while the subscription lives. It ends with the block, so the
    // second attempt to leave goes through.
    const base::Subscription subscription = closeRequested().on([](bool& stays) { stays = true; });
    leaveGame();
    window.poll();
    EXPECT_EQ(callbackLog, "") << "a listener still wants to ask the player";
  }
  leaveGame();
  window.poll();
  EXPECT_EQ(callbackLog, "pause quit ");
}

TEST_F(Windows, EndWithoutAQuestionWhenTheComputerShutsDown) {
  const base::Subscription subscription = closeRequested().on([](bool& stays) { stays = true; });
  // Unhandled, the signal would kill the test program. It must wait for the next poll instead, and
  // then ignore the listener that wants to stay.
  std::raise(SIGTERM);
  window.poll();
  EXPECT_EQ(callbackLog, "pause quit ") << "the pause plans the reminders";
}

TEST(WindowSize, FitsTheScreenInItsShape) {
  struct Case {
    glm::ivec2 wanted, room, given;
  };
  // The smaller ratio counts, and nothing is enlarged: 720 / 960 = 0.75 turns 540 x 960 into 405 x
  // 720, and 600 / 1200 = 0.5 turns 1200 x 600 into 600 x 300.
  for (const Case& c : {Case{{540, 960}, {1920, 1032}, {540, 960}}, Case{{540, 960}, {1366, 720}, {405, 720}},
                        Case{{1200, 600}, {600, 900}, {600, 300}}}) {
    EXPECT_EQ(fitInto(c.wanted, c.room), c.given);
  }
  // The shape stays 9 to 16. A height of 984 leaves room for the usual 960, 640 does not and is
  // filled, and on the large screen two thirds of 2064 give 1376.
  EXPECT_EQ(defaultWindowSize({1920, 984}), glm::ivec2(540, 960));
  EXPECT_EQ(defaultWindowSize({1366, 640}), glm::ivec2(360, 640));
  EXPECT_EQ(defaultWindowSize({3840, 2064}), glm::ivec2(774, 1376));
}

TEST(Orientations, AreThoseOfThePictureWhicheverWayTheDisplayIsHeld) {
  Screen device;
  device.setNative({540, 960});
  // The picture is higher than wide, so a landscape report cannot be right and portrait is kept.
  device.setOrientation(Orientation::LandscapeLeft);  // a window on a desktop
  EXPECT_EQ(device.orientation(), Orientation::Portrait);
  int changes = 0;
  // Subscribed only now, so that just the turn below is counted.
  const base::Subscription subscription = device.changed().on([&] { ++changes; });
  device.setOrientation(Orientation::PortraitUpsideDown);
  EXPECT_EQ(device.orientation(), Orientation::PortraitUpsideDown);
  EXPECT_EQ(changes, 1);
}

}  // namespace
}  // namespace engine
