#pragma once

#include <string_view>

namespace game {

struct ProtoPrefab;

// The record that names the template of a screen, a tooltip or a marker. Reports a fault and returns null if there is
// none.
const ProtoPrefab* GetDialogData(std::string_view id);

}  // namespace game
