// The address of the services on this computer. A random secret is part of it, so that only programs which were told
// the address can call them: keep it out of logs, files and command lines.
#pragma once

#include <string>

namespace base {

struct LocalAddress {
  int port = 0;  // 0: no services
  std::string secret{};

  explicit operator bool() const { return port != 0; }
  std::string url() const { return browserUrl() + secret + "/"; }  // "http://127.0.0.1:4711/SECRET/"
  // For the player's browser, which needs no secret: every user of the computer can see what a browser is started with.
  std::string browserUrl() const { return "http://127.0.0.1:" + std::to_string(port) + "/"; }
};

// The text with "***" for the secrets of such addresses, for messages.
std::string withoutSecret(std::string text);

}  // namespace base
