// The player's own city on the screen: shows the board of the running session and passes on touches. It is in the scene
// "City", beside the camera and the screen with the tools.
#pragma once

#include "engine/scene/component.h"
#include "game/shell/bindable.h"
#include "game/view/board/shown_board.h"

namespace game {

class CityLife;
class GameboardCameraController;
struct ModelRoot;

class PlayerCity final : public engine::Component {
 public:
  void Initialize(ModelRoot& root);
  void onDestroyed() override;

 private:
  void attachHand(GameboardCameraController& camera, CityLife& life);
  void connectCamera(GameboardCameraController& camera);
  void connectQuests(CityLife& life);

  ModelRoot* root_ = nullptr;
  std::optional<ShownBoard> shown_;
  std::vector<base::Subscriptions> subscriptions_;
};

}  // namespace game

AUTHORED(PlayerCity);
