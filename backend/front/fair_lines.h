// Decides who is next. Each player has a line, and the lines take turns in rounds, with one call of each player: a
// player waits for one call of each of the others, however many they make. Strangers share one line.
//
// An attacker may have thousands of accounts, but they cannot all have been created at different times. So players who
// came together also take turns as one party, and players from another time wait for only one call of all of them.
#pragma once

#include <algorithm>
#include <array>
#include <deque>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>

namespace backend {

// Ids tell who came together: in the same second, minute or hour, only so many of the last digits change.
inline constexpr size_t kSecondDigits = 2, kMinuteDigits = 3, kHourDigits = 5;

template <class Caller>
class FairLines {
 public:
  // Players with more than `few` calls are crowds; so are strangers, if there are more than `fewStrangers`.
  FairLines(size_t few, size_t fewStrangers) : few_(few), fewStrangers_(fewStrangers) {}

  void join(const std::string& who, Caller caller) {  // empty: a stranger
    Line& line = who.empty() ? strangers_ : lines_.try_emplace(who, Line{who}).first->second;
    const bool isNew = line.callers.empty();
    change(line, [&] { line.callers.push_back(std::move(caller)); });
    if (isNew && !who.empty()) moveBack(line);
  }

  void clear() { *this = FairLines(few_, fewStrangers_); }

  size_t size() const { return size_; }
  size_t strangers() const { return strangers_.callers.size(); }

  // Strangers have every second turn.
  std::optional<Caller> next(bool takesStrangers) {
    isTurnOfStrangers_ = !isTurnOfStrangers_;
    if (takesStrangers && strangers() > 0 && (lines_.empty() || isTurnOfStrangers_)) return takeFirst(strangers_);
    if (lines_.empty()) return std::nullopt;
    turn_ = (turn_ + 1) % parties_.size();
    Line& line = *parties_[turn_].byPlace.begin()->second->byPlace.begin()->second;
    Caller first = takeFirst(line);
    moveBack(line);
    return first;
  }

  // Turns away the last call of the largest crowd, or else the last stranger. Nothing if only few strangers and players
  // with few calls are waiting: the strangers soon have their turn, even beside thousands of players.
  std::optional<Caller> turnAway() {
    if (!canTurnAway()) return std::nullopt;
    Line& line = crowds_.empty() ? strangers_ : *crowds_.rbegin()->second;
    Caller last = std::move(line.callers.back());
    change(line, [&] { line.callers.pop_back(); });
    return last;
  }
  bool canTurnAway() const { return strangers() > fewStrangers_ || !crowds_.empty(); }

 private:
  // The one with the lowest place is next.
  template <class T>
  using ByPlace = std::set<std::pair<uint64_t, T*>>;
  struct Line {
    std::string who;
    std::deque<Caller> callers{};
    uint64_t place = 0;
  };
  struct Party {
    ByPlace<Line> byPlace;
    uint64_t place = 0;
  };
  struct Parties {
    size_t digits;  // the last ones of an id, which differ within a party
    std::map<std::string, Party> all{};
    ByPlace<Party> byPlace{};
  };

  Caller takeFirst(Line& line) {
    Caller first = std::move(line.callers.front());
    change(line, [&] { line.callers.pop_front(); });
    return first;
  }

  template <class Change>
  void change(Line& line, const Change& change) {
    crowds_.erase({line.callers.size(), &line});
    size_ -= line.callers.size();
    change();
    size_ += line.callers.size();
    if (&line != &strangers_ && line.callers.size() > few_) crowds_.insert({line.callers.size(), &line});
  }

  // When the line begins or has had a turn.
  void moveBack(Line& line) {
    const uint64_t before = std::exchange(line.place, ++lastPlace_);
    for (Parties& parties : parties_) {
      const size_t length = line.who.size() - std::min(line.who.size(), parties.digits);
      const auto [found, isNew] = parties.all.try_emplace(line.who.substr(0, length));
      Party& party = found->second;
      const bool hadTurn = party.byPlace.erase({before, &line}) > 0;
      if (isNew || hadTurn) {  // a new line must not make the others of its party wait again
        parties.byPlace.erase({party.place, &party});
        party.place = lastPlace_;
        parties.byPlace.insert({party.place, &party});
      }
      if (!line.callers.empty()) party.byPlace.insert({line.place, &line});
      if (!party.byPlace.empty()) continue;
      parties.byPlace.erase({party.place, &party});
      parties.all.erase(found);
    }
    if (line.callers.empty()) lines_.erase(lines_.find(line.who));
  }

  size_t few_, fewStrangers_;
  Line strangers_;
  std::map<std::string, Line> lines_;  // of players, never empty
  std::array<Parties, 4> parties_{Parties{0}, Parties{kSecondDigits}, Parties{kMinuteDigits}, Parties{kHourDigits}};
  std::set<std::pair<size_t, Line*>> crowds_;  // by size
  uint64_t lastPlace_ = 0;
  bool isTurnOfStrangers_ = false;
  size_t turn_ = 0;
  size_t size_ = 0;
};

}  // namespace backend
