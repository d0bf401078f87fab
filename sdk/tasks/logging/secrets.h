#pragma once

#include <string>
#include <string_view>

namespace sdk {

// The text with the values of tokens, passwords, keys and login codes, and mail addresses, replaced by "***": lines
// leave the device.
std::string withoutSecrets(std::string_view text);

// Whether a member or parameter of this name holds one of them.
bool isSecretName(std::string_view name);

}  // namespace sdk
