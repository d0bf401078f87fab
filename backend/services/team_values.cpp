#include "backend/services/team_values.h"

#include "backend/players/records.h"
#include "base/data/json.h"
#include "base/text/text.h"

namespace backend {

using base::Value;

static void checkSize(const Value& values) {
  if (base::writeJson(values).size() > Teams::kMaxValuesBytes)
    Teams::refuse("INVALID_PARAMETERS", "The data is too large.");
}

// Everybody may read all values. Players change only their own, and the leaders those of their team.
TeamValues::Owner TeamValues::ownerIn(const Call& call) {
  const bool reads = call.request.method == "GET", isPlayers = call.has("player");
  const std::string player(isPlayers ? call["player"] : "");
  if (isPlayers && !reads) Teams::callingPlayer(call);
  if (!call.has("guild")) return {&teams_.player(player), nullptr, player};
  Value& team = reads || isPlayers ? teams_.teamIn(call) : teams_.ledTeamIn(call);
  if (!isPlayers) return {&team, &team, ""};
  Value* member = Teams::part(team, "members").asMap().find(player);
  if (!member) Teams::refuse("GUILD_MEMBER_NOT_FOUND");
  return {member, &team, player};
}

Response TeamValues::saveAndRespond(const Owner& owner) {
  if (owner.team)
    teams_.writeTeam(*owner.team);
  else
    teams_.writePlayer(owner.player);
  return Teams::successResponse(owner.player.empty() ? Teams::teamView(*owner.team) : teams_.playerView(owner.player));
}

Response TeamValues::get(const Call& call, const char* kind) {
  const Value holder = call.has("guild") ? *ownerIn(call).holder : teams_.storedPlayer(std::string(call["player"]));
  return Teams::successResponse(Teams::selected(holder[kind], call));
}

Response TeamValues::set(const Call& call, const char* kind) {
  const Owner owner = ownerIn(call);
  const bool isCurrency = std::string_view(kind) == "currencies";
  Value& current = Teams::part(*owner.holder, kind);
  Value changed = current;
  for (const auto& [name, value] : call.json().asMap())
    changed.asMap().set(name, isCurrency ? Value(value.asInt()) : value);
  checkSize(changed);
  current = changed;
  const Response response = saveAndRespond(owner);
  if (owner.player.empty()) {
    if (isCurrency)
      teams_.notifyAll("currency", *owner.team, call.player(), Value::map({{"currencies", changed}}));
    else
      teams_.notifyAll("guildMeta", *owner.team, call.player(), Value::map({{"settings", call.json()}}));
  }
  return response;
}

Response TeamValues::remove(const Call& call, const char* kind) {
  const Owner owner = ownerIn(call);
  for (const std::string& name : base::split(call["names"], ",")) Teams::part(*owner.holder, kind).asMap().remove(name);
  return saveAndRespond(owner);
}

Response TeamValues::transact(const Call& call) {
  const Owner owner = ownerIn(call);
  Value results = Value::list();
  Value& current = Teams::part(*owner.holder, "currencies");
  Value balances = current;
  for (const Value& change : limitedList(call.json())) {
    const std::string name = Teams::textOf(change["name"]);
    const int64_t before = balances[name].isNull() ? 0 : balances[name].asInt();
    const int64_t after = before + std::clamp<int64_t>(change["amount"].asInt(), INT32_MIN, INT32_MAX);
    const bool isApplied = after >= 0 && after <= INT32_MAX;
    if (isApplied) balances.asMap().set(name, after);
    results.asList().push_back(Value::map({{"transactionId", std::to_string(++lastTransaction_)},
                                           {"transactionDate", secondsNow() * 1000},
                                           {"applied", isApplied},
                                           {"name", name},
                                           {"amount", change["amount"]},
                                           {"comment", change["comment"]},
                                           {"resultingBalance", isApplied ? after : before}}));
  }
  checkSize(balances);
  current = balances;
  const Response response = saveAndRespond(owner);
  if (!owner.player.empty()) return response;
  teams_.notifyAll("currency", *owner.team, call.player(), Value::map({{"currencies", balances}}));
  const Value object = Value::map({{"id", (*owner.team)["guildId"]}, {"location", ""}, {"object", results}});
  return Teams::successResponse(Value::map({{"objects", Value::list({object})}}));
}

}  // namespace backend
