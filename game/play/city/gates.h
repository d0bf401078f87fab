// Gates through which cars and people enter and leave buildings. When one of them comes, a gate opens in the wall like
// a roller door, and closes behind them. What has no wall, such as a park or a folded house, has no gate.
#pragma once

#include <map>
#include <optional>

#include "engine/scene/object.h"
#include "game/city/agents/agent.h"

namespace game {

class BoardTiles;
class GameboardViewCity;

class Gates {
 public:
  // All of them must outlive this.
  Gates(const BoardTiles& board, const GameboardViewCity& buildings, engine::SceneObject& parent);
  // Whether the building on `plot` has a wall towards `road` that is wide enough for a car, or for a person.
  bool FitsBetween(TileCoordinates road, TileCoordinates plot, bool drives);
  // Opens a gate of this height, and returns its distance from the plot's edge, or nothing where there is no wall. Call
  // it in each frame in which an agent needs the gate.
  std::optional<float> Open(const Agent::GatePassage& passage, bool drives, float height);
  void Update();  // call after all agents: moves the gates, and removes the closed ones

 private:
  // The middle of a building's side, and the direction from there inwards.
  struct Side {
    glm::vec2 edge, inside;
  };
  using Key = std::array<int32_t, 4>;  // a side, in halves of a tile
  struct Wall {
    engine::Ref<engine::SceneObject> object;
    glm::vec3 pose{0};                        // any value that changes when the building is turned or folded
    std::optional<float> forPeople, forCars;  // distance from the plot's edge
  };
  struct Gate {
    engine::Ref<engine::SceneObject> model;
    glm::vec2 size{0};
    float openShare = 0;  // 0 to 1
    bool isNeeded = false;
  };
  static Key keyOf(const Side& side);
  const Wall& wallAt(const Side& side);
  void measure(const Side& side, Wall& wall) const;

  const BoardTiles& board_;
  const GameboardViewCity& buildings_;
  engine::SceneObject& parent_;
  std::map<Key, Wall> walls_;
  std::map<Key, Gate> gates_;
};

}  // namespace game
