// Names from the quests and the small games that no screen and no list needs any more.
#pragma once

#include <string>

#include "game/data/records/i_proto_database.h"
#include "game/data/records/loot.h"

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

// How lists for developers call the waits for games.
struct MinigameReady {
  std::string id;
  bool killed = false;
  std::string DebugString() const { return killed ? "Killed" : "Minigame " + id + " Ready"; }
};
struct MinigameRollOver {
  bool killed = false;
  std::string DebugString() const { return killed ? "Killed" : "Minigame Rollover"; }
};

}  // namespace game::forms
