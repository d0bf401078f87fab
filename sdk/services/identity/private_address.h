// Whether what is sent to an address stays between the two: over https, or inside this very machine. Only the whole
// name counts: "http://localhost.example" is a stranger's.
#pragma once

#include <string_view>

namespace sdk {

bool isPrivateAddress(std::string_view url);

}  // namespace sdk
