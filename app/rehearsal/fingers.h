// The player's fingers in a rehearsal: they find what a script names, and touch it through the normal input. They touch
// only what a person could: things that are covered, moving or off the screen do not count.
#pragma once

#include <glm/vec2.hpp>
#include <optional>
#include <string>

#include "app/rehearsal/places.h"
#include "app/rehearsal/script.h"
#include "base/text/date.h"
#include "engine/device/input.h"

namespace app {

class RehearsedGame;

class Fingers {
 public:
  using Target = Step::Word;

  // `skipsDialogue`: answers people who speak to the player, as their dialogue would take the touches.
  Fingers(RehearsedGame& game, bool skipsDialogue) : game_(game), skipsDialogue_(skipsDialogue) {}
  void skipDialogue();
  void leaveDialogueToScript() { skipsDialogue_ = false; }

  static constexpr double kPatienceSeconds = 5, kHoldSeconds = 0.6;
  // Waits until the target is there and no longer moves. `grip`: see places.h.
  Place find(const Target& target, double patience = kPatienceSeconds, std::optional<glm::vec3> grip = {});
  void bringIntoView(const std::string& tile) { bringIntoView(tile, Touch::Tap); }

  void tap(const Target& target) { tap(reach(target, Touch::Tap)); }
  void enter(const Target& building);  // taps until its panel opens: the first tap may only collect coins
  void tapWithSecondFinger(const Target& target);
  void catchMoving(const std::string& name);  // a moving object; empty: the next visible car
  void hold(const Target& target, double seconds = kHoldSeconds);
  void drag(const Target& from, const Target& to);
  void carry(const Target& from, const Target& to);  // holds before it moves, so it lifts buildings

  // A drag in single steps.
  void putDown(const Target& target);
  void moveTo(const Target& target);
  void lift();

  void pinch(float factor);                                   // two fingers around the middle of the screen
  void turnWheel(int steps, const Target* target = nullptr);  // null: over the middle of the screen
  void press(engine::Key key);
  void touchRandomly(base::TimeSpan until, uint64_t seed);  // touches at random, like a small child

 private:
  enum class Touch { Tap, Hold, Carry };

  Place reach(const Target& target, Touch touch);
  void bringIntoView(const std::string& tile, Touch touch);
  void moveTowards(glm::vec2 point);
  void waitForPassersby(const Place& place);
  void tap(const Place& place);
  void touchBriefly(glm::vec2 point, double seconds, int finger = 0);
  void slide(glm::vec2 from, glm::vec2 to, int steps);
  void drag(glm::vec2 from, glm::vec2 to, double holdSeconds, double restSeconds = 0);

  RehearsedGame& game_;
  bool skipsDialogue_;
  bool isSkipping_ = false;
  Place held_;  // where a finger is between the steps of a drag, and what it has taken
};

}  // namespace app
