// A meter that fills: a purse, a chest.
#pragma once

#include "game/data/observable/observable.h"

namespace game {

struct FillingMeterModel {
  Observable<bool> IsVisible;
  Observable<int32_t> CountCurrent, CountMax;
  bool IsMeterFull() const { return CountMax.Value() >= 1 && CountCurrent.Value() >= CountMax.Value(); }
};

}  // namespace game
