// Checks that never throw: a failed one logs an Error and returns its text, and the caller returns an error.
//
//   MultiPreconditions checks;
//   checks.NotNull(player, "player");
//   checks.True(amount > 0, "amount {0}", amount);
//   if (!checks.IsSuccessful()) return Result<BankError>::Error(BankError::Precondition, checks.ErrorMessage());
//
// A check that passes costs one comparison. The custom message is a pattern for the arguments after it.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "sdk/tasks/logging/log.h"

namespace sdk {

struct PreconditionsResult {
  std::optional<std::string> ErrorMessage;  // empty if the check passed
  operator bool() const { return !ErrorMessage; }
};

// What the checks need to know of a client of the publisher's services.
class IServiceAuth {
 public:
  virtual ~IServiceAuth() = default;
  virtual bool HasUserAuth() const = 0;      // it acts for a player who is logged in
  virtual bool HasInternalAuth() const = 0;  // it acts for the service itself
};

// Names the logger of failed checks.
struct PreconditionsFail {
  static constexpr std::string_view FullName = "Qorvane.Core.ErrorHandling.PreconditionsFail";
};

class Preconditions {
 public:
  template <class... A>
  static PreconditionsResult True(bool b, const A&... message) {
    return check(b, "Statement is not true.", message...);
  }
  template <class... A>
  static PreconditionsResult False(bool b, const A&... message) {
    return check(!b, "Statement is not false.", message...);
  }
  // Pointers, handles and functions.
  template <class T, class... A>
  static PreconditionsResult Null(const T& o, const A&... message) {
    return check(!static_cast<bool>(o), "Object is not null when it's supposed to be null.", message...);
  }
  template <class T, class... A>
  static PreconditionsResult NotNull(const T& o, const A&... message) {
    return check(static_cast<bool>(o), "Object is null when it's supposed to be not null.", message...);
  }
  template <class T, class... A>
  static PreconditionsResult NullStruct(const std::optional<T>& o, const A&... message) {
    return check(!o, "Nullable struct is not null when it's supposed to be null.", message...);
  }
  template <class T, class... A>
  static PreconditionsResult NotNullStruct(const std::optional<T>& o, const A&... message) {
    return check(o.has_value(), "Nullable struct is null when it's supposed to be not null.", message...);
  }
  template <class S, class... A>
  static PreconditionsResult NullOrEmpty(const S& str, const A&... message) {
    return check(isEmpty(str), "String is not null or empty when it's supposed to be null or empty.", message...);
  }
  template <class S, class... A>
  static PreconditionsResult NotNullOrEmpty(const S& str, const A&... message) {
    return check(!isEmpty(str), "String is null or empty when it's supposed to be not null or empty.", message...);
  }

  static PreconditionsResult HasUserAuth(const IServiceAuth* serviceClient);
  static PreconditionsResult HasInternalAuth(const IServiceAuth* serviceClient);
  static PreconditionsResult HasUserOrInternalAuth(const IServiceAuth* serviceClient);
  // A client that acts for its own player must not name a player; one that acts for the service must.
  template <class Id>
  static PreconditionsResult HasUserOrInternalAuth(const IServiceAuth* serviceClient,
                                                   const std::optional<Id>& playerId) {
    return authFor(serviceClient, playerId.has_value());
  }

  // The callback also gets the text of every failed check, on the thread of the check.
  static void EnablePreconditionFailCallback(std::function<void(const std::string&)> callback);
  static void DisablePreconditionFailCallback();

 private:
  template <class... A>
  static PreconditionsResult check(bool holds, std::string_view defaultMessage, const A&... message) {
    if (holds) [[likely]]
      return {};
    if constexpr (sizeof...(A) == 0) {
      return fail(defaultMessage, {}, {});
    } else {
      return failWith(defaultMessage, message...);
    }
  }
  template <class... A>
  static PreconditionsResult failWith(std::string_view defaultMessage, std::string_view message, const A&... args) {
    const std::array<LogArg, sizeof...(A)> list{LogArg(args)...};
    return fail(defaultMessage, message, list);
  }
  template <class... A>
  static PreconditionsResult failWith(std::string_view defaultMessage, const char* message, const A&... args) {
    return failWith(defaultMessage, std::string_view(message ? message : ""), args...);
  }
  static PreconditionsResult fail(std::string_view defaultMessage, std::string_view message,
                                  std::span<const LogArg> args);
  static PreconditionsResult authFor(const IServiceAuth* serviceClient, bool namesPlayer);
  template <class S>
  static bool isEmpty(const S& text) {
    if constexpr (std::is_pointer_v<S>) {
      return !text || !*text;
    } else if constexpr (requires { text.has_value(); }) {
      return !text || text->empty();
    } else {
      return std::string_view(text).empty();
    }
  }
};

// Gathers several checks into one verdict; its text holds at most 16 messages of at most 8192 characters.
class MultiPreconditions {
 public:
  bool IsSuccessful() const { return failCount_ == 0; }
  const std::string& ErrorMessage() const { return errorMessage_; }
  PreconditionsResult AsPreconditionsResult() const;

#define SDK_CHECK(Name)                        \
  template <class... A>                        \
  PreconditionsResult Name(const A&... args) { \
    return add(Preconditions::Name(args...));  \
  }
  SDK_CHECK(True)
  SDK_CHECK(False)
  SDK_CHECK(Null)
  SDK_CHECK(NotNull)
  SDK_CHECK(NullStruct)
  SDK_CHECK(NotNullStruct)
  SDK_CHECK(NullOrEmpty)
  SDK_CHECK(NotNullOrEmpty)
  SDK_CHECK(HasUserAuth)
  SDK_CHECK(HasInternalAuth)
  SDK_CHECK(HasUserOrInternalAuth)
#undef SDK_CHECK

 private:
  friend class Preconditions;
  PreconditionsResult add(PreconditionsResult result);

  uint32_t failCount_ = 0;
  std::string errorMessage_;
  size_t keptLength_ = 0;  // without the line that counts the messages left out
};

}  // namespace sdk
