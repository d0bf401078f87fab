#include "engine/motion/clip_player.h"

#include <cmath>

namespace engine {

void ClipPlayer::choose(std::string_view name) {
  for (const Ref<Clip>& clip : clips) {
    if (!clip || (!name.empty() && clip->name() != name)) continue;
    if (pose_.clip() != clip) pose_ = ClipPose(clip, object());
    return;
  }
}

void ClipPlayer::play(std::string_view name) {
  choose(name);
  if (!pose_.clip() || (!name.empty() && pose_.clip()->name() != name)) return;
  time_ = 0;
  isPlaying_ = true;
}

void ClipPlayer::sample() {
  if (!pose_.clip()) choose("");
  const float duration = length();
  const bool wraps = pose_.clip() && pose_.clip()->loop && duration > 0;
  pose_.show(static_cast<float>(wraps ? std::fmod(time_, duration) : time_));
}

void ClipPlayer::onEnabled() {
  startMoving();
  if (playAutomatically) play();
}

void ClipPlayer::onDisabled() {
  stopMoving();
  isPlaying_ = false;
}

void ClipPlayer::move(float seconds) {
  if (!isPlaying_) return;
  const double before = time_;
  time_ += seconds * speed;
  const bool hasEnded = !pose_.clip() || (!pose_.clip()->loop && time_ >= length());
  if (hasEnded) {
    time_ = length();
    isPlaying_ = false;
  }
  sample();
  pose_.callEvents(object(), before == 0 ? -1 : before, time_);
}

}  // namespace engine

CITY_TABLE_OF(engine, ClipPlayer, field<&T::clips>("clips"), field<&T::playAutomatically>("playAutomatically"),
              field<&T::speed>("speed"), call<&T::stop>("Stop"));
