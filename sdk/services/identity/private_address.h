// Whether data sent to an address is protected: over https, or inside this machine. The whole host name must match:
// "http://localhost.example" is another machine.
#pragma once

#include <string_view>

namespace sdk {

bool IsEncryptedOrLocal(std::string_view url);

}  // namespace sdk
