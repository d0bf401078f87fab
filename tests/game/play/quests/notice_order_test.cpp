// What each notice waits for, and that nothing interrupts the player.
#include "game/play/quests/notice_order.h"

#include <gmock/gmock-matchers.h>

#include "engine/device/screen.h"
#include "engine/scene/frame_time.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/widgets/tooltip.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "tests/game/play/quests/quests.h"
#include "tests/kit/scene/fingers.h"
#include "tests/kit/screens/empty_screen.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace game {
namespace {

// Starts late in the story and frees the camera from the tutorial. The long run lets everything
// that comes by itself pass, so that a notice afterwards waits only for what the test sets up.
struct Notices : Quests {
  Notices() {
    city.startAt("Quest035");
    blob.Flags.Set("camera", 1);
    city.root->GameboardCameraSystem->IsHeldByTutorial = {};
    city.stage.frames(600);
  }
  // Seconds until its turn has come; `most` if it has not come by then.
  double secondsUntil(const engine::Wait& turn, double most) {
    const double start = engine::frameTime().now;
    while (!turn.ready() && engine::frameTime().now < start + most) city.stage.frame();
    return engine::frameTime().now - start;
  }
  kit::Fingers fingers{city.stage};
  const glm::vec2 middle = glm::vec2(engine::screenSize()) * 0.5f;
};

TEST_F(Notices, WaitForTheirCauses) {
  // Each of these helpers gives a function that starts a cause when called and returns a hold;
  // releasing the hold ends the cause. The rows below can thus name a cause without starting it.
  const auto screen = [&](const char* name) {
    return [name] {
      const auto opened = std::make_shared<kit::EmptyScreen>(name);
      ToDoList::Instance().Add(opened);
      return base::Hold([opened] { opened->Exit(); });
    };
  };
  const auto text = [](bool hasToBeRead) {
    return [hasToBeRead] {
      // The hold shares the delay and drops it when released, which ends it. The lambda is mutable
      // because the reset changes its own copy of the pointer.
      return base::Hold([delay = std::make_shared<Flyoff::DialogDelay>(hasToBeRead)]() mutable { delay.reset(); });
    };
  };
  const auto presentation = [&] { return city.root->GameboardCameraSystem->Present(); };
  const auto tip = [&] {
    Tooltip::Show(card.object(), {0, 0, 0}, "QuestTooltip", "", "Okay");
    return base::Hold([] { Tooltip::Hide(); });
  };
  // Also the limit of the measurement: a turn that hasn't come is reported as 30 seconds, which
  // then matches this value.
  constexpr double kNever = 30;
  const struct {
    Notice notice;
    const char* reason;
    std::function<base::Hold()> cause;
    double longestSeconds;         // if the cause doesn't end
    double least = 0, most = 0.1;  // seconds after its end
  } rows[] = {
      {Notice::Advisor, "An advisor waits for what the camera shows.", presentation, kNever},
      {Notice::Advisor, "An advisor waits for a screen.", screen("BuildAll"), kNever},
      {Notice::QuestEnd, "The end of a quest waits for what the camera shows.", presentation, kNever},
      {Notice::QuestEndWhenIdle, "The end of a quest waits for a screen.", screen("BuildAll"), kNever},
      {Notice::Discovery, "A discovery waits for a rising text.", text(false), 2.4},
      {Notice::Discovery, "A discovery waits for a rising text.", text(true), 6},
      {Notice::NewLand, "New land waits for a screen.", screen("ProjectCompleteDialog"), kNever, 1.5, 1.7},
      {Notice::Question, "A question waits for an unread text.", text(true), kNever, 5.9, 6.1},
      {Notice::Question, "A question waits for what the player has opened.", tip, kNever, 5.9, 6.1},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.reason);
    sdk::LogRecorder log;
    base::Hold cause = row.cause();
    city.stage.frames(2);
    // The first measurement keeps the cause alive. A notice that waits without limit reaches 30
    // seconds, while a discovery gives up on an unread text after 6.
    const double longestSeconds = secondsUntil(TurnOf(row.notice, *city.root), kNever);
    EXPECT_NEAR(longestSeconds, row.longestSeconds, 0.1);
    EXPECT_THAT(log.take(), testing::Contains("INFO " + std::string(row.reason)));
    // A fresh turn, as the first may already have come. It waits for a second beside the cause, so
    // that it is under way when the cause ends.
    const engine::Wait turn = TurnOf(row.notice, *city.root);
    secondsUntil(turn, 1);
    cause.release();
    // Measured from the end of the cause. Most notices come within 0.1 seconds, but new land
    // leaves about 1.5 and a question about 6 seconds of rest.
    const double seconds = secondsUntil(turn, kNever);
    EXPECT_GE(seconds, row.least);
    EXPECT_LE(seconds, row.most);
  }
}

TEST_F(Notices, NeverComeWhileAFingerIsDown) {
  std::vector<engine::Wait> turns;
  // Counts through the values of the enumeration, so a notice added between these two is tested as
  // well. They have to stay consecutive for this.
  for (auto notice = Notice::NextQuest; notice <= Notice::Question; notice = Notice(int(notice) + 1))
    turns.push_back(TurnOf(notice, *city.root));
  fingers.down(middle);
  for (int frame = 0; frame < 30 * 60; ++frame) {
    city.stage.frame();
    for (const engine::Wait& turn : turns) ASSERT_FALSE(turn.ready());
  }
  fingers.up(middle);
  city.stage.frame();
  // Each turn is timed from where the one before it ended, so 15 seconds is the limit for each and
  // not for all together. The number printed is its index in the list.
  for (const engine::Wait& turn : turns) EXPECT_LE(secondsUntil(turn, 30), 15) << &turn - turns.data();
}

TEST_F(Notices, OnlyWhatLeadsToTheRewardHurriesOnceThePlayerHasAskedForIt) {
  reachGoal();
  const engine::Wait advisor = TurnOf(Notice::Advisor, *city.root), discovery = TurnOf(Notice::Discovery, *city.root),
                     prizes = TurnOf(Notice::YesterdaysPrizes, *city.root);
  // The tap makes the player busy, which holds back even the advisor until the reward is asked
  // for.
  fingers.tap(middle);
  city.stage.frame();
  EXPECT_FALSE(advisor.ready());
  story.AskForReward();
  // No frame passes after the request, so the turns must answer at once. The prizes don't lead to
  // the reward and keep waiting.
  EXPECT_TRUE(advisor.ready());
  EXPECT_TRUE(discovery.ready());
  EXPECT_FALSE(prizes.ready());
}

// In a busy town, texts always rise, and the player always collects something.
TEST_F(Notices, ComeInAPauseOfABusyPlayer) {
  // Lives until the end of the test, so a text is rising all the time and the discovery can't wait
  // for its end.
  const Flyoff::DialogDelay text(false);
  const engine::Wait turn = TurnOf(Notice::Discovery, *city.root);
  double liftedAt = 0;
  const double start = engine::frameTime().now;
  for (int frame = 0; !turn.ready(); ++frame) {
    ASSERT_LT(engine::frameTime().now, start + 6);
    // Of every 60 frames, the finger is down for 6, from 0 to 6, from 60 to 66 and so on. The
    // pauses between are all that the notice gets.
    if (frame % 60 == 0) fingers.down(middle);
    if (frame % 60 == 6) fingers.up(middle), liftedAt = engine::frameTime().now;
    city.stage.frame();
  }
  EXPECT_GE(engine::frameTime().now, liftedAt + 0.7);
}

// Whenever the quest ends: before the news about the land, with them, or while the player looks at it.
TEST_F(Notices, ShowMeShowsTheNewLandAlthoughAQuestEnds) {
  const ProtoSubdivision& land = *city.root->LandSubdivisionSystem->GetActiveSignSubdivisions()[0];
  // The coordinate names a corner of the tile, so half a tile is added to reach its middle, at
  // which the camera has to look.
  const glm::vec2 sign = glm::vec2(land.SignCoordinate->X, land.SignCoordinate->Z) + 0.5f;
  Observable<int32_t>& score = city.root->GameboardModel->CityScore;
  // The quest ends at frame 0, 10, 20 and so on up to 190, so that it meets the news at a
  // different moment each time.
  for (int attempt = 0; attempt < 20; ++attempt) {
    SCOPED_TRACE(attempt);
    score.SetValue(land.UnlockAmount);
    bool wasShown = false;
    for (int frame = 0; !wasShown; ++frame) {
      if (frame == attempt * 10) reachGoal();
      city.stage.frame();
      if (top() == "AdvisorScene") ToDoList::Instance().Controller()->OnBackButton();
      // Looks at the dialog only every 40 frames, so it may stay open for a while before it is
      // answered, and the quest can also end during that time.
      if (top() != "GenericForcedDialog" || frame % 40 > 0) continue;
      ToDoList::Instance().Controller()->OnBackButton();
      for (int shown = 0; shown < 200; ++shown) {
        // Goes on with the count of the outer loop. If the news was answered at frame 80 and the
        // quest is to end at 120, that happens 40 frames into the view.
        if (frame + shown == attempt * 10) reachGoal();
        city.stage.frame();
        // In the first 30 frames the dialog may still be closing. After that nothing may cover the
        // land, not even the advisor of the finished quest.
        ASSERT_TRUE(top() == "" || shown < 30) << top();
      }
      EXPECT_LT(glm::distance(city.root->GameboardCameraSystem->FocusPoint.Value(), sign), 0.1f);
      wasShown = true;
    }
    city.skipDialogs();
    // The score falls below the amount again, so that the next round can reach it anew.
    score.SetValue(0);
    city.root->TransactionProcessor->Owner.Changed.raise();  // so that the land is announced again
  }
}

}  // namespace
}  // namespace game
