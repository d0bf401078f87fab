// Where voices come together: groups with a volume each, one within the other, and snapshots that name the volumes of a
// mood. Volumes are decibels, 0 changes nothing.
//
//   {"type": "AudioMixer", "groups": [{"name": "Master"}, {"name": "MX Sub", "in": "Master", "volume": -6}],
//    "snapshots": [{"name": "Quiet", "volumes": {"MX Sub": -20}}]}
#pragma once

#include <string>
#include <vector>

#include "base/data/field_table.h"
#include "base/data/ordered.h"
#include "engine/scene/active.h"
#include "engine/scene/asset.h"

namespace engine {

class AudioMixer final : public Asset {
 public:
  struct Group {
    std::string name, in;
    float volume = 0;
  };
  struct Snapshot {
    std::string name;
    base::OrderedMap<std::string, float> volumes;  // groups not listed return to their own volume
  };

  std::vector<Group> groups;
  std::vector<Snapshot> snapshots;

  int findGroup(std::string_view name) const;  // the first of that name; -1: none
  // Reached over the seconds; an unknown name changes nothing.
  void transitionTo(std::string_view snapshot, float seconds);
  float gain(int group) const;  // including its parent groups

  void onLoaded() override;
  void advance(float seconds);
  static void advanceAll(float seconds);
  ~AudioMixer() override;

 private:
  friend ActiveList<AudioMixer>;
  int activeIndex_ = -1;
  std::vector<float> volumes_, startVolumes_, targetVolumes_;
  float fadedSeconds_ = 0, fadeSeconds_ = 0;
};

// The mixer group that a voice plays through. Without one it plays at full volume.
struct AudioOutlet {
  Ref<AudioMixer> mixer;
  int group = -1;
  explicit operator bool() const { return mixer && group >= 0; }
  float gain() const { return *this ? mixer->gain(group) : 1; }
  friend bool operator==(const AudioOutlet&, const AudioOutlet&) = default;
};

}  // namespace engine

CITY_FIELDS_OF(engine, AudioMixer::Group);
CITY_FIELDS_OF(engine, AudioMixer::Snapshot);
CITY_FIELDS_OF(engine, AudioMixer);
