// Write a line to the services' console. Clients can trigger such lines, and the console may be a file: so the length
// of a line and the number of lines per minute are limited.
#pragma once

#include <string_view>

namespace backend {

void report(std::string_view message);  // an error; the same one at most once an hour
void notice(std::string_view message);

}  // namespace backend
