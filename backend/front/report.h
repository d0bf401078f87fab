// Writes a line to the console, for whoever runs the services. Callers can cause such lines, and the console may be a
// file: so each line is short, and further ones within a minute are dropped.
#pragma once

#include <string_view>

namespace backend {

void report(std::string_view what);

}  // namespace backend
