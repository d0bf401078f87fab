/*
 * Declares the call that registers the component types of screens.
 */
#pragma once

namespace game {
void registerScreenTypes();
}
