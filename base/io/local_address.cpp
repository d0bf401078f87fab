/*
 * Looks at the start of the path behind "://" and masks a run of exactly 32 lowercase hex digits.
 */
#include "base/io/local_address.h"

#include <algorithm>

namespace base {

std::string withoutSecret(std::string text) {
  constexpr size_t kSecretDigits = 32;
  for (size_t start = 0; (start = text.find("://", start)) != std::string::npos;) {
    start = std::min(text.find('/', start + 3), text.size() - 1) + 1;
    const size_t end = std::min(text.find_first_not_of("0123456789abcdef", start), text.size());
    if (end - start == kSecretDigits) text.replace(start, kSecretDigits, "***");
  }
  return text;
}

}  // namespace base
