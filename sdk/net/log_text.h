// Requests and answers hold tokens and passwords; their texts go to the log only through here. Rendered when the line
// is written.
#pragma once

#include "sdk/tasks/logging/print_util.h"

namespace sdk {

std::string withoutWireSecrets(std::string text);

template <class T>
auto ForLog(const T& value) {
  return [&value] { return withoutWireSecrets(PrintUtil::ConvertToString(value)); };
}

}  // namespace sdk
