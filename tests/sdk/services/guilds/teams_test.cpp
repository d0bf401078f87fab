/*
 * Plays the life of teams against an in-process backend, with several players who each have their
 * own connection and client. Each call is waited for before the next, so a step can rely on what
 * the earlier ones left behind: who is in the team, who leads it, and which requests and
 * invitations are open. Besides the answers, the tests check what reaches the players: the actions
 * that their own client reports, and the messages that a notifier hears over the realtime channel.
 * A new backend for each scenario keeps names and memberships apart.
 */
#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "sdk/services/guilds/guilds_client.h"
#include "tests/kit/connection/online_player.h"

namespace sdk {
namespace {

// A player with a client for teams. The client is made from the connection in the base, which is
// ready by then. The tests call through the reference to the base class, which is bound to this
// object's own client, so a member has to stay where it was made.
struct Member : kit::Player {
  using Player::Player;
  GuildsService client{connection.client};
  GuildsServiceBase& teams = client;
};

TEST(Teams, APaymentMayLackItsNumberAndDate) {
  using Form = JsonForm<GuildCurrencyTransactionResult>;
  GuildCurrencyTransactionResult paid;
  // A missing field is accepted and leaves the number at 0, but one that is present with null or
  // text is an error.
  Form::Read(base::Value::map({{"applied", true}}), paid);
  EXPECT_TRUE(paid.Applied);
  EXPECT_EQ(paid.TransactionId, 0);
  for (const base::Value& wrong : {base::Value(), base::Value("x")})
    EXPECT_THROW(Form::Read(base::Value::map({{"transactionId", wrong}}), paid), base::Error);
}

TEST(Teams, AreLedByTheirMembers) {
  backend::Backend backend({}, backend::allServices());
  Member ada(backend, 20000000001), ben(backend, 20000000002), cleo(backend, 20000000003);
  std::string acts;
  // Writes each action's name, followed by an exclamation mark if a leader did it, so that one
  // string shows both order and rank.
  const auto hear = [&](const GuildAction& action) {
    acts += std::string(action.Name) + (action.ByLeader ? "! " : " ");
  };
  // Both players write to the same string, which therefore holds their actions in the order in
  // which they happened. Cleo's are not heard.
  const base::Subscription adas = ada.teams.ActionAccepted.on(hear), bens = ben.teams.ActionAccepted.on(hear);
  GuildCreateParameters plan{.CreatorPlayerId = ada.pid, .Name = "Shit town"};
  EXPECT_EQ(ada.wait(ada.teams.GuildCreate(plan)).ErrorValue(), GuildError::InvalidParameters);
  // The ampersand and the question mark have a meaning in URLs, so the name also shows that it
  // comes through the requests unchanged.
  plan.Name = "Garden & Sons?";
  plan.InviteStatus = GuildInviteStatus::Closed;
  const GuildId team = ada.wait(ada.teams.GuildCreate(plan)).SuccessValue();
  // The refused first attempt did not create a team, but the second did, so the same plan now
  // fails because of its name.
  EXPECT_EQ(cleo.wait(cleo.teams.GuildCreate(plan)).ErrorValue(), GuildError::GuildNameInUse);
  // The start of the name is enough to find the team, even when it contains the ampersand.
  EXPECT_EQ(cleo.wait(cleo.teams.Search({.Search = "Garden & S"})).SuccessValue().Guilds->at(0).GuildId, team);
  EXPECT_TRUE(cleo.wait(cleo.teams.Search({.Search = "Forest"})).SuccessValue().Guilds->empty());
  EXPECT_EQ(cleo.wait(cleo.teams.RecommendedGuilds()).SuccessValue().at(0).GuildId, team);

  using enum RequestJoinGuildResponseCode;
  // A closed team does not admit Ben at once: his request waits for an answer, and he cannot give
  // that answer himself.
  EXPECT_EQ(ben.wait(ben.teams.PlayerRequestGuild(ben.pid, team)).SuccessValue(), RequestJoinClosedGuildCreated);
  EXPECT_EQ(ben.wait(ben.teams.GuildRequestRespond(team, ben.pid, true)).ErrorValue(), GuildError::PermissionDenied);
  EXPECT_EQ(ada.wait(ada.teams.GuildRequestsReceived(team)).SuccessValue(), std::vector{ben.pid});
  EXPECT_TRUE(ada.wait(ada.teams.GuildRequestRespond(team, ben.pid, true)).IsSuccessful());
  // Ada's two actions carry the mark and Ben's request does not. His refused attempt to accept
  // himself has left no trace.
  EXPECT_EQ(acts, "create_guild! request_to_join accept_request! ");
  EXPECT_TRUE(ada.wait(ada.teams.GuildRequestsReceived(team)).SuccessValue().empty());
  EXPECT_EQ(cleo.wait(cleo.teams.GuildGet(team)).SuccessValue().GuildId, team);
  EXPECT_EQ(ben.wait(ben.teams.PlayerGet(ben.pid)).SuccessValue().Guilds.size(), 1u);
  EXPECT_TRUE(ada.wait(ada.teams.GuildInvitePlayer(team, cleo.pid)).IsSuccessful());
  // Cleo has been invited, so her request counts as accepting the invitation, although the team is
  // closed.
  EXPECT_EQ(cleo.wait(cleo.teams.PlayerRequestGuild(cleo.pid, team)).SuccessValue(), RequestJoinInviteAcceptSucceeded);

  EXPECT_TRUE(ada.wait(ada.teams.MemberRoleAdd(team, ben.pid, GuildRole::Leader)).IsSuccessful());
  // The combined roles match members who have either of them: Ada as the owner and Ben as a
  // leader, but not Cleo.
  const auto leaders =
      cleo.wait(cleo.teams.GuildMembers(team, GuildRole::Leader | GuildRole::Owner, true)).SuccessValue();
  ASSERT_EQ(leaders.size(), 2u);
  // A new role is added to the old ones, so Ben is still a member as well.
  EXPECT_EQ(leaders[1].Roles, GuildRole::Member | GuildRole::Leader);
  EXPECT_EQ(leaders[1].Presence->Status, GuildPresenceStatus::Offline) << "without a realtime connection";
  // The rows refer to the players instead of copying them, since each player owns a connection.
  const struct {
    const char* what;
    const Member &by, &whom;
  } removals[] = {{"a leader by a member", cleo, ben},
                  {"the founder by a member", cleo, ada},
                  {"the founder by a leader", ben, ada}};
  // Stops at the first removal that succeeds, because the team would then no longer be the one
  // that the next rows describe.
  for (const auto& [description, by, whom] : removals)
    ASSERT_FALSE(by.wait(by.teams.MemberRemove(team, whom.pid)).IsSuccessful()) << description;

  // Without this, the mark after the currency action below would be missing, since his client
  // would not know of the role that Ada gave him.
  ben.wait(ben.teams.PlayerStart(ben.pid));  // also tells Ben that he leads
  // The two transactions are judged one by one: 5 bricks are added, then taking 9 would leave -4
  // and is refused. The balance stays at 5, and the call as a whole still succeeds.
  const auto paid = ben.wait(ben.teams.GuildCurrenciesTransaction(team, {{"bricks", 5, "found"}, {"bricks", -9, {}}}));
  EXPECT_TRUE(acts.ends_with("update_guild_currency! ")) << acts;
  EXPECT_TRUE(paid.SuccessValue().at(0).Applied);
  EXPECT_FALSE(paid.SuccessValue().at(1).Applied) << "a team cannot spend more than it has";
  EXPECT_EQ(cleo.wait(cleo.teams.GuildCurrenciesGet(team)).SuccessValue().at("bricks"), 5);
  // Cleo is a plain member, and is refused even though she asks for no change.
  EXPECT_EQ(cleo.wait(cleo.teams.GuildCurrenciesUpdate(team, {})).ErrorValue(), GuildError::PermissionDenied);

  // The founder may remove herself, though others could not do it above. The team lives on with
  // Ben and Cleo.
  EXPECT_TRUE(ada.wait(ada.teams.MemberRemove(team, ada.pid)).IsSuccessful());
  const GuildBlobFull left = ben.wait(ben.teams.GuildGetFull(team)).SuccessValue();
  EXPECT_EQ(left.Members.size(), 2u);
  EXPECT_EQ(left.Attributes->Name, "Garden & Sons?");
  // Ownership has passed to Ben, the one leader left, and is added to the roles he had.
  EXPECT_EQ(left.Members.at(ben.pid).Roles, GuildRole::Member | GuildRole::Leader | GuildRole::Owner);
  EXPECT_EQ(ada.wait(ada.teams.PlayerGuildId(ada.pid)).ErrorValue(), GuildError::PlayerNotInGuild);

  EXPECT_TRUE(ben.wait(ben.teams.GuildAttributesUpdate(
                           team, GuildAttributesUpdateParameters{.InviteStatus = GuildInviteStatus::Secret}))
                  .IsSuccessful());
  // Ada has left the team by now, so she searches as an outsider. A search without text would
  // otherwise list it.
  EXPECT_TRUE(ada.wait(ada.teams.Search({})).SuccessValue().Guilds->empty()) << "a secret team is not found";
}

TEST(Teams, AreJoinedOnlyByThoseWhoMayAndWant) {
  backend::Backend backend({}, backend::allServices());
  Member ada(backend, 20000000001), ben(backend, 20000000002);
  const GuildId team =
      ada.wait(ada.teams.GuildCreate(
                   {.CreatorPlayerId = ada.pid, .Name = "Garden", .InviteStatus = GuildInviteStatus::Closed}))
          .SuccessValue();
  // Any error counts as not being in a team, so this tells membership but not the reason for its
  // absence.
  const auto isIn = [&](const Member& member) {
    return member.wait(member.teams.PlayerGuildId(member.pid)).IsSuccessful();
  };
  const auto askToJoin = [&](const Member& member) {
    return member.wait(member.teams.PlayerRequestGuild(member.pid, team));
  };
  // The first request stays open in a closed team, which is why the second one is an error and not
  // another request.
  askToJoin(ben);
  EXPECT_EQ(askToJoin(ben).ErrorValue(), GuildError::PlayerAlreadyRequested);
  // Refusing ends the request. Ben is neither a member nor waiting afterwards, so Ada cannot add
  // him on her own.
  EXPECT_TRUE(ada.wait(ada.teams.GuildRequestRespond(team, ben.pid, false)).IsSuccessful());
  EXPECT_FALSE(isIn(ben)) << "refused";
  EXPECT_EQ(ada.wait(ada.teams.MemberGet(team, ben.pid)).ErrorValue(), GuildError::GuildMemberNotFound);
  EXPECT_EQ(ada.wait(ada.teams.MemberAdd(team, ben.pid)).ErrorValue(), GuildError::PlayerWasNotRequested);
  // A refusal does not bar him from asking again. With a request open, adding him directly works
  // like accepting it, and the team has two members.
  askToJoin(ben);
  EXPECT_EQ(ada.wait(ada.teams.MemberAdd(team, ben.pid)).SuccessValue().size(), 2u);
  // Ben leaves again, so that the next steps start with him outside of the team.
  ben.wait(ben.teams.MemberRemove(team, ben.pid));

  // The ban has to end the invitation for good. If it came back with the unban, Ben's next request
  // would accept it and he would be in at once.
  EXPECT_TRUE(ada.wait(ada.teams.GuildInvitePlayer(team, ben.pid)).IsSuccessful());
  EXPECT_TRUE(ada.wait(ada.teams.MemberBan(team, ben.pid)).IsSuccessful());
  EXPECT_TRUE(ada.wait(ada.teams.MemberUnban(team, ben.pid)).IsSuccessful());
  EXPECT_EQ(askToJoin(ben).SuccessValue(), RequestJoinGuildResponseCode::RequestJoinClosedGuildCreated)
      << "his invitation has ended";
  // Withdraws the request that was just made, so that the invitations below meet a player with
  // nothing open.
  EXPECT_TRUE(ben.wait(ben.teams.PlayerRequestGuildCancel(ben.pid, team)).IsSuccessful());
  // The refusal comes first, since it leaves Ben outside and he can be invited again. After the
  // second round he is a member, which the remaining steps need.
  for (const bool accepts : {false, true}) {
    EXPECT_TRUE(ada.wait(ada.teams.GuildInvitePlayer(team, ben.pid)).IsSuccessful());
    EXPECT_TRUE(ben.wait(ben.teams.PlayerInviteRespond(ben.pid, team, accepts)).IsSuccessful());
    EXPECT_EQ(isIn(ben), accepts);
    EXPECT_TRUE(ada.wait(ada.teams.GuildInvitesSent(team)).SuccessValue().empty()) << "Ben has answered";
  }
  EXPECT_EQ(ben.wait(ben.teams.GuildDelete(team)).ErrorValue(), GuildError::PermissionDenied);
  // A team has one owner: giving the role to Ben takes it from Ada. He may then do what he was
  // refused before, and ban her.
  EXPECT_TRUE(ada.wait(ada.teams.MemberRoleAdd(team, ben.pid, GuildRole::Owner)).IsSuccessful());
  EXPECT_EQ(ada.wait(ada.teams.GuildMembers(team, GuildRole::Owner)).SuccessValue().size(), 1u);
  EXPECT_TRUE(ben.wait(ben.teams.MemberBan(team, ada.pid)).IsSuccessful());
  // The ban both removes her and turns down her later requests.
  EXPECT_FALSE(isIn(ada));
  EXPECT_EQ(askToJoin(ada).ErrorValue(), GuildError::PlayerWasBanned);
}

TEST(Teams, AnOpenOneAdmitsEveryoneAndKnowsWhatTheyBring) {
  backend::Backend backend({}, backend::allServices());
  Member ada(backend, 20000000001), ben(backend, 20000000002);
  const GuildId team =
      ben.wait(ben.teams.GuildCreate(
                   {.CreatorPlayerId = ben.pid, .Name = "Garden", .InviteStatus = GuildInviteStatus::Open}))
          .SuccessValue();
  // The request itself makes her a member of an open team, with nobody to accept it.
  EXPECT_TRUE(ada.wait(ada.teams.PlayerRequestGuild(ada.pid, team)).IsSuccessful());
  EXPECT_TRUE(
      ada.wait(ada.teams.MemberCurrenciesTransaction(team, ada.pid, {{"bricks", 5, "for Ben"}})).IsSuccessful());
  // The default of 0 differs from the expected 5, so a missing entry fails the test just as a
  // wrong one does. Ben reads it, although the bricks are Ada's.
  EXPECT_EQ(ben.wait(ben.teams.MemberCurrenciesGet(team, ada.pid)).SuccessValue().valueOr("bricks", 0), 5);
}

TEST(Teams, AreInheritedByALeaderElseByTheOldestMember) {
  // Each round has its own backend, since the team's name and the players would still be taken
  // from the round before.
  for (const bool hasLeader : {false, true}) {
    backend::Backend backend({}, backend::allServices());
    Member ada(backend, 20000000001), ben(backend, 20000000002), cleo(backend, 20000000003);
    const GuildId team = ada.wait(ada.teams.GuildCreate({.CreatorPlayerId = ada.pid, .Name = "Garden"})).SuccessValue();
    // Cleo joins before Ben although her number is higher, so choosing the heir by number instead
    // of by time of joining would be noticed.
    for (const Member* joining : {&cleo, &ben}) joining->wait(joining->teams.PlayerRequestGuild(joining->pid, team));
    if (hasLeader) ada.wait(ada.teams.MemberRoleAdd(team, ben.pid, GuildRole::Leader));
    ada.wait(ada.teams.MemberRemove(team, ada.pid));
    const auto owners = ben.wait(ben.teams.GuildMembers(team, GuildRole::Owner)).SuccessValue();
    ASSERT_EQ(owners.size(), 1u);
    // Without a leader the team goes to Cleo, who joined first. With one it goes to Ben, although
    // he joined last.
    EXPECT_EQ(owners[0].PlayerId, hasLeader ? ben.pid : cleo.pid) << hasLeader;
  }
}

TEST(Teams, TellTheirMembersWhatChanges) {
  backend::Backend backend({}, backend::allServices());
  const kit::OnlinePlayer ada(backend, 20000000001), ben(backend, 20000000002);
  GuildsService ofAda(ada.connection.client), ofBen(ben.connection.client);
  // Listens on Ben's channel alone, so the list holds what he is told, including what Ada does.
  TesselGuildsNotifier notifier(ben.channel->Client());
  std::vector<std::string> events;
  base::Subscriptions subscriptions;
  subscriptions += notifier.InvitationRecieved.on(
      [&](const GuildEventArgs& event) { events.push_back("invited: " + event.PlayerId.ToString()); });
  subscriptions += notifier.PlayerJoined.on([&](const GuildEventArgsWithMemberView& event) {
    events.push_back("joined: " + event.MemberView->PlayerId.ToString());
  });
  subscriptions += notifier.MetaPatchRequestReceived.on([&](const MetaPatchRequestReceivedEventArgs& event) {
    events.push_back("changed: " + event.MetaPatchRequests.at(0)->Path.value_or(""));
  });
  subscriptions += notifier.CurrencyTransactionReceived.on([&](const CurrencyTransactionReceivedEventArgs& event) {
    events.push_back("has " + JsonText(event.UpdatedCurrencies));
  });
  const GuildId team = ada.wait(ofAda.GuildCreate({.CreatorPlayerId = ada.pid, .Name = "Garden"})).SuccessValue();
  ada.wait(ofAda.GuildInvitePlayer(team, ben.pid));
  ben.wait(ofBen.PlayerInviteRespond(ben.pid, team, true));
  // The value of a patch is JSON text, so the string needs its own quotes. It is read back without
  // them.
  EXPECT_TRUE(ada.wait(ofAda.GuildMetaPatch(team, {JsonPatchOperation::Add("/topic", R"("rain")")})).IsSuccessful());
  EXPECT_EQ(ben.wait(ofBen.GuildMetaGet(std::vector{team})).SuccessValue().at(team)["topic"].asText(), "rain");
  // A message about the medals would add a further entry to Ben's list and fail the comparison
  // below.
  ada.wait(ofAda.MemberCurrenciesUpdate(team, ada.pid, {{"medals", 3}}));  // her own, not the team's
  ada.wait(ofAda.GuildCurrenciesUpdate(team, {{"bricks", 5}}));
  // The change of the team's currencies comes last, so its message marks the end. Ben's connection
  // has to be stepped for the messages to arrive.
  ben.until([&] { return !events.empty() && events.back().starts_with("has "); });
  EXPECT_EQ(events, (std::vector<std::string>{"invited: 20000000002", "joined: 20000000002", "changed: /topic",
                                              R"(has {"bricks":5})"}));
}

TEST(Teams, ARefusedNameIsNotTaken) {
  backend::Backend backend({}, backend::allServices());
  Member ada(backend, 20000000001), ben(backend, 20000000002);
  ada.wait(ada.teams.GuildCreate({.CreatorPlayerId = ada.pid, .Name = "Garden"}));
  const GuildId team = ben.wait(ben.teams.GuildCreate({.CreatorPlayerId = ben.pid, .Name = "Forest"})).SuccessValue();
  const GuildAttributesUpdateParameters takenName{.Name = "Garden"};
  // The name belongs to Ada's team. The refusal must leave Ben's team with its old name, not with
  // none or half of the change.
  EXPECT_EQ(ben.wait(ben.teams.GuildAttributesUpdate(team, takenName)).ErrorValue(), GuildError::GuildNameInUse);
  const guilds::Names name{"name"};
  EXPECT_EQ(ben.wait(ben.teams.GuildAttributesGet(team, name)).SuccessValue()["name"].asText(), "Forest");
}

// As opposed to no set, which reads all values.
TEST(Teams, AnEmptySetOfNamesReadsNothing) {
  backend::Backend backend({}, backend::allServices());
  Member ada(backend, 20000000001);
  const GuildId team = ada.wait(ada.teams.GuildCreate({.CreatorPlayerId = ada.pid, .Name = "Garden"})).SuccessValue();
  const guilds::Names noNames;
  EXPECT_EQ(ada.wait(ada.teams.GuildAttributesGet(team, noNames)).SuccessValue(), base::Value::map());
  EXPECT_EQ(ada.wait(ada.teams.GuildMetaGet(team, noNames)).SuccessValue(), base::Value::map());
  EXPECT_TRUE(ada.wait(ada.teams.MemberCurrenciesGet(team, ada.pid, noNames)).IsSuccessful());
  // The team is looked up even if nothing is to be read from it, so an unknown number is still an
  // error.
  EXPECT_EQ(ada.wait(ada.teams.GuildAttributesGet(GuildId(7), noNames)).ErrorValue(), GuildError::GuildNotFound);
}

}  // namespace
}  // namespace sdk
