// Teams and their players: the stored data, permissions, and output. A team is a JSON object in the service's format,
// with "members", "requests", "invites" and "banned" by player.
#pragma once

#include <map>

#include "backend/services/realtime.h"
#include "base/data/value.h"

namespace backend {

class Teams {
 protected:
  using Value = base::Value;
  Teams(Realtime& realtime, std::string folder);

  Value& team(std::string_view id);      // responds with an error if there is none
  Value& player(const std::string& id);  // created if new
  Value storedPlayer(const std::string& id) const;
  void writeTeam(const Value& team);  // on the disk when it returns
  void writePlayer(const std::string& id);
  Value& createTeam(const Value& attributes, const Value& meta);  // a team that has no members yet

  static bool hasRole(const Value& team, const std::string& player, std::initializer_list<std::string_view> roles);
  void join(Value& team, const std::string& player, std::initializer_list<const char*> roles);
  void leave(Value& team, const std::string& player, const char* type);  // the last one's leaving deletes the team
  void deleteTeam(const std::string& id);
  void removePlayer(const std::string& player);

  void notify(const std::vector<std::string>& players, const char* type, const Value& team, const std::string& actor,
              const Value& details = Value::map());
  void notifyAll(const char* type, const Value& team, const std::string& actor, const Value& details = Value::map());

  // ---- output ----
  static Value teamView(const Value& team);
  Value fullView(const Value& team) const;
  Value membersView(const Value& team, const std::vector<std::string>& roles = {}) const;
  Value membership(const Value& team, const std::string& player) const;
  Value playerView(const std::string& id);

  [[noreturn]] static void refuse(const char* code, const char* message = "");
  static Value& part(const Value& of, const char* name);  // the object of that name in `of`, created if missing
  static std::vector<std::string> keysOf(const Value& map);
  static std::string textOf(const Value& value) { return std::string(value.asText()); }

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
