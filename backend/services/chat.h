// How other services take part in conversations.
#pragma once

#include <string>

#include "base/data/event.h"
#include "base/data/value.h"

namespace backend {

class Chat {
 public:
  virtual ~Chat() = default;
  // Creates the room if necessary, and adds the player to it.
  virtual void sendMessage(const std::string& player, const std::string& room, const std::string& text,
                           const base::Value& meta) = 0;
  virtual bool isEmpty(const std::string& room) const = 0;  // true if it has no messages
  // Whether one of the newest messages, which games still ask for, is this player's.
  virtual bool hasRecentMessageFrom(const std::string& player, const std::string& room) const = 0;
  // With its sender as "qid", and its "text"; null if the room has no messages.
  virtual base::Value lastMessage(const std::string& room) const = 0;
  // The id of the latest message with this text; 0 if none is stored.
  virtual int64_t latestIdOf(const std::string& room, std::string_view text) const = 0;
  base::Event<const std::string& /*player*/, const std::string& /*room*/> messageReceived;  // from a device
};

}  // namespace backend
