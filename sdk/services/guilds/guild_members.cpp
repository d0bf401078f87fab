#include "sdk/services/guilds/guild_operations.h"

namespace sdk {

using namespace guilds;

auto GuildsService::MemberGet(GuildId guildId, Pid playerId, bool addPresence) -> Answer<GuildMemberBlob> {
  auto call = on(Get, "guild/{}/members/player/{}", guildId, playerId);
  return record<GuildMemberBlob>(withPresence(call, addPresence));
}
auto GuildsService::MemberAdd(GuildId guildId, Pid playerId) -> Answer<Members> {
  return acted(created(on(Put, "guild/{}/members/player/{}", guildId, playerId).body(kNothing), membersIn),
               {"add_member", guildId, playerId}, countMembers);
}
auto GuildsService::MemberRemove(GuildId guildId, Pid playerId) -> Answer<Members> {
  const auto session = client_ ? client_->Session() : nullptr;
  const bool isOwn = session && session->PlayerId() == playerId;
  return acted(read(on(Delete, "guild/{}/members/player/{}", guildId, playerId).body(kNothing),
                    [](const Value& data) {  // null: the last member has left
                      return data.isNull() ? Members() : membersIn(data);
                    }),
               {isOwn ? "leave_guild" : "kick_out", guildId, playerId}, countMembers);
}
auto GuildsService::MembersBanned(GuildId guildId) -> Answer<std::vector<Pid>> {
  return read(on(Get, "guild/{}/members/banned", guildId), bannedIn);
}
auto GuildsService::MemberBan(GuildId guildId, Pid playerId) -> Done {
  return acted(on(Put, "guild/{}/members/player/{}/banned", guildId, playerId).body(kNothing).check(),
               {"ban_player", guildId, playerId});
}
auto GuildsService::MemberUnban(GuildId guildId, Pid playerId) -> Answer<std::vector<Pid>> {
  return acted(read(on(Delete, "guild/{}/members/player/{}/banned", guildId, playerId).body(kNothing), bannedIn),
               {"unban_player", guildId, playerId});
}
auto GuildsService::MemberRoleAdd(GuildId guildId, Pid playerId, std::string role) -> Done {
  return acted(on(Put, "guild/{}/members/player/{}/role/{}", guildId, playerId, role)
                   .must(!role.empty(), "role cannot be null or empty")
                   .body(kNothing)
                   .check(),
               {"add_role", guildId, playerId, role});
}
auto GuildsService::MemberRoleRemove(GuildId guildId, Pid playerId, std::string role) -> Done {
  return acted(on(Delete, "guild/{}/members/player/{}/role/{}", guildId, playerId, role)
                   .must(!role.empty(), "role cannot be null or empty")
                   .body(kNothing)
                   .check(),
               {"remove_role", guildId, playerId, role});
}
auto GuildsService::MemberCurrenciesGet(GuildId guildId, Pid playerId, MaybeNames currencies) -> Answer<Amounts> {
  return amounts(on(Get, "player/{}/guild/{}/currencies{}", playerId, guildId, orAll(currencies)));
}
auto GuildsService::MemberCurrenciesUpdate(GuildId guildId, Pid playerId, Amounts currencyValues)
    -> Answer<GuildPlayerBlob> {
  return acted(
      record<GuildPlayerBlob>(on(Put, "player/{}/guild/{}/currencies", playerId, guildId).body(toJson(currencyValues))),
      {"update_playerGuild_currency", guildId, playerId});
}
auto GuildsService::MemberCurrenciesDelete(GuildId guildId, Pid playerId, Names currencies) -> Answer<GuildPlayerBlob> {
  return acted(
      record<GuildPlayerBlob>(on(Delete, "player/{}/guild/{}/currencies/{}", playerId, guildId, joinedPart(currencies))
                                  .must(!currencies.empty(), "currencies cannot be null or empty")
                                  .body(kNothing)),
      {"update_playerGuild_currency", guildId, playerId});
}
auto GuildsService::MemberCurrenciesTransaction(GuildId guildId, Pid playerId, Transactions transactions)
    -> Answer<GuildPlayerBlob> {
  return acted(record<GuildPlayerBlob>(on(Post, "player/{}/guild/{}/currencies/transaction", playerId, guildId)
                                           .must(!transactions.empty(), "transactions cannot be null or empty")
                                           .body(toJson(transactions))),
               {"update_playerGuild_currency", guildId, playerId});
}
auto GuildsService::MemberMetaGet(GuildId guildId, Pid playerId, MaybeNames metaNames) -> Answer<Values> {
  return read(on(Get, "player/{}/guild/{}/meta{}", playerId, guildId, orAll(metaNames)), valuesIn);
}
auto GuildsService::MemberMetaUpdate(GuildId guildId, Pid playerId, Values metas) -> Answer<GuildPlayerBlob> {
  return acted(record<GuildPlayerBlob>(on(Put, "player/{}/guild/{}/meta", playerId, guildId).body(metas)),
               {"update_playerGuild_meta", guildId, playerId});
}
auto GuildsService::MemberMetaDelete(GuildId guildId, Pid playerId, Names metaNames) -> Answer<GuildPlayerBlob> {
  return acted(
      record<GuildPlayerBlob>(on(Delete, "player/{}/guild/{}/meta/{}", playerId, guildId, joinedPart(metaNames))
                                  .must(!metaNames.empty(), "meta names cannot be null or empty")
                                  .body(kNothing)),
      {"update_playerGuild_meta", guildId, playerId});
}

}  // namespace sdk
