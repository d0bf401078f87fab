// Teams, which the calls name "guilds": a player founds one, others join by request or invitation, and players named by
// the founder lead it.
#include "backend/front/backend.h"
#include "backend/players/players.h"
#include "backend/players/records.h"
#include "backend/services/patch.h"
#include "backend/services/profane_words.h"
#include "backend/services/team_values.h"
#include "base/data/json.h"

namespace backend {
namespace {

using base::Value;

// Texts are measured in bytes, not characters. kMaxPlayersListed applies to each list of a team
// separately, so 1000 requests leave room for 1000 invitations.
constexpr size_t kMaxTextBytes = 500, kMaxNoticeBytes = 20000, kMaxTeamsAsked = 50, kMaxPlayersListed = 1000;

// Handles the calls about teams, while the stored teams, the index teamOf_ from player to team,
// and the notices come from the base Teams. Handlers that change a team follow one order: check,
// change the value in place, write it, then notify. refuse does not return, and code after it
// relies on that, so checks belong before the first change.
class Guilds final : public Service, Teams {
 public:
  // Realtime and Players must be registered before this service, as both results of find are
  // dereferenced here.
  explicit Guilds(Backend& backend)
      : Service("guilds"), Teams(*backend.find<Realtime>(), backend.find<Players>()->folder()) {
    serve("POST", "guild", &Guilds::foundTeam);
    serve("DELETE", "guild/{guild}", &Guilds::dissolve);
    serve("GET", "guild/search", &Guilds::search);
    serve("POST", "player/{player}/recommendation", &Guilds::search);
    serve("GET", "guild/{guild}", &Guilds::getTeam);
    serve("GET", "guild/{guild}/full", &Guilds::getFullTeam);
    serve("POST", "batch/full", &Guilds::getFullTeams);
    serve("GET", "guild/{guild}/attributes", &Guilds::attributes);
    serve("GET", "guild/{guild}/attributes/{names}", &Guilds::attributes);
    serve("PUT", "guild/{guild}/attributes", &Guilds::setAttributes);

    serve("PUT", "guild/{guild}/request/player/{player}", &Guilds::request);
    serve("DELETE", "guild/{guild}/request/player/{player}", &Guilds::cancelRequest);
    serve("POST", "guild/{guild}/request/player/{player}", &Guilds::answerRequest);
    serve("GET", "guild/{guild}/request", &Guilds::requestsOfTeam);
    serve("GET", "player/{player}/request", &Guilds::requestsOfPlayer);
    serve("PUT", "player/{player}/invite/guild/{guild}", &Guilds::invite);
    serve("DELETE", "player/{player}/invite/guild/{guild}", &Guilds::cancelInvite);
    serve("POST", "player/{player}/invite/guild/{guild}", &Guilds::answerInvite);
    serve("GET", "guild/{guild}/invite", &Guilds::invitesOfTeam);
    serve("GET", "player/{player}/invite", &Guilds::invitesOfPlayer);

    serve("GET", "guild/{guild}/members", &Guilds::members);
    serve("GET", "guild/{guild}/members/roles/{names}", &Guilds::members);
    serve("POST", "batch/members", &Guilds::membersOfTeams);
    serve("GET", "guild/{guild}/members/player/{player}", &Guilds::member);
    serve("PUT", "guild/{guild}/members/player/{player}", &Guilds::addMember);
    serve("DELETE", "guild/{guild}/members/player/{player}", &Guilds::removeMember);
    serve("GET", "guild/{guild}/members/banned", &Guilds::banned);
    serve("PUT", "guild/{guild}/members/player/{player}/banned", &Guilds::ban);
    serve("DELETE", "guild/{guild}/members/player/{player}/banned", &Guilds::unban);
    serve("PUT", "guild/{guild}/members/player/{player}/role/{role}", &Guilds::addRole);
    serve("DELETE", "guild/{guild}/members/player/{player}/role/{role}", &Guilds::removeRole);

    serve("GET", "player/{player}/start", &Guilds::start);
    serve("GET", "player/{player}", &Guilds::getPlayer);
    serve("POST", "batch/player", &Guilds::getPlayers);
    serve("GET", "player/{player}/guildid", &Guilds::teamId);
    serve("POST", "batch/player/guildIds", &Guilds::teamIds);

    // Currencies and notes: the same calls for a player in a team, a player, and a whole team.
    for (const std::string owner : {"player/{player}/guild/{guild}/", "player/{player}/", "guild/{guild}/"}) {
      // Three owners with two kinds of values and four routes each make 24 routes, and a
      // transaction route for each owner makes 27. `kind` points to a string literal, so the
      // handlers may keep the pointer after the loop ends.
      for (const char* kind : {"currencies", "meta"}) {
        const auto get = [this, kind](const Call& call) { return values_.get(call, kind); };
        serve("GET", owner + kind, get);
        serve("GET", owner + kind + "/{names}", get);
        serve("PUT", owner + kind, [this, kind](const Call& call) { return values_.set(call, kind); });
        serve("DELETE", owner + kind + "/{names}",
              [this, kind](const Call& call) { return values_.remove(call, kind); });
      }
      serve("POST", owner + "currencies/transaction", [this](const Call& call) { return values_.transact(call); });
    }
    serve("POST", "batch/meta", &Guilds::notesOfTeams);
    serve("GET", "guild/{guild}/meta/{group}/{names}", &Guilds::noteGroup);
    serve("PATCH", "guild/{guild}/meta", &Guilds::patchNotes);
  }

  void forgetPlayer(const std::string& player) override { removePlayer(player); }

 private:
  // All routes of this service pass through here and so share the path prefix and the check of the
  // caller. A route registered with `on` directly would have neither.
  void serve(const char* method, const std::string& path, const Handler& handler) {
    on(method, "guilds/v3/app/{app}/" + path, [handler](const Call& call) {
      call.player();  // refuses strangers
      return handler(call);
    });
  }
  // Binds a member function to this object and hands it to the other overload, which adds the
  // check.
  void serve(const char* method, const std::string& path, Response (Guilds::*handler)(const Call&)) {
    serve(method, path, [this, handler](const Call& call) { return (this->*handler)(call); });
  }

  // ---- teams ----
  Response foundTeam(const Call& call) {
    const Value& body = call.json();
    const std::string founder = call.player();
    // A player belongs to one team at most; teamOf_ answers this without a search through the
    // teams.
    if (teamOf_.contains(founder)) refuse("PLAYER_IN_ANOTHER_GUILD");
    Value attributes =
        Value::map({{"inviteStatus", "OPEN"}, {"level", 1}, {"active", true}, {"additionalMaxMembers", 0}});
    // The defaults are set first and the request changes them: a "level" of 7 replaces 1, while
    // "active" stays true because changeAttributes does not touch it. The empty id makes every
    // stored team count as another one when names are compared.
    changeAttributes(attributes, body, "");
    // Checked on the result, because changeAttributes skips a name that is missing or not a text.
    // This and the size check come before createTeam, so a refused call leaves no team behind.
    if (!attributes["name"].isText() || attributes["name"].asText().empty()) refuse("INVALID_PARAMETERS");
    if (base::writeJson(body["meta"]).size() > kMaxValuesBytes) refuse("INVALID_PARAMETERS", "The data is too large.");
    Value& team = createTeam(attributes, body["meta"]);
    // The founder gets OWNER besides MEMBER, because dissolving the team and changing roles
    // require it.
    join(team, founder, {"MEMBER", "OWNER", "CREATOR"});
    return successResponse(teamView(team));
  }
  Response dissolve(const Call& call) {
    // A copy, not a reference: deleteTeam removes the stored team, and the id and the notice must
    // not depend on it.
    const Value team = teamIn(call);
    if (!hasRole(team, call.player(), {"OWNER"})) refuse("PERMISSION_DENIED");
    notifyAll("leaveGuild", team, call.player());
    deleteTeam(textOf(team["guildId"]));
    return successResponse();
  }
  Response search(const Call& call) {
    const std::string searchText = base::lowerInvariant(call.request.queryValue("search"));
    const auto number = [&](const char* name, int64_t otherwise) {
      // Brings numbers from the request into range before they are used: an offset of -5 becomes
      // 0. The limit is then capped again, so 500 becomes 100.
      return std::clamp<int64_t>(call.request.queryNumber(name, otherwise), 0, 100000);
    };
    const int64_t limit = std::min<int64_t>(number("limit", 20), 100), offset = number("offset", 0);
    Value list = Value::list();
    int64_t index = 0;
    for (const auto& [id, team] : teams_) {
      const Value& attributes = team["attributes"];
      const std::string name = base::lowerInvariant(attributes["name"].asText());
      const bool fits = searchText.empty() || searchText == "*" || name.find(searchText) != std::string::npos;
      // Secret teams are skipped before counting, so they neither appear nor leave gaps in the
      // pages.
      if (attributes["inviteStatus"].asText() == "SECRET" || !fits) continue;
      // index counts all matches, also those outside the page. With offset 2 and limit 2, matches
      // 0 and 1 are passed over, 2 and 3 are listed, and later ones find the list full.
      if (index++ >= offset && static_cast<int64_t>(list.asList().size()) < limit)
        list.asList().push_back(teamView(team));
    }
    // The recommendation route shares this method and is told apart by POST alone; it gets the
    // bare list, without limit and offset. Another POST route to search would get that form too.
    const bool recommends = call.request.method == "POST";
    return successResponse(recommends ? list : Value::map({{"resultSet", list}, {"limit", limit}, {"offset", offset}}));
  }
  Response getTeam(const Call& call) { return successResponse(teamView(teamIn(call))); }
  Response getFullTeam(const Call& call) { return successResponse(fullView(teamIn(call))); }
  Response getFullTeams(const Call& call) {
    return listTeams(call, "guildList", [this](const Value& team) { return fullView(team); });
  }
  template <class View>
  Response listTeams(const Call& call, const char* name, const View& view) {
    Value list = Value::list();
    // Ids without a team are left out without an error, so the answer can be shorter than the
    // question and its places need not match.
    for (const Value& id : limitedList(call.json(), kMaxTeamsAsked)) {
      if (const auto found = teams_.find(textOf(id)); found != teams_.end())
        list.asList().push_back(view(found->second));
    }
    return successResponse(Value::map({{name, list}}));
  }

  Response attributes(const Call& call) {
    return successResponse(selected(teamView(teamIn(call))["attributes"], call));
  }
  Response setAttributes(const Call& call) {
    Value& team = ledTeamIn(call);
    const Value& body = call.json();
    // Takes the changes either wrapped, as {"attributes":{"level":3}}, or bare, as {"level":3}.
    const Value& changes = body["attributes"].isMap() ? body["attributes"] : body;
    checkNotice(changes);
    Value changed = team["attributes"];  // a refused change must leave nothing behind
    changeAttributes(changed, changes, textOf(team["guildId"]));
    // The stored team changes only here, once changeAttributes has accepted all of it. Members are
    // told after the write, so they hear only of a change that was passed on for storing.
    team.asMap().set("attributes", changed);
    writeTeam(team);
    notifyAll("attributes", team, call.player(), Value::map({{"settings", Value::map({{"attributes", changes}})}}));
    return successResponse(teamView(team));
  }
  // Every member is told of the change: a notice too large for a connection would close it.
  static void checkNotice(const Value& change) {
    if (base::writeJson(change).size() > kMaxNoticeBytes) refuse("INVALID_PARAMETERS", "The data is too large.");
  }
  // Public texts must be clean and limited in length; each team needs a name of its own. `id`: empty for a new team.
  void changeAttributes(Value& attributes, const Value& changes, const std::string& id) {
    for (const char* name : {"name", "description", "alias"}) {
      // A value that is missing or not a text leaves the old one as it is.
      if (!changes[name].isText()) continue;
      const std::string text = textOf(changes[name]);
      // The limit is in bytes: 500 bytes hold 500 ASCII letters but only 250 letters of two bytes
      // each in UTF-8.
      if (text.size() > kMaxTextBytes || !profaneIn(text).empty())
        refuse("INVALID_PARAMETERS", "This text cannot be used.");
      attributes.asMap().set(name, text);
    }
    for (const auto& [other, team] : teams_) {
      // The team's own id is passed over, so it may send its present name again along with other
      // changes.
      if (other != id && changes["name"].isText() && team["attributes"]["name"] == changes["name"])
        refuse("GUILD_NAME_IN_USE");
    }
    if (changes["inviteStatus"].isText()) {
      const std::string_view status = changes["inviteStatus"].asText();
      if (status != "OPEN" && status != "CLOSED" && status != "SECRET") refuse("INVALID_PARAMETERS");
      attributes.asMap().set("inviteStatus", status);
    }
    for (const char* name : {"additionalMaxMembers", "level"}) {
      // Numbers out of range are not refused but moved to the nearest limit: 1500 becomes 1000 and
      // -3 becomes 0. Null means no change.
      if (!changes[name].isNull()) attributes.asMap().set(name, std::clamp<int64_t>(changes[name].asInt(), 0, 1000));
    }
    // In milliseconds, though the clock gives whole seconds, so the value ends in 000. It is set
    // even if no other attribute changed.
    attributes.asMap().set("lastUpdated", secondsNow() * 1000);
  }

  // ---- requests and invitations ----
  Response request(const Call& call) {
    Value& team = teamIn(call);
    const std::string player = callingPlayer(call);
    if (teamOf_.contains(player)) refuse("PLAYER_IN_ANOTHER_GUILD");
    // The ban is checked before the invitation and the open door, so neither lets a banned player
    // in.
    if (team["banned"].find(player)) refuse("PLAYER_WAS_BANNED");
    // An invitation admits the player at once, also to a team that is not open. Only without one,
    // and with a status other than OPEN, does the request wait for a leader.
    if (team["invites"].find(player)) {
      join(team, player, {"MEMBER"});
      return successResponse({}, "REQUEST_JOIN_INVITE_ACCEPT_SUCCEEDED");
    }
    if (team["attributes"]["inviteStatus"].asText() == "OPEN") {
      join(team, player, {"MEMBER"});
      return successResponse({}, "REQUEST_JOIN_OPEN_GUILD_CREATED");
    }
    if (team["requests"].find(player)) refuse("PLAYER_ALREADY_REQUESTED");
    addToList(team, "requests", player);
    writeTeam(team);
    std::vector<std::string> leaders = keysOf(team["members"]);
    // Leaves only those who may answer the request. The ids are a separate vector, so erasing from
    // it does not touch the team's members.
    std::erase_if(leaders, [&](const std::string& memberId) { return !hasRole(team, memberId, {"OWNER", "LEADER"}); });
    notify(leaders, "requestJoinGuild", team, player);
    return successResponse({}, "REQUEST_JOIN_CLOSED_GUILD_CREATED");
  }
  Response cancelRequest(const Call& call) {
    removeFromList(teamIn(call), "requests", callingPlayer(call), "PLAYER_WAS_NOT_REQUESTED");
    return successResponse();
  }
  Response answerRequest(const Call& call) {
    return answer(call, ledTeamIn(call), "requests", std::string(call["player"]), "PLAYER_WAS_NOT_REQUESTED");
  }
  Response requestsOfTeam(const Call& call) { return successResponse(listOf(keysOf(ledTeamIn(call)["requests"]))); }
  Response requestsOfPlayer(const Call& call) { return teamsListing("requests", callingPlayer(call)); }

  Response invite(const Call& call) {
    Value& team = ledTeamIn(call);
    const std::string player(call["player"]);
    if (team["members"].find(player)) refuse("PLAYER_ALREADY_IN_GUILD");
    if (team["banned"].find(player)) refuse("PLAYER_WAS_BANNED");
    if (team["invites"].find(player)) refuse("PLAYER_ALREADY_INVITED");
    addToList(team, "invites", player);
    writeTeam(team);
    // Goes to the invited player alone; he is not a member yet, so notifyAll would not be the way
    // to reach him.
    notify({player}, "inviteJoinGuild", team, player);
    return successResponse();
  }
  Response cancelInvite(const Call& call) {
    removeFromList(ledTeamIn(call), "invites", std::string(call["player"]), "PLAYER_WAS_NOT_INVITED");
    return successResponse();
  }
  Response answerInvite(const Call& call) {
    Value& team = teamIn(call);
    return answer(call, team, "invites", callingPlayer(call), "PLAYER_WAS_NOT_INVITED");
  }
  Response invitesOfTeam(const Call& call) { return successResponse(listOf(keysOf(ledTeamIn(call)["invites"]))); }
  Response invitesOfPlayer(const Call& call) { return teamsListing("invites", callingPlayer(call)); }

  // A team's lists of players are "requests", "invites" and "banned". `missing`: the error if the player is not there.
  static void addToList(Value& team, const char* list, const std::string& player) {
    if (player.size() > kMaxPlayerIdCharacters) refuse("INVALID_PARAMETERS", "There is no such player.");
    // The list holds up to 1000 players. At 1000 the call is refused, even for a player who is
    // already on the list.
    if (part(team, list).size() >= kMaxPlayersListed) refuse("INVALID_PARAMETERS", "These are too many players.");
    part(team, list).asMap().set(player, secondsNow());
  }
  // Unlike addToList this writes the team itself, and only if the player was on the list.
  void removeFromList(Value& team, const char* list, const std::string& player, const char* missing) {
    if (!part(team, list).asMap().remove(player)) refuse(missing);
    writeTeam(team);
  }
  // Shared by both directions: a leader answers a request, the invited player answers an
  // invitation. The caller must have checked who may answer. An action other than "accept", also a
  // missing one, counts as a refusal and takes the player off the list.
  Response answer(const Call& call, Value& team, const char* list, const std::string& player, const char* missing) {
    if (!team[list].find(player)) refuse(missing);
    if (call.json()["action"].asText() == "accept")
      join(team, player, {"MEMBER"});
    else
      removeFromList(team, list, player, missing);
    return successResponse();
  }
  Response teamsListing(const char* list, const std::string& player) {
    std::vector<std::string> ids;
    // No index leads from a player to his requests or invitations, so all teams are searched.
    for (const auto& [id, team] : teams_) {
      if (team[list].find(player)) ids.push_back(id);
    }
    return successResponse(listOf(ids));
  }
  static Value listOf(const std::vector<std::string>& ids) { return base::ValueList(ids.begin(), ids.end()); }

  // ---- members ----
  Response members(const Call& call) {
    const Value& team = teamIn(call);
    // The names in the path are roles separated by commas: "OWNER,LEADER" becomes two. The route
    // without them passes an empty list.
    return successResponse(
        membersView(team, call.has("names") ? base::split(call["names"], ",") : std::vector<std::string>()));
  }
  Response membersOfTeams(const Call& call) {
    return listTeams(call, "members", [this](const Value& team) { return membersView(team); });
  }
  Response member(const Call& call) {
    const Value& team = teamIn(call);
    const std::string player(call["player"]);
    if (!team["members"].find(player)) refuse("GUILD_MEMBER_NOT_FOUND");
    return successResponse(membership(team, player));
  }
  Response addMember(const Call& call) {  // leaders may accept players who asked to join
    Value& team = ledTeamIn(call);
    const std::string player(call["player"]);
    if (team["members"].find(player)) refuse("PLAYER_ALREADY_IN_GUILD");
    // A leader cannot add a player who never asked; for others there is the invitation, which the
    // player must accept himself.
    if (!team["requests"].find(player)) refuse("PLAYER_WAS_NOT_REQUESTED");
    join(team, player, {"MEMBER"});
    const Value object = Value::map({{"id", team["guildId"]}, {"location", ""}, {"object", membersView(team)}});
    return successResponse(Value::map({{"objects", Value::list({object})}}));
  }
  Response removeMember(const Call& call) {
    Value& team = teamIn(call);
    const std::string player(call["player"]);
    if (!team["members"].find(player)) refuse("GUILD_MEMBER_NOT_FOUND");
    const bool isSelf = player == call.player();
    // Players may remove themselves whatever their role. Removing another takes OWNER or LEADER,
    // and an owner cannot be removed by others, not even by a leader.
    if (!isSelf && (!hasRole(team, call.player(), {"OWNER", "LEADER"}) || hasRole(team, player, {"OWNER"})))
      refuse("PERMISSION_DENIED");
    // The id is copied first because leave can delete the team, after which `team` would refer to
    // nothing. For the same reason the answer looks the team up again and is empty if it is gone.
    const std::string id = textOf(team["guildId"]);
    leave(team, player, isSelf ? "leaveGuild" : "ejectFromGuild");
    return successResponse(teams_.contains(id) ? membersView(teams_[id]) : Value());
  }

  static Value bannedView(const Value& team) {
    return Value::map({{"guildId", team["guildId"]}, {"bannedUsers", listOf(keysOf(team["banned"]))}});
  }
  Response banned(const Call& call) { return successResponse(bannedView(ledTeamIn(call))); }
  Response ban(const Call& call) {
    Value& team = ledTeamIn(call);
    const std::string player(call["player"]);
    // With the owner and the caller ruled out as targets, a leading member stays behind, and
    // `team` can still be written after leave.
    if (hasRole(team, player, {"OWNER"}) || player == call.player()) refuse("PERMISSION_DENIED");
    addToList(team, "banned", player);
    // An open invitation or request must go along with the ban: answerInvite, answerRequest and
    // addMember look only at these lists and would let the player in without asking about the ban.
    part(team, "invites").asMap().remove(player);
    part(team, "requests").asMap().remove(player);
    if (team["members"].find(player)) leave(team, player, "ejectFromGuild");
    writeTeam(team);
    return successResponse();
  }
  Response unban(const Call& call) {
    Value& team = ledTeamIn(call);
    removeFromList(team, "banned", std::string(call["player"]), "PLAYER_IS_NOT_BANNED");
    return successResponse(bannedView(team));
  }

  Response addRole(const Call& call) { return changeRole(call, true); }
  Response removeRole(const Call& call) { return changeRole(call, false); }
  Response changeRole(const Call& call, bool adds) {
    Value& team = teamIn(call);
    if (!hasRole(team, call.player(), {"OWNER"})) refuse("PERMISSION_DENIED");
    const std::string player(call["player"]), role(call["role"]);
    // Must come before any role is dropped; otherwise handing the team to a player who is no
    // member would take OWNER from the caller and give it to nobody.
    if (!team["members"].find(player)) refuse("GUILD_MEMBER_NOT_FOUND");
    if (role != "LEADER" && role != "OWNER") refuse("GUILD_INVALID_ROLE");
    // A team keeps an owner this way: the role moves only by giving it to another member, which
    // takes it from the caller.
    if (!adds && role == "OWNER") refuse("PERMISSION_DENIED", "First make another member the owner.");
    const auto drop = [&](const std::string& memberId) {
      std::erase_if(rolesOf(team, memberId), [&](const Value& heldRole) { return heldRole.asText() == role; });
    };
    if (adds && role == "OWNER") drop(call.player());  // a team has one
    // Dropping before adding keeps a role from being held twice. If A hands OWNER to B, A loses it
    // and B gains it; if A names himself, he loses it and gets it back.
    drop(player);
    if (adds) rolesOf(team, player).push_back(role);
    writeTeam(team);
    notifyAll(adds ? "addGuildRole" : "removeGuildRole", team, player, Value::map({{"role", role}}));
    return successResponse();
  }

  // ---- players ----
  Response start(const Call& call) {
    const std::string id(call["player"]);
    const auto found = teamOf_.find(id);
    Value data = Value::map({{"user", playerView(id)}, {"lastActivities", Value::map()}});
    // A player without a team is no error here, unlike in teamId: the answer just lacks
    // "fullGuild".
    if (found != teamOf_.end()) data.asMap().set("fullGuild", fullView(teams_[found->second]));
    return successResponse(data);
  }
  Response getPlayer(const Call& call) { return successResponse(playerView(std::string(call["player"]))); }
  Response getPlayers(const Call& call) {
    Value list = Value::list();
    for (const Value& id : limitedList(call.json())) list.asList().push_back(playerView(textOf(id)));
    return successResponse(Value::map({{"players", list}}));
  }
  Response teamId(const Call& call) {
    const auto found = teamOf_.find(std::string(call["player"]));
    // found is dereferenced next, which is valid only because refuse leaves the method.
    if (found == teamOf_.end()) refuse("PLAYER_NOT_IN_GUILD");
    return successResponse(Value::map({{"guildId", found->second}}));
  }
  Response teamIds(const Call& call) {
    Value list = Value::list();
    for (const Value& id : limitedList(call.json())) {
      const auto found = teamOf_.find(textOf(id));
      // A player without a team gets an empty list instead of being left out, so the caller can
      // tell that he was looked up.
      const Value ids = found == teamOf_.end() ? Value::list() : Value::list({found->second});
      list.asList().push_back(Value::map({{"playerId", id}, {"guildIds", ids}}));
    }
    return successResponse(Value::map({{"playerGuildIds", list}}));
  }

  // ---- calls that only the notes of teams have; those that all values share are in team_values.h ----
  Response notesOfTeams(const Call& call) {
    return listTeams(call, "metaList", [](const Value& team) {
      return Value::map({{"guildId", team["guildId"]}, {"meta", part(team, "meta")}});
    });
  }
  Response noteGroup(const Call& call) {
    const std::string group(call["group"]);
    // Notes can be nested: the group is a key of "meta", and the names select among the entries
    // below it.
    return successResponse(selected(teamIn(call)["meta"][group], call));
  }
  Response patchNotes(const Call& call) {
    Value& team = ledTeamIn(call);
    checkNotice(call.json());
    Value changed;
    try {
      // The patch works towards a separate value, so the stored notes stay as they were if it
      // fails or its result is refused.
      changed = patched(part(team, "meta"), call.json());
    } catch (const base::BadOperation&) {  // a "test" failed: another change came first
      refuse("VALUE_TEST_FAILURE");
    }
    // The patch itself was measured above for the notice; here its result is measured, since small
    // patches can add up to large notes. A patch may also replace the whole document, for example
    // by a text, and notes must stay a map.
    if (!changed.isMap() || base::writeJson(changed).size() > kMaxValuesBytes) refuse("INVALID_PARAMETERS");
    part(team, "meta") = changed;
    writeTeam(team);
    notifyAll("metaPatch", team, call.player(), Value::map({{"patchRequest", call.json()}}));
    return successResponse(teamView(team));
  }

  // Bases are constructed before members, so Teams is complete when this receives *this. The
  // routes that use values_ are registered in the constructor's body, after it exists.
  TeamValues values_{*this};
};

}  // namespace

std::unique_ptr<Service> makeGuilds(Backend& backend) { return std::make_unique<Guilds>(backend); }

}  // namespace backend
