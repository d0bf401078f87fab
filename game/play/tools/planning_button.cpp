// A button that is disabled while nothing is planned.
#include "game/city/planning/build_mode_model.h"
#include "game/play/tools/build_mode_view_model.h"
#include "game/shell/model_root.h"
#include "game/ui/widgets/basic_button.h"

namespace game {

class ButtonDisablerNoPlanning final : public ButtonDisabler {
 public:
  void onStarted() override {
    const ModelRoot* root = ModelRoot::Current();
    if (!root || !root->BuildModeModel) return;
    BuildModeModel& planning = *root->BuildModeModel;
    const auto refresh = [this, &planning] {
      const auto* sheet = object().above<BuildModeViewModel>();
      if (sheet && sheet->IsPaid() && target) {
        target->touchTarget = false;  // keeps its look until the sheet has left
      } else {
        SetEnabled(planning.AnyPlanningChanges());
      }
    };
    listen(planning.TilesChanged, refresh);  // demolition counts as a plan
    listen(planning.AnyPlanning.Changed, refresh);
    refresh();
  }
};

}  // namespace game

BINDABLE(ButtonDisablerNoPlanning, ButtonDisabler);

namespace game {
void RegisterPlanningButton() { engine::registerComponent<ButtonDisablerNoPlanning>(); }
}  // namespace game
