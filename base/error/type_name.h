// Names for people: in messages about what came instead of what was asked for.
#pragma once

#include <string>
#include <typeinfo>

namespace base {

std::string demangled(const char* name);
std::string shortName(const std::type_info& type);  // without its namespaces

}  // namespace base
