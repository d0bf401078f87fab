// A draw from any source of random bytes.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>

namespace base {

using RandomSource = std::function<void(void* bytes, size_t count)>;
int64_t uniformInt(int64_t from, int64_t to, const RandomSource& source);  // each number equally likely; `to` excluded

}  // namespace base
