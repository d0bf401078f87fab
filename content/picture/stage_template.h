// A stage as a template of the game: the same city, but alive.
#pragma once

#include <string>

namespace content {

// Every thing becomes an object with its look's name, below a parent that says what it is: "Ground", "Buildings",
// "Cars", "People", "Things".
std::string stageTemplate(const std::string& stageFile, const std::string& looksFolder);

}  // namespace content
