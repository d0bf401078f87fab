// The player returns to the game, after continuing on another device.
#include <gtest/gtest.h>

#include "game/shell/local_player_info.h"
#include "game/transactions/actions/acknowledge_contest.h"
#include "game/transactions/actions/set_blob_flag.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/screens/to_do_list.h"
#include "tests/kit/game_server/game_calls.h"
#include "tests/kit/start/served.h"

namespace game {
namespace {

struct Returning : kit::ServedGame {};

// Otherwise the game would offer the earnings of a night that the other device has collected.
TEST_F(Returning, DuringALessonShowsTheOtherDevicesCityAfterIt) {
  const ModelRoot& root = logIn();
  ClientTransactionProcessor& processor = *root.TransactionProcessor;
  game.run([&] { return processor.LastSyncedCas() && !processor.Batcher.GetFirstTransaction(); });
  wait(processor.SuspendAsync());
  game.stage.app->setPaused(true);
  const int32_t contest = AcknowledgeContest::GetContestNum(base::offsetNow());
  kit::editSave(backend, root.ClientPackages->Pid.Value(), [&](PlayerBlob& blob) { blob.Rep.Set(contest, 900); });
  game.stage.app->setPaused(false);
  game.stage.frames(100, 0.01);
  wait(processor.ResumeAsync(ResumeType::SaveChanges));
  const base::TimeSpan end = base::steadyNow() + base::TimeSpan::exactSeconds(3);
  const auto points = [&] { return root.LocalPlayerInfo->Blob.Rep.Items().valueOr(contest, 0); };
  game.run([&] { return points() == 900 || base::steadyNow() > end; });
  EXPECT_EQ(points(), 900);
}

struct Leaving : kit::ServedGame {
  // Does something that the server does not know yet.
  ClientTransactionProcessor& playOn() {
    ClientTransactionProcessor& processor = *logIn().TransactionProcessor;
    game.run([&] { return processor.LastSyncedCas() && !processor.Batcher.GetFirstTransaction(); });
    wait(processor.SynchronizeAsync());  // the first one has ended
    wait(processor.CommitAsync(std::make_shared<SetBlobFlag>("camera", 1)));
    return processor;
  }
};

TEST_F(Leaving, SendsAtOnceWhatThePlayerHasDone) {
  const ClientTransactionProcessor& processor = playOn();
  const auto waiting = processor.Batcher.GetFirstTransaction();
  ASSERT_TRUE(waiting);
  const auto isSent = [&] { return processor.Batcher.GetFirstTransaction() != waiting; };
  game.stage.app->setPaused(true);
  const base::TimeSpan soon = base::steadyNow() + base::TimeSpan::exactSeconds(30);  // before the next regular one
  game.run([&] { return isSent() || base::steadyNow() > soon; });
  EXPECT_TRUE(isSent()) << "another device must get it, too";
}

// The city has gone back to the server's version.
TEST_F(Leaving, TellsThePlayerIfTheServerHasRefusedProgress) {
  playOn();
  kit::refuseNextBatch(backend);
  game.stage.app->setPaused(true);
  game.run([] { return ToDoList::Instance().Contains("GenericDialog"); });
}

TEST_F(Leaving, AsksForAnUpdateIfANewerGameHasChangedTheCity) {
  playOn();
  kit::changeNextResult<BatchResult>(backend, kit::GameCall::Batch, [](BatchResult& result) {
    result.ResultType = BatchResultType::HandledCasMismatch;
  });
  kit::changeNextResult<InitResult>(backend, kit::GameCall::Init,
                                    [](InitResult& result) { result.Blob = "{\"Ver\":999}"; });
  game.stage.app->setPaused(true);
  game.run([] { return ToDoList::Instance().Contains("GenericDialog"); });
}

// The newer game may have begun the next day.
TEST_F(Returning, WithAnOutdatedGameReplacesNoTasks) {
  const ModelRoot& root = logIn();
  ClientTransactionProcessor& processor = *root.TransactionProcessor;
  game.run([&] { return processor.LastSyncedCas() && !processor.Batcher.GetFirstTransaction(); });
  wait(processor.SynchronizeAsync());
  std::atomic<bool> isAsked = false;
  kit::changeNextResult<InitResult>(backend, kit::GameCall::Init, [&](InitResult& result) {
    result.Blob = "{\"Ver\":999}";
    isAsked = true;
  });
  wait(processor.CommitAsync(std::make_shared<SetBlobFlag>("dailytasks", 1)));  // the last day is long over
  game.run([&] { return isAsked.load(); });
  game.run([frames = 0]() mutable { return ++frames > 100; });
  const std::vector<std::shared_ptr<DailyTaskData>>& tasks = root.LocalPlayerInfo->Blob.DailyTasks;
  EXPECT_TRUE(tasks.empty());
  game.run([&] { return !tasks.empty(); });  // the next answer is as usual
}

// The player stays in the game for an hour.
TEST_F(Returning, IsNotNeededForTheNextPull) {
  const ModelRoot& root = logIn();
  ClientTransactionProcessor& processor = *root.TransactionProcessor;
  game.run([&] { return processor.LastSyncedCas() && !processor.Batcher.GetFirstTransaction(); });
  const auto awaitPull = [&](const char* pull, bool fails = true) {
    processor.Variants.SetValue("");  // until the server names others
    bool hasCome = false;
    base::Subscription subscription = processor.Variants.Changed.on([&] {
      hasCome = true;
      if (fails) throw base::Error("The pull fails.");
    });
    game.stage.clock->advance(21 * 60);
    SCOPED_TRACE(pull);
    game.run([&] { return hasCome; });
    subscription.end();
    wait(processor.SynchronizeAsync());  // the pull has ended, and the next one is planned
  };
  awaitPull("at the login");
  awaitPull("planned then", false);
  for (const char* pull : {"planned after a success", "planned after a failure"}) awaitPull(pull);
  root.ClientPackages->LoggedIn.SetValue(false);
  game.stage.clock->advance(21 * 60);
  game.stage.frame();
  game.run([&] { return root.ClientPackages->LoggedIn.Value(); });
  awaitPull("planned without a login");
}

}  // namespace
}  // namespace game
