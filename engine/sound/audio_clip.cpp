#include "engine/sound/audio_clip.h"

#include "base/tasks/pool.h"

namespace engine {

AudioClip::AudioClip(std::string bytes) : bytes_(std::make_shared<const std::string>(std::move(bytes))) {
  format_ = open()->format();
}

base::Task<> AudioClip::unpack() const {
  const Ref<const AudioClip> self(this);
  // Passed by pointer: the task would keep its result, so taking it would copy megabytes between two frames.
  const auto samples = std::make_shared<std::vector<int16_t>>();
  // Reserved here, as each thread has a heap of its own: what was freed in one worker's heap is not used by the others,
  // and memory would grow with every return to the game.
  samples->reserve(static_cast<size_t>(format_.frames * format_.channels));
  const auto unpacking = base::Pool::run([samples, bytes = bytes_, format = format_] {
    samples->resize(static_cast<size_t>(format.frames * format.channels));
    const int count = decodeSound(bytes)->read(samples->data(), static_cast<int>(format.frames));
    samples->resize(static_cast<size_t>(count * format.channels));
  });
  co_await unpacking;
  if (self) self->samples_ = std::move(*samples);
}

base::Task<> AudioClip::prepare() const {
  if (loaded() || isLong()) return base::finished();
  if (!unpackTask_) unpackTask_ = unpack();
  return unpackTask_;
}

}  // namespace engine
