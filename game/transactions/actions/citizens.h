// Shared by the actions that concern citizens and their errands.
#pragma once

#include <cstdint>
#include <optional>

namespace game {

struct ProtoCitizenAction;

// The last matching element, or null.
template <class List, class Test>
auto FindLast(const List& list, Test test) -> typename List::value_type {
  for (int32_t i = list.Count(); i-- > 0;) {
    if (list[i] && test(*list[i])) return list[i];
  }
  return nullptr;
}

// Removes all matching elements, from last to first.
template <class List, class Test>
void RemoveAllMatching(List& list, Test test) {
  for (int32_t i = list.Count(); i-- > 0;) {
    if (list[i] && test(*list[i])) list.RemoveAt(i);
  }
}

// The index of a citizen's level in the errand's list, in which levels count from 1; -1 if it is not listed.
int32_t LevelPosition(const ProtoCitizenAction& errand, int32_t level);

// The amount of `LootItem` that the errand brings at this level; empty if the record has none.
std::optional<int32_t> LootAmount(const ProtoCitizenAction& errand, int32_t level);

}  // namespace game
