// The components whose class has a hook for a phase, in their order. May change while it is walked.
#pragma once

#include <vector>

#include "engine/scene/component.h"

namespace engine {

class TickList {
 public:
  explicit TickList(bool late) : isLate_(late) {}
  void add(Component& component);
  void remove(Component& component);

  // Components added during the walk wait for the next one.
  template <class F>
  void walk(F&& visit) {
    restoreOrder();
    const size_t count = items_.size();
    for (size_t i = 0; i < count; ++i) {
      if (items_[i]) visit(*items_[i]);
    }
  }

 private:
  int order(const Component& component) const {
    return isLate_ ? component.type().lateOrder : component.type().updateOrder;
  }
  void restoreOrder();

  const bool isLate_;
  bool hasGaps_ = false, isUnsorted_ = false;
  std::vector<Component*> items_;
};

}  // namespace engine
