/*
 * Checks that a failed precondition comes back as a false result, with its text sent to the error
 * log and to an optional callback. Preconditions makes single checks, while MultiPreconditions
 * gathers failures and joins their texts within fixed limits. The callback is static state, so a
 * test that enables it must also disable it.
 */
#include "sdk/core/preconditions.h"

#include "base/error/error.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;

namespace {

struct Client : IServiceAuth {
  Client(bool user, bool internal) : user(user), internal(internal) {}
  bool HasUserAuth() const override { return user; }
  bool HasInternalAuth() const override { return internal; }
  bool user, internal;
};

}  // namespace

TEST(Preconditions, FailureIsLoggedAndHandedBack) {
  LogRecorder log;
  std::vector<std::string> messages;
  // The callback holds a reference to the local vector, so it must be switched off before this
  // test ends.
  Preconditions::EnablePreconditionFailCallback([&](const std::string& text) { messages.push_back(text); });
  const int* missing = nullptr;
  const int existing = 0;
  // The checks run while this table is built, and the elements of a braced list are evaluated in
  // order. The comparisons of messages and log lines rely on that.
  const struct {
    PreconditionsResult result;
    std::string text;
  } cases[] = {
      {Preconditions::True(false), "Statement is not true. "},
      {Preconditions::False(true, "disposed"), "Statement is not false. disposed"},
      {Preconditions::NotNull(missing, "{0} of {1}", 1, "two"),
       "Object is null when it's supposed to be not null. 1 of two"},
      {Preconditions::Null(&existing), "Object is not null when it's supposed to be null. "},
      {Preconditions::NotNullStruct(std::optional<int>()),
       "Nullable struct is null when it's supposed to be not null. "},
      {Preconditions::NotNullOrEmpty(""), "String is null or empty when it's supposed to be not null or empty. "},
      {Preconditions::NullOrEmpty(std::string("x")),
       "String is not null or empty when it's supposed to be null or empty. "},
      {Preconditions::HasUserAuth(nullptr), "serviceClient has user auth. "},
  };
  Preconditions::DisablePreconditionFailCallback();
  std::vector<std::string> expected, lines;
  for (const auto& c : cases) {
    EXPECT_FALSE(c.result);
    EXPECT_EQ(c.result.ErrorMessage, "Precondition Failed! " + c.text);
    expected.push_back("Precondition Failed! " + c.text);
    lines.push_back("ERROR Precondition Failed! " + c.text);
  }
  EXPECT_EQ(messages, expected);
  EXPECT_EQ(log.take(), lines);
  // The text is formatted only on failure: this malformed one does no harm while the check holds,
  // but the failing check below throws BadFormat.
  EXPECT_TRUE(Preconditions::NotNull(&existing, "{broken"));
  EXPECT_TRUE(Preconditions::NullOrEmpty(std::optional<std::string>()));
  EXPECT_THROW(Preconditions::True(false, "{broken", 1), base::BadFormat);
}

TEST(Preconditions, AuthorisationFitsTheNamedPlayer) {
  LogRecorder log;
  // Passing an empty player is not the same as passing none. User auth fits an empty player,
  // internal auth fits a given one, and a client with both passes only when the argument is left
  // out.
  const std::optional<int64_t> player = 7, nobody;
  const struct {
    Client client;
    bool alone, withPlayer, withoutPlayer;
  } cases[] = {{{true, false}, true, false, true},
               {{false, true}, true, true, false},
               {{true, true}, true, false, false},
               {{false, false}, false, false, false}};
  for (const auto& c : cases) {
    EXPECT_EQ(Preconditions::HasUserOrInternalAuth(&c.client), c.alone);
    EXPECT_EQ(Preconditions::HasUserOrInternalAuth(&c.client, player), c.withPlayer);
    EXPECT_EQ(Preconditions::HasUserOrInternalAuth(&c.client, nobody), c.withoutPlayer);
  }
  // Drops the lines logged by the table, so that only the call with a null client is counted.
  log.take();
  EXPECT_FALSE(Preconditions::HasUserOrInternalAuth(nullptr));
  EXPECT_EQ(log.take().size(), 1u);
}

TEST(MultiPreconditions, TextIsBounded) {
  LogRecorder log;
  MultiPreconditions checks;
  // No checks at all count as success.
  EXPECT_TRUE(checks.AsPreconditionsResult());
  EXPECT_EQ(checks.ErrorMessage(), "");
  const std::string message = "Precondition Failed! Statement is not true. ";
  checks.True(false, "a");
  // A check that holds leaves no trace in the text.
  checks.True(true);
  checks.True(false, "b");
  EXPECT_EQ(checks.ErrorMessage(), message + "a;\n" + message + "b");
  // Adds 14 failures to the two before, which makes 16, the most whose texts are kept.
  for (int i = 2; i < 16; ++i) checks.True(false);
  const std::string sixteen = checks.ErrorMessage();
  // From the 17th on, failures only raise the number in the last line, which is rewritten and not
  // repeated.
  checks.True(false);
  EXPECT_EQ(checks.ErrorMessage(), sixteen + "\n1 additional error messages not included");
  for (int i = 0; i < 3; ++i) checks.True(false);
  EXPECT_EQ(checks.ErrorMessage(), sixteen + "\n4 additional error messages not included");

  // The padding makes the whole message exactly 8192 or 8193 bytes long. The first fits unchanged;
  // the second is cut so that the dots still lie within 8192.
  for (const size_t length : {8192, 8193}) {
    MultiPreconditions longOne;
    longOne.True(false, std::string(length - message.size(), 'x'));
    EXPECT_EQ(longOne.ErrorMessage().size(), 8192u);
    EXPECT_EQ(longOne.ErrorMessage().ends_with("..."), length > 8192);
  }
}
