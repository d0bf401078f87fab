// The limit for files in bundles. A release is checked against the same one, or devices could not load it.
#pragma once

#include <cstddef>

namespace engine {

inline constexpr size_t kMaxBundledFileBytes = 32 << 20;  // unpacked; a tiny bundle must not fill the memory

}  // namespace engine
