#pragma once

#include "base/data/event.h"

namespace sdk {

// For objects that tell which of their properties changed.
template <class TProp>
class PropertyUpdatedNotifier {
 public:
  base::Event<const TProp&> PropertyUpdated;

  void NotifyPropertyUpdated(const TProp& property) { PropertyUpdated.raise(property); }

  // Stores the value and tells it, unless it is the same.
  template <class T>
  bool TryNotifyPropertyUpdated(T& current, const T& value, const TProp& property) {
    if (current == value) return false;
    current = value;
    NotifyPropertyUpdated(property);
    return true;
  }
};

}  // namespace sdk
