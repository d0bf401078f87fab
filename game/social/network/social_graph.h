// The data of the social network itself, whatever library gives access to it on a device.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "base/data/value.h"
#include "base/text/text.h"

namespace game {

class SocialGraph {
 public:
  struct Reply {
    base::OptText Error;
    base::Value Result;  // a map, or null
    base::OptText Raw;
    bool Cancelled = false;
  };
  using OnReply = std::function<void(const Reply&)>;  // on the main thread
  using Fields = std::vector<std::pair<std::string, std::string>>;
  struct Invitation {
    std::string Title, Message, Data;
    std::vector<std::string> Recipients;
    std::string Filter;  // which friends the player can choose; overrides the recipients
  };

  virtual ~SocialGraph() = default;
  virtual void Ask(const std::string& method, const std::string& path, Fields fields, OnReply onReply) = 0;
  virtual void Invite(Invitation invitation, OnReply onReply) = 0;  // asks the player
};

}  // namespace game
