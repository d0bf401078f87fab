// The conversations: who takes part, what was said, and how far everybody has read. Kept as the service tells them, in
// one file each.
#pragma once

#include <functional>
#include <map>

#include "backend/players/json_file.h"

namespace backend {

class Room {
 public:
  Room(std::string folder, base::Value state) : folder_(std::move(folder)), state_(std::move(state)) {}
  static base::Value begin(const std::string& id, const std::string& creator, const std::string& access,
                           const base::Value& meta);

  std::string id() const { return std::string(state_["conversationID"].asText()); }
  std::string creator() const { return std::string(state_["creator"].asText()); }
  double since() const { return state_["creationTime"].asDouble(); }
  bool isPublic() const { return state_["accessType"].asText() == "public"; }
  bool isSubscribed(const std::string& player) const { return state_["subscribers"].find(player) != nullptr; }
  bool isBlocked(const std::string& player) const { return state_["blocked"].find(player) != nullptr; }
  std::vector<std::string> subscribers() const;

  base::Value& part(const char* name);  // "subscribers", "read", "invites" …, by player
  bool isSilent() const { return state_["lastMessage"].asInt() == 0; }  // from the beginning
  int64_t whenSaid(std::string_view text) const;                        // the latest such message; 0: none is kept
  const base::Value* message(int64_t id) const { return state_["messages"].find(std::to_string(id)); }
  int64_t say(const std::string& player, const base::Value& text, const base::Value& meta, const base::Value& language);
  void read(const std::string& player, int64_t upTo);
  bool forget(const std::string& player);  // him and all that he has said; false: he was never here

  // As a player sees it. `hides` names the players whom he does not want to hear.
  base::Value shownTo(const std::string& player, const base::Value& filters, const base::Value& hides) const;
  int64_t unreadBy(const std::string& player) const;

  void keep();                       // on the disk when it returns
  void changed() { dirty_ = true; }  // worth keeping, but not worth waiting for
  void keepChanges() {
    if (dirty_) keep();
  }

 private:
  std::string folder_;
  base::Value state_;
  bool dirty_ = false;
};

}  // namespace backend
