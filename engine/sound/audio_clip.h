// A sound that voices play. Short ones are unpacked once; long ones are read while they play.
#pragma once

#include <vector>

#include "base/tasks/task.h"
#include "engine/scene/asset.h"
#include "engine/sound/decoder.h"

namespace engine {

class AudioClip final : public Asset {
 public:
  explicit AudioClip(std::string bytes);  // throws BadFormat

  float length() const { return format_.seconds(); }
  const SoundFormat& format() const { return format_; }
  bool isLong() const { return length() > 8; }
  std::unique_ptr<SoundDecoder> open() const { return decodeSound(bytes_); }

  // Unpacks a short sound on a worker, so that its first play holds up no frame.
  base::Task<> prepare() const;
  bool loaded() const { return !samples_.empty(); }
  const std::vector<int16_t>& samples() const { return samples_; }  // once loaded
  void unload() {
    samples_ = {};
    unpackTask_ = {};
  }

 private:
  std::shared_ptr<const std::string> bytes_;
  SoundFormat format_;
  mutable std::vector<int16_t> samples_;
  mutable base::Task<> unpackTask_;
  base::Task<> unpack() const;
};

}  // namespace engine
