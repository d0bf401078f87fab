// The notes of a part, read from a line of text:
//
//   C5 E5:2 -:.5 F#4+A4+C5:1@.6 $chorus
//
// A pitch has its octave (C4 is the middle of the piano), after : its length in beats (by default that of the previous
// note), after @ how hard it is struck. A + joins pitches to a chord, - is a rest, $name inserts a phrase.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/data/ordered.h"

namespace engine {

struct Note {
  double at, length;            // beats
  std::vector<double> pitches;  // Hz; a rest has none
  double force = 1;
};

using Phrases = base::OrderedMap<std::string, std::string>;

// Throws BadFormat naming the note it cannot read.
std::vector<Note> readNotes(std::string_view text, const Phrases& phrases);

// Strikes the current notes at each x of a rhythm, counted in eighths and repeated to the end: "x..x..x. .x..x..."
std::vector<Note> withRhythm(const std::vector<Note>& notes, std::string_view rhythm);

double beatsOf(const std::vector<Note>& notes);

}  // namespace engine
