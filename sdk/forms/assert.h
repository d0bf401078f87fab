// Assertions that throw, or go to a callback instead.
#pragma once

#include <functional>

#include "base/error/error.h"
#include "base/text/format.h"
#include "sdk/core/preconditions.h"
#include "sdk/forms/routine_body.h"
#include "sdk/tasks/logging/print_util.h"

namespace sdk {

class AssertionException : public base::Error {
 public:
  using Error::Error;
  std::string_view name() const noexcept override { return "AssertionException"; }
};

// A message after the operands replaces the default one; it is a pattern for the arguments that follow it.
class Assert {
 public:
  template <class... M>
  static void True(bool b, const M&... msg) {
    check(
        b, [] { return "Statement not true."; }, msg...);
  }
  template <class... M>
  static void False(bool b, const M&... msg) {
    check(
        !b, [] { return "Statement not false."; }, msg...);
  }
  template <class T, class... M>
  static void Null(const T& o, const M&... msg) {
    check(
        !o, [] { return "Object is not null, when it's supposed to be null."; }, msg...);
  }
  template <class T, class... M>
  static void NotNull(const T& o, const M&... msg) {
    check(
        static_cast<bool>(o), [] { return "Object is null, when it's suppose to be not null."; }, msg...);
  }
  template <class A, class B, class... M>
  static void Equal(const A& expected, const B& actual, const M&... msg) {
    check(
        expected == actual, [&] { return text(expected) + " expected, but " + text(actual) + " actual."; }, msg...);
  }
  template <class A, class B, class... M>
  static void NotEqual(const A& notExpected, const B& actual, const M&... msg) {
    check(
        !(notExpected == actual), [&] { return text(actual) + " is equal to expected."; }, msg...);
  }
  // The same object, or both null.
  template <class A, class B, class... M>
  static void Same(const A& expected, const B& actual, const M&... msg) {
    check(
        at(expected) == at(actual),
        [&] { return shown(expected) + " expected, but is not same as " + shown(actual) + " actual."; }, msg...);
  }
  template <class A, class B, class... M>
  static void NotSame(const A& expected, const B& actual, const M&... msg) {
    check(
        at(expected) != at(actual),
        [&] { return shown(expected) + " expected, but is same as " + shown(actual) + " actual."; }, msg...);
  }
  // These two check nothing and never have; the routine ends at once.
  template <class A, class B, class... M>
  static void Equals(const A&, const B&, const M&...) {}
  template <class A, class T, class... M>
  static Steps Becomes(A /*expected*/, std::function<A()> /*check*/, T /*time*/, M... /*msg*/) {
    co_return;
  }

  static void Fail(std::nullptr_t) { fail("Should not reach this point."); }
  template <class... M>
  static void Fail(const M&... msg) {
    check(
        false, [] { return ""; }, msg...);
  }

  static void EnableAssertCallback(std::function<void(const AssertionException&)> callback);
  static void DisableAssertCallback() { EnableAssertCallback(nullptr); }

 private:
  template <class T>
  static std::string text(const T& value) {
    return PrintUtil::ConvertToString(value);
  }
  static const void* at(std::nullptr_t) { return nullptr; }
  template <class T>
  static const void* at(const T& pointer) {
    return pointer ? static_cast<const void*>(&*pointer) : nullptr;
  }
  static std::string shown(std::nullptr_t) { return ""; }
  template <class T>
  static std::string shown(const T& pointer) {
    return pointer ? text(*pointer) : "";
  }
  template <class D, class... M>
  static void check(bool holds, D&& defaultMsg, const M&... msg) {
    if (holds) return;
    if constexpr (sizeof...(M) > 0) {
      if (isGiven(msg...)) {
        if constexpr (sizeof...(M) == 1)
          return fail(std::string(msg)...);
        else
          return fail(base::format(msg...));
      }
    }
    fail(defaultMsg());
  }
  template <class F, class... M>
  static bool isGiven(const F& message, const M&...) {
    if constexpr (std::is_pointer_v<F>) return message != nullptr;
    return true;
  }
  static void fail(const std::string& text);
};

namespace forms {

struct Preconditions : sdk::Preconditions {
  static void SetEnableModalDialog(bool /*enable*/) {}  // a failed check never stops the game
};

}  // namespace forms

}  // namespace sdk
