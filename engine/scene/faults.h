// Exceptions that leave a hook, a routine or a message end here: they are reported and the frame goes on.
#pragma once

#include <exception>
#include <functional>
#include <string>
#include <string_view>

namespace engine {

// `where` names the culprit: "Icon.update". What fails in every frame is told at the 1st, 10th, 100th time and so on.
void reportFault(std::string_view where, std::exception_ptr error);
void reportWarning(std::string_view text);

struct FaultSink {
  std::function<void(const std::string& text, std::exception_ptr error)> write;  // no error: a warning
};
// Who gets the reports from now on, until told otherwise; without anybody they go to the standard error stream.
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
