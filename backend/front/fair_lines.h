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

  // Of too many, the last call of the player with the most must go; if nobody has more than `ofOne`, the last stranger,
  // and then the newest player. There must be somebody.
  Caller turnAway(size_t ofOne) {
    const bool hasCrowd = !bySize_.empty() && std::get<0>(*bySize_.rbegin()) > ofOne;
    Line& line = hasCrowd          ? *std::get<Line*>(*bySize_.rbegin())
                 : strangers() > 0 ? strangers_
                                   : lines_.rbegin()->second;
    Caller last = std::move(line.callers.back());
    change(line, [&] { line.callers.pop_back(); });
    return last;
  }

 private:
  struct Line {
    std::string who;
    uint64_t turn = 0;  // the lower, the longer ago somebody of this line was next
    std::deque<Caller> callers;
  };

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
