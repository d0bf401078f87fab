// Plays any sound of the game by the id of its record. The sound system subscribes; without it there is no sound.
#pragma once

#include <cstdint>
#include <string_view>

#include "base/data/event.h"

namespace engine {
class SceneObject;
}

namespace game {

struct AudioRequest {
  std::string_view id;
  bool stop = false;                        // stop the sound instead
  float delaySeconds = 0, fadeSeconds = 0;  // a delayed stop does not fade
  float pitch = 1;                          // factor for its frequency
  engine::SceneObject* position = nullptr;  // null: not bound to a place
};

base::Event<const AudioRequest&>& AudioRaised();
void RaiseAudio(const AudioRequest& request);
inline void RaiseAudio(std::string_view id) { RaiseAudio(AudioRequest{id}); }
// The `pitch` that raises a sound by this many steps of a major scale, up to an octave.
float ShiftAudioPitch(int32_t step);
// For sounds that come in a row, such as coins: each is a note higher, and all fit the music. For the steps 0 to 5 it
// is the pitch of C, D, E, G, A and the next C; a longer row repeats its last three notes.
float ClimbingNote(int32_t step);

}  // namespace game
