/*
 * Declares the registration entry point without pulling in any quest class.
 */
#pragma once

namespace game {
void registerQuestTypes();
}
