#pragma once

#include "base/data/event.h"

namespace sdk {

// Base class for objects that report changes of their properties.
template <class TProp>
class PropertyUpdatedNotifier {
 public:
  base::Event<const TProp&> PropertyUpdated;

  void NotifyPropertyUpdated(const TProp& property) { PropertyUpdated.raise(property); }

  // Stores the value and raises the event, unless it is unchanged.
  template <class T>
  bool TryNotifyPropertyUpdated(T& current, const T& value, const TProp& property) {
    if (current == value) return false;
    current = value;
    NotifyPropertyUpdated(property);
    return true;
  }
};

}  // namespace sdk
