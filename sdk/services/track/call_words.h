// Texts for calls: their names in the log and in settings.
#pragma once

#include "sdk/services/track/calls.h"

namespace sdk::track {

// Logs the event at level Trace.
void Trace(const Event& event);
// The same for a request with several calls, by the last part of its path: "logMulti" becomes LogMulti.
void TraceOperation(std::string_view path);
void TraceOperation(std::string_view path, size_t calls);

Gender StringToGender(const base::OptText& text);  // ignores case; anything else is Unknown

}  // namespace sdk::track
