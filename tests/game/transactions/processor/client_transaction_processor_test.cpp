/*
 * Runs the client's transaction processor against a pretend server and a simulated device that can
 * be killed, restarted and given faulty files. Give actions change a coin count, which the tests
 * follow: an action is applied at once, joins a pending batch, is saved, is pushed, and is
 * repeated on the server's save after a pull. The amounts mostly differ, so the sum tells which
 * actions took part. Answers held back by a test take effect once the main thread's queue has been
 * run.
 */
#include "game/transactions/processor/client_transaction_processor.h"

#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "base/tasks/clock.h"
#include "game/data/wire/generated_serializer.h"
#include "game/transactions/processor/session_ended.h"
#include "tests/kit/device/device.h"
#include "tests/kit/wait.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace game {

// Puts coins into the inventory, in one of several valid and invalid ways.
struct Give final : Transaction {
  enum Way : int32_t {
    Well,
    Refused,
    ChangedThenRefused,
    ChangedThenThrown,
    NeedsStorage,
    NeedsFriend,
    NeedsDefinitions,
    Broken
  };
  // Tests change how after the commit, so the same action can succeed the first time and fail when
  // it is repeated after a pull.
  int32_t Amount = 0, how = Well;
  bool first = false;

  Give() = default;
  explicit Give(int32_t amount, Way way = Well) : Amount(amount), how(way) {}
  base::Task<> RequestData(OperationContext& operation) override {
    if (how == NeedsFriend) operation.BlobContext().RequestOtherPlayerBlob({sdk::Pid(7), PlayerBlob::kSummaryBlobName});
    if (how == NeedsStorage || how == NeedsFriend) operation.BlobContext().RequestAppendBlob({sdk::Pid(7), "visits"});
    return Transaction::RequestData(operation);
  }
  base::Task<TransactionResultPtr> ProcessAsync(OperationContext& operation) override {
    // Throws before anything has changed, unlike ChangedThenThrown below, which leaves added coins
    // behind for the processor to take back.
    if (how == Broken) throw base::Error("broken");
    if (how == NeedsDefinitions) operation.TransactionContext().EnsureProtoDBIsLoadedOrThrow();
    PlayerBlob& blob = operation.BlobContext().GetPrimaryPlayerBlobOrThrow();
    // Checked before the checkpoint, so a refusal leaves the save untouched. With 5 coins, -9
    // would give -4 and is refused.
    if (how == Refused || blob.GetInventoryAmount("Coin") + Amount < 0)
      return result(TransactionResultType::NotEnoughCurrency);
    VerifyAboveModifyBelowCheckpoint(operation);
    blob.AddInventoryAmount("Coin", Amount, false);
    if (how == ChangedThenThrown) throw base::Error("broken");
    // ChangedThenRefused breaks the rule that an unsuccessful action leaves the save alone. It
    // returns normally, so the processor has to notice the change by itself.
    return result(how == ChangedThenRefused ? TransactionResultType::InvalidQuantity : TransactionResultType::Success);
  }
  static base::Task<TransactionResultPtr> result(TransactionResultType type) {
    return base::finished(TransactionResultPtr(std::make_shared<TransactionResult>(type)));
  }
  // The loss is major whatever the result was, so a test can recognise a refused action by the
  // severity of the push.
  ProgressLossInfo GetProgressLossInfo(const TransactionResult&) const override {
    return ProgressLossInfo(ProgressLossSeverity::Major);
  }
  std::string ToString() const override { return "Give(" + std::to_string(Amount) + ")"; }
  bool BeginsNewSave() const override { return first; }
};

}  // namespace game

template <>
struct base::Fields<game::Give> {
  using Base = game::Transaction;
  // Give has to be a known subtype of Transaction to be saved in batches and sent. The field first
  // is not listed here.
  static constexpr int tag = 9001;
  static constexpr Entry list[] = {field<&game::Give::Amount>("Amount").wire(1),
                                   field<&game::Give::how>("How").wire(2)};
};

namespace game {
namespace {

using enum TransactionResultType;

TransactionResultPtr makeResult(TransactionResultType type) { return std::make_shared<TransactionResult>(type); }

// A server that accepts everything unless told otherwise.
class Server final : public IEndpointCaller {
 public:
  // The call is counted before its outcome is chosen, so failed attempts show up as well. A held
  // answer takes precedence over an ended session, and that over failures.
  base::Task<InitEndpointResponse> CallInitEndpointAsync(base::OptText) override {
    ++initCount;
    if (heldInitAnswer) return heldInitAnswer->task();
    if (sessionHasEnded) return base::faulted<InitEndpointResponse>(SessionEnded());
    // A value of 2 makes two calls fail. After that the counter runs below zero, which still means
    // no failure.
    if (failuresLeft-- > 0) return base::faulted<InitEndpointResponse>(base::Error("no line"));
    // The result is copied, so a test can alter initResult later without changing an answer
    // already given.
    return base::finished(InitEndpointResponse{200, std::make_shared<InitResult>(initResult), settledBatches});
  }
  base::Task<BatchEndpointResponse> CallBatchEndpointAsync(BatchEndpointArgs args) override {
    // The bytes fix what was sent at this moment, whatever happens to the batch later. Held calls
    // are recorded too.
    sentBatches.push_back(GeneratedSerializer::Serialize(args));
    if (heldAnswer) return heldAnswer->task();
    std::shared_ptr<BatchResult> result;
    // Prepared answers are used up in order. Once none is left, the server accepts whatever the
    // batch contains.
    if (!answers.empty()) {
      result = std::make_shared<BatchResult>(answers.front());
      answers.erase(answers.begin());
    } else {
      result = std::make_shared<BatchResult>();
      for (size_t i = 0; i < args.Batch->Transactions.size(); ++i)
        result->TransactionResults.push_back(makeResult(Success));
    }
    // An answer without its own Cas gets the next number, so a fresh server returns 1 for the
    // first push and 2 for the second.
    if (!result->Cas) result->Cas = sdk::Cas{++lastCas};
    return base::finished(BatchEndpointResponse{200, result});
  }
  std::vector<std::string> sentBatches;
  std::vector<BatchResult> answers;
  std::optional<base::TaskSource<BatchEndpointResponse>> heldAnswer;  // answers when the test wants
  std::optional<base::TaskSource<InitEndpointResponse>> heldInitAnswer;
  // A pull fails if VariantHash is null, so the default carries one.
  InitResult initResult{.VariantHash = "0"};
  // Guid texts of batches that the server reports as taken. A pull must not repeat their actions.
  base::OrderedSet<std::string> settledBatches;
  int initCount = 0, failuresLeft = 0;
  bool sessionHasEnded = false;
  int64_t lastCas = 0;
};

class Processor : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    wire::RegisterSubtypes<Give, NestedTransactionResult>();
    base::MainThread::adopt();
  }
  void SetUp() override { ASSERT_TRUE(device.start()); }

  TransactionResultType give(int32_t amount, Give::Way way = Give::Well) {
    return device.run<Give>(amount, way)->ResultType;
  }
  int32_t coins() { return device.blob().GetInventoryAmount("Coin"); }
  size_t pendingBatchCount() { return device.processor().Batcher.BatchList.Batches.size(); }
  // The save of another copy of this player, with `coins`.
  std::string saveWithCoins(int32_t coins) {
    PlayerBlob other(0, nullptr);
    other.Inventory.Set("Coin", coins);
    return other.Serialize();
  }
  bool restart() {
    // Nothing is pushed or suspended first, so what the next start knows of the last actions has
    // to come from the files.
    device.kill();
    return device.start();
  }

  ProtoDatabase db;
  Server server;
  // Declared last because it is built from server and db: members are constructed in this order
  // and destroyed in reverse.
  kit::Device device{server, db, sdk::Pid(20000000001)};
};

TEST_F(Processor, KeepsSuccessfulActionsOverARestart) {
  EXPECT_EQ(give(5), Success);
  // The refused action must not enter the batch. That is why the first batch below holds two
  // actions and the coins are 5 + 7 = 12.
  EXPECT_EQ(give(-9), NotEnoughCurrency);
  EXPECT_EQ(give(7), Success);
  const int32_t sum = device.blob().ComputeChecksum();
  EXPECT_TRUE(restart());
  EXPECT_EQ(coins(), 12);
  EXPECT_EQ(device.blob().ComputeChecksum(), sum);
  EXPECT_EQ(give(1), Success);
  // The first batch may have been sent before the restart; nothing may join it.
  ASSERT_EQ(pendingBatchCount(), 2);
  EXPECT_EQ(device.processor().Batcher.BatchList.Batches[0]->Transactions.size(), 2);
  EXPECT_THAT(*device.processor().Batcher.BatchList.Batches[0]->Transactions[0]->ClientProcessLog,
              testing::HasSubstr("Inventory.Add(Coin, 5)"));
}

TEST_F(Processor, ASessionThatHasEndedIsNoErrorAndNotAskedTwice) {
  server.sessionHasEnded = true;
  const int before = server.initCount;
  sdk::LogRecorder log(sdk::LogLevel::Error);
  EXPECT_EQ(device.processor().PullAsync().value().ResultType, PullResultType::Exception);
  // An ordinary failure is tried a second time, but a second call could not revive a session. The
  // comparison with before ignores calls made by the start.
  EXPECT_EQ(server.initCount, before + 1);
  EXPECT_EQ(log.take(), std::vector<std::string>());
}

TEST_F(Processor, TakesBackWhatABrokenActionHasChanged) {
  EXPECT_EQ(give(5), Success);
  // The coin was added before the throw. It must be gone from memory at once, and from the files
  // after the restart: 5 + 2 = 7.
  EXPECT_EQ(give(1, Give::ChangedThenThrown), Exception);
  EXPECT_EQ(coins(), 5);
  EXPECT_EQ(give(2), Success);
  restart();
  EXPECT_EQ(coins(), 7);
}

TEST_F(Processor, ContinuesAfterAnActionThatFails) {
  EXPECT_EQ(give(5), Success);
  EXPECT_EQ(give(1, Give::ChangedThenRefused), BlobModifiedByUnsuccessfulTransaction);
  EXPECT_EQ(give(1, Give::ChangedThenThrown), Exception);
  EXPECT_EQ(give(5), Success);
  device.blob().Inventory.Set("Coin", 99);  // not by an action
  // The processor notices that the save is not as the last action left it. This action is not kept
  // for repeating, so the pull gives 1 + 5 + 5 = 11.
  EXPECT_EQ(give(5), BlobModifiedOutsideOfTransactionSystem);
  server.initResult.Blob = saveWithCoins(1);
  EXPECT_EQ(device.processor().PullAsync().value().ResultType, PullResultType::Rebased);
  EXPECT_EQ(coins(), 11);
  EXPECT_EQ(give(5), Success);
}

// Every file call of a commit fails once, and is once the last one before the program dies. The first action after a
// start is saved differently from later ones.
TEST_F(Processor, SurvivesAFailureOrADeathAtEveryStepOfSaving) {
  int32_t expected = 0;
  for (const int variant : {0, 1, 2, 3}) {
    // Bit 0 lets the program die with the failure, and bit 1 puts a successful action before it.
    // Variant 3 does both.
    const bool dies = variant & 1, later = variant & 2;
    bool reached = true;
    // Each round moves the failure one file call further. The loop ends when a commit needs so few
    // calls that the failure is not reached.
    for (int step = 0; reached; ++step) {
      const auto files = std::make_shared<kit::FaultyFiles>();
      device.files = files;
      restart();
      ASSERT_EQ(coins(), expected) << step;
      // The comparison yields 1 or 0, so expected grows by the coin just given. This action uses
      // up the special first save after a start.
      if (later) expected += give(1) == Success;
      int failures = 0;
      const auto subscription = device.processor().SaveFailed.on([&](std::exception_ptr) { ++failures; });
      // Armed after the restart and the optional first action, so that their file calls do not use
      // up the countdown.
      files->callsUntilFailure = step, files->diesWithFailure = dies;
      // A failed write does not undo the action: the player keeps the coins in memory, and
      // SaveFailed reports the trouble.
      EXPECT_EQ(give(5), Success);
      reached = files->callsUntilFailure < 0;
      EXPECT_EQ(failures, reached ? 1 : 0);
      if (!dies) {
        expected += 5;
        if (reached) {
          EXPECT_EQ(give(1), Success);  // writes what could not be written
          ++expected;
        }
        continue;
      }
      device.files = std::make_shared<SaveFiles>();
      restart();
      // A death may lose the last action or keep it, but must not leave half of it or harm earlier
      // ones. The test goes on from whichever sum it finds.
      EXPECT_TRUE(coins() == expected || coins() == expected + 5) << step;
      expected = coins();
      EXPECT_EQ(give(1), Success) << step;
      ++expected;
      EXPECT_EQ(device.processor().PushAsync().value().ResultType, PushResultType::PushedAllChanges);
    }
  }
}

class CountingFiles final : public SaveFiles {
 public:
  size_t writtenBytes = 0;
  bool Write(const std::string& path, std::string_view bytes, size_t start) override {
    // Counts the bytes handed over, whether or not the write then succeeds.
    writtenBytes += bytes.size();
    return SaveFiles::Write(path, bytes, start);
  }
};

// After a day offline an action costs as much as the first one did.
TEST_F(Processor, WritesOnlyWhatIsNewOfAllThatWaits) {
  const auto files = std::make_shared<CountingFiles>();
  device.files = files;
  restart();
  const auto cost = [&] {
    const size_t before = files->writtenBytes;
    EXPECT_EQ(give(1), Success);
    return files->writtenBytes - before;
  };
  cost();
  // The first action after a start is saved differently, so the second one is the measure for the
  // later cost.
  const size_t early = cost();
  for (int i = 0; i < 500; ++i) cost();
  // Writing the whole list again would by now cost the bytes of hundreds of actions. The 50 bytes
  // leave room for small differences. Together these are 2 + 500 + 1 = 503 actions.
  EXPECT_LT(cost(), early + 50);
  EXPECT_TRUE(restart());
  EXPECT_EQ(coins(), 503);
  ASSERT_EQ(pendingBatchCount(), 1);
  EXPECT_EQ(device.processor().Batcher.AllTransactions().size(), 503);
}

// The disk stays full while the player goes on; once there is room again, everything is written.
TEST_F(Processor, WritesLaterWhatAFullDiskRefused) {
  const auto disk = std::make_shared<kit::FaultyFiles>();
  device.files = disk;
  restart();
  give(1);
  disk->isFull = true;
  sdk::LogRecorder log(sdk::LogLevel::Warn);
  // The actions succeed although the disk refuses them. Twenty commits and a retry fail, yet one
  // warning is logged.
  for (int i = 0; i < 20; ++i) EXPECT_EQ(give(1), Success);
  device.processor().RetryFailedWrites();
  EXPECT_EQ(log.take().size(), 1) << "the disk may stay full for hours";
  EXPECT_TRUE(device.processor().Unsaved.Value());
  EXPECT_EQ(device.processor().WhyUnsaved(), SaveTrouble::Disk);
  device.processor().SuspendAsync().value();  // goes back to the last kept state, not to the file
  // The revert undoes these 50 coins and leaves 1 + 20 = 21. Going back to the file would give 1,
  // since the later coins have not reached it.
  give(50);
  device.processor().ResumeAsync(ResumeType::RevertChanges).value();
  EXPECT_EQ(coins(), 21);
  disk->isFull = false;
  log.take();
  device.processor().RetryFailedWrites();
  EXPECT_EQ(log.take().size(), 1);
  EXPECT_FALSE(device.processor().Unsaved.Value());
  EXPECT_TRUE(restart());
  EXPECT_EQ(coins(), 21);
  EXPECT_EQ(device.processor().Batcher.AllTransactions().size(), 21);
}

// Another program has removed the file to which the next action would be appended.
TEST_F(Processor, WritesTheWholeListAgainIfItsFileIsGone) {
  give(1), give(1);
  base::removeFile(device.folder.file("TransactionBatchList.bin"));
  // Appending to a file that is gone has to be reported as unsaved. A new file with just this
  // action would lose the two before it.
  give(1);
  EXPECT_TRUE(device.processor().Unsaved.Value());
  device.processor().RetryFailedWrites();
  EXPECT_FALSE(device.processor().Unsaved.Value());
  EXPECT_TRUE(restart());
  EXPECT_EQ(device.processor().Batcher.AllTransactions().size(), 3);
}

TEST_F(Processor, LosesAtMostASecondWithThePower) {
  const auto clock = std::make_shared<base::ManualClock>();
  // The clock is replaced before the restart, so the new processor already works with it. The hold
  // keeps it in place until the test ends.
  const base::Hold held = base::useClock(clock);
  device.copiesToDisk = true;
  restart();
  give(5);
  clock->advance(1.0);
  give(7);
  // A full second has passed since the first action, so its 5 coins must be on the disk. The 7
  // coins are younger and are lost.
  device.losePower();
  EXPECT_TRUE(device.start());
  EXPECT_EQ(coins(), 5);
  EXPECT_EQ(give(1), Success);
  EXPECT_TRUE(restart());
  EXPECT_EQ(coins(), 6);

  // The disk still has all files of an earlier moment.
  std::map<std::string, std::string> older;
  for (const std::string& name : PlayerSave::FileNames()) {
    if (base::fileExists(device.folder.file(name))) older[name] = base::readFile(device.folder.file(name));
  }
  give(7);
  clock->advance(1.0);
  device.losePower();
  // These files fit together but are out of date, because they were copied at 6 coins. The 6 + 7 =
  // 13 coins have to be found in what was not set back.
  for (const auto& [name, bytes] : older) base::writeFile(device.folder.file(name), bytes);
  EXPECT_TRUE(device.start());
  EXPECT_EQ(coins(), 13);
}

TEST_F(Processor, StartsWithDamagedSmallFiles) {
  give(5);
  for (const char* name : {"TransactionBatchList.bin", "LastSyncedChecksum.bin", "LastSyncedCas.bin"}) {
    // PlayerBlob.json stays intact, so the coins survive even though the list of pending actions
    // cannot be read.
    base::writeFile(device.folder.file(name), "\xFF\xFF\xFF");
  }
  restart();
  EXPECT_EQ(coins(), 5);
  EXPECT_EQ(give(1), Success);
}

TEST_F(Processor, PushesInOrderAndForgetsWhatTheServerTook) {
  EXPECT_EQ(device.processor().PushAsync().value().ResultType, PushResultType::NoLocalChanges);
  give(5), give(6);
  restart();
  // The restart has closed the first batch, so the push needs two calls: one with 5 and 6, and
  // then one with 7.
  give(7);
  const PushResult pushed = device.processor().PushAsync().value();
  EXPECT_EQ(pushed.ResultType, PushResultType::PushedAllChanges);
  ASSERT_EQ(server.sentBatches.size(), 2);
  const auto first = GeneratedSerializer::Deserialize<BatchEndpointArgs>(server.sentBatches[0]);
  EXPECT_EQ(first.Batch->Transactions.size(), 2);
  EXPECT_EQ(first.Batch->Transactions[0]->ClientProcessLog, std::nullopt);  // stays on the device
  // The second call has to carry the Cas that came back for the first, so the new value is taken
  // over in the middle of a push.
  EXPECT_EQ(GeneratedSerializer::Deserialize<BatchEndpointArgs>(server.sentBatches[1]).Cas, sdk::Cas{1});
  EXPECT_EQ(pendingBatchCount(), 0);
  restart();
  EXPECT_EQ(pendingBatchCount(), 0);
  EXPECT_EQ(device.processor().LastSyncedCas(), sdk::Cas{2});
  EXPECT_EQ(device.processor().LastSyncedChecksum(), device.blob().ComputeChecksum());
}

// The first batch is accepted, the connection breaks before the second; then the save has to be rebuilt here.
TEST_F(Processor, RebuildsADamagedSaveWithActionsThatTheServerHasTaken) {
  give(1);
  device.processor().PushAsync().value();
  give(5);
  device.processor().Batcher.EndCurrentBatch();
  give(7);
  // The batch with 5 coins is accepted and leaves the list. The batch with 7 coins gets an error
  // and stays.
  server.answers = {{BatchResultType::Success, {}, {makeResult(Success)}}, {BatchResultType::Exception, "line"}};
  EXPECT_EQ(device.processor().PushAsync().value().ResultType, PushResultType::Exception);
  ASSERT_EQ(pendingBatchCount(), 1);
  for (const bool damaged : {false, true}) {
    device.kill();
    if (damaged) base::writeFile(device.folder.file("PlayerBlob.json"), "{");
    device.start();
    EXPECT_TRUE(device.processor().LoadLastSyncedBlobAndRebaseAsync().value());
    // The sum is 1 from the first push, 5 that the server took and 7 still pending. The 5 are no
    // longer in the list, so the rebuild must find them elsewhere.
    EXPECT_EQ(coins(), 13);
  }
}

TEST_F(Processor, KeepsTheSaveIfOnlyTheCopyOfTheLastSyncIsDamaged) {
  give(5);
  device.processor().PushAsync().value();
  give(1);
  device.kill();
  base::writeFile(device.folder.file("LastSyncedBlob.json"), "{");
  device.start();
  // False means that the copy could not be used. The current save must not be given up for it and
  // keeps 5 + 1 = 6 coins.
  EXPECT_FALSE(device.processor().LoadLastSyncedBlobAndRebaseAsync().value());
  EXPECT_EQ(device.blob().LoadState.Value(), BlobLoadState::LoadedExisting);
  EXPECT_EQ(coins(), 6);
}

// The server's save stays as it was, and the answer to the following pull is lost.
TEST_F(Processor, UndoesWhatTheServerDidNotDoEvenIfTheNextPullFails) {
  server.initResult.Blob = saveWithCoins(10);
  const BatchResult verdicts[] = {{BatchResultType::TransactionFailure, {}, {makeResult(NotEnoughCurrency)}},
                                  {BatchResultType::ChecksumMismatch, {}, {makeResult(Success)}},
                                  {BatchResultType::HandledCasMismatch, {}, {makeResult(Success)}}};
  for (const BatchResult& verdict : verdicts) {
    device.processor().PullAsync().value();
    give(500);
    server.answers = {verdict};
    // A pull tries twice, so two failures make it fail. Until a save arrives, the 10 + 500 coins
    // stay visible.
    server.failuresLeft = 2;
    device.processor().SynchronizeAsync().value();
    EXPECT_EQ(coins(), 510);
    // After the restart the processor has to learn from its files that the 500 coins must go with
    // the next pull.
    restart();
    device.processor().PullAsync().value();
    EXPECT_EQ(coins(), 10) << base::nameOf(verdict.ResultType);
  }
}

// A server that was set back must not set back the player.
TEST_F(Processor, NeverTakesAnOlderSaveThanBothHadAgreedOn) {
  server.lastCas = 6;
  give(5);
  device.processor().PushAsync().value();
  restart();
  // The push above was answered with Cas 7, so a save with Cas 3 is older and is rejected,
  // although it can be read.
  server.initResult.Blob = saveWithCoins(1), server.initResult.Cas = sdk::Cas{3};
  EXPECT_EQ(device.processor().PullAsync(true).value().ResultType, PullResultType::Exception);
  EXPECT_TRUE(device.processor().ServerIsBehind());
  give(7);
  // The second try shows that a refused push does not lift the block.
  for (int i = 0; i < 2; ++i)
    EXPECT_EQ(device.processor().PushAsync().value().ResultType, PushResultType::Exception) << i;
  EXPECT_EQ(coins(), 12);
  // Cas 7 equals the one both sides had agreed on, so this save is accepted and the waiting action
  // repeated: 5 + 7 = 12.
  server.initResult.Blob = saveWithCoins(5),
  server.initResult.Cas = sdk::Cas{7};  // the server has the newer save again
  EXPECT_EQ(device.processor().PullAsync(true).value().ResultType, PullResultType::Rebased);
  EXPECT_EQ(coins(), 12);
  EXPECT_EQ(device.processor().PushAsync().value().ResultType, PushResultType::PushedAllChanges);
}

TEST_F(Processor, KeepsWhatTheServerCouldNotJudge) {
  // The results of a push are looked up by these pointers, so the test commits the objects itself
  // instead of calling give().
  const auto one = std::make_shared<Give>(1), two = std::make_shared<Give>(2), three = std::make_shared<Give>(3);
  for (const auto& action : {one, two, three}) device.processor().CommitAsync(action).value();
  server.answers = {{BatchResultType::TransactionFailure, {}, {makeResult(Success), makeResult(NotEnoughCurrency)}}};
  const PushResult pushed = device.processor().PushAsync().value();
  EXPECT_EQ(pushed.ResultType, PushResultType::FailedToPushSomeChanges);
  // Two results came back for three actions. The third was not judged and stays for the next push,
  // while the accepted and the refused one leave the list.
  EXPECT_EQ(pushed.TransactionResults.at(three)->ResultType, NotProcessed);
  ASSERT_EQ(pendingBatchCount(), 1);
  EXPECT_EQ(device.processor().Batcher.BatchList.Batches[0]->Transactions, std::vector<TransactionPtr>{three});
  EXPECT_EQ(LossOf(pushed.TransactionResults).Severity, ProgressLossSeverity::Major);
}

TEST_F(Processor, TellsHowAPushEnded) {
  using enum BatchResultType;
  const std::pair<BatchResult, PushResultType> cases[] = {
      {{Timeout, "slow"}, PushResultType::Exception},
      {{BatchResultType::Exception, "broken"}, PushResultType::Exception},
      {{BatchResultType::Success}, PushResultType::PushedAllChanges},
      {{UnknownVariantBlob}, PushResultType::FailedToPushSomeChanges},
      {{RemoteBlobRequiresClientUpgrade}, PushResultType::RemoteBlobRequiresClientUpgrade},
      {{ChecksumMismatch}, PushResultType::ChecksumMismatch},
      {{HandledCasMismatch}, PushResultType::HandledCASMismatch}};
  give(5);
  int pushCount = 0;
  for (const auto& [verdict, expected] : cases) {
    server.answers = {verdict};
    EXPECT_EQ(device.processor().PushAsync().value().ResultType, expected);
    EXPECT_EQ(pendingBatchCount(), 1);  // there was no answer about the action itself
    // The count belongs to the batch and grows with each attempt, whatever the verdict, so the
    // seven rows bring it to 7.
    EXPECT_EQ(device.processor().Batcher.BatchList.Batches[0]->PushCount, ++pushCount);
  }
}

TEST_F(Processor, TakesTheServersSaveAndRepeatsOnlyWhatItLacks) {
  give(5);
  device.processor().Batcher.EndCurrentBatch();
  give(7), give(-12);
  // The server's 5 coins already contain the first batch. Repeating that too would end at 5 + 5 +
  // 7 - 12 = 5 instead of 0.
  server.settledBatches.add(
      device.processor().Batcher.BatchList.Batches[0]->Guid.text());  // accepted, but the answer is lost
  server.initResult.Blob = saveWithCoins(5);
  server.initResult.Version = "v2", server.initResult.Variants = "{}", server.initResult.VariantHash = "h";
  server.failuresLeft = 1;  // the first call of a start often fails
  const PullResult pulled = device.processor().PullAsync().value();
  EXPECT_EQ(pulled.ResultType, PullResultType::Rebased);
  EXPECT_EQ(pulled.RebaseResult->NumSuccessfulTransactions, 2);
  EXPECT_EQ(server.initCount, 2);
  EXPECT_EQ(coins(), 0);
  // Batches that remain pending take over the version and hash that came with the new save.
  EXPECT_EQ(device.processor().Batcher.BatchList.Batches[0]->ServerLabel, "v2");
  EXPECT_EQ(device.processor().Batcher.BatchList.Batches[0]->VariantHash, "h");

  // What no longer fits is dropped, and the next action starts a batch that is saved and sent.
  server.initResult.Blob = saveWithCoins(2);
  server.settledBatches = {};
  server.initResult.Version = "a/b";  // not allowed in a path
  device.processor().Batcher.Clear();
  // The list is empty, so there is nothing to repeat and the pull is a fast-forward. The unusable
  // version is passed over and the earlier label stays.
  EXPECT_EQ(device.processor().PullAsync().value().ResultType, PullResultType::FastForward);
  EXPECT_EQ(device.processor().BatchLabel(), "v2");
  give(-2);
  // 1 - 2 would be negative, so the repeated action is refused and its batch disappears. The next
  // action then gives 1 + 3 = 4.
  server.initResult.Blob = saveWithCoins(1);
  EXPECT_EQ(device.processor().PullAsync().value().ResultType, PullResultType::FastForward);
  EXPECT_EQ(pendingBatchCount(), 0);
  give(3);
  restart();
  EXPECT_EQ(coins(), 4);
  EXPECT_EQ(pendingBatchCount(), 1);
  EXPECT_EQ(device.processor().Variants.Value(), "{}") << "offline, the player's experiments stay the same";
}

// Two numbers that grow by one cancel each other out in the checksum.
TEST_F(Processor, TakesChangesThatTheChecksumDoesNotShow) {
  const int32_t sum = PlayerBlob(0, nullptr).ComputeChecksum();
  for (const int32_t grown : {0, 1}) {
    PlayerBlob other(0, nullptr);
    other.QuestProgress.SetValue(grown), other.PopulationMilestoneIndex.SetValue(grown);
    ASSERT_EQ(other.ComputeChecksum(), sum);
    // Both saves have the same checksum, and the second differs in its values and its Cas. Equal
    // checksums must not be a reason to skip it.
    server.initResult.Blob = other.Serialize(), server.initResult.Cas = sdk::Cas{1 + grown};
    EXPECT_EQ(device.processor().PullAsync().value().ResultType, PullResultType::FastForward);
    EXPECT_EQ(device.blob().QuestProgress.Value(), grown);
  }
}

TEST_F(Processor, LeavesTheSaveAloneWhenTheAnswerIsNoSave) {
  give(5);
  const std::pair<base::OptText, PullResultType> cases[] = {
      {std::nullopt, PullResultType::NoRemoteBlob},
      {"{\"inventory\":{\"Coin\":", PullResultType::Exception},
      {"", PullResultType::Exception},
      {"{\"Ver\":999}", PullResultType::RemoteBlobRequiresClientUpgrade}};
  for (const auto& [blob, expected] : cases) {
    server.initResult.Blob = blob;
    EXPECT_EQ(device.processor().PullAsync(true).value().ResultType, expected) << blob.value_or("none");
    EXPECT_EQ(coins(), 5);
    EXPECT_EQ(pendingBatchCount(), 1);
  }
  // Both tries of a pull have to fail before the error reaches the caller.
  server.failuresLeft = 2;
  EXPECT_EQ(device.processor().PullAsync().value().Message, "no line");
  server.initResult.VariantHash = {};
  EXPECT_EQ(device.processor().PullAsync().value().Message, "VariantHash is null");
}

TEST_F(Processor, ReplacesTheServersSaveOnlyIfThatIsDamaged) {
  const struct {
    bool isDamaged, hasCity, replaces;
  } cases[] = {{false, true, false}, {true, false, false}, {true, true, true}};
  for (const auto& [isDamaged, hasCity, replaces] : cases) {
    device.blob().Initialized = hasCity;
    // The answer is complete before the pull begins, and it brings no save. Each row puts in a new
    // source, so the previous answer is not used again.
    server.heldInitAnswer.emplace().tryDone(InitEndpointResponse{.StatusCode = 200, .IsDamaged = isDamaged});
    EXPECT_EQ(device.processor().PullAsync().value().ResultType, PullResultType::Exception);
    // Without a city the device has nothing with which to replace the damaged save. The row that
    // sets the flag comes last, so the earlier rows cannot inherit it.
    EXPECT_EQ(device.processor().ServerIsBehind(), replaces) << isDamaged << hasCity;
  }
}

// The server's save is available, but not the data that pending actions need.
TEST_F(Processor, KeepsPendingWorkThatCannotRunAgainNow) {
  const auto waiting = std::make_shared<Give>(5);
  device.processor().CommitAsync(waiting).value();
  give(7);
  server.initResult.Blob = saveWithCoins(100);
  // The commit went well with the old value. Repeating the action now needs a read that fails, so
  // the pull gives up as a whole and the 5 + 7 coins stay.
  waiting->how = Give::NeedsStorage;
  EXPECT_EQ(device.processor().PullAsync().value().ResultType, PullResultType::Exception);
  EXPECT_EQ(coins(), 12);
  EXPECT_EQ(give(1), Success);

  waiting->how = Give::NeedsDefinitions;
  EXPECT_EQ(device.processor().PullAsync().value().ResultType, PullResultType::Rebased);
  // The action that needs definitions adds nothing here: 100 + 7 + 1 = 108. It stays in the batch
  // all the same.
  EXPECT_EQ(coins(), 108);
  ASSERT_EQ(pendingBatchCount(), 1);
  EXPECT_EQ(device.processor().Batcher.BatchList.Batches[0]->Transactions.size(), 3) << "the server decides about them";
}

TEST_F(Processor, DropsActionsThatFailOnBothSides) {
  const auto broken = std::make_shared<Give>(5);
  device.processor().CommitAsync(broken).value();
  broken->how = Give::Broken;
  server.initResult.Blob = saveWithCoins(100);
  // There are more answers than ten synchronisations use up, so the server does not go back to
  // accepting.
  server.answers.assign(99, {BatchResultType::TransactionFailure, {}, {makeResult(Exception)}});
  device.processor().SynchronizeAsync().value();
  EXPECT_EQ(pendingBatchCount(), 1) << "the error may be temporary";
  for (int i = 0; i < 9; ++i) device.processor().SynchronizeAsync().value();
  EXPECT_EQ(pendingBatchCount(), 0);
  EXPECT_EQ(coins(), 100);

  give(-90);
  // The repeat of -90 on 50 coins is refused, which empties its batch.
  server.initResult.Blob = saveWithCoins(50);
  device.processor().PullAsync(true).value();
  EXPECT_EQ(pendingBatchCount(), 0);
  give(1);
  EXPECT_EQ(pendingBatchCount(), 1) << "a new action must not join a dropped batch";
}

TEST_F(Processor, SynchronisesUntilNothingMovesAnyMore) {
  const auto action = std::make_shared<Give>(5);
  device.processor().CommitAsync(action).value();
  server.initResult.Blob = saveWithCoins(10);
  server.answers = {{BatchResultType::ChecksumMismatch}};
  SyncResult synced = device.processor().SynchronizeAsync().value();
  // The first round ends with the mismatch. The second has the action repeated on 10 coins and
  // accepted, which gives 15.
  EXPECT_EQ(synced.Iterations.size(), 2);
  EXPECT_EQ(synced.GetLastPush().ResultType, PushResultType::PushedAllChanges);
  for (const auto mask : {SyncOperationMask::All, SyncOperationMask::Pull})
    EXPECT_EQ(synced.GetTransactionResult(action, mask)->ResultType, Success);
  EXPECT_THROW(synced.GetTransactionResult(action, SyncOperationMask::None), base::BadArgument);
  EXPECT_EQ(coins(), 15);

  const auto next = std::make_shared<Give>(5);
  device.processor().CommitAsync(next).value();
  // The server refuses more often than there are rounds, so the synchronisation has to stop by
  // itself after the second one.
  server.answers.assign(9, {BatchResultType::ChecksumMismatch});
  synced = device.processor().SynchronizeAsync().value();
  EXPECT_EQ(synced.Iterations.size(), 2);
  EXPECT_FALSE(synced.GetTransactionResult(next, SyncOperationMask::Push)->IsSuccess())
      << "only this device has done it";
}

TEST_F(Processor, HardSyncDropsNothingThatWasNotSent) {
  give(5);
  server.answers = {{BatchResultType::Exception, "down"}};
  bool hasWorked = false;
  const auto work = [&] { return hasWorked = true, base::finished(); };
  // The push comes first. If it fails, the work must not run, because the unsent action would
  // otherwise be at risk.
  EXPECT_EQ(device.processor().HardSynchronizeAsync(work).value().ResultType, HardSyncResultType::PushFailed);
  EXPECT_FALSE(hasWorked);
  EXPECT_EQ(pendingBatchCount(), 1);
  server.initResult.Blob = saveWithCoins(77);
  // This time the 5 coins are sent, and the server's save then replaces the local one as it is,
  // with 77 coins.
  EXPECT_EQ(device.processor().HardSynchronizeAsync(work).value().ResultType, HardSyncResultType::Success);
  EXPECT_TRUE(hasWorked);
  EXPECT_EQ(coins(), 77);
  restart();
  EXPECT_EQ(coins(), 77);

  give(5);  // accepted, but the server has changed something itself
  server.answers = {{BatchResultType::HandledCasMismatch, {}, {makeResult(Success)}}};
  server.initResult.Blob = saveWithCoins(83);
  EXPECT_EQ(device.processor().HardSynchronizeAsync(work).value().ResultType, HardSyncResultType::Success);

  // The city continues to earn while the save is loading.
  server.heldInitAnswer.emplace();
  const auto syncing = device.processor().HardSynchronizeAsync(work);
  give(1);
  // The source is taken away from the server before it is completed, so that further calls get
  // ordinary answers.
  const auto heldAnswer = *std::exchange(server.heldInitAnswer, std::nullopt);
  heldAnswer.tryDone(InitEndpointResponse{200, std::make_shared<InitResult>(server.initResult), {}});
  base::MainThread::queue()->run();
  EXPECT_EQ(syncing.value().ResultType, HardSyncResultType::Success);
  // The coin given during the loading is repeated on the new save: 83 + 1 = 84.
  EXPECT_EQ(coins(), 84);
}

TEST_F(Processor, ChangesPlayerAndCityTogether) {
  give(5);
  device.processor().PushAsync().value();
  int changed = 0;
  const auto subscription = device.processor().Owner.Changed.on([&] { ++changed; });
  const sdk::Pid player = device.player.Value();
  base::Task<TransactionResultPtr> meanwhile;
  const auto logIn = [&] {
    // This action starts in the middle of the hard synchronisation. Whether it may run depends on
    // which city is there at the end.
    meanwhile = device.processor().CommitAsync(std::make_shared<Give>(1000));
    return device.player.SetValue(sdk::Pid(8)), base::finished();
  };

  // The other city does not arrive: this one stays, with everything its player has done.
  server.failuresLeft = 9;
  EXPECT_EQ(device.processor().HardSynchronizeAsync(logIn).value().ResultType, HardSyncResultType::PullFailed);
  kit::waitUntil([&] { return meanwhile.ended(); }, [] { base::MainThread::queue()->run(); });
  server.sentBatches.clear();
  server.failuresLeft = 0;
  server.initResult.Blob = saveWithCoins(77);
  // The player is now 8, but the city still belongs to the first one. Nothing may be sent or taken
  // over, so the 5 + 1000 coins stay.
  device.processor().SynchronizeAsync().value();
  EXPECT_EQ(device.processor().PullAsync(true).value().ResultType, PullResultType::Suspended);
  EXPECT_TRUE(server.sentBatches.empty());
  EXPECT_EQ(coins(), 1005);
  device.player.SetValue(player);
  device.processor().SynchronizeAsync().value();
  EXPECT_EQ(server.sentBatches.size(), 1u);
  EXPECT_EQ(changed, 0);

  give(9);
  server.answers = {{BatchResultType::Success}};  // no answer about the action: it stays, and belongs to this city
  // This pull succeeds and the city is replaced, so the postponed action must be refused instead
  // of adding 1000 coins to the 77.
  EXPECT_EQ(device.processor().HardSynchronizeAsync(logIn).value().ResultType, HardSyncResultType::Success);
  kit::waitUntil([&] { return meanwhile.ended(); }, [] { base::MainThread::queue()->run(); });
  EXPECT_FALSE(meanwhile.value()->IsSuccess()) << "the action was meant for the other city";
  EXPECT_TRUE(base::fileExists(device.folder.file("replaced/PlayerBlob.json"))) << "its last work was not sent yet";
  EXPECT_EQ(coins(), 77);
  EXPECT_EQ(changed, 1);

  // A third player starts the game and gets their own city. It stays like the first one.
  device.player.SetValue(sdk::Pid(9));
  server.initResult.Blob = saveWithCoins(30);
  restart();
  EXPECT_EQ(coins(), 30);
  server.failuresLeft = 9;
  // Player 8 logs in again but gets no city. The postponed action therefore applies to the present
  // one: 30 + 1000 = 1030.
  EXPECT_EQ(device.processor().HardSynchronizeAsync(logIn).value().ResultType, HardSyncResultType::PullFailed);
  kit::waitUntil([&] { return meanwhile.ended(); }, [] { base::MainThread::queue()->run(); });
  server.failuresLeft = 0;
  EXPECT_EQ(device.processor().PullAsync(true).value().ResultType, PullResultType::Suspended);
  EXPECT_EQ(coins(), 1030);
}

TEST_F(Processor, SendsNothingMoreOnceAnotherPlayerHasLoggedIn) {
  give(1);
  device.processor().PushAsync().value();
  give(5);
  device.processor().Batcher.EndCurrentBatch();
  give(7);
  server.sentBatches.clear();
  server.heldAnswer.emplace();
  const auto pushing = device.processor().PushAsync();
  device.player.SetValue(sdk::Pid(8));
  // The answer still counts for the batch that was under way, but the second batch must not follow
  // it under the new player.
  const auto heldAnswer = *std::exchange(server.heldAnswer, std::nullopt);
  heldAnswer.tryDone(BatchEndpointResponse{
      200,
      std::make_shared<BatchResult>(BatchResult{BatchResultType::Success, {}, {makeResult(Success)}, sdk::Cas{2}})});
  base::MainThread::queue()->run();
  EXPECT_EQ(pushing.value().ResultType, PushResultType::Suspended);
  EXPECT_EQ(server.sentBatches.size(), 1);
  EXPECT_EQ(pendingBatchCount(), 1);
}

TEST_F(Processor, ActionsWhileSuspendedAreKeptOrUndone) {
  give(5);
  EXPECT_EQ(device.processor().SuspendAsync().value(), SuspendState::Suspended);
  EXPECT_EQ(device.processor().SuspendAsync().value(), SuspendState::AlreadySuspended);
  give(10);
  EXPECT_EQ(device.processor().PushAsync().value().ResultType, PushResultType::Suspended);
  EXPECT_EQ(device.processor().PullAsync(true).value().ResultType, PullResultType::Suspended);
  EXPECT_EQ(device.processor().ResumeAsync(ResumeType::RevertChanges).value(), ResumeResultType::Reverted);
  EXPECT_EQ(coins(), 5);
  EXPECT_EQ(pendingBatchCount(), 0) << "an undone action must not reach the server";
  EXPECT_EQ(give(1), Success);
  device.processor().SuspendAsync().value();
  device.processor().ResumeAsync(ResumeType::RevertChanges).value();
  EXPECT_EQ(give(1), Success);
  EXPECT_EQ(pendingBatchCount(), 2) << "the earlier batch may have been sent meanwhile, so nothing may join it";
  device.processor().SuspendAsync().value();
  give(10);
  EXPECT_EQ(device.processor().ResumeAsync(ResumeType::SaveChanges).value(), ResumeResultType::Saved);
  restart();
  // The sum is 5 + 1 + 1 + 10 = 17. The last suspension ended with SaveChanges, so its 10 coins
  // outlive the restart.
  EXPECT_EQ(coins(), 17);
}

TEST_F(Processor, RecoversADamagedSave) {
  give(5);
  device.processor().PushAsync().value();
  give(7);
  device.kill();
  base::writeFile(device.folder.file("PlayerBlob.json"), "{\"inven");
  device.start();
  EXPECT_EQ(coins(), 12);  // from the last synced copy and the pending actions
  device.kill();
  base::writeFile(device.folder.file("PlayerBlob.json"), "{\"inven");
  base::writeFile(device.folder.file("LastSyncedBlob.json"), "{\"inven");
  server.initResult.Blob = saveWithCoins(20);
  // Neither local copy can be read, so the start itself fetches the server's save and repeats the
  // pending action on it: 20 + 7 = 27.
  device.start();
  EXPECT_EQ(coins(), 27);
  EXPECT_EQ(device.blob().LoadState.Value(), BlobLoadState::LoadedExisting);
  EXPECT_EQ(give(1), Success);

  // The old files are set aside in a folder, and the synced copy is no longer available for a
  // rebuild.
  device.processor().StartOver();
  EXPECT_TRUE(base::fileExists(device.folder.file("replaced/PlayerBlob.json")));
  EXPECT_FALSE(device.processor().LoadLastSyncedBlobAndRebaseAsync().value());
  EXPECT_EQ(coins(), 0) << "the given-up city must not come back";
}

// Pending actions may need a slow answer, as for a new name. Until then the player sees the city as they left it.
TEST_F(Processor, ShowsTheSameCityUntilWaitingWorkCanRunAgain) {
  struct Slow : kit::NoServices {
    base::TaskSource<sdk::MultiBlobDataResult> late;
    base::Task<sdk::MultiBlobDataResult> GetBlobs(std::vector<sdk::BlobId>, bool, bool) override { return late.task(); }
  };
  const auto slow = std::make_shared<Slow>();
  device.services = slow;
  restart();
  const auto waiting = std::make_shared<Give>(5);
  device.processor().CommitAsync(waiting).value();
  give(7);
  waiting->how = Give::NeedsStorage;
  server.initResult.Blob = saveWithCoins(100);
  // The repeat of the first action stops at its read. Until that ends, the old city with 5 + 7
  // coins stays in use and accepts further actions.
  const auto pullTask = device.processor().PullAsync();
  EXPECT_EQ(coins(), 12);
  EXPECT_EQ(give(1), Success);
  EXPECT_EQ(coins(), 13);
  EXPECT_FALSE(pullTask.ended());
  slow->late.tryDone(sdk::MultiBlobDataResult::Success({{{sdk::Pid(7), "visits"}, sdk::BlobDataResult::Success({})}}));
  base::MainThread::queue()->run();
  EXPECT_EQ(pullTask.value().ResultType, PullResultType::Rebased);
  // The sum is 100 + 5 + 7 + 1, so the coin given while the pull was waiting has been repeated
  // too.
  EXPECT_EQ(coins(), 113);
}

// Of two reads the first fails at once; the other's answer comes long after the action has ended.
TEST_F(Processor, ForgetsReadsThatOutliveTheirAction) {
  struct Slow : kit::NoServices {
    base::TaskSource<sdk::MultiBlobDataResult> late;
    base::Task<sdk::MultiBlobDataResult> GetBlobs(std::vector<sdk::BlobId> ids, bool isAppend, bool deletes) override {
      // The append read stays open, while the other one goes to NoServices and fails at once.
      return isAppend ? late.task() : NoServices::GetBlobs(std::move(ids), isAppend, deletes);
    }
  };
  const auto slow = std::make_shared<Slow>();
  device.services = slow;
  restart();
  EXPECT_THROW(give(1, Give::NeedsFriend), base::Error);
  // Nobody waits for this answer any more. It must neither touch the ended operation nor disturb
  // the next action.
  slow->late.tryDone(sdk::MultiBlobDataResult::Success({{{sdk::Pid(7), "visits"}, sdk::BlobDataResult::Success({})}}));
  base::MainThread::queue()->run();
  EXPECT_EQ(give(5), Success);
  EXPECT_EQ(coins(), 5);
}

// However slow the server is: actions count at once, and are kept if the game is closed meanwhile.
TEST_F(Processor, MayEndBeforeTheServerAnswers) {
  give(5);
  server.heldAnswer.emplace();
  const auto pushing = device.processor().PushAsync();
  EXPECT_EQ(give(1), Success);
  device.kill();
  server.heldAnswer->tryDone();
  // The answer comes after the device was killed. The push must not go on with it, so its task
  // stays open.
  base::MainThread::queue()->run();
  EXPECT_FALSE(pushing.ended());
  server.heldAnswer.reset();
  EXPECT_TRUE(device.start());
  EXPECT_EQ(coins(), 6);

  server.heldInitAnswer.emplace();
  const auto pullTask = device.processor().PullAsync(true);
  for (int i = 0; i < 5; ++i) EXPECT_EQ(give(1), Success);
  device.kill();
  server.heldInitAnswer.reset();
  EXPECT_TRUE(device.start());
  EXPECT_FALSE(pullTask.ended());
  // The sum is 6 + 5, so actions made during the unanswered pull were saved as well.
  EXPECT_EQ(coins(), 11);
  EXPECT_EQ(device.processor().PushAsync().value().ResultType, PushResultType::PushedAllChanges);
}

TEST_F(Processor, SendsActionsMadeWhileItWaitedForTheServer) {
  give(5);
  server.heldAnswer.emplace();
  const auto pushing = device.processor().PushAsync();
  give(1);
  give(2);
  const auto heldAnswer = *std::exchange(server.heldAnswer, std::nullopt);
  heldAnswer.tryDone(BatchEndpointResponse{
      200,
      std::make_shared<BatchResult>(BatchResult{BatchResultType::Success, {}, {makeResult(Success)}, sdk::Cas{1}})});
  base::MainThread::queue()->run();
  EXPECT_EQ(pushing.value().ResultType, PushResultType::PushedAllChanges);
  // The running push goes on with the two later actions in a second batch, and its result covers
  // the three together.
  EXPECT_EQ(pushing.value().TransactionResults.size(), 3);
  EXPECT_EQ(server.sentBatches.size(), 2);
  EXPECT_TRUE(restart());
  EXPECT_EQ(coins(), 8);
  EXPECT_EQ(pendingBatchCount(), 0);
}

// Nothing is removed while an operation still works with it.
TEST_F(Processor, DropsUnsentActionsOnlyBetweenTwoOperations) {
  give(5);
  server.heldAnswer.emplace();
  const auto pushing = device.processor().PushAsync();
  server.initResult.Blob = saveWithCoins(3);
  // The pull waits behind the push, and so does its callback. Both batches are therefore still
  // there below: the 5 under way and the 7 in a new one.
  const auto pullTask = device.processor().PullAsync(true, [&] { device.processor().Batcher.Clear(); });
  give(7);
  EXPECT_EQ(pendingBatchCount(), 2);
  const auto heldAnswer = *std::exchange(server.heldAnswer, std::nullopt);
  // There is no verdict on the first batch, so the push ends without success. The callback then
  // clears the list, and the pull has nothing to repeat on the 3 coins.
  heldAnswer.tryDone(BatchEndpointResponse{503, nullptr});
  base::MainThread::queue()->run();
  EXPECT_EQ(pullTask.value().ResultType, PullResultType::FastForward);
  EXPECT_EQ(coins(), 3);
  EXPECT_EQ(pendingBatchCount(), 0);
}

TEST_F(Processor, RepeatsOnTheServersSaveWhatWasDoneBeforeItCame) {
  give(5);
  server.heldInitAnswer.emplace();
  const auto pullTask = device.processor().PullAsync();
  give(1);
  const auto heldAnswer = *std::exchange(server.heldInitAnswer, std::nullopt);
  // Set before the answer copies it. The action from before the pull and the one made during it
  // are both repeated: 100 + 5 + 1 = 106.
  server.initResult.Blob = saveWithCoins(100);
  heldAnswer.tryDone(InitEndpointResponse{200, std::make_shared<InitResult>(server.initResult), {}});
  base::MainThread::queue()->run();
  EXPECT_EQ(pullTask.value().ResultType, PullResultType::Rebased);
  EXPECT_EQ(coins(), 106);
  EXPECT_TRUE(restart());
  EXPECT_EQ(coins(), 106);
}

}  // namespace
}  // namespace game
