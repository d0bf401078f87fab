#include "engine/motion/moving.h"

#include <algorithm>
#include <vector>

#include "engine/scene/faults.h"

namespace engine {

static std::vector<Moving*>& moving() {
  static std::vector<Moving*> all;
  return all;
}

void Moving::go() {
  if (place_ >= 0) return;
  place_ = static_cast<int>(moving().size());
  moving().push_back(this);
}

void Moving::rest() {
  if (place_ < 0) return;
  moving()[static_cast<size_t>(place_)] = nullptr;
  place_ = -1;
}

void moveAll(float seconds) {
  auto& all = moving();
  const size_t count = all.size();
  for (size_t i = 0; i < count; ++i) {
    if (all[i]) guarded("motion", [&] { all[i]->move(seconds); });
  }
  std::erase(all, nullptr);
  for (size_t i = 0; i < all.size(); ++i) all[i]->place_ = static_cast<int>(i);
}

}  // namespace engine
