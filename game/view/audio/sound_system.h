// Plays the sounds that the game requests (game/shell/sound.h): a sound's record lists its files, its volume, and which
// of the four groups it belongs to. Only one song plays at a time; fanfares and speech lower the others.
#pragma once

#include <deque>

#include "base/tasks/life.h"
#include "game/data/records/i_proto_database.h"
#include "game/shell/sound.h"
#include "game/view/audio/ducking.h"
#include "game/view/audio/looping_sounds.h"

namespace game {

class SoundSystem {
 public:
  static constexpr std::string_view FullName = "SoundSystem";
  using Group = ProtoSoundGroup;

  // `host` runs delayed calls, carries the voices and must outlive this. All groups are muted until the player's
  // settings are applied. A previous sound system is silenced, as the game would otherwise be heard twice.
  SoundSystem(engine::SceneObject& host, const IProtoDatabase& db);
  ~SoundSystem();
  void Update(float seconds);  // call each frame

  void OnAudioEvent(const AudioRequest& request);
  void OnAdvancedAudioEvent(const AdvancedAudioEventSettings& settings) { loops_.Handle(settings); }
  // Plays `id` `delay` seconds after the end of `after`, or at once if that is not playing.
  void QueueSound(const std::string& after, const std::string& id, float delay);

  void PreCacheGameSoundId(std::string_view id) const;  // decoded in advance, and kept for the whole run
  void PreCacheGameSounds() const;                      // all short ones

  bool IsSoundEventPlaying(std::string_view id) const;
  bool IsPlaying(Group group) const {
    return groupOf(group).IsPlaying() || (pendingFanfare_ && group == Group::fanfare);
  }
  std::string Song() const;  // id of the current song; empty without music
  void SetGroupMute(Group group, bool isMuted) { groupOf(group).SetMute(isMuted); }
  bool GetGroupMute(Group group) const { return groupOf(group).Mute(); }
  void StopAllLoopingSounds(Group group);
  void StopLoopingSounds(Group group, const std::vector<std::string>& ids);
  void CleanupTriggerSoundEnumerators() { loops_.Detach(); }
  SoundGroup& GetSoundGroup(Group group) { return groupOf(group); }
  const SoundDuckHelper& Ducking() const { return ducking_; }

  // Plays one song after another until other music is requested.
  void StartPlayingGameMusicOverride(std::vector<std::string> songs, bool inOrder, float delay = 0);
  void StopPlayingGameMusicOverride();
  float GetMusicDelay() const;  // pause before such a list, from the settings
  void FadeAndStopMusic();
  void ChangeMixerSnapshot(const std::string& name, float seconds);

 private:
  friend class LoopingSounds;
  struct DuckingSound {  // the fanfare or speech that lowers other sounds
    const ProtoSound* sound = nullptr;
    float secondsLeft = 0;
  };
  struct Queue {  // sounds to play in order, once `after` has ended
    struct Item {
      std::string id;
      float delay = 0;
    };
    std::string after;
    std::deque<Item> items;
    bool hasStarted = false;  // `after` has started
  };
  SoundGroup& groupOf(Group group) const;
  const ProtoSound* find(std::string_view id) const;
  engine::AudioOutlet outletOf(const ProtoSound& sound) const;
  SoundGroup::Voice* start(SoundGroup::Voice& voice, const ProtoSound& sound, float fadeIn, float pitch = 1,
                           bool loops = true);
  void play(const ProtoSound& sound, float fadeIn, float pitch);
  void playSong(const ProtoSound& sound, float fadeIn);
  void playFanfare(const ProtoSound& sound, float fadeIn, float pitch);
  void startFanfare(const ProtoSound& sound, float fadeIn, float pitch);
  const engine::AudioSource* audibleSong() const;
  float secondsUntilBeat() const;
  bool fitsFMajor() const;
  void playSpeech(const ProtoSound& sound, float fadeIn);
  void stop(const ProtoSound& sound, float fade);
  void endDucking(Group group);
  bool isLooping(const SoundGroup::Voice& voice) const;
  void playNextSong();
  void playNextQueued();
  void shutDown();
  engine::RoutineRef callLater(float seconds, std::function<void()> call);

  engine::SceneObject& host_;
  const IProtoDatabase& db_;
  engine::Ref<engine::AudioMixer> mixer_;
  SoundGroup groups_[4], unknownGroup_;  // the last: silent, for callers with another number
  SoundDuckHelper ducking_;
  DuckingSound fanfare_, speech_;
  const ProtoSound* pendingFanfare_ = nullptr;  // the fanfare that waits for the music's next half beat
  engine::RoutineRef pendingFanfareStart_;
  std::vector<Queue> queues_;
  std::vector<std::string> playlist_;
  engine::RoutineRef playlistStart_;
  bool playsInOrder_ = true;
  size_t songIndex_ = 0;
  std::string lastSong_;
  LoopingSounds loops_;
  base::Subscription requestSubscription_;
  base::Life life_;
};

}  // namespace game
