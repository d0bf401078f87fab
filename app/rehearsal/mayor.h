// Follows the story with fingers of his own: he looks at the city as a person would, and does what comes next. So a
// whole evening is rehearsed that nobody could write down step by step.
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

class Mayor {
 public:
  // The hand does one step of a script, and throws what it cannot do.
  explicit Mayor(std::function<void(const Step&)> hand) : hand_(std::move(hand)) {}

  static std::string Quest();                       // that he is asked for now; empty behind the last
  static constexpr const char* kEnd = "end";        // of the story
  static bool HasComeTo(const std::string& quest);  // or beyond
  bool Act();                                       // one deed; without one he waits a moment
  void LeaveScreens();                              // for the open city; tools are put away
  void ComeBack() { tried_.clear(); }               // after a while: what did not work then may work now

 private:
  using Zone = game::ZoneType;
  bool does(const std::string& steps);  // one after the other, apart by ";", as long as they can be done
  bool tries(const std::string& deed, int times) { return tried_[deed]++ < times; }

  std::optional<int32_t> plot() const;
  bool fetch();
  bool openLand();
  bool placeGift();
  bool openBook(bool onlyReady);
  bool playBall();
  bool layRoad(int32_t pieces);
  bool layMarked(const game::ProtoQuest& quest);
  bool makeWay();
  bool build(Zone zone);
  bool merge(Zone zone);
  bool followQuest();

  const std::function<void(const Step&)> hand_;
  std::map<std::string, int> tried_;  // how often a plot or a pair has failed
  int fetched_ = 0;                   // roofs, one after the other
};

}  // namespace app
