/*
 * Lets a caller register the HUD types without including their headers.
 */
#pragma once

namespace game {
void registerHudTypes();
}
