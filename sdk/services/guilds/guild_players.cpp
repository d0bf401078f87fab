/*
 * Sends the requests about a player: the record, the guilds, join requests and invites, and the
 * player's own currencies and meta values outside any guild. Fetching a single record also goes
 * through rememberLedTeams, which updates the set of teams led by the session's player;
 * reportAction later reads that set for the actions reported here and in the member operations.
 * Changes are reported after they succeed, reads are not. Actions on currencies and meta values
 * carry no guild, since they belong to the player alone.
 */
#include "sdk/services/guilds/guild_operations.h"

namespace sdk {

using namespace guilds;

// The response may come without a user; the null pointer then leaves the remembered teams as they
// were.
auto GuildsService::PlayerStart(Pid playerId) -> ResultTask<GuildSessionStart> {
  return rememberLedTeams(ReadRecord<GuildSessionStart>(newRequest(Get, "player/{}/start", playerId)),
                          [](const GuildSessionStart& start) { return start.User ? &*start.User : nullptr; });
}
// The record is the result itself, so its address is enough. Whether it is the session's own
// player is checked in rememberLedTeams.
auto GuildsService::PlayerGet(Pid playerId, bool addPresence) -> ResultTask<GuildPlayerBlob> {
  auto call = newRequest(Get, "player/{}", playerId);
  return rememberLedTeams(ReadRecord<GuildPlayerBlob>(WithPresence(call, addPresence)),
                          [](const GuildPlayerBlob& player) { return &player; });
}
// Doesn't update the remembered teams, even if the session's player is among the records. The
// result is keyed by the id inside each record, not by the order of the request, so a caller
// should look players up and not count on positions.
auto GuildsService::PlayerGet(std::vector<Pid> playerIds, bool addPresence) -> ResultTask<Map<Pid, GuildPlayerBlob>> {
  auto call = newRequest(Post, "batch/player");
  return ReadById(WithPresence(call, addPresence).Body(ToJson(playerIds)), "BatchGuildPlayerBlob response", "players",
                  &GuildPlayerBlob::PlayerId);
}
// Throws if the response has no "guildId", so a player without a guild in that form comes out as
// an error and not as an empty id.
auto GuildsService::PlayerGuildId(Pid playerId) -> ResultTask<GuildId> {
  return ReadData(newRequest(Get, "player/{}/guildid", playerId), [](const Value& data) {
    LogUnknown(data, "PlayerGuildId response", {"guildId"});
    return GuildId(Util::GetStringOrThrow(data, "guildId"));
  });
}
// Reads its JSON by hand and tolerates gaps: without the list the map is empty, and a player
// missing from the response is missing from the map.
auto GuildsService::GetGuildIds(std::vector<Pid> playerIds) -> ResultTask<Map<Pid, std::vector<GuildId>>> {
  return ReadData(newRequest(Post, "batch/player/guildIds")
                      .RefuseUnless(!playerIds.empty(), "playerIds cannot be empty")
                      .Body(ToJson(playerIds)),
                  [](const Value& data) {
                    Map<Pid, std::vector<GuildId>> idsByPlayer;
                    if (!data["playerGuildIds"].isList()) return idsByPlayer;
                    for (const Value& entry : data["playerGuildIds"].asList()) {
                      std::vector<GuildId> ids;
                      for (const Value& id : entry["guildIds"].asList()) {
                        int64_t number = 0;
                        // The ids come as texts and must parse as whole numbers; others are
                        // skipped without an error. From ["12", "x", 7] only 12 is kept, since 7
                        // is not a text.
                        if (id.isText() && base::parse(id.asText(), number) == base::Parse::Ok)
                          ids.emplace_back(number);
                      }
                      // Set even if no id was usable, so a player can be present with an empty
                      // list.
                      idsByPlayer.set(Pid(entry["playerId"].asText()), std::move(ids));
                    }
                    return idsByPlayer;
                  });
}
// The outcome is in the response's code and not in its data, so this uses ReadText with
// ParseSuccess instead of ReadData, which passes on only the data.
auto GuildsService::PlayerRequestGuild(Pid playerId, GuildId guildId) -> ResultTask<RequestJoinGuildResponseCode> {
  return reportAction(newRequest(Put, "guild/{}/request/player/{}", guildId, playerId)
                          .Body(kEmptyBody)
                          .ReadText([](const base::OptText& response) {
                            const std::string code = GuildResponse::ParseSuccess(response).Code.value_or("");
                            const auto joined = base::parseName<RequestJoinGuildResponseCode>(code);
                            // A success with an unknown code is an error for the caller, and
                            // because of that no action is reported either.
                            if (!joined) throw base::BadFormat(code);
                            return *joined;
                          }),
                      {"request_to_join", guildId}, [](GuildAction& action, RequestJoinGuildResponseCode code) {
                        // The request may let the player in at once. Only
                        // RequestJoinClosedGuildCreated keeps the name "request_to_join"; any
                        // other known code is reported as "join".
                        if (code != RequestJoinGuildResponseCode::RequestJoinClosedGuildCreated) action.Name = "join";
                      });
}
// The same path as PlayerRequestGuild, with DELETE instead of PUT.
auto GuildsService::PlayerRequestGuildCancel(Pid playerId, GuildId guildId) -> Done {
  return reportAction(newRequest(Delete, "guild/{}/request/player/{}", guildId, playerId).Body(kEmptyBody).Send(),
                      {"cancel_request_to_join", guildId});
}
// An empty response means no open requests, as ReadList gives an empty list for it. The invites
// below work the same way.
auto GuildsService::PlayerRequestsSent(Pid playerId) -> ResultTask<std::vector<GuildId>> {
  return ReadList<GuildId>(newRequest(Get, "player/{}/request", playerId));
}
auto GuildsService::PlayerInvitesRecieved(Pid playerId) -> ResultTask<std::vector<GuildId>> {
  return ReadList<GuildId>(newRequest(Get, "player/{}/invite", playerId));
}
// One request for both answers; the flag sets the body through AnswerTo and also the name of the
// reported action, so the two can't disagree.
auto GuildsService::PlayerInviteRespond(Pid playerId, GuildId guildId, bool accept) -> Done {
  return reportAction(newRequest(Post, "player/{}/invite/guild/{}", playerId, guildId).Body(AnswerTo(accept)).Send(),
                      {accept ? "accept_invite" : "decline_invite", guildId});
}

// Without names it asks for all currencies. An empty response gives no amounts instead of an
// error.
auto GuildsService::PlayerCurrenciesGet(Pid playerId, MaybeNames currencies) -> ResultTask<Amounts> {
  return ReadAmounts(newRequest(Get, "player/{}/currencies{}", playerId, NamesOrAll(currencies)));
}
// The response is the player's whole record, and an empty one makes the call fail, in which case
// no action is reported.
auto GuildsService::PlayerCurrenciesUpdate(Pid playerId, Amounts currencyValues) -> ResultTask<GuildPlayerBlob> {
  return reportAction(
      ReadRecord<GuildPlayerBlob>(newRequest(Put, "player/{}/currencies", playerId).Body(ToJson(currencyValues))),
      {"update_player_currency"});
}
// An empty list is refused, since the path would end without naming a currency.
auto GuildsService::PlayerCurrenciesDelete(Pid playerId, Names currencies) -> ResultTask<GuildPlayerBlob> {
  return reportAction(
      ReadRecord<GuildPlayerBlob>(newRequest(Delete, "player/{}/currencies/{}", playerId, JoinNames(currencies))
                                      .RefuseUnless(!currencies.empty(), "currencies cannot be null or empty")
                                      .Body(kEmptyBody)),
      {"update_player_currency"});
}
// Posts all transactions in one body. The action has the same name as for update and delete and
// holds no amounts, so a listener that needs them must get them elsewhere.
auto GuildsService::PlayerCurrenciesTransaction(Pid playerId, Transactions transactions)
    -> ResultTask<GuildPlayerBlob> {
  return reportAction(
      ReadRecord<GuildPlayerBlob>(newRequest(Post, "player/{}/currencies/transaction", playerId)
                                      .RefuseUnless(!transactions.empty(), "transactions cannot be null or empty")
                                      .Body(ToJson(transactions))),
      {"update_player_currency"});
}
// The result is a map, or null if the response had no data; anything else throws in ValuesIn.
auto GuildsService::PlayerMetaGet(Pid playerId, MaybeNames metaNames) -> ResultTask<Values> {
  return ReadData(newRequest(Get, "player/{}/meta{}", playerId, NamesOrAll(metaNames)), ValuesIn);
}
auto GuildsService::PlayerMetaUpdate(Pid playerId, Values metas) -> ResultTask<GuildPlayerBlob> {
  return reportAction(ReadRecord<GuildPlayerBlob>(newRequest(Put, "player/{}/meta", playerId).Body(metas)),
                      {"update_player_meta"});
}
// To read all values the names may be left out, but to delete them they must be given.
auto GuildsService::PlayerMetaDelete(Pid playerId, Names metaNames) -> ResultTask<GuildPlayerBlob> {
  return reportAction(
      ReadRecord<GuildPlayerBlob>(newRequest(Delete, "player/{}/meta/{}", playerId, JoinNames(metaNames))
                                      .RefuseUnless(!metaNames.empty(), "metaNames cannot be null or empty")
                                      .Body(kEmptyBody)),
      {"update_player_meta"});
}

}  // namespace sdk
