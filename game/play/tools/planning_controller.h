// Base of the screens in which the player changes the city. The counters make room while planning. The plan is carried
// out while the screen closes; the normal view returns when both are done.
#pragma once

#include "engine/ui/pointer/pointer_handlers.h"
#include "game/city/planning/build_mode_model.h"
#include "game/ui/screens/modal_controller.h"

namespace game {

struct CityRoot;

// Scrolls the board when the finger that carries or draws is near the edge of the screen.
void ScrollAtEdge(const CityRoot& root, engine::PointerEvent& finger);

class PlanningController : public PanelController {
 public:
  void Exit() final;

 protected:
  // `alsoHidden`: pieces of the interface that leave together with the buttons.
  PlanningController(CityRoot& root, std::string id, std::vector<std::string> alsoHidden = {});

  void Initialize(engine::SceneObject& object) override;
  void WhenDialogIsHidden(const std::function<void()>& hidden) override;
  virtual void Leave() = 0;  // restores everything
  // Drops the plan, which no longer fits: another city was loaded, or this one has changed on another device.
  virtual void Forget();

  // `begin` gets the callback for the end; returns false if there is nothing to carry out.
  bool CarryOut(const std::function<bool(BuildModeModel::Done)>& begin);

  CityRoot& root_;
  base::Hold tipHold_;  // the line about what is in the player's hand

 private:
  void makeRoom();

  const std::vector<std::string> alsoHidden_;
  int unfinishedSteps_ = 1;  // for the screen, and for each plan being carried out
  base::Subscription saveSubscription_, toolSubscription_;
};

}  // namespace game
