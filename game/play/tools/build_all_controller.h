// The toolbox: taps and strokes on the board plan roads and buildings until the player pays or leaves. BuildTool has
// the rules; this connects them to touches.
#pragma once

#include "game/city/tools/build_tool.h"
#include "game/play/tools/planning_controller.h"

namespace game {

class BuildModeViewModel;
class RoadArrows;
class ZoningToolViewModel;

class BuildAllController final : public PlanningController {
 public:
  using Target = BuildModeModel::Target;
  explicit BuildAllController(CityRoot& root);

  // Null returns to the choice of tools. Asks first if something is planned.
  void TrySwitchTools(std::optional<Target> target);
  void Undo();
  void Apply(bool preserveConstructionTime = false);  // asks first if a cleared park has gained something
  void TryClose();

  bool OnBackButton() override;

 private:
  void Initialize(engine::SceneObject& object) override;
  void WhenDialogLeaves() override { hideArrows(); }
  void Leave() override;
  void followTouches();
  void makeRoomBubble();
  void carryOutPlan(bool preserveConstructionTime);
  void selectTool(std::optional<Target> target);
  void discardPlanAnd(const std::function<void()>& leave);  // asks first if something is planned
  void askToDiscard(std::function<void()> leave);
  void explainRefusal(Refusal refusal, TileCoordinates tile);
  void clickTile(TileCoordinates tile);
  void pointToLesson(std::optional<TileCoordinates> touched = {});
  void beginDrag(TileCoordinates tile);
  void dragToTile(TileCoordinates tile);
  void endDrag();
  void showArrows(TileCoordinates tile);
  void hideArrows();
  void track(const char* action, const base::OptText& detail = {}, int64_t value = 1,
             const char* counter = "hud_click") const;
  std::string toolStatName() const;

  BuildTool tool_;
  engine::Ref<BuildModeViewModel> view_;
  engine::Ref<RoadArrows> arrows_;
  engine::Ref<ZoningToolViewModel> zoningTool_;
  base::Hold cameraLock_;
  int32_t strokeTiles_ = 0;       // tiles laid by strokes
  bool hasAskedToClose_ = false;  // the player tried to close the window with a plan on the board
  bool hasWarnedOfGap_ = false;   // told about a street that nobody can reach; the next attempt builds it
  base::Subscriptions subscriptions_;
};

}  // namespace game
