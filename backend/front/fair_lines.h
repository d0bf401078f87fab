// Decides who is next. Each player has a line, and the lines take turns in rounds, with one call of each player: a
// player waits for one call of each of the others, however many they make. Strangers share one line.
#pragma once

#include <algorithm>
#include <deque>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>

namespace backend {

template <class Caller>
class FairLines {
 public:
  // Players with more than `few` calls are crowds.
  explicit FairLines(size_t few) : few_(few) {}

  void join(const std::string& who, Caller caller) {  // empty: a stranger
    Line& line = who.empty() ? strangers_ : lines_.try_emplace(who, Line{who, {}, ++lastPlace_}).first->second;
    change(line, [&] { line.callers.emplace_back(++lastCaller_, std::move(caller)); });
  }

  void clear() {
    byPlace_.clear();
    byTime_.clear();
    crowds_.clear();
    lines_.clear();
    strangers_.callers.clear();
    size_ = 0;
  }

  size_t size() const { return size_; }
  size_t strangers() const { return strangers_.callers.size(); }

  // Strangers have every second turn. A few of the others are for the player who has waited for longest, and for the
  // one who has played here for longest: anyone can have thousands of new accounts.
  std::optional<Caller> next(bool takesStrangers) {
    isTurnOfStrangers_ = !isTurnOfStrangers_;
    if (takesStrangers && strangers() > 0 && (lines_.empty() || isTurnOfStrangers_)) return takeFrom(strangers_);
    if (lines_.empty()) return std::nullopt;
    turn_ = (turn_ + 1) % 16;
    if (turn_ % 8 == 0) return takeFrom(lines_.begin()->second);
    if (turn_ == 4) return takeFrom(*byTime_.begin()->second);
    return takeFrom(*byPlace_.begin()->second);
  }

  // Turns away the last call of the largest crowd, or else the last stranger. Nothing if only few strangers and players
  // with few calls are waiting: the strangers soon have their turn, even beside thousands of players.
  std::optional<Caller> turnAway() {
    if (!canTurnAway()) return std::nullopt;
    Line& line = crowds_.empty() ? strangers_ : *crowds_.rbegin()->second;
    Caller last = std::move(line.callers.back().second);
    change(line, [&] { line.callers.pop_back(); });
    return last;
  }
  bool canTurnAway() const { return strangers() > few_ || !crowds_.empty(); }

 private:
  struct Line {
    std::string who;
    std::deque<std::pair<uint64_t, Caller>> callers;  // numbered as they came
    uint64_t place = 0;                               // the line with the lowest one is next
  };

  Caller takeFrom(Line& line) {
    Caller first = std::move(line.callers.front().second);
    change(line, [&] {
      line.callers.pop_front();
      line.place = ++lastPlace_;
    });
    return first;
  }

  template <class Change>
  void change(Line& line, const Change& change) {
    const bool isPlayer = &line != &strangers_;
    if (isPlayer && !line.callers.empty()) {
      byPlace_.erase({line.place, &line});
      byTime_.erase({line.callers.front().first, &line});
      crowds_.erase({line.callers.size(), &line});
    }
    size_ -= line.callers.size();
    change();
    size_ += line.callers.size();
    if (!isPlayer) return;
    if (line.callers.empty()) return void(lines_.erase(lines_.find(line.who)));
    byPlace_.insert({line.place, &line});
    byTime_.insert({line.callers.front().first, &line});
    if (line.callers.size() > few_) crowds_.insert({line.callers.size(), &line});
  }

  const size_t few_;
  Line strangers_;
  std::map<std::string, Line> lines_;  // of players, never empty; the sets below sort the same lines
  std::set<std::pair<uint64_t, Line*>> byPlace_;
  std::set<std::pair<uint64_t, Line*>> byTime_;
  std::set<std::pair<size_t, Line*>> crowds_;
  uint64_t lastCaller_ = 0, lastPlace_ = 0;
  bool isTurnOfStrangers_ = false;
  int turn_ = 0;
  size_t size_ = 0;
};

}  // namespace backend
