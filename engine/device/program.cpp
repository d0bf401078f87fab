/*
 * Starts another program and returns its process id at once; the caller has to collect the exit
 * status with waitpid.
 */
#include "engine/device/program.h"

#include <fcntl.h>
#include <spawn.h>
#include <unistd.h>

namespace engine {

std::optional<pid_t> startProgram(std::vector<std::string> words, bool showsErrors) {
  std::vector<char*> arguments;
  // The pointers lead into `words`, so those texts must stay unchanged until the spawn returns;
  // the array has to end with a null pointer.
  for (std::string& word : words) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  if (!showsErrors) posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
  posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1);
  pid_t child = 0;
  const bool hasBegun = posix_spawnp(&child, arguments[0], &actions, nullptr, arguments.data(), environ) == 0;
  posix_spawn_file_actions_destroy(&actions);
  return hasBegun ? std::optional(child) : std::nullopt;
}

}  // namespace engine
