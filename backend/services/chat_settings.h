// What each player has chosen for the chat: whom they ignore, and their language. Stored as a private text of the
// player.
#pragma once

#include <map>

#include "backend/players/players.h"
#include "base/data/value.h"

namespace backend {

class ChatSettings {
 public:
  using Value = base::Value;
  static constexpr size_t kMaxLanguageBytes = 20;
  explicit ChatSettings(Players& players) : players_(players) {}

  Value& ignoredBy(const std::string& player) { return settingsOf(player).asMap()["ignored"]; }  // a map by player
  bool ignores(const std::string& player, const std::string& other);
  void forget(const std::string& player);  // also removes the player from what others have chosen

  // The calls of a player, with their bodies and responses.
  Value ignoreUsers(const std::string& player, const Value& body);
  Value acknowledgeUsers(const std::string& player, const Value& body);
  Value get(const std::string& player, const Value& body);
  Value set(const std::string& player, const Value& body);

 private:
  Value& settingsOf(const std::string& player);
  void save(const std::string& player);

  Players& players_;
  std::map<std::string, Value> settings_;  // those read so far, by player
};

}  // namespace backend
