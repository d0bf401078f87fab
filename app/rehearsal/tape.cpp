/*
 * Takes over the game's sound output and writes the mix as 16-bit stereo WAV. The head holds sizes
 * that are known only at the end, so the constructor reserves its place, passes appends samples,
 * and the destructor goes back to fill it in.
 */
#include "app/rehearsal/tape.h"

#include <algorithm>
#include <cmath>

#include "base/error/error.h"

namespace app {

namespace {
using engine::kRate;
constexpr size_t kHead = 44;

template <class T>
void number(std::ofstream& file, T value) {
  file.write(reinterpret_cast<const char*>(&value), sizeof value);
}
}  // namespace

Tape::Tape(std::string file, double seconds)
    : file_(file, std::ios::binary), left_(static_cast<size_t>(seconds * kRate)) {
  if (!file_) throw base::IoError(base::IoKind::Other, "Cannot write " + file);
  file_.write(std::string(kHead, '\0').data(), kHead);
  engine::setSoundOutput(this);
}

Tape::~Tape() {
  engine::setSoundOutput(nullptr);
  // Must be read before seekp moves the position. After 1000 frames it is 4044, so the head gets
  // 4036 for the file and 4000 for the samples.
  const auto size = static_cast<uint32_t>(file_.tellp());
  file_.seekp(0);
  file_ << "RIFF", number(file_, size - 8), file_ << "WAVEfmt ", number(file_, uint32_t{16});
  number(file_, uint16_t{1}), number(file_, uint16_t{2}), number(file_, uint32_t{kRate});
  number(file_, uint32_t{kRate * 4}), number(file_, uint16_t{4}), number(file_, uint16_t{16});
  file_ << "data", number(file_, static_cast<uint32_t>(size - kHead));
}

double Tape::peak() const { return 20 * std::log10(std::max(peak_, 1e-6f)); }
double Tape::lowered() const { return 0 - 20 * std::log10(mixdown_.lowest()); }

void Tape::passes(double seconds) {
  if (paused_) return;
  // Carries the fraction over, so that short frames do not add up to a drift: 735.6 gives 735
  // samples now and leaves 0.6.
  owed_ += seconds * kRate;
  const auto count = static_cast<size_t>(owed_);
  owed_ -= static_cast<double>(count);
  const engine::Stereo heard = mixdown_.mix(count);
  for (size_t i = 0; i < count; ++i) {
    for (const float sample : {heard.left[i], heard.right[i]}) {
      peak_ = std::max(peak_, std::abs(sample));
      if (left_ > 0) number(file_, static_cast<int16_t>(std::lround(sample * 32767)));
    }
    if (left_ > 0) --left_;
  }
}

}  // namespace app
