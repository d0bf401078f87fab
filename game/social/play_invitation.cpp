// An entry in the daily tasks: a neighbour has a game, and this leads to it.
#include "game/neighbours/players/player_name_cache.h"
#include "game/shell/model_root.h"
#include "game/social/social_panel.h"
#include "game/social/social_screens.h"

namespace game {

class PlayInvitationViewModel final : public ViewModelBase {
 public:
  bool IsOpen() const {
    const SocialButtonViewModel* button = SocialButtonViewModel::Instance();
    const ModelRoot* root = ModelRoot::Current();
    return root && button && button->HasMinigameToPlay.Value() && !NeighboursWithGame(*root).empty();
  }
  void Accept() { ShowSocialPanel(SocialPage::GAMES); }
  void onStarted() override {
    Initialize();
    if (const SocialButtonViewModel* button = SocialButtonViewModel::Instance())
      listen(button->HasMinigameToPlay.Changed, [this] { NotifyPropertyChanged("IsOpen"); });
    NotifyPropertyChanged("IsOpen");
  }
};

}  // namespace game

BINDABLE(PlayInvitationViewModel, ViewModelBase, IsOpen, Accept);

namespace game {

void RegisterPlayInvitation() { engine::registerComponent<PlayInvitationViewModel>(); }

}  // namespace game
