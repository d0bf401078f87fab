// The currencies, and the notes ("meta"), of a team, of a player, or of a player in a team. The calls are the same for
// all three: the path names the team, the player, or both.
#pragma once

#include "backend/services/teams.h"

namespace backend {

class TeamValues {
 public:
  explicit TeamValues(Teams& teams) : teams_(teams) {}

  // `kind`: "currencies" or "meta".
  Response get(const Call& call, const char* kind);
  Response set(const Call& call, const char* kind);
  Response remove(const Call& call, const char* kind);
  Response transact(const Call& call);  // payments; those for which there is not enough change nothing

 private:
  struct Owner {
    base::Value* holder;  // the object that has "currencies" and "meta"
    base::Value* team;    // null for a player's own values
    std::string player;   // empty for those of the whole team
  };
  Owner ownerIn(const Call& call);
  Response saveAndRespond(const Owner& owner);

  Teams& teams_;
  int64_t lastTransaction_ = 0;
};

}  // namespace backend
