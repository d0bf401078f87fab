// Sounds that templates trigger without code: when an object appears or disappears, or from a clip.
#pragma once

#include "game/shell/bindable.h"
#include "game/view/audio/looping_sounds.h"

namespace game {

// Reports when its object is shown and hidden. Screens are also disabled once during their creation, which does not
// count.
class SoundTrigger : public engine::Component {
 public:
  void onEnabled() final {
    if (started()) onShown();
  }
  void onStarted() final { onShown(); }
  void onDisabled() final {
    if (started()) onHidden();
  }

 protected:
  virtual void onShown() = 0;
  virtual void onHidden() = 0;
};

// Plays a sound while its object is shown. Hiding a parent also deactivates the object itself.
class PlaySFX final : public SoundTrigger {
 public:
  std::string soundID;
  bool stopAudio = false;  // stop the sound instead
  float delay = 0, fadeInTime = 0, fadeOutTime = 0;

 protected:
  void onShown() override;
  void onHidden() override;
};

// Plays all sounds at once each time the object is shown again, but not the first time.
class PlaySoundSequence final : public engine::Component {
 public:
  std::vector<std::string> Sounds;
  void onEnabled() override;
  void onStarted() override { hasPlayed_ = false; }
  void onDisabled() override;

 private:
  bool hasPlayed_ = true;
};

// A sound that repeats for as long as its object exists.
class TriggerSound final : public SoundTrigger {
 public:
  TriggerSound() { sound.stopLoopOnDestroy = false; }  // it would cut off the final sound
  LoopingSoundSettings sound;
  bool playOnAwake = true, playOnDisable = false, stopLoopOnDisable = true;

  void StartSounds();
  void TriggerStartSounds();
  void TriggerStopLoopingSounds();
  void onDestroyed() override;

 protected:
  void onShown() override;
  void onHidden() override;

 private:
  LoopingSoundSettings getLoopingSoundSettings() const;
};

class TriggerSoundStop final : public SoundTrigger {
 public:
  std::vector<std::string> _soundIds;  // only the first id is used
  bool _stopOnAwake = true, _stopOnDestroy = false, _stopOnDisable = false;
  float _stopOnAwakeDelay = 0, _fadeOutTime = 1;
  void StopSounds();
  void onDestroyed() override;

 protected:
  void onShown() override;
  void onHidden() override;
};

class TriggerChangeSnapshot final : public SoundTrigger {
 public:
  std::string _SnapshotName;
  bool _playOnAwake = true, _playOnDisable = false, _playOnDestroy = false;
  float _onAwakeDelay = 0, _transitionTimeSeconds = 0;
  void StartChangeSnapshot();
  void onDestroyed() override;

 protected:
  void onShown() override;
  void onHidden() override;
};

// Plays sounds named by animation events.
class AnimationSoundHandler final : public engine::Component {
 public:
  bool m_stopOnDisable = false;
  float m_delay = 0, m_fadeTime = 0;
  void playSound(std::string id);
  void stopSound(std::string id);
  void onDisabled() override;

 private:
  std::vector<std::string> playingIds_;
};

// Chooses a different sound for each tap, in order or at random. Listeners of `OnPlaySound` play it.
class TapReactionSound final : public engine::Component {
 public:
  std::vector<std::string> soundIDs;
  bool playSequential = true;
  bool PlaySound();                                       // true: the tap is answered
  static base::Event<const std::string&>& OnPlaySound();  // raised for all instances, with the sound id
  static void RaisePlaySound(const std::string& id);

 private:
  size_t nextIndex_ = 0;
};

}  // namespace game

AUTHORED(LoopingSoundSettings, soundIds, playAfterDelay, playOnDestroy, randomizeStartDelay, minStartDelay,
         maxStartDelay, fadeIn, fadeInTime, fadeOut, fadeOutTime, isLooping, loopCount, loopingDelay,
         randomizeLoopDelay, minLoopDelay, maxLoopDelay, stopLoopOnDestroy);
AUTHORED(PlaySFX, soundID, stopAudio, delay, fadeInTime, fadeOutTime);
AUTHORED(PlaySoundSequence, Sounds);
AUTHORED(TriggerSound, sound, playOnAwake, playOnDisable, stopLoopOnDisable, StartSounds, TriggerStartSounds,
         TriggerStopLoopingSounds);
AUTHORED(TriggerSoundStop, _soundIds, _stopOnAwake, _stopOnDestroy, _stopOnDisable, _stopOnAwakeDelay, _fadeOutTime,
         StopSounds);
AUTHORED(TriggerChangeSnapshot, _SnapshotName, _playOnAwake, _playOnDisable, _playOnDestroy, _onAwakeDelay,
         _transitionTimeSeconds, StartChangeSnapshot);
AUTHORED(AnimationSoundHandler, m_stopOnDisable, m_delay, m_fadeTime, playSound, stopSound);
AUTHORED(TapReactionSound, soundIDs, playSequential, PlaySound);
