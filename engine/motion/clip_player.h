// Plays clips on its object by itself, without states: for bars, pop-ups and whatever is shown at a given time.
#pragma once

#include "base/data/field_table.h"
#include "engine/motion/clip.h"
#include "engine/motion/moving.h"

namespace engine {

class ClipPlayer : public Component, public Moving {
 public:
  std::vector<Ref<Clip>> clips;  // the first one is the default
  bool playAutomatically = true;
  float speed = 1;

  void play() { play(""); }
  void play(std::string_view name);  // from its beginning; an unknown name does nothing
  void stop() { isPlaying_ = false; }
  bool playing() const { return isPlaying_; }
  float length() const { return pose_.clip() ? pose_.clip()->duration() : 0; }
  float time() const { return static_cast<float>(playedSeconds_); }
  void setTime(float seconds) { playedSeconds_ = seconds; }
  float normalizedTime() const { return length() > 0 ? time() / length() : 0; }
  void setNormalizedTime(float share) { playedSeconds_ = share * length(); }
  void sample();  // shows the present time once, playing or not
  void choose(std::string_view name);

  void onEnabled() override;
  void onDisabled() override;
  void move(float seconds) override;

 private:
  ClipPose pose_;
  double playedSeconds_ = 0;  // a double, as a float would get too coarse within hours
  bool isPlaying_ = false;
};

}  // namespace engine

CITY_FIELDS_OF(engine, ClipPlayer);
