// Helpers for the operations of the teams client; only for its own source files and for the older names in sdk/forms.
#pragma once

#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/services/guilds/guilds_client.h"

// Has to be visible wherever a ServiceOperation with GuildError is used, which is why it stands
// before the Operation alias.
template <>
struct sdk::ServiceErrors<sdk::GuildError> {
  using enum sdk::GuildError;
  static constexpr sdk::GuildError unknown = Unknown, internal = Internal, refused = InvalidParameters;
  // Searched in this order.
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

namespace sdk::guilds {

using base::Value;
using Util = CollectionsUtil;
using Operation = ServiceOperation<GuildError>;
using enum WebMethod;

// The body of changes that have nothing to send but their path: an empty JSON object. Inline, so
// that the source files share one string.
inline const std::string kEmptyBody = "{}";

// ---- paths ----------------------------------------------------------------------------------------------------------

// "/a,b" at the end of a path; empty for all.
RawPathPart NamesOrAll(const MaybeNames& names);
// Changes the given request and returns the same one, so the request must be a variable that
// outlives the use of the result.
Operation& WithPresence(Operation& call, bool addsPresence, bool addsMemberMeta = false);

base::OptText TextOf(GuildFieldSort order);      // "ASC"; empty for an unknown value, which is logged
base::OptText TextOf(GuildResultFormat format);  // "GUILD"

// ---- responses: {"status":"success","code":…,"message":…,"data":…} --------------------------------------------------

struct GuildResponse {
  // Optional, so that a member missing from the response differs from an empty text.
  base::OptText Status, Code, Message;
  // Can be null even on success. Each reader decides what that means: ReadRecord throws,
  // ReadAmounts gives no amounts and ValuesIn passes it on.
  Value Data;
  static GuildResponse Parse(const base::OptText& json);
  static GuildResponse ParseSuccess(const base::OptText& json);  // throws unless the status is "success"
};

// The common way from a response to a result: the reader runs only after ParseSuccess has accepted
// the status. It is captured by value, as the response comes later. The data belongs to a
// temporary that ends with this call, so a reader must return its own values and no references
// into it.
template <class F>
auto ReadData(const Operation& call, F reader) {
  return call.ReadText(
      [reader](const base::OptText& response) { return reader(GuildResponse::ParseSuccess(response).Data); });
}
// For operations where a success without a record makes no sense, so an empty one throws.
template <class T>
auto ReadRecord(const Operation& call) {
  return ReadData(call, [](const Value& data) {
    auto record = FromJson<T>(data);
    if (!record) throw base::NoObject("The response is empty.");
    return std::move(*record);
  });
}
// Here an empty response is valid and gives an empty list, in contrast to ListIn.
template <class T>
auto ReadList(const Operation& call) {
  return ReadData(call, [](const Value& data) { return FromJson<std::vector<T>>(data).value_or(std::vector<T>()); });
}

// For JSON that is read by hand: logs its unknown members.
void LogUnknown(const Value& json, const char* record, std::initializer_list<std::string_view> knownKeys);

// Throws if the list is missing, as that does not mean an empty one.
template <class T>
std::vector<T> ListIn(const Value& data, const char* name) {
  auto list = FromJson<std::vector<T>>(data[name]);
  if (!list) throw base::NoObject("The response lacks its list.");
  return std::move(*list);
}

// The records under a name of the response, keyed by their ids.
template <class T, class K>
auto ReadById(const Operation& call, const char* record, const char* name, K T::*id) {
  // The last parameter is a pointer to the member that holds the key, such as
  // &GuildPlayerBlob::PlayerId, so one function serves any record type.
  return ReadData(call, [record, name, id](const Value& data) {
    LogUnknown(data, record, {name});
    base::OrderedMap<K, T> byId;
    std::vector<T> records = ListIn<T>(data, name);
    for (T& item : records) {
      // Copied before the record is moved, since the key is part of that record.
      const K key = item.*id;
      byId.set(key, std::move(item));
    }
    return byId;
  });
}

// From {"objects":[{"id":…,"location":…,"object":…}]}: only the first is used. Null if nothing was created.
Value FirstCreated(const Value& data);
// The reader sees only the content of "object"; the id and location around it are dropped. Nothing
// created is an error here, although FirstCreated itself accepts it.
template <class F>
auto ReadCreated(const Operation& call, F reader) {
  return ReadData(call, [reader](const Value& data) {
    const Value created = FirstCreated(data);
    if (created.isNull()) throw base::NoObject("The response lacks the created object.");
    return reader(created["object"]);
  });
}

Members MembersIn(const Value& data);
std::vector<Pid> BannedIn(const Value& data);
Task<Result<Amounts, GuildError>> ReadAmounts(const Operation& call);  // an empty response is valid
Value ValuesIn(const Value& data);                                     // a map or null
void CountMembers(GuildAction& action, const Members& members);

// The body for a reply to an invitation or request: {"action":"accept"} or {"action":"decline"}.
Value AnswerTo(bool accepts);

}  // namespace sdk::guilds

namespace sdk {

// Puts the common prefix before the path; the parts are for the {} placeholders in their order,
// while {app} is not among them. With guild 42, "guild/{}/members/banned" stands for
// "guilds/v3/app/{app}/guild/42/members/banned".
template <class... P>
guilds::Operation GuildsService::newRequest(WebMethod method, std::string_view path, const P&... parts) const {
  return {client_, method, "guilds/v3/app/{app}/" + std::string(path), parts...};
}

// Returns the same task it was given, so reporting doesn't change the result. Nothing is raised if
// the call failed or its Result holds an error.
template <class R, class AddData>
Task<R> GuildsService::reportAction(Task<R> call, GuildAction action, AddData addData) {
  call.onEnd([this, alive = life_.ref(), call, action = std::move(action), addData]() mutable {
    // The service may be gone when the call ends, so this test must come before any use of its
    // members.
    if (!alive || !call.succeeded() || !call.value().PeekSuccessful()) return;
    // Runs first because it may change the action: the name, guild and count used below are those
    // it leaves behind. Without an addData this line compiles to nothing.
    if constexpr (!std::is_same_v<AddData, std::nullptr_t>) addData(action, call.value().SuccessValue());
    // Before the lookup below, so that the creator of a team already counts as its leader in this
    // very event.
    if (action.Name == "create_guild") ledTeams_.insert(action.Guild);
    action.ByLeader = ledTeams_.contains(action.Guild);
    ActionAccepted.raise(action);
  });
  return call;
}

// Keeps ledTeams_, which reportAction uses for ByLeader, in step with the player records that are
// fetched. The player function picks the record out of the result, or returns null if there is
// none.
template <class R, class F>
Task<R> GuildsService::rememberLedTeams(Task<R> call, F player) {
  call.onEnd([this, alive = life_.ref(), call, player] {
    if (!alive || !call.succeeded() || !call.value().PeekSuccessful()) return;
    const GuildPlayerBlob* playerBlob = player(call.value().GetValueOrDefaultOnError());
    const auto session = client_ ? client_->Session() : nullptr;
    // Records of other players must not touch the set, as it is about the player of the session.
    // That session is the one at the end of the call, not at its start.
    if (!playerBlob || !session || session->PlayerId() != playerBlob->PlayerId) return;
    // Rebuilt from nothing, so teams the player has left or no longer leads drop out.
    ledTeams_.clear();
    for (const GuildMemberBlob& team : playerBlob->Guilds) {
      const auto roles = static_cast<int32_t>(team.Roles);
      // The roles are bit flags, so this is true if either Leader or Owner is set, whatever other
      // roles there are.
      if (roles & static_cast<int32_t>(GuildRole::Leader | GuildRole::Owner)) ledTeams_.insert(team.GuildId);
    }
  });
  return call;
}

}  // namespace sdk
