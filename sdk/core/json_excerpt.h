#pragma once

#include <string>
#include <string_view>

namespace sdk::detail {

// The text around a position, for error messages: replies hold tokens and codes that must not reach the log. Texts of
// up to 64 characters are returned whole.
std::string ExcerptAround(std::string_view text, size_t byte);

}  // namespace sdk::detail
