// Readable type names, for error messages such as "got A instead of B".
#pragma once

#include <string>
#include <typeinfo>

namespace base {

std::string demangled(const char* name);
std::string shortName(const std::type_info& type);  // without its namespaces

}  // namespace base
