// A button that rests while nothing is planned.
#include "game/city/planning/build_mode_model.h"
#include "game/shell/model_root.h"
#include "game/ui/widgets/basic_button.h"

namespace game {

class ButtonDisablerNoPlanning final : public ButtonDisabler {
 public:
  void onStarted() override {
    const ModelRoot* root = ModelRoot::Current();
    // Without a model there is nothing to follow, and the button keeps the state it has.
    if (!root || !root->BuildModeModel) return;
    const auto& planning = root->BuildModeModel->AnyPlanning;
    planned_ = planning.Changed.on([this, &planning] { SetEnabled(planning.Value()); });
    // The subscription reports only later changes, so the present value is applied here.
    SetEnabled(planning.Value());
  }
  // The callback holds a bare pointer to this component and must end with it.
  void onDestroyed() override { planned_.end(); }

 private:
  base::Subscription planned_;
};

}  // namespace game

BINDABLE(ButtonDisablerNoPlanning, ButtonDisabler);

namespace game {
void registerPlanningButton() { engine::registerComponent<ButtonDisablerNoPlanning>(); }
}  // namespace game
