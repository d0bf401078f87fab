// How the save comes into a usable state at the start, and how it stays the same as the server's for the session.
#include "base/tasks/clock.h"
#include "game/shell/model_root.h"
#include "game/transactions/actions/new_player.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {
using Log = sdk::Log<ModelRoot>;
constexpr base::TimeSpan kSyncPeriod{60 * base::TimeSpan::kSecond};
constexpr base::TimeSpan kPullPeriod{20 * base::TimeSpan::kMinute};  // when the server names none
constexpr double kRetrySeconds = 5;
}  // namespace

base::Task<> ModelRoot::newPlayer(bool freshBlobsOnly) {
  const auto committing = Processor.CommitAsync(std::make_shared<NewPlayer>(freshBlobsOnly));
  co_await base::within(life_, committing);
}

// The order matters: first a readable save, then the pending work that belongs to it, then a new
// player if there was no save, and only then the board. The board does not wait for a login; what
// needs one follows in onLoggedIn.
base::Task<> ModelRoot::PerformStartupBlobCheckAsync() {
  bool haveLocalBlob = save_.Blob.TryLoad();
  for (;;) {
    const auto recovering = Processor.RecoverBlobIfCorruptAsync();
    const BlobRecoveryResultType recovered = co_await base::within(life_, recovering);
    // Failed counts too, and the value is kept through later rounds: a damaged save is still a
    // save, and no new player may be begun in its place.
    if (recovered != BlobRecoveryResultType::NotCorrupt) haveLocalBlob = true;
    // Only Failed repeats the loop, after 5 seconds and without a limit on the tries.
    if (recovered != BlobRecoveryResultType::Failed) break;
    Log::Error("The save is damaged, and the server's copy cannot be had yet.");
    SaveUnreadable.raise();
    const auto waiting = base::delay(kRetrySeconds);
    co_await base::within(life_, waiting);
  }
  try {
    Processor.InitializeLastProcessedChecksum();
  } catch (const base::Error& error) {
    // A mismatch is only logged, and the start goes on.
    Log::Warn("Save and pending work do not fit together: {0}", error.message());
  }
  if (!haveLocalBlob) {
    const auto beginning = newPlayer(true);
    co_await base::within(life_, beginning);
    IsFirstLoad = true;
  }
  GameboardModel.Start();
  if (packages_.LoggedIn.Value()) {
    onLoggedIn();
  } else {
    loggedIn_ = packages_.LoggedIn.Changed.on([this] {
      if (!packages_.LoggedIn.Value()) return;
      // Ended before the call, so that a logout and a second login do not start the periodic work
      // twice.
      loggedIn_.end();
      onLoggedIn();
    });
  }
}

// Waits for the first pull before it starts the periodic work, since that answer shows whether the
// server has a save and when to pull again.
base::Task<> ModelRoot::onLoggedIn() {
  const auto pulling = Processor.PullAsync();
  const PullResult pulled = co_await base::within(life_, pulling);
  if (pulled.ResultType == PullResultType::NoRemoteBlob) {
    const TransactionPtr first = Processor.Batcher.GetFirstTransaction();
    // The start may have committed a new player that still waits in the batcher. Another is made
    // only if the first waiting transaction does not begin a save.
    if (!first || !first->BeginsNewSave()) {
      const auto beginning = newPlayer(false);
      co_await base::within(life_, beginning);
    }
  }
  // The first round is due at once, the next ones every 60 seconds.
  RealtimeScheduler.Schedule({RealtimeScheduler.Elapsed(), kSyncPeriod, [this] { scheduledSync(); }});
  schedulePull(&pulled);
}

// What fails here is tried again with the next round.
base::Task<> ModelRoot::scheduledSync() {
  const auto synchronising = Processor.SynchronizeAsync();
  const SyncResult result = co_await base::within(life_, synchronising);
  checkForMissingBlobsDeadlock(result);
}

// Plans a single pull, because each answer may name another period: a TTL of 300 means 300
// seconds, none means 20 minutes. `last` is read here and not kept, so it may point to a local.
void ModelRoot::schedulePull(const PullResult* last) {
  const auto seconds = last && last->InitResult ? last->InitResult->TTL : std::nullopt;
  const base::TimeSpan period = seconds ? base::TimeSpan{*seconds * base::TimeSpan::kSecond} : kPullPeriod;
  RealtimeScheduler.Schedule({RealtimeScheduler.Elapsed() + period, [this] { scheduledPull(); }});
}

base::Task<> ModelRoot::scheduledPull() {
  const auto pulling = Processor.PullAsync();
  // Planned when the pull ends and not after the wait below, so that a failed pull also leads to
  // another, after the default period. `alive` guards `this`, which may be gone by then.
  pulling.onEnd([alive = life_.ref(), this, pulling] {
    if (alive) schedulePull(pulling.done() ? &pulling.value() : nullptr);
  });
  co_await base::within(life_, pulling);
}

// The server knows no save and yet refuses the batch that would make one: for whoever looks into it later.
void ModelRoot::checkForMissingBlobsDeadlock(const SyncResult& result) {
  for (const SyncIterationResult& round : result.Iterations) {
    // Both signs must come from the same round. The first match is logged and ends the search, so
    // that one result gives at most one entry.
    if (!round.Pull || round.Pull->ResultType != PullResultType::NoRemoteBlob) continue;
    for (const auto& batch : round.Push.BatchResults) {
      if (batch->ResultType != BatchResultType::UnknownVariantBlob) continue;
      Log::Error("MissingBlobDeadlock, HeadBlob: {0}", Blob.Serialize());
      return;
    }
  }
}

}  // namespace game
