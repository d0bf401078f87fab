// A screen in which the player changes his city. The counters step aside while he plans; what he has decided is carried
// out while the screen already leaves, and only then is the city his own again.
#pragma once

#include "engine/ui/pointer/roles.h"
#include "game/city/planning/build_mode_model.h"
#include "game/ui/screens/modal_controller.h"

namespace game {

struct ModelRoot;

// Near the edge of the screen the board comes towards the finger that carries or draws.
void BringBoardAlong(const ModelRoot& root, engine::PointerEvent& finger);

class PlanningController : public PanelController {
 public:
  void Exit() final;

 protected:
  // `alsoAside`: pieces of the interface that leave together with the buttons.
  PlanningController(ModelRoot& root, std::string id, std::vector<std::string> alsoAside = {});

  void Initialize(engine::SceneObject& object) override;
  void WhenDialogIsHidden(const std::function<void()>& hidden) override;
  virtual void Leave() = 0;  // everything is as before
  // Another city lies there, perhaps as the player left it on another device: nothing of this one's plans fits it.
  virtual void Forget();

  // `begin` gets what to call in the end; false: there is nothing to carry out.
  bool CarryOut(const std::function<bool(BuildModeModel::Done)>& begin);

  ModelRoot& root_;
  base::Hold tip_;  // the line about what is in the player's hand

 private:
  void makeRoom();

  const std::vector<std::string> alsoAside_;
  int waiting_ = 1;  // the screen, and what is being carried out
  base::Subscription replaced_, tool_;
};

}  // namespace game
