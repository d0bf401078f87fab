// Sounds that come again and again for as long as an object is there, and what templates ask of the sound system beyond
// playing and stopping.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "engine/scene/object.h"

namespace game {

class SoundSystem;
struct ProtoSound;

enum class AdvancedAudioEventType : int32_t {
  StopLoopingSound,
  QueueSound,
  StartTriggerSoundLoop,
  StopTriggerSoundLoop,
  ChangeMixerSnapshot
};

struct LoopingSoundSettings {
  std::vector<std::string> soundIds;  // one of them at a time
  float playAfterDelay = 0;
  bool playOnDestroy = false;  // its looping sounds outlive the object
  bool randomizeStartDelay = false;
  float minStartDelay = 0, maxStartDelay = 1;
  bool fadeIn = false;
  float fadeInTime = 1;
  bool fadeOut = false;
  float fadeOutTime = 1;  // 0: over the rest of the file
  bool isLooping = false;
  int32_t loopCount = -1;  // repeats after the first; -1: until the object goes
  float loopingDelay = 0;
  bool randomizeLoopDelay = false;
  float minLoopDelay = 0, maxLoopDelay = 1;
  bool stopLoopOnDestroy = true;
  engine::Ref<engine::SceneObject> sourceObject;
};

struct AdvancedAudioEventSettings {
  std::string soundId;
  AdvancedAudioEventType eventType = AdvancedAudioEventType::StopLoopingSound;
  LoopingSoundSettings loopingSoundSettings;
  float fadeTime = 0, delayTime = 0;
  std::string queueAfterSoundId, snapshotName;
};

// Asks the sound system of the running session; without one nothing happens.
void RaiseAdvancedAudio(const AdvancedAudioEventSettings& settings);

class LoopingSounds {
 public:
  explicit LoopingSounds(SoundSystem& system) : system_(system) {}
  ~LoopingSounds() { StopAll(); }
  void On(const AdvancedAudioEventSettings& settings);
  void StopAll();
  void Forget() { running_.clear(); }  // they go on for as long as their objects are there

 private:
  void start(const LoopingSoundSettings& settings);
  void stop(const LoopingSoundSettings& settings);
  void endLoop(const std::string& id, float fade);  // below 0: over the rest of the file
  engine::Routine run(LoopingSoundSettings settings);

  SoundSystem& system_;
  std::unordered_map<uint64_t, engine::RoutineRef> running_;  // by source object
};

}  // namespace game
