#include "sdk/forms/command_line.h"

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include "base/error/error.h"
#include "base/text/text.h"
#include "sdk/core/preconditions.h"

extern char** environ;

namespace sdk {
namespace {

struct Pipe {
  int read = -1, write = -1;
  Pipe() {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) throw base::IoError::fromErrno(errno, "No pipe to the program");
    read = ends[0];
    write = ends[1];
  }
  ~Pipe() {
    close(read);
    closeWrite();
  }
  void closeWrite() {
    if (write >= 0) close(std::exchange(write, -1));
  }
};

// Reads both pipes at once: the program would hang if one filled up while only the other was read.
void drain(const Pipe& out, const Pipe& err, CommandLineResults& results) {
  pollfd pipes[] = {{out.read, POLLIN, 0}, {err.read, POLLIN, 0}};
  std::string* texts[] = {&results.StdOut, &results.StdErr};
  for (int open = 2; open > 0;) {
    if (poll(pipes, 2, -1) < 0 && errno != EINTR) break;
    for (int i = 0; i < 2; ++i) {
      if (pipes[i].revents == 0) continue;
      char buffer[4096];
      const ssize_t count = read(pipes[i].fd, buffer, sizeof buffer);
      if (count > 0) {
        texts[i]->append(buffer, count);
      } else if (count == 0 || errno != EINTR) {
        pipes[i].fd = -1;
        pipes[i].revents = 0;
        --open;
      }
    }
  }
}

std::string line(const std::string& text) {
  const size_t from = text.find_first_not_of("\r\n");
  return text.empty()
             ? ""
             : (from == std::string::npos ? "" : text.substr(from, text.find_last_not_of("\r\n") + 1 - from)) + "\n";
}

}  // namespace

CommandLineResults CommandLine::Run(const std::string& command, const std::vector<std::string>& arguments) {
  constexpr const char* tooLong = "Command line argument string is too long!";
  if (!Preconditions::True(base::utf16Length(base::join(arguments, " ")) <= kMaxCommandLine, tooLong)) {
    CommandLineResults refused;
    refused.Exception = std::make_exception_ptr(base::BadArgument(tooLong));
    return refused;
  }
  Pipe out, err;
  std::vector<char*> argv{const_cast<char*>(command.c_str())};
  for (const std::string& argument : arguments) argv.push_back(const_cast<char*>(argument.c_str()));
  argv.push_back(nullptr);
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_adddup2(&actions, out.write, STDOUT_FILENO);
  posix_spawn_file_actions_adddup2(&actions, err.write, STDERR_FILENO);
  pid_t child = 0;
  const int error = posix_spawnp(&child, command.c_str(), &actions, nullptr, argv.data(), environ);
  posix_spawn_file_actions_destroy(&actions);
  if (error != 0) throw base::IoError::fromErrno(error, "Could not start " + command);
  out.closeWrite();
  err.closeWrite();
  CommandLineResults results;
  drain(out, err, results);
  int status = 0;
  while (waitpid(child, &status, 0) < 0 && errno == EINTR) {
  }
  results.ExitCode = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
  results.CombinedOutput = line(results.StdOut) + line(results.StdErr);
  return results;
}

CommandLineResults CommandLine::RunAndThrowOnError(const std::string& command,
                                                   const std::vector<std::string>& arguments) {
  CommandLineResults results = Run(command, arguments);
  if (results.Exception) std::rethrow_exception(results.Exception);
  if (results.ExitCode != 0) throw base::Error(results.CombinedOutput);
  return results;
}

}  // namespace sdk
