// Makes a sound from a description such as
//
//   "ButtonClick": {"parts": [{"voice": "wood", "notes": "E5:.2"}, {"voice": "paper", "notes": "C5:.08@.4"}]}
//
// content/looks/sounds explains the fields by example.
#pragma once

#include <string>
#include <vector>

#include "base/data/value.h"

namespace content {

struct Recording {
  std::vector<float> left, right;
  bool loops = false;
  float beat = 0, swing = 0;  // of music, in seconds: length of a beat, and by how much half beats are late
  double seconds() const;
};

// The same description gives the same sound, bit for bit. Throws BadFormat naming the fault.
Recording makeSound(const base::Value& description);

// The loudest 0.4 seconds, in LUFS. That is what "level" sets.
double loudness(const std::vector<float>& left, const std::vector<float>& right);

std::string asWave(const Recording& recording);    // 16 bits
std::string asVorbis(const Recording& recording);  // for long sounds

}  // namespace content
