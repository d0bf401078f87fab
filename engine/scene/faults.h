// Exceptions that leave a hook, a routine or a message end here: they are reported and the frame continues.
#pragma once

#include <exception>
#include <functional>
#include <string>
#include <string_view>

namespace engine {

// `where` names the source: "Icon.update". Repeated faults are reported at the 1st, 10th, 100th time and so on.
void reportFault(std::string_view where, std::exception_ptr error);
void reportWarning(std::string_view text);

struct FaultSink {
  std::function<void(const std::string& text, std::exception_ptr error)> write;  // without an error it is a warning
};
// Sends further reports to `sink`; without one they go to stderr.
void sendFaultsTo(FaultSink sink);

template <class F>
bool guarded(std::string_view where, F&& work) {
  try {
    work();
    return true;
  } catch (...) {
    reportFault(where, std::current_exception());
    return false;
  }
}

}  // namespace engine
