#include "engine/sound/audio_clip.h"

#include "base/tasks/pool.h"

namespace engine {

AudioClip::AudioClip(std::string bytes) : bytes_(std::make_shared<const std::string>(std::move(bytes))) {
  format_ = open()->format();
}

static std::vector<int16_t> unpacked(const std::shared_ptr<const std::string>& bytes, const SoundFormat& format) {
  std::vector<int16_t> samples(static_cast<size_t>(format.frames * format.channels));
  const int count = decodeSound(bytes)->read(samples.data(), static_cast<int>(format.frames));
  samples.resize(static_cast<size_t>(count * format.channels));
  return samples;
}

base::Task<> AudioClip::unpack() const {
  const Ref<const AudioClip> self(this);
  // Passed by pointer: the task would keep its result, so taking it would copy megabytes between two frames.
  const auto samples = std::make_shared<std::vector<int16_t>>();
  const auto unpacking =
      base::Pool::run([samples, bytes = bytes_, format = format_] { *samples = unpacked(bytes, format); });
  co_await unpacking;
  if (self) self->samples_ = std::move(*samples);
}

base::Task<> AudioClip::prepare() const {
  if (loaded() || isLong()) return base::finished();
  if (!unpackTask_) unpackTask_ = unpack();
  return unpackTask_;
}

}  // namespace engine
