/*
 * Declares the single call that registers the quests' otherwise private types.
 */
#pragma once

namespace game {
void RegisterQuestTypes();
}
