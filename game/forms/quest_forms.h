// Names from the quests and the small games that no screen and no list needs any more.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "game/data/records/i_proto_database.h"
#include "game/data/records/loot.h"
#include "game/data/records/tutorial.h"
#include "game/forms/game_helper.h"
#include "game/play/minigame/day.h"

namespace game::forms {

// One reward of a daily task in a cell of its own; the task's row writes them in a line.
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

// What the steps of a tutorial work on, by the name that their record gives it.
struct TransformLocator {
  std::string id;
  engine::SceneObject* first() const { return GameHelper::FindObjectByName(id); }
  std::vector<engine::SceneObject*> all() const { return GameHelper::FindObjectsByName(id); }
};
struct ProtoActionHelper {
  static std::vector<std::string_view> GetActionTypes() {  // in the order of their names
    std::vector<std::string_view> steps(std::begin(kTutorialSteps), std::end(kTutorialSteps));
    std::ranges::sort(steps);
    return steps;
  }
};
// Notes on steps for an editor of tutorials.
struct GameProtoActionParam {
  int32_t number = 0;
  bool required = false;
};
struct GameProtoActionNotes {
  std::string notes;
};

// How lists for developers call the waits for games.
struct MinigameReady {
  std::string id;
  bool killed = false;
  std::string DebugString() const { return killed ? "Killed" : "Minigame " + id + " Ready"; }
};
struct MinigameRollOver {
  bool killed = false;
  std::string DebugString() const { return killed ? "Killed" : "Minigame Rollover"; }
  static int32_t GetMinigameSalt() { return MinigameDay::Today(); }
};

}  // namespace game::forms
