// Opens the list of the daily tasks.
#pragma once

namespace game {
void ShowDailyTasks();
}
