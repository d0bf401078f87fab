// The players' scores and ranks in one contest. Contests last three days; AcknowledgeContest numbers them.
#pragma once

#include <map>
#include <unordered_map>
#include <vector>

#include "base/data/event.h"

namespace game {

class Contest {
 public:
  explicit Contest(int32_t contestNum) : contestNum(contestNum) {}
  Contest(const Contest&) = delete;

  const int32_t contestNum;
  mutable base::Event<> OnContestUpdated;

  void UpdatePlayer(int64_t player, int32_t score);
  void ExcludePlayer(int64_t) { OnContestUpdated.raise(); }  // the player has no points; a score reported before stays

  // The number that a player sees: 1 for the best. Equal scores share a rank, and the ranks after it are skipped.
  int32_t GetRank(int64_t player) const;
  int32_t GetScore(int64_t player) const;  // 0 if unknown
  int32_t GetSecondsRemaining() const;     // 0 if over
  // The list of all players, best first. Those with equal scores form one group, sorted by id.
  std::vector<std::vector<int64_t>> Ranking() const;

 private:
  std::map<int32_t, std::vector<int64_t>, std::greater<>> playersByScore_;
  std::unordered_map<int64_t, int32_t> scoresByPlayer_;
};

}  // namespace game
