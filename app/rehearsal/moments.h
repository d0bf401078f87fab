// Screens that a player sees rarely: after hours, after a mishap, or never if all goes well. A script asks for them by
// name.
#pragma once

#include <string>

namespace app {

void showMoment(const std::string& name);  // throws NotFound, with the names that there are
bool anyScreen();                          // something is open besides the city

}  // namespace app
