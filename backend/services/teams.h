// Teams and their players: the stored data, who may change it, and how the service's responses show it. A team is a
// JSON object in the service's format, with "members", "requests", "invites" and "banned" by player.
#pragma once

#include <map>

#include "backend/services/realtime.h"
#include "base/data/value.h"

namespace backend {

class Teams {
 public:
  using Value = base::Value;
  Teams(Realtime& realtime, std::string folder);

  // ---- stored data ----
  static constexpr size_t kMaxValuesBytes = 8000;                 // of all currencies, or all notes, of one owner
  Value& createTeam(const Value& attributes, const Value& meta);  // without members yet
  void writeTeam(const Value& team);                              // on the disk when it returns
  void deleteTeam(const std::string& id);
  Value& player(const std::string& id);  // created if new
  Value storedPlayer(const std::string& id) const;
  void writePlayer(const std::string& id);
  void removePlayer(const std::string& player);
  static Value& part(Value& of, const char* name);  // the object of that name in `of`, created if missing
  static const Value part(const Value& of, const char* name) { return of[name].isMap() ? of[name] : Value::map(); }
  static base::ValueList& rolesOf(Value& team, const std::string& member);

  // ---- who may call; these respond with an error to all others ----
  Value& teamIn(const Call& call);                     // the team that the path names
  Value& ledTeamIn(const Call& call);                  // only for its leaders
  static std::string callingPlayer(const Call& call);  // the player that the path names: only for that player
  static bool hasRole(const Value& team, const std::string& player, std::initializer_list<std::string_view> roles);
  [[noreturn]] static void refuse(const char* code, const char* message = "");

  // ---- members ----
  void join(Value& team, const std::string& player, std::initializer_list<const char*> roles);
  void leave(Value& team, const std::string& player, const char* type);  // the last one's leaving deletes the team
  void notify(const std::vector<std::string>& players, const char* type, const Value& team, const std::string& actor,
              const Value& details = Value::map());
  void notifyAll(const char* type, const Value& team, const std::string& actor, const Value& details = Value::map());

  // ---- responses ----
  static Response successResponse(const Value& data = {}, const char* code = "");
  static Value selected(const Value& values, const Call& call);  // those that the path names; without names, all
  static Value teamView(const Value& team);
  Value fullView(const Value& team) const;
  Value membersView(const Value& team, const std::vector<std::string>& roles = {}) const;
  Value membership(const Value& team, const std::string& player) const;
  Value playerView(const std::string& id);

  static std::vector<std::string> keysOf(const Value& map);
  static std::string textOf(const Value& value) { return std::string(value.asText()); }

 protected:
  std::map<std::string, Value> teams_;
  std::map<std::string, std::string> teamOf_;  // by player

 private:
  void load();
  void write(const char* kind, const std::string& id, const Value& record);
  void indexTeam(const Value& team);
  Value memberView(const Value& team, const std::string& player) const;
  Value presence(const std::string& player) const;

  Realtime& realtime_;
  const std::string folder_;
  std::map<std::string, Value> players_;
  int64_t lastTeam_ = 1000;
};

}  // namespace backend
