// Some sounds push others back for their time: a fanfare the music, a voice everything. Each of them asks for a factor,
// and a group comes back when the last has ended.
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
  void FadeOutMusic(float seconds, std::function<void()> done);
  void MusicStarted();  // takes a fade-out back
  void UpdateDucking(float seconds);
  float GetDuckedVolumeForGroup(ProtoSoundGroup group) const;  // where it is going, while it changes

 private:
  using Group = ProtoSoundGroup;
  struct DuckInfo {
    std::array<std::optional<float>, 4> factors;  // by who asks
    float time = 0, passed = 0;
    std::function<void()> done;
    float target() const;
  };
  void duck(Group group, Group by, const std::string& factor, float seconds);
  void restore(Group group, Group by, float seconds);
  void set(Group group, Group by, float factor, float seconds, std::function<void()> done = {});

  std::array<SoundGroup*, 4> groups_;
  std::array<DuckInfo, 4> infos_;
};

}  // namespace game
