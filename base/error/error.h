// The errors that callers catch. Everything thrown on purpose derives from Error, so logs can print
// its name, its inner errors and where it was made.
#pragma once

#include <exception>
#include <string>
#include <string_view>
#include <vector>

namespace base {

class Error : public std::exception {
 public:
  explicit Error(std::string message = {}, std::vector<std::exception_ptr> inner = {});

  const char* what() const noexcept override { return message_.c_str(); }
  const std::string& message() const { return message_; }
  const std::vector<std::exception_ptr>& inner() const { return inner_; }
  virtual std::string_view name() const noexcept { return "Error"; }

  // The call stack where this was created, one call a line, outermost last. Names are looked up only when asked for.
  std::string stack() const;

 private:
  static constexpr int kMaxFrames = 24;
  std::string message_;
  std::vector<std::exception_ptr> inner_;
  void* frames_[kMaxFrames];
  int frameCount_;
};

// The current call stack, without the innermost `skip` calls.
std::string currentStack(int skip = 0);

// The text of any exception: name and message of an Error, `what()` of others.
std::string describe(const std::exception_ptr& error);
std::string messageOf(const std::exception_ptr& error);
std::string nameOf(const std::exception_ptr& error);

#define CITY_ERROR(Name)                                              \
  class Name : public Error {                                         \
   public:                                                            \
    using Error::Error;                                               \
    std::string_view name() const noexcept override { return #Name; } \
  }

CITY_ERROR(NoObject);      // an absent or destroyed object was used
CITY_ERROR(WrongType);     // a value does not have the requested type
CITY_ERROR(BadFormat);     // text or bytes do not have the expected form
CITY_ERROR(Overflow);      // a number does not fit its type
CITY_ERROR(OutOfRange);    // an index or argument is outside the allowed range
CITY_ERROR(BadArgument);   // any other unusable argument
CITY_ERROR(BadOperation);  // not allowed in the present state
CITY_ERROR(NotFound);      // no entry under this key
CITY_ERROR(DivideByZero);
CITY_ERROR(Cancelled);  // a task that throws this ends as cancelled
CITY_ERROR(TimedOut);

// Several failures of one piece of work.
class Errors : public Error {
 public:
  explicit Errors(std::vector<std::exception_ptr> inner) : Error("One or more errors occurred.", std::move(inner)) {}
  std::string_view name() const noexcept override { return "Errors"; }
};

enum class IoKind { Other, NotFound, NoSpace, Denied, Exists, TimedOut, Closed };

class IoError : public Error {
 public:
  IoError(IoKind kind, std::string message) : Error(std::move(message)), kind_(kind) {}
  static IoError fromErrno(int code, const std::string& message);
  IoKind kind() const { return kind_; }
  std::string_view name() const noexcept override { return "IoError"; }

 private:
  IoKind kind_;
};

}  // namespace base
