// Plays through the story without a script: it looks at the city as a person would, and does what is needed next. This
// rehearses a whole evening that could not be written down step by step.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>

#include "app/rehearsal/script.h"
#include "game/data/records/zones.h"

namespace game {
struct ProtoQuest;
}

namespace app {

class AutoPlayer {
 public:
  // `runStep` performs one step of a script, and throws if that is impossible.
  explicit AutoPlayer(std::function<void(const Step&)> runStep) : runStep_(std::move(runStep)) {}

  static std::string currentQuest();  // the current quest; empty after the last
  static constexpr const char* kEndOfStory = "end";
  static bool hasReached(const std::string& quest);  // or a later one
  bool act();                                        // does one thing; if there is none, waits and returns false
  void leaveScreens();                               // closes all screens and puts tools away
  void forgetFailures() { attempts_.clear(); }       // after a while: what did not work then may work now

 private:
  using Zone = game::ZoneType;
  bool runSteps(const std::string& steps);  // runs steps separated by ";" until one fails
  bool useAttempt(const std::string& action, int times) { return attempts_[action]++ < times; }

  std::optional<int32_t> nextBuildingPlot() const;
  bool collect();
  bool openLand();
  bool placeGift();
  enum class Books { Ready, Any };
  bool openBook(Books choice);
  bool playBall();
  bool layRoad(int32_t pieces);
  bool layMarkedRoad(const game::ProtoQuest& quest);
  bool moveHouseAside();
  bool buildInZone(Zone zone);
  bool mergePair(Zone zone);
  bool followQuest();

  const std::function<void(const Step&)> runStep_;
  std::map<std::string, int> attempts_;  // attempts for each plot or pair
  int collectedInARow_ = 0;              // roofs collected in a row
};

}  // namespace app
