/*
 * Turns a line of text into timed notes, and can strike them anew in a rhythm. `readNotes` starts
 * one beat position, one length and one word count, which `appendNotes` hands by reference through
 * nested phrases. So a phrase begins where the text around it stands, and the last length set
 * inside it still holds after it. Text that cannot be read throws BadFormat.
 */
#include "engine/sound/music/score.h"

#include <cmath>

#include "base/text/number.h"
#include "base/text/text.h"

namespace engine {
namespace {

double pitchOf(std::string_view name) {
  // The position of a letter is its number of semitones above C; the dots stand for the black
  // keys, so A is 9.
  static constexpr std::string_view letters = "C.D.EF.G.A.B";
  const size_t letter = name.empty() || name[0] == '.' ? std::string_view::npos : letters.find(name[0]);
  if (letter == std::string_view::npos) throw base::BadFormat("\"" + std::string(name) + "\" is not a pitch");
  int step = static_cast<int>(letter);
  name.remove_prefix(1);
  const auto take = [&name](char sign) {
    if (!name.starts_with(sign)) return false;
    name.remove_prefix(1);
    return true;
  };
  if (take('#')) ++step;
  if (take('b')) --step;
  int32_t octave = 0;
  if (base::parse(name, octave) != base::Parse::Ok || octave < 0 || octave > 9)
    throw base::BadFormat("a pitch needs its octave: C5");
  // Counted from A4 = 440 Hz. F#4 has step 6, so the exponent is -3 / 12 and the pitch about 370
  // Hz. Cb and B# give steps -1 and 12, which the formula handles as well.
  return 440 * std::exp2((step - 9) / 12.0 + octave - 4);
}

constexpr int kMaxWords = 100'000;

double numberOf(std::string_view text) {
  double value = 0;
  // Written as a negated range so that NaN, which fails each comparison, is rejected too.
  if (base::parse(text, value) != base::Parse::Ok || !(value >= 0 && value <= kMaxWords))
    throw base::BadFormat("\"" + std::string(text) + "\" is not a length or a volume");
  return value;
}

void appendNotes(std::string_view text, const Phrases& phrases, int depth, int& words, std::vector<Note>& notes,
                 double& beat, double& length) {
  if (depth > 8) throw base::BadFormat("the phrases contain each other");
  for (const std::string& word : base::split(text, " ", base::EmptyParts::Drop)) {
    // Counted over all phrases together, since phrases that repeat others multiply quickly even
    // within the allowed depth.
    if (++words > kMaxWords) throw base::BadFormat("there are too many notes");
    if (word == "|") continue;
    if (word.starts_with('$')) {
      const std::string* phrase = phrases.find(std::string_view(word).substr(1));
      if (!phrase) throw base::BadFormat("there is no phrase " + word);
      appendNotes(*phrase, phrases, depth + 1, words, notes, beat, length);
      continue;
    }
    std::string_view rest = word;
    // The length is inherited from the previous note, but the force starts at 1 again for each
    // note.
    Note note{beat, length, {}};
    if (const size_t force = rest.find('@'); force != std::string_view::npos) {
      note.force = numberOf(rest.substr(force + 1));
      rest = rest.substr(0, force);
    }
    if (const size_t colon = rest.find(':'); colon != std::string_view::npos) {
      length = note.length = numberOf(rest.substr(colon + 1));
      rest = rest.substr(0, colon);
    }
    if (rest != "-") {
      for (const std::string& pitch : base::split(rest, "+")) note.pitches.push_back(pitchOf(pitch));
    }
    beat += note.length;
    notes.push_back(std::move(note));
  }
}

}  // namespace

std::vector<Note> readNotes(std::string_view text, const Phrases& phrases) {
  std::vector<Note> notes;
  double beat = 0, length = 1;
  int words = 0;
  appendNotes(text, phrases, 0, words, notes, beat, length);
  return notes;
}

std::vector<Note> withRhythm(const std::vector<Note>& notes, std::string_view rhythm) {
  const std::string pattern = base::replaceAll(rhythm, " ", "");
  if (pattern.empty()) throw base::BadFormat("a rhythm needs at least one x");
  std::vector<Note> result;
  size_t sounding = 0;
  const double end = beatsOf(notes);
  if (end > kMaxWords) throw base::BadFormat("there are too many notes");
  for (size_t eighth = 0; static_cast<double>(eighth) / 2 < end; ++eighth) {
    if (pattern[eighth % pattern.size()] != 'x') continue;
    // The tolerance keeps a note whose start was summed from fractions, such as .1, from being
    // missed by one stroke.
    const double beat = static_cast<double>(eighth) / 2;
    while (sounding + 1 < notes.size() && notes[sounding + 1].at <= beat + 1e-9) ++sounding;
    // In "x..x" the first stroke holds 3 eighths, or 1.5 beats, and the second 1. The search wraps
    // around and ends at the latest at this same x.
    size_t heldEighths = 1;  // it sounds until the next stroke
    while (pattern[(eighth + heldEighths) % pattern.size()] != 'x') ++heldEighths;
    result.push_back({beat, static_cast<double>(heldEighths) / 2, notes[sounding].pitches, notes[sounding].force});
  }
  return result;
}

double beatsOf(const std::vector<Note>& notes) { return notes.empty() ? 0 : notes.back().at + notes.back().length; }

}  // namespace engine
