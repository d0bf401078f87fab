/*
 * Turns script text into steps and durations into seconds. readScript passes each line to
 * readStep, which splits it into words and takes the first as the verb; lines without a verb are
 * dropped. Malformed input throws BadFormat, but missing arguments are noticed only when a step
 * asks for them through word.
 */
#include "app/rehearsal/script.h"

#include <cstdlib>
#include <sstream>

#include "base/error/error.h"
#include "base/io/files.h"

namespace app {

// Index 0 is the first word after the verb, since readStep removes the verb from the list.
const Step::Word& Step::word(size_t index) const {
  if (index >= words.size()) throw base::BadFormat("\"" + verb + "\" needs more arguments");
  return words[index];
}

std::string Step::description() const {
  std::string result = "line " + std::to_string(line) + ", " + verb;
  for (const Word& word : words) result += " " + word.text;
  return result;
}

// For example, tap "Build House" # now gives the verb tap and one quoted word, Build House. A # or
// a quote has its meaning only at the start of a word; inside an unquoted word it is an ordinary
// character.
Step readStep(const std::string& line, const std::string& location) {
  Step step;
  for (size_t index = 0; index < line.size();) {
    if (line[index] == ' ' || line[index] == '\t') {
      ++index;
    } else if (line[index] == '#') {
      break;
    } else if (line[index] == '"') {
      const size_t end = line.find('"', index + 1);
      if (end == std::string::npos) throw base::BadFormat(location + ": a \" is missing");
      step.words.push_back({line.substr(index + 1, end - index - 1), true});
      index = end + 1;
    } else {
      // Without a further space the search gives npos, which min turns into the end of the line.
      const size_t end = std::min(line.find_first_of(" \t", index), line.size());
      step.words.push_back({line.substr(index, end - index), false});
      index = end;
    }
  }
  if (step.words.empty()) return step;
  step.verb = step.words.front().text;
  step.words.erase(step.words.begin());
  return step;
}

std::vector<Step> readScript(const std::string& file) {
  std::vector<Step> steps;
  std::istringstream lines(base::readText(file));
  std::string line;
  // Blank lines and comments count too, so that step.line matches the file.
  for (int number = 1; std::getline(lines, line); ++number) {
    Step step = readStep(line, file + ":" + std::to_string(number));
    step.line = number;
    if (!step.verb.empty()) steps.push_back(std::move(step));
  }
  return steps;
}

double readSeconds(const std::string& text) {
  char* end = nullptr;
  const double number = std::strtod(text.c_str(), &end);
  const std::string unit = end;
  const double seconds = unit == "d"                   ? 86400
                         : unit == "h"                 ? 3600
                         : unit == "m"                 ? 60
                         : unit.empty() || unit == "s" ? 1
                                                       : 0;
  // Text without a number, such as "m", leaves `end` at the start; an unknown unit has the factor
  // 0. Zero itself is allowed, as film needs it to stop. "20m" gives 20 * 60 = 1200.
  if (end == text.c_str() || seconds == 0 || number < 0)
    throw base::BadFormat("\"" + text + "\" is not a time; write 2.5, 30s, 20m, 3h or 2d");
  return number * seconds;
}

}  // namespace app
