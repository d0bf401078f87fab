// Decides who is next. Each player has a line, and the lines take turns: hundreds of calls of a few players do not hold
// up the others. Strangers share one line.
#pragma once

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
  void join(const std::string& who, Caller caller) {  // empty: a stranger
    Line& line = who.empty() ? strangers_ : lines_.try_emplace(who, Line{who, ++lastTurn_, {}}).first->second;
    change(line, [&] { line.callers.push_back(std::move(caller)); });
  }

  size_t size() const { return size_; }
  size_t strangers() const { return strangers_.callers.size(); }

  // Strangers have every second turn. The others are for the player with the fewest calls and for the one who has
  // waited for longest.
  std::optional<Caller> next(bool takesStrangers) {
    turn_ = (turn_ + 1) % 4;
    if (takesStrangers && strangers() > 0 && (lines_.empty() || turn_ % 2 == 0)) return takeFrom(strangers_);
    if (lines_.empty()) return std::nullopt;
    return takeFrom(turn_ == 1 ? *std::get<Line*>(*bySize_.begin()) : *byTurn_.begin()->second);
  }

  // Turns away the last call of the player with the most, if these are more than `ofOne`, or else the last stranger.
  // Nothing if all are players with few calls.
  std::optional<Caller> turnAway(size_t ofOne) {
    if (!canTurnAway(ofOne)) return std::nullopt;
    Line& line = hasCrowd(ofOne) ? *std::get<Line*>(*bySize_.rbegin()) : strangers_;
    Caller last = std::move(line.callers.back());
    change(line, [&] { line.callers.pop_back(); });
    return last;
  }
  bool canTurnAway(size_t ofOne) const { return strangers() > 0 || hasCrowd(ofOne); }

 private:
  struct Line {
    std::string who;
    uint64_t turn = 0;  // the lower, the longer ago somebody of this line was next
    std::deque<Caller> callers;
  };

  bool hasCrowd(size_t ofOne) const { return !bySize_.empty() && std::get<0>(*bySize_.rbegin()) > ofOne; }

  Caller takeFrom(Line& line) {
    Caller first = std::move(line.callers.front());
    change(line, [&] {
      line.callers.pop_front();
      line.turn = ++lastTurn_;
    });
    return first;
  }

  template <class Change>
  void change(Line& line, const Change& change) {
    byTurn_.erase({line.turn, &line});
    bySize_.erase({line.callers.size(), line.turn, &line});
    size_ -= line.callers.size();
    change();
    size_ += line.callers.size();
    if (&line == &strangers_) return;
    if (line.callers.empty()) return void(lines_.erase(lines_.find(line.who)));
    byTurn_.insert({line.turn, &line});
    bySize_.insert({line.callers.size(), line.turn, &line});
  }

  Line strangers_;
  std::map<std::string, Line> lines_;  // of players, never empty; the sets below sort the same lines
  std::set<std::pair<uint64_t, Line*>> byTurn_;
  std::set<std::tuple<size_t, uint64_t, Line*>> bySize_;
  uint64_t lastTurn_ = 0;
  int turn_ = 0;
  size_t size_ = 0;
};

}  // namespace backend
