// The token reader and the checks of text that is already JSON: any bytes are read or refused.

// uses: sdk/core
#include "sdk/core/json_reader.h"
#include "base/error/error.h"
#include "sdk/core/json_patch.h"
#include "sdk/core/json_writer.h"

using namespace sdk;

namespace {

template <class F>
bool passes(F&& work) {
  try {
    work();
    return true;
  } catch (const base::Error&) {
    return false;
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view text(reinterpret_cast<const char*>(data), size);
  const bool read = passes([&] { JsonReader(text).ReadObject(); });
  const bool ignored = passes([&] { JsonReader(text).IgnoreObject(); });
  if (read && !ignored) __builtin_trap();
  passes([&] { JsonPatchOperationUtil::Parse(text); });
  passes([&] {
    JsonReader reader(text);
    while (reader.ReadKey()) reader.ReadLong();
  });
  passes([&] { JsonFragment(text, true).ArrayEnd(); });
  return 0;
}
