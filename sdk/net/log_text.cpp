#include "sdk/net/log_text.h"

#include "sdk/tasks/logging/secrets.h"

namespace sdk {

// Only shows the size of a compressed body, as anyone could unpack its secrets.
std::string WithoutWireSecrets(std::string text) {
  constexpr std::string_view label = "Encoded Payload: ";
  for (size_t start = text.find(label); start != std::string::npos; start = text.find(label, start)) {
    start += label.size();
    const size_t end = std::min(text.find_first_of(" \n", start), text.size());
    text.replace(start, end - start, "(" + std::to_string((end - start) / 4 * 3) + " bytes)");
  }
  return WithoutSecrets(text);
}

}  // namespace sdk
