// Tells whose programs connect to the services. Every user of the computer can see with what address a browser is
// started, so an address alone proves nothing.
#pragma once

#include <sys/types.h>

#include <optional>

namespace backend {

// The user whose program has the other end of a connection within this computer; empty if the system can't tell. Once
// the program has closed it, nobody can tell whose it was: `kHasClosed`.
constexpr auto kHasClosed = static_cast<uid_t>(-1);
std::optional<uid_t> userBehind(int socket);

}  // namespace backend
