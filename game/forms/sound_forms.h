// Questions about single voices, and sounds asked for by a dictionary.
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

  int32_t GetSoundInstanceCount(std::string_view soundId) const;                                // that can be heard
  std::vector<engine::AudioSource*> GetAudioSourcesForSoundId(std::string_view soundId) const;  // also silent ones
  std::vector<const ProtoSound*> GetLoopingSounds() const;  // for each voice; null where it does not loop
  const ProtoSound* GetFirstAudioItem() const { return group_.Voices().front().sound; }
  engine::AudioSource* GetFreeAudioSource() const;
  void ReturnAudioSource(const engine::AudioSource*) {}  // nobody keeps a voice that he does not use
  std::set<const engine::AudioClip*> GetPlayingClips() const;
  void StopSounds(const std::vector<int32_t>& voices);

  // Voices by their places, from 0 on; -1 for none.
  int32_t GetFreeSlot() const;
  bool IsSlotPlaying(int32_t voice) const;
  void StopSoundSlot(int32_t voice) { StopSounds({voice}); }
  void StopSoundInSlot(int32_t voice, float fadeOutTime, std::function<void()> callback);
  int32_t GetPlayingSoundSlot() const;

  bool AllowedToPlaySoundEvent(const ProtoSound& sound) { return group_.MakeRoom(sound); }
  bool IsSoundEventFinished(std::string_view soundId) const;  // a voice still knows that it played it
  void FreeFinishedSoundSlot(std::string_view soundId);       // and forgets it
  bool StopSound(const ProtoSound& sound, float fadeTime) { return group_.Stop(sound, fadeTime); }
  void FadeSound(std::string_view soundId, float targetVolume, float time, std::function<void()> callback);
  void StopAllSounds();
  void Update3D() {}  // sounds that belong to a place are silent

  // A volume below 0 is drawn as the record says. True, or the voice, when it begins.
  bool PlaySoundFile(const ProtoSound& sound, float customVolume = -1, float fadeIn = 0, float pitch = 1);
  engine::AudioSource* PlaySoundSlot(int32_t voice, const ProtoSound& sound, float customVolume, bool playVariations,
                                     float fadeIn = 0, float pitch = 1);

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
  float delayTimeSeconds = 0;  // after the sound that it waits for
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
  static void UnloadAllSounds() {}  // files go by themselves when nobody plays them
  static void UnloadUnusedSounds() {}
  static float GetGroupVolume(game::SoundSystem& sounds, ProtoSoundGroup group) {
    return sounds.GetSoundGroup(group).Volume();
  }
  static void StopSounds(game::SoundSystem& sounds, ProtoSoundGroup group, const std::vector<int32_t>& voices) {
    SoundGroup(sounds.GetSoundGroup(group)).StopSounds(voices);
  }
  static std::vector<const ProtoSound*> GetLoopingSounds(game::SoundSystem& sounds, ProtoSoundGroup group) {
    return SoundGroup(sounds.GetSoundGroup(group)).GetLoopingSounds();
  }
};

// The interface's own sounds listen from their beginning to their end: there is nothing to add or to take back.
struct GameSounds {
  static void AddGameSounds() {}
  static void UnRegisterGameSounds() {}
  static void HandleGamePause(bool pause);  // back again: the player's two switches hold
  static void OnUIButtonPress();
};

// "soundId", "fadeOutTime", "eventType": "stopLooping" or "queueSound", and "queueAfterSoundId".
AdvancedAudioEventSettings AdvancedAudioEventFrom(const base::Value& dictionary);

}  // namespace game::forms
