/*
 * Keeps components sorted by their hook order while they come and go. Adding appends and removing
 * leaves a null, so places hold during a walk; restoreOrder closes the gaps before the next one.
 * Each component stores its own place, so removal needs no search.
 */
#include "engine/scene/tick_list.h"

#include <algorithm>

namespace engine {

void TickList::add(Component& component) {
  if (!items_.empty() && items_.back() && order(component) < order(*items_.back())) isUnsorted_ = true;
  component.tickPlace_[isLate_] = static_cast<int>(items_.size());
  items_.push_back(&component);
}

void TickList::remove(Component& component) {
  int& index = component.tickPlace_[isLate_];
  if (index < 0) return;
  items_[index] = nullptr;
  index = -1;
  hasGaps_ = true;
}

void TickList::restoreOrder() {
  if (!hasGaps_ && !isUnsorted_) return;
  std::erase(items_, nullptr);
  // Stable, so that components of equal order keep their relative places.
  std::stable_sort(items_.begin(), items_.end(),
                   [this](const Component* a, const Component* b) { return order(*a) < order(*b); });
  for (size_t i = 0; i < items_.size(); ++i) items_[i]->tickPlace_[isLate_] = static_cast<int>(i);
  hasGaps_ = isUnsorted_ = false;
}

}  // namespace engine
