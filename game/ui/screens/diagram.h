// Three pictures that explain one thing: roads, cars, merging or projects. The city pales without getting dark, so that
// the quest's card stays readable.
#pragma once

#include <string_view>

namespace game {

void ShowDiagram(std::string_view name);  // "MERGING", in any case
bool IsDiagramOnTop();

}  // namespace game
