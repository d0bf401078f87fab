#include "engine/sound/card/speakers.h"

#include <SDL.h>
#include <fcntl.h>
#include <pulse/pulseaudio.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <filesystem>

#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "engine/device/preferences.h"
#include "engine/sound/mixdown.h"

namespace engine {

namespace {

// Silences the console while it lives: without a sound card, the audio libraries print long lists of where they looked.
class StderrSilencer {
 public:
  StderrSilencer() : console_(dup(STDERR_FILENO)) {
    const int nowhere = open("/dev/null", O_WRONLY | O_CLOEXEC);
    if (console_ >= 0 && nowhere >= 0) dup2(nowhere, STDERR_FILENO);
    if (nowhere >= 0) close(nowhere);
  }
  ~StderrSilencer() {
    if (console_ < 0) return;
    dup2(console_, STDERR_FILENO);
    close(console_);
  }
  StderrSilencer(const StderrSilencer&) = delete;

 private:
  int console_;
};

// The available sound outputs, as far as files show them: changes when a card or a sound server appears. Asking the
// library itself would be slow every time.
std::string soundDevices() {
  std::string found;
  std::error_code error;
  for (const auto& file : std::filesystem::directory_iterator("/dev/snd", error)) found += file.path().string() + " ";
  const char* folder = std::getenv("XDG_RUNTIME_DIR");
  for (const char* server : {"pulse/native", "pipewire-0"}) {
    if (folder && ::access(base::joinPath(folder, server).c_str(), F_OK) == 0) found += server;
  }
  return found;
}

// The library crashes when it meets such a sound server, so ask the server first. False if there is no server.
bool isServerWithoutOutput() {
  const std::unique_ptr<pa_mainloop, void (*)(pa_mainloop*)> loop(pa_mainloop_new(), pa_mainloop_free);
  const std::unique_ptr<pa_context, void (*)(pa_context*)> server(
      pa_context_new(pa_mainloop_get_api(loop.get()), "City"), pa_context_unref);
  if (pa_context_connect(server.get(), nullptr, PA_CONTEXT_NOAUTOSPAWN, nullptr) < 0) return false;
  const auto runWhile = [&](const auto& isWaiting) {
    while (isWaiting() && pa_mainloop_iterate(loop.get(), true, nullptr) >= 0) {
    }
  };
  runWhile([&] {
    const pa_context_state_t state = pa_context_get_state(server.get());
    return PA_CONTEXT_IS_GOOD(state) && state != PA_CONTEXT_READY;
  });
  bool hasNone = false;
  const auto take = [](pa_context*, const pa_server_info* info, void* to) {
    *static_cast<bool*>(to) = info && !info->default_sink_name;
  };
  if (pa_operation* const answer = pa_context_get_server_info(server.get(), take, &hasNone)) {
    runWhile([&] { return pa_operation_get_state(answer) == PA_OPERATION_RUNNING; });
    pa_operation_unref(answer);
  }
  pa_context_disconnect(server.get());
  return hasNone;
}

}  // namespace

struct Speakers::Inner : std::enable_shared_from_this<Inner> {
  // A short buffer lets a touch be heard at once. If a busy processor often wakes the card's thread too late for it,
  // the sound crackles, and a long one replaces it.
  static constexpr int kShortBuffer = 768, kLongBuffer = 2048;             // samples: 17 and 46 ms
  static constexpr const char* kNeedsLongBuffer = "NeedsLongSoundBuffer";  // in the preferences, for the next start

  Mixdown mixdown;
  // A thread opens or closes the card: others must not use `card` and `devicesAtFailure` meanwhile.
  std::atomic<bool> isBusy{false};
  std::atomic<SDL_AudioDeviceID> card{0};
  std::atomic<int> buffer{preferences().has(kNeedsLongBuffer) ? kLongBuffer : kShortBuffer};
  std::string devicesAtFailure;         // `soundDevices` at the last failed attempt
  int attempts = 0, secondsToNext = 0;  // failed ones since then; until the next one
  int patienceMilliseconds = 1000;      // the first time, the audio libraries are loaded, too
  base::TimeSpan checkedAt;
  std::atomic<bool> isPaused{false};
  std::atomic<float> volume{1};    // 0 once a pause has faded the sound out
  std::atomic<Uint64> askedAt{0};  // when the card last asked: milliseconds of real time, as tests set the game's clock
  int64_t samplesGiven = 0;
  // Seconds of sound it was given minus the time: each gap lowers this for good. The highest value since the last look,
  // as the card may also ask late without a gap.
  static constexpr double kNeverAsked = -1e18;
  std::atomic<double> longestLead{kNeverAsked};
  double longestLeadBefore = kNeverAsked;
  double usualLead = kNeverAsked;  // the recent highest value, for the card's thread
  int gaps = 0;                    // rises with each second that had one, and falls slowly
  bool reopens = false;            // once the card is closed

  // The card asks for its next samples, on a thread of its own.
  void fillBuffer(float* to, size_t samples) {
    askedAt = SDL_GetTicks64();
    const double lead = static_cast<double>(samplesGiven) / kSamplesPerSecond - base::steadyNow().totalSeconds();
    longestLead = std::max<double>(longestLead, lead);
    if (lead < usualLead - lag()) {  // it had nothing left to play: after the gap, the sound would begin with a tick
      volume = 0;
      usualLead = lead;
    }
    // The clocks of the card and the system differ slightly.
    usualLead = std::max(lead, usualLead + (lead - usualLead) / 1024);
    samplesGiven += static_cast<int64_t>(samples);
    constexpr float kFallPerSample = 200.0f / kSamplesPerSecond,
                    kRisePerSample = 20.0f / kSamplesPerSecond;  // slowly, as sound servers skip the first samples
    float loudness = volume;
    const float target = isPaused ? 0 : 1;
    if (loudness == 0 && target == 0) {
      std::fill_n(to, 2 * samples, 0.0f);
      return;
    }
    const Stereo sound = mixdown.mix(samples);
    for (size_t i = 0; i < samples; ++i) {
      loudness = std::clamp(target, loudness - kFallPerSample, loudness + kRisePerSample);
      *to++ = sound.left[i] * loudness;
      *to++ = sound.right[i] * loudness;
    }
    volume = loudness;
  }

  double lag() const { return 2.0 * buffer / kSamplesPerSecond; }  // one buffer is played while the next one waits

  bool silent() const { return isBusy || !card; }

  // Opens the card, or closes it for a pause. A thread does it, as the library waits for as long as the sound server
  // hangs. The game waits only for a moment and then continues in silence.
  void setPaused(bool on) {
    const auto silencer = on ? nullptr : std::make_unique<StderrSilencer>();
    setPausedInBackground(on);
    for (int i = 0; i < patienceMilliseconds && isBusy; ++i) SDL_Delay(1);
    patienceMilliseconds = isBusy ? 20 : 500;  // while the sound server hangs, later calls wait only briefly
  }

  void setPausedInBackground(bool on) {
    isPaused = on;
    reopens = false;
    if (isBusy.exchange(true)) return;  // the thread will notice
    auto* const self = new std::shared_ptr<Inner>(shared_from_this());
    // Not std::thread: the library frees its data of a thread only if it has created the thread itself.
    SDL_Thread* const thread = SDL_CreateThread(&run, "sound card", self);
    if (thread) {
      SDL_DetachThread(thread);
    } else {
      run(self);
    }
  }

  static int run(void* argument) {
    static std::mutex library;  // it does not support opening and closing at the same time
    const std::lock_guard lock(library);
    const std::unique_ptr<std::shared_ptr<Inner>> self(static_cast<std::shared_ptr<Inner>*>(argument));
    Inner& inner = **self;
    bool closes = false;
    do {
      closes = inner.isPaused;
      if (closes) {
        inner.close();
      } else {
        inner.open();
      }
      inner.isBusy = false;
    } while (inner.isPaused != closes && !inner.isBusy.exchange(true));
    return 0;
  }

  void open() {
    if (card) return;
    SDL_AudioSpec wanted{};
    wanted.freq = kSamplesPerSecond;
    wanted.format = AUDIO_F32SYS;
    wanted.channels = 2;
    wanted.samples = static_cast<Uint16>(buffer);
    wanted.userdata = this;
    wanted.callback = [](void* self, Uint8* to, int bytes) {
      static_cast<Inner*>(self)->fillBuffer(reinterpret_cast<float*>(to),
                                            static_cast<size_t>(bytes) / (2 * sizeof(float)));
    };
    longestLead = longestLeadBefore = kNeverAsked;
    askedAt = SDL_GetTicks64();
    if (!isServerWithoutOutput() && SDL_InitSubSystem(SDL_INIT_AUDIO) == 0) {
      card = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
      if (card) return SDL_PauseAudioDevice(card, 0);
      SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }
    devicesAtFailure = soundDevices();
  }

  // After fading out: an abrupt end would click.
  void close() {
    if (!card) return;
    if (works()) {
      constexpr int kMaxWaitMilliseconds = 100;  // in case the card has just been pulled out
      for (int i = 0; i < kMaxWaitMilliseconds && volume > 0; ++i) SDL_Delay(1);
      SDL_Delay(static_cast<Uint32>(1000 * lag()));  // until that was heard: a sound server drops the rest
    }
    SDL_CloseAudioDevice(card);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    card = 0;
  }

  bool works() const { return SDL_GetAudioDeviceStatus(card) != SDL_AUDIO_STOPPED; }

  // Reopens the sound output when a headset is pulled out, a card appears, or the buffer is too short.
  void checkCard() {
    constexpr base::TimeSpan kBetweenChecks{base::TimeSpan::kSecond};
    const base::TimeSpan now = base::steadyNow();
    if (isBusy || (!reopens && now - checkedAt < kBetweenChecks)) return;
    checkedAt = now;
    if (card) {
      if (works() && !lengthenBufferIfCrackling()) return;
      setPausedInBackground(true);  // closing takes too long for a frame
      reopens = true;
      return;
    }
    if (!reopens && !beginAttemptIfDue()) return;
    mixdown.clear();  // the voices have moved on since
    setPaused(false);
  }

  // If gaps come more often than every eight seconds, chooses the long buffer. True if that is new.
  bool lengthenBufferIfCrackling() {
    constexpr int kGapWeight = 8;
    constexpr double kMinGapSeconds = .002;  // the clocks of the card and the system differ by less
    const double lead = longestLead.exchange(kNeverAsked), before = std::exchange(longestLeadBefore, lead);
    gaps = lead > kNeverAsked && lead < before - kMinGapSeconds ? gaps + kGapWeight : std::max(gaps - 1, 0);
    if (gaps < 3 * kGapWeight || buffer == kLongBuffer) return false;
    buffer = kLongBuffer;
    preferences().set(kNeedsLongBuffer, 1);
    return true;
  }

  // True if a card has appeared, or the next attempt is due. The card may not be ready at once, or another program may
  // use it, so attempts follow after 1, 2, 4 … 64 seconds. Call it once a second.
  bool beginAttemptIfDue() {
    const std::string found = soundDevices();
    if (found != devicesAtFailure) {
      attempts = 0;
    } else if (found.empty() || --secondsToNext > 0) {
      return false;
    }
    secondsToNext = 1 << std::min(attempts++, 6);
    return true;
  }
};

Speakers::Speakers() : inner_(std::make_shared<Inner>()) { inner_->setPaused(false); }
Speakers::~Speakers() {
  inner_->setPaused(true);
  inner_->mixdown.clear();  // the sound server may respond after all, while the program ends
}

bool Speakers::silent() const { return inner_->silent(); }
bool Speakers::opening() const { return inner_->isBusy; }
double Speakers::lag() const { return inner_->lag(); }

void Speakers::play(std::span<const VoiceState> voices) {
  inner_->checkCard();
  if (silent()) return;
  // If the sound server hangs, nothing is mixed: the voices would never end and fill the memory.
  constexpr Uint64 kHangsAfterMilliseconds = 1000;
  if (inner_->askedAt + kHangsAfterMilliseconds < SDL_GetTicks64()) return inner_->mixdown.clear();
  inner_->mixdown.play(voices);
}

// The card is closed during a pause: it would wake the processor a hundred times a second to play silence.
void Speakers::setPaused(bool paused) { inner_->setPaused(paused); }

}  // namespace engine
