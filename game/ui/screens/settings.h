#pragma once

namespace game {

void ShowSettings();

}  // namespace game
