#pragma once

namespace sdk {

// Registers the types that need the engine, and sends the log to the engine's console. Call it once a game is running,
// before using anything else of the SDK.
void RegisterDeviceTypes();

}  // namespace sdk
