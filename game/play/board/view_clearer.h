// Presses buildings that block the view flat onto their plots, until the view is clear without that. Near the ground,
// this clears the view ahead; at any height, the view of what the player watches (a car, a person, a sign, matching
// buildings), of planned buildings, and of new construction sites.
#pragma once

#include <functional>
#include <map>

#include "game/shell/bindable.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_controller.h"

namespace game {

class ViewClearer final : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Followers;  // after the camera has moved

  void Initialize(const ShownBoard& shown, const CitySystems& systems, GameboardCameraController& camera);
  struct Watch {
    glm::vec2 place;
    float halfWidth = 0;                    // how far it must be visible on either side
    float height = 0.1f;                    // visible from this height up; by default the middle of a car
    std::vector<TileCoordinates> occupies;  // tiles under it, if the player holds a building
    bool staysOutdoors = false;             // false: about to enter the building on its plot, which must not fold
    bool foldsTrees = false;                // not only buildings
    bool foldsBuildings = true;
  };
  std::function<std::optional<Watch>()> Watched;  // what the player follows, or holds over the board
  void onLateUpdate() override;

 private:
  using Tiles = std::vector<TileCoordinates>;
  Tiles findInFrontOfFocus() const;
  std::optional<TileCoordinates> addInFrontOfWatched(Tiles& found, const Watch& watch) const;
  void addInFrontOfSites(Tiles& found);
  void addInFrontOfMergeHints(Tiles& found) const;
  void addInFrontOfNewest(Tiles& found) const;
  void moveFolds(const Tiles& folded, std::optional<TileCoordinates> watchedOrigin, bool watches);
  bool isBehind(TileCoordinates origin, const glm::vec3& from, const glm::vec3& to) const;
  void addBetween(Tiles& found, const glm::vec3& from, const glm::vec3& to, float sparedTiles, bool foldsTrees = false,
                  bool foldsBuildings = true) const;
  engine::SceneObject* objectOnTile(TileCoordinates tile) const;  // a building, a street, or free land

  std::optional<ShownBoard> shown_;
  const CitySystems* systems_ = nullptr;
  engine::Ref<GameboardCameraController> camera_;
  glm::vec3 lastCameraPosition_{0};
  Tiles inFrontOfFocus_;
  struct Fold {
    float height = 1;                                         // 1: unfolded
    double firstHidAt = 0, lastHidAt = 0;                     // the view
    std::pair<const engine::SceneObject*, float> shown = {};  // the building that was last set, and its height
  };
  std::map<int32_t, Fold> folds_;
  std::map<int32_t, double> siteAppearedAt_;
};

}  // namespace game

AUTHORED(ViewClearer);
