#include "base/io/local_address.h"

#include <algorithm>

namespace base {

std::string withoutSecret(std::string text) {
  constexpr size_t kSecretDigits = 32;
  for (size_t at = 0; (at = text.find("://", at)) != std::string::npos;) {
    at = std::min(text.find('/', at + 3), text.size() - 1) + 1;
    const size_t end = std::min(text.find_first_not_of("0123456789abcdef", at), text.size());
    if (end - at == kSecretDigits) text.replace(at, kSecretDigits, "***");
  }
  return text;
}

}  // namespace base
