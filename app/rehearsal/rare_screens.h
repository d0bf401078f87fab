// Shows screens that a player rarely sees: after hours, after an error, or never if all goes well. Scripts request them
// by name.
#pragma once

#include <string>

namespace app {

void showRareScreen(const std::string& name);  // throws NotFound, with the names that there are
bool isScreenOpen();                           // something is open besides the city

}  // namespace app
