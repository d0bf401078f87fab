// Patches of a team's notes: two lines, a document and the operations. What comes out can always be written and read.
// uses: backend/services
#include "backend/services/patch.h"

#include "backend/front/answers.h"
#include "base/data/json.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view text(reinterpret_cast<const char*>(data), size);
  const size_t line = std::min(text.find('\n'), text.size() - (size > 0));
  try {
    const base::Value document = base::parseJson(text.substr(0, line), {.depth = backend::kDeepest});
    const base::Value operations = base::parseJson(text.substr(line + 1), {.depth = backend::kDeepest});
    const base::Value changed = backend::patched(document, operations);
    if (!(base::parseJson(base::writeJson(changed), {.depth = backend::kDeepest}) == changed)) __builtin_trap();
  } catch (const base::Error&) {
  }
  return 0;
}
