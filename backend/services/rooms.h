// The chat's rooms, one for each conversation: its subscribers, its messages, and how far each player has read. Each is
// stored in a file of its own, in the service's own format.
#pragma once

#include <map>

#include "backend/players/delayed_writes.h"
#include "base/data/value.h"

namespace backend {

class Room {
 public:
  explicit Room(base::Value state) : state_(std::move(state)) {}
  static base::Value newState(const std::string& id, const std::string& creator, const std::string& access,
                              const base::Value& meta);

  std::string id() const { return std::string(state_["conversationID"].asText()); }
  std::string creator() const { return std::string(state_["creator"].asText()); }
  bool isSubscribed(const std::string& player) const { return state_["subscribers"].find(player) != nullptr; }
  bool isReadableBy(const std::string& player) const {
    return state_["accessType"].asText() == "public" || isSubscribed(player);
  }
  bool isBlocked(const std::string& player) const { return state_["blocked"].find(player) != nullptr; }
  std::vector<std::string> subscribers() const;

  base::Value& part(const char* name);  // "subscribers", "read", "invites" …, by player
  bool isEmpty() const { return state_["lastMessage"].asInt() == 0; }      // nothing was ever said
  int64_t latestIdOf(std::string_view text) const;                         // id of the latest such message; 0: none
  int64_t idOf(const std::string& player, const base::Value& guid) const;  // of their message with this mark; 0: none
  bool hasRecentMessageFrom(const std::string& player) const;  // whether one of the newest messages is theirs
  base::Value lastMessage() const;                             // null if there are no messages
  const base::Value* message(int64_t id) const { return state_["messages"].find(std::to_string(id)); }
  int64_t addMessage(const std::string& player, const base::Value& text, const base::Value& meta,
                     const base::Value& language);
  void markRead(const std::string& player, int64_t upTo);
  void leave(const std::string& player);   // ends the subscription; the player's messages stay
  bool forget(const std::string& player);  // removes a player and their messages; false: there were none

  // As a player sees it. `ignored` contains the players they ignore.
  base::Value shownTo(const std::string& player, const base::Value& filters, const base::Value& ignored) const;
  int64_t unreadBy(const std::string& player) const;

  const base::Value& state() const { return state_; }

 private:
  void dropOldMessages();
  base::Value state_;
};

// All conversations.
class Rooms {
 public:
  explicit Rooms(std::string folder);

  // For a player's call: these respond with an error if there is no such room, or if the player may not use it so. The
  // last two return a copy: edit it, then call `saveNow`.
  Room& readableBy(const std::string& player, const base::Value& id);
  Room writableBy(const std::string& player, const base::Value& id);
  Room managedBy(const std::string& player, const base::Value& id);  // by its founder

  Room* find(std::string_view id);
  const Room* find(std::string_view id) const { return const_cast<Rooms*>(this)->find(id); }
  Room& add(Room room) { return rooms_.emplace(room.id(), std::move(room)).first->second; }
  std::map<std::string, Room, std::less<>>& all() { return rooms_; }
  void forget(const std::string& player);  // deletes the rooms in which the player was alone

  // Writes the edited copy of a room, or a new one, then puts it in place. If the disk is full, nothing has changed,
  // and the player can try again.
  void saveNow(Room room, base::Flush flush = base::Flush::Now);
  // For changes that need not be on the disk at once. Writes immediately if so many are waiting that stopping would be
  // slow.
  void saveSoon(const Room& room);
  void writePeriodically(Loop& loop) { delayedWrites_.writePeriodically(loop); }

 private:
  void write(const Room& room, base::Flush flush = base::Flush::Now);

  const std::string folder_;
  std::map<std::string, Room, std::less<>> rooms_;
  DelayedWrites delayedWrites_;
};

// Errors of the chat's calls.
[[noreturn]] void refuseChat(const std::string& category, const std::string& message);
[[noreturn]] void refuseChatAccess(const char* permission);

// The player ids in a call's list; responds with an error if one is invalid.
std::vector<std::string> playersIn(const base::Value& list);

}  // namespace backend
