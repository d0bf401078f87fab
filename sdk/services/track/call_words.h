// Calls in words: as the log names them, and as settings write them.
#pragma once

#include "sdk/services/track/calls.h"

namespace sdk::track {

// A line for whoever follows in the log what is told.
void trace(const Event& event);
// The same for what is no single call, by the last part of its address: "logMulti" is LogMulti.
void traceOperation(std::string_view path);
void traceOperation(std::string_view path, size_t calls);

Gender StringToGender(const base::OptText& text);  // in any case; everything else is Unknown

}  // namespace sdk::track
