// Every action and every result with more than a code. What is not listed in registry.cpp cannot be stored or sent.
#pragma once

namespace game {

// Makes them known to the wire format; call it once at start, on the device and on the server.
void registerActions();

}  // namespace game
