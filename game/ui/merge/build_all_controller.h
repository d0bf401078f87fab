// The tool box is open: taps and strokes on the board plan roads and buildings until the player pays for them or leaves.
// The rules are those of BuildTool; this puts them under the finger.
#pragma once

#include "game/city/tools/build_tool.h"
#include "game/ui/screens/modal_controller.h"

namespace game {

class BuildModeViewModel;
class RoadArrows;
class ZoningToolViewModel;
struct ModelRoot;

class BuildAllController final : public ModalController {
 public:
  using Target = BuildModeModel::Target;
  explicit BuildAllController(ModelRoot& root);

  // None: back to the choice of tools. Asks first when something is planned.
  void TrySwitchTools(std::optional<Target> target);
  void Undo();
  void Apply();
  void TryClose();
  void OpenStorage();  // instead
  const BuildTool& Tool() const { return tool_; }

  bool OnBackButton() override;
  void Exit() override;

 protected:
  engine::SceneObject* Root() const override;
  void Initialize(engine::SceneObject& object) override;
  void WhenDialogIsHidden(const std::function<void()>& hidden) override;

 private:
  void take(std::optional<Target> target);
  void confirm(std::function<void()> leave);
  void click(TileCoordinates tile);
  void beginDrag(TileCoordinates tile);
  void drag(TileCoordinates tile);
  void endDrag();
  void showArrows(TileCoordinates tile);
  void count(const char* what, const base::OptText& genus = {}, int64_t value = 1) const;
  std::string kingdom() const;

  ModelRoot& root_;
  BuildTool tool_;
  engine::Ref<BuildModeViewModel> view_;
  engine::Ref<RoadArrows> arrows_;
  engine::Ref<ZoningToolViewModel> zoningTool_;
  base::Hold cameraLock_;
  base::Subscriptions following_;
  int waiting_ = 1;  // the sheet, and a plan that is being carried out
};

}  // namespace game
