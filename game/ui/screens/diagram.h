#pragma once

#include <string_view>

namespace game {

void ShowDiagram(std::string_view name);  // "MERGING", in any case
bool DiagramIsShown();

}  // namespace game
