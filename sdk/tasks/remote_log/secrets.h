#pragma once

#include <string>
#include <string_view>

namespace sdk {

// The text with the values of tokens, passwords, keys and login codes replaced by "***": lines leave the device.
std::string withoutSecrets(std::string_view text);

}  // namespace sdk
