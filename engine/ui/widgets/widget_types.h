/*
 * Declares the one call that registers the interface's component types.
 */
#pragma once

namespace engine {
void registerWidgetTypes();
}
