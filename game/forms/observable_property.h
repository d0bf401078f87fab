// A property of a view model that is polled for changes.
#pragma once

#include "base/data/any.h"

namespace game {

enum class ObserveFrequency : int32_t { Frame, Second, Minute };

struct ObservableProperty {
  const base::Record::Member* propInfo = nullptr;
  ObserveFrequency freq = ObserveFrequency::Frame;
  base::Any lastValue;     // as the last poll saw it
  bool alwaysNew = false;  // every poll counts as a change
};

}  // namespace game
