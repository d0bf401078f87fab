#include "game/play/quests/outro_camera.h"

#include <glm/geometric.hpp>

#include "game/city/board/gameboard_model.h"
#include "game/data/records/quest.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

// What was built just now, or else the building that the quest asked for, as some take a night.
static std::optional<glm::vec3> placeToShow(const GameboardModel& board, const ProtoQuest& quest, bool hasJustBuilt,
                                            const GameboardViewCity& buildings) {
  if (hasJustBuilt && buildings.GetNewest()) return buildings.GetNewest()->place;
  const TileSet* tiles = board.GetTilesById(quest.goalTileId);
  if (quest.goalType != QuestGoalType::BUILD || !tiles || tiles->size() != 1) return std::nullopt;
  const engine::SceneObject* object = buildings.GetBuilding(TileCoordinates(*tiles->begin()));
  return object ? std::optional(object->transform().position()) : std::nullopt;
}

void OutroCamera::ShowBuilding(const ProtoQuest& quest, bool hasJustBuilt, const ShownBoard* view) {
  constexpr float kCameraMoveSeconds = 0.6f;
  const auto place = view ? placeToShow(board_, quest, hasJustBuilt, view->buildings) : std::nullopt;
  if (place && !board_.IsVisiting() && !camera_.IsCameraLockedForFTUE() && !camera_.IsPresenting()) {
    if (!previousFocus_) previousFocus_ = camera_.FocusTarget();
    if (!hasJustBuilt) view->buildings.RevealPlace(*place, 0);  // towers make way for it
    camera_.LookAtMe({place->x, place->z}, kCameraMoveSeconds);
  }
  shownFocus_ = camera_.FocusTarget();
}

// If the player has moved the camera since, or has taken a tool, it stays there.
void OutroCamera::Return() {
  constexpr float kStaysTiles = 0.1f, kBackSeconds = 0.9f;
  const bool isStillThere =
      !ToDoList::Busy() && !camera_.followTransform && glm::distance(camera_.FocusTarget(), shownFocus_) < kStaysTiles;
  if (previousFocus_ && isStillThere) camera_.LookAtMe(*previousFocus_, kBackSeconds);
  previousFocus_.reset();
}

}  // namespace game
