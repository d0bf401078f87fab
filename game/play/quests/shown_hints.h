// Draws the hints of a quest: a hand at each button, a mark on each tile, and hands that show a gesture.
#pragma once

#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/scene/object.h"

namespace game {

struct WantedHints {
  std::vector<engine::Ref<engine::SceneObject>> buttons;
  std::unordered_map<int32_t, std::string> tiles;  // each tile's mark, by the id of its record
  std::set<std::string> gestures;                  // ids of their records
};

class ShownHints {
 public:
  using Object = engine::Ref<engine::SceneObject>;
  // Shows what is wanted now, below `parent`, and ends the rest. Call it each frame until it returns false: hands and
  // marks follow their objects.
  bool Update(const WantedHints& wanted, engine::SceneObject& parent, const Object& handTemplate);

 private:
  void place() const;
  std::vector<std::pair<Object, Object>> hands_;  // each button and its hand
  std::unordered_map<int32_t, Object> marks_;
  std::unordered_map<std::string, Object> gestures_;
};

}  // namespace game
