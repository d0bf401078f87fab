// The results of the operations between device and game server.
#pragma once

#include "game/transactions/processor/endpoints.h"

namespace game {

using TransactionResults = base::OrderedMap<TransactionPtr, TransactionResultPtr>;

enum class PushResultType : int32_t {
  NoLocalChanges,
  FailedToPushSomeChanges,
  PushedAllChanges,
  Exception,
  RemoteBlobRequiresClientUpgrade,
  ChecksumMismatch,
  HandledCASMismatch,
  Suspended,
  TransactionWantsToRetryLater
};

struct PushResult {
  PushResultType ResultType = PushResultType::NoLocalChanges;
  std::vector<std::shared_ptr<BatchResult>> BatchResults;  // every answer, in order
  game::TransactionResults TransactionResults;             // the server's results for all actions sent
  base::OptText Message;
  std::string ToString() const;
};

enum class PullResultType : int32_t {
  NoRemoteBlob,
  AlreadyInSync,  // the device's own save is kept
  Rebased,        // the server's save was taken, and pending work succeeded on it
  FastForward,    // the server's save was taken as it is
  Exception,
  RemoteBlobRequiresClientUpgrade,
  Suspended
};

struct RebaseResult {
  int32_t NumSuccessfulTransactions = 0, NumFailedTransactions = 0;
  game::TransactionResults TransactionResults;
};

struct PullResult {
  PullResultType ResultType = PullResultType::NoRemoteBlob;
  std::shared_ptr<game::InitResult> InitResult;
  std::optional<game::RebaseResult> RebaseResult;
  base::OptText Message;
  std::string ToString() const;
};

struct SyncIterationResult {
  PushResult Push;
  std::optional<PullResult> Pull;
};

enum class SyncOperationMask : int32_t { None = 0, Push = 1, Pull = 2, Rebase = 4, All = -1 };

struct SyncResult {
  std::vector<SyncIterationResult> Iterations;

  // The latest result of an action; null if no iteration has one. Throws if the mask selects nothing.
  TransactionResultPtr GetTransactionResult(const TransactionPtr& transaction, SyncOperationMask mask) const;
  TransactionResults GetTransactionResults(SyncOperationMask mask) const;
  const PushResult& GetLastPush() const { return Iterations.back().Push; }
  std::string ToString() const;
};

enum class HardSyncResultType : int32_t { NoRemoteBlob, Success, PushFailed, PullFailed };
struct HardSyncResult {
  HardSyncResultType ResultType = HardSyncResultType::NoRemoteBlob;
  base::OptText Message;
  std::string ToString() const;
};

enum class SuspendState : int32_t { NotSuspended, Suspended, AlreadySuspended };
enum class ResumeType : int32_t { SaveChanges, RevertChanges };
enum class ResumeResultType : int32_t { NotSuspended, Saved, Reverted };
enum class BlobRecoveryResultType : int32_t {
  NotCorrupt,
  RecoveredFromLocalData,
  RecoveredFromRemoteData,
  Failed,      // the server could not be asked, so it may have a save
  NothingLeft  // neither the device nor the server has one
};

}  // namespace game

template <>
struct base::Names<game::PushResultType> {
  using enum game::PushResultType;
  static constexpr EnumName list[] = {{"NoLocalChanges", NoLocalChanges},
                                      {"FailedToPushSomeChanges", FailedToPushSomeChanges},
                                      {"PushedAllChanges", PushedAllChanges},
                                      {"Exception", Exception},
                                      {"RemoteBlobRequiresClientUpgrade", RemoteBlobRequiresClientUpgrade},
                                      {"ChecksumMismatch", ChecksumMismatch},
                                      {"HandledCASMismatch", HandledCASMismatch},
                                      {"Suspended", Suspended},
                                      {"TransactionWantsToRetryLater", TransactionWantsToRetryLater}};
};
template <>
struct base::Names<game::PullResultType> {
  using enum game::PullResultType;
  static constexpr EnumName list[] = {
      {"NoRemoteBlob", NoRemoteBlob}, {"AlreadyInSync", AlreadyInSync},
      {"Rebased", Rebased},           {"FastForward", FastForward},
      {"Exception", Exception},       {"RemoteBlobRequiresClientUpgrade", RemoteBlobRequiresClientUpgrade},
      {"Suspended", Suspended}};
};
template <>
struct base::Names<game::HardSyncResultType> {
  using enum game::HardSyncResultType;
  static constexpr EnumName list[] = {
      {"NoRemoteBlob", NoRemoteBlob}, {"Success", Success}, {"PushFailed", PushFailed}, {"PullFailed", PullFailed}};
};
template <>
struct base::Names<game::Pushability> {
  using enum game::Pushability;
  static constexpr EnumName list[] = {{"Ready", Ready}, {"WantsRebase", WantsRebase}, {"RetryLater", RetryLater}};
};
