/*
 * Computes the sound of one stroke at a time: pitch, length and force go in, and one channel of
 * samples comes out. The voices share a few building blocks: sums of fading sines for struck
 * bodies, a loop of samples for the plucked string, turning points for sustained tones and
 * filtered noise for breath, scrapes and thuds. Some voices are put together from others, such as
 * a footstep from a hiss and a quiet kick. Callers get a voice by its name from the table at the
 * end. Nothing is remembered between strokes, so all variation comes from the random source: an
 * added or moved draw changes every draw after it.
 */
#include "engine/sound/music/instruments.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace engine {
namespace {

using Samples = std::vector<float>;
using base::Random;

constexpr double kFullTurn = 2 * std::numbers::pi;

// The extra sample means that even a length of 0 gives a buffer that is not empty. The length must
// not be negative, since it becomes an unsigned count.
Samples silence(double seconds) { return Samples(static_cast<size_t>(seconds * kSamplesPerSecond) + 1); }
double noise(Random& random) { return random.unit() * 2 - 1; }

// A resonance: lets one pitch through and rings for a while.
class Filter {
 public:
  Filter(double hz, double sharpness) { tune(hz, sharpness); }
  // Sets a two-pole band-pass with a gain of 1 at `hz`; a larger `sharpness` narrows it and makes
  // it ring longer. The pitch is held between 20 Hz and 0.45 of the sample rate, short of the half
  // where frequencies fold over. Past samples are left alone, so a voice can retune the filter
  // while it sounds.
  void tune(double hz, double sharpness) {
    const double w = kFullTurn * std::clamp(hz, 20.0, kSamplesPerSecond * 0.45) / kSamplesPerSecond,
                 a = std::sin(w) / (2 * sharpness);
    b_ = a / (1 + a);
    c1_ = -2 * std::cos(w) / (1 + a);
    c2_ = (1 - a) / (1 + a);
  }
  double band(double in) {
    // This has to precede the two shifts below, as it needs the last inputs and outputs as they
    // were. The input just before this one has no weight; `x1_` only holds it until it becomes
    // `x2_`.
    const double out = b_ * (in - x2_) - c1_ * y1_ - c2_ * y2_;
    x2_ = std::exchange(x1_, in);
    y2_ = std::exchange(y1_, out);
    return out;
  }

 private:
  double b_ = 0, c1_ = 0, c2_ = 0, x1_ = 0, x2_ = 0, y1_ = 0, y2_ = 0;
};

struct Partial {
  double ratio, volume, decay;  // factor of the pitch; at the start; seconds until it is almost silent
};

// Bars, bells and cups are sums of pitches that die away, the high ones first.
Samples struckBody(const Stroke& stroke, std::initializer_list<Partial> partials, double click, Random& random,
                   double touch = .001) {
  touch *= std::max(1.0, 2 - stroke.force);  // soft sticks and thumbs take longer
  double longest = 0;
  for (const Partial& p : partials) longest = std::max(longest, p.decay);
  // The longest partial is cut at 1.1 times its decay, where e^-6.6 leaves about 0.0014 of it. The
  // length follows from the partials alone; `stroke.seconds` plays no part here.
  Samples out = silence(longest * 1.1);
  const double softness = 0.35 + 0.65 * stroke.force;  // a soft stroke excites fewer high pitches
  for (const Partial& p : partials) {
    const double hz = stroke.hz * p.ratio;
    // A pitch near half the sample rate would come back as a false lower one. The skip happens
    // before the draws, so it also changes which random numbers the later partials get.
    if (hz > kSamplesPerSecond * 0.45) continue;
    // No two strokes meet the same spot, which the high pitches show most.
    const double differs = 1 + (p.ratio > 1.5 ? .8 : .24) * (random.unit() - .5);
    // The exponent grows by one with each octave above the stroke's pitch. At force 0.5 the
    // softness is 0.675: ratio 1 keeps 0.675 of its volume, ratio 4 only 0.675^3, about 0.31. At
    // force 1 all partials keep their full volume.
    const double volume = differs * p.volume * std::pow(softness, std::log2(p.ratio) + 1),
                 step = kFullTurn * hz / kSamplesPerSecond;
    // The factor for one sample, chosen so that e^-6, about 0.0025, is left after `decay` seconds.
    const double fade = std::exp(-6.0 / (p.decay * kSamplesPerSecond)), phase = random.unit() * 0.3;
    // Each sample of a fading sine follows from two before it. Every fourth one is a sine as well, so four are computed
    // side by side.
    constexpr size_t kLanes = 4;
    // `now` holds samples 0 to 3 and `before` the samples -4 to -1, which are never heard but are
    // needed to start the recurrence.
    double before[kLanes], now[kLanes];
    for (size_t lane = 0; lane < kLanes; ++lane) {
      const double at = static_cast<double>(lane), earlier = at - kLanes;
      now[lane] = volume * std::pow(fade, at) * std::sin(phase + step * at);
      before[lane] = volume * std::pow(fade, earlier) * std::sin(phase + step * earlier);
    }
    // For samples four apart, s[n+4] = 2 f^4 cos(4w) s[n] - f^8 s[n-4], where f is the fade and w
    // the step. Both factors depend on `kLanes` and have to change with it.
    const double keeps = 2 * std::pow(fade, kLanes) * std::cos(step * kLanes), takes = std::pow(fade, 2 * kLanes);
    // After twice its decay, the sound is 100 dB softer.
    const size_t end = std::min(out.size(), static_cast<size_t>(p.decay * 2 * kSamplesPerSecond));
    // Only whole groups of four are written, so up to three samples at the end go without this
    // partial, which is almost silent by then.
    for (size_t i = 0; i + kLanes <= end; i += kLanes) {
      for (size_t lane = 0; lane < kLanes; ++lane) {
        out[i + lane] += static_cast<float>(now[lane]);
        before[lane] = std::exchange(now[lane], keeps * now[lane] - takes * before[lane]);
      }
    }
  }
  const auto touched = static_cast<size_t>(touch * kSamplesPerSecond);
  // A straight ramp from zero, without which the partials, starting at random phases, would begin
  // with a jump. It runs before the thud is added, so the thud keeps its sharp start.
  for (size_t i = 0; i < touched && i < out.size(); ++i) out[i] *= static_cast<float>(i) / static_cast<float>(touched);
  Filter wood(std::min(stroke.hz * 1.5, 1100.0), 0.8);  // a thud, no tick
  // The thud lasts a fiftieth of a second. Its fade is counted in samples, not seconds: it falls
  // to 1/e every 120 samples.
  for (size_t i = 0; i < out.size() && i < kSamplesPerSecond / 50; ++i) {
    out[i] +=
        static_cast<float>(click * stroke.force * wood.band(noise(random)) * std::exp(-static_cast<double>(i) / 120));
  }
  return out;
}

Samples marimba(const Stroke& stroke, Random& random) {
  // Low bars ring longer: 1.6 seconds at 262 Hz, about 1.06 an octave higher, and never outside
  // 0.35 to 2.2. The partial at 1.0013 beats slowly against the first, about once in three seconds
  // at 262 Hz.
  const double ring = std::clamp(1.6 * std::pow(262 / stroke.hz, 0.6), 0.35, 2.2);
  return struckBody(stroke, {{1, .5, ring}, {1.0013, .25, ring}, {4, .3, ring * .4}, {9.2, .1, ring * .15}}, .25,
                    random, .003);
}
Samples thumb(const Stroke& stroke, Random& random) {  // a thumb piano: steel tines on a wooden box
  // Halves when the pitch rises by two octaves: 0.8 seconds at 523 Hz, 0.4 at 2092 Hz.
  const double ring = std::clamp(.8 * std::pow(523 / stroke.hz, .5), .3, 1.4);
  return struckBody(stroke,
                    {{1, .5, ring},
                     {1.0017, .2, ring},
                     {2, .2, ring * .6},
                     {3, .12, ring * .5},
                     {5.4, .25, ring * .25},
                     {8.3, .1, ring * .1}},
                    .2, random, .002);
}
Samples bell(const Stroke& stroke, Random& random) {
  return struckBody(stroke, {{1, .5, 1.5}, {2.76, .22, .9}, {5.4, .1, .5}, {8.93, .04, .25}, {1.004, .2, 1.4}}, .05,
                    random);
}
Samples cup(const Stroke& stroke, Random& random) {
  return struckBody(stroke, {{1, .35, .35}, {1.83, .3, .28}, {2.9, .2, .2}, {4.7, .12, .12}}, .15, random);
}
Samples wood(const Stroke& stroke, Random& random) {
  return struckBody(stroke, {{1, .8, .09}, {2.57, .35, .05}, {4.9, .12, .03}}, .6, random);
}
Samples bass(const Stroke& stroke, Random& random) {
  Samples out = struckBody(stroke, {{1, .9, 1.1}, {2, .28, .6}, {3, .08, .3}}, .05, random);
  const auto release = static_cast<size_t>(stroke.seconds * kSamplesPerSecond);
  // Leaves at most half a second after the release. A note held longer than the body rings keeps
  // its natural end, and the loop below then has nothing to do.
  out.resize(std::min(out.size(), release + kSamplesPerSecond / 2));
  double level = 1;
  // The level falls to 1/e in about 0.05 seconds, so after the half second it is near e^-10 and
  // the cut can't be heard.
  for (size_t i = release; i < out.size(); ++i, level *= 1 - 1 / (.05 * kSamplesPerSecond))
    out[i] *= static_cast<float>(level);
  return out;
}

constexpr double kReleaseSeconds = .014;  // from the touch of the string to its release

// A nylon string: a burst of noise that runs round and gets duller each time. A wooden body answers it.
Samples guitar(const Stroke& stroke, Random& random) {
  // The string sounds for half a second beyond the note, but for 3 seconds at most. The scrape of
  // the finger comes in front of that.
  Samples out = silence(kReleaseSeconds + std::min(stroke.seconds + 0.5, 3.0));
  const auto released = static_cast<size_t>(kReleaseSeconds * kSamplesPerSecond);
  Filter skin(1900 + 900 * random.unit(), 1.1);
  for (size_t i = 0; i < released; ++i) {
    // Half a sine wave: the scrape swells from silence and is back near silence when the string is
    // let go.
    const double slides = std::sin(std::numbers::pi * static_cast<double>(i) / static_cast<double>(released));
    out[i] = static_cast<float>(.05 * (.4 + .6 * stroke.force) * slides * skin.band(noise(random)));
  }
  // The length of the loop sets the pitch: whole samples, half a sample by averaging two, the rest in an all-pass.
  const double length = kSamplesPerSecond / stroke.hz - 0.5;
  // Subtracting 0.1 keeps `part` between 0.1 and 1.1, so `bend` stays between about -0.05 and
  // 0.82, well inside the range where the all-pass is stable. If a period is 100.3 samples,
  // `length` is 99.8, `whole` 99, `part` 0.8 and `bend` about 0.11.
  const auto whole = static_cast<size_t>(length - 0.1);
  const double part = length - static_cast<double>(whole), bend = (1 - part) / (1 + part);
  std::vector<double> string(whole);
  double soft = 0;
  // Each point moves only part of the way to a new random value, which dulls the noise. A harder
  // pluck moves further, 0.26 instead of 0.18 at force 0.5, and so starts brighter.
  for (double& point : string) point = soft += (0.1 + 0.16 * stroke.force) * (noise(random) - soft);
  // Plucked a fifth from the bridge, the fifth harmonic is missing.
  const std::vector<double> original = string;
  // Reads from the copy because the index wraps round: the last fifth of the points would
  // otherwise subtract values this loop has already changed.
  for (size_t i = 0; i < string.size(); ++i) string[i] -= original[(i + string.size() / 5) % string.size()];
  // Equal plucks are equally loud, whatever the noise was like.
  double power = 0;
  for (const double point : string) power += point * point;
  // Brings the root mean square of the loop to 0.34 at force 1 and 0.272 at force 0.5. The tiny
  // addend prevents a division by zero should the string be silent.
  const double loudness =
      .34 * (.6 + .4 * stroke.force) / std::sqrt(power / static_cast<double>(string.size()) + 1e-12);
  for (double& point : string) point *= loudness;
  Filter air(98, 3), top(204, 4), back(410, 3.5);  // the body: its air and its two plates
  double last = 0, mean = 0, shifted = 0, level = 1;
  const double touched = .002 * std::max(1.0, 2.5 - 1.5 * stroke.force) * kSamplesPerSecond;
  for (size_t i = 0, at = 0; released + i < out.size(); ++i, at = at + 1 < whole ? at + 1 : 0) {
    // Averaging two neighbours weakens high pitches most, which is why the string gets duller. The
    // factor 0.498 instead of 0.5 also takes 0.4% from the low ones on each round, so the loop
    // always dies away.
    const double read = string[at], before = std::exchange(mean, 0.498 * (read + last));
    // The all-pass delays by about `part` samples without changing loudness. It needs the previous
    // mean, which `before` has just saved.
    shifted = bend * mean + before - bend * shifted;
    string[at] = shifted;
    last = read;
    // Damps only what is heard; the loop itself runs on unchanged. Half a second after the note's
    // end the level is about e^-4.5, or 0.011.
    if (static_cast<double>(i) > stroke.seconds * kSamplesPerSecond) level *= 1 - 9.0 / kSamplesPerSecond;
    const double touch = std::min(1.0, static_cast<double>(i) / touched);
    const double plain = 1.6 * stroke.force * touch * read * level;
    out[released + i] =
        static_cast<float>(.84 * plain + .5 * air.band(plain) + .45 * top.band(plain) + .3 * back.band(plain));
  }
  return out;
}

// A point that turns at a changing pitch; its height is a sine.
class Oscillator {
 public:
  explicit Oscillator(double phase = 0) : x_(std::cos(phase)), y_(std::sin(phase)) {}
  // Changes only the angle of each step, not the position, so the wave continues without a jump.
  // Until the first call the point stands still.
  void tune(double hz) {
    along_ = std::cos(kFullTurn * hz / kSamplesPerSecond);
    up_ = std::sin(kFullTurn * hz / kSamplesPerSecond);
  }
  void step() {
    // The old `x_` is still needed for the new height, hence the local copy.
    const double x = x_ * along_ - y_ * up_;
    y_ = x_ * up_ + y_ * along_;
    x_ = x;
  }
  double sine() const { return y_; }
  double cosine() const { return x_; }

 private:
  double x_, y_, along_ = 1, up_ = 0;
};

// Two sine-like voices slightly out of tune, swelling: warmth behind the others.
Samples pad(const Stroke& stroke, Random& random) {
  Samples out = silence(stroke.seconds + 0.8);
  Oscillator a(random.unit() * kFullTurn), b(random.unit() * kFullTurn);
  // The two voices lie 0.3% to 0.5% apart, which at 200 Hz gives 0.6 to 1 swells per second. Soft
  // strokes rise more slowly: 0.5 seconds at force 0.5, 0.3 at force 1.
  const double detune = .0015 + .001 * random.unit(), rise = .3 + .4 * (1 - stroke.force);
  a.tune(stroke.hz * (1 + detune));
  b.tune(stroke.hz * (1 - detune));
  for (size_t i = 0; i < out.size(); ++i) {
    const double t = static_cast<double>(i) / kSamplesPerSecond;
    // Rise and release are multiplied, so a note that ends before it has fully risen fades from
    // the level it had reached, without a jump.
    const double swell = std::min(1.0, t / rise) * (t > stroke.seconds ? std::exp(-(t - stroke.seconds) * 5) : 1);
    a.step();
    b.step();
    // The octave and the twelfth come from the sine and cosine at hand: sin 2x = 2 sin x cos x,
    // and sin 3x = sin x (3 - 4 sin^2 x). They need no oscillators of their own.
    const double second = 2 * a.sine() * a.cosine(), third = b.sine() * (3 - 4 * b.sine() * b.sine());
    const double bright = stroke.force * (.5 * second + .4 * stroke.force * third);
    out[i] = static_cast<float>(0.3 * stroke.force * swell * (a.sine() + b.sine() + bright));
  }
  return out;
}

// A wooden flute: breath first, then the tone; it trembles only once it has settled.
Samples flute(const Stroke& stroke, Random& random) {
  // Hides the constant of the same name above, which belongs to the guitar. Here it sets the fade
  // after the note: the level is e^-2 after this time and e^-8 at the end of the buffer.
  constexpr double kReleaseSeconds = .09, kSettlesAfterSeconds = .35;
  Samples out = silence(stroke.seconds + 4 * kReleaseSeconds);
  Filter breath(std::min(stroke.hz * 2, 4000.0), 1.2);
  Oscillator tone;
  const double rise = (.035 + .03 * (1 - stroke.force)) * (.8 + .4 * random.unit()), rate = 4.7 + .6 * random.unit();
  const double bright = (.35 + .65 * stroke.force) * (.75 + .5 * random.unit()), lips = .0015 * (2 * random.unit() - 1);
  double air = .35 + .3 * random.unit();
  // `air` falls to 1/e in about 45 thousandths of a second. The 0.035 added to it below stays, so
  // some breath is heard throughout the note.
  for (size_t i = 0; i < out.size(); ++i, air *= 1 - 22.0 / kSamplesPerSecond) {
    const double t = static_cast<double>(i) / kSamplesPerSecond;
    // Tuning takes a sine and a cosine, so it is done only every 32 samples; the pitch moves too
    // slowly for the steps to matter. The tone starts about 1.2% flat and slides up. The trembling
    // begins after 0.35 seconds and is full at 0.75, so shorter notes stay steady.
    if (i % 32 == 0) {
      const double settled = std::clamp((t - kSettlesAfterSeconds) / .4, 0.0, 1.0), arrives = std::exp(-t * 60);
      tone.tune(stroke.hz * (1 + lips + .0035 * settled * std::sin(kFullTurn * rate * t) - .012 * arrives));
    }
    tone.step();
    const double sine = tone.sine(), second = 2 * sine * tone.cosine(), third = sine * (3 - 4 * sine * sine);
    const double fade = t < stroke.seconds ? 1 : std::exp((stroke.seconds - t) / kReleaseSeconds * 2);
    out[i] =
        static_cast<float>(.42 * stroke.force * fade * std::min(1.0, t / rise) *
                           (sine + bright * (.22 * second + .1 * third) + (air + .035) * breath.band(noise(random))));
  }
  return out;
}

// A small accordion: two brass reeds, slightly out of tune with each other, whose high partials start later.
Samples reed(const Stroke& stroke, Random& random) {
  constexpr double kReleaseSeconds = .05;
  constexpr size_t kMaxPartials = 9;
  Samples out = silence(stroke.seconds + 5 * kReleaseSeconds);
  // Keeps the highest partial at or below about 0.4 of the sample rate. With a period of 20
  // samples that allows 8 partials; deeper notes stop at 9, the size of the arrays, and very high
  // ones keep at least 1.
  const size_t partials = std::clamp<size_t>(static_cast<size_t>(kSamplesPerSecond * .4 / stroke.hz), 1, kMaxPartials);
  double loudness[kMaxPartials], awake[kMaxPartials]{}, wakes[kMaxPartials];
  for (size_t n = 0; n < partials; ++n) {
    const double order = static_cast<double>(n + 1);
    loudness[n] = std::pow(order, -.9 - .7 * (1 - stroke.force)) * (n % 2 == 1 ? .7 : 1);
    // The share of the remaining distance covered in each sample. At force 1 the first partial
    // takes about 0.017 seconds to come within 1/e of its loudness and the ninth about 0.055; soft
    // notes open more slowly.
    wakes[n] = 1 / (kSamplesPerSecond * (.012 + .012 * order * (1.4 - stroke.force)));
  }
  Oscillator reeds[2];
  reeds[0].tune(stroke.hz * (1 - .0012));
  reeds[1].tune(stroke.hz * (1 + .0012 + .0004 * random.unit()));
  for (size_t i = 0; i < out.size(); ++i) {
    const double t = static_cast<double>(i) / kSamplesPerSecond;
    double sum = 0;
    // Stays outside the loop over the reeds: both share these levels, and inside it they would
    // rise twice per sample.
    for (size_t n = 0; n < partials; ++n) awake[n] += (1 - awake[n]) * wakes[n];
    for (Oscillator& reed : reeds) {
      reed.step();
      // `before` starts as the sine of zero times the angle and `now` as that of one times, which
      // is all the recurrence needs.
      double before = 0, now = reed.sine();  // the sine of each multiple follows from the two before it
      for (size_t n = 0; n < partials; ++n) {
        sum += loudness[n] * awake[n] * now;
        before = std::exchange(now, 2 * reed.cosine() * now - before);
      }
    }
    const double fade = t < stroke.seconds ? 1 : std::exp((stroke.seconds - t) / kReleaseSeconds * 2);
    out[i] = static_cast<float>(.16 * stroke.force * fade * sum);
  }
  return out;
}

// Two people: four palms within 24 thousandths of a second. Soft ones are cupped, so they sound darker.
Samples clap(const Stroke& stroke, Random& random) {
  Samples out = silence(.16);
  // The attack takes 1 / `sudden` seconds: about 0.95 thousandths at force 0.5, 0.33 at force 1.
  const double sudden = 400 + 2600 * stroke.force * stroke.force;
  double start = 0;
  for (int palm = 0; palm < 4; ++palm, start += .004 + .004 * random.unit()) {
    Filter hollow(stroke.hz * (.9 + 1.2 * stroke.force + .9 * random.unit()), 2.2 - .7 * stroke.force);
    const bool isLast = palm == 3;
    // The last palm is louder and fades more slowly, so it forms the tail, while the first three
    // are heard as short slaps before it.
    const double loudness = 3 * stroke.force * (isLast ? 1.5 : .8 + .4 * random.unit()), fade = isLast ? 55 : 190;
    for (auto i = static_cast<size_t>(start * kSamplesPerSecond); i < out.size(); ++i) {
      const double t = static_cast<double>(i) / kSamplesPerSecond - start;
      out[i] +=
          static_cast<float>(loudness * std::exp(-t * fade) * std::min(1.0, t * sudden) * hollow.band(noise(random)));
    }
  }
  return out;
}

// Noise through a filter that glides from one pitch to the other. `rise` is the share of the whole
// length spent swelling, not a time, and has to be below 1.
Samples hiss(double seconds, double from, double to, double sharpness, double rise, double force, Random& random) {
  Samples out = silence(seconds);
  Filter filter(from, sharpness);
  for (size_t i = 0; i < out.size(); ++i) {
    const double t = static_cast<double>(i) / static_cast<double>(out.size());
    // The glide covers equal intervals in equal times: from 100 to 400 Hz it passes 200 halfway.
    // Both pitches must therefore be above zero.
    if (i % 32 == 0) filter.tune(from * std::pow(to / from, t), sharpness);
    const double shape = t < rise ? t / rise : std::pow((1 - t) / (1 - rise), 1.8);
    out[i] = static_cast<float>(2.2 * force * shape * filter.band(noise(random)));
  }
  return out;
}

Samples brush(const Stroke& stroke, Random& random) {
  return hiss(std::max(stroke.seconds, .08), stroke.hz * 8, stroke.hz * 6, .7, .25, stroke.force * .6, random);
}
Samples whoosh(const Stroke& stroke, Random& random) {
  return hiss(stroke.seconds, stroke.hz, stroke.hz * 4, 1.6, .4, stroke.force, random);
}
// A soft foot on a wooden floor: the harder it steps, the more the boards answer.
Samples kick(const Stroke& stroke, Random& random) {
  Samples out = silence(.28);
  Filter boards(250 + 130 * random.unit(), 2);
  // The pitch starts at `floor` + `leap` and drops to `floor`. At force 1 that is from somewhere
  // between 114 and 143 Hz down to 46 to 51 Hz, with most of the fall in the first 0.05 seconds.
  const double floor = 46 + 5 * random.unit(), leap = (35 + 45 * stroke.force) * (.85 + .3 * random.unit());
  const double sudden = 60 + 400 * stroke.force, answer = 6.5 * stroke.force * stroke.force;
  double phase = .5 * random.unit();
  for (size_t i = 0; i < out.size(); ++i) {
    const double t = static_cast<double>(i) / kSamplesPerSecond;
    // The phase is summed up sample by sample because the pitch changes; multiplying the current
    // pitch by the time would give wrong pitches.
    phase += kFullTurn * (floor + leap * std::exp(-t * 45)) / kSamplesPerSecond;
    const double knock = answer * std::exp(-t * 70) * boards.band(noise(random));
    out[i] = static_cast<float>(stroke.force * std::min(1.0, t * sudden) *
                                (.9 * std::exp(-t * 17) * std::sin(phase) + knock));
  }
  return out;
}

// Many tiny cracks, as when a sheet is lifted or laid down.
Samples paper(const Stroke& stroke, Random& random) {
  Samples out = silence(stroke.seconds + .05);
  // A sheet moved for half a second gives 80 cracks; very short ones still get 6.
  const int cracks = std::max(6, static_cast<int>(stroke.seconds * 160));
  for (int i = 0; i < cracks; ++i) {
    // The exponent crowds the cracks towards the beginning: a draw of 0.5 lands at 0.38 of the
    // length. Later cracks are also quieter, down to 0.3 of the loudness.
    const double start = std::pow(random.unit(), 1.4) * stroke.seconds;
    Filter filter(stroke.hz * (1.5 + 3 * random.unit()), 1.4);
    const double loudness =
        stroke.force * (0.2 + 0.8 * random.unit()) * (1 - 0.7 * start / std::max(stroke.seconds, .01));
    const auto from = static_cast<size_t>(start * kSamplesPerSecond);
    for (size_t n = 0; n < 260 && from + n < out.size(); ++n) {
      out[from + n] +=
          static_cast<float>(loudness * filter.band(noise(random)) * std::exp(-static_cast<double>(n) / 55));
    }
  }
  return out;
}

// A bubble: the pitch springs up while it fades.
Samples pop(const Stroke& stroke, Random&) {
  Samples out = silence(.16);
  double phase = 0;
  for (size_t i = 0; i < out.size(); ++i) {
    const double t = static_cast<double>(i) / kSamplesPerSecond;
    // Rises from 0.6 to 1.7 times the stroke's pitch within 0.07 seconds and then stays there.
    phase += kFullTurn * stroke.hz * (0.6 + 1.1 * std::min(1.0, t / .07)) / kSamplesPerSecond;
    out[i] = static_cast<float>(.8 * stroke.force * std::min(1.0, t * 500) * std::exp(-t * 38) * std::sin(phase));
  }
  return out;
}

Samples bird(const Stroke& stroke, Random& random) {
  Samples out = silence(stroke.seconds + .02);
  // Half a second holds 5 calls that begin 0.1 seconds apart. In short strokes the calls can
  // overlap, which is why they are added to the buffer.
  const int calls = 2 + static_cast<int>(stroke.seconds * 7);
  for (int call = 0; call < calls; ++call) {
    const double from = stroke.seconds * call / calls, length = .05 + .04 * random.unit(),
                 bend = .75 + .5 * random.unit();
    double phase = 0;
    for (size_t n = 0; n < static_cast<size_t>(length * kSamplesPerSecond); ++n) {
      const size_t index = static_cast<size_t>(from * kSamplesPerSecond) + n;
      if (index >= out.size()) break;
      const double t = static_cast<double>(n) / kSamplesPerSecond / length;
      phase += kFullTurn * stroke.hz * (1 + (bend - 1) * t + .05 * std::sin(t * 40)) / kSamplesPerSecond;
      // `t` stays below 1, so the sine under the power is not negative; a negative one would give
      // no number at all.
      out[index] +=
          static_cast<float>(.35 * stroke.force * std::pow(std::sin(std::numbers::pi * t), 1.5) * std::sin(phase));
    }
  }
  return out;
}

Samples step(const Stroke& stroke, Random& random) {
  Samples out = hiss(.07, stroke.hz * 1.6, stroke.hz, 1.1, .06, stroke.force * .8, random);
  // The kick uses neither pitch nor length, so those values don't matter. Its buffer is 0.28
  // seconds long against the 0.07 of the hiss, which is what lets the loop below index it without
  // a check.
  const Samples heel = kick({0, .1, stroke.force * .25}, random);
  for (size_t i = 0; i < out.size(); ++i) out[i] += heel[i];
  return out;
}

// Wind and sea: the same noise, opened and closed slowly by two waves that never coincide.
Samples breeze(const Stroke& stroke, Random& random) {
  Samples out = silence(stroke.seconds);
  Filter low(stroke.hz, .6), high(stroke.hz * 2.7, .9);
  const double shift = random.unit() * kFullTurn;
  for (size_t i = 0; i < out.size(); ++i) {
    const double t = static_cast<double>(i) / static_cast<double>(out.size()) * kFullTurn;
    // Ranges from 0.1 to 1, so the wind never stops completely.
    const double breath = .55 + .3 * std::sin(3 * t + shift) + .15 * std::sin(7 * t);  // whole turns: it can loop
    if (i % 64 == 0) low.tune(stroke.hz * (.7 + .6 * breath), .6);
    const double n = noise(random);
    // The high band is multiplied by `breath` twice, so gusts get brighter as well as louder.
    out[i] = static_cast<float>(stroke.force * breath * (1.6 * low.band(n) + .35 * breath * high.band(n)));
  }
  return out;
}

Samples sparks(const Stroke& stroke, Random& random) {
  Samples out = hiss(stroke.seconds, stroke.hz * 2, stroke.hz, .7, .02, stroke.force * .5, random);
  const Samples boom = kick({0, .2, stroke.force * .7}, random);
  // Needs both limits, since the stroke may be shorter or longer than the boom.
  for (size_t i = 0; i < boom.size() && i < out.size(); ++i) out[i] += boom[i];
  for (int i = 0; i < static_cast<int>(stroke.seconds * 40); ++i) {
    // The first tenth is left to the boom. Sparks near the end are cut off with the buffer.
    const auto from = static_cast<size_t>((.1 + .9 * random.unit()) * static_cast<double>(out.size()));
    const Samples spark = struckBody({stroke.hz * (6 + 8 * random.unit()), .1, .3}, {{1, .12, .06}}, .3, random);
    for (size_t n = 0; n < spark.size() && from + n < out.size(); ++n)
      out[from + n] += spark[n] * static_cast<float>(stroke.force * .5);
  }
  return out;
}

struct Named {
  std::string_view name;
  Instrument voice;
};
// These names are what `findInstrument` accepts. A new voice needs the same signature as the
// others and an entry here.
constexpr Named kInstruments[] = {{"marimba", marimba}, {"thumb", thumb}, {"guitar", guitar}, {"bass", bass},
                                  {"pad", pad},         {"brush", brush}, {"kick", kick},     {"bell", bell},
                                  {"cup", cup},         {"wood", wood},   {"paper", paper},   {"pop", pop},
                                  {"whoosh", whoosh},   {"bird", bird},   {"step", step},     {"breeze", breeze},
                                  {"sparks", sparks},   {"flute", flute}, {"reed", reed},     {"clap", clap}};

}  // namespace

// The name must match exactly, including case. An unknown one gives null, which the caller has to
// check before calling the voice.
Instrument findInstrument(std::string_view name) {
  for (const Named& instrument : kInstruments)
    if (instrument.name == name) return instrument.voice;
  return nullptr;
}

// The guitar's buffer begins with the scrape of the finger, so its tone comes this much after the
// first sample. To put the tone on a beat, the sound has to start earlier by this time.
double secondsBeforeTone(Instrument voice) { return voice == guitar ? kReleaseSeconds : 0; }

// In the order of the table. The views point to string literals, so they stay valid as long as the
// program runs.
std::vector<std::string_view> instrumentNames() {
  std::vector<std::string_view> names;
  for (const Named& instrument : kInstruments) names.push_back(instrument.name);
  return names;
}

}  // namespace engine
