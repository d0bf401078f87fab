// Plays the real game from a script, step by step.
#pragma once

#include <string_view>
#include <unordered_map>

#include "app/rehearsal/fingers.h"
#include "app/rehearsal/rehearsed_game.h"
#include "app/rehearsal/script.h"

namespace app {

class ScriptPlayer {
 public:
  ScriptPlayer(const Options& options, const std::string& content, const RehearsalSetup& setup, RehearsalState& state);

  // Plays until the script ends, or asks for a restart or kill. Throws if a step cannot be done.
  enum class End { Script, Restart, Kill };
  End play(const std::vector<Step>& script);

 private:
  static const std::unordered_map<std::string_view, void (*)(ScriptPlayer&, const Step&)> kSteps;  // by their verb
  void runStep(const Step& step);
  void touchRandomly(double seconds, uint64_t seed);
  void playUntilQuest(const std::string& quest, double seconds);

  RehearsalState& state_;
  const bool hasNotch_;
  bool checksTouchSizes_ = false;  // each picture also checks the sizes of what can be touched
  RehearsedGame game_;
  Fingers fingers_;
};

}  // namespace app
