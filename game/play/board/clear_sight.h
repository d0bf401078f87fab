// Near the ground a house may stand between the eye and what it looks at. It folds down onto its plot, as card does,
// until the eye has moved on.
#pragma once

#include <map>

#include "game/view/camera/gameboard_camera_controller.h"
#include "game/view/shown_board.h"

namespace game {

class ClearSight final : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Followers;  // the camera has moved by then

  void follow(const ShownBoard& board, const BoardModels& models, GameboardCameraController& eye);
  void onLateUpdate() override;

 private:
  std::vector<TileCoordinates> inTheWay() const;

  std::optional<ShownBoard> board_;
  std::optional<BoardModels> models_;
  engine::Ref<GameboardCameraController> eye_;
  glm::vec3 stood_{0};  // the eye
  std::vector<TileCoordinates> hides_;
  std::map<int32_t, float> heights_;  // 1: as high as it was built
};

}  // namespace game

template <>
struct base::Fields<game::ClearSight> {
  static constexpr std::span<const Entry> list{};
};
