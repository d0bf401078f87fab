/*
 * Checks the texts of failed assertions and that an enabled callback receives the exception in
 * place of a throw.
 */
#include "sdk/forms/assert.h"

using namespace sdk;

TEST(Assert, ThrowsOrTellsTheCallback) {
  const auto message = [](const std::function<void()>& call) {
    try {
      call();
    } catch (const AssertionException& e) {
      return e.message();
    }
    return std::string("held");
  };
  EXPECT_EQ(message([] { Assert::Equal(std::string("a"), "a"); }), "held");
  EXPECT_EQ(message([] { Assert::Equal(1, 2); }), "Assertion Failed! 1 expected, but 2 actual.");
  EXPECT_EQ(message([] { Assert::True(false, "{0} of {1}", 1, 2); }), "Assertion Failed! 1 of 2");
  std::string heard;
  // While the callback is set, Fail returns normally, hence "held" below. It refers to a local
  // string, so it must be disabled before the test ends.
  Assert::EnableAssertCallback([&](const AssertionException& e) { heard = e.message(); });
  EXPECT_EQ(message([] { Assert::Fail(); }), "held");
  Assert::DisableAssertCallback();
  EXPECT_EQ(heard, "Assertion Failed! ");
}
