// Applies JSON Patch operations to a document: {"op":"replace","path":"/name","value":"x"}.
#pragma once

#include "base/data/value.h"

namespace backend {

// Returns the changed document. Throws an error of base, leaving the document unchanged, if a path does not exist or a
// "test" fails.
base::Value patched(const base::Value& document, const base::Value& operations);

}  // namespace backend
