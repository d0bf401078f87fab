// The lenient JSON of saves and replies: any bytes give a value or an error, and it can read what it writes.

// uses: sdk/core
#include "base/error/error.h"
#include "sdk/core/json.h"

using namespace sdk;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  try {
    // Invalid bytes are written as one replacement character, so two such keys may become equal: the first round
    // settles that.
    const std::string text = Json::Serialize(Json::Deserialize({reinterpret_cast<const char*>(data), size}));
    const base::Value value = Json::Deserialize(text);
    const std::string once = Json::Serialize(value), twice = Json::Serialize(Json::Deserialize(once));
    if (once != twice) __builtin_trap();
    if (Json::Serialize(Json::Deserialize(Json::SerializeHumanReadable(value))) != once) __builtin_trap();
  } catch (const base::Error&) {
  }
  return 0;
}
