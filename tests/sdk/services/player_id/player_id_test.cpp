/*
 * Looks up players by account and accounts by their ids in a social network. The first test runs
 * against a whole backend, where the token and the linked friend have to be set up before the
 * lookups that need them. The second replaces the backend by a web server with faulty replies and
 * checks which error the caller sees.
 */
#include <gtest/gtest.h>

#include "backend/players/accounts.h"
#include "backend/services/table.h"
#include "sdk/services/player_id/player_id_client.h"
#include "tests/kit/connection/connection.h"
#include "tests/kit/web_server.h"

namespace sdk {
namespace {

TEST(PlayerIds, LeadFromAccountsToPlayers) {
  backend::Backend backend({}, backend::allServices());
  kit::Connection connection(backend.url());
  PlayerIdService ids(connection.client);
  const Qid account(int64_t{20000000001});
  // Nobody has logged in on this connection yet, so the lookup must fail with an error of its own.
  EXPECT_EQ(connection.wait(ids.GetPidsForPrimaryQids({account})).ErrorValue(), TransportError::PreconditionFailed);
  std::string friendId;
  // The accounts are changed on the backend's own loop. friendId is filled in there and read
  // further down, so this has to be finished before the test goes on.
  backend.loop().call([&] {
    backend.tokens().allow("mine", account.ToString());
    auto& accounts = *backend.find<backend::Accounts>();
    friendId = accounts.identifyNetworkUser("ben/long password").value();
    accounts.addLogin("FB", friendId, Pid(int64_t{20000000005}), backend::Accounts::Proof::Given);
  });
  connection.login("mine", Pid::FromQid(account));
  EXPECT_EQ(connection.wait(ids.GetPidsForPrimaryQids({account})).SuccessValue().at(account).PlayerId,
            Pid::FromQid(account));
  // The network user "x" is unknown. It is left out of the result and does not spoil the lookup:
  // two ids go in, one comes out.
  const auto result =
      connection.wait(QidsService(connection.client).MapSnuidsToQids(Snid::Facebook, {Snuid(friendId), Snuid("x")}));
  ASSERT_TRUE(result.IsSuccessful());
  EXPECT_EQ(result.SuccessValue().size(), 1u);
  EXPECT_EQ(result.SuccessValue().at(Snuid(friendId)).Qid, Qid(int64_t{20000000005}));
}

TEST(PlayerIds, SayWhyNoPlayerWasFound) {
  kit::WebServer server;
  kit::Connection connection(server.url());
  connection.login("mine", Pid(int64_t{20000000001}));
  PlayerIdService ids(connection.client);
  // The last reply is valid JSON, but its list holds a null and an entry without ids. That must
  // count as unreadable, not as a player who does not exist.
  const struct {
    backend::Response reply;
    TransportError error;
  } cases[] = {{{500, ""}, TransportError::InternalError},
               {{200, "no JSON"}, TransportError::CouldNotDeserializeResponse},
               {{200, R"({"list":[null,{"playerIds":{}}]})"}, TransportError::CouldNotDeserializeResponse}};
  for (const auto& test : cases) {
    server.on("playerId/get", test.reply);
    const auto found = connection.wait(ids.GetPidsForPrimaryQids({Qid(int64_t{20000000001})}));
    EXPECT_EQ(found.ErrorValue(), test.error) << test.reply.body;
  }
}

}  // namespace
}  // namespace sdk
