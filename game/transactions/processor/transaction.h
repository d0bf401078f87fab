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

// Whether it can be sent now. For several actions, the highest value counts.
enum class Pushability : int32_t { Ready, WantsRebase, RetryLater };

enum class ProgressLossSeverity : int32_t { None, DevCheat, Trivial, Major };

// What the player loses when the server refuses actions, and from which time.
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
  static constexpr bool writesEmptyTexts = true;  // the server must get exactly the device's values

  int32_t ChecksumAtBeginning = 0, ChecksumAtEnd = 0;  // of the save, before and after it ran on the device
  base::OptText ClientProcessLog;                      // its log lines from there
  // What the action found when the device accepted it, in a form of its own. If this has changed when the action runs
  // again, it is late: another device of the player was faster. Null until then, and from older builds. See `Turn`.
  base::OptText Found;

  virtual ~Transaction() = default;

  // Requests the server data it needs; by default only the player's own save.
  virtual base::Task<> RequestData(OperationContext& operation);
  virtual base::Task<TransactionResultPtr> ProcessAsync(OperationContext& operation) = 0;
  virtual base::Task<> HandleServerResultAsync(OperationContext& operation, const TransactionResult& result);
  virtual Pushability GetPushability(const OperationContext& operation) const;
  // Moves a time far in the future back to now: the device's clock was wrong, and the server would refuse it.
  virtual void CorrectFutureTime() {}
  virtual bool IsUnrecoverableError(const TransactionResult& result) const;
  virtual ProgressLossInfo GetProgressLossInfo(const TransactionResult& result) const = 0;
  virtual sdk::LogLevel GetLogLevelForResult(const TransactionResult& result) const;
  virtual std::string ToString() const;
  // True if it needs nothing of the existing save.
  virtual bool BeginsNewSave() const { return false; }
  // True if the city does this by itself, again and again. It is saved at once like all actions, but a power cut may
  // cost the last half minute of it.
  virtual bool IsRoutine() const { return false; }
  // True if the device says that the city has earned what no city earns, such as `sold`: the currency that is sold for
  // money. The server refuses such an action. Override this in each action with earnings that the device has computed.
  virtual bool ClaimsUnearned([[maybe_unused]] std::string_view sold) const { return false; }

  // Only on the device: throws if the save has changed since the action began.
  void VerifyAboveModifyBelowCheckpoint(OperationContext& operation) const;
};
using TransactionPtr = std::shared_ptr<Transaction>;

// Happens at a time given by the device. The times of one device never decrease, and none is in the future, as the
// server refuses such actions. The device corrects the time instead, since its clock may have been changed.
class TimeBasedTransaction : public Transaction {
 public:
  base::OffsetDate Timestamp;
  int64_t DeviceId = 0;  // of the device that ran it

  TimeBasedTransaction() = default;
  explicit TimeBasedTransaction(const base::OffsetDate& timestamp) : Timestamp(timestamp) {}
  base::Task<TransactionResultPtr> ProcessAsync(OperationContext& operation) final;
  Pushability GetPushability(const OperationContext& operation) const override;
  void CorrectFutureTime() override;

 protected:
  virtual base::Task<TransactionResultPtr> ProcessWithTimestampAsync(OperationContext& operation) = 0;
};

// The total loss from the refusals among these results.
template <class Results>
ProgressLossInfo LossOf(const Results& results) {
  ProgressLossInfo total;
  for (const auto& [transaction, result] : results) {
    if (!result->IsSuccess() && transaction->IsUnrecoverableError(*result))
      total.Add(transaction->GetProgressLossInfo(*result));
  }
  return total;
}

}  // namespace game

CITY_FIELDS(Transaction);
CITY_FIELDS_DERIVED(TimeBasedTransaction, Transaction, 406);
