// Lowers some sounds while others play: a fanfare lowers the music, speech everything. Each requests a factor, and a
// group returns to its volume when the last of them has ended.
#pragma once

#include <array>
#include <functional>
#include <optional>

#include "game/view/audio/sound_group.h"

namespace game {

class SoundDuckHelper {
 public:
  explicit SoundDuckHelper(std::array<SoundGroup*, 4> groups) : groups_(groups) {}

  void FanfareStarted(const ProtoSound& sound);
  void FanfareEnded(const ProtoSound& sound);
  void VOStarted(const ProtoSound& sound);
  void VOEnded(const ProtoSound& sound);
  void FadeOutMusic(float seconds, std::function<void()> onDone);
  void MusicStarted();  // cancels a fade-out
  void UpdateDucking(float seconds);
  float GetDuckedVolumeForGroup(ProtoSoundGroup group) const;  // the target volume during a change

 private:
  using Group = ProtoSoundGroup;
  struct DuckInfo {
    std::array<std::optional<float>, 4> factors;  // by requesting group
    float fadeSeconds = 0, passedSeconds = 0;
    std::function<void()> done;
    float Target() const;
  };
  void duck(Group group, Group cause, const std::string& factor, float seconds);
  void restore(Group group, Group cause, float seconds);
  void setFactor(Group group, Group cause, float factor, float seconds, std::function<void()> onDone = {});

  std::array<SoundGroup*, 4> groups_;
  std::array<DuckInfo, 4> infos_;
};

}  // namespace game
