/*
 * Lets a caller register the merge types without including their headers.
 */
#pragma once

namespace game {
void registerMergeTypes();
}
