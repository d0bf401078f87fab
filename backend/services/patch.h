// Changes one JSON document as a list of operations says: {"op":"replace","path":"/name","value":"x"}.
#pragma once

#include "base/data/value.h"

namespace backend {

// The changed document, or an error of base, and then nothing has changed: a place that is not there, or a "test" that
// fails.
base::Value patched(const base::Value& document, const base::Value& operations);

}  // namespace backend
