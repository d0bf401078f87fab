/*
 * Makes the save usable, then keeps it in step with the server through repeating jobs: a retry of
 * failed writes from construction on, a sync every minute after the first login, and a chain of
 * pulls. Startup reads the files, checks the owner, repairs the save, matches it with the pending
 * actions and shows the city, and only then waits for the login. SendNow and CatchUp do nothing
 * until the first pull has ended. Findings for the player go out as events.
 */
#include "game/account/synchronisation.h"

#include "base/tasks/clock.h"
#include "game/account/client_packages.h"
#include "game/data/save/player_blob.h"
#include "game/data/schedule/scheduler.h"
#include "game/reports/loading_report.h"
#include "game/transactions/actions/new_player.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {
using SyncLog = sdk::Log<Synchronisation>;
constexpr base::TimeSpan kSyncPeriod{60 * base::TimeSpan::kSecond};
constexpr base::TimeSpan kPullPeriod{20 * base::TimeSpan::kMinute};  // if the server names none
constexpr base::TimeSpan kWriteRetryPeriod{5 * base::TimeSpan::kSecond};
constexpr base::TimeSpan kTroubleReportPeriod{base::TimeSpan::kMinute};
constexpr base::TimeSpan kServerBehindReportPeriod{base::TimeSpan::kHour};
constexpr base::TimeSpan kReadRetryLimit{5 * base::TimeSpan::kSecond};
constexpr double kReadRetryPauseSeconds = 0.2, kLessonPauseSeconds = 0.2;
}  // namespace

Synchronisation::Synchronisation(PlayerSave& save, ClientPackages& packages, ClientTransactionProcessor& processor,
                                 Scheduler& scheduler, LoadingReport* report)
    : save_(save), packages_(packages), processor_(processor), scheduler_(scheduler), report_(report) {
  processor_.MayGiveBack = [this] { return packages_.Login().IsOwnCity(); };
  packages_.Login().ReleaseCity = [this] { return processor_.Owner.Clear(); };
  ownerSubscription_ = processor_.Owner.Changed.on([this] { packages_.Login().AssignSaveToAccount(); });
  scheduler_.Schedule(
      {scheduler_.Elapsed() + kWriteRetryPeriod, kWriteRetryPeriod, [this] { retryWritesAndReportTrouble(); }});
}

Synchronisation::~Synchronisation() {
  // The processor and the packages outlive this object, so no callback that captured `this` may
  // stay with them. From now on the processor is told that it may not give anything back.
  processor_.MayGiveBack = [] { return false; };
  packages_.Login().ReleaseCity = nullptr;
  processor_.RetryFailedWrites();
}

// A disk may be full for an hour. The player is told when a second try has failed too.
void Synchronisation::retryWritesAndReportTrouble() {
  // The exchange runs only once the account is lost, so the flag stays false until then and the
  // event is raised at most once.
  if (packages_.Login().IsAccountLost() && !std::exchange(hasReportedAccountLoss_, true)) AccountLost.raise();
  if (processor_.ServerIsBehind()) report(SaveTrouble::ServerBehind);
  if (!processor_.Unsaved.Value()) return;
  processor_.RetryFailedWrites();
  if (processor_.Unsaved.Value()) report(processor_.WhyUnsaved());
}

void Synchronisation::report(SaveTrouble trouble) {
  const base::TimeSpan now = base::steadyNow();
  // Each kind of trouble has its own limit, so one does not silence another. A failed write is
  // retried every 5 seconds but reported at most once a minute. The array has three entries: a
  // further kind of trouble needs a larger one.
  base::TimeSpan& next = nextReport_[static_cast<size_t>(trouble)];
  if (now < next) return;
  next = now + (trouble == SaveTrouble::ServerBehind ? kServerBehindReportPeriod : kTroubleReportPeriod);
  processor_.TroubleReported.raise(trouble);
}

base::Task<> Synchronisation::createSave(Existing existing) {
  const auto committing = processor_.CommitAsync(std::make_shared<NewPlayer>(existing == Existing::Keep));
  co_await base::within(life_, committing);
}

// Retries for a while: a device that is briefly out of file handles has lost nothing.
base::Task<> Synchronisation::readFiles(std::function<base::Task<bool>()> askToTryAgain) {
  base::TimeSpan end = base::steadyNow() + kReadRetryLimit;
  while (!processor_.ReadFiles()) {
    // Tries again every 0.2 seconds for 5 seconds, and only then asks the player. Either answer
    // starts a new period of 5 seconds. After a no, the unread files are moved aside and the loop
    // reads once more.
    if (base::steadyNow() < end) {
      const auto pause = base::delay(kReadRetryPauseSeconds);
      co_await base::within(life_, pause);
      continue;
    }
    const auto prompt = askToTryAgain();
    const bool triesAgain = co_await base::within(life_, prompt);
    if (!triesAgain) save_.MoveUnreadAside();
    end = base::steadyNow() + kReadRetryLimit;
  }
}

// Mends a damaged save, or starts over. `belongsToOther`: it was another player's, of whom this one is told nothing.
base::Task<> Synchronisation::recoverSave(bool belongsToOther, std::function<base::Task<bool>()> askToTryAgain) {
  for (;;) {
    const auto recovering = processor_.RecoverBlobIfCorruptAsync();
    BlobRecoveryResultType recovered = co_await base::within(life_, recovering);
    // No server will ever have it.
    if (recovered == BlobRecoveryResultType::Failed && packages_.Login().IsAccountLost())
      recovered = BlobRecoveryResultType::NothingLeft;
    if (recovered == BlobRecoveryResultType::NothingLeft) {
      if (!belongsToOther) SyncLog::Error("The save is damaged, and the server has none: the player starts over.");
      // This case also leaves the loop below, as only Failed goes on to the question.
      processor_.StartOver();
      if (!belongsToOther) SaveLost.raise();
    }
    const bool isMended = recovered == BlobRecoveryResultType::RecoveredFromLocalData ||
                          recovered == BlobRecoveryResultType::RecoveredFromRemoteData;
    if (isMended && !belongsToOther) SaveMended.raise();
    if (recovered != BlobRecoveryResultType::Failed) co_return;
    SyncLog::Error("The save cannot be used, and the server's copy is not available at the moment.");
    const auto prompt = askToTryAgain();
    const bool triesAgain = co_await base::within(life_, prompt);
    if (triesAgain) continue;
    // SaveLost is not raised here: the server may still have a copy that arrives later.
    processor_.StartOver();
    co_return;
  }
}

base::Task<> Synchronisation::matchPendingActions() {
  try {
    processor_.InitializeLastProcessedChecksum();
  } catch (const base::Error& error) {
    SyncLog::Warn("The save and the pending actions do not match: {0}", error.message());
    isConsistent_ = false;
  }
  // The rebuild stands after the handler because C++ allows no co_await inside one. If it fails
  // too, isConsistent_ stays false, which onLoggedIn passes on to the first pull.
  if (isConsistent_) co_return;
  const auto rebuilding = processor_.LoadLastSyncedBlobAndRebaseAsync();
  isConsistent_ = co_await base::within(life_, rebuilding);
  if (!isConsistent_) SyncLog::Warn("The save cannot be rebuilt from the last sync either; the next sync decides.");
}

base::Task<> Synchronisation::PerformStartupBlobCheckAsync(std::function<base::Task<>()> showCity,
                                                           std::function<base::Task<bool>()> askToTryAgain) {
  const PlayerBlob& blob = processor_.PrimaryPlayerBlob;
  const auto reading = readFiles(askToTryAgain);
  co_await base::within(life_, reading);
  save_.Blob.TryLoad();
  // Must come before the recovery, which needs the answer to decide whether the player hears of a
  // damaged or lost save.
  const bool belongsToOther = processor_.ReplaceUnlessOwnedBy(packages_.Login().Player());
  const auto recovering = recoverSave(belongsToOther, askToTryAgain);
  co_await base::within(life_, recovering);
  const auto matching = matchPendingActions();
  co_await base::within(life_, matching);
  // An existing save that was loaded but is not initialized gets no new player here. That waits
  // for the first pull, which may show that the server has no save either.
  if (!blob.Initialized && blob.LoadState.Value() != BlobLoadState::LoadedExisting) {
    const auto creation = createSave(Existing::Keep);
    co_await base::within(life_, creation);
    SaveCreated.raise();
  }
  const auto showing = showCity();
  co_await base::within(life_, showing);
  if (packages_.LoggedIn.Value()) {
    onLoggedIn();
  } else {
    loginSubscription_ = packages_.LoggedIn.Changed.on([this] {
      if (!packages_.LoggedIn.Value()) return;
      // Ends before the call, so that a later login does not run onLoggedIn again and add a second
      // periodic sync and a second chain of pulls.
      loginSubscription_.end();
      onLoggedIn();
    });
  }
}

// Periodic syncs continue whatever the first answer is.
base::Task<> Synchronisation::onLoggedIn() {
  scheduler_.Schedule({scheduler_.Elapsed() + kSyncPeriod, kSyncPeriod, [this] { syncAndCheckResult(); }});
  // Stays in place if the pull throws, so the steps below run in that case too.
  PullResult pulled{PullResultType::Exception};
  try {
    const LoadingStep step(report_, "TransactionProcessorPullAsync");
    const auto pull = processor_.PullAsync(!isConsistent_);
    pulled = co_await base::within(life_, pull);
  } catch (const base::Error& error) {
    SyncLog::Error(error, "The first pull has failed.");
  }
  schedulePull(&pulled);
  // Set after a failed pull as well: it opens SendNow and CatchUp once the first attempt is over.
  serverHasAnswered_ = true;
  if (pulled.ResultType == PullResultType::RemoteBlobRequiresClientUpgrade) NeedsUpgrade.raise();
  // Relies on the order of the enumerators: whatever is placed up to FastForward counts as a save
  // held by the server, except NoRemoteBlob.
  if (pulled.ResultType <= PullResultType::FastForward && pulled.ResultType != PullResultType::NoRemoteBlob)
    packages_.Login().AssignSaveToAccount();
  if (pulled.ResultType == PullResultType::NoRemoteBlob && !processor_.PrimaryPlayerBlob.Initialized) {
    const auto creation = createSave(Existing::Replace);
    co_await base::within(life_, creation);
  }
  syncAndCheckResult();
}

// The next round retries what fails here.
base::Task<> Synchronisation::syncAndCheckResult() {
  if (!packages_.LoggedIn.Value()) co_return;  // the server would refuse
  const auto synchronising = processor_.SynchronizeAsync();
  const SyncResult result = co_await base::within(life_, synchronising);
  checkForMissingBlobsDeadlock(result);
  checkForVersionAndLoss(result);
}

void Synchronisation::SendNow() {
  // With no transaction waiting there is nothing to send, and leaving the game is not held up.
  if (!serverHasAnswered_ || !packages_.LoggedIn.Value() || !processor_.Batcher.GetFirstTransaction()) return;
  const auto sync = syncAndCheckResult();
  packages_.ProcessAnswersUntil([sync] { return sync.ended(); });
}

void Synchronisation::CatchUp() {
  if (!serverHasAnswered_ || IsCatchingUp()) return;
  if (packages_.LoggedIn.Value()) {
    catchUpTask_ = pullAfterLesson();
    // `alive` is tested first, as the pull may end after this object is gone. If the session has
    // ended, the new call takes the branch below and waits for the next login.
    catchUpTask_.onEnd([alive = life_.ref(), this] {
      if (alive && !packages_.LoggedIn.Value()) CatchUp();  // the pull found that the session has ended
    });
    return;
  }
  // Shares its field with the wait for the first login. That one is over by now, because
  // serverHasAnswered_ is only set after it.
  loginSubscription_ = packages_.LoggedIn.Changed.on([this] {  // the session has expired in the background
    if (!packages_.LoggedIn.Value()) return;
    loginSubscription_.end();
    CatchUp();
  });
}

base::Task<PullResult> Synchronisation::pullAfterLesson() {
  const auto isLesson = [this] { return processor_.GetSuspendStateWithoutWaiting() == SuspendState::Suspended; };
  for (;;) {
    while (isLesson()) {
      const auto pause = base::delay(kLessonPauseSeconds);
      co_await base::within(life_, pause);
    }
    const auto pull = processor_.PullAsync();
    PullResult pulled = co_await base::within(life_, pull);
    // A lesson may begin while the pull is under way. The result is then dropped, and the loop
    // waits for the lesson's end and pulls again.
    if (!isLesson()) co_return pulled;  // otherwise one has begun just before
  }
}

void Synchronisation::checkForVersionAndLoss(const SyncResult& result) {
  for (const SyncIterationResult& round : result.Iterations) {
    // Either direction can reveal the newer save, and a round may have no pull. The first hit ends
    // the check, so one sync raises NeedsUpgrade once and does not raise ProgressLost as well.
    if (round.Push.ResultType == PushResultType::RemoteBlobRequiresClientUpgrade ||
        (round.Pull && round.Pull->ResultType == PullResultType::RemoteBlobRequiresClientUpgrade))
      return NeedsUpgrade.raise();
  }
  if (LossOf(result.GetTransactionResults(SyncOperationMask::All)).Severity == ProgressLossSeverity::Major)
    ProgressLost.raise();
}

void Synchronisation::schedulePull(const PullResult* last) {
  // A TTL of 300 gives a pull in 5 minutes; a missing, zero or negative one gives 20 minutes, so a
  // bad value cannot cause pulls without pause.
  const auto seconds = last && last->InitResult ? last->InitResult->TTL : std::nullopt;
  const base::TimeSpan period =
      seconds && *seconds > 0 ? base::TimeSpan{*seconds * base::TimeSpan::kSecond} : kPullPeriod;
  // Scheduled without a period, so it runs once: each scheduled pull has to arrange the next.
  scheduler_.Schedule({scheduler_.Elapsed() + period, [this] { scheduledPull(); }});
}

base::Task<> Synchronisation::scheduledPull() {
  if (!packages_.LoggedIn.Value()) {
    // The chain must go on while logged out, or no pull would follow after the next login.
    schedulePull(nullptr);
    co_return;
  }
  const auto pull = processor_.PullAsync();
  // Arranges the next pull on success and on failure, and only when this one has ended, so the
  // pulls of this chain do not overlap. The callback holds the task because it reads its result.
  pull.onEnd([alive = life_.ref(), this, pull] {
    if (alive) schedulePull(pull.succeeded() ? &pull.value() : nullptr);
  });
  co_await base::within(life_, pull);
}

// The server has no save and yet refuses the batch that would create one. Logs the save for later analysis.
void Synchronisation::checkForMissingBlobsDeadlock(const SyncResult& result) {
  for (const SyncIterationResult& round : result.Iterations) {
    if (!round.Pull || round.Pull->ResultType != PullResultType::NoRemoteBlob) continue;
    for (const auto& batch : round.Push.BatchResults) {
      // Both signs must occur in the same round. The first such batch ends the search, so one sync
      // logs one message, with the last synced save if there is one, else the current one.
      if (batch->ResultType != BatchResultType::UnknownVariantBlob) continue;
      const std::string synced = save_.LastSyncedBlob.CurrentSnapshot().Bytes.value_or(""),
                        head = processor_.PrimaryPlayerBlob.Serialize();
      if (!synced.empty()) return SyncLog::Error("MissingBlobDeadlock, LastSyncedBlob: {0}", synced);
      if (head.empty()) return SyncLog::Error("MissingBlobDeadlock, NoLocalBlob");
      return SyncLog::Error("MissingBlobDeadlock, HeadBlob: {0}", head);
    }
  }
}

}  // namespace game
