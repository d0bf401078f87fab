/*
 * Advances one chosen clip by game time and shows its pose. Each move adds the scaled seconds,
 * samples the pose and then passes on the stretch just played for its events. A looping clip's
 * time keeps growing and is wrapped only for showing, while others stop at their length.
 */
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
  // An unknown name leaves the earlier clip in the pose, so the name is compared again before
  // anything restarts.
  if (!pose_.clip() || (!name.empty() && pose_.clip()->name() != name)) return;
  playedSeconds_ = 0;
  isPlaying_ = true;
}

void ClipPlayer::sample() {
  if (!pose_.clip()) choose("");
  const float duration = length();
  const bool wraps = pose_.clip() && pose_.clip()->loop && duration > 0;
  pose_.show(static_cast<float>(wraps ? std::fmod(playedSeconds_, duration) : playedSeconds_));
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
  const double before = playedSeconds_;
  playedSeconds_ += seconds * speed;
  const bool hasEnded = !pose_.clip() || (!pose_.clip()->loop && playedSeconds_ >= length());
  if (hasEnded) {
    playedSeconds_ = length();
    isPlaying_ = false;
  }
  sample();
  // From time 0 the stretch starts at -1, so that 0 itself lies inside it.
  pose_.callEvents(object(), before == 0 ? -1 : before, playedSeconds_);
}

}  // namespace engine

CITY_TABLE_OF(engine, ClipPlayer, field<&T::clips>("clips"), field<&T::playAutomatically>("playAutomatically"),
              field<&T::speed>("speed"), call<&T::stop>("Stop"));
