#include "sdk/services/guilds/guild_operations.h"

namespace sdk {

using namespace guilds;

auto GuildsService::PlayerStart(Pid playerId) -> Answer<GuildSessionStart> {
  return learnt(record<GuildSessionStart>(on(Get, "player/{}/start", playerId)),
                [](const GuildSessionStart& start) { return start.User ? &*start.User : nullptr; });
}
auto GuildsService::PlayerGet(Pid playerId, bool addPresence) -> Answer<GuildPlayerBlob> {
  auto call = on(Get, "player/{}", playerId);
  return learnt(record<GuildPlayerBlob>(withPresence(call, addPresence)),
                [](const GuildPlayerBlob& player) { return &player; });
}
auto GuildsService::PlayerGet(std::vector<Pid> playerIds, bool addPresence) -> Answer<Map<Pid, GuildPlayerBlob>> {
  auto call = on(Post, "batch/player");
  return byId(withPresence(call, addPresence).body(toJson(playerIds)), "BatchGuildPlayerBlob response", "players",
              &GuildPlayerBlob::PlayerId);
}
auto GuildsService::PlayerGuildId(Pid playerId) -> Answer<GuildId> {
  return read(on(Get, "player/{}/guildid", playerId), [](const Value& data) {
    logUnknown(data, "PlayerGuildId response", {"guildId"});
    return GuildId(Util::GetStringOrThrow(data, "guildId"));
  });
}
auto GuildsService::GetGuildIds(std::vector<Pid> playerIds) -> Answer<Map<Pid, std::vector<GuildId>>> {
  return read(
      on(Post, "batch/player/guildIds").must(!playerIds.empty(), "playerIds cannot be empty").body(toJson(playerIds)),
      [](const Value& data) {
        Map<Pid, std::vector<GuildId>> all;
        if (!data["playerGuildIds"].isList()) return all;
        for (const Value& one : data["playerGuildIds"].asList()) {
          std::vector<GuildId> ids;
          for (const Value& id : one["guildIds"].asList()) {
            int64_t number = 0;
            if (id.isText() && base::parse(id.asText(), number) == base::Parse::Ok) ids.emplace_back(number);
          }
          all.set(Pid(one["playerId"].asText()), std::move(ids));
        }
        return all;
      });
}
auto GuildsService::PlayerRequestGuild(Pid playerId, GuildId guildId) -> Answer<RequestJoinGuildResponseCode> {
  return acted(
      on(Put, "guild/{}/request/player/{}", guildId, playerId).body(kNothing).readText([](const base::OptText& reply) {
        const std::string code = GuildResponse::Good(reply).Code.value_or("");
        const auto joined = base::parseName<RequestJoinGuildResponseCode>(code);
        if (!joined) throw base::BadFormat(code);
        return *joined;
      }),
      {"request_to_join", guildId}, [](GuildAct& act, RequestJoinGuildResponseCode code) {
        if (code != RequestJoinGuildResponseCode::RequestJoinClosedGuildCreated) act.Action = "join";
      });
}
auto GuildsService::PlayerRequestGuildCancel(Pid playerId, GuildId guildId) -> Done {
  return acted(on(Delete, "guild/{}/request/player/{}", guildId, playerId).body(kNothing).check(),
               {"cancel_request_to_join", guildId});
}
auto GuildsService::PlayerRequestsSent(Pid playerId) -> Answer<std::vector<GuildId>> {
  return listOf<GuildId>(on(Get, "player/{}/request", playerId));
}
auto GuildsService::PlayerInvitesRecieved(Pid playerId) -> Answer<std::vector<GuildId>> {
  return listOf<GuildId>(on(Get, "player/{}/invite", playerId));
}
auto GuildsService::PlayerInviteRespond(Pid playerId, GuildId guildId, bool accept) -> Done {
  return acted(on(Post, "player/{}/invite/guild/{}", playerId, guildId).body(answerTo(accept)).check(),
               {accept ? "accept_invite" : "decline_invite", guildId});
}

auto GuildsService::PlayerCurrenciesGet(Pid playerId, MaybeNames currencies) -> Answer<Amounts> {
  return amounts(on(Get, "player/{}/currencies{}", playerId, orAll(currencies)));
}
auto GuildsService::PlayerCurrenciesUpdate(Pid playerId, Amounts currencyValues) -> Answer<GuildPlayerBlob> {
  return acted(record<GuildPlayerBlob>(on(Put, "player/{}/currencies", playerId).body(toJson(currencyValues))),
               {"update_player_currency"});
}
auto GuildsService::PlayerCurrenciesDelete(Pid playerId, Names currencies) -> Answer<GuildPlayerBlob> {
  return acted(record<GuildPlayerBlob>(on(Delete, "player/{}/currencies/{}", playerId, joinedPart(currencies))
                                           .must(!currencies.empty(), "currencies cannot be null or empty")
                                           .body(kNothing)),
               {"update_player_currency"});
}
auto GuildsService::PlayerCurrenciesTransaction(Pid playerId, Transactions transactions) -> Answer<GuildPlayerBlob> {
  return acted(record<GuildPlayerBlob>(on(Post, "player/{}/currencies/transaction", playerId)
                                           .must(!transactions.empty(), "transactions cannot be null or empty")
                                           .body(toJson(transactions))),
               {"update_player_currency"});
}
auto GuildsService::PlayerMetaGet(Pid playerId, MaybeNames metaNames) -> Answer<Values> {
  return read(on(Get, "player/{}/meta{}", playerId, orAll(metaNames)), valuesIn);
}
auto GuildsService::PlayerMetaUpdate(Pid playerId, Values metas) -> Answer<GuildPlayerBlob> {
  return acted(record<GuildPlayerBlob>(on(Put, "player/{}/meta", playerId).body(metas)), {"update_player_meta"});
}
auto GuildsService::PlayerMetaDelete(Pid playerId, Names metaNames) -> Answer<GuildPlayerBlob> {
  return acted(record<GuildPlayerBlob>(on(Delete, "player/{}/meta/{}", playerId, joinedPart(metaNames))
                                           .must(!metaNames.empty(), "metaNames cannot be null or empty")
                                           .body(kNothing)),
               {"update_player_meta"});
}

}  // namespace sdk
