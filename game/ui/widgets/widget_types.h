#pragma once

namespace game {
void RegisterGameWidgets();
}
