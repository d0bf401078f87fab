#include "sdk/services/guilds/guild_operations.h"

namespace sdk::guilds {

PlainPart orAll(const MaybeNames& names) { return {names ? "/" + joinedPart(*names).text : ""}; }

Operation& withPresence(Operation& call, bool presence, bool memberMeta) {
  if (presence) call.query("addition", std::string("presence"));
  if (memberMeta) call.query("addition", std::string("memberMeta"));
  return call;
}

GuildResponse GuildResponse::Parse(const base::OptText& reply) {
  const Value all = readJson(reply.value_or(""));
  const auto text = [&](const char* key) { return Util::GetNullableString(all, key); };
  if (all.isMap()) return {text("status"), text("code"), text("message"), all["data"]};
  const std::string why = reply ? "Not object." : "Null string.";
  return {"fail", "EXCEPTION", "Unable to parse guild response json. " + why, {}};
}
GuildResponse GuildResponse::Good(const base::OptText& reply) {
  GuildResponse response = Parse(reply);
  if (response.Status != "success")
    throw base::BadOperation(response.Code.value_or("") + " - " + response.Message.value_or(""));
  return response;
}

Members membersIn(const Value& data) { return listIn<GuildMemberView>(data, "members"); }
std::vector<Pid> bannedIn(const Value& data) {
  return fromJson<GuildMembersBannedView>(data).value_or(GuildMembersBannedView()).Banned;
}

Task<Result<Amounts, GuildError>> amounts(const Operation& call) {
  return read(call, [](const Value& data) { return fromJson<Amounts>(data).value_or(Amounts()); });
}

Value valuesIn(const Value& data) {
  if (!data.isNull()) data.asMap();  // nothing else will do
  return data;
}

void countMembers(GuildAct& act, const Members& members) { act.MemberCount = static_cast<int64_t>(members.size()); }

Value answerTo(bool accept) { return Value::map({{"action", accept ? "accept" : "decline"}}); }

}  // namespace sdk::guilds
