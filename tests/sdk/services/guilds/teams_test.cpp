// Teams, scores, messages and the name filter: each client against the real service.
#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "sdk/services/guilds/guilds_client.h"
#include "sdk/services/leaderboard/leaderboard_service.h"
#include "sdk/services/messaging/messaging_service.h"
#include "sdk/services/profanity/profanity_service.h"
#include "tests/kit/connection/connection.h"

namespace sdk {
namespace {

using base::Value;

struct PlayerServices : testing::Test {
  struct Player {
    Player(backend::Backend& backend, int64_t number) : pid(number), line(backend.url()) {
      const std::string token = "token" + std::to_string(number);
      backend.loop().call([&] { backend.tokens().allow(token, pid.ToString()); });
      line.login(token, pid);
    }
    template <class T>
    T wait(const Task<T>& task, kit::Place place = kit::Place::current()) {
      return line.wait(task, place);
    }
    const Pid pid;
    kit::Connection line;
    GuildsService client{line.client};
    GuildsServiceBase& teams = client;
  };

  backend::Backend backend{{}, backend::allServices()};
  Player ada{backend, 20000000001}, ben{backend, 20000000002}, cleo{backend, 20000000003};
};

TEST_F(PlayerServices, LeadATeam) {
  std::string acts;
  const auto hear = [&](const GuildAct& act) { acts += std::string(act.Action) + (act.ByLeader ? "! " : " "); };
  const base::Subscription adas = ada.teams.Acted.on(hear), bens = ben.teams.Acted.on(hear);
  GuildCreateParameters plan{.CreatorPlayerId = ada.pid, .Name = "Shit town"};
  EXPECT_EQ(ada.wait(ada.teams.GuildCreate(plan)).ErrorValue(), GuildError::InvalidParameters);
  plan.Name = "Garden & Sons?";
  plan.InviteStatus = GuildInviteStatus::Closed;
  const GuildId team = ada.wait(ada.teams.GuildCreate(plan)).SuccessValue();
  EXPECT_EQ(cleo.wait(cleo.teams.GuildCreate(plan)).ErrorValue(), GuildError::GuildNameInUse);
  EXPECT_EQ(cleo.wait(cleo.teams.Search({.Search = "Garden & S"})).SuccessValue().Guilds->at(0).GuildId, team);

  using enum RequestJoinGuildResponseCode;
  EXPECT_EQ(ben.wait(ben.teams.PlayerRequestGuild(ben.pid, team)).SuccessValue(), RequestJoinClosedGuildCreated);
  EXPECT_EQ(ben.wait(ben.teams.GuildRequestRespond(team, ben.pid, true)).ErrorValue(), GuildError::PermissionDenied);
  EXPECT_EQ(ada.wait(ada.teams.GuildRequestsReceived(team)).SuccessValue(), std::vector{ben.pid});
  EXPECT_TRUE(ada.wait(ada.teams.GuildRequestRespond(team, ben.pid, true)).IsSuccessful());
  EXPECT_EQ(acts, "create_guild! request_to_join accept_request! ");
  EXPECT_TRUE(ada.wait(ada.teams.GuildInvitePlayer(team, cleo.pid)).IsSuccessful());
  EXPECT_EQ(cleo.wait(cleo.teams.PlayerRequestGuild(cleo.pid, team)).SuccessValue(), RequestJoinInviteAcceptSucceeded);

  EXPECT_TRUE(ada.wait(ada.teams.MemberRoleAdd(team, ben.pid, GuildRole::Leader)).IsSuccessful());
  const auto leaders = cleo.wait(cleo.teams.GuildMembers(team, GuildRole::Leader | GuildRole::Owner)).SuccessValue();
  ASSERT_EQ(leaders.size(), 2u);
  EXPECT_EQ(leaders[1].Roles, GuildRole::Member | GuildRole::Leader);

  ben.wait(ben.teams.PlayerStart(ben.pid));  // tells him that he leads, too
  const auto paid = ben.wait(ben.teams.GuildCurrenciesTransaction(team, {{"bricks", 5, "found"}, {"bricks", -9, {}}}));
  EXPECT_TRUE(acts.ends_with("update_guild_currency! ")) << acts;
  EXPECT_TRUE(paid.SuccessValue().at(0).Applied);
  EXPECT_FALSE(paid.SuccessValue().at(1).Applied) << "nobody spends what is not there";
  EXPECT_EQ(cleo.wait(cleo.teams.GuildCurrenciesGet(team)).SuccessValue().at("bricks"), 5);
  EXPECT_EQ(cleo.wait(cleo.teams.GuildCurrenciesUpdate(team, {})).ErrorValue(), GuildError::PermissionDenied);

  EXPECT_TRUE(ada.wait(ada.teams.MemberRemove(team, ada.pid)).IsSuccessful());
  const GuildBlobFull left = ben.wait(ben.teams.GuildGetFull(team)).SuccessValue();
  EXPECT_EQ(left.Members.size(), 2u);
  EXPECT_EQ(left.Members.at(ben.pid).Roles, GuildRole::Member | GuildRole::Leader | GuildRole::Owner);
  EXPECT_EQ(ada.wait(ada.teams.PlayerGuildId(ada.pid)).ErrorValue(), GuildError::PlayerNotInGuild);
}

TEST_F(PlayerServices, RankScores) {
  LeaderboardV2ServiceJson ofAda(ada.line.client), ofBen(ben.line.client);
  const LeaderboardId board("likes/week");
  EXPECT_TRUE(ada.wait(ofAda.SetScore(board, 10, "", "", {})).IsSuccessful());
  EXPECT_TRUE(ben.wait(ofBen.IncrementScore(board, 7, "gold", "", {})).IsSuccessful());
  EXPECT_TRUE(ben.wait(ofBen.IncrementScore(board, 7, "", "hi", {})).IsSuccessful());
  EXPECT_EQ(ben.wait(ofBen.SetScore(board, 0, "", "", ada.pid)).ErrorValue(),
            LeaderboardError::SelfAuthUnauthorizedQid);
  const auto page = ada.wait(ofAda.GetLeaderboardData(board, {}, -1, 5, "", true, true, {}, false));
  ASSERT_EQ(page.Entries.size(), 2u);
  EXPECT_EQ(page.Entries[0].PlayerId, ben.pid);
  EXPECT_EQ(page.Entries[0].Score, 14);
  EXPECT_EQ(page.Entries[0].Extra, "hi");
  EXPECT_TRUE(page.Metadata->IsActive);
  EXPECT_EQ(ada.wait(ofAda.GetPlayerData(ada.pid, false, false, true, false)).Entries.at(0).Rank, 2);
  EXPECT_TRUE(ada.wait(ofAda.DeleteScore(board)).IsSuccessful());
  EXPECT_EQ(ben.wait(ofBen.GetScoresFromList({ada.pid, ben.pid}, board, false, true, {})).Entries.size(), 1u);
}

TEST_F(PlayerServices, ReachPlayersOutsideOfTheGame) {
  MessagingService messages(ada.line.client);
  testing::internal::CaptureStdout();
  PushNotificationParameters push;
  push.TemplateId = 7;
  EXPECT_TRUE(ada.wait(messages.SendPushNotification(ben.pid, push)).IsSuccessful());
  const auto all = ada.wait(messages.SendBatchPushNotification({ben.pid, cleo.pid}, push));
  EXPECT_EQ(all.SuccessValue().size(), 2u);
  EXPECT_NE(testing::internal::GetCapturedStdout().find("for player \"20000000002\": template 7"), std::string::npos);
  EXPECT_EQ(
      ada.wait(messages.SavePushNotificationContact(PushNotificationPlatform::Unknown, "city", "t", "en")).ErrorValue(),
      SavePushNotificationContactError::PreconditionFailure);
  EXPECT_TRUE(ada.wait(messages.SaveEmailContact("a@b", "en", true, {})).IsSuccessful());
  EXPECT_TRUE(ada.wait(messages.ShouldShowConsentPrompt("a/b@c", {})).SuccessValue().ShowConsent);
  EXPECT_TRUE(ada.wait(messages.SetConsentBackoff("a/b@c")).IsSuccessful());
  EXPECT_FALSE(ada.wait(messages.ShouldShowConsentPrompt("a/b@c", {})).SuccessValue().ShowConsent);
  EXPECT_TRUE(ada.wait(messages.GetOptInStatus({})).SuccessValue().OptIn);
  EXPECT_TRUE(ada.wait(messages.SetOptInStatus(false, {})).IsSuccessful());
  EXPECT_FALSE(ada.wait(messages.GetOptInStatus({})).SuccessValue().OptIn);
}

TEST_F(PlayerServices, KnowWhichWordsOffend) {
  ProfanityFilterService filter(ada.line.client);
  const std::pair<const char*, bool> names[] = {{"Mina", false},
                                                {"Scunthorpe", false},
                                                {"Shitake & Co", false},
                                                {"S.h.1.t", true},
                                                {"fuuuuck", true},
                                                {"Schei\xC3\x9F"
                                                 "e",
                                                 true},
                                                {"Bitches!", true},
                                                {"Niger", false},
                                                {"", false}};
  for (const auto& [name, profane] : names)
    EXPECT_EQ(ada.wait(filter.ContainsProfanity(name, "en")).SuccessValue(), profane) << name;
  EXPECT_EQ(ada.wait(filter.FilterOut("oh shit, rain", "en")).SuccessValue(), "oh ****, rain");
  EXPECT_EQ(ada.wait(filter.BreakToWords("oh, rain", "en")).SuccessValue(), (std::vector<std::string>{"oh", "rain"}));
  EXPECT_EQ(ada.wait(filter.ContainsProfanity(std::nullopt, "en")).ErrorValue(),
            ProfanityFilterError::PreconditionFailure);
}

}  // namespace
}  // namespace sdk
