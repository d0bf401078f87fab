#include "engine/sound/al/speakers.h"

#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <unordered_map>

#include "base/io/files.h"
#include "base/tasks/clock.h"

namespace engine::al {

namespace {

int formatOf(const SoundFormat& format) { return format.channels == 2 ? AL_FORMAT_STEREO16 : AL_FORMAT_MONO16; }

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

// A clip in the sound card's memory.
struct Samples {
  ALuint buffer = 0;
  Ref<const AudioClip> clip;
};

class Playing {
 public:
  Playing(const VoiceState& voice, ALuint buffer) : take_(voice.take), loop_(voice.loop) {
    alGenSources(1, &source_);
    alSourcei(source_, AL_SOURCE_RELATIVE, AL_TRUE);
    if (buffer) {
      alSourcei(source_, AL_BUFFER, static_cast<ALint>(buffer));
      alSourcei(source_, AL_LOOPING, voice.loop);
      // A clip that had to be unpacked first starts slightly late, but from its beginning.
      if (voice.time > 0.15f) alSourcef(source_, AL_SEC_OFFSET, std::min(voice.time, voice.clip->length() - 0.001f));
    } else {
      decoder_ = voice.clip->open();
      alGenBuffers(kParts, parts_);
      free_.assign(std::begin(parts_), std::end(parts_));
    }
    change(voice);
    decoder_ ? refill(voice.time) : alSourcePlay(source_);
  }
  ~Playing() {
    alSourceStop(source_);
    alSourcei(source_, AL_BUFFER, 0);
    alDeleteSources(1, &source_);
    if (decoder_) alDeleteBuffers(kParts, parts_);
  }
  Playing(const Playing&) = delete;

  uint32_t take() const { return take_; }
  bool left = false;  // the voice has stopped

  void change(const VoiceState& voice) {
    if (voice.gain != gain_) alSourcef(source_, AL_GAIN, gain_ = voice.gain);
    if (voice.pitch != pitch_) alSourcef(source_, AL_PITCH, std::clamp(pitch_ = voice.pitch, 0.01f, 8.0f));
    if (voice.loop != loop_ && !decoder_) alSourcei(source_, AL_LOOPING, voice.loop);
    loop_ = voice.loop;
  }

  void hold(bool paused) {
    if (paused) return alSourcePause(source_);
    ALint state = 0;
    alGetSourcei(source_, AL_SOURCE_STATE, &state);
    if (state == AL_PAUSED) alSourcePlay(source_);  // one that had stopped would repeat what was heard already
  }

  void refill(float time) {
    if (!decoder_) return;
    ALint used = 0, queued = 0, state = 0;
    alGetSourcei(source_, AL_BUFFERS_PROCESSED, &used);
    for (; used > 0; --used) alSourceUnqueueBuffers(source_, 1, &free_.emplace_back());
    alGetSourcei(source_, AL_BUFFERS_QUEUED, &queued);
    if (queued == 0) catchUp(time);
    // The first part is needed at once.
    while (!free_.empty() && (queued == 0 || decoder_->ready()) && fill(free_.back())) free_.pop_back(), ++queued;
    alGetSourcei(source_, AL_SOURCE_STATE, &state);
    // It also stops when it runs out of data during a long frame.
    if ((state == AL_INITIAL || state == AL_STOPPED) && queued > 0) alSourcePlay(source_);
  }

  // Whether a stopped voice must keep its source for now. Near the end of a clip it plays out, as our clock and the
  // card's differ slightly. Earlier, it is muted for some frames first: stopping a sound abruptly clicks.
  bool staysYet() {
    if (nearlyOver()) return true;
    if (silentFor_++ == 0) alSourcef(source_, AL_GAIN, 0);
    return silentFor_ < 4;
  }

 private:
  static constexpr int kParts = 4;

  bool nearlyOver() const {
    ALint state = 0, offset = 0, buffer = 0, bytes = 0, channels = 1, rate = 44100;
    alGetSourcei(source_, AL_SOURCE_STATE, &state);
    if (state != AL_PLAYING || loop_ || decoder_) return false;
    alGetSourcei(source_, AL_SAMPLE_OFFSET, &offset);
    alGetSourcei(source_, AL_BUFFER, &buffer);
    alGetBufferi(static_cast<ALuint>(buffer), AL_SIZE, &bytes);
    alGetBufferi(static_cast<ALuint>(buffer), AL_CHANNELS, &channels);
    alGetBufferi(static_cast<ALuint>(buffer), AL_FREQUENCY, &rate);
    return bytes / (2 * std::max(channels, 1)) - offset < rate / 5;
  }

  // Continues where the sound should be by now: when it begins, and when it ran out of data during a long frame.
  void catchUp(float time) {
    const auto now = static_cast<int64_t>(time * static_cast<float>(decoder_->format().rate));
    if (now > read_) decoder_->seek(read_ = now);
    swells_ = read_ > 0;
  }

  // False after the end.
  bool fill(ALuint part) {
    const SoundFormat& format = decoder_->format();
    const int wanted = format.rate / 3;
    std::vector<int16_t> samples(static_cast<size_t>(wanted * format.channels));
    int got = 0;
    while (got < wanted) {
      const int more = decoder_->read(samples.data() + got * format.channels, wanted - got);
      got += more;
      read_ += more;
      if (more > 0) continue;
      if (!loop_ || read_ == 0) break;  // a damaged file may hold no sound at all
      decoder_->seek(read_ = 0);
    }
    if (got == 0) return false;
    const int swell = std::exchange(swells_, false) ? std::min(got, format.rate / 50) * format.channels : 0;
    for (int i = 0; i < swell; ++i) {
      int16_t& sample = samples[static_cast<size_t>(i)];
      sample = static_cast<int16_t>(sample * i / swell);
    }
    alBufferData(part, formatOf(format), samples.data(), got * format.channels * 2, format.rate);
    alSourceQueueBuffers(source_, 1, &part);
    return true;
  }

  ALuint source_ = 0, parts_[kParts] = {};
  std::vector<ALuint> free_;               // parts that are not queued
  std::unique_ptr<SoundDecoder> decoder_;  // of long sounds
  int64_t read_ = 0;                       // frames of the clip that were queued
  bool swells_ = false;                    // the next part begins within a note, which would click
  uint32_t take_;
  bool loop_;
  float gain_ = -1, pitch_ = -1;
  int silentFor_ = 0;  // frames since it was muted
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
  ALCdevice* device = nullptr;
  // If the library supports it, the device is paused: it then mixes no silence and causes no wake-ups.
  LPALCDEVICEPAUSESOFT rest = nullptr;
  LPALCDEVICERESUMESOFT wake = nullptr;
  ALCcontext* context = nullptr;
  std::string outletsThen;  // `outlets` at the last failed attempt
  base::TimeSpan looked;
  std::unordered_map<uint64_t, std::unique_ptr<Playing>> playing;  // by source
  std::unordered_map<uint64_t, Samples> samples;                   // by clip
  std::vector<std::unique_ptr<Playing>> ringing;

  bool canPlay(const AudioClip& clip) const {
    if (clip.isLong() || clip.loaded() || samples.contains(clip.id())) return true;
    clip.prepare();
    return false;
  }

  ALuint bufferOf(const AudioClip& clip) {
    if (clip.isLong()) return 0;
    Samples& held = samples[clip.id()];
    if (!held.buffer) {
      alGenBuffers(1, &held.buffer);
      const auto& data = clip.samples();
      alBufferData(held.buffer, formatOf(clip.format()), data.data(), static_cast<ALsizei>(data.size() * 2),
                   clip.format().rate);
      held.clip = &clip;
    }
    return held.buffer;
  }

  void leave(std::unique_ptr<Playing> voice) {
    if (voice->staysYet()) ringing.push_back(std::move(voice));
  }

  void open() {
    const Hush hush;
    device = alcOpenDevice(nullptr);
    if (device && alcIsExtensionPresent(device, "ALC_SOFT_pause_device")) {
      rest = reinterpret_cast<LPALCDEVICEPAUSESOFT>(alcGetProcAddress(device, "alcDevicePauseSOFT"));
      wake = reinterpret_cast<LPALCDEVICERESUMESOFT>(alcGetProcAddress(device, "alcDeviceResumeSOFT"));
    }
    // Many sounds at once must not distort. By default, the library leaves that to sound servers, which cut peaks off.
    constexpr ALCint kLimited[] = {ALC_OUTPUT_LIMITER_SOFT, ALC_TRUE, 0};
    const bool limits = device && alcIsExtensionPresent(device, "ALC_SOFT_output_limiter");
    context = device ? alcCreateContext(device, limits ? kLimited : nullptr) : nullptr;
    if (context) alcMakeContextCurrent(context);
    if (!context) outletsThen = outlets();
  }

  void close() {
    if (context) {
      playing.clear();
      ringing.clear();
      for (auto& [id, held] : samples) alDeleteBuffers(1, &held.buffer);
      samples.clear();
      alcMakeContextCurrent(nullptr);
      alcDestroyContext(context);
    }
    if (device) alcCloseDevice(device);
    device = nullptr;
    context = nullptr;
    rest = nullptr;
    wake = nullptr;
  }

  // Reopens the sound output when a headset is pulled out or a card appears. The voices resume by themselves, each at
  // its position.
  void changeDevice() {
    constexpr base::TimeSpan kLook{base::TimeSpan::kSecond};
    const base::TimeSpan now = base::steadyNow();
    if (now - looked < kLook) return;
    looked = now;
    ALCint connected = 1;
    if (context && alcIsExtensionPresent(device, "ALC_EXT_disconnect"))
      alcGetIntegerv(device, ALC_CONNECTED, 1, &connected);
    if (context ? connected != 0 : outlets() == outletsThen) return;
    close();
    open();
  }
};

Speakers::Speakers() : inner_(std::make_unique<Inner>()) { inner_->open(); }
Speakers::~Speakers() { inner_->close(); }

bool Speakers::silent() const { return !inner_->context; }

void Speakers::play(std::span<const VoiceState> voices) {
  inner_->changeDevice();
  if (silent()) return;
  std::erase_if(inner_->ringing, [](const auto& voice) { return !voice->staysYet(); });
  for (auto& [id, voice] : inner_->playing) voice->left = true;
  for (const VoiceState& state : voices) {
    if (!inner_->canPlay(*state.clip)) continue;
    if (state.gain <= 0 && state.clip->isLong()) continue;  // muted music costs nothing, and resumes at its position
    auto& voice = inner_->playing[state.id];
    if (!voice || voice->take() != state.take) {
      if (voice) inner_->leave(std::move(voice));
      voice = std::make_unique<Playing>(state, inner_->bufferOf(*state.clip));
    }
    voice->left = false;
    voice->change(state);
    voice->refill(state.time);
  }
  for (auto at = inner_->playing.begin(); at != inner_->playing.end();) {
    if (at->second->left) {
      inner_->leave(std::move(at->second));
      at = inner_->playing.erase(at);
    } else {
      ++at;
    }
  }
  if (inner_->playing.empty() && inner_->ringing.empty()) {  // no source uses the buffers now
    std::erase_if(inner_->samples, [](auto& entry) {
      if (entry.second.clip) return false;
      alDeleteBuffers(1, &entry.second.buffer);
      return true;
    });
  }
}

void Speakers::pause(bool paused) {
  if (silent()) return;
  if (!paused && inner_->wake) inner_->wake(inner_->device);
  for (const auto& [id, voice] : inner_->playing) voice->hold(paused);
  if (paused) inner_->ringing.clear();
  if (paused && inner_->rest) inner_->rest(inner_->device);
}

}  // namespace engine::al
