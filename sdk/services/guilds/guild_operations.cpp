#include "sdk/services/guilds/guild_operations.h"

namespace sdk::guilds {

PlainPart orAll(const MaybeNames& names) { return {names ? "/" + joinedPart(*names).text : ""}; }

Operation& withPresence(Operation& call, bool presence, bool memberMeta) {
  if (presence) call.query("addition", std::string("presence"));
  if (memberMeta) call.query("addition", std::string("memberMeta"));
  return call;
}

Value dataIn(const base::OptText& reply, std::string* code) {
  const Value all = readJson(reply.value_or(""));
  const auto text = [&](const char* key) { return Util::GetString(all, key); };
  if (!all.isMap()) throw base::BadFormat("EXCEPTION - Unable to parse guild response json. Not object.");
  if (text("status") != "success") throw base::BadOperation(text("code") + " - " + text("message"));
  if (code) *code = text("code");
  return all["data"];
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
