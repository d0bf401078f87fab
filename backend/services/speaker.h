// How other services take part in conversations.
#pragma once

#include <string>

#include "base/data/event.h"
#include "base/data/value.h"

namespace backend {

class Speaker {
 public:
  virtual ~Speaker() = default;
  // Opens the room when there is none yet, and brings the player in.
  virtual void speak(const std::string& player, const std::string& room, const std::string& text,
                     const base::Value& meta) = 0;
  virtual bool isSilent(const std::string& room) const = 0;  // nobody has said anything yet
  // The number of the latest message with these words; 0 when nobody remembers one.
  virtual int64_t whenSaid(const std::string& room, std::string_view text) const = 0;
  base::Event<const std::string& /*player*/, const std::string& /*room*/> Said;  // by a player on a device
};

}  // namespace backend
