// Removes tokens and passwords from requests and responses; log them only through these functions. Formatted only when
// the line is written.
#pragma once

#include "sdk/tasks/logging/print_util.h"

namespace sdk {

std::string WithoutWireSecrets(std::string text);

template <class T>
auto ForLog(const T& value) {
  return [&value] { return WithoutWireSecrets(PrintUtil::ConvertToString(value)); };
}

}  // namespace sdk
