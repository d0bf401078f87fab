/*
 * Decides which sounds play, when and on which voice, for music, effects, fanfares and speech.
 * Requests enter through OnAudioEvent(), which looks up the record and, after any delay, calls
 * play(); that applies the rules of the sound's group and starts a voice. Fanfares and speech also
 * lower other groups through ducking_, and a timer in Update() ends this. Update() must run
 * regularly, as it also continues playlists, advances fades and starts queued sounds. Only one
 * system is current: a new one shuts down its predecessor.
 */
#include "game/view/audio/sound_system.h"

#include <cmath>

#include "base/data/random.h"
#include "engine/scene/assets.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "game/data/records/setting.h"
#include "game/view/audio/game_audio_settings.h"
#include "sdk/tasks/task.h"

namespace game {

namespace {
constexpr float kCrossFadeSeconds = 0.5f;
// Music and fanfares have two voices, so that one can fade out while the next begins. Speech has
// one, which playSpeech() relies on.
constexpr int kMusicVoices = 2, kEffectVoices = 10, kFanfareVoices = 2, kSpeechVoices = 1;
// Indexed by the sound's group, so the order must match that of groups_.
constexpr const char* kOutlets[] = {"MX Sub", "FX Sub", "Fanfare Sub", "VO Sub"};
SoundSystem* currentSystem = nullptr;

// The callable is a parameter by value, so the routine keeps it for the whole wait.
engine::Routine callAfter(float seconds, std::function<void()> call) {
  co_yield engine::Seconds{seconds};
  call();
}
}  // namespace

SoundSystem::SoundSystem(engine::SceneObject& host, const IProtoDatabase& db)
    : host_(host),
      db_(db),
      mixer_(engine::load<engine::AudioMixer>("GameAudioMixer")),
      groups_{{host, kMusicVoices}, {host, kEffectVoices}, {host, kFanfareVoices}, {host, kSpeechVoices}},
      unknownGroup_(host, 0),
      ducking_({&groups_[0], &groups_[1], &groups_[2], &groups_[3]}),
      loops_(*this) {
  // The older system may still exist for a while, but no longer reacts to raised requests or
  // delayed calls.
  if (SoundSystem* older = std::exchange(currentSystem, this)) older->shutDown();
  // Groups are muted at first, so until they are unmuted play() turns down everything but music.
  for (SoundGroup& group : groups_) group.SetMute(true);
  // The last session may have left a quiet snapshot.
  if (mixer_ && !mixer_->snapshots.empty()) mixer_->transitionTo(mixer_->snapshots.front().name, 0);
  requestSubscription_ =
      AudioRaised().on(engine::safely([this](const AudioRequest& request) { OnAudioEvent(request); }));
}

SoundSystem::~SoundSystem() {
  // A newer system may have taken the place already and must keep it.
  if (currentSystem == this) currentSystem = nullptr;
  for (SoundGroup& group : groups_) {
    for (SoundGroup::Voice& voice : group.Voices()) {
      // The sources were added to the host object, so they are removed from it explicitly.
      if (voice.source) engine::destroy(engine::Ref<engine::Component>(*voice.source));
    }
  }
}

// Cuts off raised requests, delayed calls and loops before the voices are stopped, so that none of
// these can start a sound afterwards.
void SoundSystem::shutDown() {
  requestSubscription_.end();
  life_.end();  // cancels delayed calls
  loops_.StopAll();
  queues_.clear();
  playlist_.clear();
  pendingFanfare_ = nullptr;
  for (SoundGroup& group : groups_) {
    for (SoundGroup::Voice& voice : group.Voices()) SoundGroup::Stop(voice);
  }
}

SoundGroup& SoundSystem::groupOf(Group group) const {
  auto& self = const_cast<SoundSystem&>(*this);
  const auto index = static_cast<size_t>(group);
  if (index < std::size(groups_)) return self.groups_[index];
  self.unknownGroup_.SetMute(true);
  return self.unknownGroup_;
}

// A record returned from here has at least one file and a known group. Indexing by group and
// reading the first file elsewhere depend on this.
const ProtoSound* SoundSystem::find(std::string_view id) const {
  const auto* sound = db_.GetDataByTypeAndId<ProtoSound>(id);
  if (!sound || sound->soundFiles.empty()) return nullptr;
  const bool isKnown = static_cast<size_t>(sound->group) < std::size(groups_);
  return isKnown ? sound : nullptr;  // otherwise the record is from a newer version of the game
}

void SoundSystem::PreCacheGameSoundId(std::string_view id) const {
  const ProtoSound* sound = find(id);
  if (!sound) return;
  const auto prepare = [](const std::string& file) {
    const auto clip = GetAudioClip(file, CachePolicy::EvictManually);
    if (clip) sdk::LogExceptions(clip->prepare());
  };
  for (const std::string& file : sound->soundFiles) {
    if (file.empty()) continue;
    prepare(file);
    // Start() may choose the F major version of a fanfare, so it is prepared as well. The file may
    // not exist, hence the null check in prepare().
    if (sound->group == Group::fanfare) prepare(file + kFMajorSuffix);
  }
}

void SoundSystem::PreCacheGameSounds() const {
  // Goes through the id, so that find() also filters out records that cannot be played.
  for (const ProtoSound& sound : db_.GetDataByType<ProtoSound>()) PreCacheGameSoundId(sound.id);
}

engine::AudioOutlet SoundSystem::outletOf(const ProtoSound& sound) const {
  if (!mixer_) return {};
  if (!sound.mixerChannel.empty()) {
    if (const int group = mixer_->findGroup(sound.mixerChannel); group >= 0) return {mixer_, group};
    sdk::Log<SoundSystem>::Error("Invalid mixer group {0} set for {1}! Default mixer will be used.", sound.mixerChannel,
                                 sound.id);
  }
  return {mixer_, mixer_->findGroup(kOutlets[static_cast<size_t>(sound.group)])};
}

engine::RoutineRef SoundSystem::callLater(float seconds, std::function<void()> call) {
  if (host_.gone()) return {};  // the game ends
  // The guard is checked after the wait: once shutDown() has ended life_, the call is skipped, so
  // callers may capture this. Records that they capture must still exist by then.
  return host_.start(callAfter(seconds, [alive = life_.ref(), call = std::move(call)] {
    if (alive) call();
  }));
}

// ---- requests ------------------------------------------------------------------------------------------------------

void SoundSystem::OnAudioEvent(const AudioRequest& request) {
  const ProtoSound* sound = find(request.id);
  if (!sound) return;
  if (request.stop) {
    if (request.delaySeconds <= 0) return stop(*sound, request.fadeSeconds);
    // On purpose without the fade: after their delay, templates expect silence at once.
    return void(callLater(request.delaySeconds, [this, sound] { stop(*sound, 0); }));
  }
  const float fade = request.fadeSeconds, pitch = request.pitch;
  if (request.delaySeconds > 0) return void(callLater(request.delaySeconds, [=, this] { play(*sound, fade, pitch); }));
  play(*sound, fade, pitch);
}

void SoundSystem::play(const ProtoSound& sound, float fadeIn, float pitch) {
  SoundGroup& group = groupOf(sound.group);
  if (group.Mute() && sound.group != Group::music) return;  // muted music keeps playing, so that it can be heard later
  if (!group.FreeVoiceFor(sound)) return;
  if (sound.group == Group::music) {
    // A song that is fading out does not count as playing here, so it can be requested again.
    if (group.IsPlaying(sound.id, false)) return;
    // Sounds queued behind music are dropped, as the new song cuts short the one they wait for.
    std::erase_if(queues_, [&](const Queue& queue) {
      const ProtoSound* after = find(queue.after);
      return after && after->group == Group::music;
    });
    playlist_.clear();
    lastSong_ = sound.id;
    // Play a song's files in turn, so that players do not hear the same one all evening.
    if (sound.loop && sound.soundFiles.size() > 1) playlist_ = {sound.id};
    // With the single-entry playlist, the clip is played without looping; when it ends, Update()
    // calls playNextSong(), which starts the same song with another file.
    return playSong(sound, fadeIn);
  }
  if (sound.group == Group::fx) {
    if (SoundGroup::Voice* voice = group.ChooseVoice(sound)) start(*voice, sound, fadeIn, pitch);
  } else if (!sound.loop) {
    // Only sounds that do not loop get here, as the ducking of fanfares and speech is timed by the
    // length of one clip.
    if (sound.group == Group::fanfare) return playFanfare(sound, fadeIn, pitch);
    playSpeech(sound, fadeIn);
  }
}

SoundGroup::Voice* SoundSystem::start(SoundGroup::Voice& voice, const ProtoSound& sound, float fadeIn, float pitch,
                                      bool loops) {
  return groupOf(sound.group).Start(voice, sound, {fadeIn, pitch, outletOf(sound), loops});
}

// Returns the voice for a new sound, and fades out the group's others. If all are in use, takes one that is fading
// already, as it is missed least.
static SoundGroup::Voice& crossFade(SoundGroup& group) {
  SoundGroup::Voice* chosen = nullptr;
  for (SoundGroup::Voice& voice : group.Voices()) {
    // An idle voice replaces a fading candidate, but not the other way round. If voice 0 is fading
    // and voice 1 plays, voice 0 is taken and voice 1 begins to fade.
    if (!voice.IsPlaying() ? !chosen || chosen->IsPlaying() : voice.isEnding && !chosen) chosen = &voice;
  }
  for (SoundGroup::Voice& voice : group.Voices()) {
    if (&voice != chosen && voice.IsPlaying() && !voice.isEnding) SoundGroup::Stop(voice, kCrossFadeSeconds);
  }
  // If all voices play and none was fading, the first is reused. It has just been told to fade,
  // but Start() resets that.
  return chosen ? *chosen : group.Voices().front();
}

void SoundSystem::playSong(const ProtoSound& sound, float fadeIn) {
  SoundGroup& music = groupOf(Group::music);
  // An explicit fade wins; otherwise a song fades in only if it replaces another, and starts at
  // full level after silence.
  const float fade = fadeIn > 0 ? fadeIn : music.IsPlaying() ? kCrossFadeSeconds : 0;
  // Only a song that has really started may cancel a fade-out in progress.
  if (start(crossFade(music), sound, fade, 1, playlist_.empty())) ducking_.MusicStarted();
}

static float secondsUntilRestore(const SoundGroup::Voice& voice) {
  const float pitch = std::abs(voice.source->pitch);
  // A clip of 4 s at pitch 2 with a restoreoffset of 0.5 gives 4 / 2 - 0.5 = 1.5 s. The lower
  // bound keeps the time positive when the offset exceeds the length.
  return pitch > 0 ? std::max(voice.source->clip->length() / pitch - voice.sound->restoreoffset, 1e-6f) : 1e-6f;
}

void SoundSystem::playFanfare(const ProtoSound& sound, float fadeIn, float pitch) {
  auto& voices = groupOf(Group::fanfare).Voices();
  const bool areAllPlaying =
      std::all_of(voices.begin(), voices.end(), [](const auto& voice) { return voice.IsPlaying(); });
  // A fanfare is dropped rather than cutting off two that are still heard.
  if (areAllPlaying) return;
  // A fanfare that still waits for its beat gives way to the newer one.
  pendingFanfareStart_.stop();
  pendingFanfare_ = nullptr;
  const float wait = secondsUntilBeat();
  if (wait <= 0) return startFanfare(sound, fadeIn, pitch);
  const std::string& click = GameAudioSettings::GetSettings().buttonClick;
  if (!IsSoundEventPlaying(click)) OnAudioEvent({.id = click});  // something is heard at once
  pendingFanfare_ = &sound;
  // The music is lowered during the wait already. startFanfare() calls this again, which does not
  // lower it twice, as a group's own factor is left out of the calculation.
  ducking_.FanfareStarted(sound);
  pendingFanfareStart_ = callLater(wait, [=, this, &sound] {
    pendingFanfare_ = nullptr;
    startFanfare(sound, fadeIn, pitch);
  });
}

// The source of the current song; null if it has no beat, or if the player has switched off the music.
const engine::AudioSource* SoundSystem::audibleSong() const {
  if (groupOf(Group::music).Mute()) return nullptr;
  for (const SoundGroup::Voice& voice : groupOf(Group::music).Voices()) {
    if (voice.IsPlaying() && !voice.isEnding && voice.source->clip->format().beat > 0) return voice.source.get();
  }
  return nullptr;
}

// Seconds until the music's next half beat, at most 0.4; 0 if it is now, or if there is no music.
float SoundSystem::secondsUntilBeat() const {
  constexpr float kOnBeatSeconds = 0.03f, kLongestWaitSeconds = 0.4f;
  const engine::AudioSource* const song = audibleSong();
  if (!song) return 0;
  const engine::SoundFormat& music = song->clip->format();
  // audibleSong() returns only songs with a beat above 0, so the division is valid. Songs are
  // started at pitch 1, so positions in the clip pass as real time.
  const float sinceBeat = std::fmod(song->time(), music.beat), half = music.beat / 2 + music.swing;
  if (sinceBeat < kOnBeatSeconds || std::abs(sinceBeat - half) < kOnBeatSeconds) return 0;
  // With a beat of 0.5, no swing and 0.1 s since the beat, half is 0.25 and the wait 0.15. With a
  // beat of 1 and 0.05 s since it, the wait of 0.45 is too long and becomes 0.45 - 0.25 = 0.2.
  const float wait = (sinceBeat < half ? half : music.beat) - sinceBeat;
  return wait > kLongestWaitSeconds ? wait - music.beat / 4 : wait;  // in slow music, a quarter beat earlier
}

// Whether a fanfare that begins now fits the music better in F major than in C major.
bool SoundSystem::fitsFMajor() const {
  constexpr float kHeardSeconds = 2.5f;  // then the fanfare fades out
  const engine::AudioSource* const song = audibleSong();
  if (!song) return false;
  const engine::SoundFormat& music = song->clip->format();
  int beats = 0, fMajorBeats = 0;
  for (float time = song->time(); time < song->time() + kHeardSeconds; time += music.beat, ++beats)
    fMajorBeats += music.beatsInF[static_cast<size_t>(time / music.beat) % music.beatsInF.size()];
  // A majority is needed: 3 of 5 beats give 6 > 5, so F major, while 2 of 4 give 4 > 4, so C
  // major.
  return 2 * fMajorBeats > beats;
}

// The key is chosen here and not when the fanfare is requested, because the song has moved on
// during the wait.
void SoundSystem::startFanfare(const ProtoSound& sound, float fadeIn, float pitch) {
  const SoundGroup::PlayOptions options{
      .fadeIn = fadeIn, .pitch = pitch, .outlet = outletOf(sound), .prefersFMajor = fitsFMajor()};
  const SoundGroup::Voice* voice = groupOf(Group::fanfare).Start(crossFade(groupOf(Group::fanfare)), sound, options);
  if (!voice) return ducking_.FanfareEnded(sound);  // the music may have been lowered while the fanfare waited
  ducking_.FanfareStarted(sound);
  // Replaces the entry of an earlier fanfare, so the ducking ends with the latest one.
  fanfare_ = {&sound, secondsUntilRestore(*voice)};
}

void SoundSystem::playSpeech(const ProtoSound& sound, float fadeIn) {
  SoundGroup::Voice& only = groupOf(Group::vo).Voices().front();
  // The order matters: start() is tried only if the voice is idle or may be interrupted, and
  // ducking begins only if it succeeds.
  if ((only.IsPlaying() && !sound.overrideExisting) || !start(only, sound, fadeIn)) return;
  ducking_.VOStarted(sound);
  // When speech interrupts speech, the former's factors are not withdrawn here; VOEnded() resets
  // them together with the new ones.
  speech_ = {&sound, secondsUntilRestore(only)};
}

void SoundSystem::stop(const ProtoSound& sound, float fade) {
  if (playlist_ == std::vector{sound.id}) playlist_.clear();  // do not continue with its other files
  // A waiting fanfare has no voice yet, so its start is cancelled and the music restored here.
  if (pendingFanfare_ == &sound) {
    pendingFanfareStart_.stop();
    pendingFanfare_ = nullptr;
    ducking_.FanfareEnded(sound);
  }
  if (sound.group == Group::fanfare || sound.group == Group::vo) endDucking(sound.group);
  groupOf(sound.group).Stop(sound, fade);
}

void SoundSystem::endDucking(Group group) {
  DuckingSound& started = group == Group::fanfare ? fanfare_ : speech_;
  // Empties the entry first, so that a sound which is stopped by request is not ended a second
  // time by the timer in Update().
  const ProtoSound* sound = std::exchange(started, {}).sound;
  if (!sound) return;
  if (group == Group::fanfare) return ducking_.FanfareEnded(*sound);
  ducking_.VOEnded(*sound);
}

// ---- music ---------------------------------------------------------------------------------------------------------

void SoundSystem::StartPlayingGameMusicOverride(std::vector<std::string> songs, bool inOrder, float delay) {
  if (songs.empty()) return;
  playlistStart_.stop();  // the latest request wins
  if (delay > 0) {
    playlistStart_ = callLater(delay, [=, this] { StartPlayingGameMusicOverride(songs, inOrder); });
    return;
  }
  // A single song takes the usual way through play(), which handles looping and songs with several
  // files.
  if (songs.size() == 1) return OnAudioEvent({.id = songs[0]});
  playlist_ = std::move(songs);
  playsInOrder_ = inOrder;
  // playNextSong() adds 1 and wraps round, so a playlist in order begins with its first song.
  songIndex_ = playlist_.size() - 1;
  playNextSong();
}

void SoundSystem::playNextSong() {
  std::vector<size_t> others;  // avoids repeating a song if there are others
  for (size_t i = 0; i < playlist_.size(); ++i) {
    if (playlist_[i] != lastSong_) others.push_back(i);
  }
  songIndex_ = playsInOrder_ || others.empty()
                   ? (songIndex_ + 1) % playlist_.size()
                   : others[static_cast<size_t>(base::random().between(0, static_cast<int>(others.size())))];
  // Noted even if the record is not found, so that the next random choice tries another song if
  // there is one.
  lastSong_ = playlist_[songIndex_];
  if (const ProtoSound* sound = find(lastSong_)) playSong(*sound, 0);
}

void SoundSystem::StopPlayingGameMusicOverride() {
  // Without this, the next Update() would find the music silent and start the next song.
  playlist_.clear();
  for (SoundGroup::Voice& voice : groupOf(Group::music).Voices()) SoundGroup::Stop(voice);
}

float SoundSystem::GetMusicDelay() const { return db_.SettingAsFloat("Music_Delay"); }

void SoundSystem::FadeAndStopMusic() {
  for (const SoundGroup::Voice& voice : groupOf(Group::music).Voices()) {
    if (!voice.IsPlaying() || voice.isEnding) continue;
    // Fades the whole group through ducking_ instead of the voice, so that MusicStarted() can
    // cancel it together with the stop at its end.
    return ducking_.FadeOutMusic(voice.sound->musicFadeoutTime, [this] { StopPlayingGameMusicOverride(); });
  }
}

// ---- queue ---------------------------------------------------------------------------------------------------------

bool SoundSystem::IsSoundEventPlaying(std::string_view id) const {
  const ProtoSound* sound = find(id);
  // A fanfare waiting for its beat counts as playing, so sounds queued behind it do not start too
  // early.
  return sound && (groupOf(sound->group).IsPlaying(id) || sound == pendingFanfare_);
}

std::string SoundSystem::Song() const {
  for (const SoundGroup::Voice& voice : groupOf(Group::music).Voices()) {
    if (voice.IsPlaying() && !voice.isEnding && voice.sound) return voice.sound->id;
  }
  return {};
}

void SoundSystem::QueueSound(const std::string& after, const std::string& id, float delay) {
  // With nothing to wait for, the sound starts at once and the delay is not used.
  if (!IsSoundEventPlaying(after)) return OnAudioEvent({.id = id});
  auto queue = std::ranges::find(queues_, after, &Queue::after);
  if (queue == queues_.end()) queue = queues_.insert(queue, Queue{.after = after});
  queue->hasStarted = true;
  queue->items.push_back({id, delay});
}

// Starts one sound at a time; the next ones wait for its end.
void SoundSystem::playNextQueued() {
  // A queue must first have seen its sound play; otherwise a sound that is still delayed would
  // look like one that has ended.
  for (Queue& queue : queues_) queue.hasStarted |= IsSoundEventPlaying(queue.after);
  const auto next = std::find_if(queues_.begin(), queues_.end(), [this](const Queue& queue) {
    return queue.hasStarted && !IsSoundEventPlaying(queue.after);
  });
  if (next == queues_.end()) return;
  // Taking the first item is valid because a queue is created with an item and erased as soon as
  // it has none.
  const Queue::Item first = std::move(next->items.front());
  next->items.pop_front();
  next->after = first.id;
  // With B and C queued behind A, the end of A starts B, and the queue now waits for B. C follows
  // only after B has been heard and has ended.
  next->hasStarted = false;
  if (next->items.empty()) queues_.erase(next);
  // Comes last, as starting music can erase entries from queues_ and would invalidate the
  // iterator.
  callLater(first.delay, [this, id = first.id] { OnAudioEvent({.id = id}); });
}

// ---- other ---------------------------------------------------------------------------------------------------------

// A song with several files counts as looping, as it plays them in turn.
bool SoundSystem::isLooping(const SoundGroup::Voice& voice) const {
  return voice.IsPlaying() && (voice.source->loop || playlist_ == std::vector{voice.sound->id});
}

void SoundSystem::StopAllLoopingSounds(Group group) {
  std::vector<std::string> ids;
  for (const SoundGroup::Voice& voice : groupOf(group).Voices()) {
    if (isLooping(voice)) ids.push_back(voice.sound->id);
  }
  StopLoopingSounds(group, ids);
}

void SoundSystem::StopLoopingSounds(Group group, const std::vector<std::string>& ids) {
  for (SoundGroup::Voice& voice : groupOf(group).Voices()) {
    if (isLooping(voice) && std::ranges::find(ids, voice.sound->id) != ids.end()) SoundGroup::Stop(voice);
  }
  // Happens after the loop, as isLooping() still reads the playlist there. Playlists of several
  // songs are left alone.
  if (group == Group::music && playlist_.size() == 1 && std::ranges::find(ids, playlist_[0]) != ids.end())
    playlist_.clear();
}

void SoundSystem::ChangeMixerSnapshot(const std::string& name, float seconds) {
  if (mixer_) mixer_->transitionTo(name, seconds);
}

void SoundSystem::Update(float seconds) {
  if (!playlist_.empty() && !IsPlaying(Group::music)) playNextSong();
  ducking_.UpdateDucking(seconds);
  for (const Group group : {Group::fanfare, Group::vo}) {
    DuckingSound& started = group == Group::fanfare ? fanfare_ : speech_;
    if (started.sound && (started.secondsLeft -= seconds) <= 0) endDucking(group);
  }
  // Follows the ducking, which sets the group volumes that the fades are multiplied with.
  for (SoundGroup& group : groups_) group.Update(seconds);
  // Runs after the fades, so that a sound whose fade-out ended in this update already counts as
  // finished.
  playNextQueued();
}

}  // namespace game
