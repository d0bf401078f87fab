// Presses buildings that block the view flat onto their plots, until the view is clear without that. Near the ground,
// this clears the view ahead; at any height, the view of what the player watches (a car, a person, a sign, matching
// buildings), of planned buildings, and of new construction sites.
#pragma once

#include <functional>
#include <map>

#include "game/view/camera/gameboard_camera_controller.h"
#include "game/view/shown_board.h"

namespace game {

class ClearSight final : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Followers;  // after the camera has moved

  void Attach(const ShownBoard& board, const BoardModels& models, GameboardCameraController& camera);
  struct Watch {
    glm::vec2 place;
    float halfWidth = 0;                    // how far it must be visible on either side
    float height = 0.1f;                    // visible from this height up; by default the middle of a car
    std::vector<TileCoordinates> occupies;  // tiles under it, if the player holds a building
    bool stays = false;  // stays outdoors, so the house on its plot may fold; else it is about to enter that house
    bool trees = false;  // these fold for it, too
    bool houses = true;  // false: only trees fold
  };
  std::function<std::optional<Watch>()> Watched;  // what the player follows, or holds over the board
  void onLateUpdate() override;

 private:
  using Tiles = std::vector<TileCoordinates>;
  Tiles beforeThePlace() const;
  std::optional<TileCoordinates> addBeforeWatched(Tiles& found, const Watch& at) const;
  void addBeforeSites(Tiles& found);
  void addBeforeMergeHints(Tiles& found) const;
  void addBeforeNewest(Tiles& found) const;
  void moveFolds(const Tiles& folded, std::optional<TileCoordinates> own, bool watches);
  bool isBehind(TileCoordinates house, const glm::vec3& from, const glm::vec3& to) const;
  void addBetween(Tiles& found, const glm::vec3& from, const glm::vec3& to, float spares, bool trees = false,
                  bool houses = true) const;
  engine::SceneObject* onTile(TileCoordinates tile) const;  // a building, a street, or free land

  std::optional<ShownBoard> board_;
  std::optional<BoardModels> models_;
  engine::Ref<GameboardCameraController> camera_;
  glm::vec3 stood_{0};  // last position of the camera
  Tiles hides_;
  struct Fold {
    float height = 1;                                         // 1: unfolded
    double since = 0, hides = 0;                              // when it first blocked the view, and when it last did
    std::pair<const engine::SceneObject*, float> shown = {};  // the building that was last set, and its height
  };
  std::map<int32_t, Fold> folds_;
  std::map<int32_t, double> begun_;  // when each construction site appeared
};

}  // namespace game

template <>
struct base::Fields<game::ClearSight> {
  static constexpr std::span<const Entry> list{};
};
