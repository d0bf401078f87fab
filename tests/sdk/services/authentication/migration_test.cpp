// Accounts of the publisher's old system are moved here, and back.
#include "sdk/services/authentication/migration_flow.h"

#include <gtest/gtest.h>

#include "sdk/services/authentication/authentication_package.h"
#include "sdk/services/identity/identity_client.h"
#include "tests/kit/connection/connection.h"
#include "tests/kit/web_server.h"

namespace sdk {
namespace {

TEST(AccountMigration, StoresMigratedAccountsAndReportsFailedOnes) {
  kit::WebServer server;
  kit::Connection connection(server.url());
  const ServicesCommonPreconfiguredClientPackage common(connection.client, connection.client->Settings());
  AuthenticationFlowSettings settings;
  settings.AuthFlowCallbacks = std::make_shared<AuthenticationFlowCallbacksNoOp>();
  InMemoryPreferences preferences;
  const AuthenticationPackage package(settings, common, preferences,
                                      {.Identity = std::make_shared<IdentityService>(connection.client)});
  MigrationFlow& migration = *package.MigrationFlow();
  const LoginCredentials old{AuthenticationMethod::LegacyAnon, "5", "old password"};

  const auto failure = [](const std::string& category) {
    return backend::Response{400, R"({"http_code":400,"error_data":{"category":")" + category + R"("}})"};
  };
  server.on("qis/v2/app/7/migrate", failure("qis.auth.invalidExtToken"));
  server.on("qis/v2/app/7/recoverAndMigrate", failure("qis.auth.invalidExtToken"));
  const auto error = [&](const Task<LoginResult>& moving) {
    const LoginResult result = connection.wait(moving);
    EXPECT_FALSE(result.IsSuccessful());
    return result.ErrorValue().LoginError;
  };
  EXPECT_EQ(error(migration.Migrate(old, {}, false)), LoginError::InvalidExtToken);
  EXPECT_EQ(error(migration.RecoverAndMigrate(old)), LoginError::Unknown);
  server.on("qis/v2/app/7/migrate", failure("qis.auth.securityChallenge"));
  EXPECT_EQ(error(migration.Migrate(old, {}, false)), LoginError::SecurityChallenge);
  EXPECT_TRUE(package.AccountStore()->GetAccounts().empty());

  server.on("qis/v2/app/7/migrate", {200, R"({"http_code":200,"data":{"install_credentials":{"id":"1001","secret":"s"},
      "game_account":{"app_id":7,"player_id":"2001","active":true},"qis_token":{"token":"t","issued_at":"1700000000"}}})"});
  ASSERT_TRUE(connection.wait(migration.Migrate(old, std::vector{old}, true)).IsSuccessful());
  EXPECT_EQ(
      server.requests().back().body,
      R"({"auth_login":{"type":"ANON","id":"5","secret":"old password"},"locale":"en_US",)"
      R"("external_logins":[{"type":"ANON","secret":"old password"}],"partial_facebook_migration_enabled":true})");
  EXPECT_EQ(connection.client->Session()->PlayerId(), Pid(int64_t{2001}));
  EXPECT_EQ(package.AccountStore()->GetAccounts().size(), 1u);

  server.on("qis/v2/app/7/rollback",
            {200, R"({"http_code":200,"data":{"token":"f","userId":"u","qid":7,"password":"p"}})"});
  EXPECT_EQ(connection.wait(migration.RollbackQISToFolio("t", {})).SuccessValue().Id, Qid(int64_t{7}));
  migration.Dispose();
  EXPECT_EQ(error(migration.RecoverAndMigrate(old)), LoginError::Preconditions);
}

}  // namespace
}  // namespace sdk
