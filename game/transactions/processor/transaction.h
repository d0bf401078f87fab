// One action of the player. It runs at once on the device, waits in a batch, and runs again on the server by the same
// rules. It first checks, then passes the checkpoint, then changes the save: a refusal never leaves half a change.
#pragma once

#include <optional>

#include "base/tasks/task.h"
#include "base/text/date.h"
#include "game/transactions/processor/transaction_result.h"
#include "sdk/tasks/logging/log.h"

namespace game {

class OperationContext;

// May it be sent now? The worst answer counts for all.
enum class Pushability : int32_t { Ready, WantsRebase, RetryLater };

enum class ProgressLossSeverity : int32_t { None, DevCheat, Trivial, Major };

// What the player loses when the server refuses actions, and of which time.
struct ProgressLossInfo {
  ProgressLossSeverity Severity = ProgressLossSeverity::None;
  std::optional<base::OffsetDate> StartTime, EndTime;

  ProgressLossInfo() = default;
  explicit ProgressLossInfo(ProgressLossSeverity severity) : Severity(severity) {}
  ProgressLossInfo(ProgressLossSeverity severity, const base::OffsetDate& time)
      : Severity(severity), StartTime(time), EndTime(time) {}
  ProgressLossInfo(ProgressLossSeverity severity, std::optional<base::OffsetDate> start,
                   std::optional<base::OffsetDate> end);
  void Add(const ProgressLossInfo& other);
};

class Transaction {
 public:
  static constexpr bool emptyTextsTravel = true;  // the server must see what the device ran with

  int32_t ChecksumAtBeginning = 0, ChecksumAtEnd = 0;  // of the save, around its run on the device
  base::OptText ClientProcessLog;                      // what it did there

  virtual ~Transaction() = default;

  // Names the server's data that it needs; by default only the player's own save.
  virtual base::Task<> RequestData(OperationContext& operation);
  virtual base::Task<TransactionResultPtr> ProcessAsync(OperationContext& operation) = 0;
  virtual base::Task<> HandleServerResultAsync(OperationContext& operation, const TransactionResult& result);
  virtual Pushability GetPushability(const OperationContext& operation) const;
  // The server refuses what lies far ahead of its clock. The device's own was wrong then.
  virtual void ComeBackFromTheFuture() {}
  virtual bool IsUnrecoverableError(const TransactionResult& result) const;
  virtual ProgressLossInfo GetProgressLossInfo(const TransactionResult& result) const = 0;
  virtual sdk::LogLevel GetLogLevelForResult(const TransactionResult& result) const;
  virtual std::string ToString() const;
  // Does it need nothing of what was there before?
  virtual bool BeginsNewSave() const { return false; }

  // On the device: throws when the save has changed since the run began.
  void VerifyAboveModifyBelowCheckpoint(OperationContext& operation) const;
};
using TransactionPtr = std::shared_ptr<Transaction>;

// Happens at a moment that the device names. The moments of one device never go back, and none lies in the future: the
// server refuses such work. The device moves the moment instead, since its clock may have been turned.
class TimeBasedTransaction : public Transaction {
 public:
  base::OffsetDate Timestamp;
  int64_t DeviceId = 0;  // of the device that ran it

  TimeBasedTransaction() = default;
  explicit TimeBasedTransaction(const base::OffsetDate& timestamp) : Timestamp(timestamp) {}
  base::Task<TransactionResultPtr> ProcessAsync(OperationContext& operation) final;
  Pushability GetPushability(const OperationContext& operation) const override;
  void ComeBackFromTheFuture() override;

 protected:
  virtual base::Task<TransactionResultPtr> ProcessWithTimestampAsync(OperationContext& operation) = 0;
};

// What is lost by the refusals among these results.
template <class Results>
ProgressLossInfo lossOf(const Results& results) {
  ProgressLossInfo total;
  for (const auto& [transaction, result] : results) {
    if (!result->IsSuccess() && transaction->IsUnrecoverableError(*result))
      total.Add(transaction->GetProgressLossInfo(*result));
  }
  return total;
}

}  // namespace game

CITY_FIELDS(Transaction);
CITY_FIELDS_BELOW(TimeBasedTransaction, Transaction, 406);
