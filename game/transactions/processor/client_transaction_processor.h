// The device's side of all player actions. An action runs at once on the save and joins a batch if it succeeds; both
// are written to disk before `CommitAsync` ends. Later the batches go to the game server. If the server's copy of the
// save has changed meanwhile, the device takes that copy and runs the pending actions again on top.
//
//   auto committing = processor.CommitAsync(std::make_shared<PaintBuilding>(...));
//   const TransactionResultPtr result = co_await committing;
//
// Actions never wait for the server, and what the player has seen is on the disk whenever the game ends
// (operation_queue.h). Never await one of these calls inside an action, or in the work passed to a hard sync or a
// change of label: it would deadlock.
//
// This class decides what happens in which order: see commit.cpp, push.cpp, pull.cpp and synchronize.cpp. Other classes
// do the steps: `ActionRunner` runs actions, `Rebaser` runs pending ones again, and `BatchSender` sends them.
#pragma once

#include "game/transactions/processor/action_runner.h"
#include "game/transactions/processor/operation_queue.h"
#include "game/transactions/processor/rebaser.h"
#include "game/transactions/processor/sync_results.h"
#include "game/transactions/processor/synced_state.h"
#include "game/transactions/processor/transaction_batcher.h"

namespace game {

// Problems with the save that the player should know; the texts are "SaveTroubleDisk" and so on.
enum class SaveTrouble : int32_t {
  Disk,         // full: changes cannot be stored now; this is retried, and the server may still get them
  Unwritable,   // the same, but the device does not allow writing
  ServerBehind  // the server has lost the city, which now exists only on this device
};

class ClientTransactionProcessor {
 public:
  ClientTransactionProcessor(const TransactionContext& context, IEndpointCaller& endpointCaller,
                             PlayerBlob& primaryPlayerBlob, PlayerSave& save, base::OptText initLabel);

  using Work = std::function<base::Task<>()>;

  // Call it first, until it returns true: otherwise the next action would replace those that wait in the files. False
  // if the device could not read them. Throws NewerSave if actions of a newer game wait there.
  bool ReadFiles();

  // ---- the player's actions ----
  //
  // Call once after the save was loaded, repaired or created. Throws if the save and the batches do not match; later
  // actions work all the same.
  void InitializeLastProcessedChecksum();
  base::Task<TransactionResultPtr> CommitAsync(TransactionPtr transaction);

  // ---- the server ----
  base::Task<PushResult> PushAsync();
  // `beforePull` runs with exclusive access to the save and its batches. Not allowed while suspended.
  base::Task<PullResult> PullAsync(bool forceTakeRemoteBlob = false, std::function<void()> beforePull = nullptr);
  base::Task<SyncResult> SynchronizeAsync();
  // Sends everything pending, runs the work (logging in to another account), then takes the server's save. If that
  // fails, the current save stays with its player, who has to log in again, now or at the next start.
  //
  // No action runs from the call until the work has ended, nor later if there is another player. So hide the city
  // before, and ask the player nothing meanwhile.
  base::Task<HardSyncResult> HardSynchronizeAsync(Work taskFunction);
  base::Task<bool> LoadLastSyncedBlobAndRebaseAsync();
  base::Task<BlobRecoveryResultType> RecoverBlobIfCorruptAsync();
  void StartOver();  // for a save that cannot be recovered; its files are set aside
  // Call at the start, before the recovery, with the player who is or will be logged in. True if the save is another
  // player's: it is then not used, and the recovery fetches this player's from the server.
  bool ReplaceUnlessOwnedBy(sdk::Pid player);
  base::Task<> SwitchServerLabelAsync(base::OptText serverLabel, Work additionalWork = nullptr);
  base::Task<base::OrderedSet<std::string>> GetActiveVariantHashesAsync();

  // ---- while suspended, nothing new is saved or sent, and it can be undone; earlier actions are still sent ----
  base::Task<SuspendState> SuspendAsync();
  base::Task<ResumeResultType> ResumeAsync(ResumeType type);
  base::Task<SuspendState> GetSuspendStateAsync();
  SuspendState GetSuspendStateWithoutWaiting() const {
    return isSuspended() ? SuspendState::Suspended : SuspendState::NotSuspended;
  }

  PlayerBlob& PrimaryPlayerBlob;
  TransactionBatcher Batcher;
  Observable<base::OptText> Variants;  // the player's experiment variants, as assigned by the server
  // True while another copy of the save is taken and later actions run again: their events are not new.
  bool IsRerunningActions() const { return rebaser_.Rerunning.held(); }
  const std::string& VariantHash() const { return variantHash_; }
  const base::OptText& BatchLabel() const { return batchLabel_; }
  std::optional<int32_t> LastSyncedChecksum() const { return synced_.Checksum; }
  std::optional<sdk::Cas> LastSyncedCas() const { return synced_.Cas; }

  base::Event<std::exception_ptr> SaveFailed;  // the change stays in memory
  Observable<bool> Unsaved{false};             // an accepted action is not on the disk yet
  SaveTrouble WhyUnsaved() const { return whyUnsaved_; }
  base::Event<SaveTrouble> TroubleReported;  // repeated while the problem lasts
  // Retries failed writes; called every few seconds, when the game pauses and at its end.
  void RetryFailedWrites();
  // The server lacks something it once had, so this device has the best copy. It must return that before anything else
  // is sent or taken.
  bool ServerIsBehind() const { return synced_.ServerIsBehind; }
  std::function<bool()> MayGiveBack = [] { return true; };  // whether the save belongs to the logged-in player
  // The `GDPRFlag` in the logged-in player's save on the server; 0 if there is no save or it cannot be read. For the
  // work of `HardSynchronizeAsync`, before it gives up the current save.
  base::Task<int32_t> ReadGdprFlagAtServer();
  SaveOwner Owner;
  base::Event<> CityReturned;  // the server had a city, which has replaced the new one begun without it
  IRecentResults* RecentResults = nullptr;
  bool LogBlobContents = false, LogFailedResponses = false;

 private:
  void load();
  // Ends an operation: stores its result and writes the files.
  template <class T>
  base::Task<T> thenSave(Operation& operation, base::Task<T> running);

  // The functions below need access to the save.
  base::Task<TransactionResultPtr> commitAndSave(Operation& operation, TransactionPtr transaction,
                                                 int32_t ownerGeneration);
  base::Task<TransactionResultPtr> commit(Operation& operation, TransactionPtr transaction, int32_t ownerGeneration);
  void writeFiles(OperationLog& log, bool isRoutine = false);

  base::Task<PushResult> push(Operation& operation);
  base::Task<PushResult> pushBatches(Operation& operation);
  base::Task<bool> giveBack(Operation& operation);

  enum class TakeServerSave : uint8_t { IfDifferent, Always };
  base::Task<PullResult> pull(Operation& operation, TakeServerSave take);
  base::Task<PullResult> handleInitAnswer(Operation& operation, InitEndpointResponse response, TakeServerSave take);
  void useLabel(const base::OptText& version, OperationLog& log);
  base::Task<PullResult> takeServerSave(Operation& operation, std::shared_ptr<InitResult> answer,
                                        const PlayerBlob& remote, std::vector<TransactionBatchPtr> settled);
  base::Task<InitEndpointResponse> callInit();
  bool hasSameSave(const InitResult& answer, const PlayerBlob& remote, OperationLog& log) const;
  bool hasUsableSave() const;
  bool isServerBehind(const InitResult& answer) const;
  bool isAnotherCity(const InitResult& answer, const PlayerBlob& remote) const;
  bool holdsOnlyBegunCity(const PlayerBlob& remote) const;

  base::Task<SyncResult> synchronize(Operation& operation);
  base::Task<HardSyncResult> hardSynchronize(Operation& operation, Work taskFunction,
                                             std::shared_ptr<base::Hold> actionLock);
  ResumeResultType resume(OperationContext& operation, ResumeType type);
  void forgetServer();  // for a save that has nothing in common with the server's
  base::OrderedSet<std::string> activeVariantHashes() const;

  const TransactionContext& context_;
  IEndpointCaller& endpoints_;
  PlayerSave& save_;
  SyncedState synced_;
  base::OptText initLabel_, batchLabel_;
  std::string variantHash_ = "0";
  bool isSuspended() const { return batchesBeforeSuspension_.has_value(); }
  std::optional<size_t> batchesBeforeSuspension_;  // their number while suspended; these are still sent
  SaveTrouble whyUnsaved_ = SaveTrouble::Disk;
  OperationQueue operations_;
  ActionRunner runner_;
  Rebaser rebaser_;
  base::Life life_;  // ends the operations first
};

template <class T>
base::Task<T> ClientTransactionProcessor::thenSave(Operation& operation, base::Task<T> running) {
  T result = co_await running;
  if constexpr (std::is_same_v<T, PushResult> || std::is_same_v<T, PullResult> || std::is_same_v<T, SyncResult>) {
    if (RecentResults) RecentResults->AddResult(result.ToString());
  }
  writeFiles(operation.OperationLog());
  co_return result;
}

}  // namespace game

template <>
struct base::Names<game::SaveTrouble> {
  using enum game::SaveTrouble;
  static constexpr EnumName list[] = {{"Disk", Disk}, {"Unwritable", Unwritable}, {"ServerBehind", ServerBehind}};
};
