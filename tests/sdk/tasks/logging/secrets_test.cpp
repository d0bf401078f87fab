/*
 * Checks that secrets in log texts are replaced by ***, both by WithoutSecrets directly and in
 * what ConsoleAppender prints, exceptions included. The remaining text has to survive, so that
 * lines stay useful.
 */
#include "sdk/tasks/logging/secrets.h"

#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "base/error/error.h"
#include "sdk/tasks/logging/appender.h"

namespace sdk {
namespace {

TEST(Secrets, AreLeftOut) {
  // A quoted value goes together with its quotes, and an escaped quote inside does not end it.
  // JSON nested in a string is covered too. Words that only resemble a key, as in "Unexpected
  // token 'Number'" or "basic rules", and a lone @ stay untouched.
  const struct {
    const char* text;
    const char* shown;
  } cases[] = {
      {"GET /a?access_token=abc.def&x=1", "GET /a?access_token=***&x=1"},
      {R"({"refreshToken": "a\"b", "id": 5})", R"({"refreshToken": ***, "id": 5})"},
      {R"("{\"password\":\"pw\",\"id\":5}")", R"("{\"password\":***,\"id\":5}")"},
      {"Authorization: Bearer abcdefgh1234", "Authorization: ***"},
      {"with bearer abcdefgh1234 sent; basic rules", "with bearer *** sent; basic rules"},
      {"confirmationCode = 123456 wrong", "confirmationCode = *** wrong"},
      {"sent to Mina.Mayor+city@mail.example.com. Meet @ noon", "sent to ***. Meet @ noon"},
      {"Post http://me:pw@localhost:9/a at 12:30", "Post http://me:***:9/a at 12:30"},
      {"GET http://127.0.0.1:4711/0123456789abcdef0123456789abcdef/captcha/1",
       "GET http://127.0.0.1:4711/***/captcha/1"},
      {"PUT /email/id/a%40b.example?x=1", "PUT /email/id/***?x=1"},
      {"Unexpected token 'Number' at 5, error code: 7", "Unexpected token 'Number' at 5, error code: 7"},
  };
  for (const auto& c : cases) EXPECT_EQ(WithoutSecrets(c.text), c.shown);
}

TEST(Secrets, InTheAddressOfTheServicesAreHiddenOnTheConsole) {
  // The same secret appears in the message and in the exception's text, so both have to be
  // filtered.
  const std::string secret = "0123456789abcdef0123456789abcdef", address = "://127.0.0.1:4711/" + secret + "/tessel";
  testing::internal::CaptureStdout();
  ConsoleAppender().WriteMessage(LogLevel::Warn, "Line", "Disconnecting from ws" + address,
                                 std::make_exception_ptr(base::Error("http" + address + ": no answer")));
  const std::string output = testing::internal::GetCapturedStdout();
  // Shows that the exception was printed at all; otherwise the next check could pass for the wrong
  // reason.
  EXPECT_THAT(output, testing::HasSubstr("no answer"));
  EXPECT_THAT(output, testing::Not(testing::HasSubstr(secret)));
}

}  // namespace
}  // namespace sdk
