// Decides who is next. Each player has a line, and the lines take turns: hundreds of calls of a few players do not hold
// up the others. Strangers share one line.
#pragma once

#include <algorithm>
#include <deque>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <tuple>
#include <utility>

namespace backend {

template <class Caller>
class FairLines {
 public:
  // Players with more than `few` calls are crowds.
  explicit FairLines(size_t few) : few_(few) {}

  void join(const std::string& who, Caller caller) {  // empty: a stranger
    Line& line = who.empty() ? strangers_ : lines_.try_emplace(who, Line{who, {}}).first->second;
    change(line, [&] { line.callers.emplace_back(++lastCaller_, std::move(caller)); });
  }

  void clear() {
    byTime_.clear();
    bySize_.clear();
    lines_.clear();
    strangers_.callers.clear();
    size_ = 0;
  }

  size_t size() const { return size_; }
  size_t strangers() const { return strangers_.callers.size(); }

  // Strangers have every second turn. Half of the others are for players with few calls. The rest is for the player who
  // has waited for longest, and for the one who has played here for longest: anyone can have thousands of new accounts.
  std::optional<Caller> next(bool takesStrangers) {
    turn_ = (turn_ + 1) % 8;
    if (takesStrangers && strangers() > 0 && (lines_.empty() || turn_ % 2 == 0)) return takeFrom(strangers_);
    if (lines_.empty()) return std::nullopt;
    return takeFrom(turn_ / 2 == 0   ? *byTime_.begin()->second
                    : turn_ / 2 == 1 ? lines_.begin()->second
                                     : *std::get<Line*>(*bySize_.begin()));
  }

  // Turns away the last call of the largest crowd, or else the last stranger. Nothing if only few strangers and players
  // with few calls are waiting: the strangers soon have their turn, even beside thousands of players.
  std::optional<Caller> turnAway() {
    if (!canTurnAway()) return std::nullopt;
    Line& line = hasCrowd() ? *std::get<Line*>(*bySize_.rbegin()) : strangers_;
    Caller last = std::move(line.callers.back().second);
    change(line, [&] { line.callers.pop_back(); });
    return last;
  }
  bool canTurnAway() const { return strangers() > few_ || hasCrowd(); }

 private:
  struct Line {
    std::string who;
    std::deque<std::pair<uint64_t, Caller>> callers;  // numbered as they came
  };

  bool hasCrowd() const { return !bySize_.empty() && std::get<0>(*bySize_.rbegin()) > few_; }

  Caller takeFrom(Line& line) {
    Caller first = std::move(line.callers.front().second);
    change(line, [&] { line.callers.pop_front(); });
    return first;
  }

  template <class Change>
  void change(Line& line, const Change& change) {
    const bool isPlayer = &line != &strangers_;
    if (isPlayer && !line.callers.empty()) {
      byTime_.erase({line.callers.front().first, &line});
      bySize_.erase(placeOf(line));
    }
    size_ -= line.callers.size();
    change();
    size_ += line.callers.size();
    if (!isPlayer) return;
    if (line.callers.empty()) return void(lines_.erase(lines_.find(line.who)));
    byTime_.insert({line.callers.front().first, &line});
    bySize_.insert(placeOf(line));
  }
  std::tuple<size_t, uint64_t, Line*> placeOf(Line& line) const {
    return {std::max(line.callers.size(), few_), line.callers.front().first, &line};
  }

  const size_t few_;
  Line strangers_;
  std::map<std::string, Line> lines_;  // of players, never empty; the sets below sort the same lines
  std::set<std::pair<uint64_t, Line*>> byTime_;
  std::set<std::tuple<size_t, uint64_t, Line*>> bySize_;
  uint64_t lastCaller_ = 0;
  int turn_ = 0;
  size_t size_ = 0;
};

}  // namespace backend
