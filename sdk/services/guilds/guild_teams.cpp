#include "sdk/services/guilds/guild_operations.h"

namespace sdk {

using namespace guilds;

auto GuildsService::GuildCreate(GuildCreateParameters parameters) -> ResultTask<GuildId> {
  static constexpr const char* joining[] = {"open", "close", "secret"};
  const GuildInviteStatus open = parameters.InviteStatus.value_or(GuildInviteStatus::Open);
  auto call = newRequest(Post, "guild");
  if (!parameters.Locales.empty()) call.Query("locales", JoinNames(parameters.Locales));
  return reportAction(ReadData(call.Body(ToJson(parameters)),
                               [](const Value& data) { return FromJson<GuildBlob>(data).value().GuildId; }),
                      {.Name = "create_guild", .InviteStatus = joining[static_cast<size_t>(open)]},
                      [](GuildAction& action, GuildId guildId) { action.Guild = guildId; });
}
auto GuildsService::GuildGet(GuildId guildId) -> ResultTask<GuildBlob> {
  return ReadRecord<GuildBlob>(newRequest(Get, "guild/{}", guildId));
}
auto GuildsService::GuildGetFull(GuildId guildId, bool addPresence, bool addMemberMeta) -> ResultTask<GuildBlobFull> {
  auto call = newRequest(Get, "guild/{}/full", guildId);
  return ReadRecord<GuildBlobFull>(WithPresence(call, addPresence, addMemberMeta));
}
auto GuildsService::GuildGetFull(std::vector<GuildId> guildIds, bool addPresence, bool addMemberMeta)
    -> ResultTask<Map<GuildId, GuildBlobFull>> {
  auto call = newRequest(Post, "batch/full");
  WithPresence(call, addPresence, addMemberMeta).Body(ToJson(guildIds));
  return ReadById<GuildBlobFull>(call, "BatchGuildBlobFull response", "guildList",
                                 static_cast<GuildId GuildBlobFull::*>(&GuildBlob::GuildId));
}
auto GuildsService::GuildDelete(GuildId guildId) -> Done {
  return reportAction(newRequest(Delete, "guild/{}", guildId).Body(kEmptyBody).Send(), {"delete_guild", guildId});
}
auto GuildsService::GuildUpdate(GuildId guildId, GuildUpdateParameters parameters) -> ResultTask<GuildBlob> {
  return reportAction(ReadRecord<GuildBlob>(newRequest(Put, "guild/{}/attributes", guildId).Body(ToJson(parameters))),
                      {"update_guild_attribute", guildId});
}
auto GuildsService::GuildMembers(GuildId guildId, Names roles, bool addPresence, bool addMemberMeta)
    -> ResultTask<Members> {
  const std::string names = JoinNames(roles).text;
  auto call = newRequest(Get, "guild/{}/members{}", guildId, RawPathPart{names.empty() ? "" : "/roles/" + names});
  return ReadData(WithPresence(call, addPresence, addMemberMeta), MembersIn);
}
auto GuildsService::GuildMembers(std::vector<GuildId> guildIds, bool addPresence) -> ResultTask<Map<GuildId, Members>> {
  auto call = newRequest(Post, "batch/members");
  return ReadData(WithPresence(call, addPresence).Body(ToJson(guildIds)), [](const Value& data) {
    LogUnknown(data, "BatchGuildMembersView response", {"members"});
    Map<GuildId, Members> membersByGuild;
    std::vector<GuildMembersView> teams = ListIn<GuildMembersView>(data, "members");
    for (GuildMembersView& team : teams) membersByGuild.set(team.GuildId, std::move(team.Members));
    return membersByGuild;
  });
}
auto GuildsService::GuildInvitePlayer(GuildId guildId, Pid playerId) -> Done {
  return reportAction(newRequest(Put, "player/{}/invite/guild/{}", playerId, guildId).Body(kEmptyBody).Send(),
                      {"invite_player", guildId, playerId});
}
auto GuildsService::GuildInvitePlayerCancel(GuildId guildId, Pid playerId) -> Done {
  return reportAction(newRequest(Delete, "player/{}/invite/guild/{}", playerId, guildId).Body(kEmptyBody).Send(),
                      {"cancel_invite_player", guildId, playerId});
}
auto GuildsService::GuildInvitesSent(GuildId guildId) -> ResultTask<std::vector<Pid>> {
  return ReadList<Pid>(newRequest(Get, "guild/{}/invite", guildId));
}
auto GuildsService::GuildRequestsReceived(GuildId guildId) -> ResultTask<std::vector<Pid>> {
  return ReadList<Pid>(newRequest(Get, "guild/{}/request", guildId));
}
auto GuildsService::GuildRequestRespond(GuildId guildId, Pid playerId, bool accept) -> Done {
  return reportAction(newRequest(Post, "guild/{}/request/player/{}", guildId, playerId).Body(AnswerTo(accept)).Send(),
                      {accept ? "accept_request" : "decline_request", guildId, playerId});
}
auto GuildsService::GuildAttributesGet(GuildId guildId) -> ResultTask<GuildAttributes> {
  return ReadRecord<GuildAttributes>(newRequest(Get, "guild/{}/attributes", guildId));
}
auto GuildsService::GuildAttributesGet(GuildId guildId, Names attributes) -> ResultTask<Values> {
  return ReadData(newRequest(Get, "guild/{}/attributes/{}", guildId, JoinNames(attributes)), ValuesIn);
}
auto GuildsService::GuildAttributesUpdate(GuildId guildId, Values attributeValues) -> ResultTask<GuildBlob> {
  return reportAction(ReadRecord<GuildBlob>(newRequest(Put, "guild/{}/attributes", guildId).Body(attributeValues)),
                      {"update_guild_attribute", guildId});
}
auto GuildsService::GuildAttributesUpdate(GuildId guildId, GuildAttributesUpdateParameters attributeValues)
    -> ResultTask<GuildBlob> {
  return reportAction(
      ReadRecord<GuildBlob>(newRequest(Put, "guild/{}/attributes", guildId).Body(ToJson(attributeValues))),
      {"update_guild_attribute", guildId});
}
auto GuildsService::GuildCurrenciesGet(GuildId guildId, MaybeNames currencies) -> ResultTask<Amounts> {
  return ReadAmounts(newRequest(Get, "guild/{}/currencies{}", guildId, NamesOrAll(currencies)));
}
auto GuildsService::GuildCurrenciesUpdate(GuildId guildId, Amounts currencyValues) -> ResultTask<GuildBlob> {
  return reportAction(
      ReadRecord<GuildBlob>(newRequest(Put, "guild/{}/currencies", guildId).Body(ToJson(currencyValues))),
      {"update_guild_currency", guildId});
}
auto GuildsService::GuildCurrenciesTransaction(GuildId guildId, Transactions transactions)
    -> ResultTask<std::vector<GuildCurrencyTransactionResult>> {
  using Results = std::vector<GuildCurrencyTransactionResult>;
  return reportAction(ReadCreated(newRequest(Post, "guild/{}/currencies/transaction", guildId)
                                      .RefuseUnless(!transactions.empty(), "transactions cannot be null or empty")
                                      .Body(ToJson(transactions)),
                                  [](const Value& created) { return FromJson<Results>(created).value_or(Results()); }),
                      {"update_guild_currency", guildId});
}
auto GuildsService::GuildMetaGet(GuildId guildId, MaybeNames metaNames) -> ResultTask<Values> {
  return ReadData(newRequest(Get, "guild/{}/meta{}", guildId, NamesOrAll(metaNames)), ValuesIn);
}
auto GuildsService::GuildMetaGet(std::vector<GuildId> guildIds) -> ResultTask<Map<GuildId, Values>> {
  return ReadData(newRequest(Post, "batch/meta")
                      .RefuseUnless(!guildIds.empty(), "guildIds cannot be null or empty")
                      .Body(ToJson(guildIds)),
                  [](const Value& data) {
                    Map<GuildId, Values> metaByGuild;
                    if (!data.isMap()) return metaByGuild;
                    constexpr const char* record = "BatchGuildMetaGet response";
                    LogUnknown(data, record, {"metaList"});
                    if (!data["metaList"].isList()) return metaByGuild;
                    for (const Value& entry : data["metaList"].asList()) {
                      if (entry.isMap()) LogUnknown(entry, record, {"guildId", "meta"});
                      if (entry["guildId"].isText() && entry["meta"].isMap())
                        metaByGuild.set(GuildId(entry["guildId"].asText()), entry["meta"]);
                    }
                    return metaByGuild;
                  });
}
auto GuildsService::GuildMetaGroupGet(GuildId guildId, std::string metaGroup, Names metaNames) -> ResultTask<Values> {
  return ReadData(newRequest(Get, "guild/{}/meta/{}/{}", guildId, metaGroup, JoinNames(metaNames))
                      .RefuseUnless(!metaGroup.empty(), "metaGroup cannot be null or empty")
                      .RefuseUnless(!metaNames.empty(), "metaNames cannot be null or empty"),
                  ValuesIn);
}
auto GuildsService::GuildMetaUpdate(GuildId guildId, Values metas) -> ResultTask<GuildBlob> {
  return reportAction(ReadRecord<GuildBlob>(newRequest(Put, "guild/{}/meta", guildId).Body(metas)),
                      {"update_guild_meta", guildId});
}
auto GuildsService::GuildMetaDelete(GuildId guildId, Names metaNames) -> ResultTask<GuildBlob> {
  return reportAction(ReadRecord<GuildBlob>(newRequest(Delete, "guild/{}/meta/{}", guildId, JoinNames(metaNames))
                                                .RefuseUnless(!metaNames.empty(), "metaNames cannot be null or empty")
                                                .Body(kEmptyBody)),
                      {"update_guild_meta", guildId});
}
auto GuildsService::GuildMetaPatch(GuildId guildId, std::vector<JsonPatchOperation> operations)
    -> ResultTask<GuildBlob> {
  return reportAction(
      ReadRecord<GuildBlob>(newRequest(Patch, "guild/{}/meta", guildId)
                                .Headers({{"Content-Type", std::string(JsonPatchOperationUtil::MediaType)}})
                                .Body(JsonPatchOperationUtil::ToJson(operations).ToString())),
      {"update_guild_meta", guildId});
}

}  // namespace sdk
