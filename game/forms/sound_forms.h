// Access to single voices, and sound requests from a dictionary.
#pragma once

#include <functional>
#include <set>

#include "base/data/value.h"
#include "game/view/audio/sound_system.h"

namespace game::forms {

// Over a group of the running system: `SoundGroup(sounds.GetSoundGroup(ProtoSoundGroup::fx)).GetPlayingClips()`.
class SoundGroup {
 public:
  explicit SoundGroup(game::SoundGroup& group) : group_(group) {}

  bool Mute() const { return group_.Mute(); }
  void SetMute(bool isMuted) { group_.SetMute(isMuted); }
  float Volume() const { return group_.Volume(); }
  void SetVolume(float volume) { group_.SetVolume(volume); }
  bool IsPlaying() const { return group_.IsPlaying(); }
  bool IsSoundEventPlaying(std::string_view soundId) const { return group_.IsPlaying(soundId); }

  int32_t GetSoundInstanceCount(std::string_view soundId) const;                                // audible ones only
  std::vector<engine::AudioSource*> GetAudioSourcesForSoundId(std::string_view soundId) const;  // including silent ones
  std::vector<const ProtoSound*> GetLoopingSounds() const;  // one entry per voice; null if it does not loop
  const ProtoSound* GetFirstAudioItem() const { return at(0) ? at(0)->sound : nullptr; }
  engine::AudioSource* GetFreeAudioSource() const;
  void ReturnAudioSource(const engine::AudioSource*) {}  // does nothing: an unused voice is always free
  std::set<const engine::AudioClip*> GetPlayingClips() const;
  void StopSounds(const std::vector<int32_t>& voices);

  // Voices by index, starting at 0; -1 for none.
  int32_t GetFreeSlot() const;
  int32_t SetSlot(int32_t voice, const ProtoSound& sound);
  bool IsSlotPlaying(int32_t voice) const;
  void StopSoundSlot(int32_t voice) { StopSounds({voice}); }
  void StopSoundInSlot(int32_t voice, float fadeOutTime, std::function<void()> callback);
  int32_t GetPlayingSoundSlot() const;

  bool AllowedToPlaySoundEvent(const ProtoSound& sound) { return group_.FreeVoiceFor(sound); }
  bool IsSoundEventFinished(std::string_view soundId) const;  // true if a voice has finished it and not been reused
  void FreeFinishedSoundSlot(std::string_view soundId);       // makes its voice forget the sound
  bool StopSound(const ProtoSound& sound, float fadeTime) { return group_.Stop(sound, fadeTime); }
  void FadeSound(std::string_view soundId, float targetVolume, float time, std::function<void()> callback);
  void UpdateFades();
  void StopAllSounds();
  void StopAllLoopingSounds();
  void Update3D() {}  // does nothing: there are no positional sounds

  // For a volume below 0 the record decides. Returns true, or the voice, if the sound starts.
  bool PlaySoundFile(const ProtoSound& sound, float customVolume = -1, float fadeIn = 0, float pitch = 1);
  engine::AudioSource* PlaySoundSlot(int32_t voice, float customVolume, bool playVariations, float fadeIn = 0,
                                     float pitch = 1);  // the sound of `SetSlot`

 private:
  game::SoundGroup::Voice* at(int32_t voice) const;
  game::SoundGroup& group_;
};

class MusicSoundGroup : public SoundGroup {
 public:
  using SoundGroup::SoundGroup;
};
struct SoundQueueItemInfo {
  std::string soundId;
  float delayTimeSeconds = 0;  // after the sound that it is queued behind
};

struct SoundSystem {
  static constexpr float MinHeight = 1000, MaxHeight = 2500, MaxVolume = 1;
  static bool isSoundGroupPlaying(const game::SoundSystem& sounds, ProtoSoundGroup group) {
    return sounds.IsPlaying(group);
  }
  static bool isMusicPlaying(const game::SoundSystem& sounds) { return sounds.IsPlaying(ProtoSoundGroup::music); }
  static bool isFXPlaying(const game::SoundSystem& sounds) { return sounds.IsPlaying(ProtoSoundGroup::fx); }
  static bool isFanfarePlaying(const game::SoundSystem& sounds) { return sounds.IsPlaying(ProtoSoundGroup::fanfare); }
  static bool isVOPlaying(const game::SoundSystem& sounds) { return sounds.IsPlaying(ProtoSoundGroup::vo); }
  // Loads the files of these songs; they may be unloaded again with the level.
  static void PreCacheAllLevelMusic(const IProtoDatabase& db, const std::vector<std::string>& songs);
  static constexpr bool UseReducedAudio() { return false; }
  static void UnloadAllSounds() {}  // files are unloaded automatically when unused
  static void UnloadUnusedSounds() {}
  static float GetGroupVolume(game::SoundSystem& sounds, ProtoSoundGroup group) {
    game::SoundGroup& found = sounds.GetSoundGroup(group);
    return found.Voices().empty() ? -1 : found.Volume();  // of an unknown group
  }
  static void StopSounds(game::SoundSystem& sounds, ProtoSoundGroup group, const std::vector<int32_t>& voices) {
    SoundGroup(sounds.GetSoundGroup(group)).StopSounds(voices);
  }
  static std::vector<const ProtoSound*> GetLoopingSounds(game::SoundSystem& sounds, ProtoSoundGroup group) {
    return SoundGroup(sounds.GetSoundGroup(group)).GetLoopingSounds();
  }
};

// The interface's sounds subscribe for their whole lifetime, so there is nothing to add or remove.
struct GameSounds {
  static void AddGameSounds() {}
  static void UnRegisterGameSounds() {}
  static void HandleGamePause(bool pause);  // resuming restores the player's two sound switches
  static void OnUIButtonPress();
};

// "soundId", "fadeOutTime", "eventType": "stopLooping" or "queueSound", and "queueAfterSoundId".
AdvancedAudioEventSettings AdvancedAudioEventFrom(const base::Value& dictionary);

}  // namespace game::forms
