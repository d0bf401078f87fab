/*
 * Answers events of the interface with sounds and decides which sound groups are muted. The
 * constructor subscribes to dialogs, buttons, the back key and the loading cover. Music follows
 * its switch from the start, while effects also wait for `OnGameReady`. `ApplySwitches` works out
 * all mutes afresh from the switches, readiness and the waiting holds, so it can be called after a
 * change to any of them.
 */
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
// Keeps a pointer to the member, not the id itself, so the settings are read each time a sound is
// due. The event's arguments are ignored, which lets it serve events of any signature.
auto soundPlayer(std::string GameAudioSettings::*id) {
  return [id](auto&&...) { RaiseAudio(soundIds().*id); };
}
}  // namespace

GameSounds::GameSounds(SoundSystem& sounds, BackButtonStack& backButton, LoadingScreenSystem& loading)
    : sounds_(sounds) {
  subscriptions_ += DialogSimple::Opening().on(engine::safely([](const DialogSimple& dialog) {
    if (!dialog.hasOwnSound) RaiseAudio(soundIds().dialogAlert);
  }));
  subscriptions_ += DialogTween::Opening().on(engine::safely(soundPlayer(&GameAudioSettings::dialogSlideIn)));
  subscriptions_ += DialogTween::Closing().on(engine::safely(soundPlayer(&GameAudioSettings::dialogSlideOut)));
  subscriptions_ += backButton.Pressed.on(engine::safely(soundPlayer(&GameAudioSettings::buttonBackClick)));
  subscriptions_ += engine::Button::anyClicked().on(engine::safely(soundPlayer(&GameAudioSettings::buttonClick)));
  subscriptions_ += loading.Showing.Changed.on(engine::safely([this, &loading] {
    // While a transition runs, its `keepMusic` decides about the music. Once none runs, an empty
    // hold takes the old one's place and thereby releases it.
    const TransitionArgs* transition = loading.Showing.Value() ? loading.Current() : nullptr;
    loadingMusicHold_ = transition ? PlayWaitingMusic(transition->keepMusic) : base::Hold();
  }));
  sounds_.SetGroupMute(ProtoSoundGroup::music, !MusicOn());  // all other sounds stay muted until the game is ready
}

// A switch that was never set counts as not muted.
bool GameSounds::MusicOn() const { return !PlayerPrefsManager::MuteMusic.Value().value_or(false); }
bool GameSounds::EffectsOn() const { return !PlayerPrefsManager::MuteSFX.Value().value_or(false); }

void GameSounds::OnGameReady() {
  isGameReady_ = true;
  ApplySwitches();
}

void GameSounds::ApplySwitches() {
  sounds_.SetGroupMute(ProtoSoundGroup::music, !MusicOn());
  const bool isHeard = isGameReady_ && EffectsOn();
  for (const auto group : {ProtoSoundGroup::fanfare, ProtoSoundGroup::vo}) sounds_.SetGroupMute(group, !isHeard);
  // A waiting hold keeps this group muted even if the player changes a switch meanwhile.
  sounds_.SetGroupMute(ProtoSoundGroup::fx, !isHeard || waitingMusicHolds_.held());
  // A sound that starts while its group is muted is lost.
  if (isHeard && !sounds_.IsSoundEventPlaying(ambience())) RaiseAudio(ambience());
}

void GameSounds::SetZoom(float zoom) {
  constexpr float kStreetZoom = 0.55f, kZoomSlack = 0.06f, kFadeSeconds = 1.2f;
  // The threshold depends on the current side: from afar the zoom must exceed 0.61 to enter the
  // street, and it must fall to 0.49 to leave it. Small movements around 0.55 thus don't swap the
  // ambience back and forth.
  const bool isInStreet = zoom > kStreetZoom + (isInStreet_ ? -kZoomSlack : kZoomSlack);
  if (isInStreet == isInStreet_) return;
  // `ambience()` depends on `isInStreet_`, so the old sound must be stopped before the flag
  // changes.
  RaiseAudio({.id = ambience(), .stop = true, .fadeSeconds = kFadeSeconds});
  isInStreet_ = isInStreet;
  RaiseAudio({.id = ambience(), .fadeSeconds = kFadeSeconds});
}

base::Hold GameSounds::PlayWaitingMusic(bool keepMusic) {
  base::Hold hold = waitingMusicHolds_.take();
  // If the waiting music already plays, the remembered song must stay: a second hold would
  // otherwise store the waiting music as the interrupted song, and the real one would not return.
  if (keepMusic || sounds_.Song() == soundIds().waitingMusic) return hold;
  interruptedSong_ = sounds_.Song();
  RaiseAudio(soundIds().waitingMusic);
  return hold;
}

void GameSounds::onWaitingChanged(bool isWaiting) {
  if (isWaiting) {
    sounds_.StopAllLoopingSounds(ProtoSoundGroup::fx);
    sounds_.CleanupTriggerSoundEnumerators();
    return sounds_.SetGroupMute(ProtoSoundGroup::fx, true);
  }
  ApplySwitches();
  if (sounds_.Song() == soundIds().waitingMusic)
    RaiseAudio(interruptedSong_);  // unless another song was started meanwhile
}

void GameSounds::SetMusicMuted(bool isMuted, const std::string& dialogName) {
  // Nothing is stored, counted or played if the switch already stands that way.
  if (isMuted == !MusicOn()) return;
  PlayerPrefsManager::MuteMusic.Set(isMuted);
  ApplySwitches();
  TrackCount({.counter = "dialog", .kingdom = dialogName, .phylum = isMuted ? "music_off" : "music_on"});
  RaiseAudio(soundIds().buttonClick);
}

void GameSounds::SetSFXMuted(bool isMuted, const std::string& dialogName) {
  if (isMuted == !EffectsOn()) return;
  PlayerPrefsManager::MuteSFX.Set(isMuted);
  ApplySwitches();
  TrackCount({.counter = "dialog", .kingdom = dialogName, .phylum = isMuted ? "sound_off" : "sound_on"});
  RaiseAudio(soundIds().buttonClick);
}

}  // namespace game
