// The identity client with answers that the real service gives rarely or never.
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "sdk/services/identity/identity_client.h"
#include "tests/kit/connection/connection.h"
#include "tests/kit/web_server.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace sdk {
namespace {

using Category = IdentityServiceErrorCategory;

// An identity client that talks to a local web server whose answers each test sets by path. The
// server is declared before the connection, which needs its address.
struct IdentityAnswers : testing::Test {
  kit::WebServer server;
  kit::Connection connection{server.url()};
  IdentityService identity{connection.client};
  const LoginCredentials login{AuthenticationMethod::QorvaneEmailAuthCode, "a@b", "123456"};
};

TEST_F(IdentityAnswers, AreAccountsOrErrors) {
  // Each row is a whole answer, with the kind of error and the message that the client must make
  // of it. Incomplete accounts, such as one without a token or with an empty one, count as
  // unreadable.
  const struct {
    const char* answer;
    Category category;
    const char* message;
  } cases[] = {
      {"", Category::NoConnection, "No Internet connection."},
      {"<html>", Category::Unknown, "Failed to parse result."},
      {"null", Category::Unknown, "Failed to parse result."},
      {R"({"http_code":200})", Category::Unknown, "Failed to parse result."},
      {R"({"http_code":200,"data":{"game_account":{"player_id":"5"}}})", Category::Unknown, "Failed to parse result."},
      {R"({"http_code":200,"data":{"game_account":{"player_id":"5"},"qis_token":{"token":""}}})", Category::Unknown,
       "Failed to parse result."},
      {R"({"http_code":500,"error_data":null})", Category::Unknown, "The service gave no reason."},
      {R"({"error_data":{"code":7,"category":"qis.something.new","message":"m"}})", Category::Unknown, "m"},
      {R"({"http_code":400,"error_data":{"category":"v6.account.extLogin.attached.to.other.account","message":"m",
           "detail":{"game_account_id":"20000000002"},"trace":"x"}})",
       Category::ExtLoginAttachedToDifferentAccount, "m"}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.answer);
    // Each round replaces the answer at the same path. The HTTP status is 200 even where the body
    // speaks of 400 or 500, so the client has to judge by the body.
    server.on("qis/v2/app/7/account/recover", {200, test.answer});
    const auto recovered = connection.wait(identity.Recover({.Login = login}));
    // The error is read right after this, so a success has to end the test here.
    ASSERT_FALSE(recovered.IsSuccessful());
    const IdentityServiceError& error = recovered.ErrorInfo()->Error;
    EXPECT_EQ(error.Category, test.category);
    EXPECT_EQ(error.Message, test.message);
    EXPECT_THAT(recovered.ErrorInfo()->ToString(), testing::HasSubstr(test.message));
    // The other account is named in the details of this one error. For the rest there must be no
    // player at all, instead of an empty or zero one.
    const bool conflict = test.category == Category::ExtLoginAttachedToDifferentAccount;
    EXPECT_EQ(ConflictingPlayer(error.Detail), conflict ? std::optional(Pid(int64_t{20000000002})) : std::nullopt);
  }
  const size_t requestCount = server.count();
  // Recovering was sent above with a login and is refused here without one. Neither call may reach
  // the server, which the unchanged count shows.
  EXPECT_EQ(connection.wait(identity.Recover({})).ErrorInfo()->Error.Category, Category::PreconditionFailure);
  EXPECT_EQ(connection.wait(identity.Attach({}, {.Login = login})).ErrorInfo()->Error.Category,
            Category::PreconditionFailure);
  EXPECT_EQ(server.count(), requestCount);  // not logged in
}

TEST_F(IdentityAnswers, SayNothingWithoutData) {
  // Gives four paths the same answer and expects the four calls that use them to agree on whether
  // it is a success.
  const auto checkAll = [&](const char* answer, bool good) {
    SCOPED_TRACE(answer);
    for (const char* path :
         {"auth_code/request", "user_account/exists", "account/game_account/exists", "user_account/email/update"})
      server.on(std::string("qis/v2/app/7/") + path, {200, answer});
    connection.login("token", Pid(int64_t{5}));
    EXPECT_EQ(connection.wait(identity.RequestAuthCode(login, "en_US", AuthContext::Create)).IsSuccessful(), good);
    EXPECT_EQ(connection.wait(identity.UserAccountExists(login)).IsSuccessful(), good);
    EXPECT_EQ(connection.wait(identity.GameAccountExists(login)).IsSuccessful(), good);
    EXPECT_EQ(connection.wait(identity.UpdateEmail(login, {5, "secret"})).IsSuccessful(), good);
  };
  // The difference is whether the field is there: an answer without data is an error even with
  // code 200, while an explicit null is a success without content.
  checkAll(R"({"http_code":200})", false);
  checkAll(R"({"http_code":200,"data":null})", true);
}

TEST_F(IdentityAnswers, NeverLeaveTheDeviceInTheClear) {
  // The second address merely begins like the local one but belongs to another host, so comparing
  // the start of the text would let it through. The third is local but not HTTP.
  for (const char* address : {"http://example.org/", "http://127.0.0.1.example.org/", "ftp://127.0.0.1/"}) {
    IdentityService elsewhere(kit::Connection(address).client);
    EXPECT_EQ(connection.wait(elsewhere.Info(login, {})).ErrorInfo()->Error.Category, Category::PreconditionFailure)
        << address;
  }
}

TEST(IdentityRecords, KeepTheFormsThatTheServicesUse) {
  LogRecorder log(LogLevel::Info);
  // The list becomes a map by network. Of its three entries just the one for network 1, which is
  // Facebook, remains: network 5 and the null are dropped without an error.
  const auto account = *FromJsonText<GameAccount>(
      R"({"app_id":1,"player_id":"2001","active":true,"logins":[{"sn_id":5,"qid":"7"},{"sn_id":1,"qid":"8"},null]})");
  EXPECT_EQ(account.Logins->size(), 1u);
  EXPECT_EQ(account.Logins->at(Snid::Facebook), Qid(int64_t{8}));
  // Whatever the dates keep of their fractions has to survive being written and read, or the
  // tokens would differ.
  QisToken token{"t",
                 base::Date::fromUnixSeconds(1700000000.5),
                 base::Date::fromUnixSeconds(1700086400.9),
                 {AuthenticationMethod::Facebook}};
  EXPECT_EQ(*FromJson<QisToken>(ToJson(token)), token);
  token.AuthenticationContexts = {AuthenticationMethod::GooglePlayGames};
  EXPECT_TRUE(FromJson<QisToken>(ToJson(token))->AuthenticationContexts.empty());  // written as "GPG", read as "GG"
  // This record wants its number as a JSON number, unlike the logins above, where the same kind of
  // number is text.
  EXPECT_THROW(FromJsonText<FolioAccount>(R"({"qid":"123"})"), base::Error);
  EXPECT_EQ(FromJsonText<FolioAccount>(R"({"qid":123})")->Id, Qid(int64_t{123}));
  // An unknown type is read as a default instead of failing the whole record.
  EXPECT_EQ(FromJsonText<LoginCredentials>(R"({"type":"XYZ"})")->Type, AuthenticationMethod::QorvaneSso);
  // The text form hides the secret and keeps the field, so that one can still see that there was a
  // secret. A missing id is written as null.
  const std::string text = LoginCredentials{AuthenticationMethod::Facebook, {}, "token"}.ToString();
  EXPECT_EQ(text, R"({"type":"FB","id":null,"secret":"***"})");
}

}  // namespace
}  // namespace sdk
