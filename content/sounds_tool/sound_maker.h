// Makes a sound from a description such as
//
//   "ButtonClick": {"parts": [{"voice": "wood", "notes": "E5:.2"}, {"voice": "paper", "notes": "C5:.08@.4"}]}
//
// content/looks/sounds explains the fields by example.
#pragma once

#include <string>

#include "engine/sound/music/band.h"

namespace content {

// The same description gives the same sound, bit for bit. Throws BadFormat naming the fault.
engine::Stereo makeSound(const base::Value& description);

// Music is not recorded: the game computes it from this text, which takes a hundredth of the space.
bool isSong(const base::Value& description);
std::string makeSong(const base::Value& description);  // throws BadFormat

// A fanfare with "inF" is made a second time, a fourth higher: the game chooses the one that fits the chord of the
// music.
bool hasVersionInF(const base::Value& description);
base::Value inFMajor(const base::Value& description);

// The loudest 0.4 seconds, in LUFS. That is what "level" sets.
double loudness(const engine::Stereo& sound);

std::string asVorbis(const engine::Stereo& sound);

}  // namespace content
