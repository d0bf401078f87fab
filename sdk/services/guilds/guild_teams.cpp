#include "sdk/services/guilds/guild_operations.h"

namespace sdk {

using namespace guilds;

auto GuildsService::GuildCreate(GuildCreateParameters parameters) -> ResultTask<GuildId> {
  static constexpr const char* joining[] = {"open", "close", "secret"};
  const GuildInviteStatus open = parameters.InviteStatus.value_or(GuildInviteStatus::Open);
  auto call = newRequest(Post, "guild");
  if (!parameters.Locales.empty()) call.query("locales", joinedPart(parameters.Locales));
  return reportAction(readData(call.body(ToJson(parameters)),
                               [](const Value& data) { return FromJson<GuildBlob>(data).value().GuildId; }),
                      {.Name = "create_guild", .InviteStatus = joining[static_cast<size_t>(open)]},
                      [](GuildAction& action, GuildId guildId) { action.Guild = guildId; });
}
auto GuildsService::GuildGet(GuildId guildId) -> ResultTask<GuildBlob> {
  return readRecord<GuildBlob>(newRequest(Get, "guild/{}", guildId));
}
auto GuildsService::GuildGetFull(GuildId guildId, bool addPresence, bool addMemberMeta) -> ResultTask<GuildBlobFull> {
  auto call = newRequest(Get, "guild/{}/full", guildId);
  return readRecord<GuildBlobFull>(withPresence(call, addPresence, addMemberMeta));
}
auto GuildsService::GuildGetFull(std::vector<GuildId> guildIds, bool addPresence, bool addMemberMeta)
    -> ResultTask<Map<GuildId, GuildBlobFull>> {
  auto call = newRequest(Post, "batch/full");
  withPresence(call, addPresence, addMemberMeta).body(ToJson(guildIds));
  return readById<GuildBlobFull>(call, "BatchGuildBlobFull response", "guildList",
                                 static_cast<GuildId GuildBlobFull::*>(&GuildBlob::GuildId));
}
auto GuildsService::GuildDelete(GuildId guildId) -> Done {
  return reportAction(newRequest(Delete, "guild/{}", guildId).body(kEmptyBody).check(), {"delete_guild", guildId});
}
auto GuildsService::GuildUpdate(GuildId guildId, GuildUpdateParameters parameters) -> ResultTask<GuildBlob> {
  return reportAction(readRecord<GuildBlob>(newRequest(Put, "guild/{}/attributes", guildId).body(ToJson(parameters))),
                      {"update_guild_attribute", guildId});
}
auto GuildsService::GuildMembers(GuildId guildId, Names roles, bool addPresence, bool addMemberMeta)
    -> ResultTask<Members> {
  const std::string names = joinedPart(roles).text;
  auto call = newRequest(Get, "guild/{}/members{}", guildId, RawPathPart{names.empty() ? "" : "/roles/" + names});
  return readData(withPresence(call, addPresence, addMemberMeta), membersIn);
}
auto GuildsService::GuildMembers(std::vector<GuildId> guildIds, bool addPresence) -> ResultTask<Map<GuildId, Members>> {
  auto call = newRequest(Post, "batch/members");
  return readData(withPresence(call, addPresence).body(ToJson(guildIds)), [](const Value& data) {
    logUnknown(data, "BatchGuildMembersView response", {"members"});
    Map<GuildId, Members> membersByGuild;
    std::vector<GuildMembersView> teams = listIn<GuildMembersView>(data, "members");
    for (GuildMembersView& team : teams) membersByGuild.set(team.GuildId, std::move(team.Members));
    return membersByGuild;
  });
}
auto GuildsService::GuildInvitePlayer(GuildId guildId, Pid playerId) -> Done {
  return reportAction(newRequest(Put, "player/{}/invite/guild/{}", playerId, guildId).body(kEmptyBody).check(),
                      {"invite_player", guildId, playerId});
}
auto GuildsService::GuildInvitePlayerCancel(GuildId guildId, Pid playerId) -> Done {
  return reportAction(newRequest(Delete, "player/{}/invite/guild/{}", playerId, guildId).body(kEmptyBody).check(),
                      {"cancel_invite_player", guildId, playerId});
}
auto GuildsService::GuildInvitesSent(GuildId guildId) -> ResultTask<std::vector<Pid>> {
  return readList<Pid>(newRequest(Get, "guild/{}/invite", guildId));
}
auto GuildsService::GuildRequestsReceived(GuildId guildId) -> ResultTask<std::vector<Pid>> {
  return readList<Pid>(newRequest(Get, "guild/{}/request", guildId));
}
auto GuildsService::GuildRequestRespond(GuildId guildId, Pid playerId, bool accept) -> Done {
  return reportAction(newRequest(Post, "guild/{}/request/player/{}", guildId, playerId).body(answerTo(accept)).check(),
                      {accept ? "accept_request" : "decline_request", guildId, playerId});
}
auto GuildsService::GuildAttributesGet(GuildId guildId) -> ResultTask<GuildAttributes> {
  return readRecord<GuildAttributes>(newRequest(Get, "guild/{}/attributes", guildId));
}
auto GuildsService::GuildAttributesGet(GuildId guildId, Names attributes) -> ResultTask<Values> {
  return readData(newRequest(Get, "guild/{}/attributes/{}", guildId, joinedPart(attributes)), valuesIn);
}
auto GuildsService::GuildAttributesUpdate(GuildId guildId, Values attributeValues) -> ResultTask<GuildBlob> {
  return reportAction(readRecord<GuildBlob>(newRequest(Put, "guild/{}/attributes", guildId).body(attributeValues)),
                      {"update_guild_attribute", guildId});
}
auto GuildsService::GuildAttributesUpdate(GuildId guildId, GuildAttributesUpdateParameters attributeValues)
    -> ResultTask<GuildBlob> {
  return reportAction(
      readRecord<GuildBlob>(newRequest(Put, "guild/{}/attributes", guildId).body(ToJson(attributeValues))),
      {"update_guild_attribute", guildId});
}
auto GuildsService::GuildCurrenciesGet(GuildId guildId, MaybeNames currencies) -> ResultTask<Amounts> {
  return readAmounts(newRequest(Get, "guild/{}/currencies{}", guildId, orAll(currencies)));
}
auto GuildsService::GuildCurrenciesUpdate(GuildId guildId, Amounts currencyValues) -> ResultTask<GuildBlob> {
  return reportAction(
      readRecord<GuildBlob>(newRequest(Put, "guild/{}/currencies", guildId).body(ToJson(currencyValues))),
      {"update_guild_currency", guildId});
}
auto GuildsService::GuildCurrenciesTransaction(GuildId guildId, Transactions transactions)
    -> ResultTask<std::vector<GuildCurrencyTransactionResult>> {
  using Results = std::vector<GuildCurrencyTransactionResult>;
  return reportAction(readCreated(newRequest(Post, "guild/{}/currencies/transaction", guildId)
                                      .refuseUnless(!transactions.empty(), "transactions cannot be null or empty")
                                      .body(ToJson(transactions)),
                                  [](const Value& created) { return FromJson<Results>(created).value_or(Results()); }),
                      {"update_guild_currency", guildId});
}
auto GuildsService::GuildMetaGet(GuildId guildId, MaybeNames metaNames) -> ResultTask<Values> {
  return readData(newRequest(Get, "guild/{}/meta{}", guildId, orAll(metaNames)), valuesIn);
}
auto GuildsService::GuildMetaGet(std::vector<GuildId> guildIds) -> ResultTask<Map<GuildId, Values>> {
  return readData(newRequest(Post, "batch/meta")
                      .refuseUnless(!guildIds.empty(), "guildIds cannot be null or empty")
                      .body(ToJson(guildIds)),
                  [](const Value& data) {
                    Map<GuildId, Values> metaByGuild;
                    if (!data.isMap()) return metaByGuild;
                    constexpr const char* record = "BatchGuildMetaGet response";
                    logUnknown(data, record, {"metaList"});
                    if (!data["metaList"].isList()) return metaByGuild;
                    for (const Value& entry : data["metaList"].asList()) {
                      if (entry.isMap()) logUnknown(entry, record, {"guildId", "meta"});
                      if (entry["guildId"].isText() && entry["meta"].isMap())
                        metaByGuild.set(GuildId(entry["guildId"].asText()), entry["meta"]);
                    }
                    return metaByGuild;
                  });
}
auto GuildsService::GuildMetaGroupGet(GuildId guildId, std::string metaGroup, Names metaNames) -> ResultTask<Values> {
  return readData(newRequest(Get, "guild/{}/meta/{}/{}", guildId, metaGroup, joinedPart(metaNames))
                      .refuseUnless(!metaGroup.empty(), "metaGroup cannot be null or empty")
                      .refuseUnless(!metaNames.empty(), "metaNames cannot be null or empty"),
                  valuesIn);
}
auto GuildsService::GuildMetaUpdate(GuildId guildId, Values metas) -> ResultTask<GuildBlob> {
  return reportAction(readRecord<GuildBlob>(newRequest(Put, "guild/{}/meta", guildId).body(metas)),
                      {"update_guild_meta", guildId});
}
auto GuildsService::GuildMetaDelete(GuildId guildId, Names metaNames) -> ResultTask<GuildBlob> {
  return reportAction(readRecord<GuildBlob>(newRequest(Delete, "guild/{}/meta/{}", guildId, joinedPart(metaNames))
                                                .refuseUnless(!metaNames.empty(), "metaNames cannot be null or empty")
                                                .body(kEmptyBody)),
                      {"update_guild_meta", guildId});
}
auto GuildsService::GuildMetaPatch(GuildId guildId, std::vector<JsonPatchOperation> operations)
    -> ResultTask<GuildBlob> {
  return reportAction(
      readRecord<GuildBlob>(newRequest(Patch, "guild/{}/meta", guildId)
                                .headers({{"Content-Type", std::string(JsonPatchOperationUtil::MediaType)}})
                                .body(JsonPatchOperationUtil::ToJson(operations).ToString())),
      {"update_guild_meta", guildId});
}

}  // namespace sdk
