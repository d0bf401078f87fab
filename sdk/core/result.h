// The outcome of an operation that may fail, as a value instead of an exception:
//
//   Result<>                 success or an error of any kind
//   Result<Code>             success or an error with a code of this type
//   Result<Value, Code>      the same, and a success carries a value
//
// Copies share their state: once the outcome of one is checked, all count as checked.
#pragma once

#include <atomic>
#include <memory>

#include "base/data/event.h"
#include "sdk/core/error_info.h"
#include "sdk/core/preconditions.h"

namespace sdk {

template <class... T>
class Result;

template <>
class Result<> {
 public:
  static Result Success() { return Result(); }
  static Result Error(base::Any error, base::OptText message = {}, sdk::ErrorInfo<>::Inner innerError = nullptr,
                      std::exception_ptr e = nullptr) {
    return Result(
        std::make_shared<sdk::ErrorInfo<>>(std::move(error), std::move(message), std::move(innerError), std::move(e)));
  }
  static Result Error(sdk::ErrorInfo<>::Inner errorInfo) { return Result(std::move(errorInfo)); }

  bool IsSuccessful() const {
    markChecked();
    return PeekSuccessful();
  }
  bool PeekSuccessful() const { return !state_->isFailure; }  // does not count as a check
  const sdk::ErrorInfo<>::Inner& ErrorInfo() const {
    markChecked();
    return state_->error;
  }
  base::Any ErrorValue() const;  // on a success: a failed precondition, and empty

  bool IsErrorChecked() const { return state_->isChecked; }
  void ResetErrorCheck() const { state_->isChecked = false; }
  void DiscardErrors() const { markChecked(); }
  void PreventUncheckedError() const { markChecked(); }

  std::string ToString() const {
    return PeekSuccessful() ? "Success" : "Error: " + (state_->error ? state_->error->ToString() : "");
  }

  // Raised for every error result, on the thread that creates it.
  static base::Event<const Result<>&>& AnyError();

 protected:
  struct State {
    State() = default;
    explicit State(sdk::ErrorInfo<>::Inner error) : error(std::move(error)), isFailure(true) {}
    const sdk::ErrorInfo<>::Inner error;  // null for a success, or if there are no details
    const bool isFailure = false;
    std::atomic<bool> isChecked{false};
  };

  Result() : state_(std::make_shared<State>()) {}
  explicit Result(sdk::ErrorInfo<>::Inner error) : Result(std::make_shared<State>(std::move(error))) {}
  explicit Result(std::shared_ptr<State> state) : state_(std::move(state)) {
    if (state_->isFailure) announce();
  }
  void markChecked() const { state_->isChecked.store(true, std::memory_order_relaxed); }
  void announce() const;

  std::shared_ptr<State> state_;
};

template <class TError>
class Result<TError> : public Result<> {
 public:
  using Info = std::shared_ptr<const sdk::ErrorInfo<TError>>;

  static Result Success() { return Result(); }
  static Result Error(TError error, base::OptText errorMessage = {}, sdk::ErrorInfo<>::Inner innerError = nullptr,
                      std::exception_ptr exception = nullptr) {
    return Result(record(std::move(error), std::move(errorMessage), std::move(innerError), std::move(exception)));
  }
  static Result Error(Info errorInfo) { return Result(std::move(errorInfo)); }

  Info ErrorInfo() const { return std::static_pointer_cast<const sdk::ErrorInfo<TError>>(Result<>::ErrorInfo()); }
  TError ErrorValue() const {
    const Info info = Preconditions::False(PeekSuccessful()) ? ErrorInfo() : nullptr;
    return info ? info->Error : TError();
  }

 protected:
  static Info record(TError error, base::OptText message, sdk::ErrorInfo<>::Inner innerError,
                     std::exception_ptr exception) {
    return std::make_shared<sdk::ErrorInfo<TError>>(std::move(error), std::move(message), std::move(innerError),
                                                    std::move(exception));
  }
  Result() = default;
  explicit Result(Info error) : Result<>(std::move(error)) {}
  explicit Result(std::shared_ptr<State> state) : Result<>(std::move(state)) {}
};

template <class TSuccess, class TError>
class Result<TSuccess, TError> : public Result<TError> {
 public:
  using typename Result<TError>::Info;

  static Result Success(TSuccess value) { return Result(std::make_shared<ValueState>(std::move(value))); }
  static Result Error(TError error, base::OptText errorMessage = {}, sdk::ErrorInfo<>::Inner innerError = nullptr,
                      std::exception_ptr exception = nullptr) {
    return Error(
        Result::record(std::move(error), std::move(errorMessage), std::move(innerError), std::move(exception)));
  }
  static Result Error(Info errorInfo) { return Result(std::make_shared<ValueState>(std::move(errorInfo))); }

  // On an error: a failed precondition, and the default value.
  const TSuccess& SuccessValue() const {
    Preconditions::True(this->PeekSuccessful());
    return value();
  }
  // The same, but an error fails no precondition.
  const TSuccess& GetValueOrDefaultOnError() const {
    this->markChecked();
    return value();
  }

  template <class S, class E>
  auto Match(S&& funcSuccess, E&& funcError) const {
    return this->IsSuccessful() ? funcSuccess(value()) : funcError(this->ErrorValue());
  }
  const TSuccess& SuccessOrDefault() const { return GetValueOrDefaultOnError(); }
  TSuccess SuccessOrElse(TSuccess other) const { return this->IsSuccessful() ? value() : std::move(other); }
  const TSuccess& SuccessOrThrow() const {
    if (!this->IsSuccessful()) throw base::Error("Result was not successful.");
    return value();
  }
  Result And(const Result& other) const { return this->IsSuccessful() ? other : *this; }
  Result Or(const Result& other) const { return this->IsSuccessful() ? *this : other; }
  template <class F>
  auto Map(F&& mapper) const {
    using Mapped = Result<std::decay_t<std::invoke_result_t<F&, const TSuccess&>>, TError>;
    return this->IsSuccessful() ? Mapped::Success(mapper(value())) : Mapped::Error(this->ErrorInfo());
  }
  // Only the code is mapped; the new error has no message, inner error or exception.
  template <class F>
  auto MapError(F&& mapper) const {
    using Mapped = Result<TSuccess, std::decay_t<std::invoke_result_t<F&, const TError&>>>;
    return this->IsSuccessful() ? Mapped::Success(value()) : Mapped::Error(mapper(this->ErrorValue()));
  }

  std::string ToString() const {
    return this->PeekSuccessful() ? "Success: " + PrintUtil::ConvertToPlainString(value()) : Result<>::ToString();
  }

 private:
  struct ValueState : Result<>::State {
    explicit ValueState(TSuccess value) : value(std::move(value)) {}
    explicit ValueState(Info error) : Result<>::State(std::move(error)) {}
    TSuccess value{};
  };
  explicit Result(std::shared_ptr<ValueState> state) : Result<TError>(std::move(state)) {}
  const TSuccess& value() const { return static_cast<const ValueState&>(*this->state_).value; }
};

struct ResultHelper {
  // For operations whose result does not matter.
  template <class R>
  static const R& DropErrors(const R& result) {
    result.PreventUncheckedError();
    return result;
  }
};

}  // namespace sdk
