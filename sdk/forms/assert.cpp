#include "sdk/forms/assert.h"

#include <mutex>

namespace sdk {
namespace {

struct Callback {
  std::recursive_mutex lock;  // held during the callback
  std::function<void(const AssertionException&)> call;
};

Callback& callback() {
  static auto* one = new Callback;
  return *one;
}

}  // namespace

void Assert::EnableAssertCallback(std::function<void(const AssertionException&)> call) {
  const std::lock_guard guard(callback().lock);
  callback().call = std::move(call);
}

void Assert::fail(const std::string& text) {
  const AssertionException failure("Assertion Failed! " + text);
  const std::lock_guard guard(callback().lock);
  if (!callback().call) throw failure;
  const auto call = callback().call;
  call(failure);
}

}  // namespace sdk
