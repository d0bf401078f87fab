// Other programs of the desktop that the game starts, such as the browser.
#pragma once

#include <sys/types.h>

#include <optional>
#include <string>
#include <vector>

namespace engine {

// Starts a program, which is looked for in PATH; the words after it are its arguments. Empty if it can't be started.
// It inherits no connections: those that the game closes would seem open for as long as the other program runs.
std::optional<pid_t> startProgram(std::vector<std::string> words, bool showsErrors = true);

}  // namespace engine
