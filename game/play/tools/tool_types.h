/*
 * Declares the one call that registers the building tools' types.
 */
#pragma once

namespace game {
void RegisterToolTypes();
}
