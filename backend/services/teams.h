// The teams and the players in them: what is kept of them on the disk, who may what, and how it is shown. A team is an
// object as its service tells it, with "members", "requests", "invites" and "banned" by player.
#pragma once

#include <map>

#include "backend/front/steps.h"
#include "backend/services/realtime.h"
#include "base/data/value.h"

namespace backend {

class Teams {
 protected:
  using Value = base::Value;
  Teams(Realtime& realtime, std::string folder);

  Value& team(std::string_view id);      // refuses where there is none
  Value& player(const std::string& id);  // made when he is new
  void keep(const Value& team);          // on the disk when it returns
  void keepPlayer(const std::string& id);
  Value& begin(const Value& attributes, const Value& meta);  // a team that has no members yet

  static bool hasRole(const Value& team, const std::string& player, std::initializer_list<std::string_view> roles);
  void enter(Value& team, const std::string& player, std::initializer_list<const char*> roles);
  void leave(Value& team, const std::string& player, const char* how);  // with the last member the team goes, too
  void forget(const std::string& id);
  Steps forgetRequests(const std::string& player);  // of his and of the teams, where he did not enter
  void forgetMember(const std::string& player);     // all else that is known of him

  void tell(const std::vector<std::string>& players, const char* type, const Value& team, const std::string& actor,
            const Value& more = Value::map());
  void tellAll(const char* type, const Value& team, const std::string& actor, const Value& more = Value::map());

  // ---- how it is shown ----
  static Value shown(const Value& team);
  Value full(const Value& team) const;
  Value membersView(const Value& team, const std::vector<std::string>& roles = {}) const;
  Value membership(const Value& team, const std::string& player) const;
  Value playerView(const std::string& id);

  [[noreturn]] static void refuse(const char* code, const char* message = "");
  static int64_t now();
  static Value& part(const Value& of, const char* name);  // the object of that name in it, made when it is missing
  static std::vector<std::string> keysOf(const Value& map);
  static std::string textOf(const Value& value) { return std::string(value.asText()); }

  std::map<std::string, Value> teams_;
  std::map<std::string, std::string> teamOf_;  // by player

 private:
  void add(const Value& team);
  Value memberView(const Value& team, const std::string& player) const;
  Value presence(const std::string& player) const;

  Realtime& realtime_;
  const std::string folder_;
  std::map<std::string, Value> players_;
  int64_t lastTeam_ = 1000;
};

}  // namespace backend
