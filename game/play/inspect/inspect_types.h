/*
 * Declares the single call that registers the inspect screens' component types.
 */
#pragma once

namespace game {
void RegisterInspectTypes();
}
