#include "sdk/services/guilds/guilds_client.h"

#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/tasks/remote_log/package_info.h"

template <>
struct sdk::ServiceErrors<sdk::GuildError> {
  using enum sdk::GuildError;
  static constexpr sdk::GuildError unknown = Unknown, internal = Internal, refused = InvalidParameters;
  // In the order in which they are looked for.
  static constexpr sdk::ServiceError<sdk::GuildError> table[] = {
      {"EXCEPTION", Exception},
      {"APPLICATION_NOT_FOUND", ApplicationNotFound},
      {"PLAYER_NOT_FOUND", PlayerNotFound},
      {"GUILD_IS_INACTIVE", GuildIsInactive},
      {"GUILD_NOT_FOUND", GuildNotFound},
      {"PLAYER_IN_ANOTHER_GUILD", PlayerInAnotherGuild},
      {"PERMISSION_DENIED", PermissionDenied},
      {"INVALID_AUTH_ROLES_MISMATCH", InvalidAuthRolesMismatch},
      {"INVALID_PARAMETERS", InvalidParameters},
      {"GUILD_NAME_IN_USE", GuildNameInUse},
      {"PLAYER_WAS_NOT_REQUESTED", PlayerWasNotRequested},
      {"PLAYER_WAS_NOT_INVITED", PlayerWasNotInvited},
      {"PLAYER_NOT_IN_GUILD", PlayerNotInGuild},
      {"GUILD_INVALID_ROLE", GuildInvalidRole},
      {"PLAYER_ALREADY_IN_GUILD", PlayerAlreadyInGuild},
      {"GUILD_MEMBER_NOT_FOUND", GuildMemberNotFound},
      {"PLAYER_WAS_BANNED", PlayerWasBanned},
      {"PLAYER_IS_NOT_BANNED", PlayerIsNotBanned},
      {"INVALID_ARGUEMENT", InvalidArgument},
      {"GUILD_IS_FULL", GuildIsFull},
      {"VALUE_TEST_FAILURE", ValueTestError},
      {"PLAYER_ALREADY_INVITED", PlayerAlreadyInvited},
      {"PLAYER_ALREADY_REQUESTED", PlayerAlreadyRequested}};
};

namespace sdk {

using base::Value;
using Util = CollectionsUtil;
using Operation = ServiceOperation<GuildError>;
using enum WebMethod;

namespace {

const std::string kNothing = "{}";

// ---- paths ----------------------------------------------------------------------------------------------------------

// "/a,b" behind a path; nothing where all are meant.
PlainPart orAll(const guilds::MaybeNames& names) { return {names ? "/" + joinedPart(*names).text : ""}; }

Operation& withPresence(Operation& call, bool presence, bool memberMeta = false) {
  if (presence) call.query("addition", std::string("presence"));
  if (memberMeta) call.query("addition", std::string("memberMeta"));
  return call;
}

// ---- answers: {"status":"success","code":…,"message":…,"data":…} ----------------------------------------------------

Value dataIn(const base::OptText& reply, std::string* code = nullptr) {
  const Value all = readJson(reply.value_or(""));
  const auto text = [&](const char* key) { return Util::GetString(all, key); };
  if (!all.isMap()) throw base::BadFormat("EXCEPTION - Unable to parse guild response json. Not object.");
  if (text("status") != "success") throw base::BadOperation(text("code") + " - " + text("message"));
  if (code) *code = text("code");
  return all["data"];
}

template <class F>
auto read(const Operation& call, F reader) {
  return call.readText([reader](const base::OptText& reply) { return reader(dataIn(reply)); });
}
template <class T>
auto record(const Operation& call) {
  return read(call, [](const Value& data) {
    auto made = fromJson<T>(data);
    if (!made) throw base::NoObject("The answer is empty.");
    return std::move(*made);
  });
}
template <class T>
auto listOf(const Operation& call) {
  return read(call, [](const Value& data) { return fromJson<std::vector<T>>(data).value_or(std::vector<T>()); });
}

// An answer without its list says nothing: nobody shall take it for "there are none".
template <class T>
std::vector<T> listIn(const Value& data, const char* name) {
  auto list = fromJson<std::vector<T>>(data[name]);
  if (!list) throw base::NoObject("The answer lacks its list.");
  return std::move(*list);
}

// The records under a name of the answer, by the id that each holds.
template <class T, class K>
auto byId(const Operation& call, const char* name, K T::*id) {
  return read(call, [name, id](const Value& data) {
    base::OrderedMap<K, T> all;
    std::vector<T> records = listIn<T>(data, name);
    for (T& one : records) {
      const K key = one.*id;
      all.set(key, std::move(one));
    }
    return all;
  });
}

// {"objects":[{"id":…,"location":…,"object":…}]}: only the first counts.
template <class F>
auto created(const Operation& call, F reader) {
  return read(call, [reader](const Value& data) {
    const auto& objects = data["objects"].asList();
    if (objects.empty()) throw base::NoObject("Nothing was made.");
    return reader(objects.front()["object"]);
  });
}

guilds::Members membersIn(const Value& data) { return listIn<GuildMemberView>(data, "members"); }
std::vector<Pid> bannedIn(const Value& data) {
  return fromJson<GuildMembersBannedView>(data).value_or(GuildMembersBannedView()).Banned;
}
// None at all is an answer, too.
auto amounts(const Operation& call) {
  return read(call, [](const Value& data) { return fromJson<guilds::Amounts>(data).value_or(guilds::Amounts()); });
}
Value valuesIn(const Value& data) {
  if (!data.isNull()) data.asMap();  // nothing else will do
  return data;
}

void countMembers(GuildAct& act, const guilds::Members& members) {
  act.MemberCount = static_cast<int64_t>(members.size());
}

Value answerTo(bool accept) { return Value::map({{"action", accept ? "accept" : "decline"}}); }

}  // namespace

GuildsService::GuildsService(ServiceClientPtr serviceClient) : client_(std::move(serviceClient)) {
  PackageInfo::Register("Qorvane.Qdk.Services.Guilds", "2.1.1");
  PackageInfo::Register("Qorvane.Qdk.Services.Guilds.Tessel", "1.0.9");
}

template <class... P>
Operation GuildsService::on(WebMethod method, std::string_view path, const P&... parts) const {
  return {client_, method, "guilds/v3/app/{app}/" + std::string(path), parts...};
}

template <class R, class Know>
Task<R> GuildsService::acted(Task<R> answer, GuildAct act, Know know) {
  answer.onEnd([this, alive = std::weak_ptr(alive_), answer, act = std::move(act), know]() mutable {
    if (alive.expired() || !answer.done() || !answer.value().PeekSuccessful()) return;
    if constexpr (!std::is_same_v<Know, std::nullptr_t>) know(act, answer.value().SuccessValue());
    if (act.Action == "create_guild") led_.insert(act.Guild);
    act.ByLeader = led_.contains(act.Guild);
    Acted.raise(act);
  });
  return answer;
}

template <class R, class F>
Task<R> GuildsService::learnt(Task<R> answer, F player) {
  answer.onEnd([this, alive = std::weak_ptr(alive_), answer, player] {
    if (alive.expired() || !answer.done() || !answer.value().PeekSuccessful()) return;
    const GuildPlayerBlob* known = player(answer.value().GetValueOrDefaultOnError());
    const auto session = client_ ? client_->Session() : nullptr;
    if (!known || !session || session->PlayerId() != known->PlayerId) return;
    led_.clear();
    for (const GuildMemberBlob& team : known->Guilds) {
      const auto roles = static_cast<int32_t>(team.Roles);
      if (roles & static_cast<int32_t>(GuildRole::Leader | GuildRole::Owner)) led_.insert(team.GuildId);
    }
  });
  return answer;
}

// ---- players --------------------------------------------------------------------------------------------------------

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
  return byId(withPresence(call, addPresence).body(toJson(playerIds)), "players", &GuildPlayerBlob::PlayerId);
}
auto GuildsService::PlayerGuildId(Pid playerId) -> Answer<GuildId> {
  return read(on(Get, "player/{}/guildid", playerId),
              [](const Value& data) { return GuildId(Util::GetStringOrThrow(data, "guildId")); });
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
        using enum RequestJoinGuildResponseCode;
        std::string code;
        dataIn(reply, &code);
        if (code == "REQUEST_JOIN_CLOSED_GUILD_CREATED") return RequestJoinClosedGuildCreated;
        if (code == "REQUEST_JOIN_OPEN_GUILD_CREATED") return RequestJoinOpenGuildCreated;
        if (code == "REQUEST_JOIN_INVITE_ACCEPT_SUCCEEDED") return RequestJoinInviteAcceptSucceeded;
        throw base::BadFormat(code);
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

// ---- teams ----------------------------------------------------------------------------------------------------------

auto GuildsService::GuildCreate(GuildCreateParameters parameters) -> Answer<GuildId> {
  static constexpr const char* joining[] = {"open", "close", "secret"};
  const GuildInviteStatus open = parameters.InviteStatus.value_or(GuildInviteStatus::Open);
  auto call = on(Post, "guild");
  if (!parameters.Locales.empty()) call.query("locales", joinedPart(parameters.Locales));
  return acted(
      read(call.body(toJson(parameters)), [](const Value& data) { return fromJson<GuildBlob>(data).value().GuildId; }),
      {.Action = "create_guild", .InviteStatus = joining[static_cast<size_t>(open)]},
      [](GuildAct& act, GuildId made) { act.Guild = made; });
}
auto GuildsService::GuildGet(GuildId guildId) -> Answer<GuildBlob> {
  return record<GuildBlob>(on(Get, "guild/{}", guildId));
}
auto GuildsService::GuildGetFull(GuildId guildId, bool addPresence, bool addMemberMeta) -> Answer<GuildBlobFull> {
  auto call = on(Get, "guild/{}/full", guildId);
  return record<GuildBlobFull>(withPresence(call, addPresence, addMemberMeta));
}
auto GuildsService::GuildGetFull(std::vector<GuildId> guildIds, bool addPresence, bool addMemberMeta)
    -> Answer<Map<GuildId, GuildBlobFull>> {
  auto call = on(Post, "batch/full");
  withPresence(call, addPresence, addMemberMeta).body(toJson(guildIds));
  return byId<GuildBlobFull>(call, "guildList", static_cast<GuildId GuildBlobFull::*>(&GuildBlob::GuildId));
}
auto GuildsService::GuildDelete(GuildId guildId) -> Done {
  return acted(on(Delete, "guild/{}", guildId).body(kNothing).check(), {"delete_guild", guildId});
}
auto GuildsService::GuildUpdate(GuildId guildId, GuildUpdateParameters parameters) -> Answer<GuildBlob> {
  return acted(record<GuildBlob>(on(Put, "guild/{}/attributes", guildId).body(toJson(parameters))),
               {"update_guild_attribute", guildId});
}
auto GuildsService::GuildMembers(GuildId guildId, Names roles, bool addPresence, bool addMemberMeta)
    -> Answer<Members> {
  const std::string names = joinedPart(roles).text;
  auto call = on(Get, "guild/{}/members{}", guildId, PlainPart{names.empty() ? "" : "/roles/" + names});
  return read(withPresence(call, addPresence, addMemberMeta), membersIn);
}
auto GuildsService::GuildMembers(std::vector<GuildId> guildIds, bool addPresence) -> Answer<Map<GuildId, Members>> {
  auto call = on(Post, "batch/members");
  return read(withPresence(call, addPresence).body(toJson(guildIds)), [](const Value& data) {
    Map<GuildId, Members> all;
    std::vector<GuildMembersView> teams = listIn<GuildMembersView>(data, "members");
    for (GuildMembersView& one : teams) all.set(one.GuildId, std::move(one.Members));
    return all;
  });
}
auto GuildsService::GuildInvitePlayer(GuildId guildId, Pid playerId) -> Done {
  return acted(on(Put, "player/{}/invite/guild/{}", playerId, guildId).body(kNothing).check(),
               {"invite_player", guildId, playerId});
}
auto GuildsService::GuildInvitePlayerCancel(GuildId guildId, Pid playerId) -> Done {
  return acted(on(Delete, "player/{}/invite/guild/{}", playerId, guildId).body(kNothing).check(),
               {"cancel_invite_player", guildId, playerId});
}
auto GuildsService::GuildInvitesSent(GuildId guildId) -> Answer<std::vector<Pid>> {
  return listOf<Pid>(on(Get, "guild/{}/invite", guildId));
}
auto GuildsService::GuildRequestsReceived(GuildId guildId) -> Answer<std::vector<Pid>> {
  return listOf<Pid>(on(Get, "guild/{}/request", guildId));
}
auto GuildsService::GuildRequestRespond(GuildId guildId, Pid playerId, bool accept) -> Done {
  return acted(on(Post, "guild/{}/request/player/{}", guildId, playerId).body(answerTo(accept)).check(),
               {accept ? "accept_request" : "decline_request", guildId, playerId});
}
auto GuildsService::GuildAttributesGet(GuildId guildId) -> Answer<GuildAttributes> {
  return record<GuildAttributes>(on(Get, "guild/{}/attributes", guildId));
}
auto GuildsService::GuildAttributesGet(GuildId guildId, Names attributes) -> Answer<Values> {
  return read(on(Get, "guild/{}/attributes/{}", guildId, joinedPart(attributes)), valuesIn);
}
auto GuildsService::GuildAttributesUpdate(GuildId guildId, Values attributeValues) -> Answer<GuildBlob> {
  return acted(record<GuildBlob>(on(Put, "guild/{}/attributes", guildId).body(attributeValues)),
               {"update_guild_attribute", guildId});
}
auto GuildsService::GuildAttributesUpdate(GuildId guildId, GuildAttributesUpdateParameters attributeValues)
    -> Answer<GuildBlob> {
  return acted(record<GuildBlob>(on(Put, "guild/{}/attributes", guildId).body(toJson(attributeValues))),
               {"update_guild_attribute", guildId});
}
auto GuildsService::GuildCurrenciesGet(GuildId guildId, MaybeNames currencies) -> Answer<Amounts> {
  return amounts(on(Get, "guild/{}/currencies{}", guildId, orAll(currencies)));
}
auto GuildsService::GuildCurrenciesUpdate(GuildId guildId, Amounts currencyValues) -> Answer<GuildBlob> {
  return acted(record<GuildBlob>(on(Put, "guild/{}/currencies", guildId).body(toJson(currencyValues))),
               {"update_guild_currency", guildId});
}
auto GuildsService::GuildCurrenciesTransaction(GuildId guildId, Transactions transactions)
    -> Answer<std::vector<GuildCurrencyTransactionResult>> {
  using Results = std::vector<GuildCurrencyTransactionResult>;
  return acted(created(on(Post, "guild/{}/currencies/transaction", guildId)
                           .must(!transactions.empty(), "transactions cannot be null or empty")
                           .body(toJson(transactions)),
                       [](const Value& made) { return fromJson<Results>(made).value_or(Results()); }),
               {"update_guild_currency", guildId});
}
auto GuildsService::GuildMetaGet(GuildId guildId, MaybeNames metaNames) -> Answer<Values> {
  return read(on(Get, "guild/{}/meta{}", guildId, orAll(metaNames)), valuesIn);
}
auto GuildsService::GuildMetaGet(std::vector<GuildId> guildIds) -> Answer<Map<GuildId, Values>> {
  return read(on(Post, "batch/meta").must(!guildIds.empty(), "guildIds cannot be null or empty").body(toJson(guildIds)),
              [](const Value& data) {
                Map<GuildId, Values> all;
                if (!data["metaList"].isList()) return all;
                for (const Value& one : data["metaList"].asList()) {
                  if (one["guildId"].isText() && one["meta"].isMap())
                    all.set(GuildId(one["guildId"].asText()), one["meta"]);
                }
                return all;
              });
}
auto GuildsService::GuildMetaGroupGet(GuildId guildId, std::string metaGroup, Names metaNames) -> Answer<Values> {
  return read(on(Get, "guild/{}/meta/{}/{}", guildId, metaGroup, joinedPart(metaNames))
                  .must(!metaGroup.empty(), "metaGroup cannot be null or empty")
                  .must(!metaNames.empty(), "metaNames cannot be null or empty"),
              valuesIn);
}
auto GuildsService::GuildMetaUpdate(GuildId guildId, Values metas) -> Answer<GuildBlob> {
  return acted(record<GuildBlob>(on(Put, "guild/{}/meta", guildId).body(metas)), {"update_guild_meta", guildId});
}
auto GuildsService::GuildMetaDelete(GuildId guildId, Names metaNames) -> Answer<GuildBlob> {
  return acted(record<GuildBlob>(on(Delete, "guild/{}/meta/{}", guildId, joinedPart(metaNames))
                                     .must(!metaNames.empty(), "metaNames cannot be null or empty")
                                     .body(kNothing)),
               {"update_guild_meta", guildId});
}
auto GuildsService::GuildMetaPatch(GuildId guildId, std::vector<JsonPatchOperation> operations) -> Answer<GuildBlob> {
  return acted(record<GuildBlob>(on(Patch, "guild/{}/meta", guildId)
                                     .headers({{"Content-Type", std::string(JsonPatchOperationUtil::MediaType)}})
                                     .body(JsonPatchOperationUtil::ToJson(operations).ToString())),
               {"update_guild_meta", guildId});
}

// ---- members --------------------------------------------------------------------------------------------------------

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
                    [](const Value& data) {  // none: the last one has gone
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

// ---- finding one ----------------------------------------------------------------------------------------------------

auto GuildsService::Search(guilds::SearchParameters parameters) -> Answer<GuildSearch> {
  auto call = on(Get, "guild/search");
  const auto text = [&](const char* name, const std::string& value) { call.query(name, value); };
  text("search", parameters.Search.empty() ? "*" : parameters.Search);
  call.query("limit", parameters.Limit).query("offset", parameters.Offset);
  if (parameters.CustomFields) text("customFields", jsonText(toJson(*parameters.CustomFields)));
  if (parameters.CustomRanges) text("customRanges", jsonText(toJson(*parameters.CustomRanges)));
  if (!parameters.SortFields.empty()) {
    Value fields = Value::list();
    for (const auto& [field, order] : parameters.SortFields)
      fields.asList().push_back(Value::map({{field, order == GuildFieldSort::Descending ? "DESC" : "ASC"}}));
    text("sortFields", jsonText(fields));
  }
  if (parameters.ResultFormat) {
    static constexpr const char* formats[] = {"GUILD", "MEMBERS", "FULL"};
    text("resultFormat", formats[static_cast<size_t>(*parameters.ResultFormat)]);
  }
  if (parameters.Flags) text("flags", jsonText(toJson(*parameters.Flags)));
  withPresence(call, parameters.AddPresence);
  if (parameters.Escape) call.query("escape", true);
  return record<GuildSearch>(call);
}

auto GuildsService::RecommendedGuilds(std::optional<int32_t> limit, std::optional<int32_t> offset, Values contextValues,
                                      std::optional<Pid> appAuthPid) -> Answer<std::vector<GuildBlob>> {
  const auto session = client_ ? client_->Session() : nullptr;
  auto call = on(Post, "player/{}/recommendation", appAuthPid ? *appAuthPid : session ? session->PlayerId() : Pid());
  call.Checks.HasUserOrInternalAuth(client_.get(), appAuthPid);
  call.query("limit", limit).query("offset", offset);
  return listOf<GuildBlob>(call.with("context", contextValues.isMap() ? contextValues : Value::map()));
}

}  // namespace sdk
