#pragma once

namespace game {
void RegisterMergeTypes();
}
