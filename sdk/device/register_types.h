#pragma once

namespace sdk {

// Makes the parts that need the engine known by their names, and sends the log to the engine's console. To be called
// once a game runs, before anything else of the SDK.
void registerDeviceTypes();

}  // namespace sdk
