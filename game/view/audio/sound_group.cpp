/*
 * Plays the sounds of one kind on a fixed set of voices, each with its own audio source. A caller
 * asks FreeVoiceFor() whether the sound may start, chooses a voice, for instance with
 * ChooseVoice(), and hands it to Start(), which picks a file and sets up the source. Group volume
 * and fades both take effect through apply(), and Update() must run regularly for fades to advance
 * and for fading voices to stop. Voices point to their sound records, so the records must outlive
 * their use here.
 */
#include "game/view/audio/sound_group.h"

#include <algorithm>

#include "base/data/random.h"
#include "engine/device/console.h"
#include "engine/scene/frame_time.h"

namespace game {

namespace {
constexpr int kUsualCopies = 2;
}

// Tries the name as it is, then below "Sounds/". The result is null if neither can be loaded,
// which Start() relies on to try the F major version first.
engine::Ref<engine::AudioClip> GetAudioClip(const std::string& file, CachePolicy policy) {
  constexpr const char* kGroup = "AssetGroupAudio";
  const auto clip = JXAssetManager::Load<engine::AudioClip>(file, policy, kGroup);
  return clip ? clip : JXAssetManager::Load<engine::AudioClip>("Sounds/" + file, policy, kGroup);
}

SoundGroup::SoundGroup(engine::SceneObject& object, int voices) : voices_(static_cast<size_t>(voices)) {
  for (Voice& voice : voices_) voice.source = object.add<engine::AudioSource>();
}

bool SoundGroup::IsPlaying() const {
  return std::any_of(voices_.begin(), voices_.end(), [](const Voice& voice) { return voice.IsPlaying(); });
}

bool SoundGroup::IsPlaying(std::string_view id, bool countsEnding) const {
  return std::any_of(voices_.begin(), voices_.end(), [&](const Voice& voice) {
    return voice.IsPlaying() && voice.sound && voice.sound->id == id && (countsEnding || !voice.isEnding);
  });
}

// Counts the playing copies, including those that are fading out. With a limit of 2 and copies
// from frames 10 and 20, the one from frame 10 is stopped, or the one from frame 20 if
// killNewestIfMaxReached is set.
bool SoundGroup::FreeVoiceFor(const ProtoSound& sound) {
  const int64_t now = engine::frameTime().frame;
  Voice *oldest = nullptr, *newest = nullptr;
  int copies = 0;
  for (Voice& voice : voices_) {
    if (!voice.IsPlaying() || !voice.sound || voice.sound->id != sound.id) continue;
    if (voice.startedInFrame >= now) return false;  // started in this frame already: play it only once
    ++copies;
    if (!oldest || voice.startedInFrame < oldest->startedInFrame) oldest = &voice;
    if (!newest || voice.startedInFrame >= newest->startedInFrame) newest = &voice;
  }
  const int maxCopies = sound.maxSimultaneousVoices < 1 ? kUsualCopies : sound.maxSimultaneousVoices;
  // The limit is at least 1, so reaching it means that a copy was found and neither pointer is
  // null.
  if (copies >= maxCopies) Stop(sound.killNewestIfMaxReached ? *newest : *oldest);
  return true;
}

// An idle voice wins at once. Otherwise the lowest priority below the new sound's is taken, and
// among equals the latest start: for a sound of priority 2, voices with priorities 1, 3 and 1 from
// frames 5, 6 and 9 give the third. Equal priority never displaces a voice.
SoundGroup::Voice* SoundGroup::ChooseVoice(const ProtoSound& sound) {
  Voice* chosen = nullptr;
  const auto rank = [](const Voice& voice) { return voice.sound ? voice.sound->priority : 0; };
  for (Voice& voice : voices_) {
    if (!voice.IsPlaying()) return &voice;
    if (rank(voice) >= sound.priority) continue;
    if (!chosen || rank(voice) < rank(*chosen) ||
        (rank(voice) == rank(*chosen) && voice.startedInFrame > chosen->startedInFrame))
      chosen = &voice;
  }
  return chosen;
}

// Plays the files in random order: each once before any is repeated, and none twice in a row.
const std::string& SoundGroup::pickFile(const ProtoSound& sound) {
  const auto& files = sound.soundFiles;
  auto& [unplayed, last] = shuffles_[sound.id];
  if (std::ranges::any_of(unplayed, [&](size_t file) { return file >= files.size(); }))
    unplayed.clear();  // a new record
  const bool isNew = unplayed.empty();
  for (size_t file = 0; isNew && file < files.size(); ++file) unplayed.push_back(file);
  const bool excludesLast = isNew && files.size() > 1 && last < files.size();
  // Moves the last file to the end, where the draw does not reach it. With 4 files and last = 1,
  // the list becomes 0, 3, 2, 1 and the draw is among the first three.
  if (excludesLast) std::swap(unplayed[last], unplayed.back());
  // The music of a session begins with a piece from the first half of the list: the lively ones.
  const bool begins = sound.group == ProtoSoundGroup::music && last == SIZE_MAX;
  // For the first music, 5 files give (5 + 1) / 2 = 3 candidates. Rounding up keeps at least one
  // when there is a single file.
  const size_t among = begins ? (unplayed.size() + 1) / 2 : unplayed.size() - excludesLast;
  // The drawn entry is overwritten with the list's last one, which is then popped, so removal
  // needs no shifting.
  last = std::exchange(unplayed[base::random().index(among)], unplayed.back());
  unplayed.pop_back();
  return files[last];
}

SoundGroup::Voice* SoundGroup::Start(Voice& voice, const ProtoSound& sound, const PlayOptions& options) {
  if (!voice.source || sound.soundFiles.empty()) return nullptr;
  if (sound.throwawayChance > 0 && sound.throwawayChance >= base::random().between(1, 100)) return nullptr;
  const std::string& file = options.usesAnyFile ? pickFile(sound) : sound.soundFiles.front();
  auto clip = options.prefersFMajor ? GetAudioClip(file + kFMajorSuffix) : nullptr;
  if (!clip) clip = GetAudioClip(file);
  if (!clip) {
    engine::writeConsole(engine::ConsoleKind::Error, " Audio Clip : " + file + " is invalid!\n", "SoundGroup");
    return nullptr;
  }
  // The former sound is stopped only now, so it plays on if the new one fails for one of the
  // reasons above.
  Stop(voice);
  // Resets all but the source, so that no fade, callback or isEnding flag of the former sound
  // carries over.
  voice = {.source = voice.source, .sound = &sound, .startedInFrame = engine::frameTime().frame};
  // Keeps the range valid when volumeMax is below volumeMin: the volume is then volumeMin.
  const float randomVolume = base::random().between(sound.volumeMin, std::max(sound.volumeMin, sound.volumeMax));
  voice.ownVolume = std::clamp(options.volume < 0 ? randomVolume : options.volume, 0.0f, 1.0f);
  voice.source->clip = clip;
  voice.source->loop = sound.loop && options.loops;
  voice.source->pitch = options.pitch;
  voice.source->outlet = options.outlet;
  voice.source->mute = isMuted_;
  if (options.fadeIn > 0) {
    voice.level = 0;
    Fade(voice, 1, options.fadeIn);
  }
  // Comes before play(), so that the sound does not begin at the voice's former volume.
  apply(voice);
  voice.source->play();
  return &voice;
}

void SoundGroup::apply(Voice& voice) const {
  // Positional sounds are silent, as nothing moves them yet.
  if (voice.source)
    voice.source->volume = voice.sound && voice.sound->is3D ? 0 : voice.ownVolume * volume_ * voice.level;
}

// Begins at the current level, so a fade that replaces another one does not jump. The replaced
// fade's callback is dropped without being called.
void SoundGroup::Fade(Voice& voice, float level, float seconds, Callback onFaded) {
  voice.fadeFrom = voice.level;
  voice.fadeTo = level;
  voice.fadeSeconds = std::max(seconds, 1e-6f);  // 0: in the next frame
  voice.fadedSeconds = 0;
  voice.onFaded = std::move(onFaded);
}

void SoundGroup::Stop(Voice& voice, float fadeSeconds) {
  if (fadeSeconds > 0 && voice.IsPlaying()) {
    voice.isEnding = true;
    // The callback refers to the voice itself, so voices_ must not be resized while a fade is
    // running.
    return Fade(voice, 0, fadeSeconds, [&voice] { Stop(voice); });
  }
  voice.onFaded = nullptr;
  voice.fadeSeconds = 0;
  if (voice.source) voice.source->stop();
}

// Compares files, not ids: two records match if their lists are equally long and have the same
// file at the same position. So {a, b} matches {c, b}, but not {b, a}. Voices that are already
// ending are passed over, so their fade is not restarted.
bool SoundGroup::Stop(const ProtoSound& sound, float fadeSeconds) {
  for (Voice& voice : voices_) {
    if (!voice.IsPlaying() || !voice.sound || voice.isEnding) continue;
    const auto &theirs = voice.sound->soundFiles, &ours = sound.soundFiles;
    bool sharesFile = false;
    for (size_t i = 0; theirs.size() == ours.size() && i < ours.size(); ++i) sharesFile |= theirs[i] == ours[i];
    if (!sharesFile) continue;
    Stop(voice, fadeSeconds);
    return true;
  }
  return false;
}

void SoundGroup::SetVolume(float volume) {
  volume_ = volume;
  for (Voice& voice : voices_) apply(voice);
}

void SoundGroup::SetMute(bool isMuted) {
  // Kept for later sounds too, as Start() copies it to the source. Muted voices keep running.
  isMuted_ = isMuted;
  for (Voice& voice : voices_) {
    if (voice.source) voice.source->mute = isMuted;
  }
}

void SoundGroup::Update(float seconds) {
  for (Voice& voice : voices_) {
    if (voice.fadeSeconds <= 0) continue;
    voice.fadedSeconds += seconds;
    const float share = std::clamp(voice.fadedSeconds / voice.fadeSeconds, 0.0f, 1.0f);
    // Linear between the two levels: a fade from 1 to 0 in 0.5 s is at 0.8 after 0.1 s.
    voice.level = voice.fadeFrom + (voice.fadeTo - voice.fadeFrom) * share;
    apply(voice);
    if (share < 1) continue;
    // Cleared before the callback, which may begin a new fade on this voice.
    voice.fadeSeconds = 0;
    // Moved to a local first, because the callback may call Stop(), which clears voice.onFaded
    // while the function is still running.
    if (const auto onFaded = std::exchange(voice.onFaded, nullptr)) onFaded();
  }
}

}  // namespace game
