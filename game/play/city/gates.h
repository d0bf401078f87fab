// Gates through which cars and people enter and leave buildings. When one of them comes, a gate opens in the wall like
// a roller door, and closes behind them. Where there is no wall, as in a park, the gate rises from the ground.
#pragma once

#include <map>

#include "game/city/agents/agent.h"
#include "game/view/shown_board.h"

namespace game {

class Gates {
 public:
  // Opens a gate of this width and height, and returns its distance from the plot's edge. Call it in each frame in
  // which an agent needs the gate.
  float Open(const Agent::Passage& way, glm::vec2 size, const GameboardModel& board, const ShownBoard& shown,
             engine::SceneObject& parent);
  void Update();  // call after all agents: moves the gates, and removes the closed ones

 private:
  struct Gate {
    engine::Ref<engine::SceneObject> shown;
    float away = 0;
    glm::vec2 size{0};
    float open = 0;  // 0 to 1
    bool needed = false;
  };
  std::map<std::array<int32_t, 4>, Gate> gates_;  // by edge and direction, in halves of a tile
};

}  // namespace game
