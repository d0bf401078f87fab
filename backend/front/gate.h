// Who may call the services: programs that know the secret in their address, and the player's browser, which may open a
// few pages without it. Programs of other users of the computer are turned away before that, by the HTTP server.
#pragma once

#include "backend/front/message.h"

namespace backend {

std::string newSecret();  // 32 unpredictable digits

class Gate {
 public:
  explicit Gate(std::string secret) : secret_(std::move(secret)) {}

  // Takes the secret out of the path. False: the page needs none. Throws a Refusal for everyone else.
  bool admit(Request& head) const;

 private:
  const std::string secret_;
};

}  // namespace backend
