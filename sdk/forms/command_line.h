#pragma once

#include <string>
#include <vector>

namespace sdk {

struct CommandLineResults {
  int ExitCode = 0;
  std::string StdOut, StdErr;
  std::string CombinedOutput;  // both, each with one line break at its end
};

// Runs a program without a shell and waits for it. For tools; the game itself runs none.
struct CommandLine {
  static constexpr size_t kMaxCommandLine = 1536;

  // Throws BadArgument for too long arguments and IoError when the program cannot be started.
  static CommandLineResults Run(const std::string& command, const std::vector<std::string>& arguments);
  static CommandLineResults RunAndThrowOnError(const std::string& command, const std::vector<std::string>& arguments);
};

}  // namespace sdk
