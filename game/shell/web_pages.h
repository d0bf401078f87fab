// Pages that open in the player's browser. An address without a host is a page of the services that the game uses.
#pragma once

#include <string>

namespace game {

struct WebPages {
  static void UseServices(std::string address);  // "http://127.0.0.1:4000/"
  static std::string FullAddress(const std::string& address);
  static void Open(const std::string& address);  // tells the player if no browser can be opened
};

}  // namespace game
