// Promised names for quests and minigames.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "game/data/records/i_proto_database.h"
#include "game/data/records/loot.h"
#include "game/data/records/tutorial.h"
#include "game/forms/game_helper.h"
#include "game/play/minigame/minigame_day.h"
#include "game/play/minigame/minigame_system.h"

namespace game::forms {

// One reward of a daily task as a separate cell; the game's own task row lists them in a line.
struct DailyTaskRewardCellViewModel {
  const IProtoDatabase& db;
  std::string itemId;
  int32_t amount = 0;

  std::string GetItemString() const {
    const auto* item = db.GetDataByTypeAndId<ProtoCityItem>(itemId);
    return item ? "<sprite name=\"" + item->FontSprite + "\">" : "";
  }
  int32_t GetAmount() const { return amount; }
};

// Finds the objects that a tutorial step works on, by the name in its record.
struct TransformLocator {
  std::string id;
  engine::SceneObject* first() const { return GameHelper::FindObjectByName(id); }
  std::vector<engine::SceneObject*> all() const { return GameHelper::FindObjectsByName(id); }
};
struct ProtoActionHelper {
  static std::vector<std::string_view> GetActionTypes() {  // sorted by name
    std::vector<std::string_view> steps(std::begin(kTutorialSteps), std::end(kTutorialSteps));
    std::ranges::sort(steps);
    return steps;
  }
};
// Annotations on steps for a tutorial editor.
struct GameProtoActionParam {
  int32_t number = 0;
  bool required = false;
};
struct GameProtoActionNotes {
  std::string notes;
};

// Promised timers for minigames. They do nothing, as the game's own system checks the time for all of them.
struct MinigameReady {
  std::string id;
  bool killed = false;
  static float GetCooldownSeconds(std::string_view id) { return MinigameSystem::Instance().GetCooldownSeconds(id); }
  static MinigameReady Schedule(std::string id) { return {std::move(id)}; }
  bool Reschedule() const { return GetCooldownSeconds(id) > 0; }  // true if the cooldown is still running
  void Kill() { killed = true; }
  std::string DebugString() const { return killed ? "Killed" : "Minigame " + id + " Ready"; }
};
struct MinigameRollOver {
  bool killed = false;
  std::string DebugString() const { return killed ? "Killed" : "Minigame Rollover"; }
  static int32_t GetMinigameSalt() { return MinigameDay::Today(); }
  static float GetCooldownSeconds() { return MinigameDay::SecondsUntilTomorrow(); }
  static MinigameRollOver Schedule() { return {}; }
  void Reschedule() const {}
  void Kill() { killed = true; }
};

}  // namespace game::forms
