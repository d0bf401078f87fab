#include "sdk/net/log_text.h"

#include "sdk/tasks/logging/secrets.h"

namespace sdk {

// Only shows the size of a compressed body, as anyone could unpack its secrets.
std::string withoutWireSecrets(std::string text) {
  constexpr std::string_view mark = "Encoded Payload: ";
  for (size_t at = text.find(mark); at != std::string::npos; at = text.find(mark, at)) {
    at += mark.size();
    const size_t end = std::min(text.find_first_of(" \n", at), text.size());
    text.replace(at, end - at, "(" + std::to_string((end - at) / 4 * 3) + " bytes)");
  }
  return withoutSecrets(text);
}

}  // namespace sdk
