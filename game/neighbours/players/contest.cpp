/*
 * Keeps one contest's scores in two maps that must change together: the score by player for
 * lookups, and the players by score, highest first, for ranks. An update moves the player between
 * score groups and then raises the event; an unchanged score raises nothing.
 */
#include "game/neighbours/players/contest.h"

#include <algorithm>

#include "base/tasks/clock.h"
#include "game/transactions/actions/acknowledge_contest.h"

namespace game {

void Contest::UpdatePlayer(int64_t player, int32_t score) {
  const auto [entry, isNew] = scoresByPlayer_.try_emplace(player, score);
  if (!isNew) {
    if (entry->second == score) return;
    // The old group may become empty but stays in the map: GetRank adds 0 for it and Ranking skips
    // it.
    std::erase(playersByScore_[entry->second], player);
    entry->second = score;
  }
  playersByScore_[score].push_back(player);
  OnContestUpdated.raise();
}

int32_t Contest::GetScore(int64_t player) const {
  const auto entry = scoresByPlayer_.find(player);
  return entry == scoresByPlayer_.end() ? 0 : entry->second;
}

int32_t Contest::GetRank(int64_t player) const {
  const auto entry = scoresByPlayer_.find(player);
  // With scores 90, 90 and 70 the last player gets 1 + 2 = 3. An unknown player passes all groups
  // and gets 4.
  size_t rank = 1;
  for (const auto& [score, players] : playersByScore_) {
    if (entry != scoresByPlayer_.end() && entry->second == score) break;
    rank += players.size();
  }
  return static_cast<int32_t>(rank);
}

int32_t Contest::GetSecondsRemaining() const {
  const auto now = base::offsetNow();
  return contestNum < AcknowledgeContest::GetContestNum(now) ? 0 : AcknowledgeContest::GetSecondsRemaining(now);
}

std::vector<std::vector<int64_t>> Contest::Ranking() const {
  std::vector<std::vector<int64_t>> ranking;
  for (const auto& [score, players] : playersByScore_) {
    if (players.empty()) continue;
    ranking.push_back(players);
    std::sort(ranking.back().begin(), ranking.back().end());
  }
  return ranking;
}

}  // namespace game
