/*
 * Streams a score as samples, computed a third of a second at a time. The decoder copies from its
 * current stretch while a pool worker computes the next one: `ready` schedules that work and
 * `read` swaps the finished samples in. Both threads share one `Stretch`, whose mutex guards the
 * song, while an atomic flag lets `ready` answer without waiting for the lock.
 */
#include "engine/sound/song_decoder.h"

#include <algorithm>

#include "base/data/json.h"
#include "base/tasks/pool.h"
#include "engine/sound/music/song.h"

namespace engine {

namespace {

// The next stretch of a song. A worker computes it in advance; if it is late, `take` does.
class Stretch {
 public:
  explicit Stretch(std::string_view score) : song_(base::parseJson(score)) {}

  const Band& band() const { return song_.band(); }
  bool ready() const { return isReady_; }
  void compute() {
    const std::lock_guard lock(mutex_);
    // Both the worker and `take` may come here for the same stretch; the second one finds it done
    // and must not advance the song again.
    if (isReady_) return;
    // The seek happens here, not in `seek`, so that its cost usually falls to the worker. Of
    // several seeks in a row only the last is carried out.
    if (const auto to = std::exchange(seekTo_, std::nullopt)) song_.seek(*to);
    samples_ = song_.play(kStretchSamples);
    isReady_ = true;
  }
  void take(std::vector<int16_t>& samples) {
    // If the worker is in the middle of this stretch, this waits for its mutex and then returns at
    // once.
    compute();
    const std::lock_guard lock(mutex_);
    samples.swap(samples_);
    isReady_ = false;
  }
  void seek(int64_t frame) {
    const std::lock_guard lock(mutex_);
    seekTo_ = static_cast<size_t>(frame);
    isReady_ = false;
  }

  std::atomic<bool> isScheduled{false};  // a worker will compute it

 private:
  static constexpr size_t kStretchSamples = kSamplesPerSecond / 3;

  std::mutex mutex_;
  Song song_;
  std::optional<size_t> seekTo_;  // where to continue; computing all notes that ring there takes long
  std::vector<int16_t> samples_;
  std::atomic<bool> isReady_{false};
};

class SongDecoder final : public SoundDecoder {
 public:
  explicit SongDecoder(std::string_view score) : next_(std::make_shared<Stretch>(score)) {
    const Band& band = next_->band();
    format_ = {.channels = 2,
               .rate = kSamplesPerSecond,
               .frames = static_cast<int64_t>(band.length()),
               .beat = static_cast<float>(band.beat()),
               .swing = static_cast<float>(band.swing()),
               .beatsInF = band.beatsInF()};
  }

  int read(int16_t* to, int frames) override {
    // At the end of the song no frames remain and `read` returns 0. Below, counts are in single
    // samples, two per frame.
    const auto frameCount = static_cast<size_t>(std::min<int64_t>(frames, format_.frames - at_));
    for (size_t copied = 0; copied < 2 * frameCount;) {
      if (used_ == samples_.size()) {
        next_->take(samples_);
        used_ = 0;
      }
      const size_t count = std::min(2 * frameCount - copied, samples_.size() - used_);
      std::copy_n(samples_.begin() + static_cast<long>(used_), count, to + copied);
      copied += count;
      used_ += count;
    }
    at_ += static_cast<int64_t>(frameCount);
    return static_cast<int>(frameCount);
  }

  void seek(int64_t frame) override {
    const int64_t before = std::exchange(at_, std::clamp<int64_t>(frame, 0, format_.frames));
    if (at_ == before || (at_ == 0 && before == format_.frames)) return;  // the last notes ring into the next round
    next_->seek(at_);
    samples_.clear();
    used_ = 0;
  }

  bool ready() override {
    if (next_->ready()) return true;
    // The exchange lets only one job wait or run at a time.
    if (next_->isScheduled.exchange(true)) return false;
    // The job shares ownership of the stretch, so the decoder may be destroyed while it runs.
    base::Pool::post([next = next_] {
      next->compute();
      next->isScheduled = false;
    });
    return false;
  }

 private:
  const std::shared_ptr<Stretch> next_;
  std::vector<int16_t> samples_;  // the current stretch, both channels
  size_t used_ = 0;
  int64_t at_ = 0;
};

}  // namespace

std::unique_ptr<SoundDecoder> decodeSong(std::string_view score) { return std::make_unique<SongDecoder>(score); }

}  // namespace engine
