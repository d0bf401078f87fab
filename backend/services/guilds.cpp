// Teams: a player founds one, others join by request or invitation, and players named by the founder lead it.
#include "backend/front/backend.h"
#include "backend/players/players.h"
#include "backend/services/patch.h"
#include "backend/services/teams.h"
#include "backend/services/words.h"
#include "base/data/json.h"

namespace backend {
namespace {

using base::Value;

constexpr size_t kMaxGuildText = 500, kMaxValuesBytes = 8000, kMaxNoticeBytes = 20000, kMaxTeamsAsked = 50,
                 kMaxPlayersListed = 1000;

Response successResponse(const Value& data = {}, const char* code = "") {
  return plainResponse(Value::map({{"status", "success"}, {"code", code}, {"message", ""}, {"data", data}}));
}

Value listOf(const std::vector<std::string>& keys) {
  Value list = Value::list();
  for (const std::string& key : keys) list.asList().push_back(key);
  return list;
}

class Guilds final : public Service, Teams {
 public:
  explicit Guilds(Backend& backend)
      : Service("guilds"), Teams(*backend.find<Realtime>(), backend.find<Players>()->folder()) {
    serve("GET", "player/{player}/start", &Guilds::start);
    serve("GET", "player/{player}", &Guilds::getPlayer);
    serve("GET", "player/{player}/guildid", &Guilds::guildId);
    serve("POST", "batch/player", &Guilds::getPlayers);
    serve("POST", "batch/player/guildIds", &Guilds::guildIds);
    serve("GET", "player/{player}/request", &Guilds::requestsSent);
    serve("GET", "player/{player}/invite", &Guilds::invitesGot);
    serve("POST", "player/{player}/invite/guild/{guild}", &Guilds::answerInvite);
    serve("PUT", "player/{player}/invite/guild/{guild}", &Guilds::invite);
    serve("DELETE", "player/{player}/invite/guild/{guild}", &Guilds::cancelInvite);
    serve("POST", "player/{player}/recommendation", &Guilds::search);

    serve("POST", "guild", &Guilds::createGuild);
    serve("GET", "guild/search", &Guilds::search);
    serve("GET", "guild/{guild}", &Guilds::getGuild);
    serve("DELETE", "guild/{guild}", &Guilds::dissolve);
    serve("GET", "guild/{guild}/full", &Guilds::guildFull);
    serve("POST", "batch/full", &Guilds::guildsFull);
    serve("GET", "guild/{guild}/invite", &Guilds::invitesSent);
    serve("GET", "guild/{guild}/request", &Guilds::requestsGot);
    serve("PUT", "guild/{guild}/request/player/{player}", &Guilds::request);
    serve("DELETE", "guild/{guild}/request/player/{player}", &Guilds::cancelRequest);
    serve("POST", "guild/{guild}/request/player/{player}", &Guilds::answerRequest);
    serve("GET", "guild/{guild}/attributes", &Guilds::attributes);
    serve("GET", "guild/{guild}/attributes/{names}", &Guilds::attributes);
    serve("PUT", "guild/{guild}/attributes", &Guilds::setAttributes);
    serve("GET", "guild/{guild}/members", &Guilds::members);
    serve("GET", "guild/{guild}/members/roles/{names}", &Guilds::members);
    serve("POST", "batch/members", &Guilds::membersOfSeveral);
    serve("GET", "guild/{guild}/members/banned", &Guilds::banned);
    serve("GET", "guild/{guild}/members/player/{player}", &Guilds::member);
    serve("PUT", "guild/{guild}/members/player/{player}", &Guilds::addMember);
    serve("DELETE", "guild/{guild}/members/player/{player}", &Guilds::removeMember);
    serve("PUT", "guild/{guild}/members/player/{player}/banned", &Guilds::ban);
    serve("DELETE", "guild/{guild}/members/player/{player}/banned", &Guilds::unban);
    serve("PUT", "guild/{guild}/members/player/{player}/role/{role}", &Guilds::addRole);
    serve("DELETE", "guild/{guild}/members/player/{player}/role/{role}", &Guilds::removeRole);

    // Currencies and notes of a team, a player, or a player in a team: the same calls for all three.
    for (const char* kind : {"currencies", "meta"}) {
      for (const char* owner : {"player/{player}/guild/{guild}/", "player/{player}/", "guild/{guild}/"}) {
        const std::string path = std::string(owner) + kind;
        const auto values = [this, kind, path](Response (Guilds::*handler)(const Call&, const Owned&, const char*)) {
          return
              [this, kind, path, handler](const Call& call) { return (this->*handler)(call, owned(call, path), kind); };
        };
        on("GET", kPath + path, values(&Guilds::values));
        on("GET", kPath + path + "/{names}", values(&Guilds::values));
        on("PUT", kPath + path, values(&Guilds::setValues));
        on("DELETE", kPath + path + "/{names}", values(&Guilds::removeValues));
        if (std::string_view(kind) == "currencies")
          on("POST", kPath + path + "/transaction", values(&Guilds::transact));
      }
    }
    serve("POST", "batch/meta", &Guilds::metaOfSeveral);
    serve("GET", "guild/{guild}/meta/{group}/{names}", &Guilds::metaGroup);
    serve("PATCH", "guild/{guild}/meta", &Guilds::patchMeta);
  }

  void forgetPlayer(const std::string& player) override { removePlayer(player); }

 private:
  static constexpr const char* kPath = "guilds/v3/app/{app}/";
  void serve(const char* method, const std::string& path, Response (Guilds::*handler)(const Call&)) {
    on(method, kPath + path, [this, handler](const Call& call) {
      call.player();
      return (this->*handler)(call);
    });
  }

  // ---- permissions ----
  using Teams::team;
  Value& team(const Call& call) { return team(call["guild"]); }
  Value& ledTeam(const Call& call) {
    Value& guild = team(call);
    if (!hasRole(guild, call.player(), {"OWNER", "LEADER"})) refuse("PERMISSION_DENIED");
    return guild;
  }
  static void addToList(const Value& team, const char* listName, const std::string& player) {
    if (player.size() > kMaxPlayerIdCharacters) refuse("INVALID_PARAMETERS", "There is no such player.");
    if (part(team, listName).size() >= kMaxPlayersListed) refuse("INVALID_PARAMETERS", "These are too many players.");
    part(team, listName).asMap().set(player, secondsNow());
  }
  static std::string callingPlayer(const Call& call) {
    if (call["player"] != call.player()) refuse("PERMISSION_DENIED");
    return call.player();
  }

  // ---- output ----
  static Value selectValues(const Value& values, const Call& call, const char* names = "names") {
    std::string_view wantedNames;
    try {
      wantedNames = call[names];
    } catch (const base::BadArgument&) {
      return values.isMap() ? values : Value::map();  // without names, return all
    }
    Value selection = Value::map();
    for (const std::string& name : base::split(wantedNames, ","))
      if (const Value* value = values.find(name)) selection.asMap().set(name, *value);
    return selection;
  }

  // ---- players ----
  Response start(const Call& call) {
    const std::string id(call["player"]);
    const auto found = teamOf_.find(id);
    Value data = Value::map({{"user", playerView(id)}, {"lastActivities", Value::map()}});
    if (found != teamOf_.end()) data.asMap().set("fullGuild", fullView(teams_[found->second]));
    return successResponse(data);
  }
  Response getPlayer(const Call& call) { return successResponse(playerView(std::string(call["player"]))); }
  Response guildId(const Call& call) {
    const auto found = teamOf_.find(std::string(call["player"]));
    if (found == teamOf_.end()) refuse("PLAYER_NOT_IN_GUILD");
    return successResponse(Value::map({{"guildId", found->second}}));
  }
  Response getPlayers(const Call& call) {
    Value list = Value::list();
    for (const Value& id : limitedList(call.json())) list.asList().push_back(playerView(textOf(id)));
    return successResponse(Value::map({{"players", list}}));
  }
  Response guildIds(const Call& call) {
    Value list = Value::list();
    for (const Value& id : limitedList(call.json())) {
      const auto found = teamOf_.find(textOf(id));
      const Value ids = found == teamOf_.end() ? Value::list() : Value::list({found->second});
      list.asList().push_back(Value::map({{"playerId", id}, {"guildIds", ids}}));
    }
    return successResponse(Value::map({{"playerGuildIds", list}}));
  }
  Response teamsListing(const std::string& player, const char* listName) {
    Value list = Value::list();
    for (const auto& [id, team] : teams_) {
      if (team[listName].find(player)) list.asList().push_back(id);
    }
    return successResponse(list);
  }
  Response requestsSent(const Call& call) { return teamsListing(callingPlayer(call), "requests"); }
  Response invitesGot(const Call& call) { return teamsListing(callingPlayer(call), "invites"); }

  // ---- coming and going ----
  Response createGuild(const Call& call) {
    const Value& body = call.json();
    const std::string founder = call.player();
    if (teamOf_.contains(founder)) refuse("PLAYER_IN_ANOTHER_GUILD");
    Value attributes =
        Value::map({{"inviteStatus", "OPEN"}, {"level", 1}, {"active", true}, {"additionalMaxMembers", 0}});
    apply(attributes, body, "");
    if (!attributes["name"].isText() || attributes["name"].asText().empty()) refuse("INVALID_PARAMETERS");
    if (base::writeJson(body["meta"]).size() > kMaxValuesBytes) refuse("INVALID_PARAMETERS", "The data is too large.");
    Value& newTeam = createTeam(attributes, body["meta"]);
    join(newTeam, founder, {"MEMBER", "OWNER", "CREATOR"});
    return successResponse(teamView(newTeam));
  }
  Response dissolve(const Call& call) {
    const Value guild = team(call);
    if (!hasRole(guild, call.player(), {"OWNER"})) refuse("PERMISSION_DENIED");
    notifyAll("leaveGuild", guild, call.player());
    deleteTeam(textOf(guild["guildId"]));
    return successResponse();
  }

  Response request(const Call& call) {
    Value& guild = team(call);
    const std::string player = callingPlayer(call);
    if (teamOf_.contains(player)) refuse("PLAYER_IN_ANOTHER_GUILD");
    if (guild["banned"].find(player)) refuse("PLAYER_WAS_BANNED");
    if (guild["invites"].find(player)) {
      join(guild, player, {"MEMBER"});
      return successResponse({}, "REQUEST_JOIN_INVITE_ACCEPT_SUCCEEDED");
    }
    const std::string_view status = guild["attributes"]["inviteStatus"].asText();
    if (status == "OPEN") {
      join(guild, player, {"MEMBER"});
      return successResponse({}, "REQUEST_JOIN_OPEN_GUILD_CREATED");
    }
    if (guild["requests"].find(player)) refuse("PLAYER_ALREADY_REQUESTED");
    addToList(guild, "requests", player);
    writeTeam(guild);
    std::vector<std::string> leaders = keysOf(guild["members"]);
    std::erase_if(leaders, [&](const std::string& memberId) { return !hasRole(guild, memberId, {"OWNER", "LEADER"}); });
    notify(leaders, "requestJoinGuild", guild, player);
    return successResponse({}, "REQUEST_JOIN_CLOSED_GUILD_CREATED");
  }
  Response cancelRequest(const Call& call) {
    Value& guild = team(call);
    if (!part(guild, "requests").asMap().remove(callingPlayer(call))) refuse("PLAYER_WAS_NOT_REQUESTED");
    writeTeam(guild);
    return successResponse();
  }
  Response answerRequest(const Call& call) {
    Value& guild = ledTeam(call);
    const std::string player(call["player"]);
    if (!guild["requests"].find(player)) refuse("PLAYER_WAS_NOT_REQUESTED");
    if (call.json()["action"].asText() == "accept") {
      join(guild, player, {"MEMBER"});
    } else {
      part(guild, "requests").asMap().remove(player);
      writeTeam(guild);
    }
    return successResponse();
  }
  Response invite(const Call& call) {
    Value& guild = ledTeam(call);
    const std::string player(call["player"]);
    if (guild["members"].find(player)) refuse("PLAYER_ALREADY_IN_GUILD");
    if (guild["banned"].find(player)) refuse("PLAYER_WAS_BANNED");
    if (guild["invites"].find(player)) refuse("PLAYER_ALREADY_INVITED");
    addToList(guild, "invites", player);
    writeTeam(guild);
    notify({player}, "inviteJoinGuild", guild, player);
    return successResponse();
  }
  Response cancelInvite(const Call& call) {
    Value& guild = ledTeam(call);
    if (!part(guild, "invites").asMap().remove(std::string(call["player"]))) refuse("PLAYER_WAS_NOT_INVITED");
    writeTeam(guild);
    return successResponse();
  }
  Response answerInvite(const Call& call) {
    Value& guild = team(call);
    const std::string player = callingPlayer(call);
    if (!guild["invites"].find(player)) refuse("PLAYER_WAS_NOT_INVITED");
    if (call.json()["action"].asText() == "accept") {
      join(guild, player, {"MEMBER"});
    } else {
      part(guild, "invites").asMap().remove(player);
      writeTeam(guild);
    }
    return successResponse();
  }
  Response invitesSent(const Call& call) { return successResponse(listOf(keysOf(ledTeam(call)["invites"]))); }
  Response requestsGot(const Call& call) { return successResponse(listOf(keysOf(ledTeam(call)["requests"]))); }

  // ---- teams ----
  Response getGuild(const Call& call) { return successResponse(teamView(team(call))); }
  Response guildFull(const Call& call) { return successResponse(fullView(team(call))); }
  template <class F>
  Response listEach(const Call& call, const char* name, F view) {
    Value list = Value::list();
    for (const Value& id : limitedList(call.json(), kMaxTeamsAsked)) {
      if (const auto found = teams_.find(textOf(id)); found != teams_.end())
        list.asList().push_back(view(found->second));
    }
    return successResponse(Value::map({{name, list}}));
  }
  Response guildsFull(const Call& call) {
    return listEach(call, "guildList", [this](const Value& team) { return fullView(team); });
  }
  Response membersOfSeveral(const Call& call) {
    return listEach(call, "members", [this](const Value& team) { return membersView(team); });
  }
  Response metaOfSeveral(const Call& call) {
    return listEach(call, "metaList", [](const Value& team) {
      return Value::map({{"guildId", team["guildId"]}, {"meta", part(team, "meta")}});
    });
  }
  Response metaGroup(const Call& call) {
    const std::string group(call["group"]);
    return successResponse(selectValues(team(call)["meta"][group], call));
  }
  Response patchMeta(const Call& call) {
    Value& guild = ledTeam(call);
    checkNotice(call.json());
    Value changed;
    try {
      changed = patched(part(guild, "meta"), call.json());
    } catch (const base::BadOperation&) {  // a "test" failed: another change came first
      refuse("VALUE_TEST_FAILURE");
    }
    if (!changed.isMap() || base::writeJson(changed).size() > kMaxValuesBytes) refuse("INVALID_PARAMETERS");
    part(guild, "meta") = changed;
    writeTeam(guild);
    notifyAll("metaPatch", guild, call.player(), Value::map({{"patchRequest", call.json()}}));
    return successResponse(teamView(guild));
  }
  // Every member is told of the change: a notice too large for a connection would close it.
  static void checkNotice(const Value& change) {
    if (base::writeJson(change).size() > kMaxNoticeBytes) refuse("INVALID_PARAMETERS", "The data is too large.");
  }
  Response attributes(const Call& call) {
    return successResponse(selectValues(teamView(team(call))["attributes"], call));
  }

  // Public texts must be clean and limited in length; a name can only be used by one team.
  void apply(const Value& attributes, const Value& changes, const std::string& id) {
    for (const char* name : {"name", "description", "alias"}) {
      if (!changes[name].isText()) continue;
      const std::string text = textOf(changes[name]);
      if (text.size() > kMaxGuildText || !profaneIn(text).empty())
        refuse("INVALID_PARAMETERS", "This text cannot be used.");
      attributes.asMap().set(name, text);
    }
    for (const auto& [other, team] : teams_) {
      if (other != id && changes["name"].isText() && team["attributes"]["name"] == changes["name"])
        refuse("GUILD_NAME_IN_USE");
    }
    if (changes["inviteStatus"].isText()) {
      const std::string_view status = changes["inviteStatus"].asText();
      if (status != "OPEN" && status != "CLOSED" && status != "SECRET") refuse("INVALID_PARAMETERS");
      attributes.asMap().set("inviteStatus", status);
    }
    for (const char* name : {"additionalMaxMembers", "level"}) {
      if (!changes[name].isNull()) attributes.asMap().set(name, std::clamp<int64_t>(changes[name].asInt(), 0, 1000));
    }
    attributes.asMap().set("lastUpdated", secondsNow() * 1000);
  }
  Response setAttributes(const Call& call) {
    Value& guild = ledTeam(call);
    const Value& body = call.json();
    const Value& changes = body["attributes"].isMap() ? body["attributes"] : body;
    checkNotice(changes);
    const Value changed = guild["attributes"].clone();  // a refused change must leave nothing behind
    apply(changed, changes, textOf(guild["guildId"]));
    guild.asMap().set("attributes", changed);
    writeTeam(guild);
    notifyAll("attributes", guild, call.player(), Value::map({{"settings", Value::map({{"attributes", changes}})}}));
    return successResponse(teamView(guild));
  }
  Response search(const Call& call) {
    const std::string searchText = base::lowerInvariant(call.request.queryValue("search"));
    const auto number = [&](const char* name, int64_t otherwise) {
      return std::clamp<int64_t>(call.request.queryNumber(name, otherwise), 0, 100000);
    };
    const int64_t limit = std::min<int64_t>(number("limit", 20), 100), offset = number("offset", 0);
    const bool recommends = call.request.method == "POST";
    Value list = Value::list();
    int64_t index = 0;
    for (const auto& [id, team] : teams_) {
      const Value& attributes = team["attributes"];
      const std::string name = base::lowerInvariant(attributes["name"].asText());
      const bool fits = searchText.empty() || searchText == "*" || name.find(searchText) != std::string::npos;
      if (attributes["inviteStatus"].asText() == "SECRET" || !fits) continue;
      if (index++ >= offset && static_cast<int64_t>(list.asList().size()) < limit)
        list.asList().push_back(teamView(team));
    }
    return successResponse(recommends ? list : Value::map({{"resultSet", list}, {"limit", limit}, {"offset", offset}}));
  }

  // ---- members ----
  Response members(const Call& call) {
    const Value& guild = team(call);
    const std::string_view path = call.request.path;
    const size_t roles = path.find("/roles/");
    return successResponse(membersView(
        guild, roles == std::string_view::npos ? std::vector<std::string>() : base::split(call["names"], ",")));
  }
  Response member(const Call& call) {
    const Value& guild = team(call);
    const std::string player(call["player"]);
    if (!guild["members"].find(player)) refuse("GUILD_MEMBER_NOT_FOUND");
    return successResponse(membership(guild, player));
  }
  Response addMember(const Call& call) {  // leaders may accept players who asked to join
    Value& guild = ledTeam(call);
    const std::string player(call["player"]);
    if (guild["members"].find(player)) refuse("PLAYER_ALREADY_IN_GUILD");
    if (!guild["requests"].find(player)) refuse("PLAYER_WAS_NOT_REQUESTED");
    join(guild, player, {"MEMBER"});
    const Value object = Value::map({{"id", guild["guildId"]}, {"location", ""}, {"object", membersView(guild)}});
    return successResponse(Value::map({{"objects", Value::list({object})}}));
  }
  Response removeMember(const Call& call) {
    Value& guild = team(call);
    const std::string player(call["player"]);
    if (!guild["members"].find(player)) refuse("GUILD_MEMBER_NOT_FOUND");
    const bool self = player == call.player();
    if (!self && (!hasRole(guild, call.player(), {"OWNER", "LEADER"}) || hasRole(guild, player, {"OWNER"})))
      refuse("PERMISSION_DENIED");
    const std::string id = textOf(guild["guildId"]);
    leave(guild, player, self ? "leaveGuild" : "ejectFromGuild");
    return successResponse(teams_.contains(id) ? membersView(teams_[id]) : Value());
  }
  static Value bannedView(const Value& team) {
    return Value::map({{"guildId", team["guildId"]}, {"bannedUsers", listOf(keysOf(team["banned"]))}});
  }
  Response banned(const Call& call) { return successResponse(bannedView(ledTeam(call))); }
  Response ban(const Call& call) {
    Value& guild = ledTeam(call);
    const std::string player(call["player"]);
    if (hasRole(guild, player, {"OWNER"}) || player == call.player()) refuse("PERMISSION_DENIED");
    addToList(guild, "banned", player);
    part(guild, "invites").asMap().remove(player);
    part(guild, "requests").asMap().remove(player);
    if (guild["members"].find(player)) leave(guild, player, "ejectFromGuild");
    writeTeam(guild);
    return successResponse();
  }
  Response unban(const Call& call) {
    Value& guild = ledTeam(call);
    if (!part(guild, "banned").asMap().remove(std::string(call["player"]))) refuse("PLAYER_IS_NOT_BANNED");
    writeTeam(guild);
    return successResponse(bannedView(guild));
  }
  Response changeRole(const Call& call, bool adds) {
    Value& guild = team(call);
    if (!hasRole(guild, call.player(), {"OWNER"})) refuse("PERMISSION_DENIED");
    const std::string player(call["player"]), role(call["role"]);
    if (!guild["members"].find(player)) refuse("GUILD_MEMBER_NOT_FOUND");
    if (role != "LEADER" && role != "OWNER") refuse("GUILD_INVALID_ROLE");
    if (!adds && role == "OWNER") refuse("PERMISSION_DENIED", "First make another member the owner.");
    const auto drop = [&](const std::string& memberId) {
      std::erase_if(guild["members"][memberId]["roles"].asList(),
                    [&](const Value& heldRole) { return heldRole.asText() == role; });
    };
    drop(player);
    if (adds) guild["members"][player]["roles"].asList().push_back(role);
    if (adds && role == "OWNER") drop(call.player());  // a team has one
    if (adds && role == "OWNER" && player == call.player()) guild["members"][player]["roles"].asList().push_back(role);
    writeTeam(guild);
    notifyAll(adds ? "addGuildRole" : "removeGuildRole", guild, player, Value::map({{"role", role}}));
    return successResponse();
  }
  Response addRole(const Call& call) { return changeRole(call, true); }
  Response removeRole(const Call& call) { return changeRole(call, false); }

  // ---- currencies and notes ----
  struct Owned {
    Value holder;        // the object that has "currencies" and "meta"
    Value team;          // the team it belongs to, or null
    std::string player;  // the owning player; empty if it belongs to the whole team
  };
  Owned owned(const Call& call, std::string_view path) {
    const std::string caller = call.player();
    const bool reads = call.request.method == "GET";
    const bool hasTeam = path.find("{guild}") != std::string_view::npos;
    const bool hasPlayer = path.find("{player}") != std::string_view::npos;
    if (hasPlayer && !reads) callingPlayer(call);
    const std::string player(hasPlayer ? call["player"] : "");
    if (!hasTeam) return {reads ? storedPlayer(player) : this->player(player), {}, player};
    Value& guild = reads || hasPlayer ? team(call) : ledTeam(call);
    if (!hasPlayer) return {guild, guild, ""};
    if (!guild["members"].find(player)) refuse("GUILD_MEMBER_NOT_FOUND");
    return {guild["members"][player], guild, player};
  }
  Response saveAndRespond(const Owned& target) {
    target.team.isNull() ? writePlayer(target.player) : writeTeam(target.team);
    return successResponse(target.player.empty() ? teamView(target.team) : playerView(target.player));
  }
  Response values(const Call& call, const Owned& target, const char* kind) {
    return successResponse(selectValues(target.holder[kind], call));
  }
  Response setValues(const Call& call, const Owned& target, const char* kind) {
    Value& current = part(target.holder, kind);
    Value changed = current.clone();
    const bool isCurrency = std::string_view(kind) == "currencies";
    for (const auto& [name, value] : call.json().asMap()) {
      changed.asMap().set(name, isCurrency ? Value(value.asInt()) : value);
    }
    if (base::writeJson(changed).size() > kMaxValuesBytes) refuse("INVALID_PARAMETERS", "The data is too large.");
    current = changed;
    if (target.player.empty())
      isCurrency ? notifyAll("currency", target.team, call.player(), Value::map({{"currencies", current}}))
                 : notifyAll("guildMeta", target.team, call.player(), Value::map({{"settings", call.json()}}));
    return saveAndRespond(target);
  }
  Response removeValues(const Call& call, const Owned& target, const char* kind) {
    for (const std::string& name : base::split(call["names"], ",")) part(target.holder, kind).asMap().remove(name);
    return saveAndRespond(target);
  }
  Response transact(const Call& call, const Owned& target, const char* kind) {
    Value results = Value::list();
    Value balances = part(target.holder, kind).clone();
    for (const Value& change : limitedList(call.json())) {
      const std::string name = textOf(change["name"]);
      const int64_t before = balances[name].isNull() ? 0 : balances[name].asInt();
      const int64_t after = before + std::clamp<int64_t>(change["amount"].asInt(), INT32_MIN, INT32_MAX);
      const bool applied = after >= 0 && after <= INT32_MAX;
      if (applied) balances.asMap().set(name, after);
      results.asList().push_back(Value::map({{"transactionId", std::to_string(++lastTransaction_)},
                                             {"transactionDate", secondsNow() * 1000},
                                             {"applied", applied},
                                             {"name", name},
                                             {"amount", change["amount"]},
                                             {"comment", change["comment"]},
                                             {"resultingBalance", applied ? after : before}}));
    }
    if (base::writeJson(balances).size() > kMaxValuesBytes) refuse("INVALID_PARAMETERS", "The data is too large.");
    part(target.holder, kind) = balances;
    const Response response = saveAndRespond(target);
    if (!target.player.empty()) return response;
    notifyAll("currency", target.team, call.player(), Value::map({{"currencies", balances}}));
    const Value object = Value::map({{"id", target.team["guildId"]}, {"location", ""}, {"object", results}});
    return successResponse(Value::map({{"objects", Value::list({object})}}));
  }

  int64_t lastTransaction_ = 0;
};

}  // namespace

std::unique_ptr<Service> makeGuilds(Backend& backend) { return std::make_unique<Guilds>(backend); }

}  // namespace backend
