// A house may stand between the eye and what it looks at: near the ground the place ahead, and from everywhere the car,
// the person, the sign or the twins that the player watches, what he plans, and where builders have just come. It folds
// down onto its plot, as card does, until they have moved on.
#pragma once

#include <functional>
#include <map>

#include "game/view/camera/gameboard_camera_controller.h"
#include "game/view/shown_board.h"

namespace game {

class ClearSight final : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Followers;  // the camera has moved by then

  void attach(const ShownBoard& board, const BoardModels& models, GameboardCameraController& eye);
  struct Watch {
    glm::vec2 place;
    float aside = 0;                     // so much of it is seen on either side
    float height = 0.1f;                 // and from here on; the middle of a car
    std::vector<TileCoordinates> gives;  // the ground that it would take
    bool stays = false;  // outside; else the house on whose plot it is stands, too, since it goes in there
  };
  std::function<std::optional<Watch>()> Watched;  // what the player looks after, or holds over a place
  void onLateUpdate() override;

 private:
  using Tiles = std::vector<TileCoordinates>;
  Tiles beforeThePlace() const;
  void addBeforeSites(Tiles& found);
  bool isBehind(TileCoordinates house, const glm::vec3& from, const glm::vec3& to) const;
  void addBetween(Tiles& found, const glm::vec3& from, const glm::vec3& to, float spares) const;

  std::optional<ShownBoard> board_;
  std::optional<BoardModels> models_;
  engine::Ref<GameboardCameraController> eye_;
  glm::vec3 stood_{0};  // the eye
  Tiles hides_;
  struct Fold {
    float height = 1;             // as it was built
    double since = 0, hides = 0;  // when it began to stand in the way, and when it did at last
  };
  std::map<int32_t, Fold> folds_;
  std::map<int32_t, double> begun_;  // when the builders came there
};

}  // namespace game

template <>
struct base::Fields<game::ClearSight> {
  static constexpr std::span<const Entry> list{};
};
