// Registers every action, and every result with more than a code. Anything not listed in registry.cpp cannot be stored
// or sent.
#pragma once

namespace game {

// Registers them with the wire format; call once at start, on the device and the server.
void RegisterActions();

}  // namespace game
