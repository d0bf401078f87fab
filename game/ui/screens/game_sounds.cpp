#include "game/ui/screens/game_sounds.h"

#include "engine/scene/safely.h"
#include "engine/ui/widgets/button.h"
#include "game/shell/player_prefs.h"
#include "game/shell/statistics.h"
#include "game/ui/screens/dialog_base.h"
#include "game/view/audio/game_audio_settings.h"

namespace game {

namespace {
const GameAudioSettings& soundIds() { return GameAudioSettings::GetSettings(); }
auto soundPlayer(std::string GameAudioSettings::*id) {
  return [id](auto&&...) { RaiseAudio(soundIds().*id); };
}
}  // namespace

GameSounds::GameSounds(SoundSystem& sounds, BackButtonStack& backButton, LoadingScreenSystem& loading)
    : sounds_(sounds) {
  following_ += DialogSimple::Opening().on(engine::safely([](const DialogSimple& dialog) {
    if (!dialog.hasOwnSound) RaiseAudio(soundIds().dialogAlert);
  }));
  following_ += DialogTween::Opening().on(engine::safely(soundPlayer(&GameAudioSettings::dialogSlideIn)));
  following_ += DialogTween::Closing().on(engine::safely(soundPlayer(&GameAudioSettings::dialogSlideOut)));
  following_ += backButton.Pressed.on(engine::safely(soundPlayer(&GameAudioSettings::buttonBackClick)));
  following_ += engine::Button::anyClicked().on(engine::safely(soundPlayer(&GameAudioSettings::buttonClick)));
  following_ += loading.Showing.Changed.on(engine::safely([this, &loading] {
    const TransitionArgs* transition = loading.Showing.Value() ? loading.Current() : nullptr;
    loadingMusicHold_ = transition ? PlayWaitingMusic(transition->keepMusic) : base::Hold();
  }));
  sounds_.SetGroupMute(ProtoSoundGroup::music, !MusicOn());  // all other sounds stay muted until the game is ready
}

bool GameSounds::MusicOn() const { return !PlayerPrefsManager::MuteMusic.Value().value_or(false); }
bool GameSounds::EffectsOn() const { return !PlayerPrefsManager::MuteSFX.Value().value_or(false); }

void GameSounds::Begin() {
  isGameReady_ = true;
  Apply();
}

void GameSounds::Apply() {
  sounds_.SetGroupMute(ProtoSoundGroup::music, !MusicOn());
  const bool heard = isGameReady_ && EffectsOn();
  for (const auto group : {ProtoSoundGroup::fanfare, ProtoSoundGroup::vo}) sounds_.SetGroupMute(group, !heard);
  sounds_.SetGroupMute(ProtoSoundGroup::fx, !heard || waitingMusicHolds_.held());
  // A sound that starts while its group is muted is lost.
  if (heard && !sounds_.IsSoundEventPlaying(ambience())) RaiseAudio(ambience());
}

void GameSounds::SetZoom(float zoom) {
  constexpr float kStreetZoom = 0.55f, kZoomSlack = 0.06f, kFadeSeconds = 1.2f;
  const bool inStreet = zoom > kStreetZoom + (inStreet_ ? -kZoomSlack : kZoomSlack);
  if (inStreet == inStreet_) return;
  RaiseAudio({.id = ambience(), .stop = true, .fadeTime = kFadeSeconds});
  inStreet_ = inStreet;
  RaiseAudio({.id = ambience(), .fadeTime = kFadeSeconds});
}

base::Hold GameSounds::PlayWaitingMusic(bool keepMusic) {
  base::Hold hold = waitingMusicHolds_.take();
  if (keepMusic || sounds_.Song() == soundIds().waitingMusic) return hold;
  interruptedSong_ = sounds_.Song();
  RaiseAudio(soundIds().waitingMusic);
  return hold;
}

void GameSounds::onWaitingChanged(bool waiting) {
  if (waiting) {
    sounds_.StopAllLoopingSounds(ProtoSoundGroup::fx);
    sounds_.CleanupTriggerSoundEnumerators();
    return sounds_.SetGroupMute(ProtoSoundGroup::fx, true);
  }
  Apply();
  if (sounds_.Song() == soundIds().waitingMusic)
    RaiseAudio(interruptedSong_);  // unless another song was started meanwhile
}

void GameSounds::SetMusicMuted(bool mute, const std::string& dialogName) {
  if (mute == !MusicOn()) return;
  PlayerPrefsManager::MuteMusic.Set(mute);
  Apply();
  TrackCount({.counter = "dialog", .kingdom = dialogName, .phylum = mute ? "music_off" : "music_on"});
  RaiseAudio(soundIds().buttonClick);
}

void GameSounds::SetSFXMuted(bool mute, const std::string& dialogName) {
  if (mute == !EffectsOn()) return;
  PlayerPrefsManager::MuteSFX.Set(mute);
  Apply();
  TrackCount({.counter = "dialog", .kingdom = dialogName, .phylum = mute ? "sound_off" : "sound_on"});
  RaiseAudio(soundIds().buttonClick);
}

}  // namespace game
