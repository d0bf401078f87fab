#pragma once

#include <string>
#include <string_view>

namespace sdk {

// Replaces the values of tokens, passwords, keys, login codes and email addresses with "***", as log lines are sent
// to the server.
std::string WithoutSecrets(std::string_view text);

// Whether a member or parameter with this name is secret.
bool IsSecretName(std::string_view name);

}  // namespace sdk
