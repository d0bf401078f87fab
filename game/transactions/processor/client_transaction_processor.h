// The device's side of all that the player does. An action runs here at once on the save, joins a batch when it
// succeeds, and both are written before `CommitAsync` ends. Later the batches go to the game server; where its copy of
// the save has moved on, the device takes that copy and runs what is still pending again on top.
//
//   auto committing = processor.CommitAsync(std::make_shared<PaintBuilding>(...));
//   const TransactionResultPtr result = co_await committing;
//
// Whoever works on the save has it for himself, and lets go of it while he waits for an answer from outside: an action
// never waits for the server, so what the player has seen is in the files, whenever the game ends. Of the operations
// that talk to the server one runs at a time. Never await one of these calls from inside an action, or from the work
// given to a hard sync or a change of label: it would wait for itself.
//
// commit.cpp, push.cpp, pull.cpp and synchronize.cpp hold its parts.
#pragma once

#include "base/tasks/end_of.h"
#include "base/tasks/life.h"
#include "base/tasks/lock.h"
#include "game/transactions/processor/operation_context.h"
#include "game/transactions/processor/player_save.h"
#include "game/transactions/processor/sync_results.h"
#include "game/transactions/processor/transaction_batcher.h"

namespace game {

// What the player should know of his save; the words are the texts "SaveTroubleDisk" and so on.
enum class SaveTrouble : int32_t {
  Disk,         // it is full: what he does cannot be kept; that is tried again, and the server may still get it
  Unwritable,   // the same, as the device lets nothing be written
  ServerBehind  // the server has lost his city: it lives on this device only
};

class ClientTransactionProcessor {
 public:
  ClientTransactionProcessor(const TransactionContext& context, IEndpointCaller& endpointCaller,
                             PlayerBlob& primaryPlayerBlob, PlayerSave& save, base::OptText initLabel);

  using Work = std::function<base::Task<>()>;

  // Whether the device could read what it keeps; if not, that is tried again. Until then nothing is written.
  bool ReadFiles();

  // ---- the player's actions ----
  // Once, after the save was loaded, repaired or created. Throws when save and batches do not fit; the next action
  // works all the same.
  void InitializeLastProcessedChecksum();
  base::Task<TransactionResultPtr> CommitAsync(TransactionPtr transaction);

  // ---- the server ----
  base::Task<PushResult> PushAsync();
  // What is to be done `first` has the save and its batches for itself; never while actions are on trial.
  base::Task<PullResult> PullAsync(bool forceTakeRemoteBlob = false, std::function<void()> first = nullptr);
  base::Task<SyncResult> SynchronizeAsync();
  // Sends all there is, does the work (another account signs in), then takes the server's save. Where that does not
  // come, the present one stays with its player: he has to log in again, now or at the next start.
  base::Task<HardSyncResult> HardSynchronizeAsync(Work taskFunction);
  base::Task<bool> LoadLastSyncedBlobAndRebaseAsync();
  base::Task<BlobRecoveryResultType> RecoverBlobIfCorruptAsync();
  void BeginAnew();  // where nothing can be had of a save; what its files hold is set aside
  base::Task<> SwitchServerLabelAsync(base::OptText serverLabel, Work additionalWork = nullptr);
  base::Task<base::OrderedSet<std::string>> GetActiveVariantHashesAsync();

  // ---- actions on trial: meanwhile nothing is saved or sent ----
  base::Task<SuspendState> SuspendAsync();
  base::Task<ResumeResultType> ResumeAsync(ResumeType type);
  base::Task<SuspendState> GetSuspendStateAsync();
  SuspendState GetSuspendStateWithoutWaiting() const {
    return suspended_ ? SuspendState::Suspended : SuspendState::NotSuspended;
  }

  PlayerBlob& PrimaryPlayerBlob;
  TransactionBatcher Batcher;
  Observable<base::OptText> Variants;  // the player's experiments, as the server chose them
  // Another copy of the save is taken, and what the player did since runs again: none of it is news.
  bool IsRepeating() const { return repeating_.held(); }
  const std::string& VariantHash() const { return variantHash_; }
  const base::OptText& BatchLabel() const { return batchLabel_; }
  std::optional<int32_t> LastSyncedChecksum() const { return lastSyncedChecksum_; }
  std::optional<sdk::Cas> LastSyncedCas() const { return lastSyncedCas_; }

  base::Event<std::exception_ptr> SaveFailed;  // the change stays in memory
  Observable<bool> Unsaved{false};             // something that was accepted is not on the disk
  SaveTrouble WhyUnsaved() const { return whyUnsaved_; }
  base::Event<SaveTrouble> InTrouble;  // again and again for as long as it lasts
  // Writes what could not be written before; every few seconds, at a pause and at the end.
  void SaveWhatIsLeft();
  // The server lacks what it once had: this device holds the best there is. Before anything else is sent or taken it
  // gives that back.
  bool ServerIsBehind() const { return serverIsBehind_; }
  std::function<bool()> MayGiveBack = [] { return true; };  // the save is that of who is logged in
  // Whether the services have marked the account that is logged in now, as its save there says; 0: no, or nobody can
  // tell. For the work of `HardSynchronizeAsync`, before it gives up the present save.
  base::Task<int32_t> ReadMarkAtServer();
  base::Event<> PlayerChanged;  // another player has logged in, and now the save is his
  base::Event<> CityReturned;   // the server had one, and it has taken the place of the one that was begun without it
  IRecentResults* RecentResults = nullptr;
  bool LogBlobContents = false, LogFailedResponses = false;

 private:
  void load();
  struct Push;
  struct Operation : OperationContext {
    using OperationContext::OperationContext;
    base::Hold Turn;  // to work on the save
  };
  template <class T>
  using Body = std::function<base::Task<T>(Operation&)>;
  enum class With { Save, Server };  // what an operation needs for itself: the save alone, or also the server

  // Every operation: its turn, its log, its end.
  template <class T>
  base::Task<T> operate(With needs, std::string title, Body<T> body);

  // Waits for what comes from outside, and lets actions run meanwhile. Behind it there may be more of them.
  template <class T>
  base::Task<T> outside(Operation& operation, base::Task<T> answer);

  // Ends an operation with its result remembered and the files written.
  template <class T>
  base::Task<T> saved(Operation& operation, base::Task<T> running);

  // The rest is for whoever has the turn.
  base::Task<TransactionResultPtr> commitAndSave(Operation& operation, TransactionPtr transaction, int32_t player);
  base::Task<TransactionResultPtr> commit(Operation& operation, TransactionPtr transaction, int32_t player);
  // Reads all that the actions need. Throws before any of them has changed something.
  base::Task<> prepare(Operation& operation, std::vector<TransactionPtr> transactions);
  base::Task<> preparePending(Operation& operation, std::vector<TransactionPtr> others = {});  // and these
  base::Task<std::vector<TransactionResultPtr>> runLocally(OperationContext& operation,
                                                           std::vector<TransactionPtr> transactions);
  base::Task<TransactionResultPtr> runOne(OperationContext& operation, TransactionPtr transaction, int32_t& checksum);
  bool takeBack(int32_t checksum);
  void stageAndCommit(OperationLog& log);
  void checkConsecutiveChecksums(OperationContext& operation) const;

  base::Task<PushResult> push(Operation& operation);
  base::Task<bool> giveBack(Operation& operation);
  base::Task<bool> pushBatch(Operation& operation, Push& state, TransactionBatchPtr batch);
  base::Task<> settle(OperationContext& operation, Push& state, TransactionBatch& batch, BatchResult& answer);
  Pushability aggregatedPushability(const OperationContext& operation) const;

  void noteTaken(const TransactionBatch& batch, std::vector<TransactionPtr> transactions);
  void keepOpen();
  void forgetSyncedSum();
  void forgetServer();
  void handOver();

  base::Task<PullResult> pull(Operation& operation, bool forceTakeRemoteBlob);
  void useLabel(const base::OptText& version, OperationLog& log);
  base::Task<PullResult> take(Operation& operation, std::shared_ptr<InitResult> answer, const PlayerBlob& remote,
                              std::vector<TransactionBatchPtr> settled);
  base::Task<InitEndpointResponse> callInit();
  bool isBehind(const InitResult& answer) const;
  bool isAnotherCity(const InitResult& answer, const PlayerBlob& remote) const;
  bool holdsOnlyBegunCity(const PlayerBlob& remote) const;
  std::vector<TransactionPtr> takenTransactions() const;
  void rememberSynced(int32_t checksum, std::optional<sdk::Cas> cas, std::string blob);
  base::Task<RebaseResult> rebase(OperationContext& operation, bool dropRefused);
  base::Task<bool> rebaseOnLastSynced(Operation& operation, std::string* common = nullptr);

  base::Task<SyncResult> synchronize(Operation& operation);
  base::Task<HardSyncResult> hardSynchronize(Operation& operation, Work taskFunction);
  ResumeResultType resume(OperationContext& operation, ResumeType type);
  base::OrderedSet<std::string> activeVariantHashes() const;

  const TransactionContext& context_;
  IEndpointCaller& endpoints_;
  PlayerSave& save_;
  base::OptText initLabel_, batchLabel_;
  std::string variantHash_ = "0";
  std::optional<int32_t> lastSyncedChecksum_;
  std::optional<sdk::Cas> lastSyncedCas_;
  int32_t lastProcessedChecksum_ = 0;
  bool suspended_ = false, serverIsBehind_ = false;
  SaveTrouble whyUnsaved_ = SaveTrouble::Disk;
  base::HoldCounter repeating_;
  // Whose save this is, when somebody else has logged in and his has not come. It goes on as it is, files and all, for
  // the player to come back to: nothing of it is sent in the other's name, and his no longer takes its place.
  std::optional<sdk::Pid> left_;
  bool isLeft() const { return left_ && *left_ != context_.PrimaryPid(); }
  std::optional<sdk::Pid> knownAsNew_;  // the server has said that he has no save
  int32_t players_ = 0;                 // who have had their saves here one after the other
  TransactionBatchList taken_;          // by the server, since both sides last agreed
  base::AsyncLock server_, turns_;      // taken in this order
  base::Life life_;
};

template <class T>
base::Task<T> ClientTransactionProcessor::operate(With needs, std::string title, Body<T> body) {
  // Locals go in reverse order: first the log is written, then the next operation may begin.
  OperationLog log;
  base::Hold server;
  if (needs == With::Server) {
    const auto taking = server_.take();
    server = co_await base::within(life_, taking);
  }
  Operation operation(log, context_, PrimaryPlayerBlob);
  const auto turn = turns_.take();
  operation.Turn = co_await base::within(life_, turn);
  const base::Hold written([&log] { log.MakeLogCall(sdk::Log<ClientTransactionProcessor>::Instance()); });
  if (!title.empty()) log.AppendLine(sdk::LogLevel::Info, title);
  const auto running = body(operation);
  if constexpr (std::is_void_v<T>) {
    co_await running;
  } else {
    T result = co_await running;
    co_return result;
  }
}

template <class T>
base::Task<T> ClientTransactionProcessor::outside(Operation& operation, base::Task<T> answer) {
  if (!answer.ended() && !isLeft()) {  // nobody plays on in a save that is about to go
    operation.Turn = {};
    const auto waiting = base::endOf(answer);
    co_await base::within(life_, waiting);
    const auto turn = turns_.take();
    operation.Turn = co_await base::within(life_, turn);
  }
  if constexpr (std::is_void_v<T>) {
    co_await base::within(life_, answer);
  } else {
    T result = co_await base::within(life_, answer);
    co_return result;
  }
}

template <class T>
base::Task<T> ClientTransactionProcessor::saved(Operation& operation, base::Task<T> running) {
  T result = co_await running;
  if constexpr (std::is_same_v<T, PushResult> || std::is_same_v<T, PullResult> || std::is_same_v<T, SyncResult>) {
    if (RecentResults) RecentResults->AddResult(result.ToString());
  }
  stageAndCommit(operation.OperationLog());
  co_return result;
}

}  // namespace game

template <>
struct base::Names<game::SaveTrouble> {
  using enum game::SaveTrouble;
  static constexpr EnumName list[] = {{"Disk", Disk}, {"Unwritable", Unwritable}, {"ServerBehind", ServerBehind}};
};
