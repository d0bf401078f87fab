// Searches and lists that the actions of citizens share.
#pragma once

#include "game/data/records/agents.h"
#include "game/transactions/actions/turn.h"

namespace game {

// The last one that fits, or null.
template <class List, class Test>
auto findLast(const List& list, Test test) -> typename List::value_type {
  for (int32_t i = list.Count(); i-- > 0;) {
    if (list[i] && test(*list[i])) return list[i];
  }
  return nullptr;
}

// Removes the last to the first that fit.
template <class List, class Test>
void removeFromEnd(List& list, Test test) {
  for (int32_t i = list.Count(); i-- > 0;) {
    if (list[i] && test(*list[i])) list.RemoveAt(i);
  }
}

// Where a citizen's level stands among those of a task, which count from 1; -1 when it is not among them.
int32_t levelPosition(const ProtoCitizenAction& action, int32_t level);

// How much of its `LootItem` a task brings home at this level; none when its record promises nothing there.
std::optional<int32_t> lootAmount(const ProtoCitizenAction& action, int32_t level);

}  // namespace game
