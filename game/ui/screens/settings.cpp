// Music, sounds, the legal pages, and the player's id and the version.
#include "game/ui/screens/settings.h"

#include "engine/device/facts.h"
#include "game/data/definitions/proto_database.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/web_pages.h"
#include "game/ui/screens/game_sounds.h"
#include "game/ui/screens/screen.h"

namespace game {

// Keeps no state of its own: the getters read sounds, player and device facts at each call, and
// the toggles write straight to the sounds.
class SettingsDialogViewModel final : public ScreenModel {
 public:
  void Initialize(ViewModelBase* parent = nullptr, std::span<const base::Any> models = {}) override {
    ScreenModel::Initialize(parent, models);
    const ModelRoot* root = ModelRoot::Current();
    // The id may change while the dialog is open, and this makes its binding read it again.
    if (root && root->LocalPlayerInfo)
      listen(root->LocalPlayerInfo->Pid.Changed, [this] { NotifyPropertyChanged("InfoPlayerId"); });
  }
  bool AudioMusic() const { return sounds() && sounds()->MusicOn(); }
  bool AudioSoundEffects() const { return sounds() && sounds()->EffectsOn(); }
  std::string InfoPlayerId() const {
    const ModelRoot* root = ModelRoot::Current();
    // A missing root, a missing player info and an id that isn't set yet all become the default
    // `Pid`, which is shown as a dash.
    const sdk::Pid player = root && root->LocalPlayerInfo ? root->LocalPlayerInfo->Pid.Value() : sdk::Pid();
    return player == sdk::Pid() ? "–" : player.ToString();  // after a start without a connection
  }
  std::string InfoGameVersion() const { return engine::deviceFacts().appVersion; }

  // The switch says whether music is on, the sounds want to know whether it is muted, hence the
  // negation: true becomes `SetMusicMuted(false, ...)`.
  void ToggleAudioMusic(bool isOn) {
    if (sounds()) sounds()->SetMusicMuted(!isOn, "SettingsDialog");
  }
  void ToggleAudioSoundEffects(bool isOn) {
    if (sounds()) sounds()->SetSFXMuted(!isOn, "SettingsDialog");
  }
  void ShowLegalTermsOfService() { open("/terms-of-service/"); }
  void ShowLegalPrivacyPolicy() { open("/privacy-policy/"); }

 private:
  // Null without a root or without sounds, so callers have to check it.
  static GameSounds* sounds() { return ModelRoot::Current() ? ModelRoot::Current()->GameSounds : nullptr; }
  static void open(const char* page) {
    // `page` begins with a slash because it is appended to the host as it stands.
    WebPages::Open(ModelRoot::Instance().ProtoDB->SettingAsText("legal_host").value_or("") + page);
  }
};

}  // namespace game

BINDABLE(SettingsDialogViewModel, ScreenModel, AudioMusic, AudioSoundEffects, InfoPlayerId, InfoGameVersion,
         ToggleAudioMusic, ToggleAudioSoundEffects, ShowLegalTermsOfService, ShowLegalPrivacyPolicy);

namespace game {

void ShowSettings() { ShowScreen<SettingsDialogViewModel>({"SettingsDialog"}); }
// The class is visible only in this file, so its registration has to be here too.
void RegisterSettings() { engine::registerComponent<SettingsDialogViewModel>(); }

}  // namespace game
