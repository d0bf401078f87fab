// Tells whose programs connect to the services. Every user of the computer can see with what address a browser is
// started, so an address alone proves nothing.
#pragma once

#include <sys/types.h>

#include <optional>

namespace backend {

// The user whose program has the other end of a connection within this computer. Empty if the program has closed it
// already, or if the system can't tell.
std::optional<uid_t> userBehind(int socket);

}  // namespace backend
