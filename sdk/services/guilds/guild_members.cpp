#include "sdk/services/guilds/guild_operations.h"

namespace sdk {

using namespace guilds;

auto GuildsService::MemberGet(GuildId guildId, Pid playerId, bool addPresence) -> ResultTask<GuildMemberBlob> {
  auto call = newRequest(Get, "guild/{}/members/player/{}", guildId, playerId);
  return readRecord<GuildMemberBlob>(withPresence(call, addPresence));
}
auto GuildsService::MemberAdd(GuildId guildId, Pid playerId) -> ResultTask<Members> {
  return reportAction(
      readCreated(newRequest(Put, "guild/{}/members/player/{}", guildId, playerId).body(kEmptyBody), membersIn),
      {"add_member", guildId, playerId}, countMembers);
}
auto GuildsService::MemberRemove(GuildId guildId, Pid playerId) -> ResultTask<Members> {
  const auto session = client_ ? client_->Session() : nullptr;
  const bool isOwn = session && session->PlayerId() == playerId;
  return reportAction(readData(newRequest(Delete, "guild/{}/members/player/{}", guildId, playerId).body(kEmptyBody),
                               [](const Value& data) {  // null: the last member has left
                                 return data.isNull() ? Members() : membersIn(data);
                               }),
                      {isOwn ? "leave_guild" : "kick_out", guildId, playerId}, countMembers);
}
auto GuildsService::MembersBanned(GuildId guildId) -> ResultTask<std::vector<Pid>> {
  return readData(newRequest(Get, "guild/{}/members/banned", guildId), bannedIn);
}
auto GuildsService::MemberBan(GuildId guildId, Pid playerId) -> Done {
  return reportAction(newRequest(Put, "guild/{}/members/player/{}/banned", guildId, playerId).body(kEmptyBody).check(),
                      {"ban_player", guildId, playerId});
}
auto GuildsService::MemberUnban(GuildId guildId, Pid playerId) -> ResultTask<std::vector<Pid>> {
  return reportAction(
      readData(newRequest(Delete, "guild/{}/members/player/{}/banned", guildId, playerId).body(kEmptyBody), bannedIn),
      {"unban_player", guildId, playerId});
}
auto GuildsService::MemberRoleAdd(GuildId guildId, Pid playerId, std::string role) -> Done {
  return reportAction(newRequest(Put, "guild/{}/members/player/{}/role/{}", guildId, playerId, role)
                          .refuseUnless(!role.empty(), "role cannot be null or empty")
                          .body(kEmptyBody)
                          .check(),
                      {"add_role", guildId, playerId, role});
}
auto GuildsService::MemberRoleRemove(GuildId guildId, Pid playerId, std::string role) -> Done {
  return reportAction(newRequest(Delete, "guild/{}/members/player/{}/role/{}", guildId, playerId, role)
                          .refuseUnless(!role.empty(), "role cannot be null or empty")
                          .body(kEmptyBody)
                          .check(),
                      {"remove_role", guildId, playerId, role});
}
auto GuildsService::MemberCurrenciesGet(GuildId guildId, Pid playerId, MaybeNames currencies) -> ResultTask<Amounts> {
  return readAmounts(newRequest(Get, "player/{}/guild/{}/currencies{}", playerId, guildId, orAll(currencies)));
}
auto GuildsService::MemberCurrenciesUpdate(GuildId guildId, Pid playerId, Amounts currencyValues)
    -> ResultTask<GuildPlayerBlob> {
  return reportAction(
      readRecord<GuildPlayerBlob>(
          newRequest(Put, "player/{}/guild/{}/currencies", playerId, guildId).body(ToJson(currencyValues))),
      {"update_playerGuild_currency", guildId, playerId});
}
auto GuildsService::MemberCurrenciesDelete(GuildId guildId, Pid playerId, Names currencies)
    -> ResultTask<GuildPlayerBlob> {
  return reportAction(
      readRecord<GuildPlayerBlob>(
          newRequest(Delete, "player/{}/guild/{}/currencies/{}", playerId, guildId, joinedPart(currencies))
              .refuseUnless(!currencies.empty(), "currencies cannot be null or empty")
              .body(kEmptyBody)),
      {"update_playerGuild_currency", guildId, playerId});
}
auto GuildsService::MemberCurrenciesTransaction(GuildId guildId, Pid playerId, Transactions transactions)
    -> ResultTask<GuildPlayerBlob> {
  return reportAction(
      readRecord<GuildPlayerBlob>(newRequest(Post, "player/{}/guild/{}/currencies/transaction", playerId, guildId)
                                      .refuseUnless(!transactions.empty(), "transactions cannot be null or empty")
                                      .body(ToJson(transactions))),
      {"update_playerGuild_currency", guildId, playerId});
}
auto GuildsService::MemberMetaGet(GuildId guildId, Pid playerId, MaybeNames metaNames) -> ResultTask<Values> {
  return readData(newRequest(Get, "player/{}/guild/{}/meta{}", playerId, guildId, orAll(metaNames)), valuesIn);
}
auto GuildsService::MemberMetaUpdate(GuildId guildId, Pid playerId, Values metas) -> ResultTask<GuildPlayerBlob> {
  return reportAction(
      readRecord<GuildPlayerBlob>(newRequest(Put, "player/{}/guild/{}/meta", playerId, guildId).body(metas)),
      {"update_playerGuild_meta", guildId, playerId});
}
auto GuildsService::MemberMetaDelete(GuildId guildId, Pid playerId, Names metaNames) -> ResultTask<GuildPlayerBlob> {
  return reportAction(readRecord<GuildPlayerBlob>(
                          newRequest(Delete, "player/{}/guild/{}/meta/{}", playerId, guildId, joinedPart(metaNames))
                              .refuseUnless(!metaNames.empty(), "meta names cannot be null or empty")
                              .body(kEmptyBody)),
                      {"update_playerGuild_meta", guildId, playerId});
}

}  // namespace sdk
