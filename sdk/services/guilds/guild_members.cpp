/*
 * Sends the requests about the members of one guild: who belongs to it, bans, roles, and each
 * member's currencies and meta values in that guild. A method builds its request with newRequest
 * and passes it to a reader that checks the response and converts its data. Those that change
 * something also wrap the task in reportAction, which raises ActionAccepted once the call has
 * succeeded; plain reads are not reported. Membership paths name the guild first and currency and
 * meta paths the player first, so the order of the id arguments differs between the two groups.
 */
#include "sdk/services/guilds/guild_operations.h"

namespace sdk {

using namespace guilds;

// The request needs a variable of its own because WithPresence takes a non-const reference, which
// can't bind to a temporary. An empty response is an error here, as ReadRecord throws.
auto GuildsService::MemberGet(GuildId guildId, Pid playerId, bool addPresence) -> ResultTask<GuildMemberBlob> {
  auto call = newRequest(Get, "guild/{}/members/player/{}", guildId, playerId);
  return ReadRecord<GuildMemberBlob>(WithPresence(call, addPresence));
}
// The response has the form for created objects, so ReadCreated unwraps the first one and
// MembersIn reads the list inside it. The new size of that list becomes the action's MemberCount.
auto GuildsService::MemberAdd(GuildId guildId, Pid playerId) -> ResultTask<Members> {
  return reportAction(
      ReadCreated(newRequest(Put, "guild/{}/members/player/{}", guildId, playerId).Body(kEmptyBody), MembersIn),
      {"add_member", guildId, playerId}, CountMembers);
}
// One request serves both leaving and kicking out; only the reported name differs. It is chosen
// before the request is sent, by comparing the player with that of the current session. Without a
// client or a session it counts as "kick_out".
auto GuildsService::MemberRemove(GuildId guildId, Pid playerId) -> ResultTask<Members> {
  const auto session = client_ ? client_->Session() : nullptr;
  const bool isOwn = session && session->PlayerId() == playerId;
  // Null data gives an empty list, so the last departure is a success with a MemberCount of 0.
  return reportAction(ReadData(newRequest(Delete, "guild/{}/members/player/{}", guildId, playerId).Body(kEmptyBody),
                               [](const Value& data) {  // null: the last member has left
                                 return data.isNull() ? Members() : MembersIn(data);
                               }),
                      {isOwn ? "leave_guild" : "kick_out", guildId, playerId}, CountMembers);
}
// A response without a record gives an empty list, not an error.
auto GuildsService::MembersBanned(GuildId guildId) -> ResultTask<std::vector<Pid>> {
  return ReadData(newRequest(Get, "guild/{}/members/banned", guildId), BannedIn);
}
// Returns no list, unlike MemberUnban, which reads the banned players from its response.
auto GuildsService::MemberBan(GuildId guildId, Pid playerId) -> Done {
  return reportAction(newRequest(Put, "guild/{}/members/player/{}/banned", guildId, playerId).Body(kEmptyBody).Send(),
                      {"ban_player", guildId, playerId});
}
auto GuildsService::MemberUnban(GuildId guildId, Pid playerId) -> ResultTask<std::vector<Pid>> {
  return reportAction(
      ReadData(newRequest(Delete, "guild/{}/members/player/{}/banned", guildId, playerId).Body(kEmptyBody), BannedIn),
      {"unban_player", guildId, playerId});
}
// The role is the last part of the path, so an empty one would leave the path without its target.
// The refusal is set before Send. The role is also copied into the action for listeners.
auto GuildsService::MemberRoleAdd(GuildId guildId, Pid playerId, std::string role) -> Done {
  return reportAction(newRequest(Put, "guild/{}/members/player/{}/role/{}", guildId, playerId, role)
                          .RefuseUnless(!role.empty(), "role cannot be null or empty")
                          .Body(kEmptyBody)
                          .Send(),
                      {"add_role", guildId, playerId, role});
}
auto GuildsService::MemberRoleRemove(GuildId guildId, Pid playerId, std::string role) -> Done {
  return reportAction(newRequest(Delete, "guild/{}/members/player/{}/role/{}", guildId, playerId, role)
                          .RefuseUnless(!role.empty(), "role cannot be null or empty")
                          .Body(kEmptyBody)
                          .Send(),
                      {"remove_role", guildId, playerId, role});
}
// There is no slash before the last placeholder because NamesOrAll brings its own: without names
// the path ends in "currencies", with a and b in "currencies/a,b".
auto GuildsService::MemberCurrenciesGet(GuildId guildId, Pid playerId, MaybeNames currencies) -> ResultTask<Amounts> {
  return ReadAmounts(newRequest(Get, "player/{}/guild/{}/currencies{}", playerId, guildId, NamesOrAll(currencies)));
}
// Returns the player's record, not just the amounts. Update, delete and transaction all report the
// same action name, so a listener can't tell them apart by it.
auto GuildsService::MemberCurrenciesUpdate(GuildId guildId, Pid playerId, Amounts currencyValues)
    -> ResultTask<GuildPlayerBlob> {
  return reportAction(
      ReadRecord<GuildPlayerBlob>(
          newRequest(Put, "player/{}/guild/{}/currencies", playerId, guildId).Body(ToJson(currencyValues))),
      {"update_playerGuild_currency", guildId, playerId});
}
// Names are required here, so the slash is part of the path and an empty list is refused;
// otherwise the path would name no currency.
auto GuildsService::MemberCurrenciesDelete(GuildId guildId, Pid playerId, Names currencies)
    -> ResultTask<GuildPlayerBlob> {
  return reportAction(
      ReadRecord<GuildPlayerBlob>(
          newRequest(Delete, "player/{}/guild/{}/currencies/{}", playerId, guildId, JoinNames(currencies))
              .RefuseUnless(!currencies.empty(), "currencies cannot be null or empty")
              .Body(kEmptyBody)),
      {"update_playerGuild_currency", guildId, playerId});
}
// The whole list goes out in one request, and an empty list is refused.
auto GuildsService::MemberCurrenciesTransaction(GuildId guildId, Pid playerId, Transactions transactions)
    -> ResultTask<GuildPlayerBlob> {
  return reportAction(
      ReadRecord<GuildPlayerBlob>(newRequest(Post, "player/{}/guild/{}/currencies/transaction", playerId, guildId)
                                      .RefuseUnless(!transactions.empty(), "transactions cannot be null or empty")
                                      .Body(ToJson(transactions))),
      {"update_playerGuild_currency", guildId, playerId});
}
// ValuesIn lets null through, so a caller must be ready for a null result as well as a map.
auto GuildsService::MemberMetaGet(GuildId guildId, Pid playerId, MaybeNames metaNames) -> ResultTask<Values> {
  return ReadData(newRequest(Get, "player/{}/guild/{}/meta{}", playerId, guildId, NamesOrAll(metaNames)), ValuesIn);
}
// The values go into the body as they are, without the ToJson that amounts need.
auto GuildsService::MemberMetaUpdate(GuildId guildId, Pid playerId, Values metas) -> ResultTask<GuildPlayerBlob> {
  return reportAction(
      ReadRecord<GuildPlayerBlob>(newRequest(Put, "player/{}/guild/{}/meta", playerId, guildId).Body(metas)),
      {"update_playerGuild_meta", guildId, playerId});
}
// As with currencies, no names means a refusal and not a deletion of everything.
auto GuildsService::MemberMetaDelete(GuildId guildId, Pid playerId, Names metaNames) -> ResultTask<GuildPlayerBlob> {
  return reportAction(ReadRecord<GuildPlayerBlob>(
                          newRequest(Delete, "player/{}/guild/{}/meta/{}", playerId, guildId, JoinNames(metaNames))
                              .RefuseUnless(!metaNames.empty(), "meta names cannot be null or empty")
                              .Body(kEmptyBody)),
                      {"update_playerGuild_meta", guildId, playerId});
}

}  // namespace sdk
