// Runs a program without a shell and waits for it. For tools; the game itself does not use it.
#pragma once

#include <exception>
#include <string>
#include <vector>

namespace sdk {

struct CommandLineResults {
  int ExitCode = 0;
  std::string StdOut, StdErr;
  std::string CombinedOutput;    // stdout and stderr, each with one line break at its end
  std::exception_ptr Exception;  // why nothing was run
};

struct CommandLine {
  static constexpr size_t kMaxCommandLine = 1536;

  // Too long arguments are refused with an exception in the results. Throws IoError when the program cannot be started.
  static CommandLineResults Run(const std::string& command, const std::vector<std::string>& arguments);
  // There is no window to show.
  static CommandLineResults RunSpecific(const std::string& command, const std::vector<std::string>& arguments,
                                        bool /*showCmdWindow*/) {
    return Run(command, arguments);
  }
  // Also throws if the arguments were refused, or with the program's output if it fails.
  static CommandLineResults RunAndThrowOnError(const std::string& command, const std::vector<std::string>& arguments);
};

}  // namespace sdk
