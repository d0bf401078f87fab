// The promised API of the building sheets and the quest's card.
#pragma once

#include <algorithm>

#include "game/play/quests/quest_card.h"
#include "game/play/tools/merge_mode.h"

namespace game::forms {

// ---- building ----

// Each sheet once had its own progress ring for a held finger; now the interface has one for all.
struct BuildModeViewModel {
  float HoldPercent = 0;
  float GetHoldFill() const { return std::max(0.0f, (HoldPercent * 1.5f - 0.25f) / 1.25f); }
  float GetHoldAlpha() const { return GetHoldFill() >= 1 ? 0 : std::min(2 * GetHoldFill(), 1.0f); }
  static glm::vec2 GetHoldPoint();                                     // in interface units
  static void ShowFlyOff(const glm::vec3& position, std::string key);  // position too
};
using MergeModeViewModel = BuildModeViewModel;

struct StorageTrayViewModel {
  enum class State : int32_t { EMPTY, NORMAL };
  game::MergeModeViewModel& sheet;
  State GetState() const { return sheet.HasStorage() ? State::NORMAL : State::EMPTY; }
  std::vector<StorageModel> GetInventory() const { return sheet.GetInventory(); }
  void Refresh() const { sheet.RefreshStorage(); }
};

// ---- the quest's card, which also gated the story ----

struct QuestViewModel {
  static game::QuestViewModel* Instance() { return game::QuestViewModel::Instance(); }
  static bool IsCompletePending();
  static bool IsCameraLockedForFTUE();
  static bool BlockYellowEP();
  static void SetBlockYellowEP(bool blocked);
  static bool BlockHints();
  static void SetBlockHints(bool blocked);
  static bool BlockStorage();
  static void SetBlockStorage(bool blocked);
  static void RefreshDailyTasks();
};

}  // namespace game::forms
