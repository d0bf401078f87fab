#pragma once

namespace game {
void ShowPopulationInfo();
}
