#pragma once

#include <string>
#include <string_view>

namespace sdk::detail {

// The surroundings of a place in a text, for error messages: replies hold tokens and codes that must not reach the log.
// Texts of at most 64 signs stay whole.
std::string excerpt(std::string_view text, size_t byte);

}  // namespace sdk::detail
