// Pages that the player reads in his browser. An address without a host is a page of the services that the game talks
// to.
#pragma once

#include <string>

namespace game {

struct WebPages {
  static void StandAt(std::string services);  // "http://127.0.0.1:4000/"
  static std::string Whole(const std::string& address);
  static void Open(const std::string& address);  // the player is told when no browser can be opened
};

}  // namespace game
