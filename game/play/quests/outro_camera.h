// The camera at the end of a quest: it shows what the player has built for the quest, and returns after the thanks.
#pragma once

#include <glm/vec2.hpp>
#include <optional>

namespace game {

class GameboardCameraSystem;
class GameboardModel;
struct ProtoQuest;
struct ShownBoard;

class OutroCamera {
 public:
  OutroCamera(GameboardCameraSystem& camera, const GameboardModel& board) : camera_(camera), board_(board) {}

  // `hasJustBuilt`: shows the newest building of the city. `view` is null while no city is shown.
  void ShowBuilding(const ProtoQuest& quest, bool hasJustBuilt, const ShownBoard* view);
  bool IsShowingBuilding() const { return previousFocus_.has_value(); }
  void Return();
  void Forget() { previousFocus_.reset(); }  // the camera stays where it is

 private:
  GameboardCameraSystem& camera_;
  const GameboardModel& board_;
  std::optional<glm::vec2> previousFocus_;  // where the player was looking; empty if the camera did not move
  glm::vec2 shownFocus_{0};
};

}  // namespace game
