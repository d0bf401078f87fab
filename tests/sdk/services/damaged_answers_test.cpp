// Any value of an answer may be missing or replaced. The operation still ends, with or without success, and the game
// goes on.
#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "sdk/services/conversation/conversation_client.h"
#include "sdk/services/experiments/experiments_client.h"
#include "sdk/services/guilds/guilds_client.h"
#include "sdk/services/identity/identity_client.h"
#include "sdk/services/leaderboard/leaderboard_service.h"
#include "sdk/services/messaging/messaging_service.h"
#include "sdk/services/payments/payments_client.h"
#include "sdk/services/player_id/player_id_client.h"
#include "sdk/services/profanity/profanity_service.h"
#include "sdk/services/profile/profile_client.h"
#include "sdk/services/storage/storage_client.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/connection/connection.h"

namespace sdk {
namespace {

// Connects two players to one backend. Ada's connection runs the operations under test, while
// Ben's prepares what she cannot create herself, such as an invitation to her. The backend is
// declared before the connections because they are built from its address.
struct DamagedAnswers : testing::Test {
  DamagedAnswers() {
    Config::SetCurrent(std::make_shared<Config>());  // they log errors
    // The tokens must be known to the backend before the logins below use them; each is valid for
    // one player.
    backend.loop().call([&] {
      backend.tokens().allow("ada", ada.ToString());
      backend.tokens().allow("ben", ben.ToString());
    });
    adasConnection.login("ada", ada);
    bensConnection.login("ben", ben);
  }
  // Waits on Ada's connection, so tasks of Ben's services have to be waited for on his own. The
  // result is handed back unjudged: the operations below pass whether they succeed or fail, as
  // long as they end.
  template <class T>
  T wait(const Task<T>& task, kit::Place place = kit::Place::current()) {
    return adasConnection.wait(task, place);
  }
  // Runs the operations of a service until every value of their answers has been damaged once.
  void survives(const char* service, std::initializer_list<std::function<void()>> operations) {
    // Adds the service's name to any failure reported inside, since all services run through these
    // same loops.
    SCOPED_TRACE(service);
    for (const auto& operation : operations) operation();  // undamaged, so that there is something to damage
    // The fault stays on for all calls that follow, until the 0 at the end switches it off. Left
    // on, it would outlast this service's turn.
    backend.fault(service, "damaged", -1);
    for (const auto& operation : operations) {
      // One operation is repeated 60 times before the next has its turn; the nine of the
      // conversation service make 540 damaged calls.
      for (int i = 0; i < 60; ++i) operation();
    }
    backend.fault(service, "damaged", 0);
  }

  backend::Backend backend{{}, backend::allServices()};
  const Pid ada{20000000001}, ben{20000000002};
  kit::Connection adasConnection{backend.url()}, bensConnection{backend.url()};
};

TEST_F(DamagedAnswers, EndTheirOperationAndNothingElse) {
  ConversationService adasService(adasConnection.client), bensService(bensConnection.client);
  ConversationServiceBase &chat = adasService, &bensChat = bensService;
  // Sets the ten lowest bits, so that the answer carries many more parts to damage than messages
  // and unread counts.
  const auto allFilters = FilterAttribute{0x3ff};
  // The steps up to the first run give each list an entry: Ben's invitation is incoming for Ada,
  // hers to Ben is outgoing, Ben is on her ignore list, and the room holds two messages. An empty
  // list would leave little to damage.
  bensConnection.wait(bensChat.Join({.ConversationId = "bens"}));
  bensConnection.wait(bensChat.Invite("bens", {ada}));
  wait(chat.Join({.ConversationId = "room"}));
  wait(chat.Invite("room", {ben}));
  wait(chat.IgnoreUsers({ben}));
  const auto sendMessage = [&] { wait(chat.Message({.ConversationId = "room", .Text = "hello"})); };
  sendMessage(), sendMessage();
  survives("conversation",
           {[&] { wait(chat.Join({.ConversationId = "room"})); },
            [&] {
              // "none" has not been joined by anyone here, so the request mixes a known
              // conversation with an unknown one.
              wait(chat.Get({"room", "none"}, allFilters, {}, conversation::Range{.Limit = 75}));
            },
            [&] { wait(chat.GetSubscribedConversations({})); }, [&] { wait(chat.GetIncomingPendingInvites()); },
            [&] { wait(chat.GetOutgoingPendingInvites()); }, [&] { wait(chat.GetIgnoredUsers()); },
            [&] { wait(chat.GetSupportedLanguages()); }, [&] { wait(chat.GetUserLanguage()); }, sendMessage});

  GuildsService client(adasConnection.client);
  GuildsServiceBase& teams = client;
  // Must succeed, as the operations on this guild below need its id; therefore it runs before any
  // fault is set for the guilds.
  const GuildId team = wait(teams.GuildCreate({.CreatorPlayerId = ada, .Name = "Garden"})).SuccessValue();
  wait(teams.GuildInvitePlayer(team, ben));
  survives("guilds", {[&] { wait(teams.GuildGetFull(team)); }, [&] { wait(teams.GuildGetFull({team})); },
                      [&] { wait(teams.GuildMembers(team)); }, [&] { wait(teams.GuildMembers(std::vector{team})); },
                      [&] { wait(teams.PlayerStart(ada)); }, [&] { wait(teams.PlayerGet(ada)); },
                      [&] { wait(teams.GuildInvitesSent(team)); }, [&] { wait(teams.Search({.Search = "Garden"})); },
                      [&] {
                        // Books five more bricks on each call, so unlike the reads around it this
                        // operation changes the guild every time it succeeds.
                        wait(teams.GuildCurrenciesTransaction(team, {{"bricks", 5, "found"}}));
                      }});

  LeaderboardV2ServiceJson scores(adasConnection.client);
  const LeaderboardId board("likes/week");
  // Puts one score on the board, or the reads below would have no row to damage.
  wait(scores.SetScore(board, 10, "", "hi", {}));
  survives("leaderboards", {[&] { wait(scores.GetLeaderboardData(board, {}, -1, 5, "", true, true, {}, false)); },
                            [&] { wait(scores.GetPlayerData(ada, true, true, true, false)); },
                            [&] {
                              // Ben has no score from this test, so the list asks for a player
                              // with an entry and one without.
                              wait(scores.GetScoresFromList({ada, ben}, board, true, true, {}));
                            }});

  const LoginCredentials login{AuthenticationMethod::QorvaneEmailAuthCode, "a@b", "123456"};
  IdentityService identity(adasConnection.client);
  survives("identity", {[&] { wait(identity.Create({})); }, [&] { wait(identity.Info(login, {})); },
                        [&] { wait(identity.GameAccountsFromLoginCredentials({login})); }});

  ProfileService profiles(adasConnection.client);
  ProfileParameters profile;
  profile.Name = "ada";
  wait(profiles.Set(ada, profile));
  survives("profiles", {[&] { wait(profiles.Get(ada)); },
                        [&] {
                          // Just Ada's profile has been set here, so the answer for two players
                          // need not hold two full profiles.
                          wait(profiles.Get(std::vector{ada, ben}));
                        },
                        [&] { wait(profiles.Search("ada", 0, 10)); }});

  StorageService storage(adasConnection.client);
  const BlobId notes(ada, "notes");
  wait(storage.SaveBlob(notes, "one", {}, false, {}, true));
  survives("storage", {[&] { wait(storage.GetBlob(notes, BlobType::Regular, {})); },
                       [&] {
                         // Ada's notes exist, while Ben's have not been saved by this test, which
                         // brings the case of a missing blob into the same answer.
                         wait(storage.GetBlobs({notes, {ben, "notes"}}, false, false));
                       },
                       [&] { wait(storage.SaveBlob(notes, "two", {}, false, {}, true)); }});

  // The services from here on need no data prepared first: each operation runs once undamaged and
  // then straight into the damaged rounds.
  AbexService experiments(adasConnection.client);
  MessagingService messages(adasConnection.client);
  PlayerIdService ids(adasConnection.client);
  ProfanityFilterService words(adasConnection.client);
  payments::InAppPurchaseService shop(adasConnection.client, payments::InAppPurchaseSettings().Build());
  survives("experiments",
           {[&] { wait(experiments.Assignments({"roads"}, {}, {}, AbexEnvironment::Production, true, "")); }});
  survives("messaging", {[&] { wait(messages.GetOptInStatus({})); },
                         [&] {
                           wait(messages.SendBatchPushNotification(std::vector{ada, ben}, {}));
                         }});
  survives("playerIds", {[&] { wait(ids.GetPidsForPrimaryQids({ada.ToQid()})); }});
  survives("profanity", {[&] { wait(words.ListSupportedLanguages()); }, [&] { wait(words.FilterOut("shit", "en")); },
                         [&] { wait(words.BreakToWords("a b", "en")); }});
  survives("payments", {[&] { wait(shop.FetchProducts({"pack"})); }, [&] { wait(shop.FetchUnconsumed()); },
                        [&] { wait(shop.GetUserSubscriptionsInformation(true)); }, [&] { wait(shop.GetWebConfig()); }});
}

}  // namespace
}  // namespace sdk
