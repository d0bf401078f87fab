#include "backend/services/teams.h"

#include "backend/front/responses.h"
#include "backend/players/json_file.h"
#include "backend/players/records.h"

namespace backend {

static constexpr int64_t kMaxMembers = 50;

// ---- stored data ----

Teams::Teams(Realtime& realtime, std::string folder) : realtime_(realtime), folder_(std::move(folder)) { load(); }

void Teams::load() {
  const std::vector<Value> teams = JsonFile::all(folder_, "teams"), players = JsonFile::all(folder_, "teamplayers");
  teams_.clear();
  teamOf_.clear();
  players_.clear();
  for (const Value& team : teams) indexTeam(team);
  for (const Value& player : players) players_[textOf(player["playerId"])] = player;
}

void Teams::write(const char* kind, const std::string& id, const Value& record) {
  try {
    JsonFile(folder_, kind, id).write(record);
  } catch (const base::IoError&) {  // what is not on the disk does not count, or the next try would be refused
    load();
    throw;
  }
}

base::Value& Teams::createTeam(const Value& attributes, const Value& meta) {
  const std::string id = std::to_string(lastTeam_ + 1);
  Value newTeam = Value::map({{"guildId", id}, {"attributes", attributes}, {"members", Value::map()}});
  if (meta.isMap()) newTeam.asMap().set("meta", meta);
  indexTeam(newTeam);
  return teams_[id];
}

void Teams::removePlayer(const std::string& player) {
  for (auto& [id, team] : teams_) {
    bool isNamed = false;
    for (const char* list : {"requests", "invites", "banned"}) isNamed |= part(team, list).asMap().remove(player);
    if (isNamed) writeTeam(team);
  }
  if (const auto found = teamOf_.find(player); found != teamOf_.end())
    leave(teams_[found->second], player, "leaveGuild");
  players_.erase(player);
  JsonFile(folder_, "teamplayers", player).remove();
}

void Teams::indexTeam(const Value& team) {
  const std::string id = textOf(team["guildId"]);
  lastTeam_ = std::max(lastTeam_, numberIn(id).value_or(0));
  for (const std::string& player : keysOf(team["members"])) teamOf_[player] = id;
  teams_[id] = team;
}

void Teams::writeTeam(const Value& team) { write("teams", textOf(team["guildId"]), team); }

void Teams::deleteTeam(const std::string& id) {
  for (const std::string& player : keysOf(teams_[id]["members"])) teamOf_.erase(player);
  JsonFile(folder_, "teams", id).remove();
  teams_.erase(id);
}

base::Value Teams::storedPlayer(const std::string& id) const {
  const auto found = players_.find(id);
  return found == players_.end() ? Value::map() : found->second;
}

base::Value& Teams::player(const std::string& id) {
  Value& record = players_[id];
  if (record.isNull()) record = Value::map({{"playerId", id}});
  return record;
}

void Teams::writePlayer(const std::string& id) { write("teamplayers", id, player(id)); }

base::Value& Teams::part(Value& of, const char* name) {
  if (!of[name].isMap()) of.asMap().set(name, Value::map());
  return *of.asMap().find(name);
}

base::ValueList& Teams::rolesOf(Value& team, const std::string& member) {
  return part(team, "members").asMap().at(member).asMap().at("roles").asList();
}

std::vector<std::string> Teams::keysOf(const Value& map) {
  std::vector<std::string> keys;
  if (map.isMap()) {
    for (const auto& [key, value] : map.asMap()) keys.emplace_back(std::string_view(key));
  }
  return keys;
}

// ---- who may call ----

void Teams::refuse(const char* code, const char* message) { throw Refusal(plainError(400, code, message)); }

base::Value& Teams::teamIn(const Call& call) {
  const auto found = teams_.find(std::string(call["guild"]));
  if (found == teams_.end()) refuse("GUILD_NOT_FOUND");
  return found->second;
}

base::Value& Teams::ledTeamIn(const Call& call) {
  Value& team = teamIn(call);
  if (!hasRole(team, call.player(), {"OWNER", "LEADER"})) refuse("PERMISSION_DENIED");
  return team;
}

std::string Teams::callingPlayer(const Call& call) {
  if (call["player"] != call.player()) refuse("PERMISSION_DENIED");
  return call.player();
}

bool Teams::hasRole(const Value& team, const std::string& player, std::initializer_list<std::string_view> roles) {
  const Value& memberRoles = team["members"][player]["roles"];
  if (!memberRoles.isList()) return false;
  return std::ranges::any_of(memberRoles.asList(),
                             [&](const Value& role) { return std::ranges::find(roles, role.asText()) != roles.end(); });
}

// ---- members ----

void Teams::join(Value& team, const std::string& player, std::initializer_list<const char*> roles) {
  if (teamOf_.contains(player)) refuse("PLAYER_IN_ANOTHER_GUILD");
  const int64_t extraMembers =
      team["attributes"]["additionalMaxMembers"].isNull() ? 0 : team["attributes"]["additionalMaxMembers"].asInt();
  if (static_cast<int64_t>(part(team, "members").asMap().size()) >= kMaxMembers + extraMembers) refuse("GUILD_IS_FULL");
  Value names = Value::list();
  for (const char* role : roles) names.asList().push_back(role);
  part(team, "members").asMap().set(player, Value::map({{"roles", names}, {"joinDate", secondsNow()}}));
  part(team, "invites").asMap().remove(player);
  part(team, "requests").asMap().remove(player);
  teamOf_[player] = textOf(team["guildId"]);
  writeTeam(team);
  notifyAll("joinGuild", team, player, Value::map({{"memberData", memberView(team, player)}}));
}

void Teams::leave(Value& team, const std::string& player, const char* type) {
  notifyAll(type, team, player);
  const bool wasOwner = hasRole(team, player, {"OWNER"});
  part(team, "members").asMap().remove(player);
  teamOf_.erase(player);
  const std::vector<std::string> members = keysOf(team["members"]);
  if (members.empty()) return deleteTeam(textOf(team["guildId"]));
  if (wasOwner) {  // a team always has an owner: the first leader, else the longest member
    const auto leader =
        std::ranges::find_if(members, [&](const auto& member) { return hasRole(team, member, {"LEADER"}); });
    const std::string next = leader == members.end() ? members.front() : *leader;
    rolesOf(team, next).push_back("OWNER");
    notifyAll("addGuildRole", team, next, Value::map({{"role", "OWNER"}}));
  }
  writeTeam(team);
}

void Teams::notify(const std::vector<std::string>& players, const char* type, const Value& team,
                   const std::string& actor, const Value& details) {
  Value event = Value::map({{"type", type},
                            {"timestamp", secondsNow()},
                            {"appid", 1},
                            {"guildId", numberIn(team["guildId"].asText()).value_or(0)},
                            {"playerId", numberIn(actor).value_or(0)}});
  for (const auto& [key, value] : details.asMap()) event.asMap().set(key, value);
  realtime_.push(players, "guilds", event);
}

void Teams::notifyAll(const char* type, const Value& team, const std::string& actor, const Value& details) {
  notify(keysOf(team["members"]), type, team, actor, details);
}

// ---- responses ----

Response Teams::successResponse(const Value& data, const char* code) {
  return plainResponse(Value::map({{"status", "success"}, {"code", code}, {"message", ""}, {"data", data}}));
}

base::Value Teams::selected(const Value& values, const Call& call) {
  if (!call.has("names")) return values.isMap() ? values : Value::map();
  Value selection = Value::map();
  for (const std::string& name : base::split(call["names"], ","))
    if (const Value* value = values.find(name)) selection.asMap().set(name, *value);
  return selection;
}

base::Value Teams::teamView(const Value& team) {
  Value attributes = team["attributes"];
  attributes.asMap().set("memberCount", static_cast<int64_t>(team["members"].asMap().size()));
  return Value::map({{"guildId", team["guildId"]},
                     {"attributes", attributes},
                     {"currencies", part(team, "currencies")},
                     {"meta", part(team, "meta")}});
}

base::Value Teams::memberView(const Value& team, const std::string& player) const {
  const Value& member = team["members"][player];
  return Value::map({{"playerId", player},
                     {"roles", member["roles"]},
                     {"joinDate", member["joinDate"]},
                     {"memberMeta", part(member, "meta")},
                     {"presence", presence(player)}});
}

base::Value Teams::presence(const std::string& player) const {
  return Value::map(
      {{"status", realtime_.isOnline(player) ? "online" : "offline"}, {"lastStatusUpdate", secondsNow()}});
}

base::Value Teams::membersView(const Value& team, const std::vector<std::string>& roles) const {
  Value list = Value::list();
  for (const std::string& player : keysOf(team["members"])) {
    const bool isWanted = roles.empty() || std::ranges::any_of(roles, [&](const std::string& role) {
                            return hasRole(team, player, {role});
                          });
    if (isWanted) list.asList().push_back(memberView(team, player));
  }
  return Value::map({{"guildId", team["guildId"]}, {"members", list}});
}

base::Value Teams::fullView(const Value& team) const {
  return Value::map({{"guildId", team["guildId"]}, {"guild", teamView(team)}, {"members", membersView(team)}});
}

base::Value Teams::membership(const Value& team, const std::string& player) const {
  const Value& member = team["members"][player];
  return Value::map({{"guildId", team["guildId"]},
                     {"roles", member["roles"]},
                     {"currencies", part(member, "currencies")},
                     {"meta", part(member, "meta")},
                     {"lastActivity", secondsNow()},
                     {"presence", presence(player)}});
}

base::Value Teams::playerView(const std::string& id) {
  const Value record = storedPlayer(id);
  Value guilds = Value::list();
  if (const auto found = teamOf_.find(id); found != teamOf_.end())
    guilds.asList().push_back(membership(teams_[found->second], id));
  return Value::map({{"playerId", id},
                     {"currencies", part(record, "currencies")},
                     {"meta", part(record, "meta")},
                     {"guilds", guilds},
                     {"presence", presence(id)}});
}

}  // namespace backend
