/*
 * Declares the one call that registers the tasks' interface types.
 */
#pragma once

namespace game {
void RegisterTaskTypes();
}
