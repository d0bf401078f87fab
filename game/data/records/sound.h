// Sound events.
#pragma once

#include <string>
#include <vector>

#include "game/data/records/proto_data.h"

namespace game {

// The enumerators are lower case because the name list below uses the same spelling. music is 0
// and the default group of a sound.
enum class ProtoSoundGroup : int32_t { music, fx, fanfare, vo };

struct ProtoSound : ProtoData {
  std::vector<std::string> soundFiles;
  bool loop = false;
  ProtoSoundGroup group = ProtoSoundGroup::music;
  std::string comment;
  int32_t throwawayChance = 0;
  int32_t priority = 0;
  // The three ducking volumes are texts, unlike volumeMin and volumeMax, so an empty one can be
  // told apart from "0".
  std::string MusicDuckingVolume;
  std::string FanfareDuckingVolume;
  std::string FXDuckingVolume;
  float restoretime = 0;  // seconds to restore ducked groups
  float restoreoffset = 0;
  bool overrideExisting = false;
  float musicFadeoutTime = 0;
  bool is3D = false;
  float minDistance = 0;
  float maxDistance = 0;
  int32_t maxSimultaneousVoices = 0;
  bool killNewestIfMaxReached = false;
  std::string RackFeature;
  std::string mixerChannel;
  float TimeToDuckingVolume = 0;  // seconds to reach the ducking volume
  // The volume and pitch ranges all default to 0, so a sound that leaves them out has both ends at
  // 0, not at 1.
  float volumeMin = 0;
  float volumeMax = 0;
  float pitchMin = 0;
  float pitchMax = 0;
};

}  // namespace game

CITY_FIELDS_DERIVED(ProtoSound, ProtoData, 312);

template <>
struct base::Names<game::ProtoSoundGroup> {
  using enum game::ProtoSoundGroup;
  static constexpr EnumName list[] = {{"music", music}, {"fx", fx}, {"fanfare", fanfare}, {"vo", vo}};
};
