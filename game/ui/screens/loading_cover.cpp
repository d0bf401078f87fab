// Hides changes that the player should not see: paper over the whole screen, as opaque as `LoadingScreenSystem` says.
#include "game/shell/model_root.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/screens/loading_transitions.h"

namespace game {

class LoadingCoverViewModel final : public ViewModelBase {
 public:
  float GetRatio() const { return cover() ? cover()->Ratio.Value() : 0; }
  void onStarted() override {
    Initialize();
    if (cover()) listen(cover()->Ratio.Changed, [this] { NotifyPropertyChanged("GetRatio"); });
    NotifyAllPropertiesChanged();
  }

 private:
  static LoadingScreenSystem* cover() {
    const ModelRoot* root = ModelRoot::Current();
    return root && root->SceneTransitionHelper ? root->SceneTransitionHelper->Cover() : nullptr;
  }
};

}  // namespace game

BINDABLE(LoadingCoverViewModel, ViewModelBase, GetRatio);

namespace game {

void RegisterLoadingCover() { engine::registerComponent<LoadingCoverViewModel>(); }

}  // namespace game
