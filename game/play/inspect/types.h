/*
 * Declares the call that makes the inspect components known to the engine.
 */
#pragma once

namespace game {
void registerInspectTypes();
}
