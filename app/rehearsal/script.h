// A script of touches: one step a line, words separated by spaces, "…" around words that belong together, # for
// comments. The steps are explained in tests/rehearsals/README.md.
#pragma once

#include <string>
#include <vector>

namespace app {

struct Step {
  int line = 0;
  std::string verb;
  struct Word {
    std::string text;
    bool isQuoted = false;  // a text on the screen, not a name
  };
  std::vector<Word> words;
  const Word& word(size_t index) const;  // throws BadFormat if it is missing
  const std::string& text(size_t index) const { return word(index).text; }
  std::string description() const;  // "line 7, tap Build"
};

Step readStep(const std::string& line, const std::string& location = "a step");  // an empty line gives no verb
std::vector<Step> readScript(const std::string& file);                           // throws BadFormat with file and line

// "2.5", "30s", "20m", "3h" or "2d" in seconds; throws BadFormat.
double readSeconds(const std::string& text);

}  // namespace app
