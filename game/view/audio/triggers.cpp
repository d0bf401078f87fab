/*
 * Turns the showing, hiding and destruction of scene objects, as well as animation events and
 * taps, into audio requests. The components hold no voices: they go through RaiseAudio or
 * RaiseAdvancedAudio, except that PlaySoundSequence also calls the sound system directly and
 * TapReactionSound raises an event of its own. When shown, the loop, stop and snapshot triggers
 * wait briefly, then act only if their object is still active.
 */
#include "game/view/audio/triggers.h"

#include "base/data/per_run.h"
#include "base/data/random.h"
#include "engine/scene/messages.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/view/audio/sound_system.h"

namespace game {

namespace {
constexpr double kSettlingSeconds = 0.1;  // objects hidden within this time make no sound

void stop(const std::string& id, float delay, float fade) {
  RaiseAudio({.id = id, .stop = true, .delaySeconds = delay, .fadeSeconds = fade});
}
}  // namespace

void PlaySFX::onShown() {
  RaiseAudio({.id = soundID, .stop = stopAudio, .delaySeconds = delay, .fadeSeconds = fadeInTime});
}

void PlaySFX::onHidden() {
  // Any fadeOutTime other than 0 gives the same fade of 0.25 seconds; its size does not matter.
  stop(soundID, delay, fadeOutTime == 0 ? 0 : 0.25f);
  // Showing a hidden parent again therefore does not replay the sound; the object itself must be
  // activated.
  object().setActive(false);
}

void PlaySoundSequence::onEnabled() {
  // The flag starts as true, so the first enabling is silent; onStarted and onDisabled clear it,
  // and the next enabling plays.
  if (std::exchange(hasPlayed_, true)) return;
  for (const std::string& sound : Sounds) RaiseAudio(sound);
}

void PlaySoundSequence::onDisabled() {
  hasPlayed_ = false;
  const ModelRoot* root = ModelRoot::Current();
  // Only loops in the fx group are stopped here, and nothing happens without a model root or sound
  // system.
  if (root && root->SoundSystem) root->SoundSystem->StopLoopingSounds(ProtoSoundGroup::fx, Sounds);
}

// ---- loops ---------------------------------------------------------------------------------------------------------

void TriggerSound::onShown() {
  // The method is found by its name, so renaming StartSounds must also change this string.
  if (playOnAwake) engine::callByNameLater(object(), "StartSounds", kSettlingSeconds);
}

LoopingSoundSettings TriggerSound::getLoopingSoundSettings() const {
  // Works on a copy, so the authored settings keep their own sourceObject; start and stop requests
  // both name this object as the source.
  LoopingSoundSettings settings = sound;
  settings.sourceObject = object();
  return settings;
}

void TriggerSound::StartSounds() {
  if (playOnAwake && !object().active()) return;
  RaiseAdvancedAudio(
      {.eventType = AdvancedAudioEventType::StartTriggerSoundLoop, .loopingSoundSettings = getLoopingSoundSettings()});
}

void TriggerSound::TriggerStartSounds() {
  // This changes the component's own settings, so later calls of StartSounds also see 1; a count
  // of 0 or 3 stays as it is.
  if (sound.loopCount < 0) sound.loopCount = 1;  // the object is being removed, so do not loop for ever
  StartSounds();
}

void TriggerSound::TriggerStopLoopingSounds() {
  RaiseAdvancedAudio(
      {.eventType = AdvancedAudioEventType::StopTriggerSoundLoop, .loopingSoundSettings = getLoopingSoundSettings()});
}

void TriggerSound::onHidden() {
  // Playing takes precedence, because stopLoopOnDisable is true by default and playOnDisable would
  // otherwise have to be combined with clearing it.
  if (playOnDisable) {
    TriggerStartSounds();
  } else if (stopLoopOnDisable) {
    TriggerStopLoopingSounds();
  }
}

void TriggerSound::onDestroyed() {
  if (sound.playOnDestroy) {
    TriggerStartSounds();
  } else if (sound.stopLoopOnDestroy) {
    TriggerStopLoopingSounds();
  }
}

// ---- stopping sounds and changing snapshots ------------------------------------------------------------------------

void TriggerSoundStop::onShown() {
  // A _stopOnAwakeDelay of 0.5 stops the sound after 0.6 seconds.
  if (_stopOnAwake) engine::callByNameLater(object(), "StopSounds", _stopOnAwakeDelay + kSettlingSeconds);
}
void TriggerSoundStop::onHidden() {
  if (_stopOnDisable) StopSounds();
}
void TriggerSoundStop::onDestroyed() {
  if (_stopOnDestroy) StopSounds();
}
void TriggerSoundStop::StopSounds() {
  if (_stopOnAwake && !object().active()) return;
  // Empty entries are skipped: of "", "a" and "b", only "a" is stopped, and a list without any id
  // sends no request.
  const auto first = std::find_if(_soundIds.begin(), _soundIds.end(), [](const auto& id) { return !id.empty(); });
  if (first != _soundIds.end()) stop(*first, 0, _fadeOutTime);
}

void TriggerChangeSnapshot::onShown() {
  if (_playOnAwake) engine::callByNameLater(object(), "StartChangeSnapshot", _onAwakeDelay + kSettlingSeconds);
}
void TriggerChangeSnapshot::onHidden() {
  if (_playOnDisable) StartChangeSnapshot();
}
void TriggerChangeSnapshot::onDestroyed() {
  if (_playOnDestroy) StartChangeSnapshot();
}
void TriggerChangeSnapshot::StartChangeSnapshot() {
  if ((_playOnAwake && !object().active()) || _SnapshotName.empty()) return;
  RaiseAdvancedAudio({.eventType = AdvancedAudioEventType::ChangeMixerSnapshot,
                      .fadeTime = _transitionTimeSeconds,
                      .snapshotName = _SnapshotName});
}

// ---- clips and taps ------------------------------------------------------------------------------------------------

void AnimationSoundHandler::playSound(std::string id) {
  RaiseAudio(id);
  // Each id is kept once however often it plays, so disabling sends one stop request for it.
  if (m_stopOnDisable && std::find(playingIds_.begin(), playingIds_.end(), id) == playingIds_.end())
    playingIds_.push_back(id);
}

void AnimationSoundHandler::stopSound(std::string id) {
  stop(id, 0, m_fadeTime);
  std::erase(playingIds_, id);
}

void AnimationSoundHandler::onDisabled() {
  // The list is emptied before the requests go out, so the next disabling covers only ids played
  // since.
  for (const std::string& id : std::exchange(playingIds_, {})) stop(id, m_delay, m_fadeTime);
}

base::Event<const std::string&>& TapReactionSound::OnPlaySound() {
  static base::PerRun<base::Event<const std::string&>> played;
  return *played;
}

bool TapReactionSound::PlaySound() {
  if (soundIDs.empty()) return true;
  if (!playSequential) nextIndex_ = static_cast<size_t>(base::random().between(0, static_cast<int>(soundIDs.size())));
  // A copy, so the id stays valid even if a listener changes soundIDs.
  const std::string id = soundIDs[nextIndex_];
  // Three ids play as 0, 1, 2, 0; in random mode the next tap overwrites this index.
  nextIndex_ = (nextIndex_ + 1) % soundIDs.size();
  RaisePlaySound(id);
  return true;
}

void TapReactionSound::RaisePlaySound(const std::string& id) { OnPlaySound().raise(id); }

}  // namespace game
