/*
 * Reads a file of touches and key presses into a list, then posts each as input when its frame
 * comes. The file is parsed in full during the call, so an invalid line throws before any frame is
 * replayed.
 */
#include "engine/app/replay.h"

#include <sstream>

#include "base/io/files.h"
#include "engine/device/facts.h"
#include "engine/device/input.h"

namespace engine {

namespace {

struct Move {
  int frame;
  InputEvent event;
};

std::vector<Move> read(const std::string& file) {
  using Kind = InputEvent::Kind;
  std::vector<Move> moves;
  std::istringstream lines(base::readText(file));
  std::string line;
  while (std::getline(lines, line)) {
    if (line.empty() || line[0] == '#') continue;
    std::istringstream words(line);
    Move move{0, {Kind::TouchDown}};
    std::string verb;
    words >> move.frame >> verb;
    if (verb == "back") {
      moves.push_back({move.frame, {.kind = Kind::KeyDown, .key = Key::Back}});
      // One line makes two events: "40 back" presses in frame 40 and releases in 41.
      moves.push_back({move.frame + 1, {.kind = Kind::KeyUp, .key = Key::Back}});
      continue;
    }
    // A missing frame number ends here too, as the failed stream yields no position.
    if (!(words >> move.event.position.x >> move.event.position.y) ||
        (verb != "down" && verb != "move" && verb != "up"))
      throw base::BadFormat(file + ": \"" + line + "\" is not a touch");
    move.event.kind = verb == "down" ? Kind::TouchDown : verb == "move" ? Kind::TouchMove : Kind::TouchUp;
    // Optional: if the line ends here, the event keeps its default number.
    words >> move.event.number;
    moves.push_back(move);
  }
  return moves;
}

}  // namespace

base::Subscription replayFingers(App& app, const std::string& file) {
  deviceFacts().touchScreen = true;
  return app.at(Phase::After).on([moves = read(file), frame = 0]() mutable {
    // Counted up before comparing, so the first frame is 1.
    ++frame;
    for (const Move& move : moves) {
      if (move.frame == frame) input().post(move.event);
    }
  });
}

}  // namespace engine
