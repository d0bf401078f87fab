// A script of fingers: one step a line, words apart by blanks, "…" around words that belong together, # for remarks.
// What the steps mean stands in tests/rehearsals/README.md.
#pragma once

#include <string>
#include <vector>

namespace app {

struct Step {
  int line = 0;
  std::string verb;
  struct Word {
    std::string text;
    bool quoted = false;  // a text on the screen, no name
  };
  std::vector<Word> words;
  const std::string& text(size_t index) const;  // of a word that the step cannot do without; throws BadFormat
  std::string told() const;                     // "line 7, tap Build"
};

Step readStep(const std::string& line, const std::string& where = "a step");  // without a verb: nothing stands there
std::vector<Step> readScript(const std::string& file);                        // throws BadFormat with file and line

// "2.5", "30s", "20m", "3h" or "2d" in seconds; throws BadFormat.
double readSeconds(const std::string& text);

}  // namespace app
