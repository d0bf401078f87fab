/*
 * Provides the default behaviour of actions and the checks that surround every timed one.
 * ProcessAsync settles device id and time against the save's record, lets
 * ProcessWithTimestampAsync do the work, and moves the record on after a success. Device and
 * server share this path, but only the device corrects a time and only the server refuses one that
 * lies too far ahead. Refusals over time are returned as results, whereas a save changed too early
 * is thrown at the checkpoint.
 */
#include "game/transactions/processor/transaction.h"

#include "base/error/demangled.h"
#include "base/tasks/clock.h"
#include "base/text/format.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/processor/future_times.h"
#include "game/transactions/processor/operation_context.h"

namespace game {

using enum TransactionResultType;

ProgressLossInfo::ProgressLossInfo(ProgressLossSeverity severity, std::optional<base::OffsetDate> start,
                                   std::optional<base::OffsetDate> end)
    : Severity(severity), StartTime(start), EndTime(end) {
  // Equal times are a valid span of one moment. If either is missing, there is nothing to compare.
  if (start && end && *start > *end) throw base::BadArgument("startTime must not come after endTime.");
}

// Widens the span to cover both losses and keeps the higher severity. 10:00 to 11:00 joined with
// 9:30 to 10:15 gives 9:30 to 11:00. A missing time means unknown, so it gives way to a known one.
void ProgressLossInfo::Add(const ProgressLossInfo& other) {
  Severity = std::max(Severity, other.Severity);
  if (other.StartTime && (!StartTime || *other.StartTime < *StartTime)) StartTime = other.StartTime;
  if (other.EndTime && (!EndTime || *other.EndTime > *EndTime)) EndTime = other.EndTime;
}

base::Task<> Transaction::RequestData(OperationContext& operation) {
  operation.BlobContext().RequestPrimaryPlayerBlob();
  return base::finished();
}

base::Task<> Transaction::HandleServerResultAsync(OperationContext&, const TransactionResult&) {
  return base::finished();
}

Pushability Transaction::GetPushability(const OperationContext&) const { return Pushability::Ready; }

bool Transaction::IsUnrecoverableError(const TransactionResult& result) const {
  switch (result.ResultType) {
    case Success:
    case Timeout:
    case Exception:
    case MissingPrimaryBlob:
    case ProtoDBNotLoaded:
    case NotProcessed:
    case TransactionWasNull:
    case InvalidTimestampDeviceIdIsZero:
    case ServiceNotResponding:
    case InternalServerError:
      return false;
    // A result type not listed above counts as final, so LossOf adds its loss to the total.
    default:
      return true;
  }
}

sdk::LogLevel Transaction::GetLogLevelForResult(const TransactionResult& result) const {
  return result.ResultType == Success || result.ResultType == NameContainsProfanity ? sdk::LogLevel::Info
                                                                                    : sdk::LogLevel::Error;
}

std::string Transaction::ToString() const { return "TransactionSystem." + base::shortName(typeid(*this)); }

// Call this after the last check and before the first change. A checksum other than
// ChecksumAtBeginning shows that something was changed too early.
void Transaction::VerifyAboveModifyBelowCheckpoint(OperationContext& operation) const {
  if (operation.TransactionContext().IsServer()) return;
  const PlayerBlob& blob = operation.BlobContext().GetPrimaryPlayerBlobOrThrow();
  switch (blob.LoadState.Value()) {
    case BlobLoadState::NotLoaded:
    case BlobLoadState::CreatedNew:
      return;
    case BlobLoadState::LoadedExisting:
      if (blob.ComputeChecksum() != ChecksumAtBeginning)
        throw TransactionResultException(VerifyAboveModifyBelowCheckpointViolation);
      return;
    // A corrupted save ends here too, so no action gets past its checkpoint on one.
    default:
      throw base::BadOperation("Need case block for BlobLoadState." + base::nameOf(blob.LoadState.Value()));
  }
}

base::Task<TransactionResultPtr> TimeBasedTransaction::ProcessAsync(OperationContext& operation) {
  const TransactionContext& context = operation.TransactionContext();
  PlayerBlob& blob = operation.BlobContext().GetPrimaryPlayerBlobOrThrow();
  // Each bit set here switches one check off, and without permission to cheat none is. If skipped
  // were 6, a mode of value 4 would be off and one of value 1 still on.
  const int32_t skipped = context.AllowCheats() ? static_cast<int32_t>(blob.TimestampCheckingMode.Value()) : 0;
  const auto checks = [&](TimestampCheckingMode mode) { return !(skipped & static_cast<int32_t>(mode)); };
  const auto refused = [](TransactionResultType type, const char* form, const base::OffsetDate& a,
                          const base::OffsetDate& b) {
    return std::make_shared<TransactionResult>(type, base::format(form, a, b));
  };

  // Replaces any id from an earlier run, so that the time is compared with the record of the
  // present device.
  DeviceId = context.DeviceId();
  // Without an id there is no record to compare with, so the device runs the action unchecked and
  // records nothing. GetPushability then holds it back: RetryLater until the device has an id,
  // WantsRebase afterwards.
  if (DeviceId == 0) {
    if (context.IsServer()) co_return std::make_shared<TransactionResult>(InvalidTimestampDeviceIdIsZero);
    const auto running = ProcessWithTimestampAsync(operation);
    const TransactionResultPtr result = co_await running;
    co_return result;
  }

  const base::OffsetDate earliest = EarliestPossible();
  const base::OffsetDate* last = blob.MostRecentTransactionMap.TryGetValue(DeviceId);
  // Copied, because the action may change the map into which the pointer leads.
  const base::OffsetDate mostRecent = last ? *last : base::OffsetDate();
  const base::OffsetDate latest = LatestPossible();
  // The device's clock may have been set back since, or be wrong now. Correct the time here, before the action is sent.
  const bool isOnDevice = !context.IsServer();
  const bool mustBeInOrder = checks(TimestampCheckingMode::DisableNotAfterMostRecentTimestampCheck);
  if (isOnDevice && mustBeInOrder) KeepTimesInOrder(*this, blob, DeviceId);
  if (checks(TimestampCheckingMode::DisableEarliestPossibleTimeCheck) && Timestamp < earliest) {
    co_return refused(InvalidTimestampBeforeEarliestPossibleTime, "{0:o} < {1:o}", Timestamp, earliest);
  }
  if (mustBeInOrder && Timestamp < mostRecent) {
    co_return refused(InvalidTimestampNotAfterMostRecentTimestamp, "{0:o} < {1:o}", Timestamp, mostRecent);
  }
  if (!isOnDevice && checks(TimestampCheckingMode::DisableAfterGraceWindowCheck) && Timestamp > latest) {
    co_return refused(InvalidTimestampAfterGraceWindow, "{0:o} > {1:o}", Timestamp, latest);
  }

  const auto running = ProcessWithTimestampAsync(operation);
  const TransactionResultPtr result = co_await running;
  // Only a success moves the record, so a refused action cannot block later ones. After 12:00,
  // another action at 12:00 passes but leaves the record as it is.
  if (result->IsSuccess() && checks(TimestampCheckingMode::DisableUpdateMRT) && Timestamp > mostRecent) {
    blob.MostRecentTransactionMap.Set(DeviceId, Timestamp);
    blob.IsDirty = true;
  }
  co_return result;
}

Pushability TimeBasedTransaction::GetPushability(const OperationContext& operation) const {
  const int64_t deviceId = operation.TransactionContext().DeviceId();
  // An action that ran under another id has to run again, which gives it the present one.
  if (DeviceId != 0 && DeviceId == deviceId)
    return Timestamp > LatestPossible() ? Pushability::WantsRebase : Pushability::Ready;
  return deviceId != 0 ? Pushability::WantsRebase : Pushability::RetryLater;
}

void TimeBasedTransaction::CorrectFutureTime() {
  // A time slightly ahead but within the limit stays. The old offset is kept, so only the moment
  // moves.
  if (Timestamp > LatestPossible()) Timestamp = base::offsetNow().withOffset(Timestamp.offset);
}

}  // namespace game

CITY_TABLE(Transaction, field<&T::ChecksumAtBeginning>("ChecksumAtBeginning").wire(2),
           field<&T::ChecksumAtEnd>("ChecksumAtEnd").wire(3), field<&T::ClientProcessLog>("ClientProcessLog").wire(4),
           field<&T::Found>("Found").wire(5));
// The number 3 also occurs in the table above, so these numbers are unique only within one table.
CITY_TABLE(TimeBasedTransaction, field<&T::Timestamp>("Timestamp").wire(1), field<&T::DeviceId>("DeviceId").wire(3));
