// Sounds that repeat for as long as an object exists, and further requests from templates besides playing and stopping.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "engine/scene/object.h"

namespace game {

class SoundSystem;

enum class AdvancedAudioEventType : int32_t {
  StopLoopingSound,
  QueueSound,
  StartTriggerSoundLoop,
  StopTriggerSoundLoop,
  ChangeMixerSnapshot
};

struct LoopingSoundSettings {
  std::vector<std::string> soundIds;  // one of them is chosen at random
  float playAfterDelay = 0;
  bool playOnDestroy = false;  // its looping sounds outlive the object
  bool randomizeStartDelay = false;
  float minStartDelay = 0, maxStartDelay = 1;
  bool fadeIn = false;
  float fadeInTime = 1;
  bool fadeOut = false;
  float fadeOutTime = 1;  // 0: over the rest of the file
  bool isLooping = false;
  int32_t loopCount = -1;  // repetitions after the first; -1: until the object is gone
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

// Passes the request to the running session's sound system, if there is one.
void RaiseAdvancedAudio(const AdvancedAudioEventSettings& settings);

class LoopingSounds {
 public:
  explicit LoopingSounds(SoundSystem& system) : system_(system) {}
  ~LoopingSounds() { StopAll(); }
  void Handle(const AdvancedAudioEventSettings& settings);
  void StopAll();
  void Detach();  // lets running loops continue until their objects are gone

 private:
  void start(const LoopingSoundSettings& settings);
  void stop(const LoopingSoundSettings& settings);
  void endLoop(const std::string& id, float fade);  // negative: fade until the end of the file
  engine::Routine run(LoopingSoundSettings settings);

  SoundSystem& system_;
  std::unordered_map<uint64_t, engine::RoutineRef> loopRoutines_;  // by source object
  std::vector<engine::RoutineRef> detached_;                       // must still not outlive the sound system
};

}  // namespace game
