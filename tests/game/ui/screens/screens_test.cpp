#include "game/ui/screens/screen_systems.h"

#include <gmock/gmock-matchers.h>

#include "base/data/random.h"
#include "engine/device/input.h"
#include "engine/draw/camera.h"
#include "engine/scene/assets.h"
#include "engine/scene/faults.h"
#include "engine/ui/canvas.h"
#include "engine/ui/opacity_group.h"
#include "engine/ui/rect.h"
#include "game/input/input_system.h"
#include "game/input/locks.h"
#include "game/shell/sound.h"
#include "game/shell/translate.h"
#include "game/ui/screens/diagram.h"
#include "game/ui/screens/dialog_base.h"
#include "game/ui/screens/forced_dialog.h"
#include "game/ui/screens/game_sounds.h"
#include "game/ui/screens/out_of_currency.h"
#include "game/ui/screens/save_dialogs.h"
#include "game/ui/screens/scrim.h"
#include "game/ui/screens/simple_dialog.h"
#include "tests/kit/scene/fingers.h"
#include "tests/kit/screens/screens.h"

namespace game {
namespace {

// Logs its calls.
class LoggingScreen final : public GameController {
 public:
  // The log is held by reference and shared by several screens, so the string must live as long as
  // the screens that write to it.
  LoggingScreen(std::string name, int32_t priority, std::string& log)
      : name_(std::move(name)), priority_(priority), log_(log) {}
  std::string Name() const override { return name_; }
  int32_t GetPriority() const override { return priority_; }
  // The callback runs before the state is read, so it can still change the answer. This call
  // leaves no mark in the log, since the list may ask again in later frames.
  State CheckState() override {
    if (callbacks["?"]) callbacks["?"]();
    return state;
  }
  // A lesson in the outer list lets just the screen with this name open in the inner list; the
  // tutorial test below depends on that.
  bool MayOpenDuringLesson() const override { return name_ == "tasks"; }
  void Enter() override { noteCall("+"); }
  void Suspend() override { noteCall("z"); }
  void Resume() override { noteCall("!"); }
  void Cleanup() override { noteCall("-"); }
  State state = State::READY;
  // The keys are the marks that noteCall writes. One test also stores a function under "changed",
  // which that test calls itself.
  std::map<std::string, std::function<void()>> callbacks;  // called within these calls; "?" is `CheckState`

 private:
  // The mark is written before the callback runs, so whatever the callback causes stands after it:
  // if B is ended while A resumes, the log reads "A! B- ".
  void noteCall(const char* call) {
    log_ += name_ + call + " ";
    if (callbacks[call]) callbacks[call]();
  }
  const std::string name_;
  const int32_t priority_;
  std::string& log_;
};

// Holds a bare pair of lists without the other screen systems. The inner list gets the address of
// the outer one, which is how a lesson in the outer list can hold back screens in the inner one.
// Both start disabled, so a test must call Enable before a screen can open.
struct QueuedScreens : testing::Test {
  kit::Stage stage;
  engine::SceneObject& host = engine::makeObject("Host");
  BackButtonStack back;
  ToDoList outerList{host, back}, innerList{host, back, &outerList};
  std::string log;
  std::shared_ptr<LoggingScreen> add(ToDoList& list, std::string name, int32_t priority,
                                     GameController::State state = GameController::State::READY) {
    // The state is set before the list gets the screen, so the list cannot see a wrong state even
    // if it asks at once. The caller shares ownership and can change the state or end the screen
    // later.
    auto screen = std::make_shared<LoggingScreen>(std::move(name), priority, log);
    screen->state = state;
    list.Add(screen);
    return screen;
  }
  // Returns what was logged since the last call and empties the log, so each expectation covers
  // just the steps between two calls.
  std::string takeLog() { return std::exchange(log, {}); }
};

TEST_F(QueuedScreens, AMoreImportantScreenInterruptsAndThenGivesWay) {
  const auto a = add(innerList, "A", GameController::MID);
  EXPECT_EQ(takeLog(), "") << "nothing may open before the city is loaded";
  innerList.Enable();
  const auto b = add(innerList, "B", GameController::HIGH);
  stage.frame();
  // C arrives while B is open and A is suspended beneath it. It must neither interrupt B nor slip
  // in ahead of A when B ends.
  const auto c = add(innerList, "C", GameController::MINIGAME);
  stage.frame();
  EXPECT_EQ(takeLog(), "A+ Az B+ ");
  b->Exit();
  stage.frame();
  // The screen that comes back is resumed before the one that ends is cleaned up.
  EXPECT_EQ(takeLog(), "A! B- ") << "C must wait, although it has a higher priority than A";
  a->Exit();
  // No frame passes between the exit and this check. The next screen enters before the old one is
  // cleaned up, so a Cleanup must not assume that nothing has opened since.
  EXPECT_EQ(takeLog(), "C+ A- ") << "within the call";
  ASSERT_EQ(c->History.size(), 0u);
}

TEST_F(QueuedScreens, AScreenOpensOnceItIsReadyAndGoesIfItGivesUp) {
  innerList.Enable();
  // A pending screen keeps its place without blocking the ones behind it, even with the highest
  // priority of the three. An aborting one is cleaned up without ever being entered.
  const auto late = add(innerList, "late", GameController::HIGH, GameController::State::PENDING);
  add(innerList, "gone", GameController::MID, GameController::State::ABORT);
  add(innerList, "next", GameController::MID);
  stage.frames(2);
  EXPECT_EQ(takeLog(), "gone- next+ ");
  // Once ready, the screen interrupts the one that opened in its place, because HIGH outranks MID.
  late->state = GameController::State::READY;
  stage.frame();
  EXPECT_EQ(takeLog(), "nextz late+ ");
  const auto waiting = add(innerList, "waiting", GameController::LOW);
  // Ending a screen that still waits in the queue gives it a Cleanup but no Enter.
  waiting->Exit();
  EXPECT_EQ(takeLog(), "waiting- ");

  // When the other screens have gone, this one remains queued but cannot open. The list must still
  // announce that it has no controller, or a listener would go on believing that a screen is open.
  const auto patient = add(innerList, "patient", GameController::MID, GameController::State::PENDING);
  late->Exit();
  stage.frames(2);
  // Starts as true so that a missing event fails the test.
  bool isBusy = true;
  const base::Subscription subscription = innerList.OnControllerChanged.on([&] { isBusy = innerList.Controller(); });
  innerList.Controller()->Exit();
  EXPECT_FALSE(isBusy) << "the Build button comes back";
}

TEST_F(QueuedScreens, TheTutorialKeepsOtherScreensAway) {
  outerList.Enable();
  innerList.Enable();
  const auto tutorial = add(outerList, "FTUE", GameController::MID);
  add(innerList, "dialog", GameController::MAX);
  add(innerList, "tasks", GameController::MID);
  stage.frame();
  // The dialog is dropped in spite of its MAX priority, while "tasks" opens beside the lesson.
  // There is no "FTUEz", because a screen of the inner list does not suspend one of the outer
  // list.
  EXPECT_EQ(takeLog(), "FTUE+ dialog- tasks+ ");
}

TEST_F(QueuedScreens, ANewScreenIgnoresTheFingerThatIsAlreadyDown) {
  InputSystem& input = InputSystem::Instance();
  input.CreateTouch(0, {0, 0});
  int moves = 0;
  const base::Subscription touchSubscription = input.AnyTouch.on([&](const auto&) { ++moves; });
  // Shows that the finger gets through before the screen opens. The same call after the opening
  // must leave the count at 1.
  input.ProcessTouch(0, {0, 0}, false);
  ASSERT_EQ(moves, 1);
  innerList.Enable();
  add(innerList, "dialog", GameController::MID);
  stage.frame();
  input.ProcessTouch(0, {0, 0}, false);
  EXPECT_EQ(moves, 1);
}

// B interrupts A. One of them ends from within a call that the list makes.
TEST_F(QueuedScreens, AScreenMayEndInTheMiddleOfAnyCall) {
  // Each case names the screen and the call in which something ends, the screen that ends there,
  // and the log expected. With {"A", "z", "B"}, A is suspended to make room for B and ends B at
  // that moment. B is cleaned up without having entered, A resumes, and the log is "A+ Az B- A! A-
  // ".
  innerList.Enable();
  struct Case {
    const char *who, *call, *ends, *calls;
  };
  for (const Case& test : {Case{"A", "z", "A", "A+ Az A- B+ B- "}, Case{"A", "z", "B", "A+ Az B- A! A- "},
                           Case{"B", "?", "B", "A+ B- A- "}, Case{"B", "changed", "B", "A+ Az A! B- A- "},
                           Case{"A", "!", "B", "A+ Az B+ A! B- A- "}, Case{"B", "-", "A", "A+ Az B+ A! B- A- "}}) {
    SCOPED_TRACE(std::string(test.who) + test.call + " ends " + test.ends);
    const auto a = std::make_shared<LoggingScreen>("A", GameController::MID, log),
               b = std::make_shared<LoggingScreen>("B", GameController::HIGH, log);
    const auto& endingScreen = *test.ends == 'A' ? a : b;
    (*test.who == 'A' ? a : b)->callbacks[test.call] = [&] { endingScreen->Exit(); };
    // When this event names B as the controller, B has not been entered yet. Ending it here
    // therefore gives "B- " without "B+ ", and A is resumed.
    const base::Subscription changeSubscription = innerList.OnControllerChanged.on([&] {
      if (innerList.Controller() == b.get() && b->callbacks["changed"]) b->callbacks["changed"]();
    });
    innerList.Add(a);
    innerList.Add(b);
    stage.frames(2);
    // One of these two exits hits a screen that its callback has already ended. It must do
    // nothing, which is why each expected log has a single "-" per screen.
    b->Exit();
    stage.frames(2);
    a->Exit();
    EXPECT_EQ(takeLog(), test.calls);
    EXPECT_FALSE(innerList.Controller());
    EXPECT_FALSE(innerList.Contains("A") || innerList.Contains("B"));
  }
}

TEST_F(QueuedScreens, AScreenThatCannotBeginLetsTheNextOneIn) {
  // Its Enter throws, which must neither stop the list nor keep the next screen waiting.
  struct Broken final : GameController {
    std::string Name() const override { return "broken"; }
    int32_t GetPriority() const override { return MID; }
    void Enter() override { throw base::NotFound("no template"); }
  };
  // The fault text goes into the same log as the screen calls. The function captures the fixture,
  // so it is taken out again before the test ends.
  engine::sendFaultsTo({[this](const std::string& text, std::exception_ptr) { log += text + " "; }});
  innerList.Enable();
  innerList.Add(std::make_shared<Broken>());
  add(innerList, "next", GameController::MID);
  stage.frame();
  engine::sendFaultsTo({});
  EXPECT_THAT(log, testing::HasSubstr("no template"));
  // The screen behind the broken one opens within the same frame, after the fault was reported.
  EXPECT_TRUE(log.ends_with("next+ ")) << log;
}

// Screens of any priority are added, become ready and end at random, some of them from within a call of the list.
TEST_F(QueuedScreens, EachScreenOpensAndClosesOnce) {
  outerList.Enable(), innerList.Enable();
  // A fixed seed repeats the same sequence in each run, so a failure can be reproduced.
  base::Random random(7);
  for (int round = 0; round < 50; ++round) {
    std::vector<std::shared_ptr<LoggingScreen>> screens;
    for (int i = 0; i < 40; ++i) {
      // The upper bound is exclusive, as the index into kCalls below requires. Actions run from 0
      // to 4, and 3 does nothing but let the frames pass.
      const int32_t action = random.between(0, 5);
      // The other actions need a screen to pick, so the first pass adds one whatever was drawn.
      if (action == 0 || screens.empty()) {
        const bool isLate = random.between(0, 2) == 0;
        screens.push_back(add(innerList, std::to_string(screens.size()),
                              random.between(GameController::LOW, GameController::MAX),
                              isLate ? GameController::State::PENDING : GameController::State::READY));
      }
      const auto& screen = screens[random.next() % screens.size()];
      if (action == 1) screen->state = GameController::State::READY;
      if (action == 4) {
        constexpr const char* kCalls[] = {"?", "+", "z", "!", "-"};
        // The other screen is captured as a plain pointer, because a screen that owned itself
        // through its own callback would never be freed. The vector keeps them all alive for the
        // round.
        screen->callbacks[kCalls[random.between(0, 5)]] = [other = screens[random.next() % screens.size()].get()] {
          other->Exit();
        };
      }
      // Skips a screen that has already been cleaned up. The spaces on both sides keep "1- " from
      // matching inside "11- ", and the one put before the log lets its first word match too.
      if (action == 2 && (" " + log).find(" " + screen->Name() + "- ") == std::string::npos) screen->Exit();
      stage.frames(random.between(0, 3));
    }
    // No screen may stay pending, or it would never open and so never be ended by the loop below.
    for (const auto& screen : screens) screen->state = GameController::State::READY;
    stage.frames(2);
    // The number of passes is limited by the number of screens, so a list that gets stuck fails
    // the check below instead of looping forever.
    for (size_t i = 0; i < screens.size() && innerList.Controller(); ++i, stage.frames(2))
      innerList.Controller()->Exit();
    EXPECT_FALSE(innerList.Controller()) << log;
    const std::vector<std::string> words = base::split(log, " ");
    for (const auto& screen : screens) {
      const std::string came = screen->Name() + "+", went = screen->Name() + "-";
      // A screen may have ended before it could open, so it comes at most once, but it must go
      // exactly once and must not come again after that.
      EXPECT_LE(std::ranges::count(words, came), 1) << log;
      EXPECT_EQ(std::ranges::count(words, went), 1) << log;
      const auto end = std::ranges::find(words, went);
      EXPECT_EQ(std::find(end, words.end(), came), words.end()) << log;
    }
    // Names are indices and start again from "0" in the next round, so the old marks must go.
    log.clear();
  }
  // The back key reaches the lesson, not the screen behind it.
  struct Asked final : GameController {
    explicit Asked(int32_t& times) : times(times) {}
    std::string Name() const override { return "asked"; }
    int32_t GetPriority() const override { return MID; }
    void Enter() override {}
    // Returning true ends the search for a handler, so the count shows which of the two screens
    // was asked.
    bool OnBackButton() override { return ++times, true; }
    int32_t& times;
  };
  int32_t screen = 0, lesson = 0;
  innerList.Add(std::make_shared<Asked>(screen));
  outerList.Add(std::make_shared<Asked>(lesson));
  stage.frame();
  back.OnBackButton();
  EXPECT_EQ(screen, 0);
  EXPECT_EQ(lesson, 1);
  // A lesson may close the screen and still let the next handler answer the back key.
  struct Ends final : IBackButtonHandler {
    explicit Ends(ToDoList& list) : list(list) {}
    // The inner screen must still be open here, since its controller is used without a check.
    // Returning false passes the key on, but the screen has just ended and its count must stay 0.
    bool OnBackButton() override { return list.Controller()->Exit(), false; }
    ToDoList& list;
  };
  Ends handler(innerList);
  // Takes the place of the outer list as a handler, so the lesson does not answer this key.
  back.OuterToDoListHandler = &handler;
  back.OnBackButton();
  EXPECT_FALSE(innerList.Controller());
  EXPECT_EQ(screen, 0);
}

struct Screens : testing::Test {
  kit::Screens screens;
  kit::Stage& stage = screens.stage;
};

TEST_F(Screens, TheBackKeyAsksWhetherToLeaveAndThenStays) {
  SoundSystem speaker(engine::makeObject("Speaker"), screens.db);
  const GameSounds sounds(speaker, screens.systems->BackButton, screens.systems->LoadingScreen);
  std::vector<std::string> soundIds;
  const auto subscription = AudioRaised().on([&](const AudioRequest& sound) { soundIds.emplace_back(sound.id); });
  stage.frame(0.1);
  screens.systems->BackButton.OnBackButton();
  ASSERT_TRUE(screens.dialog());
  // The key's own click comes first, then the sound of the dialog that it opens.
  EXPECT_EQ(soundIds, std::vector<std::string>({"ButtonBackClick", "sndUIAlert"}));
  EXPECT_EQ(ToDoList::Instance().Controller()->GetPriority(), GameController::EXITGAME);
  EXPECT_EQ(screens.text("Title"), "Leave the city?");
  EXPECT_EQ(screens.text("Buttons/First/Face/Label"), "Leave");
  // Dimming takes 0.2 seconds and makes its first step as soon as the dialog opens, with the
  // length of the last frame. That was 0.1 seconds, so the ratio is 0.5 at once, 1 after the next
  // frame, and then stays there.
  for (const float dark : {0.5f, 1.0f, 1.0f}) {
    EXPECT_NEAR(screens.systems->Scrim.ScrimRatio.Value(), dark, 0.001f);
    stage.frame(0.1);
  }
  // A second press closes the question and keeps the player in the city.
  screens.systems->BackButton.OnBackButton();
  stage.frames(10, 0.1);
  EXPECT_FALSE(screens.dialog());
  EXPECT_FALSE(ToDoList::Busy());
  EXPECT_EQ(screens.systems->Scrim.ScrimRatio.Value(), 0);
  EXPECT_EQ(screens.systems->Scrim.ScrimState.Value(), DialogScrimSystem::State::NoDialogs);
  EXPECT_EQ(soundIds.back(), "ButtonBackClick");
}

TEST_F(Screens, EnterAndSpacePressTheHighlightedButton) {
  std::string answers;
  const auto ask = [&] {
    // A dialog that was dropped instead of shown would leave its own words in the answers, so it
    // could not pass for one that nobody answered.
    ShowDialog({.TextBundle = "MainScreen",
                .TitleKey = "ExitGameConfirmationTitle",
                .Buttons = {{"MainScreen", "ExitGameConfirmButton", [&] { answers += "leave "; }},
                            {"MainScreen", "ExitGameCancelButton", [&] { answers += "stay "; }}},
                .OnDropped = [&] { answers += "never asked "; }});
    stage.frames(10, 0.1);
  };
  // The key is posted before the frame so that this frame takes it in, and the systems are then
  // updated by hand. The ten frames after that give the dialog a full second to close.
  const auto press = [&](engine::Key key) {
    engine::input().post({.kind = engine::InputEvent::Kind::KeyDown, .key = key});
    stage.frame(0.1);
    screens.systems->Update();
    stage.frames(10, 0.1);
  };
  for (const engine::Key key : {engine::Key::Enter, engine::Key::Space}) {
    ask();
    press(key);
    EXPECT_EQ(std::exchange(answers, ""), "stay ");
    // Had this press been answered, the extra word would show up in the next comparison of the
    // answers.
    press(key);  // no question is open
  }
  ask();
  {
    // Input is disabled until the end of this block, so the press meets an open dialog but must
    // not answer it.
    const base::Hold closed = InputDisablerSystem::GetHandle();
    press(engine::Key::Enter);
  }
  EXPECT_EQ(answers, "");
}

TEST_F(Screens, WhileTheCityChangesBehindACoverOtherMusicSounds) {
  SoundSystem speaker(engine::makeObject("Speaker"), screens.db);
  GameSounds sounds(speaker, screens.systems->BackButton, screens.systems->LoadingScreen);
  sounds.ApplySwitches();
  EXPECT_TRUE(speaker.GetGroupMute(ProtoSoundGroup::fx)) << "the game is not ready yet";
  sounds.OnGameReady();
  // The speaker is updated by hand beside the stage, with the same step of 0.1 seconds.
  const auto pass = [&](int count) {
    for (int i = 0; i < count; ++i) speaker.Update(0.1f), stage.frame(0.1);
  };
  // The two passes differ in the song under the cover: it is replaced by "WaitingMusic" or goes
  // on. The effects are muted in both.
  for (const bool keepsMusic : {false, true}) {
    RaiseAudio("MainTheme");
    pass(1);
    EXPECT_TRUE(speaker.IsPlaying(ProtoSoundGroup::fx)) << "the city's background noise must play";
    screens.systems->LoadingScreen.ShowLoadingScreen({}, {}, {.keepMusic = keepsMusic});
    EXPECT_EQ(speaker.Song(), keepsMusic ? "MainTheme" : "WaitingMusic");
    EXPECT_FALSE(speaker.IsPlaying(ProtoSoundGroup::fx));
    // Applying the switches again must not lift the mute while the cover is up.
    sounds.ApplySwitches();  // the player returns to the game meanwhile
    EXPECT_TRUE(speaker.GetGroupMute(ProtoSoundGroup::fx));
    pass(10);
    screens.systems->LoadingScreen.HideLoadingScreen();
    pass(10);
    EXPECT_EQ(speaker.Song(), "MainTheme");
    EXPECT_FALSE(speaker.GetGroupMute(ProtoSoundGroup::fx));
  }
  // The full zoom plays the near ambience and zero the far one. Two seconds are enough for one to
  // replace the other.
  for (const float zoom : {1.0f, 0.0f}) {
    sounds.SetZoom(zoom);
    pass(20);
    EXPECT_EQ(speaker.IsSoundEventPlaying("AmbienceNear"), zoom == 1);
    EXPECT_EQ(speaker.IsSoundEventPlaying("AmbienceFar"), zoom == 0);
  }
}

TEST_F(Screens, ASheetSlidesInAndTurnsBackWhereItIs) {
  SoundSystem speaker(engine::makeObject("Speaker"), screens.db);
  const GameSounds sounds(speaker, screens.systems->BackButton, screens.systems->LoadingScreen);
  std::string soundIds;
  const auto subscription = AudioRaised().on([&](const AudioRequest& sound) { soundIds.append(sound.id).append(" "); });
  engine::SceneObject& sheet = engine::makeObject("Sheet", screens.systems->Context.PanelRoot.get());
  const auto& rect = sheet.add<engine::Rect>();
  auto& slides = sheet.add<DialogTween>();
  // Puts the sheet at its hidden place, 1200 units down, without a motion.
  slides.HideImmediate();
  EXPECT_EQ(rect.anchored().y, -1200);
  bool hasOpened = false, hasClosed = false;
  slides.Show([&] { hasOpened = true; });
  // The slide is still under way after 0.5 seconds and over after 0.7.
  stage.frames(5, 0.1);
  EXPECT_FALSE(hasOpened);
  stage.frames(2, 0.1);
  EXPECT_TRUE(hasOpened);
  EXPECT_EQ(rect.anchored().y, 0);
  slides.Hide([&] { hasClosed = true; });
  stage.frames(4, 0.1);
  const float turns = rect.anchored().y;
  EXPECT_LT(turns, -300);
  // Turns the sheet round in the middle of its way out. It must go on from where it is, so the
  // next frame may not find it any lower.
  slides.Show({});
  stage.frame(0.05);
  EXPECT_GE(rect.anchored().y, turns);
  stage.frames(6, 0.1);
  EXPECT_EQ(rect.anchored().y, 0);
  // The function given to the interrupted Hide is not called, neither at the turn nor when the
  // sheet is fully open again.
  EXPECT_FALSE(hasClosed) << "it has not closed yet";
  EXPECT_EQ(soundIds, "sndUISidebarIn sndUISidebarOut sndUISidebarIn ");
}

TEST_F(Screens, ADialogTellsOnceThatItHasClosed) {
  int closed = 0;
  ShowOutOfCurrency(1'250'000, [&] {
    ++closed;
    // The list is already free when the function runs, so a caller may rely on that in it.
    EXPECT_FALSE(ToDoList::Busy());
  });
  ASSERT_TRUE(screens.dialog());
  EXPECT_THAT(screens.text("Much"), testing::HasSubstr("1,250,000")) << screens.text("Body");
  engine::callByName(screens.dialog(), "Close");
  // Touches are refused from the moment of the answer, while the dialog is still visible and
  // moving out.
  EXPECT_FALSE(screens.dialog()->need<engine::OpacityGroup>().takesTouches) << "its buttons have been answered";
  // A second close during the motion must not lead to a second call of the function.
  engine::callByName(screens.dialog(), "Close");
  stage.frames(2);
  EXPECT_EQ(closed, 0) << "it leaves with a motion";
  stage.frames(10);
  EXPECT_EQ(closed, 1);
  ShowOutOfCurrency(1, [&] { ++closed; });
  // Closing from outside instead of by the button tells the caller as well.
  DialogBase::Close(*screens.dialog());
  stage.frames(12);
  EXPECT_EQ(closed, 2);
}

TEST_F(Screens, ADialogThatOpensByItselfWaitsUntilTheFingerIsLifted) {
  kit::Fingers fingers(stage);
  fingers.down({10, 10});
  stage.frame();
  ShowLocalSaveFailure(true);
  // Half a second would be ample for the dialog to open, so it is the finger that holds it back.
  stage.frames(30);
  EXPECT_FALSE(screens.dialog());
  fingers.up({10, 10});
  stage.frames(2);
  EXPECT_TRUE(screens.dialog());
}

TEST_F(Screens, ADialogClosesEvenIfItsAnswerFails) {
  // The back key answers with the button at index 0, so it runs the function that throws.
  ShowDialog({.TextBundle = "Dialogs",
              .Buttons = {{"Dialogs", "Okay", [] { throw base::NotFound("the city"); }}},
              .BackButton = 0});
  ToDoList::Instance().Controller()->OnBackButton();
  stage.frames(30);
  EXPECT_FALSE(ToDoList::Busy()) << "an invisible dialog takes every touch";
  // The fault is reported once and does not keep the dialog from closing.
  EXPECT_EQ(screens.faults.size(), 1u);
  screens.faults.clear();
}

TEST_F(Screens, NewsAndDiagramsCloseByTheirButton) {
  ShowForcedDialog({}, "ForcedDialog_SubdivisionReady_Title", "ForcedDialog_SubdivisionReady_Desc", "ShowMe", "");
  // The call above passes text keys, and the dialog must show their translations.
  EXPECT_EQ(screens.text("Title"), T("Dialogs", "ForcedDialog_SubdivisionReady_Title"));
  EXPECT_EQ(screens.text("Body"), T("Dialogs", "ForcedDialog_SubdivisionReady_Desc"));
  engine::callByName(screens.dialog(), "Confirm");
  stage.frames(30);
  ShowDiagram("ep");
  ASSERT_TRUE(IsDiagramOnTop());
  EXPECT_EQ(screens.text("Says/Title"), T("Dialogs", "Diagram_EP_title"));
  engine::callByName(screens.dialog(), "CloseDialog");
  stage.frames(30);
  EXPECT_FALSE(ToDoList::Busy());
  screens.faults.clear();  // without a city there are no buildings for its pictures
}

TEST_F(Screens, ADialogComesBackHoweverSoonTheOtherEnds) {
  // The other screen ends before any frame has passed, soon after it came, or long after, so the
  // dialog is called back at different points of its way out.
  for (const int frames : {0, 3, 30}) {
    SCOPED_TRACE(frames);
    ShowOutOfCurrency(1);
    // The same object must come back, not a new dialog.
    const engine::SceneObject* dialog = screens.dialog();
    stage.frames(30);
    std::string log;
    const auto other = std::make_shared<LoggingScreen>("other", GameController::MAX, log);
    ToDoList::Instance().Add(other);
    stage.frames(frames);
    other->Exit();
    stage.frames(30);
    EXPECT_TRUE(dialog->active());
    // A motion that was cut short must not leave the dialog at a smaller size.
    EXPECT_EQ(dialog->transform().localScale(), glm::vec3(1));
    // Closes the dialog so that the next pass starts with an empty list.
    ToDoList::Instance().Controller()->OnBackButton();
    stage.frames(30);
  }
}

TEST_F(Screens, NewsAboutTheSaveOutliveALesson) {
  std::string log;
  const auto lesson = std::make_shared<LoggingScreen>("FTUE", GameController::MID, log);
  ToDoList::OuterInstance().Add(lesson);
  ShowSaveLost();
  bool hasClosed = false;
  // Unlike the news about the save, this dialog cannot wait for the lesson to end. It is dropped,
  // and its function is still called, so the caller is not left waiting.
  ShowOutOfCurrency(1, [&] { hasClosed = true; });
  stage.frames(3);
  EXPECT_FALSE(screens.dialog());
  EXPECT_TRUE(hasClosed) << "the lesson has dropped it";
  lesson->Exit();
  stage.frames(2);
  EXPECT_EQ(screens.text("Title"), "We couldn't rescue your city");
  for (const auto& [isFull, news] : {std::pair(true, "LocalSaveFailure_Dialog"), {false, "SaveUnwritable"}}) {
    // Closes the news from the step before, so that the next one can open.
    ToDoList::Instance().Controller()->OnBackButton();
    stage.frames(30);
    ShowLocalSaveFailure(isFull);
    stage.frames(2);
    EXPECT_EQ(screens.text("Title"), T("Dialogs", std::string(news) + "_Title"));
  }
}

TEST_F(Screens, DimmingTurnsBackFromWhereItIs) {
  DialogScrimSystem& scrim = screens.systems->Scrim;
  const float duration = 0.2f;  // from the record
  base::Hold first = DialogScrimSystem::GetHandle();
  // Taking a handle makes the first step at once: 1/60 of a second out of 0.2 is about 0.083.
  EXPECT_NEAR(scrim.ScrimRatio.Value(), 1 / 60.0f / duration, 0.01f);
  // Taken before the first handle is released, so the screen keeps getting darker without a break.
  base::Hold second = DialogScrimSystem::GetHandle();
  first.release();
  // Releasing the same handle twice must count once, or it would also cancel the second one.
  first.release();
  stage.frames(2, 0.1);
  const float ratio = scrim.ScrimRatio.Value();
  EXPECT_GT(ratio, 0.3f);
  second.release();
  stage.frame(0.1);
  // The dimming holds still for one frame after the last release, which avoids a flicker if
  // another dialog opens right away.
  EXPECT_EQ(scrim.ScrimRatio.Value(), ratio) << "another dialog may follow at once";
  stage.frame(0.1);
  EXPECT_LT(scrim.ScrimRatio.Value(), ratio);
  EXPECT_EQ(scrim.ScrimState.Value(), DialogScrimSystem::State::Dialogs) << "until the dark background has faded out";
  stage.frames(10, 0.1);
  EXPECT_EQ(scrim.ScrimState.Value(), DialogScrimSystem::State::NoDialogs);
}

TEST_F(Screens, TouchesReachTheCityWhileTheDarkFadesOut) {
  engine::SceneObject& behind = engine::makeObject("Behind", screens.canvas);
  // Large enough to lie under the centre of the canvas, where the lookup below probes.
  behind.add<engine::Rect>().setSizeDelta({400, 400});
  behind.add<DialogScrim>();
  engine::SceneObject& dark = engine::copy(*engine::load<engine::SceneObject>("ui/scrim"), &behind);
  const auto& canvas = screens.canvas->need<engine::Canvas>();
  // Finds what a touch at the world's origin would hit and looks for the dark object among it,
  // which is not the same as asking whether the dark is visible.
  const auto covered = [&] {
    std::vector<engine::Canvas::Touched> found;
    canvas.findHits(canvas.camera()->worldToScreen({0, 0, 0}), found);
    return std::ranges::count(found, &dark, &engine::Canvas::Touched::object) > 0;
  };
  stage.frame(0.1);
  base::Hold dialog = DialogScrimSystem::GetHandle();
  stage.frames(4, 0.1);
  EXPECT_TRUE(covered());
  dialog.release();
  EXPECT_GT(screens.systems->Scrim.ScrimRatio.Value(), 0);
  // No frame has passed since the release and the picture is still dark, yet touches already go
  // through.
  EXPECT_FALSE(covered());
  dialog = DialogScrimSystem::GetHandle();
  EXPECT_TRUE(covered()) << "another dialog opens meanwhile";
}

}  // namespace
}  // namespace game
