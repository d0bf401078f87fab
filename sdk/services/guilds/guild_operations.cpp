/*
 * Builds small parts of guild requests and turns the service's responses into values or
 * exceptions. A response text goes through ParseSuccess, which calls Parse and throws unless the
 * status is "success"; the readers here then convert its data. They differ in what they accept:
 * some take missing data as empty, others throw. Unknown members and surplus objects are only
 * logged, so additions by the service don't break a call.
 */
#include "sdk/services/guilds/guild_operations.h"

#include "sdk/core/unknown_keys.h"

namespace sdk::guilds {

RawPathPart NamesOrAll(const MaybeNames& names) { return {names ? "/" + JoinNames(*names).text : ""}; }

Operation& WithPresence(Operation& call, bool addsPresence, bool addsMemberMeta) {
  if (addsPresence) call.Query("addition", std::string("presence"));
  if (addsMemberMeta) call.Query("addition", std::string("memberMeta"));
  return call;
}

// A number cast to the enum may match no enumerator. It is logged and gives no text, so the caller
// has to handle the empty case.
template <class E>
static base::OptText nameOrLog(E value, const char* logText) {
  if (base::isDeclared(value)) return base::nameOf(value);
  Log<GuildsService>::Error(logText, static_cast<int32_t>(value));
  return std::nullopt;
}
base::OptText TextOf(GuildFieldSort order) { return nameOrLog(order, "Unknown GuildFieldSort value '{0}'"); }
base::OptText TextOf(GuildResultFormat format) { return nameOrLog(format, "Unknown GuildResultFormat value '{0}'"); }

// A missing text, or JSON that is not an object, becomes a response with the status "fail" and the
// code "EXCEPTION". ParseSuccess thus needs only one test, and the code has a row in the error
// table like those of the service.
GuildResponse GuildResponse::Parse(const base::OptText& json) {
  const Value response = ReadJson(json.value_or(""));
  const auto text = [&](const char* key) { return Util::GetNullableString(response, key); };
  if (response.isMap()) {
    LogUnknown(response, "GuildResponse", {"status", "code", "message", "data"});
    return {text("status"), text("code"), text("message"), response["data"]};
  }
  const std::string reason = json ? "Not object." : "Null string.";
  return {"fail", "EXCEPTION", "Unable to parse guild response json. " + reason, {}};
}
// A missing status counts as failure too. The exception's text starts with the code, for example
// "GUILD_IS_FULL - " and the message, so the code isn't lost.
GuildResponse GuildResponse::ParseSuccess(const base::OptText& json) {
  GuildResponse response = Parse(json);
  if (response.Status != "success")
    throw base::BadOperation(response.Code.value_or("") + " - " + response.Message.value_or(""));
  return response;
}

void LogUnknown(const Value& json, const char* record, std::initializer_list<std::string_view> knownKeys) {
  LogUnknownKeys<GuildsService>(json, record, knownKeys);
}

// Returns the whole entry, with "id" and "location" still around "object". With the entries A and
// B, B is logged and A is returned; an empty list or a null first entry gives null.
Value FirstCreated(const Value& data) {
  constexpr const char* record = "GuildCreateSuccess";
  if (data.isNull()) return {};
  LogUnknown(data, record, {"objects"});
  const base::ValueList& objects = data["objects"].asList();
  for (size_t i = 1; i < objects.size(); ++i)
    Log<GuildsService>::Info("Unexpected >1 instance value '{0}' in parsing {1}", LogText(objects[i]), record);
  if (objects.empty() || objects[0].isNull()) return {};
  LogUnknown(objects[0], record, {"id", "location", "object"});
  return objects[0];
}

Members MembersIn(const Value& data) { return ListIn<GuildMemberView>(data, "members"); }
// Falls back to a default record if there is none, whereas MembersIn throws without its list.
std::vector<Pid> BannedIn(const Value& data) {
  return FromJson<GuildMembersBannedView>(data).value_or(GuildMembersBannedView()).Banned;
}

Task<Result<Amounts, GuildError>> ReadAmounts(const Operation& call) {
  return ReadData(call, [](const Value& data) { return FromJson<Amounts>(data).value_or(Amounts()); });
}

// The call to asMap is there only for its exception; its result is not needed.
Value ValuesIn(const Value& data) {
  if (!data.isNull()) data.asMap();  // throws unless it is a map
  return data;
}

// Has the signature that reportAction expects of its addData.
void CountMembers(GuildAction& action, const Members& members) {
  action.MemberCount = static_cast<int64_t>(members.size());
}

Value AnswerTo(bool accepts) { return Value::map({{"action", accepts ? "accept" : "decline"}}); }

}  // namespace sdk::guilds
