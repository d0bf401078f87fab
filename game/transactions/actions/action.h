// The common base of the player's actions. An action is a plain record of its arguments; its rules are in `Process` and
// run identically on the device and the server. `Process` first only reads, then passes the checkpoint, then changes
// the save, so that a refusal leaves nothing half done.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "base/data/type.h"
#include "base/text/format.h"
#include "game/transactions/actions/change_name_helper.h"
#include "game/transactions/processor/transaction.h"

namespace game {

class Turn;
struct CityData;
class PlayerBlob;
class IProtoDatabase;

// The result of a run: a code, a code and a message, or a result with more data.
class Outcome {
 public:
  Outcome(TransactionResultType type) : result_(std::make_shared<TransactionResult>(type)) {}
  Outcome(TransactionResultType type, std::string message)
      : result_(std::make_shared<TransactionResult>(type, std::move(message))) {}
  template <class Result>
  Outcome(std::shared_ptr<Result> result) : result_(std::move(result)) {}

  const std::shared_ptr<TransactionResult>& AsResult() const { return result_; }

 private:
  std::shared_ptr<TransactionResult> result_;
};

using Loss = ProgressLossSeverity;

struct WrittenName {
  std::string Name;
  std::string LanguageCode;
  ChangeNameHelper::NameCategory Category = ChangeNameHelper::NameCategory::PlayerName;
};

// Actions that need no clock.
class ActionBase : public Transaction {
 public:
  base::Task<> RequestData(OperationContext& operation) override;
  base::Task<TransactionResultPtr> ProcessAsync(OperationContext& operation) override;
  base::Task<> HandleServerResultAsync(OperationContext& operation, const TransactionResult& result) override;

 protected:
  virtual Outcome Process(Turn& turn) = 0;
  virtual bool needsDefinitions() const { return true; }
  // A name that the player has written. Neighbours may see it, so `Process` only runs if the filter allows the name.
  virtual std::optional<WrittenName> nameToCheck() const { return std::nullopt; }

 private:
  base::Task<> checkName(OperationContext& operation);

  base::Task<TransactionResultPtr> nameCheck_;
};

// Actions that happen at a certain time, which was checked before they run.
class TimedActionBase : public TimeBasedTransaction {
 public:
  using TimeBasedTransaction::TimeBasedTransaction;
  base::Task<> HandleServerResultAsync(OperationContext& operation, const TransactionResult& result) override;

 protected:
  base::Task<TransactionResultPtr> ProcessWithTimestampAsync(OperationContext& operation) override;
  virtual Outcome Process(Turn& turn) = 0;
  virtual bool needsDefinitions() const { return true; }
};

// `severity`: how much the player loses when the server refuses the action: `Loss::Major`, or `Loss::Trivial` if
// nothing was earned or paid.
template <Loss severity>
class Action : public ActionBase {
 public:
  ProgressLossInfo GetProgressLossInfo(const TransactionResult&) const override { return ProgressLossInfo(severity); }
};
// `dated`: include the time in the report of the loss.
template <Loss severity, bool dated = false>
class TimedAction : public TimedActionBase {
 public:
  using TimedActionBase::TimedActionBase;
  ProgressLossInfo GetProgressLossInfo(const TransactionResult&) const override {
    return dated ? ProgressLossInfo(severity, Timestamp) : ProgressLossInfo(severity);
  }
};

// Returns the argument; throws BadArgument if it is empty.
template <class T>
T Required(T argument, const char* message) {
  if (argument.empty()) throw base::BadArgument(message);
  return argument;
}

// "Name(first, second)" for the log. Times are written exactly.
template <class T>
std::string DescribeArgument(const T& argument) {
  if constexpr (std::is_same_v<T, base::OffsetDate>) {
    return base::toText(argument, "o");
  } else if constexpr (base::Named<T>) {
    return base::nameOf(argument);
  } else if constexpr (requires { argument.has_value(); }) {
    return argument ? DescribeArgument(*argument) : std::string();
  } else {
    return base::format("{0}", argument);
  }
}
template <class... A>
std::string DescribeAction(const char* name, const A&... arguments) {
  std::string text;
  ((text += ", " + DescribeArgument(arguments)), ...);
  return std::string(name) + "(" + text.erase(0, 2) + ")";
}
// "Name(TransactionResultType.UnknownCity, Message: ...)"
std::string DescribeResult(const char* name, const TransactionResult& result);

}  // namespace game
