#include "engine/sound/card/speakers.h"

#include <SDL.h>
#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <filesystem>

#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "engine/sound/mixdown.h"

namespace engine {

namespace {

// Silences the console while it lives: without a sound card, the audio libraries print long lists of where they looked.
class Hush {
 public:
  Hush() : console_(dup(STDERR_FILENO)) {
    const int nowhere = open("/dev/null", O_WRONLY | O_CLOEXEC);
    if (console_ >= 0 && nowhere >= 0) dup2(nowhere, STDERR_FILENO);
    if (nowhere >= 0) close(nowhere);
  }
  ~Hush() {
    if (console_ < 0) return;
    dup2(console_, STDERR_FILENO);
    close(console_);
  }
  Hush(const Hush&) = delete;

 private:
  int console_;
};

// The available sound outputs, as far as files show them: changes when a card or a sound server appears. Asking the
// library itself would be slow every time.
std::string outlets() {
  std::string found;
  std::error_code error;
  for (const auto& file : std::filesystem::directory_iterator("/dev/snd", error)) found += file.path().string() + " ";
  const char* folder = std::getenv("XDG_RUNTIME_DIR");
  for (const char* server : {"pulse/native", "pipewire-0"}) {
    if (folder && ::access(base::joinPath(folder, server).c_str(), F_OK) == 0) found += server;
  }
  return found;
}

}  // namespace

struct Speakers::Inner {
  Mixdown mixdown;
  SDL_AudioDeviceID card = 0;
  std::string outletsThen;  // `outlets` at the last failed attempt
  base::TimeSpan looked;
  std::atomic<bool> paused{false};
  std::atomic<float> volume{1};  // 0 once a pause has faded the sound out

  // The card asks for its next samples, on a thread of its own.
  void answer(float* to, size_t samples) {
    constexpr float kFades = 200.0f / kRate;
    float loud = volume;
    const float target = paused ? 0 : 1;
    if (loud == 0 && target == 0) return std::fill_n(to, 2 * samples, 0.0f), void();
    const Stereo heard = mixdown.mix(samples);
    for (size_t i = 0; i < samples; ++i) {
      loud = std::clamp(target, loud - kFades, loud + kFades);
      *to++ = heard.left[i] * loud;
      *to++ = heard.right[i] * loud;
    }
    volume = loud;
  }

  void open() {
    const Hush hush;
    SDL_AudioSpec wanted{};
    wanted.freq = kRate;
    wanted.format = AUDIO_F32SYS;
    wanted.channels = 2;
    wanted.samples = 2048;  // 46 ms: more would lag behind a touch, fewer crackle while the processor draws
    wanted.userdata = this;
    wanted.callback = [](void* self, Uint8* to, int bytes) {
      static_cast<Inner*>(self)->answer(reinterpret_cast<float*>(to), static_cast<size_t>(bytes) / (2 * sizeof(float)));
    };
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) == 0) {
      card = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
      if (card) return SDL_PauseAudioDevice(card, 0);
      SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }
    outletsThen = outlets();
  }

  void close() {
    if (!card) return;
    SDL_CloseAudioDevice(card);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    card = 0;
  }

  // Reopens the sound output when a headset is pulled out or a card appears.
  void changeCard() {
    constexpr base::TimeSpan kLook{base::TimeSpan::kSecond};
    const base::TimeSpan now = base::steadyNow();
    if (now - looked < kLook) return;
    looked = now;
    if (card ? SDL_GetAudioDeviceStatus(card) != SDL_AUDIO_STOPPED : outlets() == outletsThen) return;
    close();
    mixdown.clear();  // the voices have moved on since
    open();
  }
};

Speakers::Speakers() : inner_(std::make_unique<Inner>()) { inner_->open(); }
Speakers::~Speakers() { inner_->close(); }

bool Speakers::silent() const { return !inner_->card; }

void Speakers::play(std::span<const VoiceState> voices) {
  inner_->changeCard();
  if (!silent()) inner_->mixdown.play(voices);
}

// The card is closed during a pause: it would wake the processor a hundred times a second to play silence.
void Speakers::pause(bool paused) {
  inner_->paused = paused;
  if (!paused) {
    if (silent()) inner_->open();
    return;
  }
  constexpr int kPatience = 100;  // in case the card has just been pulled out
  for (int i = 0; i < kPatience && !silent() && inner_->volume > 0; ++i) SDL_Delay(1);
  inner_->close();
}

}  // namespace engine
